import { WalkInRetailCustomerID, WalkInWholesaleCustomerID } from '#model/customer.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import { refuse, type Call } from '#server/http.ts'

const customersAtTheCounter: Record<number, string> = { [WalkInRetailCustomerID]: '零售客户', [WalkInWholesaleCustomerID]: '批发客户' }

/** The customer of a document; without one it is the retail customer of the counter. */
export const customerOf = ({ db, StoreID }: Call, CustomerID: number, sentName = '') => {
  const ID = CustomerID || WalkInRetailCustomerID
  const name = customersAtTheCounter[ID]
    ?? db.get<{ Name: string }>('select Name from customer where CustomerID = ? and StoreID = ?', ID, StoreID)?.Name
    ?? refuse('客户不存在或已被删除')
  return { CustomerID: ID, CustomerName: sentName || name }
}

/** The supplier of a document; without one it is that of the counter. */
export const supplierOf = ({ db, StoreID }: Call, SupplierID: number, sentName = '') => {
  const ID = SupplierID || WalkInSupplierID
  const name = ID === WalkInSupplierID
    ? '零散供应商'
    : db.get<{ SupplierName: string }>('select SupplierName from supplier where SupplierID = ? and StoreID = ?', ID, StoreID)?.SupplierName
      ?? refuse('供应商不存在或已被删除')
  return { SupplierID: ID, SupplierName: sentName || name }
}

/** The account that money moves through; a document without money may leave it out. */
export const accountOf = ({ db, StoreID }: Call, SettleAccountID: number, amount: number) => {
  if (db.get('select 1 from settleaccount where SettleAccountID = ? and StoreID = ?', SettleAccountID, StoreID)) return SettleAccountID
  return amount === 0 ? 0 : refuse('结算账户不存在，请重新选择')
}
