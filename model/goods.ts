import type { ListChanges, Flag, PageQuery, WholeListQuery } from './reply.ts'

export interface Product {
  ProductID: number
  GroupID: number
  StoreID: number
  ProductName: string
  /** The pinyin initials of the name, by which lists find the goods. */
  Code: string
  ProductNumber: string
  BarCode: string
  Spec: string
  /** 0 = none, as for the unit and the brand. */
  ProductTypeID: number
  UnitID: number
  BrandID: number
  BrandName?: string
  SupplierID?: number
  SupplierName?: string
  /** Where the opening stock lies; 0 = the main warehouse. */
  WarehouseID: number
  /** The stock, in a list that of the warehouse asked for. */
  Amount: number
  InitialStock: number
  InitialCost: number
  /** The moving average of what the stock cost; absent in a record that was never given one. */
  UnitCost?: number
  PurchaseCost: number
  /** What a purchase begins with, where there is no purchase price: what was paid for the goods last. */
  LastPaid?: number
  WholesalePrice: number
  RetailPrice: number
  AgentPrice: number
  /** 0 = no bound. */
  MinStock: number
  MaxStock: number
  /** 1 = no stock is kept for these goods. */
  IsZeroStock?: Flag
  /** False = no longer on sale. */
  Status: boolean
  IsMaterial: boolean
  Description: string
  ProductPic: string
  Introduce?: string
  /** Stored paths joined by ";". */
  ImageList?: string
  /** Rows in its bill of materials. */
  ComponentCount?: number
  /** The names of its unit and category; only in the single record. */
  unitName?: string
  productTypeName?: string
  Initials?: string
  /** When its stock was last checked, in Unix seconds; only in a warehouse's list. */
  CheckInventoryDate?: number
}

export interface ProductPageQuery extends WholeListQuery {
  /** 0 = all. */
  WarehouseID?: number
  /** Name, initials, number or barcode. */
  Name: string
  /** The sort code. */
  OrderBy: number
  Warning: number
  /** 0 all; 1 without goods that keep no stock; 2 only goods in stock; 3 both. */
  Zero: number
  /** -1 all, 0 goods without a category. */
  ProductTypeID: number
  /** 1 or "" on sale, -1 stopped ones too. */
  ProductStatus: number | ''
  /** Only these goods, joined by ",". */
  ProductIDs?: string
  /** 1 = `Amount` is what is there for new documents, without the goods that wait to leave. */
  Free?: Flag
  /** 1 = nobody is shown how many match, and what they come to. */
  RowsOnly?: Flag
}

export interface ProductPage extends ListChanges {
  Products: Product[]
  /** Over everything that matches. */
  Stat?: { TotalCost: number, StockAmount: number }
}

export interface ProductIntroduction {
  ProductID: number
  Introduce: string
  /** Stored paths joined by ";". */
  ImageList: string
}

/** What the debt, cart and template pages need to know of goods today. */
export type ProductPriceRow = Pick<Product,
  | 'ProductID' | 'ProductName' | 'ProductPic' | 'UnitID' | 'PurchaseCost' | 'RetailPrice' | 'WholesalePrice'
  | 'AgentPrice' | 'MinStock' | 'Amount' | 'IsZeroStock'> & { Desc: string }

export interface ProductCostQuery {
  Warning: number
  Name: string
  Zero: number
}

export interface Unit {
  UnitID: number
  GroupID: number
  StoreID: number
  UnitName: string
  Code: string
}

/** How deep categories go. */
export const categoryLevels = 4

export interface ProductType {
  ProductTypeID: number
  StoreID: number
  CompanyID: number
  ProductTypeName: string
  /** 0 on the top level. */
  ParentID: number
  /** The ids of all above it, such as ",12,34,"; empty on the top level. */
  Path: string
  Initials?: string
}

export interface Brand {
  BrandID: number
  BrandName: string
  BrandUrl: string
}

export interface BrandQuery extends Brand, PageQuery {}

/** One row of a bill of materials. */
export interface ProductComponent {
  ProductComponentID: number
  ChildProductID: number
  ParentProductID: number
  Amount: number
  Desc: string
  StoreID: number
  ProductName: string
  UnitID: number
  ProductPic?: string
  Spec?: string
  IsZeroStock?: Flag
  /** What it sells for. */
  Price?: number
}

/** Asks for the document lines of one goods. */
export interface ProductLineQuery extends PageQuery {
  StoreID: number
  OrderID: number | ''
  OperatorID: number
  ProductID: number
  /** 0 = no limit. */
  StartDate: number
  EndDate: number
  ProductName: string
  SupplierName: string
  CustomerName: string
}

/** One document line of the goods' history. */
export interface ProductHistoryLine {
  OrderID: number
  OrderProductID: number
  OrderDate: string
  SupplierOrCustomerName: string
  Spec: string
  Price: number
  Amount: number
  TotalPrice: number
  TotalPriceFinal: number
  UnitID: number
  /** What all lines of its day come to. */
  DayAmount: number
  DayMoney: number
}
