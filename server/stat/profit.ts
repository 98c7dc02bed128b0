import { z } from 'zod'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import type { CustomerProfitRow, ProductProfitRow, ProfitFlowRow, ProfitRow, ProfitTotal } from '#model/stat.ts'
import { sumOf } from '#server/data/amounts.ts'
import { may, operatorIDFilter } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { limitAndOffset, paging, text } from '#server/requests/fields.ts'
import { get, post, type Call, type RouteOptions } from '#server/requests/http.ts'
import { maxRows } from '#server/requests/limits.ts'
import { selectAll, pageReply, selectTotals, type ListQuery } from '#server/requests/listQuery.ts'
import {
  checkMaxRows, customerNameSql, dayNumberSql, listReplyWithSum, moneySumSql, parsePageFromPath, parseStoreAndPeriod,
  soldByProductAndDocument, soldByProductSql, soldOrders, sumByDay,
} from '#server/stat/netSales.ts'
import { sale, salesReturn } from '#server/trade/orders.ts'

const figures = `${moneySumSql('TotalPriceFinal')} as TotalPrice, ${moneySumSql('Cost')} as Cost, ${moneySumSql('Profit')} as Profit`

const guard = { right: Right.profitStatistics }

/**
 * A customer's page shows these figures too. Callers without the right to profits see there only the totals of documents
 * that they may open.
 */
const customerProfitAccess = { right: [Right.profitStatistics, Right.seeCustomers] }
const visibleOrdersSql = `(select * from ${soldOrders} where ?4 in (0, OperatorID))`
const profitOperatorIDFilter = (call: Call) => may(call, Right.profitStatistics) ? 0 : operatorIDFilter(call, Right.seeAllSales)

const byCustomer = {
  columns: `CustomerID, ${customerNameSql('sold')}, ${figures}`,
  from: `${visibleOrdersSql} as sold`,
  group: 'CustomerID',
  order: 'Profit desc, CustomerID',
} satisfies ListQuery

const customerProfitsReply = (call: Call) => {
  const rows = selectAll<CustomerProfitRow>(call, {
    ...byCustomer, values: [...parseStoreAndPeriod(call, call.params.start, call.params.end), profitOperatorIDFilter(call)],
  })
  return { ...done(rows), Amount: rows.length }
}

const addCustomerNames = ({ db, StoreID }: Call, rows: readonly Omit<ProfitFlowRow, 'CustomerName'>[]) => rows.map((row): ProfitFlowRow => ({
  ...row,
  CustomerName: db.get<{ CustomerName: string }>(
    `select CustomerName from ${(row.IsReturn ? salesReturn : sale).orders} where StoreID = ? and OrderID = ?`,
    StoreID, row.OrderID,
  )?.CustomerName ?? '',
}))

/** The documents behind a figure, without pages or page by page. Returns have negative amounts, so that the rows add up to the figure. */
const createProfitDocumentsRoutes = (path: string, from: string, idColumn: string, guard: RouteOptions) => {
  const documents = `
    select OrderID, OrderDate, IsReturn,
      round(TotalPriceFinal, 2) as TotalPrice, round(Cost, 2) as Cost, round(TotalPriceFinal - Cost, 2) as Profit
    from ${from} where ?4 in (0, OperatorID) and ${idColumn} = ?5`
  const newestFirst = `${documents} order by OrderDate desc, IsReturn, OrderID desc`
  const queryValues = (call: Call) =>
    [...parseStoreAndPeriod(call, call.params.start, call.params.end), profitOperatorIDFilter(call), Number(call.params.id)] as const
  return [
    get(`${path}/:id/:start/:end`, call => {
      const rows = call.db.all<ProfitFlowRow>(`${newestFirst} limit ?6`, ...queryValues(call), maxRows + 1)
      checkMaxRows(rows.length)
      return done(addCustomerNames(call, rows))
    }, guard),
    get(`${path}/:id/:start/:end/:size/:page`, call => {
      const { limit, offset } = limitAndOffset(parsePageFromPath(call))
      const rows = call.db.all<ProfitFlowRow>(`${newestFirst} limit ?6 offset ?7`, ...queryValues(call), limit, offset)
      // A bestseller has tens of thousands of documents, so a single query reads their number and their totals.
      const { Amount = 0, ...Total } = call.db.get<ProfitRow & { Amount: number }>(`
        select count(*) as Amount, ${moneySumSql('TotalPrice')} as TotalPrice, ${moneySumSql('Cost')} as Cost, ${moneySumSql('Profit')} as Profit
        from (${documents})`, ...queryValues(call)) ?? { TotalPrice: 0, Cost: 0, Profit: 0 }
      return { ...done(addCustomerNames(call, rows)), Amount, Total }
    }, guard),
  ]
}

const pagedPeriod = z.object({ ...paging, StartDate: text, EndDate: text })

export const profitReports = [
  get('/stat/profit/:start/:end', customerProfitsReply, guard),

  get('/stat/profit/customer/detail/:start/:end', customerProfitsReply, customerProfitAccess),
  ...createProfitDocumentsRoutes('/stat/profit/customer/flow', soldOrders, 'CustomerID', customerProfitAccess),

  post('/stat/profit/customer/detail', pagedPeriod, (call, asked) => {
    const source = { ...byCustomer, values: [...parseStoreAndPeriod(call, asked.StartDate, asked.EndDate), 0] }
    return {
      ...pageReply<CustomerProfitRow>(call, source, asked),
      ...selectTotals<{ Sum: number }>(call, { ...source, group: undefined, columns: `${moneySumSql('Profit')} as Sum` }),
    }
  }, guard),

  post('/v1/stat/profit/customer/detail', pagedPeriod, (call, asked) => {
    const days = call.db.all<ProfitRow & { Date: number }>(
      `select ${dayNumberSql} as Date, ${figures} from ${soldOrders} group by 1`,
      ...parseStoreAndPeriod(call, asked.StartDate, asked.EndDate),
    )
    const total = (figure: keyof ProfitRow) => cents(sumOf(days, row => row[figure]))
    return {
      ...done<ProfitTotal>({ TotalPrice: total('TotalPrice'), TotalCost: total('Cost'), TotalProfit: total('Profit') }),
      Trend: sumByDay(days.map(({ Date, Profit }) => ({ Date, Price: Profit }))),
    }
  }, guard),

  get('/stat/profit/product/detail/:start/:end', call => listReplyWithSum(call.db.all<ProductProfitRow>(`
    select ProductID, ProductName, Spec,
      round(TotalPriceFinal, 2) as TotalPrice, round(sold.Cost, 2) as Cost, round(TotalPriceFinal - sold.Cost, 2) as Profit
    from ${soldByProductSql({ TotalPriceFinal: 'total(TotalPriceFinal)', Cost: 'total(Cost)' })} as sold join product using (ProductID)
    order by Profit desc, ProductID`,
  ...parseStoreAndPeriod(call, call.params.start, call.params.end)), ({ Profit }) => Profit), guard),
  ...createProfitDocumentsRoutes('/stat/profit/product/flow', `(select *, 0 as OperatorID from ${soldByProductAndDocument})`, 'ProductID', guard),
]
