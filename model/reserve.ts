import type { OrderLine } from './document.ts'
import type { Flag, WithRequestID, PageQuery, Versioned } from './reply.ts'
import { cents, round } from './rounding.ts'

/** 0 = not started, 1 = partly delivered, 2 = completed. */
export type ReserveOrderStatus = 0 | 1 | 2

export interface ReserveOrderInfo extends WithRequestID {
  ReserveOrder: ReserveOrder
  ReserveOrderProducts: ReserveOrderProduct[]
}

export interface ReserveOrder extends Versioned {
  /** 0 in a new order: the server numbers it. */
  OrderID: number
  /** In an edit: the reservation to change. */
  OldOrderID?: number
  GroupID: number
  StoreID: number
  CustomerID: number
  CustomerName: string
  Status: ReserveOrderStatus
  /** Total quantity. */
  Count: number
  OrderDate: string
  DeliveryDate: string
  OperatorID: number
  /** Set by the server, even for former employees. */
  OperatorName?: string
  TotalPrice: number
  TotalPriceFinal: number
  EarnestMoney: number
  /** The part of the deposit that deliveries haven't used yet. */
  RemainEarnestMoney?: number
  SettleAccountID: number
  Desc: string
  Created: string
  /** 1 = an edit of a saved reservation. */
  IsUpdate?: Flag
  /** Joined by commas. */
  ProductNames: string
  /** Always absent: a reservation has the supplier's freight in `SalesOtherIncome`. */
  PurchaseExpressFeeID?: number
  /** Freight and other fees that the supplier charges; only if their store made the reservation for this store. */
  SalesOtherIncome?: number
}

export interface ReserveOrderProduct extends Omit<OrderLine, 'BarCode' | 'Spec' | 'UnitID'> {
  /** The ordered quantity; `SendedAmount` is the part delivered so far. */
  Amount: number
  SendedAmount?: number
  /** The part of `TotalPrice` that belongs to the delivered quantity. */
  SendedTotalPrice?: number
  PreferentialPrice: number
  Created: string
  OrderDate?: string
  Desc: string
  Spec?: string
  UnitID?: number
  /** The supplier's unit; only if the supplier's store has reserved the product for this store. */
  UnitName?: string
  BarCode?: string
  Cost: number
  Profit: number
  TotalCost: number
  /** The product's latest prices. */
  RetailPrice?: number
  WholesalePrice?: number
  AgentPrice?: number
  PurchaseCost?: number
  IsZeroStock?: Flag
}

type OrderedLine = Pick<ReserveOrderProduct, 'Amount' | 'SendedAmount' | 'Price' | 'TotalPrice'>

/**
 * Calculates the ordered quantity and the total of an edited line. The page shows and sends only the quantity still to be
 * delivered, or the whole quantity if nothing is pending; a deleted line has quantity 0. What was delivered stays ordered,
 * and an unchanged line keeps its total.
 */
export const calculateOrderedQuantityAndTotal = (edited: OrderedLine, stored: OrderedLine) => {
  const { SendedAmount: shownDelivered = 0 } = edited
  const isPending = stored.Amount > shownDelivered
  const delivered = (edited.Amount ? isPending ? shownDelivered : 0 : stored.SendedAmount) ?? 0
  if (edited.Amount && !delivered) return { Amount: edited.Amount, TotalPrice: edited.TotalPrice }
  const Amount = round(edited.Amount + delivered, 4)
  return {
    Amount,
    TotalPrice: Amount === stored.Amount && edited.Price === stored.Price ? stored.TotalPrice : cents(Amount * edited.Price),
  }
}

export interface ReserveOrderQuery {
  /** 1 = by order date, 2 = by delivery date. */
  Type: 1 | 2
  StoreID: number
  /** 0 = all employees. */
  OperatorID: number
  StartDate: string
  EndDate: string
  /** -1 = all. */
  Status: -1 | ReserveOrderStatus
  /** 1 = also open reservations of all other days. */
  WithOpen: Flag
}

/** The quantity of one product that open reservations need. */
export interface ReserveDemand {
  ProductID: number
  ProductName: string
  Spec?: string
  /** Ordered quantity; `SendAmount` is delivered, `StoreAmount` in stock. */
  Amount: number
  SendAmount: number
  StoreAmount: number
  DeliveryDate: string
}

export interface ReserveStatQuery extends PageQuery {
  Status: 0 | 1
  Start: number
  End: number
  /** The product; 0 = all. */
  ID: number
  OrderBy: number
  OrderField: string
  StoreID: number
}

/** One product in all reservations that aren't fully delivered. */
export interface ReserveStat {
  ProductID: number
  ProductName: string
  Spec?: string
  SendedAmount: number
  TotalAmount: number
  /** The number of reservations that contain the product. */
  TotalCount: number
}

export interface ReserveStatLine {
  OrderProductID: number
  OrderID: number
  CustomerName: string
  Spec?: string
  Amount: number
  SendedAmount: number
  Created: string
  DeliveryDate: string
}
