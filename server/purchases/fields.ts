import { z } from 'zod'
import type { PurchaseOrder } from '#model/purchase.ts'
import { flag, int, dateTime, money, pictures, withDefault, text } from '#server/requests/fields.ts'
import { sentLine, trackingNumber } from '#server/trade/lines.ts'
import type { OrderRow } from '#server/trade/orders.ts'

const order = z.object({
  OrderID: int, Version: int, SupplierID: int, SupplierName: text, OrderDate: dateTime,
  WarehouseID: int, SettleAccountID: int, OperatorID: int,
  TotalPrice: money, TotalPriceFinal: money, Pay: money,
  Desc: text, ExpressID: trackingNumber, PurchaseOrderImg: pictures, PurchaseExpressFeeID: int,
  // If the app doesn't send this, the products count as arrived.
  IsArrival: withDefault(1, flag),
})

export const sentPurchase = z.object({
  // Older releases of the app don't know extra fees. Newer ones send this field to show that they do; its value isn't used.
  PurchaseOrder: order.extend({ SalesOtherIncome: z.unknown().optional() }), PurchaseOrderProducts: z.array(sentLine), RequestID: text,
})

export type SentPurchase = z.infer<typeof sentPurchase>

/** A return also names the purchase from which it was started. */
export const sentPurchaseReturn = sentPurchase.extend({ PurchaseOrder: order.extend({ PurchaseOrderID: int }) })

export type SentPurchaseReturn = z.infer<typeof sentPurchaseReturn>

export type PurchaseRow = PurchaseOrder & OrderRow
