import type { Product } from './goods.ts'
import type { Flag } from './reply.ts'
import type { ExtraFees } from './sales.ts'

/** Fields that all templates have in common. */
export interface TemplateHeader {
  /** 0 in a new template. */
  ID: number
  StoreID: number
  GroupID: number
  ModelName: string
  Creater: number
  /** Unix seconds; the app sends 0. */
  CreatedDate: number
  UpdateDate: number
  Status: number
  /** Grows with each save; absent in a new template. */
  Version?: number
}

/** The latest data of the product in a line. `Description` is the line's remark, under the name that carts use. */
type LatestGoodsFields = Pick<
  Product,
  'RetailPrice' | 'WholesalePrice' | 'AgentPrice' | 'PurchaseCost' | 'UnitCost' | 'Amount' | 'MinStock' | 'MaxStock' | 'IsZeroStock'
  | 'Description' | 'unitName'
> & { Status: Flag }

/** A product and its quantity. The latest data of the product are only in replies. */
export interface TemplateLine extends Partial<LatestGoodsFields> {
  /** Absent in a new line. */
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
  /** The unit in requests; replies have it in `UnitID`. */
  Unit?: number
  UnitID?: number
  Spec?: string
  /** The quoted price; `RetailPrice` has the same value. */
  Offer: number
  RetailPrice: number
  Desc?: string
  CreatedDate: number
  UpdateDate: number
}

/** The kinds of documents whose templates store the whole form. */
export const documentTemplateTypes = [
  'PurchaseOrder', 'SalesReturnOrder', 'PurchaseReturnOrder', 'CollectionOrder', 'PaymentOrder', 'OtherIncome', 'OtherExpenditure',
] as const
export type DocumentTemplateType = typeof documentTemplateTypes[number]

export interface DocumentTemplate {
  TemplateName: string
  /** The filled-in form as JSON text, without the ids and links of the document from which it was saved. */
  TemplateValue: string
  TemplateType: DocumentTemplateType
}

export interface SavedDocumentTemplate extends DocumentTemplate {
  ID: number
  /** Unix seconds. */
  CreatedDate: number
}
