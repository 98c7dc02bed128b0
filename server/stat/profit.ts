import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { CustomerProfitRow, ProductProfitRow, ProfitFlowRow, ProfitTotal } from '#model/stat.ts'
import { paging, text } from '#server/fields.ts'
import { done, get, post, type Call, type Guard } from '#server/http.ts'
import { pageOf } from '#server/paged.ts'
import { period, soldLines, soldOrders, sum } from '#server/stat/sold.ts'

const figures = `${sum('TotalPriceFinal')} as TotalPrice, ${sum('Cost')} as Cost, ${sum('Profit')} as Profit`

const guard = { right: Right.profitStatistics }

const byCustomer = `select CustomerID, max(CustomerName) as CustomerName, ${figures} from ${soldOrders} group by CustomerID order by TotalPrice desc, CustomerID`

const customers = (call: Call) => done(call.db.all<CustomerProfitRow>(byCustomer, ...period(call, call.params.start, call.params.end)))

/** The documents behind a figure; returns are below zero, so that they add up to it. */
const flow = (path: string, source: string, condition: string, guard: Guard) => get(`${path}/:id/:start/:end`, call => done(call.db.all<ProfitFlowRow>(`
  select OrderID, OrderDate, IsReturn, ${figures} from ${source} where ${condition} group by IsReturn, OrderID order by OrderDate desc, OrderID desc`,
...period(call, call.params.start, call.params.end), Number(call.params.id))), guard)

const pagedPeriod = z.object({ ...paging, StartDate: text, EndDate: text })

export const profitReports = [
  get('/stat/profit/:start/:end', customers, guard),

  // Also behind a customer's record.
  get('/stat/profit/customer/detail/:start/:end', customers, { right: [Right.profitStatistics, Right.seeCustomers] }),
  flow('/stat/profit/customer/flow', soldOrders, 'CustomerID = ?4', { right: [Right.profitStatistics, Right.seeCustomers] }),

  post('/stat/profit/customer/detail', pagedPeriod, (call, asked) => pageOf<CustomerProfitRow>(call, {
    columns: `CustomerID, max(CustomerName) as CustomerName, ${figures}`, from: soldOrders, group: 'CustomerID', order: 'TotalPrice desc, CustomerID',
    values: period(call, asked.StartDate, asked.EndDate),
  }, asked), guard),

  post('/v1/stat/profit/customer/detail', pagedPeriod, (call, asked) => done(call.db.get<ProfitTotal>(`
    select ${sum('TotalPriceFinal')} as TotalPrice, ${sum('Cost')} as TotalCost, ${sum('Profit')} as TotalProfit from ${soldOrders}`,
  ...period(call, asked.StartDate, asked.EndDate))), guard),

  get('/stat/profit/product/detail/:start/:end', call => done(call.db.all<ProductProfitRow>(`
    select ProductID, max(ProductName) as ProductName, ${figures} from ${soldLines} group by ProductID order by TotalPrice desc, ProductID`,
  ...period(call, call.params.start, call.params.end))), guard),
  flow('/stat/profit/product/flow', soldLines, 'ProductID = ?4', guard),
]
