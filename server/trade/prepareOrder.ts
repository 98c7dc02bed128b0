import { requireSettleAccountID, resolveOperatorID, requireWarehouseID } from '#server/ledger/documentReferences.ts'
import { refuse } from '#server/requests/replies.ts'
import { documentDate, stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'
import { calculateLineTotals, prepareLines, type SentLine } from '#server/trade/lines.ts'
import { findLines, findOrder, type OrderRow, type DocumentKind } from '#server/trade/orders.ts'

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
 * Checks a document with products, and returns it as it is to be stored, still without its customer or supplier. `before`
 * and `linesBefore` are what is stored of it so far. Only the owner and managers can choose another operator. The default
 * for a new document is `defaultOperatorID`, otherwise the caller.
 */
export const prepareOrder = <Row extends OrderRow, Order extends SentOrder>(
  call: Call,
  trade: DocumentKind,
  OrderID: number,
  { Version: _, ...order }: Order,
  sentLines: readonly SentLine[],
  defaultOperatorID?: number,
) => {
  const isBelowZero = ({ Amount, Price, TotalPrice, TotalPriceFinal }: SentLine) => Math.min(Amount, Price, TotalPrice, TotalPriceFinal) < 0
  if (sentLines.some(isBelowZero) || order.TotalPriceFinal < 0) refuse('数量和金额不能小于零')
  // Removed lines are sent too, with quantity 0.
  if (!sentLines.some(({ Amount }) => Amount > 0)) refuse('请先选择货品')
  const before = findOrder<Row>(call, trade, OrderID)
  const linesBefore = before ? findLines<SentLine>(call, trade, OrderID) : []
  const lines = prepareLines(call, OrderID, sentLines, order.TotalPriceFinal, linesBefore)
  const header = {
    ...order,
    ...calculateLineTotals(lines),
    OrderID,
    OrderDate: documentDate(order.OrderDate, call.now),
    OperatorID: resolveOperatorID(call, order.OperatorID, before?.OperatorID ?? defaultOperatorID),
    WarehouseID: order.WarehouseID && requireWarehouseID(call, order.WarehouseID, before?.WarehouseID),
    SettleAccountID: requireSettleAccountID(call, order.SettleAccountID, order.Pay),
    Created: before?.Created ?? stamp(call.now),
  }
  return { before, linesBefore, lines, header }
}
