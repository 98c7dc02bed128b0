import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { MemberExpendStat, MemberRechargeStat, MemberSaleRow } from '#model/stat.ts'
import { memberLog } from '#server/finance/recharges.ts'
import { balance } from '#server/parties/parties.ts'
import { paging, readMoment, text } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'
import { allOf, pageOf, totals, type Source } from '#server/requests/paged.ts'
import { customerName, listed, pageInPath, period, soldOrders, sum } from '#server/stat/sold.ts'

const recharges = {
  columns: `CustomerID, ${customerName('memberrecharge')}, ${sum('Pay')} as Pay`,
  from: 'memberrecharge', where: [['StoreID = ?1 and OrderDate between ?2 and ?3']], group: 'CustomerID', order: 'Pay desc, CustomerID',
} satisfies Source

const spendings = {
  columns: `CustomerID, Name as UserName, ${sum('TotalPrice')} as TotalPrice, ${sum('TotalPriceFinal')} as TotalPriceFinal,
    ${balance('customer', 'card')} as CardBalance`,
  from: `${soldOrders} as sold join customer using (CustomerID)`,
  where: [['MemberLevel > 0']],
  group: 'CustomerID',
  order: 'TotalPriceFinal desc, CustomerID',
} satisfies Source

/** One page of members, and what all of them come to. */
const members = <Row>(call: Call, source: Source, figure: string, asked: { Page: number, PageSize: number }) => ({
  ...pageOf<Row>(call, source, asked),
  ...totals<{ Sum: number }>(call, { ...source, group: undefined, columns: `${sum(figure)} as Sum` }),
})

const byRecharge = { right: Right.memberRecharge }
const bySpending = { right: Right.memberConsumption }

export const memberReports = [
  get('/customer/recharge/stat/:start/:end', call => listed(
    allOf<MemberRechargeStat>(call, { ...recharges, values: period(call, call.params.start, call.params.end) }),
    ({ Pay }) => Pay,
  ), byRecharge),

  post('/customer/recharge/stat', z.object({ ...paging, StartDate: text, EndDate: text }), (call, asked) =>
    members<MemberRechargeStat>(call, { ...recharges, values: period(call, asked.StartDate, asked.EndDate) }, 'Pay', asked), byRecharge),

  get('/customer/recharge/detail/list/:customer/:start/:end/:size/:page', call => {
    const { customer, start, end } = call.params
    return {
      ...memberLog(call, {
        Name: 'all', ID: Number(customer),
        Start: readMoment(start) ?? '', End: readMoment(end) ?? '',
        ...pageInPath(call),
      }),
      ...totals<{ Sum: number }>(call, {
        columns: `${sum('Pay')} as Sum`,
        from: recharges.from,
        where: [...recharges.where, ['CustomerID = ?4', Number(customer)]],
        values: period(call, start, end),
      }),
    }
  }, byRecharge),

  get('/customer/expend/stat/:start/:end/:size/:page', call => members<MemberExpendStat>(
    call,
    { ...spendings, values: period(call, call.params.start, call.params.end) },
    'TotalPriceFinal',
    pageInPath(call),
  ), bySpending),

  get('/customer/expend/stat/:customer/:start/:end/:size/:page', call => {
    const source: Source = {
      columns: 'OrderID, OrderDate, IsReturn, TotalPrice, TotalPriceFinal',
      from: soldOrders,
      where: [['CustomerID = ?4', Number(call.params.customer)]],
      order: 'OrderDate desc, IsReturn, OrderID desc',
      values: period(call, call.params.start, call.params.end),
    }
    return members<MemberSaleRow>(call, source, 'TotalPriceFinal', pageInPath(call))
  }, bySpending),
]
