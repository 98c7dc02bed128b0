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
  // Goods have arrived unless the phone says that they haven't.
  IsArrival: withDefault(1, flag),
})

/** A purchase, as phones send it. */
export const sentPurchase = z.object({
  // Phones of earlier builds know nothing of what is asked for beside the goods. The others send it along, to say that they do.
  PurchaseOrder: order.extend({ SalesOtherIncome: z.unknown().optional() }), PurchaseOrderProducts: z.array(sentLine), RequestID: text,
})

export type SentPurchase = z.infer<typeof sentPurchase>

/** A return also names the purchase that it started from. */
export const sentPurchaseReturn = sentPurchase.extend({ PurchaseOrder: order.extend({ PurchaseOrderID: int }) })

export type SentPurchaseReturn = z.infer<typeof sentPurchaseReturn>

export type PurchaseRow = PurchaseOrder & OrderRow
