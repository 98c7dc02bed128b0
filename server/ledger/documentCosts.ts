import type { Db } from '#server/data/db.ts'
import type { StoreContext } from '#server/ledger/movements.ts'

/**
 * SQL for the cost of one piece at a moment. A product that was sold before any came in costs what the first purchase did; a
 * free purchase counts as cost 0. Without any purchase it is the product's `PurchaseCost`, or 0 for products without stock
 * tracking, which aren't bought.
 */
const unitCostSql = (StoreID: string, ProductID: string, moment: string) => {
  const storedCostSql = (condition: string) =>
    `select UnitCost from goodscost where StoreID = ${StoreID} and ItemID = ${ProductID} ${condition} limit 1`
  return `coalesce(
    (${storedCostSql(`and OrderDate <= ${moment} order by OrderDate desc, AssembleID desc`)}), (${storedCostSql('order by OrderDate, AssembleID')}),
    (select PurchaseCost from product where ProductID = ${ProductID} and IsZeroStock <> 1), 0)`
}

export const findUnitCost = ({ db, StoreID }: StoreContext, ProductID: number, moment: string) =>
  db.get<{ UnitCost: number }>(`select ${unitCostSql('?1', '?2', '?3')} as UnitCost`, StoreID, ProductID, moment)?.UnitCost ?? 0

/** Sales and sales returns: the table with the lines, then the one with the documents and their totals. */
const saleTables = [['saleorderproduct', 'salesorder'], ['salesreturnorderproduct', 'salesreturnorder']] as const

/** More lines in one go would hold up all other requests for too long. Most products never have so many. */
const maxLinesAtOnce = 5000

/**
 * Corrects the cost of sales and returns since a moment, the earliest lines first. Beyond `maxLinesAtOnce` lines, such as a
 * bestseller's sales of many years, `recalculateCostsOfPendingProduct` corrects the rest.
 */
export const recalculateSaleCosts = ({ db, StoreID }: StoreContext, ProductID: number, since: string) => {
  db.exec('create temp table if not exists renewed (OrderID integer, OrderProductID integer, CostDate text, More real)')
  for (const [lines, orders] of saleTables) {
    const UnitCost = unitCostSql('line.StoreID', 'line.ProductID', 'line.CostDate')
    const renewed = db.run(`
      insert into renewed select * from (
        select OrderID, OrderProductID, CostDate, cents(cents(${UnitCost} * Amount) - Cost) as More
        from ${lines} as line where StoreID = ? and ProductID = ? and CostDate >= ? order by CostDate limit -1
      ) where More <> 0 limit ${maxLinesAtOnce}`, StoreID, ProductID, since)
    if (!renewed) continue
    const addDifferenceSql = 'set Cost = round(Cost + More, 2), Profit = round(Profit - More, 2)'
    // The `+` makes SQLite look up each line by its id. Without it, SQLite reads all lines of the store.
    db.run(`
      update ${lines} as line ${addDifferenceSql} from renewed
      where line.StoreID = ? and line.OrderID = +renewed.OrderID and line.OrderProductID = +renewed.OrderProductID`, StoreID)
    db.run(`
      update ${orders} as sold ${addDifferenceSql} from (select OrderID, total(More) as More from renewed group by OrderID) as renewed
      where sold.StoreID = ? and sold.OrderID = +renewed.OrderID`, StoreID)
    if (renewed === maxLinesAtOnce) db.run(`
      insert into costdue select ?, ?, max(CostDate) from renewed where true
      on conflict do update set Since = min(Since, excluded.Since)`, StoreID, ProductID)
    db.run('delete from renewed')
  }
}

/**
 * Corrects a part of the sales that still have an old cost. The product is chosen at random: a store that keeps correcting
 * its purchases doesn't hold up the others.
 */
export const recalculateCostsOfPendingProduct = (db: Db) => {
  const due = db.get<{ StoreID: number, ProductID: number, Since: string }>('select * from costdue order by random() limit 1')
  if (due) db.transaction(() => {
    db.run('delete from costdue where StoreID = ? and ProductID = ?', due.StoreID, due.ProductID)
    recalculateSaleCosts({ db, StoreID: due.StoreID }, due.ProductID, due.Since)
  })
}

export const recalculateLossCosts = ({ db, StoreID }: StoreContext, ProductID: number, since: string) => {
  const LossMoney = `cents(${unitCostSql('loss.StoreID', 'loss.ProductID', 'loss.OptionalDate')} * ScrapCount)`
  db.run(`
    update scraporder as loss set LossMoney = ${LossMoney}
    where StoreID = ? and ProductID = ? and OptionalDate >= ? and LossMoney <> ${LossMoney}`, StoreID, ProductID, since)
}
