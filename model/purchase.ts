import type { OrderLine, TradeOrder } from './document.ts'
import type { Flag, NameSearch, WithRequestID, PageQuery } from './reply.ts'
import type { Returnable } from './returns.ts'

/** A purchase, or a purchase return. */
export interface PurchaseOrderInfo extends WithRequestID {
  PurchaseOrder: PurchaseOrder
  PurchaseOrderProducts: PurchaseOrderProduct[]
  /** Set by the server: what can still be returned of the purchase. In a return: of the purchase from which it started. */
  Returnable?: Returnable
}

export interface PurchaseOrder extends TradeOrder {
  SupplierID: number
  SupplierName: string
  /** Picture paths joined by ";". */
  PurchaseOrderImg?: string
  /** In a return: the purchase from which it started; absent or 0 = none. */
  PurchaseOrderID?: number
  /** The freight that was paid with the purchase; 0 = none. */
  PurchaseExpressFeeID?: number
  /** Extra fees, such as freight, that the supplier charges through their own store in this system. Only the server sets them. */
  SalesOtherIncome?: number
  /** 0 = the products haven't arrived yet; absent = arrived. */
  IsArrival?: Flag
  IsReserveOrder?: Flag
  Created?: string
}

export interface PurchaseOrderProduct extends OrderLine {
  Desc?: string
}

/** The body of a request that deletes a purchase or a purchase return. */
export interface PurchaseOrderDeletion {
  PurchaseOrder: Pick<PurchaseOrder, 'OrderID' | 'Version'>
  PurchaseOrderProducts: Pick<PurchaseOrderProduct, 'Amount' | 'OrderID' | 'OldAmount' | 'ProductID'>[]
}

/** The freight of a purchase. It is booked only when a purchase is saved that has this freight's id. */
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
  /** 0 = all employees. */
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
  /** YYYYMMDD, as a number. */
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

/** A purchase that isn't fully paid. In lists, `TotalPriceFinal` includes extra fees. */
export type DebtPurchaseOrder = Pick<PurchaseOrder,
  'OrderID' | 'OrderDate' | 'SupplierID' | 'SupplierName' | 'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay' | 'OpenAmount'>
