import { z } from 'zod'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import type { CustomerProfitRow, ProductProfitRow, ProfitFlowRow, ProfitRow, ProfitTotal } from '#model/stat.ts'
import { sumOf } from '#server/amounts.ts'
import { paging, text } from '#server/fields.ts'
import { done, get, may, post, type Call, type Guard } from '#server/http.ts'
import { allOf, pageOf, totals, type Source } from '#server/paged.ts'
import { eightDigits, listed, period, soldLines, soldOrders, sum, trendOf } from '#server/stat/sold.ts'
import { operatorSeen } from '#server/trade/orderLists.ts'

const figures = `${sum('TotalPriceFinal')} as TotalPrice, ${sum('Cost')} as Cost, ${sum('Profit')} as Profit`

const guard = { right: Right.profitStatistics }

/** Also behind a customer's record: who is shown no profits finds there what the documents add up to that he may see. */
const ofCustomers = { right: [Right.profitStatistics, Right.seeCustomers] }
const seenOrders = `(select * from ${soldOrders} where ?4 in (0, OperatorID))`
const operator = (call: Call) => may(call, Right.profitStatistics) ? 0 : operatorSeen(call, Right.seeAllSales, 0)

const byCustomer = {
  columns: `CustomerID, max(CustomerName) as CustomerName, ${figures}`, from: seenOrders, group: 'CustomerID', order: 'Profit desc, CustomerID',
} satisfies Source

const customers = (call: Call) => {
  const rows = allOf<CustomerProfitRow>(call, { ...byCustomer, values: [...period(call, call.params.start, call.params.end), operator(call)] })
  return { ...done(rows), Amount: rows.length }
}

/** The documents behind a figure; returns are below zero, so that they add up to it. */
const flow = (path: string, source: string, ID: string, guard: Guard) => get(`${path}/:id/:start/:end`, call => {
  const rows = allOf<ProfitFlowRow>(call, {
    columns: `OrderID, OrderDate, IsReturn, max(CustomerName) as CustomerName, ${figures}`, from: source, where: [[`${ID} = ?5`, Number(call.params.id)]], group: 'IsReturn, OrderID',
    order: 'OrderDate desc, IsReturn, OrderID desc', values: [...period(call, call.params.start, call.params.end), operator(call)],
  })
  return { ...done(rows), Amount: rows.length }
}, guard)

const pagedPeriod = z.object({ ...paging, StartDate: text, EndDate: text })

export const profitReports = [
  get('/stat/profit/:start/:end', customers, guard),

  get('/stat/profit/customer/detail/:start/:end', customers, ofCustomers),
  flow('/stat/profit/customer/flow', seenOrders, 'CustomerID', ofCustomers),

  post('/stat/profit/customer/detail', pagedPeriod, (call, asked) => {
    const source = { ...byCustomer, values: [...period(call, asked.StartDate, asked.EndDate), 0] }
    return { ...pageOf<CustomerProfitRow>(call, source, asked), ...totals<{ Sum: number }>(call, { ...source, group: undefined, columns: `${sum('Profit')} as Sum` }) }
  }, guard),

  post('/v1/stat/profit/customer/detail', pagedPeriod, (call, asked) => {
    const days = call.db.all<ProfitRow & { Date: number }>(`select ${eightDigits} as Date, ${figures} from ${soldOrders} group by 1`, ...period(call, asked.StartDate, asked.EndDate))
    const total = (figure: keyof ProfitRow) => cents(sumOf(days, row => row[figure]))
    return {
      ...done<ProfitTotal>({ TotalPrice: total('TotalPrice'), TotalCost: total('Cost'), TotalProfit: total('Profit') }),
      Trend: trendOf(days.map(({ Date, Profit }) => ({ Date, Price: Profit }))),
    }
  }, guard),

  get('/stat/profit/product/detail/:start/:end', call => listed(call.db.all<ProductProfitRow>(`
    select ProductID, max(ProductName) as ProductName, ${figures} from ${soldLines} group by ProductID order by Profit desc, ProductID`,
  ...period(call, call.params.start, call.params.end)), ({ Profit }) => Profit), guard),
  flow('/stat/profit/product/flow', `(select * from ${soldLines} where ?4 = 0)`, 'ProductID', guard),
]
