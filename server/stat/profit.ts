import { z } from 'zod'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import type { CustomerProfitRow, ProductProfitRow, ProfitFlowRow, ProfitRow, ProfitTotal } from '#model/stat.ts'
import { sumOf } from '#server/data/amounts.ts'
import { may, operatorSeen } from '#server/requests/access.ts'
import { done } from '#server/requests/answers.ts'
import { limits, paging, text } from '#server/requests/fields.ts'
import { get, post, type Call, type Guard } from '#server/requests/http.ts'
import { mostRows } from '#server/requests/limits.ts'
import { allOf, pageOf, totals, type Source } from '#server/requests/paged.ts'
import {
  checkWhole, customerName, eightDigits, listed, pageInPath, period, soldByGoods, soldOrders, soldWithGoods, sum, trendOf,
} from '#server/stat/sold.ts'
import { sale, salesReturn } from '#server/trade/orders.ts'

const figures = `${sum('TotalPriceFinal')} as TotalPrice, ${sum('Cost')} as Cost, ${sum('Profit')} as Profit`

const guard = { right: Right.profitStatistics }

/** Also behind a customer's record: who is shown no profits finds there what the documents add up to that he may see. */
const ofCustomers = { right: [Right.profitStatistics, Right.seeCustomers] }
const seenOrders = `(select * from ${soldOrders} where ?4 in (0, OperatorID))`
const operator = (call: Call) => may(call, Right.profitStatistics) ? 0 : operatorSeen(call, Right.seeAllSales)

const byCustomer = {
  columns: `CustomerID, ${customerName('sold')}, ${figures}`,
  from: `${seenOrders} as sold`,
  group: 'CustomerID',
  order: 'Profit desc, CustomerID',
} satisfies Source

const customers = (call: Call) => {
  const rows = allOf<CustomerProfitRow>(call, {
    ...byCustomer, values: [...period(call, call.params.start, call.params.end), operator(call)],
  })
  return { ...done(rows), Amount: rows.length }
}

/** Says of each document whom it was for. */
const named = ({ db, StoreID }: Call, rows: readonly Omit<ProfitFlowRow, 'CustomerName'>[]) => rows.map((row): ProfitFlowRow => ({
  ...row,
  CustomerName: db.get<{ CustomerName: string }>(
    `select CustomerName from ${(row.IsReturn ? salesReturn : sale).orders} where StoreID = ? and OrderID = ?`,
    StoreID, row.OrderID,
  )?.CustomerName ?? '',
}))

/** The documents behind a figure, all of them or page by page; returns are below zero, so that they add up to it. */
const flow = (path: string, from: string, ID: string, guard: Guard) => {
  const documents = `
    select OrderID, OrderDate, IsReturn,
      round(TotalPriceFinal, 2) as TotalPrice, round(Cost, 2) as Cost, round(TotalPriceFinal - Cost, 2) as Profit
    from ${from} where ?4 in (0, OperatorID) and ${ID} = ?5`
  const newestFirst = `${documents} order by OrderDate desc, IsReturn, OrderID desc`
  const asked = (call: Call) => [...period(call, call.params.start, call.params.end), operator(call), Number(call.params.id)] as const
  return [
    get(`${path}/:id/:start/:end`, call => {
      const rows = call.db.all<ProfitFlowRow>(`${newestFirst} limit ?6`, ...asked(call), mostRows + 1)
      checkWhole(rows.length)
      return done(named(call, rows))
    }, guard),
    get(`${path}/:id/:start/:end/:size/:page`, call => {
      const { limit, offset } = limits(pageInPath(call))
      const rows = call.db.all<ProfitFlowRow>(`${newestFirst} limit ?6 offset ?7`, ...asked(call), limit, offset)
      // A bestseller has tens of thousands: one look at them gives their number and their total.
      const { Amount = 0, ...Total } = call.db.get<ProfitRow & { Amount: number }>(`
        select count(*) as Amount, ${sum('TotalPrice')} as TotalPrice, ${sum('Cost')} as Cost, ${sum('Profit')} as Profit
        from (${documents})`, ...asked(call)) ?? { TotalPrice: 0, Cost: 0, Profit: 0 }
      return { ...done(named(call, rows)), Amount, Total }
    }, guard),
  ]
}

const pagedPeriod = z.object({ ...paging, StartDate: text, EndDate: text })

export const profitReports = [
  get('/stat/profit/:start/:end', customers, guard),

  get('/stat/profit/customer/detail/:start/:end', customers, ofCustomers),
  ...flow('/stat/profit/customer/flow', soldOrders, 'CustomerID', ofCustomers),

  post('/stat/profit/customer/detail', pagedPeriod, (call, asked) => {
    const source = { ...byCustomer, values: [...period(call, asked.StartDate, asked.EndDate), 0] }
    return {
      ...pageOf<CustomerProfitRow>(call, source, asked),
      ...totals<{ Sum: number }>(call, { ...source, group: undefined, columns: `${sum('Profit')} as Sum` }),
    }
  }, guard),

  post('/v1/stat/profit/customer/detail', pagedPeriod, (call, asked) => {
    const days = call.db.all<ProfitRow & { Date: number }>(
      `select ${eightDigits} as Date, ${figures} from ${soldOrders} group by 1`,
      ...period(call, asked.StartDate, asked.EndDate),
    )
    const total = (figure: keyof ProfitRow) => cents(sumOf(days, row => row[figure]))
    return {
      ...done<ProfitTotal>({ TotalPrice: total('TotalPrice'), TotalCost: total('Cost'), TotalProfit: total('Profit') }),
      Trend: trendOf(days.map(({ Date, Profit }) => ({ Date, Price: Profit }))),
    }
  }, guard),

  get('/stat/profit/product/detail/:start/:end', call => listed(call.db.all<ProductProfitRow>(`
    select ProductID, ProductName, Spec,
      round(TotalPriceFinal, 2) as TotalPrice, round(sold.Cost, 2) as Cost, round(TotalPriceFinal - sold.Cost, 2) as Profit
    from ${soldByGoods({ TotalPriceFinal: 'total(TotalPriceFinal)', Cost: 'total(Cost)' })} as sold join product using (ProductID)
    order by Profit desc, ProductID`,
  ...period(call, call.params.start, call.params.end)), ({ Profit }) => Profit), guard),
  ...flow('/stat/profit/product/flow', `(select *, 0 as OperatorID from ${soldWithGoods})`, 'ProductID', guard),
]
