import { availableStockSql } from '#server/goods/productSql.ts'
import { findOverdraft, type BalanceChange } from '#server/ledger/ledger.ts'
import { toAmount, toUnits, type StoreContext } from '#server/ledger/movements.ts'
import { refuse } from '#server/requests/replies.ts'

/** Refuses a document that took more products out of a warehouse than were in stock. */
export const checkEnoughStock = ({ db }: StoreContext, changes: readonly BalanceChange[]) => {
  const short = findOverdraft(changes, 'stock')
  if (!short) return
  const name = db.get<{ ProductName: string }>(
    "select trim(ProductName || ' ' || Spec) as ProductName from product where ProductID = ?",
    short.ItemID,
  )?.ProductName
  refuse('【{}】库存数量不足，当前库存为:{}', -1, name ?? '', toAmount(short.Balance - short.Units))
}

/**
 * Refuses a document that takes more out of a warehouse than its available stock, immediately or when the warehouse confirms
 * it. What waits to leave is promised to other documents.
 */
export const checkAvailableStock = (storeContext: StoreContext, changes: readonly BalanceChange[]) => {
  const { db, StoreID } = storeContext
  if (!db.get('select 1 from waitinggoods where StoreID = ? and Rest < 0', StoreID)) return checkEnoughStock(storeContext, changes)
  const availableIn = ({ ItemID, PlaceID }: BalanceChange) => db.get<{ Amount: number }>(
    `select ${availableStockSql('PlaceID = ?1')} as Amount from product where ProductID = ?2`,
    PlaceID, ItemID,
  )?.Amount ?? 0
  checkEnoughStock(storeContext, changes
    .filter(({ Account, Units }) => (Account === 'stock' || Account === 'waiting') && Units < 0)
    .map(change => ({ ...change, Account: 'stock', Balance: toUnits(availableIn(change)) })))
}
