/*
 * Defines the read-only routes for statistics on sales and purchases: totals by day or month, by
 * product and by salesperson, monthly rankings, and the documents behind them. The SQL fragments
 * from netSales.ts go into the `from` part of the queries, and the parameters keep one order: ?1
 * is the store, ?2 and ?3 are the ends of the period from parseStoreAndPeriod, and further values
 * start at ?4. The builders at the top turn a path, a fragment and a guard into routes, and the
 * exported list calls them. Product totals and rankings are rounded only in the outer select,
 * after adding up.
 */
import { z } from 'zod'
import type { Flag } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type {
  CustomerRankRow, GoodsFlowRow, ProductRankRow, ProductSalesRow, PurchaseGoodsRow, SalesGoodsRow,
  SalespersonLine, TrendRow, UserSalesStat,
} from '#model/stat.ts'
import { categoryTreeIDsSql } from '#server/goods/productSql.ts'
import { everyone } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { int, limitAndOffset, paging, parseDateTime, text } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'
import { maxRows } from '#server/requests/limits.ts'
import { selectAll, pageReply, selectTotals, type ListQuery } from '#server/requests/listQuery.ts'
import {
  boughtFlow, boughtLines, boughtOrders, checkMaxRows, customerNameSql, dayNumberSql, parsePageFromPath, parseStoreAndPeriod,
  soldByProductSql, soldFlow, soldLineCount, soldLines, soldOrders, moneySumSql,
} from '#server/stat/netSales.ts'

const salesAccess = { right: Right.salesStatistics }
const purchasesAccess = { right: Right.purchaseStatistics }

/**
 * SQLite's total() gives 0.0 where sum() would give null, so the outer selects can subtract and
 * round without checks for null. The keys are the column names by which those selects read the
 * sums.
 */
const sums = { Amount: 'total(Amount)', TotalPriceFinal: 'total(TotalPriceFinal)', Cost: 'total(Cost)' }

/** Totals by day, or by month if the period is given in months. The latest comes first. */
const createTrendRoute = (path: string, source: string, guard: { right: number }) => get(`${path}/:start/:end`, call => {
  // The length of `start` alone decides the grouping. With 202612 the day number 20261203 is
  // divided by 100 as a whole number and becomes 202612. Returns are left out of Count but lower
  // Price, since their amounts are negative.
  const { start, end } = call.params
  return done(call.db.all<TrendRow>(`
    select ${start?.length === 6 ? `${dayNumberSql} / 100` : dayNumberSql} as Date,
      count(*) filter (where not IsReturn) as Count, ${moneySumSql('TotalPriceFinal')} as Price
    from ${source} group by 1 order by 1 desc`, ...parseStoreAndPeriod(call, start, end)))
}, guard)

/** Totals by product. The replies for sales and purchases name their columns differently. */
const createProductTotalsRoute = (
  path: string, source: string, guard: { right: number }, [picture, amount, price]: readonly [string, string, string],
) =>
  get(`${path}/:start/:end`, call => done(call.db.all<SalesGoodsRow | PurchaseGoodsRow>(`
    select ProductID, ProductName, ProductPic as ${picture}, BarCode, Spec, UnitID,
      round(traded.Amount, 4) as ${amount}, round(TotalPriceFinal, 2) as ${price}
    from ${source} as traded join product using (ProductID)
    order by ${price} desc, ProductID`, ...parseStoreAndPeriod(call, call.params.start, call.params.end))), guard)

/**
 * The documents that contain a product, the oldest first. A bestseller has hundreds of thousands in two years, so they can
 * also be read page by page.
 */
const createProductDocumentsRoutes = (path: string, { found, lines }: typeof soldFlow, guard: { right: number }) => {
  // The product has to be the fourth value, after the store and both ends of the period.
  // OrderProductID closes the sort, so that lines with the same date and OrderID don't change
  // places between two pages.
  const source = (call: Call): ListQuery => ({
    from: found,
    order: 'OrderDate, OrderID, OrderProductID',
    values: [...parseStoreAndPeriod(call, call.params.start, call.params.end), Number(call.params.product)],
  })
  const page = (call: Call, asked: Parameters<typeof pageReply>[2]) =>
    pageReply<{ IsReturn: Flag, OrderID: number, OrderProductID: number }>(call, source(call), asked)
  // The page holds only keys, and each line is then looked up by itself. `lines` has one statement
  // for sales at 0 and one for returns at 1, so the flag picks the statement. A key without a line
  // is dropped, while Amount in `rest` stays as it was.
  const read = ({ db, StoreID }: Call, { Data, ...rest }: ReturnType<typeof page>) => ({
    ...rest,
    Data: Data.flatMap(({ IsReturn, OrderID, OrderProductID }) =>
      db.get<GoodsFlowRow>(lines[IsReturn], StoreID, OrderID, OrderProductID) ?? []),
  })
  return [
    get(`${path}/:product/:start/:end`, call => {
      // The unpaged route is one page of the largest size. The full count is checked before
      // `read`, so the lookups line by line don't begin until the check has passed.
      const found = page(call, { Page: 1, PageSize: maxRows })
      checkMaxRows(found.Amount)
      return read(call, found)
    }, guard),
    get(`${path}/:product/:start/:end/:size/:page`, call => read(call, page(call, parsePageFromPath(call))), guard),
  ]
}

/** Months are numbers of six digits. January less 89 is December of the year before: 202701 - 89 = 202612. */
const monthBefore = (month: string) => month.endsWith('01') ? String(Number(month) - 89) : String(Number(month) - 1)

/** Totals of a month, which begins at ?4, and of the month before (`Last…`). */
const monthSums = {
  Price: 'total(TotalPriceFinal) filter (where OrderDate >= ?4)', LastPrice: 'total(TotalPriceFinal) filter (where OrderDate < ?4)',
  Amount: 'total(Amount) filter (where OrderDate >= ?4)', LastAmount: 'total(Amount) filter (where OrderDate < ?4)',
}
/**
 * A ranking has to call its subquery `sold`, because the quantity is read as sold.Amount. The
 * outer names equal the inner ones, so the order is by the rounded figures.
 */
const roundedMonthSums = `round(Price, 2) as Price, round(LastPrice, 2) as LastPrice,
  round(sold.Amount, 4) as Amount, round(LastAmount, 4) as LastAmount`
/**
 * One row per customer, from a period that covers both months. For 202701 it runs from December to
 * January and ?4 is the start of January. A customer who bought only in December gets a Price of
 * 0, not null.
 */
const customerSumsSql = `(
  select CustomerID, ${customerNameSql('sold')}, ${Object.entries(monthSums).map(([name, figure]) => `${figure} as ${name}`).join()}
  from ${soldOrders} as sold group by CustomerID
)`

/** `kind` is 1 to rank by money, 2 by quantity. */
const createRankingRoute = <Row>(path: string, columns: string, from: string) => get(`${path}/:start/:end/:kind`, call => {
  const { end, kind } = call.params
  // Only the month of `end` counts, and `start` is not used: both 20270115 and 202701 rank January
  // 2027 and compare it with 202612. Any `kind` other than 2 ranks by money.
  const month = end?.slice(0, 6) ?? ''
  return done(call.db.all<Row>(
    `select ${columns}, ${roundedMonthSums} from ${from} order by ${kind === '2' ? 'Amount' : 'Price'} desc`,
    ...parseStoreAndPeriod(call, monthBefore(month), month), parseDateTime(month),
  ))
}, salesAccess)

/**
 * The three names given for product totals are the columns of the reply for picture, quantity and
 * money, in this order. The totals by salesperson also keep people without a valid row in
 * storeuser, and mark them with HasLeft.
 */
export const salesReports = [
  createTrendRoute('/stat/sales', soldOrders, salesAccess),
  createTrendRoute('/stat/purchases', boughtOrders, purchasesAccess),
  createProductTotalsRoute('/stat/sales/product', soldByProductSql(sums), salesAccess, ['ProductPic', 'SalesCount', 'TotalPrice']),
  createProductTotalsRoute(
    '/stat/purchases/product',
    `(select ProductID, total(Amount) as Amount, total(TotalPriceFinal) as TotalPriceFinal from ${boughtLines} group by ProductID)`,
    purchasesAccess,
    ['Img', 'ProductCount', 'PriceCount'],
  ),
  ...createProductDocumentsRoutes('/stat/sales/product/flow', soldFlow, salesAccess),
  ...createProductDocumentsRoutes('/stat/purchases/product/flow', boughtFlow, purchasesAccess),

  createRankingRoute<ProductRankRow>(
    '/stat/sales/product/rank',
    `ProductID, ProductName, Spec, UnitID, coalesce(UnitName, '') as UnitName`,
    `${soldByProductSql(monthSums)} as sold join product using (ProductID) left join unit using (UnitID, StoreID)`,
  ),
  createRankingRoute<CustomerRankRow>('/stat/sales/customer/rank', 'CustomerID, CustomerName', `${customerSumsSql} as sold`),

  get('/stat/user/sales/:start/:end', call => done(call.db.all<UserSalesStat>(`
    select OperatorID as UserID, coalesce((select UserName from user where user.UserID = OperatorID), '') as UserName,
      ${moneySumSql('TotalPrice')} as TotalPrice, ${moneySumSql('TotalPriceFinal')} as TotalPriceFinal, ${moneySumSql('Cost')} as Cost, ${moneySumSql('Profit')} as Profit,
      count(*) filter (where not IsReturn) as Count,
      not exists (select 1 from storeuser where storeuser.StoreID = ?1 and storeuser.UserID = OperatorID and IsValid = 1) as HasLeft
    from ${soldOrders} group by OperatorID order by TotalPriceFinal desc`,
  ...parseStoreAndPeriod(call, call.params.start, call.params.end))), { right: Right.salesPerformance, showsProfit: true }),

  /** The lines behind a salesperson's figures. Returns have negative amounts, so that the rows add up to the figures. */
  post('/saleorderproduct/detaillist/:store', z.object({ ...paging, ID: int, Start: text, End: text }), (call, asked) => {
    const { limit, offset } = limitAndOffset(asked)
    const [StoreID, from, to] = parseStoreAndPeriod(call, asked.Start, asked.End)
    // The start of the period can be moved, because the page and the count need different ones.
    // The value in `where` is bound after the three in `values`.
    const linesSince = (first: string): ListQuery => ({
      columns: `OrderProductID, ProductPic, ProductName, Spec, OrderID, Amount, Price, TotalPrice, TotalPriceFinal,
        UnitID, OrderDate, IsReturn, OperatorID`,
      from: soldLines, where: [['OperatorID = ?', asked.ID]], order: 'OrderDate desc, OrderProductID', values: [StoreID, first, to],
    })
    // Every document has at least one line, so older documents than this one can only be on later pages and needn't be read.
    const oldest = call.db.get<{ OrderDate: string }>(`
      select OrderDate from ${soldOrders} where OperatorID = ?4 order by OrderDate desc limit 1 offset ?5`,
    StoreID, from, to, asked.ID, offset + limit - 1)
    // The order of the two spreads matters. The Amount of pageReply counts only the lines since
    // `oldest`, so the count of the whole period must overwrite it. For page 3 of 20 lines,
    // `oldest` is the date of the 60th newest document, and with fewer documents the whole period
    // is read.
    return {
      ...pageReply<SalespersonLine>(call, linesSince(oldest?.OrderDate ?? from), asked),
      ...selectTotals<{ Amount: number }>(call, { ...linesSince(from), from: soldLineCount, columns: 'count(*) as Amount' }),
    }
  }, { right: Right.salesPerformance }),

  /** Open to all employees, since the page with these statistics needs no right. */
  post('/stat/product/sales/orderbypage', z.object({ ...paging, StartDate: text, EndDate: text, ProductTypeID: int }), (call, asked) => {
    const { limit, offset } = limitAndOffset(asked)
    // A ProductTypeID of -1 means all categories and adds no condition. Any other value selects
    // its category tree and is bound as ?4, after the store and the period.
    const sold = selectAll<ProductSalesRow>(call, {
      columns: `ProductID, ProductName, Spec, round(sold.Amount, 4) as Amount,
        round(TotalPriceFinal - Cost, 2) as Profit, round(Cost, 2) as TotalCost, round(TotalPriceFinal, 2) as TotalPriceFinal`,
      from: `${soldByProductSql(sums)} as sold join product using (ProductID)`,
      order: 'TotalPriceFinal desc, ProductID',
      values: parseStoreAndPeriod(call, asked.StartDate, asked.EndDate),
      where: [asked.ProductTypeID !== -1 && [`ProductTypeID in ${categoryTreeIDsSql('?4')}`, asked.ProductTypeID]],
    })
    // The page is cut from the full list, so Amount is the number of all products sold. A page
    // past the end gives empty Data with the same Amount.
    return { ret: 200, Data: sold.slice(offset, offset + limit), Amount: sold.length }
  }, everyone),
]
