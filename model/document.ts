import type { Versioned } from './reply.ts'

/** Codes of the kinds of documents. A document's number is shown as its code and its `OrderID`. */
export type DocumentTypeCode =
  | 'XSD' // sale
  | 'XTD' | 'TXSD' // sales return: XTD in numbers, TXSD in printing and type names
  | 'SKD' // receipt
  | 'JHD' | 'CGD' // purchase: CGD only in the list of unpaid purchases
  | 'JTD' | 'TJHD' // purchase return: JTD in numbers, TJHD in printing and type names
  | 'FKD' // payment
  | 'SRD' // other income
  | 'ZCD' // other expense
  | 'XSDD' | 'YDD' // reservation: YDD only in account flows
  | 'CGYF' // freight of a purchase
  | 'XSYF' | 'XSYFD' | 'KDD' // express fee of a sale
  | 'CZD' // recharge of a member card
  | 'PDD' // stock check
  | 'DBD' // transfer between warehouses
  | 'CKD' // stock-out
  | 'RKD' // stock-in
  | 'BX' // expense claim
  | 'ZC' // assembly: in account flows

/** The kinds of documents that can be printed. */
export type PrintableDocument = 'XSD' | 'TXSD' | 'JHD' | 'TJHD' | 'XSDD'

/** 0 = none, 1 = customer, 2 = supplier. */
export type CounterpartyKind = 0 | 1 | 2

/** Fields that sales, purchases and their returns have in common. */
export interface TradeOrder extends Versioned {
  /** 0 in a new document: the server numbers it. */
  OrderID: number
  GroupID: number
  StoreID: number
  Status: number
  /** Total quantity. */
  Count: number
  /** Sent as YYYY-MM-DD hh:mm:ss; replies have a "T" instead of the space. */
  OrderDate: string
  OrderType: number
  /** Money paid with the document, or given back with a return. Doesn't include card balance, points and later receipts. */
  Pay: number
  SalesmanID: number
  /** The employee to whom the document belongs. */
  OperatorID: number
  /** Set by the server, even for former employees. */
  OperatorName?: string
  /** Before the discount. */
  TotalPrice: number
  /** After the discount. */
  TotalPriceFinal: number
  SettleAccountID: number
  /** Only in lists. */
  SettleAccountName?: string
  /** The parcel's tracking number; 0 or empty = none. */
  ExpressID: string | 0
  Desc: string
  WarehouseID: number
  /** Joined by commas. */
  ProductNames: string
  /**
   * Set by the server: the unpaid amount, less returns. Once a receipt or payment has settled the document, the amount that
   * this receipt or payment covered.
   */
  OpenAmount?: number
}

/** Fields that the lines of sales, purchases and their returns have in common. */
export interface OrderLine {
  /** 0 in a new line. */
  OrderProductID: number
  OrderID: number
  GroupID: number
  StoreID: number
  /** The quantity before an edit; absent in a line that the edit added. */
  OldAmount?: number
  BarCode: string
  UnitID: number
  ProductID: number
  ProductName: string
  ProductPic: string
  Spec: string
  /** The quantity. */
  Amount: number
  Price: number
  /**
   * True if the price was entered manually. The server then saves it as a quote for the customer, if the store has switched
   * this on (`AutoUpCustomerOffer`). Not stored in the line.
   */
  IsTyped?: boolean
  TotalPrice: number
  TotalPriceFinal: number
}
