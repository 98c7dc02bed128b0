/*
 * Reads the purchases and the recharges of members in one common form, so that `memberReports` can
 * offer both with the same two functions. `read` fetches a page of members with their sums, and
 * `documents` takes one of those members and lists what the sum consists of. The fetchers rename
 * the server's fields and leave the rest of the reply as it is, with `Data` undefined if it was
 * missing.
 */
import type { MemberLog } from '#model/member.ts'
import type { PageQuery, Reply } from '#model/reply.ts'
import type { MemberSaleRow } from '#model/stat.ts'
import { documentNumber } from '#src/app/document/funds/moneyRows.ts'
import { detailTxt, factsTxt, nameTxt, translateTxt } from '#src/app/language.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { timeToYYYYMMDD } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'
import { formatMoney, type ReportedDocument } from './documentLines.ts'

/** A member, with the total of their purchases or recharges. */
interface MemberSum {
  id: number
  name: string
  sum: number
  /**
   * Set for purchases only, where it shows the card balance.
   */
  end?: string
}

type ReadMembers = (start: string, end: string, page: PageQuery) => Promise<Reply<MemberSum[]>>
type FetchReportedDocuments = (member: { id: number, name: string }, start: string, end: string) => Promise<Reply<ReportedDocument[]>>

/**
 * Sent as the limit when one member's sales are read, because that request gets no page.
 */
const maxDocuments = 1000

/**
 * Mind the order of the arguments: this request takes the page size before the page number,
 * whereas the recharge request gets both by name.
 */
const fetchPurchaseSums: ReadMembers = async (start, end, { Page, PageSize }) => {
  const { Data, ...reply } = await httpCustomer.cutomerExpendStatByPage(start, end, PageSize, Page)
  return {
    ...reply,
    Data: Data?.map(({ CustomerID: id, UserName: name, TotalPriceFinal: sum, CardBalance }) =>
      ({ id, name, sum, end: detailTxt('余额', formatMoney(CardBalance)) })),
  }
}

/**
 * Sales and returns both get the type `XSD`; `IsReturn` tells them apart in `row` and selects the
 * note. The amount is taken over with the sign it has in the reply.
 */
const toReportedSale = ({ OrderID, OrderDate, IsReturn, TotalPriceFinal }: MemberSaleRow): ReportedDocument => {
  const row = { OrderType: 'XSD', OrderID, IsReturn } as const
  return {
    id: documentNumber(row),
    date: OrderDate,
    title: documentNumber(row),
    note: translateTxt(IsReturn ? '销售退货' : '销售'),
    amount: TotalPriceFinal,
    row,
  }
}

/**
 * Needs only the member's `id`; the name in the shared signature matters to recharges.
 */
const fetchReportedSales: FetchReportedDocuments = async ({ id }, start, end) => {
  const { Data, ...reply } = await httpCustomer.cutomerExpendInfo(id, start, end, maxDocuments)
  return { ...reply, Data: Data?.map(toReportedSale) }
}

const fetchRechargeSums: ReadMembers = async (StartDate, EndDate, page) => {
  const { Data, ...reply } = await httpCustomer.cutomerRechargeStatByPage({ StartDate, EndDate, ...page, OrderBy: 0, OrderField: '' })
  return { ...reply, Data: Data?.map(({ CustomerID: id, CustomerName: name, Pay: sum }) => ({ id, name, sum })) }
}

/**
 * A negative `Pay` is a refund: -50 gets the title for refunds and keeps its sign in `amount`,
 * while 0 still counts as a recharge. The granted money appears in the note only if it isn't 0.
 * `name` comes from the caller and is stored in `row` for the page that shows the recharge.
 */
const toReportedRecharge = (
  name: string,
  { LogID, Pay, GrantMoney = 0, GrantPoints, PayType, SettleAccountName = '', OperatorName, Created }: MemberLog,
): ReportedDocument => ({
  id: `CZD${LogID}`,
  date: timeToYYYYMMDD(Created),
  title: translateTxt(Pay < 0 ? '退款' : '充值'),
  note: factsTxt(nameTxt(SettleAccountName), GrantMoney ? detailTxt('赠送金额', formatMoney(GrantMoney)) : '', OperatorName),
  amount: Pay,
  // The recharge's page reads nothing from the server: it shows these values.
  row: { OrderType: 'CZD', OrderID: LogID, name, Counterparty: PayType, SettleAccountName, Pay, GrantMoney, GrantPoints },
})

/**
 * Passes the name of the chosen member on to each row, since the conversion takes it separately
 * from the log entry.
 */
const fetchReportedRecharges: FetchReportedDocuments = async ({ id, name }, start, end) => {
  const { Data, ...reply } = await httpCustomer.cutomerRechargeDetailInfo(id, start, end)
  return { ...reply, Data: Data?.map(log => toReportedRecharge(name, log)) }
}

/** How the reports of members' purchases and recharges differ. */
export const memberReports = {
  consumption: {
    name: 'memberConsumptionStat', title: txt('会员消费'), ofOne: txt('{}会员消费'), amount: txt('消费'), read: fetchPurchaseSums, documents: fetchReportedSales,
    all: '/pages/report/pages/report/memberConsumptionStat/More', one: '/pages/report/pages/report/memberConsumptionStat/Info/Info',
  },
  recharge: {
    name: 'memberChargeStat', title: txt('会员充值'), ofOne: txt('{}会员充值'), amount: txt('充值'), read: fetchRechargeSums, documents: fetchReportedRecharges,
    all: '/pages/report/pages/report/memberChargeStat/More', one: '/pages/report/pages/report/memberChargeStat/Info/Info',
  },
} as const

export type MemberReportKind = keyof typeof memberReports
