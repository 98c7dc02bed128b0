import { z } from 'zod'
import type { SalesOrder } from '#model/sales.ts'
import { int, dateTime, money, num, pictures, text } from '#server/requests/fields.ts'
import { sentLine, trackingNumber } from '#server/trade/lines.ts'
import type { OrderRow } from '#server/trade/orders.ts'

/**
 * The amount of a sale that is to be paid in money: with extra fees, less card and points. `ExpendTakenOff` is what older
 * releases subtracted for the store's own costs.
 */
export const amountDueSql = 'TotalPriceFinal + SalesOtherIncome - ExpendTakenOff - CardPay - PointTransPrice'

/** The extra fees of a sale: the customer pays those that begin with `Income`, the store those with `Expend`. */
export const feeColumns = `
  IncomeFreightCost real not null,
  IncomeMaterialsCost real not null,
  IncomePackCost real not null,
  IncomeInstallCost real not null,
  IncomeRecycleCost real not null,
  IncomeOtherCost real not null,
  IncomeDesc text not null,
  ExpendFreightCost real not null,
  ExpendMaterialsCost real not null,
  ExpendPackCost real not null,
  ExpendInstallCost real not null,
  ExpendOtherCost real not null,
  ExpendDesc text not null`

const order = z.object({
  OrderID: int, Version: int, CustomerID: int, CustomerName: text, CustomerAddress: text,
  OrderDate: dateTime, WarehouseID: int, SettleAccountID: int, OperatorID: int,
  TotalPrice: money, TotalPriceFinal: money, Pay: money, Point: num, PointPay: num, PointTransPrice: money, CardPay: money,
  SalesOtherIncome: money, SalesOtherExpend: money, ReserveOrderID: int, SalesOrderID: int,
  IsSend: int, ExpressID: trackingNumber, Desc: text, LabelID: text, SalesOrderImg: pictures,
})

export const extraFees = z.object({
  IncomeFreightCost: money, IncomeMaterialsCost: money, IncomePackCost: money,
  IncomeInstallCost: money, IncomeRecycleCost: money, IncomeOtherCost: money, IncomeDesc: text,
  ExpendFreightCost: money, ExpendMaterialsCost: money, ExpendPackCost: money,
  ExpendInstallCost: money, ExpendOtherCost: money, ExpendDesc: text,
})

/** A sale or a sales return, as the app sends it. */
export const sentSale = z.object({
  SalesOrder: order,
  SaleOrderProducts: z.array(sentLine),
  SalesOtherIncomeExpend: extraFees.nullish(),
  ReserveVersion: int,
  RequestID: text,
})

export type SentSale = z.infer<typeof sentSale>

/** A sale or a sales return, as it is stored. */
export type SaleRow = SalesOrder & OrderRow
