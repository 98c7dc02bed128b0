import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { CustomerProfitRow, ProductProfitRow, ProfitFlowRow, ProfitTotal } from '#model/stat.ts'
import { limits, paging, text } from '#server/fields.ts'
import { done, everyone, get, post, type Call } from '#server/http.ts'
import { period, soldLines, soldOrders, sum } from '#server/stat/sold.ts'

const figures = `${sum('TotalPriceFinal')} as TotalPrice, ${sum('Cost')} as Cost, ${sum('Profit')} as Profit`

const guard = { right: Right.profitStatistics }

const byCustomer = `select CustomerID, max(CustomerName) as CustomerName, ${figures} from ${soldOrders} group by CustomerID order by TotalPrice desc, CustomerID`

const customers = (call: Call) => done(call.db.all<CustomerProfitRow>(byCustomer, ...period(call, call.params.start, call.params.end)))

/** The documents behind a figure; returns are below zero, so that they add up to it. */
const flow = (path: string, source: string, condition: string) => get(`${path}/:id/:start/:end`, call => done(call.db.all<ProfitFlowRow>(`
  select OrderID, OrderDate, IsReturn, ${figures} from ${source} where ${condition} group by IsReturn, OrderID order by OrderDate desc, OrderID desc`,
...period(call, call.params.start, call.params.end), Number(call.params.id))), everyone)

const pagedPeriod = z.object({ ...paging, StartDate: text, EndDate: text })

export const profitReports = [
  get('/stat/profit/:start/:end', customers, guard),

  // Also behind a customer's record, which asks for no permission of its own.
  get('/stat/profit/customer/detail/:start/:end', customers, everyone),
  flow('/stat/profit/customer/flow', soldOrders, 'CustomerID = ?4'),

  post('/stat/profit/customer/detail', pagedPeriod, (call, asked) => {
    const { limit, offset } = limits(asked)
    const values = period(call, asked.StartDate, asked.EndDate)
    const rows = call.db.all<CustomerProfitRow>(`${byCustomer} limit ?4 offset ?5`, ...values, limit, offset)
    return { ...done(rows), Amount: call.db.get<{ Rows: number }>(`select count(distinct CustomerID) as Rows from ${soldOrders}`, ...values)?.Rows ?? 0 }
  }, guard),

  post('/v1/stat/profit/customer/detail', pagedPeriod, (call, asked) => done(call.db.get<ProfitTotal>(`
    select ${sum('TotalPriceFinal')} as TotalPrice, ${sum('Cost')} as TotalCost, ${sum('Profit')} as TotalProfit from ${soldOrders}`,
  ...period(call, asked.StartDate, asked.EndDate))), guard),

  get('/stat/profit/product/detail/:start/:end', call => done(call.db.all<ProductProfitRow>(`
    select ProductID, max(ProductName) as ProductName, ${figures} from ${soldLines} group by ProductID order by TotalPrice desc, ProductID`,
  ...period(call, call.params.start, call.params.end))), guard),
  flow('/stat/profit/product/flow', soldLines, 'ProductID = ?4'),
]
