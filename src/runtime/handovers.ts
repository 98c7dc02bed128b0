import type { Customer } from '#model/customer.ts'
import type { PrintableDocument } from '#model/document.ts'
import type { Product } from '#model/goods.ts'
import type { Flag } from '#model/reply.ts'
import type { ExpressOrder, ExtraFees } from '#model/sales.ts'
import type { Supplier } from '#model/supplier.ts'

/** The customer that a page chose: a stored one, or one of the counter's, who have a name and a price class only. */
export type ChosenCustomer = Pick<Customer, 'CustomerID' | 'Name' | 'CustomerType'> & Partial<Customer>

export type ChosenSupplier = Pick<Supplier, 'SupplierID' | 'SupplierName'> & Partial<Supplier>

export interface ChosenUser {
  /** 0 = nobody. */
  id: number
  name: string
  /** Isn't employed any more. */
  hasLeft?: boolean
}

type Goods = Pick<Product, 'ProductID' | 'ProductName' | 'ProductPic' | 'BarCode' | 'Spec' | 'UnitID'>
type GoodsPrices = Pick<Product, 'RetailPrice' | 'WholesalePrice' | 'AgentPrice' | 'PurchaseCost' | 'UnitCost'>
type GoodsStock = Pick<Product, 'Amount' | 'MinStock' | 'MaxStock' | 'IsZeroStock'>

/** One line of a cart. `Amount` is the stock of the goods, as their record has it; `count` is the quantity. */
export interface CartLine extends Goods, Partial<GoodsPrices>, Partial<GoodsStock> {
  count: number
  /** Up to four decimals. */
  price: number
  /** What the line comes to; pages that take a cart work it out. */
  goodsMoney?: number
  /** The unit's name. */
  unitName?: string
  /** The line's remark, and what it was when the picker gave it. */
  Description?: string
  copyDesc?: string
  /** The goods' own prices; `RetailPrice` and `WholesalePrice` may hold what a customer was quoted. */
  oldRetailPrice?: number
  oldWholesalePrice?: number
  /** Where the price came from: 1 typed, 2 retail, 3 wholesale, 4 agent. */
  PriceType?: 1 | 2 | 3 | 4
  /** The line's number in a saved document, and how many it held there. */
  OrderProductID?: number
  OldAmount?: number
}

export interface CartSummary {
  count: number
  money: number
  /** The price of the goods that were changed last. */
  price?: number
  /** What the goods of a saved document were sold for, in percent of their prices: they come back at the same. */
  discountRate?: number
}

/** What a document held from which goods come back. */
export type SourceLine = Pick<CartLine, 'ProductID' | 'count'>

type FeesOf<Side extends 'Income' | 'Expend'> = Pick<ExtraFees, Extract<keyof ExtraFees, `${Side}${string}`>>

/** The fees that the customer pays on top of the goods, with their sum. */
export type IncomeFees = FeesOf<'Income'> & { otherIncomeAmount: number }

/** The fees that the store paid for the sale, with their sum. */
export type ExpendFees = FeesOf<'Expend'> & { otherExpendAmount: number }

/** A document that a receipt or a payment may settle. */
export interface DebtRow {
  OrderID: number
  /** Whose it is. */
  partyID: number
  name: string
  selected: boolean
  /** YYYY-MM-DD hh:mm */
  debtOrderDate: string
  OrderSum: number
  /** What is still owed of it. */
  OrderDebtSum: number
}

export interface RelevanceOrders {
  /** Whose sales they are; 0 = none were read yet. */
  CustomerID: number
  /** All that were offered, chosen or not. */
  relevanceOrderList: DebtRow[]
}

/** A row of the documents list. The view that it opened writes back what became of its document. */
export interface ListedDocument {
  OrderID?: number
  OrderDate?: string
  CustomerID?: number
  CustomerName?: string
  SupplierID?: number
  SupplierName?: string
  /** The party's name under the other names that lists give it. */
  CounterpartyName?: string
  Name?: string
  name?: string
  Pay?: number
  TotalPriceFinal?: number
  SalesOtherIncome?: number
  SalesOtherExpend?: number
  LabelID?: string
  IsRepayment?: Flag
  /** The document was deleted. */
  IsDelStatus?: boolean
}

/** What the view of a receipt did to it. */
export interface ReceiptChange {
  fromPayment: true
  /** It was deleted, not only saved. */
  delPayment: boolean
}

/** An express note that waits for its sale to be saved. */
export interface PendingExpress extends ExpressOrder {
  /** 1 = tell the customer by SMS once it is saved. */
  num: 1 | 2
}

/** A saved document on its way to the print page. */
export interface PrintOrderInfo {
  orderType: PrintableDocument
  /** Whether goods came back. */
  isReturn: '0' | '1'
  order: PrintedOrder
  products: PrintedLine[]
}

export interface PrintedOrder {
  OrderID: number
  OrderDate: string
  /** Sales kinds name a customer, purchase kinds a supplier too. */
  CustomerID?: number
  CustomerName: string
  SupplierID?: number
  SupplierName?: string
  CustomerMobile?: string
  /** Where the goods go. */
  CustomerAddress?: string
  Count: number
  TotalPrice: number
  TotalPriceFinal: number
  /** In percent: 100 = none. */
  discountRate?: number
  Pay?: number
  CardPay?: number
  PointTransPrice?: number
  SalesOtherIncome?: number
  SalesOtherExpend?: number
  SettleAccountID: number
  ExpressID?: string | 0
  Desc: string
  /** What the party owes, or is owed, with this document. */
  AccumulativeArrears?: number
}

export interface PrintedLine extends Pick<Product, 'ProductID' | 'ProductName' | 'ProductPic'> {
  BarCode?: string
  UnitID?: number
  UnitName?: string
  /** The quantity. */
  Amount: number
  Price: number
  TotalPrice: number
  Desc?: string
}

/** The printer that was chosen last; without an id, the last attempt to connect one failed. */
export interface RememberedPrinter {
  deviceId?: string
  name: string
}

/** How this phone prints the labels of goods. */
export interface LabelSettings {
  /** What stands under the bar code. */
  fieldList: { id: number, name: string, selected: 0 | 1 | boolean }[]
  barcodeType: 'EAN13'
  labelType: '58*30mm' | '58*40mm'
  labelTypeData: '58*30' | '58*40'
  /** As many labels as there are goods; else `printNumber` of each. */
  printAll: boolean
  printNumber: number | string
  printTopRowHeight: number | string
  printBottomRowHeight: number | string
}

export interface LabelGoods extends Pick<Product, 'ProductID' | 'ProductName'> {
  BarCode?: string
  BrandName?: string
  Spec?: string
  UnitName?: string
  RetailPrice?: number
  /** The price in the document; it serves goods without a retail price. */
  Price?: number
  /** How many labels. */
  Amount: number
}
