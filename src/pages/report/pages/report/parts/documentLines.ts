import type { Reply } from '#model/reply.ts'
import type { MoneyRow } from '#src/app/document/funds/moneyRows.ts'
import { formatNumToUnit } from '#src/utils/numbers.ts'

/** A document behind a figure. */
export interface ReportedDocument {
  id: string
  date: string
  title: string
  note: string
  /** What it adds to the figure. */
  amount: number
  /** As the lists of funds know it, to be opened alike. */
  row: MoneyRow
}

export const formatMoney = (sum: number) => `￥${formatNumToUnit(sum)}`

/** A list that comes all at once: no page follows the first one. */
export const asSinglePage = <Row>({ Amount: _, ...reply }: Reply<Row[]>): Reply<Row[]> => reply
