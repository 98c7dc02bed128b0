import { book, unbook } from '#server/ledger/ledger.ts'
import { stockMovement, toUnits, type Account, type StoreContext, type Movement } from '#server/ledger/movements.ts'
import { findMainWarehouseID } from '#server/ledger/documentReferences.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'
import { checkEarlierRecordIsCorrectable, earlierRecordID } from '#server/requests/submission.ts'
import { stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

const bookOpeningMovement = (context: StoreContext, movement: Movement, OrderDate = stamp(context.now ?? new Date())) => {
  const key = { StoreID: context.StoreID, Kind: 'QC', OrderID: assignNumber(context, 'QC') } as const
  context.submission?.createdRecords.push({ table: 'posting', key })
  return book(context, { ...key, OrderDate }, [movement])
}

/**
 * Returns the id of the record that an earlier try of this form created, 0 if there is none. The opening balances of that
 * try are reversed, since the form enters them again.
 */
export const undoEarlierTryBalancesAndFindID = (call: Call, table: string, editRight?: number) => {
  checkEarlierRecordIsCorrectable(call, table, editRight)
  for (const { key } of call.submission?.earlierRecords ?? []) if (key.Kind === 'QC') unbook(call, 'QC', Number(key.OrderID))
  return earlierRecordID(call, table)
}

export const balanceOf = ({ db, StoreID }: StoreContext, Account: Account, ItemID: number, PlaceID = 0) =>
  (db.get<{ Units: number }>(
    'select Units from balance where StoreID = ? and Account = ? and ItemID = ? and PlaceID = ?',
    StoreID, Account, ItemID, PlaceID,
  )?.Units ?? 0) / 10_000

/** Books the difference between the current balance and the new `amount`. */
export const setCurrentBalance = (context: StoreContext, Account: Account, ItemID: number, PlaceID: number, amount: number) => {
  const storedPlaceID = Account === 'stock' ? PlaceID || findMainWarehouseID(context.db, context.StoreID) : 0
  const Units = toUnits(amount) - toUnits(balanceOf(context, Account, ItemID, storedPlaceID))
  if (Units !== 0) bookOpeningMovement(context, { Account, ItemID, PlaceID: storedPlaceID, Units })
}

export const addToBalance = (context: StoreContext, Account: Exclude<Account, 'stock'>, ItemID: number, amount: number) => {
  const Units = toUnits(amount)
  if (Units) bookOpeningMovement(context, { Account, ItemID, PlaceID: 0, Units })
}

/** Before the date of any document. */
export const earliestDate = '0000-01-01T00:00:00'

/** Books the stock and the unit cost of a new product, dated before all documents. */
export const bookOpeningStock = (context: StoreContext, ProductID: number, WarehouseID: number, amount: number, cost: number) => {
  if (amount || cost) bookOpeningMovement(context, stockMovement(ProductID, WarehouseID, amount, cost || undefined), earliestDate)
}

/**
 * Sets the average cost to one that a user entered; later purchases are mixed into it. Removes entered costs with a date in
 * the future, which come from a time when the clock was ahead.
 */
export const setAverageCost = (context: StoreContext, ProductID: number, cost: number) => {
  const costsInFuture = context.db.all<{ OrderID: number }>(`
    select OrderID from movement
    where StoreID = ? and Account = 'stock' and ItemID = ? and OrderDate > ? and Kind = 'QC' and Units = 0 and Price is not null`,
  context.StoreID, ProductID, stamp(context.now ?? new Date()))
  for (const { OrderID } of costsInFuture) unbook(context, 'QC', OrderID)
  bookOpeningMovement(context, stockMovement(ProductID, 0, 0, cost))
}
