import { isDeepStrictEqual } from 'node:util'
import { isAfter, assembledUnitCosts, assembliesUsing, type Moment } from '#server/ledger/assemblyCosts.ts'
import { recalculateLossCosts, recalculateSaleCosts } from '#server/ledger/documentCosts.ts'
import type { StoreContext, Movement, PostingKind } from '#server/ledger/movements.ts'

/**
 * A product costs the moving average of what came in: each purchase mixes its price into the cost of the stock that it
 * meets. Sales, returns, transfers and losses leave the average alone. A step is a row of `goodscost`: the average from one
 * moment on. A document changes the average from its own date on, so the recalculation begins there and corrects everything
 * that was sold or lost since. Costs depend on the stored documents alone, not on the order in which they were typed,
 * corrected or deleted.
 */
interface CostStep extends Moment {
  UnitCost: number
}

interface Arrival extends Moment {
  Held: number
  Units: number
  Price: number
}

/**
 * The recalculation of one product from a date on. `steps` has the new costs so far; the arrivals from `nextIndex` on aren't
 * included yet.
 */
interface Recalculation {
  from: string
  before: CostStep | undefined
  steps: CostStep[]
  arrivals: readonly Arrival[]
  nextIndex: number
}

const lastCostBefore = ({ db, StoreID }: StoreContext, ItemID: number, { OrderDate, AssembleID }: Moment) => db.get<CostStep>(`
  select OrderDate, AssembleID, UnitCost from goodscost
  where StoreID = ? and ItemID = ? and (OrderDate, AssembleID) < (?, ?)
  order by OrderDate desc, AssembleID desc limit 1`, StoreID, ItemID, OrderDate, AssembleID)

/** Products of a transfer belong to the store's stock even while they are between two warehouses, so these movements don't count. */
const isTransferSql = `Kind in ('CKD', 'RKD') and exists (
  select 1 from stockinout as moved
  where moved.StoreID = movement.StoreID and moved.Kind = movement.Kind and moved.OrderID = movement.OrderID and Source = 'DBD')`

const movementOrderSql = 'OrderDate, Kind, OrderID, Line'

interface MovementPosition { Kind: string, OrderID: number, Line: number }

const startRecalculation = (books: StoreContext, ItemID: number, from: string): Recalculation => {
  const { db, StoreID } = books
  const arrivals = db.all<Arrival & MovementPosition>(`
    select ${movementOrderSql}, iif(Kind = 'ZC', OrderID, 0) as AssembleID, 0 as Held, Units, Price
    from movement where StoreID = ? and Account = 'stock' and ItemID = ? and OrderDate >= ? and Price is not null
    order by ${movementOrderSql}`, StoreID, ItemID, from)
  let Held = db.get<{ Held: number }>(`
    select (
      select total(Units) from balance where StoreID = ?1 and Account = 'stock' and ItemID = ?2
    ) + (
      select total(Rest) from waitinggoods where StoreID = ?1 and Source = 'DBD' and ProductID = ?2 and Rest <> 0 and Rest > 0
    ) as Held`, StoreID, ItemID)?.Held ?? 0
  // Find the stock that each arrival met (`Held`): the current stock less all movements since. This goes back from the
  // latest arrival to the first, so that each movement is read once.
  let next = ['~', '', 0, 0]
  for (const arrival of arrivals.toReversed()) {
    const here = [arrival.OrderDate, arrival.Kind, arrival.OrderID, arrival.Line]
    Held -= db.get<{ Moved: number }>(`
      select total(iif(${isTransferSql}, 0, Units)) as Moved
      from movement where StoreID = ? and Account = 'stock' and ItemID = ? and (${movementOrderSql}) >= (?, ?, ?, ?) and (${movementOrderSql}) < (?, ?, ?, ?)`,
    StoreID, ItemID, ...here, ...next)?.Moved ?? 0
    arrival.Held = Held
    next = here
  }
  return { from, before: lastCostBefore(books, ItemID, { OrderDate: from, AssembleID: 0 }), steps: [], arrivals, nextIndex: 0 }
}

/**
 * Includes the arrivals before `end`, or all of them, and returns the average cost by then. If the stock had no cost before,
 * it gets the price of the first arrival.
 */
const recalculateUntil = (walk: Recalculation, end?: Moment) => {
  for (let arrival = walk.arrivals[walk.nextIndex]; arrival && (!end || isAfter(end, arrival)); arrival = walk.arrivals[++walk.nextIndex]) {
    const { OrderDate, AssembleID, Held, Units, Price } = arrival
    const last = walk.steps.at(-1)
    const cost = (last ?? walk.before)?.UnitCost
    const held = Math.max(Held, 0)
    // A price without a quantity replaces the average: a person typed the cost, or the product has no stock tracking.
    const UnitCost = cost === undefined || Units <= 0 ? Price : (held * cost + Units * Price) / (held + Units)
    if (last && !isAfter(arrival, last)) last.UnitCost = UnitCost
    else walk.steps.push({ OrderDate, AssembleID, UnitCost })
  }
  return (walk.steps.at(-1) ?? walk.before)?.UnitCost
}

/** Saves the recalculated average costs of a product, and corrects the sales and losses since the first one that changed. */
const saveRecalculation = (books: StoreContext, ProductID: number, walk: Recalculation) => {
  const { db, StoreID } = books
  recalculateUntil(walk)
  const { from, before, steps } = walk
  const known = db.all<CostStep>(`
    select OrderDate, AssembleID, UnitCost from goodscost
    where StoreID = ? and ItemID = ? and OrderDate >= ? order by OrderDate, AssembleID`, StoreID, ProductID, from)
  const firstNew = steps.findIndex((step, index) => !isDeepStrictEqual({ ...known[index] }, step))
  const place = firstNew < 0 ? steps.length : firstNew
  const changed = [steps[place], known[place]].flatMap(step => step?.OrderDate ?? []).sort()[0]
  if (changed === undefined) return
  db.run('delete from goodscost where StoreID = ? and ItemID = ? and OrderDate >= ?', StoreID, ProductID, changed)
  for (const step of steps) if (step.OrderDate >= changed) db.insert('goodscost', { ...step, StoreID, ItemID: ProductID })
  db.update('product', { UnitCost: (steps.at(-1) ?? before)?.UnitCost ?? 0 }, { StoreID, ProductID })
  // The first cost of a product also applies to all that was sold or lost before it, so correct these too.
  const since = before || place ? changed : ''
  recalculateSaleCosts(books, ProductID, since)
  recalculateLossCosts(books, ProductID, since)
}

/** The cost of one piece of each product that an assembly makes, from the stored costs of its parts. */
export const assembledUnitCostsAt = (books: StoreContext, at: Moment) =>
  assembledUnitCosts(books, at.AssembleID, ProductID => lastCostBefore(books, ProductID, at)?.UnitCost)

/**
 * Stock movements of a document that affect average costs: those with a price, and those before a later change of the cost,
 * since a later purchase then meets more or less stock.
 */
export const findCostMovements = ({ db, StoreID }: StoreContext, Kind: PostingKind, OrderID: number) =>
  db.all<Pick<Movement, 'ItemID' | 'Units' | 'Price'> & { OrderDate: string }>(`
    select ItemID, OrderDate, Units, Price from movement as moved
    where StoreID = ? and Kind = ? and OrderID = ? and +Account = 'stock' and (Price is not null or exists (
      select 1 from goodscost as later
      where later.StoreID = moved.StoreID and later.ItemID = moved.ItemID and later.OrderDate >= moved.OrderDate
    )) order by Line`, StoreID, Kind, OrderID)

/**
 * Recalculates the average cost of products, each from its `OrderDate` on, with the cost of sales and losses since then.
 * Products that were assembled from them follow. All products advance together from one assembly to the next, so each
 * assembly is calculated once, and only from what came before it.
 */
export const recalculateCosts = (books: StoreContext, moved: readonly { ItemID: number, OrderDate: string }[]) => {
  const { db, StoreID } = books
  const recalculations = new Map<number, Recalculation>()
  /** Assemblies still to be recalculated, the next one last. */
  const due: Moment[] = []
  const includeProduct = (ItemID: number, OrderDate: string, usedSince: Moment) => {
    const open = recalculations.get(ItemID)
    if (open && open.from <= OrderDate) return open
    const walk = startRecalculation(books, ItemID, OrderDate)
    recalculations.set(ItemID, walk)
    const uses = assembliesUsing(books, ItemID, usedSince)
    due.push(...uses)
    if (uses.length) due.sort((one, other) => isAfter(other, one) ? 1 : isAfter(one, other) ? -1 : 0)
    return walk
  }

  for (const { ItemID, OrderDate } of moved) {
    // The first cost of a product also applies to assemblies that used it before, so recalculate all of them.
    const isFirst = !db.get(
      'select 1 from goodscost where StoreID = ? and ItemID = ? and OrderDate < ? and AssembleID = 0',
      StoreID, ItemID, OrderDate,
    )
    includeProduct(ItemID, OrderDate, { OrderDate: isFirst ? '' : OrderDate, AssembleID: 0 })
  }
  let done: Moment | undefined
  for (let assembly = due.pop(); assembly; assembly = due.pop()) {
    if (done && !isAfter(assembly, done)) continue
    const at = done = assembly
    let isChanged = false
    const prices = assembledUnitCosts(books, at.AssembleID, ProductID => {
      const stored = lastCostBefore(books, ProductID, at)?.UnitCost
      const walk = recalculations.get(ProductID)
      if (!walk) return stored
      const cost = walk.from <= at.OrderDate ? recalculateUntil(walk, at) : stored
      isChanged ||= cost === undefined || cost !== stored
      return cost
    })
    if (isChanged) for (const [ItemID, Price] of prices) {
      const came = db.run(`
        update movement set Price = ?1
        where StoreID = ?2 and Kind = 'ZC' and OrderID = ?3 and +Account = 'stock' and ItemID = ?4 and Price <> ?1`,
      Price, StoreID, at.AssembleID, ItemID)
      if (!came) continue
      const walk = includeProduct(ItemID, at.OrderDate, at)
      recalculateUntil(walk, at)
      for (let place = walk.nextIndex; ; place++) {
        const arrival = walk.arrivals[place]
        if (!arrival || isAfter(arrival, at)) break
        arrival.Price = Price
      }
    }
  }
  for (const [ProductID, walk] of recalculations) saveRecalculation(books, ProductID, walk)
}
