import { isWalkIn } from '#model/customer.ts'
import type { DocumentTypeCode } from '#model/document.ts'
import { round } from '#model/rounding.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import type { Db } from '#server/data/db.ts'
import type { Submission } from '#server/requests/submission.ts'

/** The store whose books are written. */
export interface StoreContext {
  db: Db
  StoreID: number
  now?: Date
  submission?: Submission
}

/**
 * The document codes, and what the ledger keeps besides: opening balances, transfers between accounts and losses.
 * Offers and orders on them are only numbered.
 */
export type PostingKind = DocumentTypeCode | 'QC' | 'ZZ' | 'BS' | 'TG' | 'TGD'

/**
 * What has a balance: stock of goods in a warehouse, debts of customers and to suppliers, money in settle accounts,
 * members' cards and points.
 */
export type Account = 'stock' | 'customer' | 'supplier' | 'account' | 'card' | 'points'

/** One change of one balance. */
export interface Movement {
  Account: Account
  ItemID: number
  /** The warehouse, where 0 is the main one; 0 for everything but stock. */
  PlaceID: number
  /** Ten-thousandths. */
  Units: number
  /** What one piece cost, when the goods came in at a price of their own. */
  Price?: number
}

export const toUnits = (amount: number) => round(amount * 10_000, 0)
export const toAmount = (units: number) => units / 10_000

const movement = (Account: Account, ItemID: number, amount: number, PlaceID = 0): Movement =>
  ({ Account, ItemID, PlaceID, Units: toUnits(amount) })

export const stockMovement = (ProductID: number, WarehouseID: number, amount: number, Price?: number): Movement =>
  ({ ...movement('stock', ProductID, amount, WarehouseID), Price })

export const accountMovement = (SettleAccountID: number, amount: number) => movement('account', SettleAccountID, amount)

/** Walk-in parties carry no debt, card or points. */
const customerMovementFor = (Account: Account) => (CustomerID: number, amount: number) =>
  movement(Account, CustomerID, isWalkIn(CustomerID) ? 0 : amount)

export const customerDebtMovement = customerMovementFor('customer')
export const cardMovement = customerMovementFor('card')
export const pointsMovement = customerMovementFor('points')

export const supplierDebtMovement = (SupplierID: number, amount: number) =>
  movement('supplier', SupplierID, SupplierID > WalkInSupplierID ? amount : 0)
