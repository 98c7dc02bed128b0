/*
 * Defines the three lists of expense claims: all, unpaid and paid. `createClaimList` builds each
 * from a status, which decides the server's filter and whether rows are grouped by month. Its
 * `read` translates the list's query into a request, and `createClaimMapper` turns the returned
 * claims into rows that open the page for their status.
 */
import type { ExpensesInvoice, ExpensesInvoiceStatus } from '#model/claim.ts'
import { nameTxt, textOverflow, translateTxt } from '#src/app/language.ts'
import { httpBaoXiao, httpExpenses } from '#src/datas/claim.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { txt } from '#src/utils/txt.ts'
import { createRowMapper, mapReplyRows, type DocumentListQuery, type DocumentList, type Label } from '../documentList.ts'

/**
 * The order matters: `query.field` is an index into this array, and `read` unpacks the texts as
 * employee first, note second.
 */
const fields = txt([{ text: '员工', hint: '请输入员工名称' }, { text: '备注', hint: '请输入备注' }] as const)

const statusTags: Partial<Record<number, { kind: 'info' | 'plain', text: string }>> = {
  1: { kind: 'info', text: txt('已报销') },
  2: { kind: 'plain', text: txt('未报销') },
}

/** Claims store a day as its midnight in UTC, in seconds. */
const toUtcDay = (time: number) => new Date(time * 1000).toISOString().slice(0, 10)
/**
 * `Date.parse` reads a date without a time as UTC, so the device's time zone can't shift the day:
 * "2024-03-05" gives 1709596800.
 */
const toUtcMidnight = (day: string) => Date.parse(day) / 1000

/** In seconds; 0 = any day. */
const claimRange = ({ startDate, endDate }: Pick<DocumentListQuery, 'startDate' | 'endDate'>) =>
  startDate ? { Start: toUtcMidnight(startDate), End: toUtcMidnight(endDate) + 57_600 } : { Start: 0, End: 0 }

/** `[year, month, day]` */
const datePartsOf = ({ ExpensesTime }: ExpensesInvoice) => toUtcDay(ExpensesTime).split('-').map(Number)
/**
 * The parts are numbers by now, so leading zeros are gone: "2024-03-05" gives "2024-3".
 * `mapReplyRows` looks up the sum of a group by this exact text, so the server's `Day` has to have
 * the same form.
 */
const monthOf = (claim: ExpensesInvoice) => datePartsOf(claim).slice(0, 2).join('-')

/** In a grouped list the heading shows the year, so the rows don't. */
const createClaimMapper = (isGrouped: boolean) => createRowMapper<ExpensesInvoice>(claim => {
  const [, month, day] = datePartsOf(claim)
  return {
    id: claim.ID,
    group: monthOf(claim),
    title: textOverflow(claim.ClerkUserName, 15) ?? '',
    tag: statusTags[claim.Status],
    notes: [
      `BX${claim.InvoiceNo}`,
      translateTxt(claim.ExpensesInvoiceTypeName ?? ''),
      isGrouped ? `${month}-${day}` : toUtcDay(claim.ExpensesTime),
      claim.Desc,
    ],
    amount: claim.Price,
    amountNote: nameTxt(claim.SettleAccountName, 8),
  }
}, claim => pageUrl(
  claim.Status === 2 ? '/pages/detail/baoxiao/weibaoxiao/weibaoxiao' : '/pages/detail/baoxiao/yibaoxiao/yibaoxiao',
  { info: JSON.stringify(claim) },
))

const fetchClaimTypes = async (): Promise<Label[]> => {
  // A reply without data gives no labels. `readLabels` in the list state asks again on the next
  // load as long as its stored list is empty.
  const { Data = [] } = await httpExpenses.allExpensesInvoiceTypeList()
  return Data.map(({ ID = 0, Name }) => ({ value: ID, text: Name }))
}

/** `Status` 0 lists all claims, grouped by month. */
const createClaimList = (text: string, Status: 0 | ExpensesInvoiceStatus): DocumentList => ({
  text,
  search: { key: 'claims', fields },
  labels: { read: fetchClaimTypes, maxChosen: 3 },
  isGrouped: Status === 0,
  isAnyDayDefault: true,
  sumLabel: () => txt('总计'),
  add: { text: txt('开单'), open: () => navigateTo('/pages/index/billing/myExpenses/myExpenses'), keepsFilters: true },
  read: async query => {
    // Puts the typed text into the chosen field only. With `field` 1 it becomes `Desc`, and
    // `ClerkUserName` stays blank.
    const [ClerkUserName = '', Desc = ''] = fields.map((_, index) => index === query.field ? query.text : '')
    return mapReplyRows(await httpBaoXiao.checkExpensesInvoiceList({
      ID: 0, Status, ExpensesInvoiceSearchType: query.labels.join(','), InvoiceNo: '',
      ClerkID: 0, ClerkUserName, Desc, PayeeAccountTypeID: 0,
      ...claimRange(query), Page: query.Page, PageSize: query.PageSize,
    }), createClaimMapper(Status === 0))
  },
})

/**
 * All three lists use the search key "claims", so the typed text, the chosen field and the
 * selected labels carry over when the user switches between them.
 */
export const allClaims = createClaimList(txt('报销单'), 0)
export const unpaidClaims = createClaimList(txt('未报销'), 2)
export const paidClaims = createClaimList(txt('已报销'), 1)
