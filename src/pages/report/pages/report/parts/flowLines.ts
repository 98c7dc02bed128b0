import { cents } from '#model/rounding.ts'
import type { GoodsFlowRow } from '#model/stat.ts'
import { changeTwoDecimal } from '#src/utils/numbers.ts'

/** A line of a document, in the history of one product. Returns have negative amounts. */
interface FlowLine {
  id: string
  day: number
  code: string
  party: string
  size: string
  /** Price and quantity, such as ￥10.00*2.00瓶. */
  sum: string
  amount: number
  discount: number
  final: number
}

/** The oldest day comes first. `codes` are the letters before the numbers of documents and of returns. */
export const toFlowLines = (rows: readonly GoodsFlowRow[], codes: readonly [string, string], unitOf: (id: number) => string): FlowLine[] =>
  rows.map(row => {
    const isReturn = Number(row.IsReturn) === 1
    const [count, final] = [row.SalesCount, row.TotalPriceFinal].map(figure => isReturn ? -Math.abs(figure) : figure) as [number, number]
    const amount = cents(count * row.Price)
    return {
      id: `${isReturn} ${row.OrderProductID}`,
      day: row.Date,
      code: `${codes[isReturn ? 1 : 0]}${row.OrderID}`,
      party: row.Name,
      size: row.Spec,
      sum: `￥${changeTwoDecimal(row.Price)}*${changeTwoDecimal(count)}${unitOf(row.UnitID)}`,
      amount,
      discount: cents(amount - final),
      final,
    }
  }).sort((a, b) => a.day - b.day)
