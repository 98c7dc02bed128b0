import type { ListChanges, Flag, PageQuery, WholeListQuery } from './reply.ts'

export interface Product {
  ProductID: number
  GroupID: number
  StoreID: number
  ProductName: string
  /** Pinyin initials of the name, for searches. */
  Code: string
  ProductNumber: string
  BarCode: string
  Spec: string
  /** 0 = none, also for the unit and the brand. */
  ProductTypeID: number
  UnitID: number
  BrandID: number
  BrandName?: string
  SupplierID?: number
  SupplierName?: string
  /** The warehouse of the opening stock; 0 = the main warehouse. */
  WarehouseID: number
  /** The stock; in a list for one warehouse, the stock there. */
  Amount: number
  InitialStock: number
  InitialCost: number
  /** The moving average of what the stock cost; absent if the product never had a cost. */
  UnitCost?: number
  PurchaseCost: number
  /** The latest purchase price. New purchases suggest it if there is no `PurchaseCost`. */
  LastPaid?: number
  WholesalePrice: number
  RetailPrice: number
  AgentPrice: number
  /** 0 = no limit, also for `MaxStock`. */
  MinStock: number
  MaxStock: number
  /** 1 = a product without stock tracking. */
  IsZeroStock?: Flag
  /** False = no longer on sale. */
  Status: boolean
  IsMaterial: boolean
  Description: string
  ProductPic: string
  Introduce?: string
  /** Picture paths joined by ";". */
  ImageList?: string
  /** The number of parts in the product's bill of materials. */
  ComponentCount?: number
  /** Names of the unit and the category; only in the reply for a single product. */
  unitName?: string
  productTypeName?: string
  Initials?: string
  /** When the stock was last checked, in Unix seconds; only in a list for one warehouse. */
  CheckInventoryDate?: number
}

export interface ProductPageQuery extends WholeListQuery {
  /** 0 = all. */
  WarehouseID?: number
  /** Text to search for in the columns `searchColumns.goods`. */
  Name: string
  /** The number of a sort order: see `sortOrders` on the server. */
  OrderBy: number
  Warning: number
  /** 0 = all products; 1 leaves out products without stock tracking, 2 those that are out of stock, 3 both. */
  Zero: number
  /** -1 = all, 0 = products without a category. */
  ProductTypeID: number
  /** 1 or "" = on sale, -1 = also those no longer on sale. */
  ProductStatus: number | ''
  /** Only these products: ids joined by ",". */
  ProductIDs?: string
  /** 1 = `Amount` is the available stock: without what waits to leave the warehouse. */
  Free?: Flag
  /** 1 = the page shows no totals, so the server doesn't calculate them. */
  RowsOnly?: Flag
}

export interface ProductPage extends ListChanges {
  Products: Product[]
  /** Totals of all pages. */
  Stat?: { TotalCost: number, StockAmount: number }
}

export interface ProductIntroduction {
  ProductID: number
  Introduce: string
  /** Picture paths joined by ";". */
  ImageList: string
}

/** The latest data of a product, for the debt, cart and template pages. */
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

/** The maximum depth of nested categories. */
export const categoryLevels = 4

export interface ProductType {
  ProductTypeID: number
  StoreID: number
  CompanyID: number
  ProductTypeName: string
  /** 0 on the top level. */
  ParentID: number
  /** Ids of all categories above this one, such as ",12,34,"; empty on the top level. */
  Path: string
  Initials?: string
}

export interface Brand {
  BrandID: number
  BrandName: string
  BrandUrl: string
}

export interface BrandQuery extends Brand, PageQuery {}

/** A part in the bill of materials of a product. */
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
  /** The retail price of the part itself, not of the assembled product. */
  Price?: number
}

/** Filter for the document lines of one product. */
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

/** A line of a document, in the history of its product. */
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
  /** Total quantity of all lines of the same day; `DayMoney` is their total amount. */
  DayAmount: number
  DayMoney: number
}
