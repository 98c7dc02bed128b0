import { isDeepStrictEqual } from 'node:util'
import { book, hasStockTracking, calculateMovementsOfEditedDocument, findMovements, correctIncomingPrice, unbook, type BalanceChange, type Posting } from '#server/ledger/ledger.ts'
import type { StoreContext, Movement, PostingKind } from '#server/ledger/movements.ts'
import { findMainWarehouseID } from '#server/ledger/documentReferences.ts'
import { refuse } from '#server/requests/replies.ts'

/**
 * Products in documents that the warehouse still has to confirm (two-step stock); until then they aren't booked. `Rest` is
 * the quantity that still waits. Like `Units` it is negative for products that leave. Queries must say `Rest <> 0` in
 * addition to their own condition: few rows have a rest, and SQLite uses the short indexes only then.
 */
export const waitingGoodsTable = `
  create table if not exists waitinggoods (
    StoreID integer not null,
    Source text not null,
    ROrderID integer not null,
    ProductID integer not null,
    WarehouseID integer not null,
    Units integer not null,
    Rest integer not null,
    Price real,
    primary key (StoreID, Source, ROrderID, ProductID, WarehouseID)
  ) without rowid;
  create index if not exists waitinggoodsRest on waitinggoods (StoreID, Source, ROrderID) where Rest <> 0;
  create index if not exists waitinggoodsLeaving on waitinggoods (StoreID, ProductID, WarehouseID, Rest) where Rest < 0;`

interface ProductInWarehouse {
  ProductID: number
  WarehouseID: number
}

interface GoodsToConfirm extends ProductInWarehouse {
  Units: number
  Price: number | null
}

/** One row for each product and warehouse, with the average price of its lines. */
const groupGoodsToConfirm = (movements: readonly Movement[], mainWarehouseID: number) => {
  const rows = new Map<string, GoodsToConfirm>()
  for (const { ItemID, PlaceID, Units, Price = null } of movements) {
    const WarehouseID = PlaceID || mainWarehouseID
    const row = rows.get(`${ItemID} ${WarehouseID}`) ?? { ProductID: ItemID, WarehouseID, Units: 0, Price }
    const totalUnits = row.Units + Units
    if (Price !== null && row.Price !== null && totalUnits !== 0) row.Price = (row.Units * row.Price + Units * Price) / totalUnits
    rows.set(`${ItemID} ${WarehouseID}`, { ...row, Units: totalUnits })
  }
  return [...rows.values()].sort((one, other) => one.ProductID - other.ProductID || one.WarehouseID - other.WarehouseID)
}

const findWaitingGoods = ({ db, StoreID }: StoreContext, Source: PostingKind, ROrderID: number) => db.all<GoodsToConfirm & { Rest: number }>(`
  select ProductID, WarehouseID, Units, Price, Rest from waitinggoods
  where StoreID = ? and Source = ? and ROrderID = ? order by ProductID, WarehouseID`, StoreID, Source, ROrderID)

export const hasTwoStepStock = ({ db, StoreID }: StoreContext) =>
  db.get('select 1 from store where StoreID = ? and StockInOut = 1', StoreID) !== undefined

/** A document that has moved stock without the warehouse's confirmation continues to do so. All others follow the store's setting. */
const skipsConfirmation = (context: StoreContext, Kind: PostingKind, OrderID: number) =>
  !hasTwoStepStock(context)
  || context.db.get(
    `select 1 from movement where StoreID = ? and Kind = ? and OrderID = ? and +Account = 'stock' and Units <> 0`,
    context.StoreID, Kind, OrderID,
  ) !== undefined

/** If only prices of a document were corrected, the warehouse's confirmations stay and get the new prices. */
const correctConfirmationPrices = (context: StoreContext, Source: PostingKind, ROrderID: number, goods: readonly GoodsToConfirm[]) => {
  const { db, StoreID } = context
  const entered = db.all<{ OrderID: number }>(
    `select OrderID from stockinout where StoreID = ? and Kind = 'RKD' and Source = ? and ROrderID = ?`,
    StoreID, Source, ROrderID,
  )
  for (const { ProductID, WarehouseID, Price } of goods) {
    db.update('waitinggoods', { Price }, { StoreID, Source, ROrderID, ProductID, WarehouseID })
    if (Price !== null) for (const { OrderID } of entered) correctIncomingPrice(context, 'RKD', OrderID, ProductID, Price)
  }
}

const withoutPrices = (goods: readonly GoodsToConfirm[]) =>
  goods.map(({ ProductID, WarehouseID, Units }) => ({ ProductID, WarehouseID, Units }))

/** Refuses to change or delete a document if the warehouse has confirmed any of it. */
export const checkWarehouseHasNotConfirmed = (
  context: StoreContext, Source: PostingKind, ROrderID: number, refuseInTwoSteps: () => never,
) => {
  if (findWaitingGoods(context, Source, ROrderID).every(({ Units, Rest }) => Units === Rest)) return
  if (hasTwoStepStock(context)) refuseInTwoSteps()
  // The store has switched two-step stock off since, so this confirmation can no longer be voided: another document has to
  // correct the stock.
  if (Source === 'XSD' || Source === 'JHD') refuse('货品已出入库，多了请退货，少了请另开单据')
  refuse('货品已出入库，请另开单据更正')
}

/** Replaces the products of a document that wait for the warehouse's confirmation, and returns what changed. */
const replaceWaitingGoods = (
  context: StoreContext, Source: PostingKind, ROrderID: number, goods: readonly GoodsToConfirm[],
): BalanceChange[] => {
  const { db, StoreID } = context
  const before = findWaitingGoods(context, Source, ROrderID)
  if (isDeepStrictEqual(withoutPrices(before), withoutPrices(goods))) {
    correctConfirmationPrices(context, Source, ROrderID, goods)
    return []
  }
  checkWarehouseHasNotConfirmed(context, Source, ROrderID, () => refuse('货品已出入库，请先作废出入库单'))
  db.run('delete from waitinggoods where StoreID = ? and Source = ? and ROrderID = ?', StoreID, Source, ROrderID)
  for (const row of goods) db.insert('waitinggoods', { ...row, StoreID, Source, ROrderID, Rest: row.Units })
  // Reading them again refuses quantities that are too large to be read: otherwise nobody could delete the document.
  return findWaitingGoods(context, Source, ROrderID).map(({ ProductID, WarehouseID, Units }) => {
    const previous = before.find(row => row.ProductID === ProductID && row.WarehouseID === WarehouseID)
    return { Account: 'waiting', ItemID: ProductID, PlaceID: WarehouseID, Units: Units - (previous?.Units ?? 0), Balance: Units }
  })
}

/**
 * Books a document that has products. `listedBefore` has its lines as they were last saved, and is empty for a new document. With
 * two-step stock, the products wait for the warehouse's confirmation.
 */
export const bookGoodsDocument = (
  context: StoreContext, posting: Posting, listed: readonly Movement[], listedBefore: readonly Movement[] = [],
) => {
  const { db, StoreID } = context
  const { Kind, OrderID } = posting
  const waiting = findWaitingGoods(context, Kind, OrderID)
  const movements = listedBefore.length
    ? calculateMovementsOfEditedDocument(listed, listedBefore, [
        ...findMovements(context, Kind, OrderID),
        ...waiting.map(({ ProductID, WarehouseID, Units }): Movement =>
          ({ Account: 'stock', ItemID: ProductID, PlaceID: WarehouseID, Units })),
      ])
    : listed
  if (!waiting.length && skipsConfirmation(context, Kind, OrderID)) return book(context, posting, movements)
  const mustWait = ({ Account, ItemID, Units }: Movement) => Account === 'stock' && Units !== 0 && hasStockTracking(context, ItemID)
  // The incoming products of a transfer wait only after they have left the other warehouse (`adjustGoodsInTransit`).
  const movementsToWait = movements.filter(movement => mustWait(movement) && !(Kind === 'DBD' && movement.Units > 0))
  const waitingChanges = replaceWaitingGoods(context, Kind, OrderID, groupGoodsToConfirm(movementsToWait, findMainWarehouseID(db, StoreID)))
  return [...book(context, posting, movements.filter(movement => !mustWait(movement))), ...waitingChanges]
}

/** Reverses all movements of a deleted document. Refuses this if the warehouse has confirmed any of it. */
export const unbookGoodsDocument = (context: StoreContext, Kind: PostingKind, OrderID: number) => {
  replaceWaitingGoods(context, Kind, OrderID, [])
  return unbook(context, Kind, OrderID)
}

/** Changes how much of a product still waits for the warehouse: less after a confirmation, more after a confirmation was voided. */
export const adjustWaitingUnits = (
  { db, StoreID }: StoreContext,
  Source: string,
  ROrderID: number,
  { ProductID, WarehouseID }: ProductInWarehouse,
  units: number,
) =>
  db.run('update waitinggoods set Rest = Rest + ? where StoreID = ? and Source = ? and ROrderID = ? and ProductID = ? and WarehouseID = ?',
    units, StoreID, Source, ROrderID, ProductID, WarehouseID)

/**
 * Adds products of a transfer that have left one warehouse to those that wait to enter the other. Negative `units` undo
 * this; the result is false if some of them have entered already.
 */
export const adjustGoodsInTransit = ({ db, StoreID }: StoreContext, transferID: number, ProductID: number, units: number): boolean => {
  const [waiting] = db.all<{ Units: number, Rest: number }>(`
    insert into waitinggoods (StoreID, Source, ROrderID, ProductID, WarehouseID, Units, Rest)
    select StoreID, 'DBD', OrderID, ?3, InWarehouseID, ?4, ?4 from stocktransfer where StoreID = ?1 and OrderID = ?2
    on conflict do update set Units = Units + excluded.Units, Rest = Rest + excluded.Rest
    returning Units, Rest`, StoreID, transferID, ProductID, units)
  if (waiting?.Units === 0) db.run(
    `delete from waitinggoods where StoreID = ? and Source = 'DBD' and ROrderID = ? and ProductID = ? and Units = 0`,
    StoreID, transferID, ProductID,
  )
  return waiting !== undefined && waiting.Rest >= 0
}

/** While products wait for the warehouse, two-step stock can't be switched off. */
export const hasWaitingGoods = ({ db, StoreID }: StoreContext) =>
  db.get('select 1 from waitinggoods where StoreID = ? and Rest <> 0', StoreID) !== undefined
