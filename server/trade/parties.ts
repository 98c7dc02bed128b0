import { WalkInRetailCustomerID } from '#model/customer.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import { requireCustomer } from '#server/parties/customers.ts'
import { requireSupplier } from '#server/parties/suppliers.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'

/** The customer that a document names; without one it is the retail customer of the counter. */
export const resolveCustomer = (call: Call, ID: number, sentName = '') => {
  const { CustomerID, Name } = requireCustomer(call, ID || WalkInRetailCustomerID, () => refuse('该客户不存在或已被删除，请选择其他客户'))
  return { CustomerID, CustomerName: sentName || Name }
}

/** The supplier that a document names; without one it is that of the counter. */
export const resolveSupplier = (call: Call, ID: number, sentName = '') => {
  const { SupplierID, SupplierName } = requireSupplier(call, ID || WalkInSupplierID, () => refuse('该供应商不存在或已被删除，请选择其他供应商'))
  return { SupplierID, SupplierName: sentName || SupplierName }
}
