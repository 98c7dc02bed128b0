import type { DocumentTypeCode } from './document.ts'
import type { Flag, PageQuery } from './reply.ts'

export interface Warehouse {
  WarehouseID: number
  WarehouseName: string
  /** The employee in charge of the warehouse. */
  UserID: number
  /** Empty if no employee is in charge, or if they have left the store. */
  KeeperName?: string
  StoreID: number
  /** 0 = not in use. */
  Status: Flag
  /** The position in lists of warehouses. */
  Rank: number
  Desc: string
  IsMain: Flag
}

export interface StockTransferInfo {
  StockTransfer: StockTransfer
  StockTransferItems: StockTransferItem[]
}

export interface StockTransfer {
  ID?: number
  OrderID?: number
  OutWarehouseID: number
  InWarehouseID: number
  /** Unix seconds. */
  OrderDate: number
  OperatorID: number
  /** Set by the server, even for former employees. */
  OperatorName?: string
  Cost: number
  SettleAccountID: number
  Desc: string
  /** Joined by commas. */
  ProductNames: string
  /** 0 = cancelled. */
  Status?: number
  /** How much has left the first warehouse: 0 = all, 2 = a part, 3 = nothing. `InStatus` says how much has arrived. */
  OutStatus?: number
  InStatus?: number
}

export interface StockTransferItem {
  ItemID: number
  ProductID: number
  Amount: number
  OldAmount: number
  ProductName: string
  Spec?: string
  UnitID: number
}

export interface StockDocumentQuery extends PageQuery {
  StoreID: number
  /** "0" = any. */
  OrderID: string
  OperatorID: number
  Status: number
  /** Unix seconds; 0 = no limit. */
  StartDate: number
  EndDate: number
  OrderBy: number
  OrderField: string
  CreatedStartDate: number
  CreatedEndDate: number
}

export interface StockTransferQuery extends StockDocumentQuery {
  OutWarehouseID: number
  OutStatus: number
  InWarehouseID: number
  InStatus: number
}

export interface StockInOutQuery extends StockDocumentQuery {
  /** -1 = any. */
  WarehouseID: number
  Source: DocumentTypeCode | ''
}

/** A stock-out or stock-in: products leave or enter a warehouse for another document. */
export interface StockInOutInfo {
  StockInOut: StockInOut
  StockInOuItems: StockInOutItem[]
}

export interface StockInOut {
  OrderID: number
  /** The document for which the products move; `Source` is its kind. */
  ROrderID: number
  Source: DocumentTypeCode
  OutWarehouseID?: number
  InWarehouseID?: number
  GroupID: number
  /** Joined by commas. */
  ProductNames: string
  /** 0 = all confirmed, 2 = a part, 3 = nothing. */
  Status: number
  /** Unix seconds. */
  OrderDate?: number
  Created?: number
  OperatorID?: number
  /** Set by the server, even for former employees. */
  OperatorName?: string
}

/** Products of a document that still have to leave or enter the warehouse. */
export interface WaitingStock extends StockInOut {
  StockInOuItems: StockInOutItem[]
  /** The customer or supplier; only for callers who may open their documents. */
  CounterpartyName?: string
}

export interface StockInOutItem {
  ItemID: number
  GroupID: number
  ProductID: number
  Amount: number
  ProductName: string
  UnitID: number
  ProductPic?: string
  Spec?: string
  /** The quantity of each size, if the document has several of the product. */
  Sizes?: { Spec: string, Amount: number }[]
}

export interface ProductCheckStockInfo {
  ProductCheckStock: ProductCheckStock
  ProductCheckStockDetails: ProductCheckStockDetail[]
}

export interface ProductCheckStock {
  ID: number
  StoreID: number
  OrderID: number
  OrderDate: string
  OperatorID: number
  WarehouseID: number
  Remark: string
  TotalOldStockAmount: number
  TotalNewStockAmount: number
  TotalProfitAndLossAmount: number
  TotalProfitAndLossMoney: number
  /** Joined by commas. */
  ProductNames: string
  /** Set by the server, even for former employees. */
  OperatorName?: string
}

export interface ProductCheckStockDetail {
  ID: number
  StoreID: number
  OrderID: number
  ProductID: number
  ProductName: string
  Spec?: string
  ProductPic: string
  BarCode: string
  UnitName: string
  OldStockAmount: number
  NewStockAmount: number
  CostPrice: number
  /** `NewStockAmount` less `OldStockAmount`. */
  ProfitAndLossAmount: number
  Remark: string
  ListRemark: string
  /** The time between counting the product and saving the stock check: some may be sold in between. */
  SecondsAgo?: number
}

export interface ProductCheckStockQuery extends PageQuery {
  OperatorID: number
  StoreID: number
  OrderID: number
  StartDate: string
  EndDate: string
  LabelID: string
  SupplierName: string
  CustomerName: string
}

/** A loss: products that are written off. */
export interface ScrapOrder {
  ScrapOrderID: number
  StoreID: number
  ProductID: number
  ProductName: string
  Spec?: string
  Status: number
  UnitID: number
  StoreCountBefore: number
  StoreCountAfter: number
  ScrapCount: number
  LossMoney: number
  ScrapTypeID: number
  Operator: number
  /** Unix seconds. */
  Created: number
  /** The day of the loss. */
  OptionalDate: string
  WarehouseID: number
  /** Set by the server, even for former employees. */
  OperatorName?: string
}

export interface ScrapType {
  ScrapTypeID: number
  ScrapTypeName: string
}

export interface ScrapOrderQuery extends PageQuery {
  /** YYYY-MM-DD hh:mm:ss; sent as YYYYMMDD. */
  Start: string
  End: string
  OperaterID: number
  OrderID: number
  ProductName: string
  ScrapTypeID: number
}

export interface ScrapOrderPage {
  ScrapOrderStatList: ScrapOrder[]
  ScrapStatScrapTypeList: { ScrapTypeID: number, ScrapCount: number, LossMoney: number, Count: number }[]
  ScrapStatProductList: { ProductID: number, ProductName: string, ScrapCount: number, LossMoney: number }[]
}

export interface ScrapStatQuery {
  /** YYYYMMDD, like `End`. */
  Start: string
  End: string
  OrderTypeID?: 1 | 2
  ProductID?: number
  Page?: number
  PageSize?: number
}

export interface ProductLossStat {
  ProductID: number
  ProductName: string
  Spec?: string
  ScrapCount: number
  LossMoney: number
}

export interface ReasonLossStat {
  ScrapTypeID: number
  ScrapCount: number
  LossMoney: number
}

/** An assembly: products are made from others, or taken apart. */
export interface AssembleInfo {
  data: AssembleOrder
  items: AssembleItem[]
}

export interface AssembleOrder {
  AssembleID: number
  /** Unix seconds. */
  OrderDate: number
  OperatorID: number
  /** Set by the server, even for former employees. */
  OperatorName?: string
  Creator: number
  FromWarehouseID: number
  TargetWarehouseID: number
  OldTotalPrice: number
  NewTotalPrice: number
  /** Names of the used products, joined by commas; `TargetProductNames` are the produced ones. */
  FromProductNames: string
  TargetProductNames: string
  Desc: string
  SettleAccountID: number
  Expend: number
  /** Unix seconds. */
  Created: number
  Status: number
}

/** An assembly that isn't saved yet: the server adds its number and the names of its products. */
export interface NewAssembleInfo {
  data: Omit<AssembleOrder, 'AssembleID' | 'Creator' | 'FromProductNames' | 'TargetProductNames' | 'Created' | 'Status'>
  items: AssembleItem[]
}

export interface AssembleItem {
  ItemID?: number
  ProductID: number
  ProductName: string
  Spec?: string
  UnitID: number
  Amount: number
  Price: number
  /** 0 = used, 1 = produced. */
  Type: Flag
}

export interface AssembleQuery extends PageQuery {
  ID: number
  Name: string
  Start: number
  End: number
  OrderBy: number
  OrderField: string
}
