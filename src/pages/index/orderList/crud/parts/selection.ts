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

/** A line of a reservation. `count` is the quantity to deliver next. */
export interface ChosenLine extends ReservedLine {
  delivered: number
  isChecked: boolean
}

export interface Reservation {
  order: ReserveOrder
  lines: ChosenLine[]
  /** The sales that delivered products of this reservation. */
  sales: SalesOrder[]
}

const toChosenLine = (line: ReserveOrderProduct, units: Unit[]): ChosenLine => {
  const pending = pendingLine(line, units)
  return { ...pending, delivered: line.SendedAmount ?? 0, isChecked: pending.waitSend > 0 }
}

/** `chosen` is called when the reply arrives, since the user can change the selection until then. */
export const readReservation = async (orderID: number, chosen: () => readonly ChosenLine[]): Promise<Reply<Reservation>> => {
  const [reply, { Data: sales = [] }, { Data: units = [] }] = await Promise.all([
    httpReserveOrder.getReserveOrderInfo(orderID), httpReserveOrder.getSalesDetailList(orderID), httpProduct.getUnits(),
  ])
  const { Data } = reply
  if (reply.ret !== 200 || !Data) return toRefusal(reply)
  const lines = Data.ReserveOrderProducts.map(line => toChosenLine(line, units))
  return { ret: 200, Data: { order: Data.ReserveOrder, lines: restoreSelection(lines, chosen()), sales } }
}

export const filterChosen = (lines: readonly ChosenLine[]) => lines.filter(({ isChecked, count }) => isChecked && count > 0)

/** Lines with quantity 0 can't be selected, so they don't count. */
export const isAllChosen = (lines: readonly ChosenLine[]) => lines.every(({ isChecked, count }) => isChecked || !count)

export const withCount = (line: ChosenLine, count: number): ChosenLine => withGoodsMoney({ ...line, count })

/**
 * The latest lines with the earlier selection. If the whole rest of a line was selected, its whole rest is selected again,
 * even if that has changed.
 */
export const restoreSelection = (lines: readonly ChosenLine[], oldLines: readonly ChosenLine[]) => lines.map(line => {
  const chosen = oldLines.find(({ OrderProductID, ProductID }) => OrderProductID === line.OrderProductID && ProductID === line.ProductID)
  if (!chosen) return line
  const { waitSend } = line
  // Users can deliver more than was ordered, but not what others have delivered meanwhile.
  const maxCount = waitSend < chosen.waitSend ? waitSend : Infinity
  const count = chosen.count === chosen.waitSend ? waitSend : Math.min(chosen.count, maxCount)
  return { ...withCount(line, count), isChecked: count > 0 && (chosen.isChecked || !chosen.waitSend) }
})

/** Lowers the quantity to deliver by 1. At 0 the line is no longer selected. */
export const withOneLess = (line: ChosenLine) => {
  const next = withCount(line, Math.max(0, sum([line.count, -1])))
  return { ...next, isChecked: line.isChecked && next.count > 0 }
}

/**
 * Raises the quantity to deliver by 1, up to the rest of the line. A larger quantity has to be entered. A line that was at 0
 * gets selected.
 */
export const withOneMore = (line: ChosenLine) => ({
  ...withCount(line, Math.min(line.waitSend, sum([line.count, 1]))),
  isChecked: line.isChecked || !line.count,
})

/** Why a tap on + can't raise the quantity to deliver. */
export const increaseRefusal = ({ count, waitSend }: Pick<ChosenLine, 'count' | 'waitSend'> = { count: 0, waitSend: 0 }) => {
  if (!waitSend) return { text: txt('此货品已发货完毕'), mayBeOutdated: true }
  return count >= waitSend ? { text: txt('不能大于待发数量'), mayBeOutdated: true } : undefined
}

/** The lines to print, with the quantity that is still to be delivered. A completed reservation is printed with what was delivered. */
export const toPrintedLines = (
  { Status }: ReserveOrder,
  lines: readonly ChosenLine[],
): PrintedLine[] => lines.map(({ delivered, waitSend, ...line }) => {
  const Amount = Status === 2 ? delivered : waitSend
  return {
    ...line,
    UnitName: line.unitName,
    Amount,
    Price: line.price,
    TotalPrice: withGoodsMoney({ ...line, count: Amount }).goodsMoney,
    Desc: line.Description,
  }
})
