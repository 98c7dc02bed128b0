import { isDeepStrictEqual } from 'node:util'
import type { CounterpartyKind } from '#model/document.ts'
import { sumOf } from '#server/data/amounts.ts'
import { findMovementsAffectingCosts, recalculateCosts } from '#server/ledger/averageCosts.ts'
import type { Account, StoreContext, Movement, PostingKind } from '#server/ledger/movements.ts'
import { findMainWarehouseID } from '#server/ledger/documentReferences.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'

/** A document as lists of money flows show it. */
export interface Posting {
  Kind: PostingKind
  OrderID: number
  OrderDate: string
  OperatorID?: number
  Counterparty?: CounterpartyKind
  CounterpartyID?: number
  CounterpartyName?: string
  /** Only for other income and other expenses: the item type. */
  TypeID?: number
  /** The id of the submission that created this document. */
  RequestID?: string
}

/**
 * How a document changed one balance: `Units` is the change, `Balance` the result. The account `waiting` has products that
 * wait for the warehouse's confirmation.
 */
export interface BalanceChange {
  Account: Account | 'waiting'
  ItemID: number
  PlaceID: number
  Units: number
  Balance: number
}

export const hasStockTracking = ({ db, StoreID }: StoreContext, ProductID: number) =>
  db.get('select 1 from product where ProductID = ? and StoreID = ? and IsZeroStock = 0', ProductID, StoreID) !== undefined

/** The price of one piece of each product, averaged over all its lines: some may be gifts. */
const calculateAveragePrices = (movements: readonly Movement[]) => {
  const bought = Map.groupBy(movements.filter(({ Account, Price }) => Account === 'stock' && Price !== undefined), ({ ItemID }) => ItemID)
  return new Map([...bought].map(([ItemID, lines]) => {
    const units = sumOf(lines, ({ Units }) => Units)
    return [ItemID, units ? sumOf(lines, ({ Units, Price = 0 }) => Units * Price) / units : lines[0]?.Price]
  }))
}

/**
 * Puts the main warehouse's own id in place of 0, removes the stock movements of products without stock tracking, and drops
 * empty movements. If the document moved such a product while it still had stock tracking, that movement stays, at the
 * document's current price.
 */
const withoutUntrackedStock = (context: StoreContext, movements: readonly Movement[], movedBefore: readonly Movement[]) => {
  const mainWarehouseID = movements.some(({ Account, PlaceID }) => Account === 'stock' && PlaceID === 0) ? findMainWarehouseID(context.db, context.StoreID) : 0
  const isTracked = new Map(movements.filter(({ Account }) => Account === 'stock').map(({ ItemID }) => [ItemID, hasStockTracking(context, ItemID)]))
  const keptMovements = movedBefore.filter(({ Account, ItemID, Units }) => Account === 'stock' && Units !== 0 && isTracked.get(ItemID) === false)
  const isKept = new Set(keptMovements.map(({ ItemID }) => ItemID))
  const prices = calculateAveragePrices(movements)
  return movements
    .filter(({ Account, ItemID }) => Account !== 'stock' || !isKept.has(ItemID))
    .map((movement): Movement => {
      if (movement.Account !== 'stock') return movement
      const stored = { ...movement, PlaceID: movement.PlaceID || mainWarehouseID }
      return isTracked.get(movement.ItemID) ? stored : { ...stored, Units: 0, Price: prices.get(movement.ItemID) }
    })
    .concat(keptMovements.map(movement => ({ ...movement, Price: prices.get(movement.ItemID) })))
    .filter(({ Units, Price }) => Units !== 0 || Price !== undefined)
}

const sumStockUnitsByProduct = (movements: readonly Movement[]) => {
  const units = new Map<number, number>()
  for (const { Account, ItemID, Units } of movements) if (Account === 'stock') units.set(ItemID, (units.get(ItemID) ?? 0) + Units)
  return units
}

/**
 * Movements of a document that is saved again. The quantities in its lines (`listedBefore`) and what it moved
 * (`movedBefore`) differ for a product that had no stock tracking at the time: a sale of 3 took nothing out of stock. If the
 * product has stock tracking now, only the change counts: raised to 5, the sale takes 2; lowered to 1, it brings nothing
 * back.
 */
export const calculateMovementsOfEditedDocument = (
  movements: readonly Movement[], listedBefore: readonly Movement[], movedBefore: readonly Movement[],
) => {
  const [before, done] = [sumStockUnitsByProduct(listedBefore), sumStockUnitsByProduct(movedBefore)]
  const prices = calculateAveragePrices(movements)
  const differs = ({ Account, ItemID }: Movement) =>
    Account === 'stock' && before.has(ItemID) && before.get(ItemID) !== (done.get(ItemID) ?? 0)
  const changedMovements = movements.filter(differs)
  const units = sumStockUnitsByProduct(changedMovements)
  return movements.filter(movement => !differs(movement)).concat([...units].flatMap(([ItemID, wanted]) => {
    const Units = (done.get(ItemID) ?? 0) + wanted - (before.get(ItemID) ?? 0)
    const first = changedMovements.find(movement => movement.ItemID === ItemID)
    return first ? { ...first, Units: wanted < 0 ? Math.min(Units, 0) : Math.max(Units, 0), Price: prices.get(ItemID) } : []
  }))
}

export const findMovements = ({ db, StoreID }: StoreContext, Kind: PostingKind, OrderID: number) =>
  db.all<Movement>(
    'select Account, ItemID, PlaceID, Units from movement where StoreID = ? and Kind = ? and OrderID = ?',
    StoreID, Kind, OrderID,
  )

/**
 * A product whose stock tracking was switched off has no stock, so removing it from an old document must not bring any back.
 * Its movement stays in the ledger as a manually entered balance (`QC`) instead.
 */
const convertUntrackedStockToTypedBalance = (
  context: StoreContext,
  Kind: PostingKind,
  OrderID: number,
  newMovements: readonly Movement[],
) => {
  const { db, StoreID } = context
  const untrackedStockSql = `StoreID = ? and Kind = ? and OrderID = ? and +Account = 'stock' and Units <> 0
    and exists (select 1 from product where ProductID = ItemID and IsZeroStock = 1) and ItemID not in (select value from json_each(?))`
  const values = [
    StoreID, Kind, OrderID,
    JSON.stringify(newMovements.filter(({ Account }) => Account === 'stock').map(({ ItemID }) => ItemID)),
  ]
  if (!db.get(`select 1 from movement where ${untrackedStockSql}`, ...values)) return
  db.run(`update movement set Kind = 'QC', OrderID = ?, Price = null where ${untrackedStockSql}`, assignNumber(context, 'QC'), ...values)
}

type CostMovement = ReturnType<typeof findMovementsAffectingCosts>[number]

/** Products whose movements by a document have changed, each with its earliest date before or after the change. */
const findProductsToRecalculate = (before: readonly CostMovement[], now: readonly CostMovement[]) => {
  const ofGoods = (moves: readonly CostMovement[], ProductID: number) => moves.filter(({ ItemID }) => ItemID === ProductID)
  return [...Map.groupBy([...before, ...now], ({ ItemID }) => ItemID)]
    .filter(([ItemID]) => !isDeepStrictEqual(ofGoods(before, ItemID), ofGoods(now, ItemID)))
    .map(([ItemID, moves]) => ({ ItemID, OrderDate: moves.map(({ OrderDate }) => OrderDate).sort()[0] ?? '' }))
}

/**
 * The only function that changes balances. Saving, editing and deleting a document all replace its stored movements, so an
 * edit reverses exactly what was saved.
 */
const replaceMovements = (
  context: StoreContext, Kind: PostingKind, OrderID: number, OrderDate: string, movements: readonly Movement[],
): BalanceChange[] => {
  const { db, StoreID } = context
  const costsBefore = findMovementsAffectingCosts(context, Kind, OrderID)
  convertUntrackedStockToTypedBalance(context, Kind, OrderID, movements)
  const before = findMovements(context, Kind, OrderID)
  const after = withoutUntrackedStock(context, movements, before)

  const changes = new Map<string, BalanceChange>()
  const add = ({ Account, ItemID, PlaceID, Units }: Movement, sign: 1 | -1) => {
    const key = `${Account} ${ItemID} ${PlaceID}`
    const change = changes.get(key) ?? { Account, ItemID, PlaceID, Units: 0, Balance: 0 }
    change.Units += sign * Units
    changes.set(key, change)
  }
  for (const movement of before) add(movement, -1)
  for (const movement of after) add(movement, 1)

  if (before.length) db.run('delete from movement where StoreID = ? and Kind = ? and OrderID = ?', StoreID, Kind, OrderID)
  after.forEach(({ Account, ItemID, PlaceID, Units, Price }, Line) => db.run(`
    insert into movement (StoreID, Kind, OrderID, Line, OrderDate, Account, ItemID, PlaceID, Units, Price)
    values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`, StoreID, Kind, OrderID, Line, OrderDate, Account, ItemID, PlaceID, Units, Price))

  const changed = [...changes.values()].filter(({ Units }) => Units !== 0)
  for (const change of changed) {
    change.Balance = db.get<{ Units: number }>(`
      insert into balance (StoreID, Account, ItemID, PlaceID, Units) values (?, ?, ?, ?, ?)
      on conflict do update set Units = Units + excluded.Units
      returning Units`, StoreID, change.Account, change.ItemID, change.PlaceID, change.Units)?.Units ?? 0
  }

  recalculateCosts(context, findProductsToRecalculate(costsBefore, findMovementsAffectingCosts(context, Kind, OrderID)))
  return changed
}

/** Raises the version of a document, so that a save is refused if it is based on the previous one. */
export const bumpVersion = ({ db, StoreID }: StoreContext, Kind: PostingKind, OrderID: number) =>
  db.run('update posting set Version = Version + 1 where StoreID = ? and Kind = ? and OrderID = ?', StoreID, Kind, OrderID)

/** Books a saved document, in place of the movements that it had before. */
export const book = (context: StoreContext, posting: Posting, movements: readonly Movement[]) => {
  const { db, StoreID } = context
  const { Kind, OrderID, OrderDate, RequestID, ...rest } = posting
  const known = db.update('posting', { OrderDate, ...rest }, { StoreID, Kind, OrderID })
  if (known) bumpVersion(context, Kind, OrderID)
  else db.insert('posting', { StoreID, Kind, OrderID, OrderDate, ...rest, RequestID: RequestID || undefined })
  return replaceMovements(context, Kind, OrderID, OrderDate, movements)
}

/** Reverses all movements of a deleted document. */
export const unbook = (context: StoreContext, Kind: PostingKind, OrderID: number) => {
  context.db.run('delete from posting where StoreID = ? and Kind = ? and OrderID = ?', context.StoreID, Kind, OrderID)
  return replaceMovements(context, Kind, OrderID, '', [])
}

/** Corrects the price at which a document brought in a product, and all costs that follow from it. */
export const correctIncomingPrice = (context: StoreContext, Kind: PostingKind, OrderID: number, ProductID: number, Price: number) => {
  const { db, StoreID } = context
  const [corrected] = db.all<{ OrderDate: string }>(`
    update movement set Price = ? where StoreID = ? and Kind = ? and OrderID = ? and +Account = 'stock' and ItemID = ? and Price <> ?
    returning OrderDate`, Price, StoreID, Kind, OrderID, ProductID, Price)
  if (corrected) recalculateCosts(context, [{ ItemID: ProductID, OrderDate: corrected.OrderDate }])
}

/** Finds a balance that the changes lowered below 0: of one `item`, or of any. */
export const findOverdraft = (changes: readonly BalanceChange[], account: Account, item?: number) =>
  changes.find(({ Account, ItemID, Units, Balance }) => Account === account && (item ?? ItemID) === ItemID && Units < 0 && Balance < 0)
