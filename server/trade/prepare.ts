import { settleAccountOf, operatorOf, warehouseOf } from '#server/ledger/named.ts'
import { refuse } from '#server/requests/answers.ts'
import { dated, stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'
import { lineTotals, orderLines, type SentLine } from '#server/trade/lines.ts'
import { storedLines, storedOrder, type OrderRow, type Trade } from '#server/trade/orders.ts'

interface SentOrder {
  Version: number
  OrderDate: string
  OperatorID: number
  WarehouseID: number
  SettleAccountID: number
  TotalPriceFinal: number
  Pay: number
}

/**
 * A document with goods as it is to be stored, all but its party, and what was stored under its number before.
 * A new one is the caller's, unless it is `standing` for somebody.
 */
export const prepareOrder = <Row extends OrderRow, Order extends SentOrder>(
  call: Call,
  trade: Trade,
  OrderID: number,
  { Version: _, ...order }: Order,
  sentLines: readonly SentLine[],
  standing?: number,
) => {
  const isBelowZero = ({ Amount, Price, TotalPrice, TotalPriceFinal }: SentLine) => Math.min(Amount, Price, TotalPrice, TotalPriceFinal) < 0
  if (sentLines.some(isBelowZero) || order.TotalPriceFinal < 0) refuse('数量和金额不能小于零')
  // Goods that were struck out go along with quantity 0.
  if (!sentLines.some(({ Amount }) => Amount > 0)) refuse('请先选择货品')
  const before = storedOrder<Row>(call, trade, OrderID)
  const linesBefore = before ? storedLines<SentLine>(call, trade, OrderID) : []
  const lines = orderLines(call, OrderID, sentLines, order.TotalPriceFinal, linesBefore)
  const header = {
    ...order,
    ...lineTotals(lines),
    OrderID,
    OrderDate: dated(order.OrderDate, call.now),
    OperatorID: operatorOf(call, order.OperatorID, before?.OperatorID ?? standing),
    WarehouseID: order.WarehouseID && warehouseOf(call, order.WarehouseID, before?.WarehouseID),
    SettleAccountID: settleAccountOf(call, order.SettleAccountID, order.Pay),
    Created: before?.Created ?? stamp(call.now),
  }
  return { before, linesBefore, lines, header }
}
