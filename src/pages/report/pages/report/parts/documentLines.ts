import type { Reply } from '#model/reply.ts'
import type { MoneyRow } from '#src/app/document/funds/moneyRows.ts'
import { formatNumToUnit } from '#src/utils/numbers.ts'

/** A document behind a figure of a report. */
export interface ReportedDocument {
  id: string
  date: string
  title: string
  note: string
  /** What the document adds to the figure. */
  amount: number
  /** The data with which `openMoneyRow` opens the document. */
  row: MoneyRow
}

export const formatMoney = (sum: number) => `￥${formatNumToUnit(sum)}`

/** For endpoints that return all rows at once: without `Amount`, the list doesn't ask for a second page. */
export const asSinglePage = <Row>({ Amount: _, ...reply }: Reply<Row[]>): Reply<Row[]> => reply
