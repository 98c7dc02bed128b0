import { isDeepStrictEqual } from 'node:util'
import { cents, round } from '#model/rounding.ts'
import type { Books, PostingKind } from '#server/ledger/movements.ts'

/**
 * Goods cost the moving average of what came in: each purchase mixes its price into the cost of
 * the stock that it meets. Sales, returns, transfers and losses leave the average alone.
 *
 * `goodscost` keeps the average from each moment at which it changed. A document changes it from
 * its own date on, so the walk begins there, with the average and the stock of that moment, and
 * ends with the cost of everything that was sold or lost since. Costs depend on the stored documents
 * alone, not on the order in which they were typed, corrected or deleted.
 */
interface Step {
  OrderDate: string
  UnitCost: number
}

interface Arrival {
  OrderDate: string
  Held: number
  Units: number
  Price: number
}

/** The average after each arrival; the first price counts for goods that lay there without one. */
const averages = (arrivals: readonly Arrival[], before: Step | undefined) => {
  let cost = before?.UnitCost
  const steps = new Map<string, number>()
  for (const { OrderDate, Held, Units, Price } of arrivals) {
    const held = Math.max(Held, 0)
    // A price without goods is a cost that a person typed.
    cost = cost === undefined || Units <= 0 ? Price : (held * cost + Units * Price) / (held + Units)
    steps.set(OrderDate, cost)
  }
  return [...steps].map(([OrderDate, UnitCost]): Step => ({ OrderDate, UnitCost }))
}

/**
 * What one piece of a row's goods costs at a moment. Goods that left before any came in cost what
 * the first ones did; what came in for nothing costs nothing. Without a purchase so far, it is what the user expects to pay.
 */
const costAt = (StoreID: string, ProductID: string, moment: string) => {
  const step = (condition: string) => `select UnitCost from goodscost where StoreID = ${StoreID} and ItemID = ${ProductID} ${condition} limit 1`
  return `coalesce(
    (${step(`and OrderDate <= ${moment} order by OrderDate desc`)}), (${step('order by OrderDate')}),
    (select PurchaseCost from product where ProductID = ${ProductID}), 0)`
}

export const unitCost = ({ db, StoreID }: Books, ProductID: number, moment: string) =>
  db.get<{ UnitCost: number }>(`select ${costAt('?1', '?2', '?3')} as UnitCost`, StoreID, ProductID, moment)?.UnitCost ?? 0

interface Sold {
  OrderID: number
  OrderProductID: number
  Amount: number
  Cost: number
  UnitCost: number
}

/** Sales and what came back of them, with the documents that sum their lines up. */
const sales = [['saleorderproduct', 'salesorder'], ['salesreturnorderproduct', 'salesreturnorder']] as const

/** Gives what was sold of goods since a moment the cost that they had. */
export const renewSales = ({ db, StoreID }: Books, ProductID: number, since: string) => {
  for (const [lines, orders] of sales) {
    const sold = db.all<Sold>(`
      select OrderID, OrderProductID, Amount, Cost, ${costAt('line.StoreID', 'line.ProductID', 'line.CostDate')} as UnitCost
      from ${lines} as line where StoreID = ? and ProductID = ? and CostDate >= ?`, StoreID, ProductID, since)
    for (const { OrderID, OrderProductID, Amount, Cost, UnitCost } of sold) {
      const more = cents(cents(UnitCost * Amount) - Cost)
      if (more === 0) continue
      const dearer = 'set Cost = round(Cost + ?, 2), Profit = round(Profit - ?, 2) where StoreID = ? and OrderID = ?'
      db.run(`update ${lines} ${dearer} and OrderProductID = ?`, more, more, StoreID, OrderID, OrderProductID)
      db.run(`update ${orders} ${dearer}`, more, more, StoreID, OrderID)
    }
  }
}

/** Gives what was lost of goods since a moment the cost that they had. */
export const renewLosses = ({ db, StoreID }: Books, ProductID: number, since: string) => {
  const lost = db.all<{ ScrapOrderID: number, ScrapCount: number, LossMoney: number, UnitCost: number }>(`
    select ScrapOrderID, ScrapCount, LossMoney, ${costAt('loss.StoreID', 'loss.ProductID', 'loss.OptionalDate')} as UnitCost
    from scraporder as loss where StoreID = ? and ProductID = ? and OptionalDate >= ?`, StoreID, ProductID, since)
  for (const { ScrapOrderID, ScrapCount, LossMoney: before, UnitCost } of lost) {
    const LossMoney = cents(UnitCost * ScrapCount)
    if (LossMoney !== before) db.update('scraporder', { LossMoney }, { StoreID, ScrapOrderID })
  }
}

/** Works out what goods cost from a moment on, and what the sales and losses since then did. */
export const renewCost = (books: Books, ProductID: number, from: string) => {
  const { db, StoreID } = books
  const before = db.get<Step>(`
    select OrderDate, UnitCost from goodscost where StoreID = ? and ItemID = ? and OrderDate < ? order by OrderDate desc limit 1`, StoreID, ProductID, from)
  const known = db.all<Step>('select OrderDate, UnitCost from goodscost where StoreID = ? and ItemID = ? and OrderDate >= ? order by OrderDate', StoreID, ProductID, from)
  // What lay there when goods came in is what lies there now, less all that moved since.
  const order = 'OrderDate, Kind, OrderID, Line'
  const steps = averages(db.all<Arrival>(`
    select OrderDate, Units, Price, (select coalesce(sum(Units), 0) from balance where StoreID = ?1 and Account = 'stock' and ItemID = ?2) - Since as Held
    from (
      select *, sum(Units) over (order by ${order} rows between current row and unbounded following) as Since
      from movement where StoreID = ?1 and Account = 'stock' and ItemID = ?2 and OrderDate >= ?3
    ) where Price is not null order by ${order}`, StoreID, ProductID, from), before)

  const firstNew = steps.findIndex((step, place) => !isDeepStrictEqual({ ...known[place] }, step))
  const place = firstNew < 0 ? steps.length : firstNew
  const changed = [steps[place], known[place]].flatMap(step => step?.OrderDate ?? []).sort()[0]
  if (changed === undefined) return
  db.run('delete from goodscost where StoreID = ? and ItemID = ? and OrderDate >= ?', StoreID, ProductID, changed)
  for (const step of steps.slice(place)) db.insert('goodscost', { ...step, StoreID, ItemID: ProductID })
  db.update('product', { UnitCost: round((steps.at(-1) ?? before)?.UnitCost ?? 0, 4) }, { StoreID, ProductID })
  // The first cost also counts for what left before.
  const since = before || place ? changed : ''
  renewSales(books, ProductID, since)
  renewLosses(books, ProductID, since)
}

/** The goods of a document whose cost it may have changed: they came in with it, or others did after they moved. */
export const costsMoved = ({ db, StoreID }: Books, Kind: PostingKind, OrderID: number) => db.all<{ ItemID: number, OrderDate: string }>(`
  select distinct ItemID, OrderDate from movement as moved
  where StoreID = ? and Kind = ? and OrderID = ? and +Account = 'stock' and (Price is not null or exists (
    select 1 from goodscost as later where later.StoreID = moved.StoreID and later.ItemID = moved.ItemID and later.OrderDate >= moved.OrderDate
  ))`, StoreID, Kind, OrderID)
