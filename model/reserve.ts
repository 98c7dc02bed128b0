import type { OrderLine } from './document.ts'
import type { Flag, WithRequestID, PageQuery, Versioned } from './reply.ts'
import { cents, round } from './rounding.ts'

/** 0 not started, 1 partly delivered, 2 completed. */
export type ReserveOrderStatus = 0 | 1 | 2

export interface ReserveOrderInfo extends WithRequestID {
  ReserveOrder: ReserveOrder
  ReserveOrderProducts: ReserveOrderProduct[]
}

export interface ReserveOrder extends Versioned {
  /** 0 in a new order: the server numbers it. */
  OrderID: number
  /** The order that an edit changes. */
  OldOrderID?: number
  GroupID: number
  StoreID: number
  CustomerID: number
  CustomerName: string
  Status: ReserveOrderStatus
  /** Quantity in all. */
  Count: number
  OrderDate: string
  DeliveryDate: string
  OperatorID: number
  /** From the server, which also names those who have left. */
  OperatorName?: string
  TotalPrice: number
  TotalPriceFinal: number
  /** The deposit, and what deliveries have not used of it. */
  EarnestMoney: number
  RemainEarnestMoney?: number
  SettleAccountID: number
  Desc: string
  Created: string
  /** 1 = the body changes a stored order. */
  IsUpdate?: Flag
  /** Joined by commas. */
  ProductNames: string
  /** Where the order is shown as a purchase: the freight, and what the supplier asks for beside the goods. */
  PurchaseExpressFeeID?: number
  SalesOtherIncome?: number
}

export interface ReserveOrderProduct extends Omit<OrderLine, 'BarCode' | 'Spec' | 'UnitID'> {
  /** Ordered, and delivered so far. */
  Amount: number
  SendedAmount?: number
  /** What was asked for those that are delivered, of `TotalPrice`. */
  SendedTotalPrice?: number
  PreferentialPrice: number
  Created: string
  OrderDate?: string
  Desc: string
  Spec?: string
  UnitID?: number
  /** Of the supplier's goods, where his store has reserved them for this one. */
  UnitName?: string
  BarCode?: string
  Cost: number
  Profit: number
  TotalCost: number
  /** Of the goods, as they are today. */
  RetailPrice?: number
  WholesalePrice?: number
  AgentPrice?: number
  PurchaseCost?: number
  IsZeroStock?: Flag
}

type OrderedLine = Pick<ReserveOrderProduct, 'Amount' | 'SendedAmount' | 'Price' | 'TotalPrice'>

/**
 * What is ordered after an edit. The page shows, and sends back, the quantity that was still to be delivered; a line with
 * nothing pending shows all of it, and one that was struck out has quantity 0. What was delivered stays ordered, and a line
 * that was left as it was still costs the same.
 */
export const orderedAfterEdit = (sent: OrderedLine, stored: OrderedLine) => {
  const { SendedAmount: seen = 0 } = sent
  const isPending = stored.Amount > seen
  const delivered = (sent.Amount ? isPending ? seen : 0 : stored.SendedAmount) ?? 0
  if (sent.Amount && !delivered) return { Amount: sent.Amount, TotalPrice: sent.TotalPrice }
  const Amount = round(sent.Amount + delivered, 4)
  return { Amount, TotalPrice: Amount === stored.Amount && sent.Price === stored.Price ? stored.TotalPrice : cents(Amount * sent.Price) }
}

export interface ReserveOrderQuery {
  /** 1 by order date, 2 by delivery date. */
  Type: 1 | 2
  StoreID: number
  /** 0 = everybody's. */
  OperatorID: number
  StartDate: string
  EndDate: string
  /** -1 = all. */
  Status: -1 | ReserveOrderStatus
  /** 1 = also the open ones of any other day. */
  WithOpen: Flag
}

/** What the open reservations need of one goods. */
export interface ReserveDemand {
  ProductID: number
  ProductName: string
  Spec?: string
  /** Ordered, delivered, in stock. */
  Amount: number
  SendAmount: number
  StoreAmount: number
  DeliveryDate: string
}

export interface ReserveStatQuery extends PageQuery {
  Status: 0 | 1
  Start: number
  End: number
  /** The goods; 0 = all. */
  ID: number
  OrderBy: number
  OrderField: string
  StoreID: number
}

/** What is still to be delivered of one goods. */
export interface ReserveStat {
  ProductID: number
  ProductName: string
  Spec?: string
  SendedAmount: number
  TotalAmount: number
  /** Number of orders. */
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
