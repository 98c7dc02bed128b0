import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { MemberExpendStat, MemberRechargeStat } from '#model/stat.ts'
import type { SalesOrder } from '#model/sales.ts'
import { limits, paging, readMoment, text } from '#server/fields.ts'
import { memberLog } from '#server/finance/recharges.ts'
import { done, get, post, type Call } from '#server/http.ts'
import { balance } from '#server/parties/parties.ts'
import { period, soldOrders, sum } from '#server/stat/sold.ts'

const recharges = `
  select CustomerID, max(CustomerName) as CustomerName, ${sum('Pay')} as Pay
  from memberrecharge where StoreID = ?1 and OrderDate between ?2 and ?3 group by CustomerID order by Pay desc, CustomerID`

const spending = `
  from ${soldOrders} as sold join customer using (CustomerID) where MemberLevel > 0 group by CustomerID`

const pageOfPath = ({ params }: Call) => limits({ Page: Number(params.page), PageSize: Number(params.size) })

const byRecharge = { right: Right.memberRecharge }
const bySpending = { right: Right.memberConsumption }

export const memberReports = [
  get('/customer/recharge/stat/:start/:end', call =>
    done(call.db.all<MemberRechargeStat>(recharges, ...period(call, call.params.start, call.params.end))), byRecharge),

  post('/customer/recharge/stat', z.object({ ...paging, StartDate: text, EndDate: text }), (call, asked) => {
    const { limit, offset } = limits(asked)
    const values = period(call, asked.StartDate, asked.EndDate)
    const rows = call.db.all<MemberRechargeStat>(`${recharges} limit ?4 offset ?5`, ...values, limit, offset)
    return { ...done(rows), Amount: call.db.get<{ Rows: number }>(`select count(*) as Rows from (${recharges})`, ...values)?.Rows ?? 0 }
  }, byRecharge),

  get('/customer/recharge/detail/list/:customer/:start/:end/:size/:page', call => {
    const { customer, start, end, size, page } = call.params
    return memberLog(call, { Name: 'all', ID: Number(customer), Start: readMoment(start) ?? '', End: readMoment(end) ?? '', PageSize: Number(size), Page: Number(page) })
  }, byRecharge),

  get('/customer/expend/stat/:start/:end/:size/:page', call => {
    const { limit, offset } = pageOfPath(call)
    const values = period(call, call.params.start, call.params.end)
    const rows = call.db.all<MemberExpendStat>(`
      select CustomerID, Name as UserName, ${sum('TotalPrice')} as TotalPrice, ${sum('TotalPriceFinal')} as TotalPriceFinal, ${balance('customer', 'card')} as CardBalance
      ${spending} order by TotalPriceFinal desc, CustomerID limit ?4 offset ?5`, ...values, limit, offset)
    return { ...done(rows), Amount: call.db.get<{ Rows: number }>(`select count(*) as Rows from (select 1 ${spending})`, ...values)?.Rows ?? 0 }
  }, bySpending),

  get('/customer/expend/stat/:customer/:start/:end/:size/:page', call => {
    const { limit, offset } = pageOfPath(call)
    return done(call.db.all<SalesOrder>(`
      select * from salesorder
      where StoreID = ?1 and OrderDate between ?2 and ?3 and CustomerID = ?4 order by OrderDate desc, OrderID desc limit ?5 offset ?6`,
    ...period(call, call.params.start, call.params.end), Number(call.params.customer), limit, offset))
  }, bySpending),
]
