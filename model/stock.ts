import type { DocumentTypeCode } from './document.ts'
import type { Flag, PageQuery } from './reply.ts'

export interface Warehouse {
  WarehouseID: number
  WarehouseName: string
  /** The keeper. */
  UserID: number
  /** Empty when there is none, or when he has left. */
  KeeperName?: string
  StoreID: number
  /** 0 = not in use. */
  Status: Flag
  /** The place in every list. */
  Rank: number
  Desc: string
  IsMain: Flag
}

/** Goods that move from one warehouse to another. */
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
  /** From the server, which also names those who have left. */
  OperatorName?: string
  Cost: number
  SettleAccountID: number
  Desc: string
  /** Joined by commas. */
  ProductNames: string
  /** 0 = voided. */
  Status?: number
  /** How far its goods have left, and arrived: 0 all, 2 a part, 3 none. */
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

/** Goods that leave or enter for another document. */
export interface StockInOutInfo {
  StockInOut: StockInOut
  StockInOuItems: StockInOutItem[]
}

export interface StockInOut {
  OrderID: number
  /** The document that the goods move for, and its kind. */
  ROrderID: number
  Source: DocumentTypeCode
  OutWarehouseID?: number
  InWarehouseID?: number
  GroupID: number
  /** Joined by commas. */
  ProductNames: string
  /** 0 all executed, 2 partly, 3 still to execute. */
  Status: number
  /** Unix seconds. */
  OrderDate?: number
  Created?: number
  OperatorID?: number
  /** From the server, which also names those who have left. */
  OperatorName?: string
}

/** What still waits to leave or to enter for a document. */
export interface WaitingStock extends StockInOut {
  StockInOuItems: StockInOutItem[]
  /** The customer or the supplier, for those who may see his documents. */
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
  /** In which sizes the document has them, where these are several. */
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
  /** From the server, which also names those who have left. */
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
  /** New less old. */
  ProfitAndLossAmount: number
  Remark: string
  ListRemark: string
  /** How long before the check was saved they were counted: goods are sold meanwhile. */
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

/** Goods written off. */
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
  /** From the server, which also names those who have left. */
  OperatorName?: string
}

export interface ScrapType {
  ScrapTypeID: number
  ScrapTypeName: string
}

export interface ScrapOrderQuery extends PageQuery {
  /** YYYY-MM-DD hh:mm:ss; travels as eight digits. */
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
  /** Eight digits, as is the end. */
  Start: string
  End: string
  OrderTypeID?: 1 | 2
  /** Only the losses of these goods. */
  ProductID?: number
  Page?: number
  PageSize?: number
}

/** What was written off of one goods. */
export interface ProductLossStat {
  ProductID: number
  ProductName: string
  Spec?: string
  ScrapCount: number
  LossMoney: number
}

/** What was written off for one reason. */
export interface ReasonLossStat {
  ScrapTypeID: number
  ScrapCount: number
  LossMoney: number
}

/** Goods put together from others, or taken apart. */
export interface AssembleInfo {
  data: AssembleOrder
  items: AssembleItem[]
}

export interface AssembleOrder {
  AssembleID: number
  /** Unix seconds. */
  OrderDate: number
  OperatorID: number
  /** From the server, which also names those who have left. */
  OperatorName?: string
  Creator: number
  FromWarehouseID: number
  TargetWarehouseID: number
  OldTotalPrice: number
  NewTotalPrice: number
  /** Joined by commas, as are the produced ones. */
  FromProductNames: string
  TargetProductNames: string
  Desc: string
  SettleAccountID: number
  Expend: number
  /** Unix seconds. */
  Created: number
  Status: number
}

/** An assembly as it is entered: the server numbers it and names its goods. */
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
  /** 0 used up, 1 produced. */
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
