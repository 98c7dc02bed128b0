import type { Edited, IDOrRefusal } from '#model/reply.ts'
import type { Supplier, SupplierPageQuery } from '#model/supplier.ts'
import { sendAndDropCache, fetchAndStore } from '#src/datas/cache.ts'
import { del, get, post, put } from '#src/datas/http.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    supplierList: Supplier[]
  }
}

/** `supplierList` has the suppliers that were read last: all of them, or one page of a search. */
export const httpSupplier = {
  getSuppliers: () => fetchAndStore('supplierList', get('/suppliers')),
  getPageSuppliers: (query: SupplierPageQuery) => fetchAndStore('supplierList', post('/suppliers/page', query)),
  getSupplierById: (supplierID: number) => get<Supplier>(`/supplier/${supplierID}`),
  postSupplier: (supplier: Supplier) => sendAndDropCache('supplierList', post<IDOrRefusal>('/supplier', supplier)),
  putSupplier: (supplier: Edited<Supplier>) => sendAndDropCache('supplierList', put('/supplier', supplier)),
  delSupplier: (supplierID: number) => sendAndDropCache('supplierList', del(`/supplier/${supplierID}`)),
}
