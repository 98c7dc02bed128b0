import { round } from '#model/rounding.ts'
import type { Books, PostingKind } from '#server/ledger/movements.ts'

/**
 * Goods cost the moving average of what came in: each purchase mixes its price into the cost of
 * the stock that it meets. Sales, returns, transfers and losses leave the average alone.
 *
 * An old purchase may be edited or deleted after its goods were sold. Working backwards from
 * today's average would then give nonsense, so the average is worked out again from the goods'
 * own movements, in the order of their dates. It depends on the stored documents alone, not on
 * the order in which they were typed, and always lies between the lowest and the highest price
 * paid. What a sale cost was settled when it was saved and stays.
 */
const averageCost = (arrivals: readonly { Before: number, Units: number, Price: number }[]) =>
  arrivals.reduce((cost, { Before, Units, Price }) => {
    const held = Math.max(Before, 0)
    // A price without goods is a cost that a person typed.
    return Units > 0 ? (held * cost + Units * Price) / (held + Units) : Price
  }, 0)

/** Works out `UnitCost` of goods from all that is booked of them. */
export const renewCost = ({ db, StoreID }: Books, ProductID: number) => {
  const arrivals = db.all<{ Before: number, Units: number, Price: number }>(`
    select * from (
      select Units, Price, coalesce(sum(Units) over (
        order by OrderDate, Kind, OrderID, Line rows between unbounded preceding and 1 preceding
      ), 0) as Before
      from movement
      where StoreID = ? and Account = 'stock' and ItemID = ?
    ) where Price is not null`, StoreID, ProductID)
  db.run('update product set UnitCost = ? where ProductID = ? and StoreID = ?', round(averageCost(arrivals), 4), ProductID, StoreID)
}

/** The goods of a document whose stock it changed no later than some price came in. */
export const costsToRenew = ({ db, StoreID }: Books, Kind: PostingKind, OrderID: number) =>
  db.all<{ ItemID: number }>(`
    select distinct ItemID from movement as moved
    where StoreID = ? and Kind = ? and OrderID = ? and +Account = 'stock' and exists (
      select 1 from movement as priced
      where priced.StoreID = moved.StoreID and priced.ItemID = moved.ItemID and priced.Price is not null and priced.OrderDate >= moved.OrderDate
    )`, StoreID, Kind, OrderID).map(({ ItemID }) => ItemID)
