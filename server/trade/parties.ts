import { WalkInRetailCustomerID } from '#model/customer.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import { requireCustomer } from '#server/parties/customers.ts'
import { requireSupplier } from '#server/parties/suppliers.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'

/** Without an id, the customer is the walk-in one for retail. */
export const requireCustomerOrWalkIn = (call: Call, ID: number, sentName = '') => {
  const { CustomerID, Name } = requireCustomer(call, ID || WalkInRetailCustomerID, () => refuse('该客户不存在或已被删除，请选择其他客户'))
  return { CustomerID, CustomerName: sentName || Name }
}

/** Without an id, the supplier is the walk-in one. */
export const requireSupplierOrWalkIn = (call: Call, ID: number, sentName = '') => {
  const { SupplierID, SupplierName } = requireSupplier(call, ID || WalkInSupplierID, () => refuse('该供应商不存在或已被删除，请选择其他供应商'))
  return { SupplierID, SupplierName: sentName || SupplierName }
}
