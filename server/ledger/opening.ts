import { stamp } from '#server/fields.ts'
import { post } from '#server/ledger/ledger.ts'
import { stock, toUnits, type Account, type Books, type Movement } from '#server/ledger/movements.ts'
import { mainWarehouse } from '#server/ledger/named.ts'
import { takeNumber } from '#server/ledger/numbers.ts'

const book = (books: Books, movement: Movement) =>
  post(books, { Kind: 'QC', OrderID: takeNumber(books, 'QC'), OrderDate: stamp(books.now ?? new Date()) }, [movement])

export const balanceOf = ({ db, StoreID }: Books, Account: Account, ItemID: number, PlaceID = 0) =>
  (db.get<{ Units: number }>('select Units from balance where StoreID = ? and Account = ? and ItemID = ? and PlaceID = ?', StoreID, Account, ItemID, PlaceID)?.Units ?? 0) / 10_000

/** Sets a balance that a person typed: books the difference to what stands there. */
export const openingBalance = (books: Books, Account: Account, ItemID: number, PlaceID: number, amount: number) => {
  const place = Account === 'stock' ? PlaceID || mainWarehouse(books.db, books.StoreID) : 0
  const Units = toUnits(amount) - toUnits(balanceOf(books, Account, ItemID, place))
  if (Units !== 0) book(books, { Account, ItemID, PlaceID: place, Units })
}

/** Sets the cost of goods that a person typed; what comes in later is mixed into it. */
export const openingCost = (books: Books, ProductID: number, cost: number) => {
  book(books, stock(ProductID, 0, 0, cost))
}
