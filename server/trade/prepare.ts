import { dated, stamp } from '#server/fields.ts'
import type { Call } from '#server/http.ts'
import { warehouseOf } from '#server/stock/warehouses.ts'
import { lineTotals, orderLines, type SentLine, type StoredLine } from '#server/trade/lines.ts'
import { storedLines, storedOrder, type OrderRow, type Trade } from '#server/trade/orders.ts'
import { accountOf, operatorOf } from '#server/trade/parties.ts'

interface SentOrder {
  OrderDate: string
  OperatorID: number
  WarehouseID: number
  SettleAccountID: number
  TotalPriceFinal: number
  Pay: number
}

/** A document with goods as it is to be stored, all but its party, and what was stored under its number before. */
export const prepareOrder = <Row extends OrderRow, Order extends SentOrder>(call: Call, trade: Trade, OrderID: number, order: Order, sentLines: readonly SentLine[]) => {
  const before = storedOrder<Row>(call, trade, OrderID)
  const linesBefore = before ? storedLines<StoredLine>(call, trade, OrderID) : []
  const lines = orderLines(call, OrderID, sentLines, order.TotalPriceFinal, linesBefore)
  const header = {
    ...order,
    ...lineTotals(lines),
    OrderID,
    OrderDate: dated(order.OrderDate, call.now),
    OperatorID: operatorOf(call, order.OperatorID),
    WarehouseID: order.WarehouseID && warehouseOf(call, order.WarehouseID),
    SettleAccountID: accountOf(call, order.SettleAccountID, order.Pay),
    Created: before?.Created ?? stamp(call.now),
  }
  return { before, linesBefore, lines, header }
}
