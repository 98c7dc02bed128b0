import type { Icon } from '@tabler/icons-vue'
import type { DaySum, PageQuery, Reply } from '#model/reply.ts'
import { goToBilling, type ButtonTag, type Hover } from '#src/app/document/billingLinks.ts'
import type { ListedDocument } from '#src/app/document/savedDocument.ts'
import { nameTxt, translateTxt } from '#src/app/language.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import type { DateRange } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

export interface DocumentListRow {
  id: string | number
  /** The heading above the row: a day or a month. Empty in lists without headings. */
  group: string
  /** Number and sum of all documents of the same day, if the server sends them. */
  day?: DaySum
  title: string
  icon?: Icon
  /** The `value` of each label that the document has. */
  labels?: readonly number[]
  /** Shows a state, such as "arrived". */
  tag?: { kind: 'info' | 'plain', text: string }
  notes: (string | undefined)[]
  amount?: number
  amountNote?: string
  open: () => void
  /** Returns the row with the changes that were made on the document's page. */
  applyChange: (back: ListedDocument) => DocumentListRow
}

/** A label by which a list can be filtered. */
export interface Label {
  value: number
  text: string
  color?: string
}

interface SearchField {
  /** Empty if the list has only this search field. */
  text: string
  hint: string
  isNumber?: boolean
  /** Whether the typed text is the number of a document. Such a document is shown whatever its date. */
  isDocument?: (text: string) => boolean
}

/** Lists with the same `key` share the typed search text. */
interface Search {
  key: string
  fields: readonly [SearchField, ...SearchField[]]
}

/** Empty dates mean any day. */
export interface DocumentListQuery extends PageQuery, DateRange {
  text: string
  /** `text` is the name of a customer or supplier whose record opened the list, so walk-in parties don't match. */
  isParty?: boolean
  /** Index of the chosen search field. */
  field: number
  labels: readonly number[]
}

export interface DocumentList {
  text: string
  search: Search
  /** Labels by which the list can be filtered, and how many can be selected at a time. */
  labels?: { read: () => Promise<Label[]>, maxChosen?: number }
  /** Reads one page of rows. `Sum` in the reply covers all matching documents. */
  read: (query: DocumentListQuery) => Promise<Reply<DocumentListRow[]>>
  /** Whether the rows are grouped under headings, one for each day or month. */
  isGrouped?: boolean
  /** Without it, the list shows no sum. */
  sumLabel?: (answer: Omit<Reply, 'Data'>) => string
  /** Whether the list shows documents of any day until a date range is chosen. */
  isAnyDayDefault?: boolean
  /** The button that opens a form for a new document. Coming back from there resets the filters, unless `keepsFilters` is set. */
  add?: { text: string, right?: number, open: () => void, keepsFilters?: boolean }
}

export const createAddAction = (right: number, hover: Hover, tag?: ButtonTag): DocumentList['add'] => ({
  text: txt('开单'),
  right,
  open: () => goToBilling(hover, tag),
})

/** The payment account, but only if money was paid through it. Otherwise the member card, if that has paid. */
export const paymentMethodText = ({ Pay, CardPay, SettleAccountName }: ListedDocument) => {
  if (Pay) return nameTxt(SettleAccountName, 8)
  return CardPay ? translateTxt('会员卡支付') : undefined
}

type RowContent = Omit<DocumentListRow, 'open' | 'applyChange' | 'day'>

/** Turns the server's rows into rows of a list. `draw` says what a row shows, `getUrl` which page a tap on it opens. */
export const createRowMapper = <Row extends object>(draw: (row: Row) => RowContent, getUrl: (row: Row) => Url | void) => {
  const toRow = (row: Row): DocumentListRow => ({
    ...draw(row),
    open: () => {
      storage.set('detailOrder', row)
      storage.set('isSeeDetail', true)
      const url = getUrl(row)
      if (url) navigateTo(url)
    },
    applyChange: back => toRow({ ...row, ...back }),
  })
  return toRow
}

/**
 * Turns a reply with the server's rows into one with list rows, and adds the sum of its day to each row. `sign` -1 makes the
 * sums negative, for returns.
 */
export const mapReplyRows = <Row>(
  { Data, Days = [], ...answer }: Reply<Row[]>,
  mapRow: (row: Row) => DocumentListRow,
  sign: 1 | -1 = 1,
): Reply<DocumentListRow[]> => {
  const days = new Map(Days.map(day => [day.Day, { ...day, Sum: sign * day.Sum }]))
  const withDay = (row: DocumentListRow) => ({ ...row, day: days.get(row.group) })
  return { ...answer, Data: Data?.map(row => withDay(mapRow(row))) }
}
