import type { Versioned } from './reply.ts'

/** The letter codes of documents. A document's number is shown as its code and its `OrderID`. */
export type DocumentTypeCode =
  | 'XSD' // sale
  | 'XTD' | 'TXSD' // sales return: in numbers, and in printing and type names
  | 'SKD' // receipt
  | 'JHD' | 'CGD' // purchase: everywhere, and in the list of unpaid purchases
  | 'JTD' | 'TJHD' // purchase return: in numbers, and in printing and type names
  | 'FKD' // payment
  | 'SRD' // other income
  | 'ZCD' // other expense
  | 'XSDD' | 'YDD' // reservation order: everywhere, and in account flows
  | 'CGYF' // freight of a purchase
  | 'XSYF' | 'XSYFD' | 'KDD' // freight of an express note
  | 'CZD' // member-card recharge
  | 'PDD' // stock check
  | 'DBD' // transfer between warehouses
  | 'CKD' // stock-out
  | 'RKD' // stock-in
  | 'BX' // expense claim
  | 'ZC' // assembly: in account flows

/** What a saved document hands to the print page. */
export type PrintableDocument = 'XSD' | 'TXSD' | 'JHD' | 'TJHD' | 'XSDD'

/** Which party an income or expense belongs to: nobody, a customer, a supplier. */
export type CounterpartyKind = 0 | 1 | 2

/** What a sale, a purchase and their returns say alike. */
export interface TradeOrder extends Versioned {
  /** 0 in a new document: the server numbers it. */
  OrderID: number
  GroupID: number
  StoreID: number
  Status: number
  /** Quantity in all. */
  Count: number
  /** YYYY-MM-DD hh:mm:ss; read with a "T" in the middle. */
  OrderDate: string
  OrderType: number
  /** In money, with the document: paid for it, or given back. */
  Pay: number
  SalesmanID: number
  /** The member of staff whose document it is. */
  OperatorID: number
  /** From the server, which also names those who have left. */
  OperatorName?: string
  /** Before the discount. */
  TotalPrice: number
  /** After it. */
  TotalPriceFinal: number
  SettleAccountID: number
  /** In lists. */
  SettleAccountName?: string
  /** The parcel's tracking number; 0 or empty = none. */
  ExpressID: string | 0
  Desc: string
  WarehouseID: number
  /** Joined by commas. */
  ProductNames: string
  /**
   * From the server: what is still owed of it, less what its returns took off;
   * once it is settled, what the receipt or payment paid of it.
   */
  OpenAmount?: number
}

/** What every line of a sale, a purchase or their returns says of its goods. */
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
  /** Somebody typed the price, and may have agreed on it with the customer. Only phones say so, it isn't stored. */
  IsTyped?: boolean
  TotalPrice: number
  TotalPriceFinal: number
}
