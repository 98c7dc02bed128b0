import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { MemberExpendStat, MemberRechargeStat, MemberSaleRow } from '#model/stat.ts'
import { createMemberTransactionReply } from '#server/finance/recharges.ts'
import { balanceSql } from '#server/parties/parties.ts'
import { paging, parseDateTime, text } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'
import { selectAll, pageReply, selectTotals, type ListQuery } from '#server/requests/listQuery.ts'
import { customerNameSql, listReplyWithSum, parsePageFromPath, parseStoreAndPeriod, soldOrders, moneySumSql } from '#server/stat/netSales.ts'

const recharges = {
  columns: `CustomerID, ${customerNameSql('memberrecharge')}, ${moneySumSql('Pay')} as Pay`,
  from: 'memberrecharge', where: [['StoreID = ?1 and OrderDate between ?2 and ?3']], group: 'CustomerID', order: 'Pay desc, CustomerID',
} satisfies ListQuery

const spendings = {
  columns: `CustomerID, Name as UserName, ${moneySumSql('TotalPrice')} as TotalPrice, ${moneySumSql('TotalPriceFinal')} as TotalPriceFinal,
    ${balanceSql('customer', 'card')} as CardBalance`,
  from: `${soldOrders} as sold join customer using (CustomerID)`,
  where: [['MemberLevel > 0']],
  group: 'CustomerID',
  order: 'TotalPriceFinal desc, CustomerID',
} satisfies ListQuery

/** One page of a list, with the total of all its pages. */
const createPageReplyWithSum = <Row>(call: Call, source: ListQuery, figure: string, asked: { Page: number, PageSize: number }) => ({
  ...pageReply<Row>(call, source, asked),
  ...selectTotals<{ Sum: number }>(call, { ...source, group: undefined, columns: `${moneySumSql(figure)} as Sum` }),
})

const rechargeAccess = { right: Right.memberRecharge }
const spendingAccess = { right: Right.memberConsumption }

export const memberReports = [
  get('/customer/recharge/stat/:start/:end', call => listReplyWithSum(
    selectAll<MemberRechargeStat>(call, { ...recharges, values: parseStoreAndPeriod(call, call.params.start, call.params.end) }),
    ({ Pay }) => Pay,
  ), rechargeAccess),

  post('/customer/recharge/stat', z.object({ ...paging, StartDate: text, EndDate: text }), (call, asked) =>
    createPageReplyWithSum<MemberRechargeStat>(call, { ...recharges, values: parseStoreAndPeriod(call, asked.StartDate, asked.EndDate) }, 'Pay', asked), rechargeAccess),

  get('/customer/recharge/detail/list/:customer/:start/:end/:size/:page', call => {
    const { customer, start, end } = call.params
    return {
      ...createMemberTransactionReply(call, {
        Name: 'all', ID: Number(customer),
        Start: parseDateTime(start) ?? '', End: parseDateTime(end) ?? '',
        ...parsePageFromPath(call),
      }),
      ...selectTotals<{ Sum: number }>(call, {
        columns: `${moneySumSql('Pay')} as Sum`,
        from: recharges.from,
        where: [...recharges.where, ['CustomerID = ?4', Number(customer)]],
        values: parseStoreAndPeriod(call, start, end),
      }),
    }
  }, rechargeAccess),

  get('/customer/expend/stat/:start/:end/:size/:page', call => createPageReplyWithSum<MemberExpendStat>(
    call,
    { ...spendings, values: parseStoreAndPeriod(call, call.params.start, call.params.end) },
    'TotalPriceFinal',
    parsePageFromPath(call),
  ), spendingAccess),

  get('/customer/expend/stat/:customer/:start/:end/:size/:page', call => {
    const source: ListQuery = {
      columns: 'OrderID, OrderDate, IsReturn, TotalPrice, TotalPriceFinal',
      from: soldOrders,
      where: [['CustomerID = ?4', Number(call.params.customer)]],
      order: 'OrderDate desc, IsReturn, OrderID desc',
      values: parseStoreAndPeriod(call, call.params.start, call.params.end),
    }
    return createPageReplyWithSum<MemberSaleRow>(call, source, 'TotalPriceFinal', parsePageFromPath(call))
  }, spendingAccess),
]
