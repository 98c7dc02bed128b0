import { cents } from '#model/rounding.ts'
import type { Books } from '#server/ledger/movements.ts'

/**
 * What one piece of a row's goods costs at a moment. Goods that left before any came in cost what
 * the first ones did; what came in for nothing costs nothing. Without a purchase so far, it is what the user expects to pay; goods that keep no stock aren't bought.
 */
const costAt = (StoreID: string, ProductID: string, moment: string) => {
  const step = (condition: string) => `select UnitCost from goodscost where StoreID = ${StoreID} and ItemID = ${ProductID} ${condition} limit 1`
  return `coalesce(
    (${step(`and OrderDate <= ${moment} order by OrderDate desc, AssembleID desc`)}), (${step('order by OrderDate, AssembleID')}),
    (select PurchaseCost from product where ProductID = ${ProductID} and IsZeroStock <> 1), 0)`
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
