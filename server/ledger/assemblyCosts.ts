import { cents } from '#model/rounding.ts'
import type { AssembleItem } from '#model/stock.ts'
import { shareOut, sumOf } from '#server/data/amounts.ts'
import type { StoreContext } from '#server/ledger/movements.ts'

/**
 * A position in the order in which stock comes in. `AssembleID` is 0 for everything except assemblies, which come last at
 * the same date and time.
 */
export interface Moment {
  OrderDate: string
  AssembleID: number
}

export const isAfter = (one: Moment, other: Moment) =>
  one.OrderDate > other.OrderDate || one.OrderDate === other.OrderDate && one.AssembleID > other.AssembleID

/** Assemblies after this moment that use the product as a part. */
export const findAssembliesUsing = ({ db, StoreID }: StoreContext, ProductID: number, { OrderDate, AssembleID }: Moment) => db.all<Moment>(`
  select distinct OrderDate, AssembleID from productassembleitem cross join productassemble using (StoreID, AssembleID)
  where StoreID = ? and ProductID = ? and Type = 0 and (OrderDate, AssembleID) > (?, ?)`, StoreID, ProductID, OrderDate, AssembleID)

/**
 * The cost of a part that was used before it had any cost: its first price that doesn't come from an assembly, otherwise its
 * `PurchaseCost`.
 */
const findFallbackUnitCost = ({ db, StoreID }: StoreContext, ProductID: number): number => db.get<{ Price: number }>(`
  select coalesce((
    select Price from movement
    where StoreID = ?1 and Account = 'stock' and ItemID = ?2 and Price is not null and Kind <> 'ZC'
    order by OrderDate, Kind, OrderID, Line limit 1
  ), (select PurchaseCost from product where ProductID = ?2 and IsZeroStock <> 1), 0) as Price`, StoreID, ProductID)?.Price ?? 0

/**
 * The cost of one piece of each assembled product. The parts, at their cost just before, and the fee for the work are shared
 * among the products by price.
 */
export const calculateAssembledUnitCosts = (
  context: StoreContext, AssembleID: number, costBefore: (ProductID: number) => number | undefined,
) => {
  const { db, StoreID } = context
  const items = db.all<AssembleItem>(
    'select * from productassembleitem where StoreID = ? and AssembleID = ? order by ItemID',
    StoreID, AssembleID,
  )
  const { Expend = 0 } = db.get<{ Expend: number }>(
    'select Expend from productassemble where StoreID = ? and AssembleID = ?',
    StoreID, AssembleID,
  ) ?? {}
  const used = items.filter(({ Type }) => Type === 0)
  const made = items.filter(({ Type }) => Type === 1)
  const total = cents(
    sumOf(used, ({ ProductID, Amount }) => (costBefore(ProductID) ?? findFallbackUnitCost(context, ProductID)) * Amount) + Expend,
  )
  const shares = shareOut(total, made.map(({ Price, Amount }) => Price * Amount))
  const byGoods = Map.groupBy(made.map((item, index) => ({ ...item, share: shares[index] ?? 0 })), ({ ProductID }) => ProductID)
  return new Map([...byGoods].map(([ProductID, lines]) => [
    ProductID,
    sumOf(lines, ({ share }) => share) / sumOf(lines, ({ Amount }) => Amount),
  ]))
}
