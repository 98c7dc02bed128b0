import { isDeepStrictEqual } from 'node:util'
import { isAfter, calculateAssembledUnitCosts, findAssembliesUsing, type Moment } from '#server/ledger/assemblyCosts.ts'
import { recalculateLossCosts, recalculateSaleCosts } from '#server/ledger/documentCosts.ts'
import type { StoreContext, Movement, PostingKind } from '#server/ledger/movements.ts'

/**
 * A product costs the moving average of what came in: each purchase mixes its price into the cost of the stock that it
 * meets. Sales, returns, transfers and losses leave the average alone. A step is a row of `goodscost`: the average from one
 * moment on. A document changes the average from its own date on, so the recalculation begins there and corrects everything
 * that was sold or lost since. Costs depend on the stored documents alone, not on the order in which they were entered,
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

/**
 * Above any real cost, but below the largest amount that a form can send. It keeps costs finite, whatever somebody assembles:
 * otherwise sales would never get their right cost again.
 */
const maxUnitCost = 9e9

const findLastCostBefore = ({ db, StoreID }: StoreContext, ItemID: number, { OrderDate, AssembleID }: Moment) => db.get<CostStep>(`
  select OrderDate, AssembleID, UnitCost from goodscost
  where StoreID = ? and ItemID = ? and (OrderDate, AssembleID) < (?, ?)
  order by OrderDate desc, AssembleID desc limit 1`, StoreID, ItemID, OrderDate, AssembleID)

/** Products of a transfer belong to the store's stock even while they are between two warehouses, so these movements don't count. */
const isTransferSql = `Kind in ('CKD', 'RKD') and exists (
  select 1 from stockinout as moved
  where moved.StoreID = movement.StoreID and moved.Kind = movement.Kind and moved.OrderID = movement.OrderID and Source = 'DBD')`

const movementOrderSql = 'OrderDate, Kind, OrderID, Line'

interface MovementPosition { Kind: string, OrderID: number, Line: number }

const startRecalculation = (context: StoreContext, ItemID: number, from: string): Recalculation => {
  const { db, StoreID } = context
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
  let nextPosition = ['~', '', 0, 0]
  for (const arrival of arrivals.toReversed()) {
    const position = [arrival.OrderDate, arrival.Kind, arrival.OrderID, arrival.Line]
    Held -= db.get<{ Moved: number }>(`
      select total(iif(${isTransferSql}, 0, Units)) as Moved
      from movement where StoreID = ? and Account = 'stock' and ItemID = ? and (${movementOrderSql}) >= (?, ?, ?, ?) and (${movementOrderSql}) < (?, ?, ?, ?)`,
    StoreID, ItemID, ...position, ...nextPosition)?.Moved ?? 0
    arrival.Held = Held
    nextPosition = position
  }
  return { from, before: findLastCostBefore(context, ItemID, { OrderDate: from, AssembleID: 0 }), steps: [], arrivals, nextIndex: 0 }
}

/**
 * Includes the arrivals before `end`, or all of them, and returns the average cost by then. If the stock had no cost before,
 * it gets the price of the first arrival.
 */
const includeArrivalsAndFindCost = (recalculation: Recalculation, end?: Moment) => {
  for (
    let arrival = recalculation.arrivals[recalculation.nextIndex];
    arrival && (!end || isAfter(end, arrival));
    arrival = recalculation.arrivals[++recalculation.nextIndex]
  ) {
    const { OrderDate, AssembleID, Held, Units, Price } = arrival
    const last = recalculation.steps.at(-1)
    const cost = (last ?? recalculation.before)?.UnitCost
    const held = Math.max(Held, 0)
    // A price without a quantity replaces the average: a user entered the cost, or the product has no stock tracking.
    const UnitCost = Math.min(maxUnitCost, cost === undefined || Units <= 0 ? Price : (held * cost + Units * Price) / (held + Units))
    if (last && !isAfter(arrival, last)) last.UnitCost = UnitCost
    else recalculation.steps.push({ OrderDate, AssembleID, UnitCost })
  }
  return (recalculation.steps.at(-1) ?? recalculation.before)?.UnitCost
}

/** Saves the recalculated average costs of a product. Also corrects the cost of sales and losses, from the first changed average on. */
const saveRecalculation = (context: StoreContext, ProductID: number, recalculation: Recalculation) => {
  const { db, StoreID } = context
  includeArrivalsAndFindCost(recalculation)
  const { from, before, steps } = recalculation
  const known = db.all<CostStep>(`
    select OrderDate, AssembleID, UnitCost from goodscost
    where StoreID = ? and ItemID = ? and OrderDate >= ? order by OrderDate, AssembleID`, StoreID, ProductID, from)
  const firstNew = steps.findIndex((step, index) => !isDeepStrictEqual({ ...known[index] }, step))
  const firstChange = firstNew < 0 ? steps.length : firstNew
  const changed = [steps[firstChange], known[firstChange]].flatMap(step => step?.OrderDate ?? []).sort()[0]
  if (changed === undefined) return
  db.run('delete from goodscost where StoreID = ? and ItemID = ? and OrderDate >= ?', StoreID, ProductID, changed)
  for (const step of steps) if (step.OrderDate >= changed) db.insert('goodscost', { ...step, StoreID, ItemID: ProductID })
  db.update('product', { UnitCost: (steps.at(-1) ?? before)?.UnitCost ?? 0 }, { StoreID, ProductID })
  // The first cost of a product also applies to everything that was sold or lost before it, so correct these too.
  const since = before || firstChange ? changed : ''
  recalculateSaleCosts(context, ProductID, since)
  recalculateLossCosts(context, ProductID, since)
}

/** The cost of one piece of each product that an assembly makes, from the stored costs of its parts. */
export const calculateUnitCostsOfAssembly = (context: StoreContext, assembly: Moment) =>
  calculateAssembledUnitCosts(context, assembly.AssembleID, ProductID => findLastCostBefore(context, ProductID, assembly)?.UnitCost)

/**
 * Stock movements of a document that affect average costs: those with a price, and those before a later change of the cost,
 * since a later purchase then meets more or less stock.
 */
export const findMovementsAffectingCosts = ({ db, StoreID }: StoreContext, Kind: PostingKind, OrderID: number) =>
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
export const recalculateCosts = (context: StoreContext, moved: readonly { ItemID: number, OrderDate: string }[]) => {
  const { db, StoreID } = context
  const recalculations = new Map<number, Recalculation>()
  /** Assemblies still to be recalculated, the next one last. */
  const due: Moment[] = []
  /** Assemblies that are or were in `due`. Many products may lead to the same one. */
  const found = new Set<number>()
  const includeProduct = (ItemID: number, OrderDate: string, usedSince: Moment) => {
    const existing = recalculations.get(ItemID)
    if (existing && existing.from <= OrderDate) return existing
    const recalculation = startRecalculation(context, ItemID, OrderDate)
    recalculations.set(ItemID, recalculation)
    const uses = findAssembliesUsing(context, ItemID, usedSince).filter(({ AssembleID }) => !found.has(AssembleID))
    for (const { AssembleID } of uses) found.add(AssembleID)
    due.push(...uses)
    if (uses.length) due.sort((one, other) => isAfter(other, one) ? 1 : isAfter(one, other) ? -1 : 0)
    return recalculation
  }

  for (const { ItemID, OrderDate } of moved) {
    // The first cost of a product also applies to assemblies that used it before, so recalculate all of them.
    const isFirst = !db.get(
      'select 1 from goodscost where StoreID = ? and ItemID = ? and OrderDate < ? and AssembleID = 0',
      StoreID, ItemID, OrderDate,
    )
    includeProduct(ItemID, OrderDate, { OrderDate: isFirst ? '' : OrderDate, AssembleID: 0 })
  }
  let lastMoment: Moment | undefined
  for (let assembly = due.pop(); assembly; assembly = due.pop()) {
    if (lastMoment && !isAfter(assembly, lastMoment)) continue
    const at = lastMoment = assembly
    let isChanged = false
    const prices = calculateAssembledUnitCosts(context, at.AssembleID, ProductID => {
      const stored = findLastCostBefore(context, ProductID, at)?.UnitCost
      const recalculation = recalculations.get(ProductID)
      if (!recalculation) return stored
      const cost = recalculation.from <= at.OrderDate ? includeArrivalsAndFindCost(recalculation, at) : stored
      isChanged ||= cost === undefined || cost !== stored
      return cost
    })
    if (isChanged) for (const [ItemID, Price] of prices) {
      const changedMovements = db.run(`
        update movement set Price = ?1
        where StoreID = ?2 and Account = 'stock' and ItemID = ?3 and OrderDate = ?4 and Kind = 'ZC' and OrderID = ?5 and Price <> ?1`,
      Price, StoreID, ItemID, at.OrderDate, at.AssembleID)
      if (!changedMovements) continue
      const recalculation = includeProduct(ItemID, at.OrderDate, at)
      includeArrivalsAndFindCost(recalculation, at)
      for (let index = recalculation.nextIndex; ; index++) {
        const arrival = recalculation.arrivals[index]
        if (!arrival || isAfter(arrival, at)) break
        arrival.Price = Price
      }
    }
  }
  for (const [ProductID, recalculation] of recalculations) saveRecalculation(context, ProductID, recalculation)
}
