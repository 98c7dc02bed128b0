import type { PageQuery } from './reply.ts'

/** 1 typed, 2 retail, 3 wholesale, 4 agent. */
export type PriceType = 1 | 2 | 3 | 4

/** The promotion of one goods. */
export interface Generalize {
  ID: number
  StoreID: number
  GroupID: number
  ProductID: number
  ProductName: string
  SalePrice: number
  OfferPrice: number
  WholesalePrice?: number
  Spec: string
  unitName?: string
  Title: string
  Introduce: string
  Creater: number
  OfferCount: number
  /** Unix seconds. */
  Created: number
  Updated: number
  Status: boolean
  /** Whether the receiver may copy the goods into his own list. */
  IsCopy: boolean
  PriceType: PriceType
  Image: string
  ProductPic?: string
}

/** An offer of several goods. */
export interface GeneralizeOfferInfo {
  GeneralizeOffer: GeneralizeOffer
  OfferProducts: OfferProduct[]
}

export interface GeneralizeOffer {
  ID: number
  StoreID: number
  GroupID: number
  OfferName: string
  Creater: number
  /** Unix seconds. */
  Created: number
  Updated: number
  Status: boolean
  /** Whether the receiver may copy the goods into his own list. */
  IsCopy: boolean
  /** In the list of received offers: who sent it. */
  ShopName?: string
  /** The offer's number. */
  CodeID?: string | number
  /** How often the offer was saved: a phone sends back the one it shows. */
  Version?: number
}

export interface OfferProduct {
  ID: number
  GeneralizeOfferID: number
  StoreID: number
  ProductID: number
  ProductName: string
  OfferPrice: number
  Updated: number
  Image: string
  Count: number
  Spec: string
  unitName?: string
  PriceType: PriceType
}

/** An order placed on an offer. */
export interface GeneralizeOrderInfo {
  GeneralizeOfferOrder: GeneralizeOfferOrder
  OfferOrderProducts: OfferOrderProduct[]
}

export interface GeneralizeOfferOrder {
  ID: number
  OrderID: number
  StoreID: number
  StoreName?: string
  /** The number of whoever ordered, for the seller. */
  Mobile?: string
  SalesStoreID: number
  SalesStoreName: string
  GeneralizeOfferID: number
  Creater: number
  /** Unix seconds. */
  Created: number
  Updated: number
  Status: number
  Price: number
}

export interface OfferOrderProduct {
  ID: number
  GeneralizeOfferOrderID: number
  OrderID: number
  StoreID: number
  ProductID: number
  ProductName: string
  Price: number
  Count: number
  Updated: number
  Image: string
  Spec?: string
  unitName?: string
}

export interface GeneralizeQuery extends PageQuery {
  OrderID: string
  Start: string
  End: string
}

/** Binds a visitor's mobile number and gives him a store of his own. */
export interface VisitorBinding {
  Type?: number
  /** What the visitor was looking at. */
  ID?: number
  Mobile: string
  Guid: string
  Smscode: string
  PassWord: string
}
