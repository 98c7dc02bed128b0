import { z } from 'zod'
import type { SalesOrder } from '#model/sales.ts'
import { int, moment, money, num, pictures, text } from '#server/fields.ts'
import { sentLine, trackingNumber } from '#server/trade/lines.ts'
import type { OrderRow } from '#server/trade/orders.ts'

const order = z.object({
  OrderID: int, Version: int, CustomerID: int, CustomerName: text, CustomerAddress: text, OrderDate: moment, WarehouseID: int, SettleAccountID: int, OperatorID: int,
  TotalPrice: money, TotalPriceFinal: money, Pay: money, Point: num, PointPay: num, PointTransPrice: money, CardPay: money,
  SalesOtherIncome: money, SalesOtherExpend: money, ReserveOrderID: int, SalesOrderID: int, IsSend: int, ExpressID: trackingNumber, Desc: text, LabelID: text, SalesOrderImg: pictures,
})

/** The extra fees of a sale. */
export const extraFees = z.object({
  IncomeFreightCost: money, IncomeMaterialsCost: money, IncomePackCost: money, IncomeInstallCost: money, IncomeRecycleCost: money, IncomeOtherCost: money,
  IncomeDesc: text, ExpendFreightCost: money, ExpendMaterialsCost: money, ExpendPackCost: money, ExpendInstallCost: money, ExpendOtherCost: money, ExpendDesc: text,
})

/** A sale or a sales return, as phones send it. */
export const sentSale = z.object({
  SalesOrder: order,
  SaleOrderProducts: z.array(sentLine),
  SalesOtherIncomeExpend: extraFees.nullish(),
  RequestID: text,
})

export type SentSale = z.infer<typeof sentSale>

/** A sale or a sales return, as it is stored. */
export type SaleRow = SalesOrder & OrderRow
