import type { OrderLine, TradeOrder } from './document.ts'
import type { Flag, NameSearch, WithRequestID, PageQuery } from './reply.ts'
import type { Returnable } from './returns.ts'

/** A purchase, or a purchase return. */
export interface PurchaseOrderInfo extends WithRequestID {
  PurchaseOrder: PurchaseOrder
  PurchaseOrderProducts: PurchaseOrderProduct[]
  /** From the server: what can still go back of the purchase, or of the one that this return started from. */
  Returnable?: Returnable
}

export interface PurchaseOrder extends TradeOrder {
  SupplierID: number
  SupplierName: string
  /** Stored paths joined by ";". */
  PurchaseOrderImg?: string
  /** In a return: the purchase that it started from. Absent or 0 = none. */
  PurchaseOrderID?: number
  /** The freight that was paid with it; 0 = none. */
  PurchaseExpressFeeID?: number
  /** What the supplier's own store has asked for beside the goods, such as freight. Only the server sets it. */
  SalesOtherIncome?: number
  /** 0 = the goods are still on their way; absent = arrived. */
  IsArrival?: Flag
  IsReserveOrder?: Flag
  Created?: string
}

export interface PurchaseOrderProduct extends OrderLine {
  Desc?: string
}

/** Names what a deletion takes away. */
export interface PurchaseOrderDeletion {
  PurchaseOrder: Pick<PurchaseOrder, 'OrderID' | 'Version'>
  PurchaseOrderProducts: Pick<PurchaseOrderProduct, 'Amount' | 'OrderID' | 'OldAmount' | 'ProductID'>[]
}

/** The freight of a purchase. It counts once a saved purchase names it. */
export interface PurchaseExpressFee {
  PurchaseExpressFeeID: number
  GroupID: number
  OrderID: number
  StoreID: number
  OperatorID: number
  SupplierID: number
  SupplierName: string
  SettleAccountID: number
  Pay: number
  OrderDate: string
  Created: string
}

export interface PurchaseOrderQuery extends PageQuery, NameSearch {
  UserID: number
  /** -1 = all. */
  IsArrival: -1 | Flag
  SupplierName: string
  OrderID: number
  /** 0 = everybody's. */
  OperatorID: number
  OrderFieldsName: string
  OrderByMethod: Flag
  LabelID: string
  StartDate: string
  EndDate: string
}

export interface PurchaseReturnQuery extends PageQuery, NameSearch {
  UserID: number
  StartDate: string
  EndDate: string
  OrderID: number
  OperatorID: number
  SupplierName: string
}

export interface PurchaseSumQuery extends NameSearch {
  SupplierName: string
  OperatorID: number
  UserID?: number
  OrderID: number
  IsArrival?: -1 | Flag
  /** Eight digits, as a number. */
  Start: number
  End: number
}

export interface DebtPurchaseOrderQuery extends PageQuery {
  /** The supplier. */
  ID: number
  OrderField: string
  OrderBy: string
  Start: number | ''
  End: number | ''
}

/** A purchase with an open amount. In lists, `TotalPriceFinal` is all that was asked for. */
export type DebtPurchaseOrder = Pick<PurchaseOrder,
  'OrderID' | 'OrderDate' | 'SupplierID' | 'SupplierName' | 'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay' | 'OpenAmount'>
