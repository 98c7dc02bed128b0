import type { OrderLine, TradeOrder } from './document.ts'
import type { Flag, NameSearch, WithRequestID, PageQuery } from './reply.ts'
import type { Returnable } from './returns.ts'

/** A sale, or a sales return. */
export interface SalesOrderInfo extends WithRequestID {
  SalesOrder: SalesOrder
  SaleOrderProducts: SaleOrderProduct[]
  /** Null or absent when the sale has no extra fees. */
  SalesOtherIncomeExpend?: SalesOtherIncomeExpend | null
  /** Of the reservation that the sale delivers: its version as it was shown. */
  ReserveVersion?: number
  /** From the server: what can still come back of the sale, or of the one that this return started from. */
  Returnable?: Returnable
}

export interface SalesOrder extends TradeOrder {
  /** The document that an edit changes. */
  OldOrderID?: number
  CustomerID: number
  CustomerName: string
  /** Where the goods go. */
  CustomerAddress?: string
  Cost: number
  Profit: number
  /** Points earned; negative when a return takes them back. */
  Point: number
  /** Points used, and what they paid for. */
  PointPay: number
  PointTransPrice: number
  CardPay: number
  Created: string
  IsSend?: number
  /** Labels with a comma before each, such as ",1,3". */
  LabelID?: string
  /** Stored paths joined by ";". */
  SalesOrderImg?: string
  /** Extra fees that the customer pays, and what the sale cost the store beside its goods. */
  SalesOtherIncome?: number
  SalesOtherExpend?: number
  /** From the server: how much of that cost was taken off what the customer pays; 0 for all but old sales. */
  ExpendTakenOff?: number
  /** The reservation that this sale delivers. */
  ReserveOrderID?: number
  /** The purchase that the customer's own store has made of this delivery. Absent or 0 = none. */
  CustomerPurchaseID?: number
  /** In a return: the sale that it started from. Absent or 0 = none. */
  SalesOrderID?: number
  /** What the reservation's deposit paid of it. */
  EarnestPay?: number
  /** 1 = settled by a receipt. */
  IsRepayment?: Flag
}

export interface SaleOrderProduct extends OrderLine {
  OrderDate?: string
  Created?: string
  Desc?: string
  Cost: number
  Profit: number
  MinStock?: number
  ReserveOrderID?: number
  OperatorName?: string
  /** The stock of the goods, when a stored document is read. */
  TotalAmount?: number
}

/** The extra fees of a sale: what the customer pays, and what the store does. */
export interface ExtraFees {
  IncomeFreightCost: number
  IncomeMaterialsCost: number
  IncomePackCost: number
  IncomeInstallCost: number
  IncomeRecycleCost: number
  IncomeOtherCost: number
  IncomeDesc: string
  ExpendFreightCost: number
  ExpendMaterialsCost: number
  ExpendPackCost: number
  ExpendInstallCost: number
  ExpendOtherCost: number
  ExpendDesc: string
}

export interface SalesOtherIncomeExpend extends ExtraFees {
  SalesOtherIncomeExpendID: number
  SalesOrderID: number
  StoreID: number
  OperaterID: number
  CreateDate: number
  UpdateDate: number
}

/** Names what a deletion takes away. */
export interface SalesOrderDeletion {
  SalesOrder: Pick<SalesOrder, 'OrderID' | 'Version'>
  SaleOrderProducts: Pick<SaleOrderProduct, 'Amount' | 'OrderID' | 'OldAmount' | 'ProductID'>[]
}

export interface SalesOrderQuery extends PageQuery, NameSearch {
  UserID: number
  Name: string
  OrderID: number
  /** 0 = everybody's. */
  OperatorID: number
  OrderFieldsName: string
  OrderByMethod: Flag
  LabelID: string
  StartDate: string
  EndDate: string
  /** Where `Name` is looked for: 1 customer, 2 remark, 3 phone, 4 order number, 5 line remark, 6 goods. */
  selectTypeID?: 1 | 2 | 3 | 4 | 5 | 6 | ''
}

export interface SalesOrderPage {
  SalesOrders: SalesOrder[]
  /** Over the whole filter, not only this page. */
  TotalPriceFinal: number
}

/** Asks for sales returns, or for receipts. */
export interface CustomerOrderQuery extends PageQuery, NameSearch {
  UserID: number
  StartDate: string
  EndDate: string
  OrderID: number
  OperatorID: number
  CustomerName: string
}

export interface SalesSumQuery extends NameSearch {
  UserID: number
  Name: string
  OrderID: number
  /** Eight digits, as a number. */
  StartDate: number
  EndDate: number
}

/** The lines that one salesperson sold. */
export interface SalespersonLineQuery extends PageQuery {
  ID: number
  /** YYYY-MM-DD; travels as eight digits. */
  Start: string
  End: string
}

/** Sales labels 1 to 8 exist in every store: 2 is settled, 6 owing. */
export interface SalesLabel {
  ID: number
  StoreID: number
  LabelName: string
}

export interface ExpressOrder {
  ExpressOrderID: number
  GroupID: number
  StoreID: number
  OrderID: number
  /** The tracking number. */
  ExpressID: string
  CustomerMobile: string
  CustomerName: string
  StoreMobile: string
  SMS: string
  Status: number
  OperatorID: number
  /** 0 = the name was typed. */
  ExpressCompanyID: number
  ExpressCompanyName: string
  /** The freight. */
  Pay: number
  SettleAccountID: number
}

export interface ExpressCompany {
  ExpressCompanyID: number
  ExpressCompanyName: string
}

export interface ExpressSms {
  CustomerName?: string
  /** The tracking number. */
  ExpressID: string
  ExpressName: string
  ToMobile: string
  /** The store's number. */
  ContactMobile: string
}

/** Opens a sale to whoever has its link, and the password if there is one. */
export interface SharedOrder {
  StoreID: number
  OrderID: number
  /** Whose sale the page shows. */
  CustomerID: number
  /** Travels as its digest; empty = the link is enough. */
  ViewPassword: string
  IsReturn: Flag
}

/** A sale, or a return, as its customer sees it. */
export interface SaleSlip {
  IsReturn: Flag
  ShopName: string
  OrderID: number
  /** Who sold. */
  Operator: string
  CustomerName: string
  OrderDate: string
  SaleOrderProducts: SlipLine[]
  TotalPrice: number
  TotalPriceFinal: number
  SalesOtherIncome: number
  ExpendTakenOff: number
  CardPay: number
  PointTransPrice: number
  /** What the deposit of a reservation paid. */
  EarnestPay?: number
  Pay: number
  /** The number of the receipt that paid the rest later, and how much that was; 0 = none. Where credit took part, it tells no sum. */
  Receipt: number
  ReceiptPay: number
}

export type SlipLine = Pick<SaleOrderProduct, 'ProductName' | 'ProductPic' | 'Spec' | 'Amount' | 'Price' | 'TotalPrice'> & {
  UnitName: string
}

/** The name of the shop is all that is told before the password. */
export type LockedSlip = Pick<SaleSlip, 'ShopName'>

export interface DebtSalesOrderQuery extends PageQuery {
  StoreID: number
  CustomerID: number
  OrderFieldsName: string
  OrderByMethod: Flag
  StartDate: number | ''
  EndDate: number | ''
}

/** A sale with an open amount. */
export type DebtSalesOrder = Pick<SalesOrder,
  | 'OrderID' | 'OrderDate' | 'CustomerID' | 'CustomerName' | 'TotalPriceFinal'
  | 'Pay' | 'CardPay' | 'PointTransPrice' | 'OpenAmount'> & { SalesOtherIncome: number, ExpendTakenOff: number }
