import type { Unit } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import type { ReserveOrder, ReserveOrderProduct } from '#model/reserve.ts'
import type { SalesOrder } from '#model/sales.ts'
import { withGoodsMoney } from '#src/app/document/lines.ts'
import { pendingLine, type ReservedLine } from '#src/app/document/reserve/delivery.ts'
import type { PrintedLine } from '#src/app/print/printData.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpReserveOrder } from '#src/datas/reserve.ts'
import { sum } from '#src/utils/compute.ts'
import { txt } from '#src/utils/txt.ts'

/** A reserved line, and how many of its goods go out next: `count`. */
export interface ChosenLine extends ReservedLine {
  ordered: number
  isChecked: boolean
}

/** A reservation with what is chosen of it for the next delivery. */
export interface Reservation {
  order: ReserveOrder
  lines: ChosenLine[]
  /** The sales that have delivered from it. */
  sales: SalesOrder[]
}

const toChosenLine = (line: ReserveOrderProduct, units: Unit[]): ChosenLine => {
  const pending = pendingLine(line, units)
  return { ...pending, ordered: line.Amount, isChecked: pending.waitSend > 0 }
}

/** `chosen` tells what is chosen when the answer comes: people go on while it is on its way. */
export const readReservation = async (orderID: number, chosen: () => readonly ChosenLine[]): Promise<Reply<Reservation>> => {
  const [reply, { Data: sales = [] }, { Data: units = [] }] = await Promise.all([
    httpReserveOrder.getReserveOrderInfo(orderID), httpReserveOrder.getSalesDetailList(orderID), httpProduct.getUnits(),
  ])
  const { Data } = reply
  if (reply.ret !== 200 || !Data) return toRefusal(reply)
  const lines = Data.ReserveOrderProducts.map(line => toChosenLine(line, units))
  return { ret: 200, Data: { order: Data.ReserveOrder, lines: withEarlierChoice(lines, chosen()), sales } }
}

export const filterChosen = (lines: readonly ChosenLine[]) => lines.filter(({ isChecked, count }) => isChecked && count > 0)

/** Whether everything is chosen that has a quantity. */
export const isAllChosen = (lines: readonly ChosenLine[]) => lines.every(({ isChecked, count }) => isChecked || !count)

export const withCount = (line: ChosenLine, count: number): ChosenLine => withGoodsMoney({ ...line, count })

/** The lines as they are today, with what was chosen of them before. Where all that waited was to go, all of it still is. */
export const withEarlierChoice = (lines: readonly ChosenLine[], before: readonly ChosenLine[]) => lines.map(line => {
  const chosen = before.find(({ OrderProductID, ProductID }) => OrderProductID === line.OrderProductID && ProductID === line.ProductID)
  if (!chosen) return line
  const { waitSend } = line
  // More than was ordered may go, but nothing that others have delivered meanwhile.
  const maxCount = waitSend < chosen.waitSend ? waitSend : Infinity
  const count = chosen.count === chosen.waitSend ? waitSend : Math.min(chosen.count, maxCount)
  return { ...withCount(line, count), isChecked: count > 0 && (chosen.isChecked || !chosen.waitSend) }
})

/** One less goes out; of nothing, nothing does. */
export const withOneLess = (line: ChosenLine) => {
  const next = withCount(line, Math.max(0, sum([line.count, -1])))
  return { ...next, isChecked: line.isChecked && next.count > 0 }
}

/** One more goes out, and what was left out goes along. Not more than were ordered: that is said where it is typed. */
export const withOneMore = (line: ChosenLine) => ({
  ...withCount(line, Math.min(line.waitSend, sum([line.count, 1]))),
  isChecked: line.isChecked || !line.count,
})

/** Why no more can go out by a tap. */
export const moreRefusal = ({ count, waitSend }: Pick<ChosenLine, 'count' | 'waitSend'> = { count: 0, waitSend: 0 }) => {
  if (!waitSend) return { text: txt('此货品已发货完毕'), mayBeOutdated: true }
  return count >= waitSend ? { text: txt('不能大于待发数量'), mayBeOutdated: true } : undefined
}

/** The lines as they are printed: what is still to be delivered; of a completed reservation, what was ordered. */
export const printedLines = (
  { Status }: ReserveOrder,
  lines: readonly ChosenLine[],
): PrintedLine[] => lines.map(({ ordered, waitSend, ...line }) => {
  const Amount = Status === 2 ? ordered : waitSend
  return {
    ...line,
    UnitName: line.unitName,
    Amount,
    Price: line.price,
    TotalPrice: withGoodsMoney({ ...line, count: Amount }).goodsMoney,
    Desc: line.Description,
  }
})
