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

/** A document as the tab draws it. */
export interface DocumentListRow {
  id: string | number
  /** The day or month that it stands under; empty in lists without such heads. */
  group: string
  /** What all documents of its day come to, as far as the server tells. */
  day?: DaySum
  title: string
  icon?: Icon
  /** The numbers of its labels. */
  labels?: readonly number[]
  /** Its state. */
  tag?: { kind: 'info' | 'plain', text: string }
  notes: (string | undefined)[]
  amount?: number
  /** Stands below the amount. */
  amountNote?: string
  open: () => void
  /** The row once the document's view has changed it. */
  applyChange: (back: ListedDocument) => DocumentListRow
}

/** What a list can be narrowed by. */
export interface Label {
  value: number
  text: string
  color?: string
}

interface SearchField {
  /** Its name, where there are several to choose from. */
  text: string
  hint: string
  isNumber?: boolean
  /** Whether somebody has typed the number of a document here: that one is shown whatever its day. */
  isDocument?: (text: string) => boolean
}

/** Lists that name the same search share what is typed. */
interface Search {
  key: string
  fields: readonly [SearchField, ...SearchField[]]
}

/** Without dates it is about documents of any day. */
export interface DocumentListQuery extends PageQuery, DateRange {
  text: string
  /** It is the name of a customer or supplier whose record has led here. */
  isParty?: boolean
  /** The place of the chosen search field. */
  field: number
  labels: readonly number[]
}

/** One of the tab's lists. */
export interface DocumentList {
  text: string
  search: Search
  /** The labels that narrow it, and how many at a time. */
  labels?: { read: () => Promise<Label[]>, maxChosen?: number }
  /** Answers one page, with its `Sum` over everything that matches. */
  read: (asked: DocumentListQuery) => Promise<Reply<DocumentListRow[]>>
  /** The documents stand under their days, or months. */
  isGrouped?: boolean
  /** What the sum is called; a list without one has none. */
  sumLabel?: (answer: Omit<Reply, 'Data'>) => string
  /** Whether documents of any day are shown until a range is chosen. */
  isAnyDayDefault?: boolean
  /** The way to a new document; the lists begin anew after it, unless they are to stay. */
  add?: { text: string, right?: number, open: () => void, keepsFilters?: boolean }
}

/** The way to a new document of a list. */
export const createAddAction = (right: number, hover: Hover, tag?: ButtonTag): DocumentList['add'] => ({
  text: txt('开单'),
  right,
  open: () => goToBilling(hover, tag),
})

/** What paid a document with goods: the account only if money has moved. */
export const paymentMethodText = ({ Pay, CardPay, SettleAccountName }: ListedDocument) => {
  if (Pay) return nameTxt(SettleAccountName, 8)
  return CardPay ? translateTxt('会员卡支付') : undefined
}

type RowContent = Omit<DocumentListRow, 'open' | 'applyChange' | 'day'>

/** How the server's rows of one kind are drawn, and what a tap on one opens. Its view hands the row back as it left the document. */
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

/** A page of the server's rows as the tab draws them; each knows what its day comes to. With `sign` -1 they count below zero here. */
export const toRowsReply = <Row>(
  { Data, Days = [], ...answer }: Reply<Row[]>,
  mapRow: (row: Row) => DocumentListRow,
  sign: 1 | -1 = 1,
): Reply<DocumentListRow[]> => {
  const days = new Map(Days.map(day => [day.Day, { ...day, Sum: sign * day.Sum }]))
  const withDay = (row: DocumentListRow) => ({ ...row, day: days.get(row.group) })
  return { ...answer, Data: Data?.map(row => withDay(mapRow(row))) }
}
