import { isDeepStrictEqual } from 'node:util'
import { book, keepsStock, movedAnew, movementsOf, reprice, unbook, type Change, type Posting } from '#server/ledger/ledger.ts'
import type { Books, Movement, PostingKind } from '#server/ledger/movements.ts'
import { mainWarehouse } from '#server/ledger/named.ts'
import { refuse } from '#server/requests/answers.ts'

/**
 * A store may have its goods leave and enter in two steps: a document says what is to move, and
 * the warehouse confirms what did. Until then the goods wait here and nothing of them is booked.
 * `Rest` is what still waits; like `Units` it is below zero for goods that leave. Few rows have any: whoever
 * looks for them also says that it is not 0, since SQLite finds the short indexes by this condition alone.
 */
export const stepTables = `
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

interface StoredGoods {
  ProductID: number
  WarehouseID: number
}

interface Goods extends StoredGoods {
  Units: number
  Price: number | null
}

/** One row for each goods and warehouse; several prices become their average. */
const joined = (movements: readonly Movement[], main: number) => {
  const rows = new Map<string, Goods>()
  for (const { ItemID, PlaceID, Units, Price = null } of movements) {
    const WarehouseID = PlaceID || main
    const row = rows.get(`${ItemID} ${WarehouseID}`) ?? { ProductID: ItemID, WarehouseID, Units: 0, Price }
    const all = row.Units + Units
    if (Price !== null && row.Price !== null && all !== 0) row.Price = (row.Units * row.Price + Units * Price) / all
    rows.set(`${ItemID} ${WarehouseID}`, { ...row, Units: all })
  }
  return [...rows.values()].sort((one, other) => one.ProductID - other.ProductID || one.WarehouseID - other.WarehouseID)
}

const waitingOf = ({ db, StoreID }: Books, Source: PostingKind, ROrderID: number) => db.all<Goods & { Rest: number }>(`
  select ProductID, WarehouseID, Units, Price, Rest from waitinggoods
  where StoreID = ? and Source = ? and ROrderID = ? order by ProductID, WarehouseID`, StoreID, Source, ROrderID)

export const hasTwoSteps = ({ db, StoreID }: Books) =>
  db.get('select 1 from store where StoreID = ? and StockInOut = 1', StoreID) !== undefined

/** A document whose goods moved at once goes on that way; all others follow the store's setting. */
const movesAtOnce = (books: Books, Kind: PostingKind, OrderID: number) =>
  !hasTwoSteps(books)
  || books.db.get(
    `select 1 from movement where StoreID = ? and Kind = ? and OrderID = ? and +Account = 'stock' and Units <> 0`,
    books.StoreID, Kind, OrderID,
  ) !== undefined

/** Goods that entered already keep their way through the warehouse when only their price is corrected. */
const correctPrices = (books: Books, Source: PostingKind, ROrderID: number, goods: readonly Goods[]) => {
  const { db, StoreID } = books
  const entered = db.all<{ OrderID: number }>(
    `select OrderID from stockinout where StoreID = ? and Kind = 'RKD' and Source = ? and ROrderID = ?`,
    StoreID, Source, ROrderID,
  )
  for (const { ProductID, WarehouseID, Price } of goods) {
    db.update('waitinggoods', { Price }, { StoreID, Source, ROrderID, ProductID, WarehouseID })
    if (Price !== null) for (const { OrderID } of entered) reprice(books, 'RKD', OrderID, ProductID, Price)
  }
}

const amountsOf = (goods: readonly Goods[]) => goods.map(({ ProductID, WarehouseID, Units }) => ({ ProductID, WarehouseID, Units }))

/** What the warehouse has confirmed, if only in part, is neither changed nor taken back. */
export const checkNotBegun = (books: Books, Source: PostingKind, ROrderID: number, refuseInTwoSteps: () => never) => {
  if (waitingOf(books, Source, ROrderID).every(({ Units, Rest }) => Units === Rest)) return
  if (hasTwoSteps(books)) refuseInTwoSteps()
  // Once the two steps are given up, confirmations stay: another document puts right what they moved.
  if (Source === 'XSD' || Source === 'JHD') refuse('货品已出入库，多了请退货，少了请另开单据')
  refuse('货品已出入库，请另开单据更正')
}

/** Lets goods wait in place of those that the document had waiting before; answers what that changed. */
const wait = (books: Books, Source: PostingKind, ROrderID: number, goods: readonly Goods[]): Change[] => {
  const { db, StoreID } = books
  const before = waitingOf(books, Source, ROrderID)
  if (isDeepStrictEqual(amountsOf(before), amountsOf(goods))) {
    correctPrices(books, Source, ROrderID, goods)
    return []
  }
  checkNotBegun(books, Source, ROrderID, () => refuse('货品已出入库，请先作废出入库单'))
  db.run('delete from waitinggoods where StoreID = ? and Source = ? and ROrderID = ?', StoreID, Source, ROrderID)
  for (const row of goods) db.insert('waitinggoods', { ...row, StoreID, Source, ROrderID, Rest: row.Units })
  return goods.map(({ ProductID, WarehouseID, Units }) => {
    const then = before.find(row => row.ProductID === ProductID && row.WarehouseID === WarehouseID)
    return { Account: 'waiting', ItemID: ProductID, PlaceID: WarehouseID, Units: Units - (then?.Units ?? 0), Balance: Units }
  })
}

/**
 * Books a document with goods in its lines; `before` is what it said when it was stored last.
 * Where the store works in two steps, the goods wait for the warehouse.
 */
export const bookGoods = (books: Books, posting: Posting, said: readonly Movement[], before: readonly Movement[] = []) => {
  const { db, StoreID } = books
  const { Kind, OrderID } = posting
  const waiting = waitingOf(books, Kind, OrderID)
  const movements = before.length
    ? movedAnew(said, before, [
        ...movementsOf(books, Kind, OrderID),
        ...waiting.map(({ ProductID, WarehouseID, Units }): Movement =>
          ({ Account: 'stock', ItemID: ProductID, PlaceID: WarehouseID, Units })),
      ])
    : said
  if (!waiting.length && movesAtOnce(books, Kind, OrderID)) return book(books, posting, movements)
  const waits = ({ Account, ItemID, Units }: Movement) => Account === 'stock' && Units !== 0 && keepsStock(books, ItemID)
  // What a transfer brings waits at its other end once it has left.
  const first = movements.filter(movement => waits(movement) && !(Kind === 'DBD' && movement.Units > 0))
  const waited = wait(books, Kind, OrderID, joined(first, mainWarehouse(db, StoreID)))
  return [...book(books, posting, movements.filter(movement => !waits(movement))), ...waited]
}

/** Takes back a deleted document, unless the warehouse confirmed some of it. */
export const unbookGoods = (books: Books, Kind: PostingKind, OrderID: number) => {
  wait(books, Kind, OrderID, [])
  return unbook(books, Kind, OrderID)
}

/** Some of a document's goods have moved and wait no longer, or came back and wait again. */
export const changeRest = (
  { db, StoreID }: Books,
  Source: string,
  ROrderID: number,
  { ProductID, WarehouseID }: StoredGoods,
  units: number,
) =>
  db.run('update waitinggoods set Rest = Rest + ? where StoreID = ? and Source = ? and ROrderID = ? and ProductID = ? and WarehouseID = ?',
    units, StoreID, Source, ROrderID, ProductID, WarehouseID)

/**
 * Goods of a transfer that have left one warehouse wait to enter the other; below zero they came back.
 * Answers whether as many were still on their way.
 */
export const sendOn = ({ db, StoreID }: Books, transfer: number, ProductID: number, units: number) => {
  const [waiting] = db.all<{ Units: number, Rest: number }>(`
    insert into waitinggoods (StoreID, Source, ROrderID, ProductID, WarehouseID, Units, Rest)
    select StoreID, 'DBD', OrderID, ?3, InWarehouseID, ?4, ?4 from stocktransfer where StoreID = ?1 and OrderID = ?2
    on conflict do update set Units = Units + excluded.Units, Rest = Rest + excluded.Rest
    returning Units, Rest`, StoreID, transfer, ProductID, units)
  if (waiting?.Units === 0) db.run(
    `delete from waitinggoods where StoreID = ? and Source = 'DBD' and ROrderID = ? and ProductID = ? and Units = 0`,
    StoreID, transfer, ProductID,
  )
  return waiting !== undefined && waiting.Rest >= 0
}

/** Whether goods wait for the warehouse; as long as some do, the two steps can't be given up. */
export const isWaiting = ({ db, StoreID }: Books) =>
  db.get('select 1 from waitinggoods where StoreID = ? and Rest <> 0', StoreID) !== undefined
