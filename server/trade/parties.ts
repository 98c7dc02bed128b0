import { WalkInRetailCustomerID, WalkInWholesaleCustomerID } from '#model/customer.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import { refuse, type Call } from '#server/http.ts'
import { customerOf } from '#server/parties/customers.ts'
import { supplierOf } from '#server/parties/suppliers.ts'

/** The parties of the counter, whoever they are, have no debts, cards or points. */
export const atCounter = (PartyID: number) => PartyID <= WalkInWholesaleCustomerID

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

/** Who a document is booked for: somebody who works here, or whose documents the store keeps. Nobody named means the caller. */
export const operatorOf = ({ db, StoreID, UserID }: Call, OperatorID: number) => {
  if (!OperatorID) return UserID
  const known = db.get('select 1 from storeuser where StoreID = ? and UserID = ?', StoreID, OperatorID)
    ?? db.get('select 1 from posting where StoreID = ? and OperatorID = ? limit 1', StoreID, OperatorID)
  return known ? OperatorID : refuse('经办人不是本店员工，请重新选择')
}

/** The account that money moves through; a document without money may leave it out. */
export const accountOf = ({ db, StoreID }: Call, SettleAccountID: number, amount: number) => {
  if (db.get('select 1 from settleaccount where SettleAccountID = ? and StoreID = ?', SettleAccountID, StoreID)) return SettleAccountID
  return amount === 0 ? 0 : refuse('结算账户不存在，请重新选择')
}
