import type { PageQuery } from './reply.ts'

/** How the price was chosen: 1 = entered manually, 2 = retail, 3 = wholesale, 4 = agent price. */
export type PriceType = 1 | 2 | 3 | 4

/** A promoted product. */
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
  /** Whether the receiver may copy the product into their own list. */
  IsCopy: boolean
  PriceType: PriceType
  Image: string
  ProductPic?: string
}

/** An offer of several products to other stores. */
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
  /** Whether the receiver may copy the products into their own list. */
  IsCopy: boolean
  /** The store that sent the offer; only in the list of received offers. */
  ShopName?: string
  /** The offer's number, as people see it in lists and search for it; `ID` is the key of the record. */
  CodeID?: string | number
  /** Grows with each save. The app sends back the version that it shows, so that the server notices outdated edits. */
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

/** An order that another store placed on an offer. */
export interface GeneralizeOrderInfo {
  GeneralizeOfferOrder: GeneralizeOfferOrder
  OfferOrderProducts: OfferOrderProduct[]
}

export interface GeneralizeOfferOrder {
  ID: number
  OrderID: number
  StoreID: number
  StoreName?: string
  /** The buyer's mobile number, for the seller. */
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

/** Binds a visitor's mobile number and creates a store for them. */
export interface VisitorBinding {
  Type?: number
  /** The offer that the visitor has opened. Their store keeps it among the offers it has received. */
  ID?: number
  Mobile: string
  Guid: string
  Smscode: string
  PassWord: string
}
