import { cents } from '#model/rounding.ts'
import type { AssembleItem } from '#model/stock.ts'
import { shareOut, sumOf } from '#server/data/amounts.ts'
import type { StoreContext } from '#server/ledger/movements.ts'

/** A moment in the order in which goods came in. At one time the assemblies are the last, by their numbers; 0 is all before them. */
export interface Moment {
  OrderDate: string
  AssembleID: number
}

export const isAfter = (one: Moment, other: Moment) =>
  one.OrderDate > other.OrderDate || one.OrderDate === other.OrderDate && one.AssembleID > other.AssembleID

/** The assemblies after a moment that used some goods up. */
export const assembliesUsing = ({ db, StoreID }: StoreContext, ProductID: number, { OrderDate, AssembleID }: Moment) => db.all<Moment>(`
  select distinct OrderDate, AssembleID from productassembleitem cross join productassemble using (StoreID, AssembleID)
  where StoreID = ? and ProductID = ? and Type = 0 and (OrderDate, AssembleID) > (?, ?)`, StoreID, ProductID, OrderDate, AssembleID)

/**
 * What goods count with that are used up before they had a cost: the first price that no assembly gave them,
 * else what the user expects to pay.
 */
const fallbackUnitCost = ({ db, StoreID }: StoreContext, ProductID: number) => db.get<{ Price: number }>(`
  select coalesce((
    select Price from movement
    where StoreID = ?1 and Account = 'stock' and ItemID = ?2 and Price is not null and Kind <> 'ZC'
    order by OrderDate, Kind, OrderID, Line limit 1
  ), (select PurchaseCost from product where ProductID = ?2 and IsZeroStock <> 1), 0) as Price`, StoreID, ProductID)?.Price ?? 0

/**
 * What one piece of each goods costs that an assembly made: what was used up for it, at its cost just before,
 * and the work, shared out by price.
 */
export const assembledUnitCosts = (books: StoreContext, AssembleID: number, costBefore: (ProductID: number) => number | undefined) => {
  const { db, StoreID } = books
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
    sumOf(used, ({ ProductID, Amount }) => (costBefore(ProductID) ?? fallbackUnitCost(books, ProductID)) * Amount) + Expend,
  )
  const shares = shareOut(total, made.map(({ Price, Amount }) => Price * Amount))
  const byGoods = Map.groupBy(made.map((item, index) => ({ ...item, share: shares[index] ?? 0 })), ({ ProductID }) => ProductID)
  return new Map([...byGoods].map(([ProductID, lines]) => [
    ProductID,
    sumOf(lines, ({ share }) => share) / sumOf(lines, ({ Amount }) => Amount),
  ]))
}
