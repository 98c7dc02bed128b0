import type { Supplier } from '#model/supplier.ts'
import { done, get } from '#server/http.ts'

const select = `
  select supplier.*, coalesce((
    select Units from balance where balance.StoreID = supplier.StoreID and Account = 'supplier' and ItemID = SupplierID and PlaceID = 0
  ), 0) / 10000.0 as Payables
  from supplier where StoreID = ?`

export const supplierRoutes = [
  get('/suppliers', ({ db, StoreID }) => done(db.all<Supplier>(`${select} order by SupplierID desc`, StoreID))),
]
