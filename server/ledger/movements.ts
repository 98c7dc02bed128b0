import { isWalkIn } from '#model/customer.ts'
import type { DocumentTypeCode } from '#model/document.ts'
import { round } from '#model/rounding.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import type { Db } from '#server/data/db.ts'
import type { Submission } from '#server/requests/submission.ts'

export interface StoreContext {
  db: Db
  StoreID: number
  now?: Date
  submission?: Submission
}

/**
 * The codes of documents, and `QC` for manually entered balances, `ZZ` for transfers between accounts, `BS` for losses.
 * Promotions (`TG`) and orders on them (`TGD`) get numbers here, but move nothing.
 */
export type PostingKind = DocumentTypeCode | 'QC' | 'ZZ' | 'BS' | 'TG' | 'TGD'

/**
 * The kinds of balances: stock, debts of customers, debts to suppliers, money in cash and bank accounts, and members' card
 * balances and points.
 */
export type Account = 'stock' | 'customer' | 'supplier' | 'account' | 'card' | 'points'

export interface Movement {
  Account: Account
  ItemID: number
  /** Only for stock: the warehouse, 0 = the main one. */
  PlaceID: number
  /** In ten-thousandths. */
  Units: number
  /** The price of one piece, only for incoming stock that changes the average cost. */
  Price?: number
}

export const toUnits = (amount: number) => round(amount * 10_000, 0)
export const toAmount = (units: number) => units / 10_000

const createMovement = (Account: Account, ItemID: number, amount: number, PlaceID = 0): Movement =>
  ({ Account, ItemID, PlaceID, Units: toUnits(amount) })

export const stockMovement = (ProductID: number, WarehouseID: number, amount: number, Price?: number): Movement =>
  ({ ...createMovement('stock', ProductID, amount, WarehouseID), Price })

export const accountMovement = (SettleAccountID: number, amount: number) => createMovement('account', SettleAccountID, amount)

/** Walk-in customers have no debt, card or points. */
const createCustomerMovement = (Account: Account) => (CustomerID: number, amount: number) =>
  createMovement(Account, CustomerID, isWalkIn(CustomerID) ? 0 : amount)

export const customerDebtMovement = createCustomerMovement('customer')
export const cardMovement = createCustomerMovement('card')
export const pointsMovement = createCustomerMovement('points')

export const supplierDebtMovement = (SupplierID: number, amount: number) =>
  createMovement('supplier', SupplierID, SupplierID > WalkInSupplierID ? amount : 0)
