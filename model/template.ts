import type { Product } from './goods.ts'
import type { Flag } from './reply.ts'
import type { ExtraFees } from './sales.ts'

/** The header that all templates share. */
export interface TemplateHeader {
  /** 0 in a new template. */
  ID: number
  StoreID: number
  GroupID: number
  ModelName: string
  Creater: number
  /** Unix seconds; sent as 0. */
  CreatedDate: number
  UpdateDate: number
  Status: number
  /** Grows with each save; absent in what is new. */
  Version?: number
}

/**
 * What the goods of a line are today: prices, stock, whether they are on sale,
 * and the line's remark under the name that carts have for it.
 */
type LatestGoodsFields = Pick<
  Product,
  'RetailPrice' | 'WholesalePrice' | 'AgentPrice' | 'PurchaseCost' | 'UnitCost' | 'Amount' | 'MinStock' | 'MaxStock' | 'IsZeroStock'
  | 'Description' | 'unitName'
> & { Status: Flag }

/** Goods and how many of them. What they are today is there only when read. */
export interface TemplateLine extends Partial<LatestGoodsFields> {
  /** Absent in a line added since the template was read. */
  ID?: number
  StoreID: number
  ProductID: number
  ProductName: string
  ProductPic: string
  BarCode: string
  Spec: string
  UnitID: number
  Count: number
  SalesModelID: number
  Price: number
  CreatedDate: number
  UpdateDate: number
  Desc: string
}

interface SalesIncomeExpendModel extends ExtraFees {
  ID: number
  StoreID: number
  OperaterID: number
  SalesModelID: number
  IsArrival?: boolean
  CreateDate: number
  UpdateDate: number
}

export interface SalesTemplate {
  SalesModel: TemplateHeader
  SalesIncomeExpendModel: SalesIncomeExpendModel
  SalesModelProductList: TemplateLine[]
}

export interface ReserveTemplate {
  OrderModel: TemplateHeader
  OrderModelProductList: TemplateLine[]
}

/** Prices that can be quoted to any customer. */
export interface OfferTemplate {
  OfferModel: TemplateHeader & { OfferModelID?: number }
  OfferModelProductList: OfferTemplateLine[]
}

export interface OfferTemplateLine {
  ID: number
  StoreID: number
  ProductID: number
  ProductName: string
  ProductPic: string
  BarCode: string
  OfferModelID: number
  /** The goods' unit, when written; read as `UnitID`. */
  Unit?: number
  UnitID?: number
  Spec?: string
  /** The quote; `RetailPrice` holds the same. */
  Offer: number
  RetailPrice: number
  Desc?: string
  CreatedDate: number
  UpdateDate: number
}

/** The bills that are kept as a whole form. */
export const documentTemplateTypes = [
  'PurchaseOrder', 'SalesReturnOrder', 'PurchaseReturnOrder', 'CollectionOrder', 'PaymentOrder', 'OtherIncome', 'OtherExpenditure',
] as const
export type DocumentTemplateType = typeof documentTemplateTypes[number]

export interface DocumentTemplate {
  TemplateName: string
  /** The form as JSON text. */
  TemplateValue: string
  TemplateType: DocumentTemplateType
}

export interface SavedDocumentTemplate extends DocumentTemplate {
  ID: number
  /** Unix seconds. */
  CreatedDate: number
}
