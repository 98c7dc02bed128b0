import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { MemberExpendStat, MemberRechargeStat } from '#model/stat.ts'
import type { SalesOrder } from '#model/sales.ts'
import { paging, readMoment, text } from '#server/fields.ts'
import { memberLog } from '#server/finance/recharges.ts'
import { done, get, post, type Call } from '#server/http.ts'
import { allOf, pageOf, type Source } from '#server/paged.ts'
import { balance } from '#server/parties/parties.ts'
import { period, soldOrders, sum } from '#server/stat/sold.ts'

const recharges = {
  columns: `CustomerID, max(CustomerName) as CustomerName, ${sum('Pay')} as Pay`,
  from: 'memberrecharge', where: [['StoreID = ?1 and OrderDate between ?2 and ?3']], group: 'CustomerID', order: 'Pay desc, CustomerID',
} satisfies Source

const pageInPath = ({ params }: Call) => ({ Page: Number(params.page), PageSize: Number(params.size) })

const byRecharge = { right: Right.memberRecharge }
const bySpending = { right: Right.memberConsumption }

export const memberReports = [
  get('/customer/recharge/stat/:start/:end', call =>
    done(allOf<MemberRechargeStat>(call, { ...recharges, values: period(call, call.params.start, call.params.end) })), byRecharge),

  post('/customer/recharge/stat', z.object({ ...paging, StartDate: text, EndDate: text }), (call, asked) =>
    pageOf<MemberRechargeStat>(call, { ...recharges, values: period(call, asked.StartDate, asked.EndDate) }, asked), byRecharge),

  get('/customer/recharge/detail/list/:customer/:start/:end/:size/:page', call => {
    const { customer, start, end, size, page } = call.params
    return memberLog(call, { Name: 'all', ID: Number(customer), Start: readMoment(start) ?? '', End: readMoment(end) ?? '', PageSize: Number(size), Page: Number(page) })
  }, byRecharge),

  get('/customer/expend/stat/:start/:end/:size/:page', call => pageOf<MemberExpendStat>(call, {
    columns: `CustomerID, Name as UserName, ${sum('TotalPrice')} as TotalPrice, ${sum('TotalPriceFinal')} as TotalPriceFinal, ${balance('customer', 'card')} as CardBalance`,
    from: `${soldOrders} as sold join customer using (CustomerID)`, where: [['MemberLevel > 0']], group: 'CustomerID', order: 'TotalPriceFinal desc, CustomerID',
    values: period(call, call.params.start, call.params.end),
  }, pageInPath(call)), bySpending),

  get('/customer/expend/stat/:customer/:start/:end/:size/:page', call => pageOf<SalesOrder>(call, {
    from: 'salesorder', where: [['StoreID = ?1 and OrderDate between ?2 and ?3'], ['CustomerID = ?', Number(call.params.customer)]],
    values: period(call, call.params.start, call.params.end),
  }, pageInPath(call)), bySpending),
]
