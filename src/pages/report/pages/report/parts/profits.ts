/*
 * Reads the profit by customer or by product and prepares it for a ranked list. Both fetchers
 * return `EarnedProfit`, which keeps the server's row next to a common `id` and `name`. That row
 * later supplies the figures for `toRankedProfit` and is handed over whole by
 * `openProfitDocuments`.
 */
import type { PageQuery, Reply } from '#model/reply.ts'
import type { CustomerProfitRow, ProductProfitRow, ProfitRow } from '#model/stat.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { detailTxt, nameTxt } from '#src/app/language.ts'
import { httpStat } from '#src/datas/stat.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import type { DateRange } from '#src/utils/dates.ts'
import { groupDigits } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import { formatMoney, asSinglePage } from './documentLines.ts'

/** A customer or product, with the profit from it. */
export interface EarnedProfit {
  id: number
  name: string
  row: CustomerProfitRow | ProductProfitRow
}

type FetchProfits = (start: string, end: string, page: PageQuery) => Promise<Reply<EarnedProfit[]>>

const fetchCustomerProfits: FetchProfits = async (StartDate, EndDate, page) => {
  const { Data, ...reply } = await httpStat.getProfitCustomerDetailByPage({ StartDate, EndDate, ...page })
  return { ...reply, Data: Data?.map(row => ({ id: row.CustomerID, name: nameTxt(row.CustomerName), row })) }
}

/**
 * Leaves out the `page` parameter of `FetchProfits`: products arrive in one reply, which
 * `asSinglePage` brings into the paged form.
 */
const fetchGoodsProfits: FetchProfits = async (start, end) => {
  const { Data, ...reply } = asSinglePage(await httpStat.getProfitProductDetail(start, end))
  return { ...reply, Data: Data?.map(row => ({ id: row.ProductID, name: goodsName(row), row })) }
}

/** The keys are the values of `num` in the URLs of the report's pages. */
export const profits = {
  1: { text: txt('客户'), read: fetchCustomerProfits, flow: httpStat.getProfitCustomerFlow },
  2: { text: txt('货品'), read: fetchGoodsProfits, flow: httpStat.getProfitProductFlow },
} as const

/**
 * The keys are the numbers 1 and 2, so a `num` taken from a URL as text doesn't fit this type
 * without a conversion.
 */
export type ProfitGroup = keyof typeof profits

/** The profit in per cent of the sales. There is none if more was returned than sold. */
export const marginText = ({ TotalPrice, Profit }: Pick<ProfitRow, 'TotalPrice' | 'Profit'>) =>
  TotalPrice > 0 ? `${groupDigits((Profit / TotalPrice * 100).toFixed(1))}%` : '-'

/**
 * Ranks by profit, not by sales. With sales of 200 and a profit of 50, `sum` is 50 and the margin
 * is 25.0%.
 */
export const toRankedProfit = ({ name, row }: EarnedProfit) => ({
  name, sum: row.Profit, note: detailTxt('销售额', formatMoney(row.TotalPrice)), end: detailTxt('毛利率', marginText(row)),
})

/**
 * The URL carries only the group and the dates, so the row itself goes through storage. It is
 * stored before the navigation, so that it is there when the next page opens.
 */
export const openProfitDocuments = (num: ProfitGroup, { row }: EarnedProfit, { startDate, endDate }: DateRange) => {
  storage.set('currentItem', row)
  navigateTo(pageUrl('/pages/report/pages/report/profitStat/profitStatInfo/profitStatInfo', { num, startDate, endDate }))
}
