import type { OrderLine, TradeOrder } from './document.ts'
import type { Flag, NameSearch, WithRequestID, PageQuery } from './reply.ts'
import type { Returnable } from './returns.ts'

/** A sale, or a sales return. */
export interface SalesOrderInfo extends WithRequestID {
  SalesOrder: SalesOrder
  SaleOrderProducts: SaleOrderProduct[]
  /** Null or absent when the sale has no extra fees. */
  SalesOtherIncomeExpend?: SalesOtherIncomeExpend | null
  /** The version of the delivered reservation that the page showed. */
  ReserveVersion?: number
  /** Set by the server: what can still be returned of the sale. In a return: of the sale from which it started. */
  Returnable?: Returnable
}

export interface SalesOrder extends TradeOrder {
  /** In an edit: the document to change. */
  OldOrderID?: number
  CustomerID: number
  CustomerName: string
  /** The delivery address. */
  CustomerAddress?: string
  Cost: number
  Profit: number
  /** Points earned; negative when a return takes them back. */
  Point: number
  /** Points used; `PointTransPrice` is the money that they were worth. */
  PointPay: number
  PointTransPrice: number
  CardPay: number
  Created: string
  IsSend?: number
  /** Label ids with a comma before each, such as ",1,3". */
  LabelID?: string
  /** Picture paths joined by ";". */
  SalesOrderImg?: string
  /** Extra fees that the customer pays; `SalesOtherExpend` is what the store pays for the sale. */
  SalesOtherIncome?: number
  SalesOtherExpend?: number
  /**
   * Set by the server: the part of `SalesOtherExpend` that was deducted from the customer's total. Only old sales have it,
   * all others 0.
   */
  ExpendTakenOff?: number
  /** The reservation that this sale delivers. */
  ReserveOrderID?: number
  /** The purchase that the customer's own store created from this delivery; absent or 0 = none. */
  CustomerPurchaseID?: number
  /** In a return: the sale from which it started; absent or 0 = none. */
  SalesOrderID?: number
  /** Paid with the deposit of the reservation. */
  EarnestPay?: number
  /** 1 = a receipt has settled the unpaid amount. */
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
  /** The product's available stock; only in a saved document. */
  TotalAmount?: number
}

/** Extra fees of a sale: the customer pays those that begin with `Income`, the store those with `Expend`. */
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

/** The body of a request that deletes a sale or a sales return. */
export interface SalesOrderDeletion {
  SalesOrder: Pick<SalesOrder, 'OrderID' | 'Version'>
  SaleOrderProducts: Pick<SaleOrderProduct, 'Amount' | 'OrderID' | 'OldAmount' | 'ProductID'>[]
}

export interface SalesOrderQuery extends PageQuery, NameSearch {
  UserID: number
  Name: string
  OrderID: number
  /** 0 = all employees. */
  OperatorID: number
  OrderFieldsName: string
  OrderByMethod: Flag
  LabelID: string
  StartDate: string
  EndDate: string
  /** The field in which to search for `Name`: 1 customer, 2 remark, 3 phone, 4 order number, 5 line remark, 6 product. */
  selectTypeID?: 1 | 2 | 3 | 4 | 5 | 6 | ''
}

export interface SalesOrderPage {
  SalesOrders: SalesOrder[]
  /** The total of all pages. */
  TotalPriceFinal: number
}

/** Filter for sales returns, or for receipts. */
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
  /** YYYYMMDD, as a number. */
  StartDate: number
  EndDate: number
}

export interface SalespersonLineQuery extends PageQuery {
  ID: number
  /** YYYY-MM-DD; sent as YYYYMMDD. */
  Start: string
  End: string
}

/** Every store has the labels 1 to 8. Two of them tell whether a sale is paid: 2 = fully paid, 6 = not fully paid. */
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
  /** 0 = the name was entered, not selected. */
  ExpressCompanyID: number
  ExpressCompanyName: string
  /** The express fee. */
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
  /** The store's phone number. */
  ContactMobile: string
}

/** Opens a sale to all who have its link, and its password if there is one. */
export interface SharedOrder {
  StoreID: number
  OrderID: number
  CustomerID: number
  /** Sent as a digest; empty = no password. */
  ViewPassword: string
  IsReturn: Flag
}

/** A sale, or a return, as its customer sees it. */
export interface SaleSlip {
  IsReturn: Flag
  ShopName: string
  OrderID: number
  /** The salesperson's name. */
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
  /** Paid with the deposit of a reservation. */
  EarnestPay?: number
  Pay: number
  /** The number of the receipt that paid the rest later; 0 = none. `ReceiptPay` is the amount, 0 if credit paid a part of it. */
  Receipt: number
  ReceiptPay: number
}

export type SlipLine = Pick<SaleOrderProduct, 'ProductName' | 'ProductPic' | 'Spec' | 'Amount' | 'Price' | 'TotalPrice'> & {
  UnitName: string
}

/** Before the customer types the password, the page shows only the shop's name. */
export type LockedSlip = Pick<SaleSlip, 'ShopName'>

export interface DebtSalesOrderQuery extends PageQuery {
  StoreID: number
  CustomerID: number
  OrderFieldsName: string
  OrderByMethod: Flag
  StartDate: number | ''
  EndDate: number | ''
}

/** A sale that isn't fully paid. */
export type DebtSalesOrder = Pick<SalesOrder,
  | 'OrderID' | 'OrderDate' | 'CustomerID' | 'CustomerName' | 'TotalPriceFinal'
  | 'Pay' | 'CardPay' | 'PointTransPrice' | 'OpenAmount'> & { SalesOtherIncome: number, ExpendTakenOff: number }
