import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { CustomerRankRow, GoodsFlowRow, ProductRankRow, ProductSalesRow, PurchaseGoodsRow, SalesGoodsRow, SalespersonLine, TrendRow, UserSalesStat } from '#model/stat.ts'
import { int, paging, readMoment, text } from '#server/fields.ts'
import { subtree } from '#server/goods/records.ts'
import { done, everyone, get, post } from '#server/http.ts'
import { pageOf } from '#server/paged.ts'
import { boughtLines, boughtOrders, eightDigits, period, soldLines, soldOrders, sum } from '#server/stat/sold.ts'

const bySales = { right: Right.salesStatistics }
const byPurchases = { right: Right.purchaseStatistics }

/** Sums by day, or by month where the period is given in months. */
const trend = (path: string, source: string, guard: { right: number }) => get(`${path}/:start/:end`, call => {
  const { start, end } = call.params
  return done(call.db.all<TrendRow>(`
    select ${start?.length === 6 ? `${eightDigits} / 100` : eightDigits} as Date, count(*) filter (where not IsReturn) as Count, ${sum('TotalPriceFinal')} as Price
    from ${source} group by 1 order by 1`, ...period(call, start, end)))
}, guard)

/** Goods with their figures, which sales and purchases name differently. */
const goods = (path: string, source: string, guard: { right: number }, [picture, amount, price]: readonly [string, string, string]) =>
  get(`${path}/:start/:end`, call => done(call.db.all<SalesGoodsRow | PurchaseGoodsRow>(`
    select ProductID, ProductName, ProductPic as ${picture}, BarCode, Spec, UnitID, ${amount}, ${price}
    from (select ProductID, ${sum('Amount', 4)} as ${amount}, ${sum('TotalPriceFinal')} as ${price} from ${source} group by ProductID) join product using (ProductID)
    order by ${price} desc, ProductID`, ...period(call, call.params.start, call.params.end))), guard)

const goodsFlow = (path: string, source: string, party: string, guard: { right: number }) => get(`${path}/:product/:start/:end`, call => done(call.db.all<GoodsFlowRow>(`
  select ${eightDigits} as Date, OrderID, ${party} as Name, Amount as SalesCount, Price, TotalPrice, TotalPriceFinal, IsReturn, UnitID
  from ${source} where ProductID = ?4 order by OrderDate desc, OrderID desc`, ...period(call, call.params.start, call.params.end), Number(call.params.product))), guard)

/** The month before one of six digits. */
const monthBefore = (month: string) => month.endsWith('01') ? String(Number(month) - 89) : String(Number(month) - 1)

/** What was sold in a month (?4) and in the month before. */
const months = (source: string, group: string, name = '') => {
  const figure = (column: string, when: string, places = 2) => `round(total(${column}) filter (where ${when} OrderDate >= ?4), ${places})`
  return `(
    select ${group}${name}, ${figure('TotalPriceFinal', '')} as Price, ${figure('TotalPriceFinal', 'not')} as LastPrice,
      ${figure('Amount', '', 4)} as Amount, ${figure('Amount', 'not', 4)} as LastAmount
    from ${source} group by ${group}
  )`
}

/** Kind 1 ranks by money, 2 by quantity. */
const rank = <Row>(path: string, ranked: string) => get(`${path}/:start/:end/:kind`, call => {
  const { end, kind } = call.params
  const month = end?.slice(0, 6) ?? ''
  return done(call.db.all<Row>(`${ranked} order by ${kind === '2' ? 'Amount' : 'Price'} desc`, ...period(call, monthBefore(month), month), readMoment(month)))
}, bySales)

export const salesReports = [
  trend('/stat/sales', soldOrders, bySales),
  trend('/stat/purchases', boughtOrders, byPurchases),
  goods('/stat/sales/product', soldLines, bySales, ['ProductPic', 'SalesCount', 'TotalPrice']),
  goods('/stat/purchases/product', boughtLines, byPurchases, ['Img', 'ProductCount', 'PriceCount']),
  goodsFlow('/stat/sales/product/flow', soldLines, 'CustomerName', bySales),
  goodsFlow('/stat/purchases/product/flow', boughtLines, 'SupplierName', byPurchases),

  rank<ProductRankRow>('/stat/sales/product/rank', `
    select sold.*, ProductName, UnitID, coalesce(UnitName, '') as UnitName
    from ${months(soldLines, 'ProductID')} as sold join product using (ProductID) left join unit using (UnitID, StoreID)`),
  rank<CustomerRankRow>('/stat/sales/customer/rank', `select * from ${months(soldOrders, 'CustomerID', ', max(CustomerName) as CustomerName')}`),

  get('/stat/user/sales/:start/:end', call => done(call.db.all<UserSalesStat>(`
    select OperatorID as UserID, coalesce((select UserName from user where user.UserID = OperatorID), '') as UserName,
      ${sum('TotalPrice')} as TotalPrice, ${sum('TotalPriceFinal')} as TotalPriceFinal, ${sum('Cost')} as Cost, ${sum('Profit')} as Profit,
      count(*) filter (where not IsReturn) as Count
    from ${soldOrders} group by OperatorID order by TotalPriceFinal desc`, ...period(call, call.params.start, call.params.end))), { right: Right.salesPerformance, showsProfit: true }),

  /** The lines behind a salesperson's figures; returns are below zero, so that they add up. */
  post('/saleorderproduct/detaillist/:store', z.object({ ...paging, ID: int, Start: text, End: text }), (call, asked) => pageOf<SalespersonLine>(call, {
    columns: `OrderProductID, ProductPic, ProductName, OrderID, Amount, Price, TotalPrice, TotalPriceFinal, UnitID, OrderDate, IsReturn,
      (select UserName from user where user.UserID = OperatorID) as OperatorName`,
    from: soldLines, where: [['OperatorID = ?', asked.ID]], order: 'OrderDate desc, OrderProductID', values: period(call, asked.Start, asked.End),
  }, asked), { right: Right.salesPerformance }),

  /** Open to everybody: the goods statistics ask for no permission. */
  post('/stat/product/sales/orderbypage', z.object({ ...paging, StartDate: text, EndDate: text, ProductTypeID: int }), (call, asked) => pageOf<ProductSalesRow>(call, {
    columns: `ProductID, max(ProductName) as ProductName, ${sum('Amount', 4)} as Amount, ${sum('Profit')} as Profit, ${sum('Cost')} as TotalCost, ${sum('TotalPriceFinal')} as TotalPriceFinal`,
    from: soldLines, group: 'ProductID', order: 'TotalPriceFinal desc, ProductID', values: period(call, asked.StartDate, asked.EndDate),
    where: [asked.ProductTypeID !== -1 && [`ProductID in (select ProductID from product where StoreID = ?1 and ProductTypeID in ${subtree('?4')})`, asked.ProductTypeID]],
  }, asked), everyone),
]
