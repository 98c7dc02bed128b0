import type { Flag, PageQuery } from './reply.ts'

/** 0 = waits for payment, 1 = for shipment, 2 = for receipt. */
export type ShopOrderStatus = 0 | 1 | 2

export interface ShopOrderQuery extends PageQuery {
  Status: ShopOrderStatus
  IsRefund: Flag
  OrderID: string
  ShopOrderID: number
  CheckStr: string
  StartDate: string
  EndDate: string
  OrderBy: number
  OrderField: string
  StoreID: number
}

/** An order that a customer placed in the store's online mall. */
export interface ShopOrderInfo {
  ShopOrder: ShopOrder
  ShopOrderProductList: ShopOrderProduct[]
  CustomerName: string
}

export interface ShopOrder {
  OrderID: number
  OrderDate: string
  PayTime: string
  /** Unix seconds; 0 or absent = not sent yet. */
  SendTime?: number
  TransactionID: string
  Receiver: string
  ReceiverPhone: string
  ReceivesAddress: string
  Express: string
  ExpressOrderNum: string
  ExpressPrice: number
  TotalPrice: number
  /** What was paid. */
  TotalPriceFinal: number
  /** Deducted for points. `Discounts` is the member's discount, `ExemptionPrice` what the store waived. */
  IntegralTrans: number
  Discounts: number
  ExemptionPrice: number
}

export interface ShopOrderProduct {
  ProductName: string
  /** The chosen size. */
  ProductClassItemName1: string
  ProductClassItemName2: string
  Image: string
  Price: number
  Amount: number
  TotalPriceFinal: number
}

export interface ShopOrderShipment {
  OrderID: number
  Express: string
  ExpressPrice: number
  /** The tracking number. Sent as a number only if no digit is lost by that. */
  ExpressOrderNum: number | string
}
