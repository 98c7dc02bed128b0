import { WalkInRetailCustomerID } from '#model/customer.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import { customerOf } from '#server/parties/customers.ts'
import { supplierOf } from '#server/parties/suppliers.ts'
import type { Call } from '#server/requests/http.ts'

/** The customer that a document names; without one it is the retail customer of the counter. */
export const namedCustomer = (call: Call, ID: number, sentName = '') => {
  const { CustomerID, Name } = customerOf(call, ID || WalkInRetailCustomerID)
  return { CustomerID, CustomerName: sentName || Name }
}

/** The supplier that a document names; without one it is that of the counter. */
export const namedSupplier = (call: Call, ID: number, sentName = '') => {
  const { SupplierID, SupplierName } = supplierOf(call, ID || WalkInSupplierID)
  return { SupplierID, SupplierName: sentName || SupplierName }
}
