import { mergeChoices } from './mergeChoices.ts'
import type { Product } from './goods.ts'
import type { Flag, PageQuery, WholeListQuery } from './reply.ts'

/** The two walk-in customers. They aren't in any table and can't have debts. */
export const WalkInRetailCustomerID = 1
export const WalkInWholesaleCustomerID = 2

/** Walk-in customers and suppliers have no debts, cards or points. The ids of all other customers and suppliers are higher. */
export const isWalkIn = (PartyID: number) => PartyID <= WalkInWholesaleCustomerID

/** The price class: 0 retail, 1 wholesale, 2 agent. */
export type CustomerType = 0 | 1 | 2

/** The price of a product that each type of customer pays. */
export const priceFieldByType = { 0: 'RetailPrice', 1: 'WholesalePrice', 2: 'AgentPrice' } as const satisfies Record<CustomerType, keyof Product>

/** 0 = no member, 1 to 3 = level. */
type MemberLevel = 0 | 1 | 2 | 3

export interface Customer {
  CustomerID: number
  CustomerNumber: string
  Name: string
  /** Pinyin initials of the name, set by the server. */
  Initials?: string
  /** The pinyin initials of the name, unless a user entered another code. */
  Code: string
  GroupID: number
  StoreID: number
  Linkman: string
  Mobile: string
  Tel: string
  Address: string
  /** Label ids, such as "3,7". */
  LabelID: string
  Description: string
  Created: string
  /** What the customer owes. */
  Receivables: number
  InitalReceivables: number
  CustomerType: CustomerType
  MemberLevel: MemberLevel
  MemberLevelName?: string
  MemberNumber: string
  CardBalance: number
  MemberPoints: number
  /** The employee who looks after the customer; 0 = none. */
  OperatorID: number
  OperatorName?: string
  /** 1 = may order online. */
  OpenQuorvel: Flag
  /** The customer's own store in this system; 0 = none. */
  CustomerStoreID: number
  CustomerStoreNo: number
  /** The latest follow-up note; only in the list of customers that have one. */
  FollowUpContent?: string
}

const splitIDs = (list: string) => list.split(',').filter(Boolean)

/** Merges the labels of a customer whom two people edited at the same time. */
export const mergeLabelIDs = (latest: string, original: string, selected: string) =>
  mergeChoices(splitIDs(latest), splitIDs(original), splitIDs(selected)).join()

export interface CustomerPageQuery extends WholeListQuery {
  CustomerName: string
  /** 1 = only customers with debts, 2 = only members. */
  type: Flag | 2
  CustomerID: number
  /** -1 = all. */
  CustomerType: -1 | CustomerType
  /** 0 = all employees. */
  OperatorID: number
  LabelID: string
  Mobile: string
  Orderby?: string
  /** 1 descending, 0 ascending. */
  UpDown?: Flag
}

export interface CustomerLabel {
  ID: number
  StoreID: number
  LabelName: string
}

export interface FollowUpLog {
  ID: number
  StoreID: number
  CustomerID: number
  CustomerName: string
  FollowUpID: number
  FollowUpName: string
  FollowUpContent: string
  FollowUpDate: string
  /** The author's avatar. */
  UserPic?: string
}

export interface FollowUpQuery extends PageQuery {
  CustomerID: number
  CustomerName: string
  type: number
  CustomerType: number
}

export interface StatementQuery extends PageQuery {
  CustomerID: number
  /** YYYYMMDD, like `End`. */
  Start: string
  End: string
}

export interface CustomerStatement {
  StartAmount: number
  EndAmount: number
  /** Received from the customer in the period. */
  IncomeAmount: number
  /** Not a refund: sales less returns in the period. */
  ReFundAmount: number
  items: StatementItem[] | null
}

export interface StatementItem {
  OrderID: number
  /** 1 = sale, 2 = sales return, 3 = receipt, 6 = reservation. */
  TypeID: number
  OrderTypeName: string
  Price: number
  /** Paid with the document; negative if money was given back. */
  Collected: number
  /** Unix seconds. */
  Created: number
}

/** The price that one customer was promised for one product. */
export interface CustomerOffer {
  OfferID: number
  GroupID: number
  StoreID: number
  ProductID: number
  /** The customer. */
  TargetID: number
  RetailPrice: number
  /** The quoted price; `RetailPrice` has the same value. */
  WholesalePrice: number
  KeyAccountPrice: number
  OperatorID: number
  Desc?: string
  Created?: string
  AgentPrice?: number
  /** Price in the customer's latest sale of the product; 0 = none. */
  LastOrderPrice?: number
  /** Unix seconds. */
  LastOrderDate?: number
  /** The customer's name; only in the list of quotes for one product. */
  Name?: string
  ProductName?: string
  Spec?: string
  ProductPic?: string
  UnitID?: number
}

export interface CustomerOfferQuery extends PageQuery {
  ID: number
  Name: string
  OrderBy: number
  OrderField: string
  StoreID: number
}

/** One change of a quoted price. */
export interface CustomerOfferLog {
  OfferID: number
  Created: string
  WholesalePrice: number
  Desc: string
  CustomerName: string
  ProductName?: string
}

/** `RetailPrice` is the latest price that a customer was quoted, `Price` the product's own retail price. */
export type QuotedProduct = Product & { Price: number }

export interface OfferProductQuery extends PageQuery {
  CustomerID: number
  ProductTypeID: number
  /** Only products without a category: `ProductTypeID` 0 means all products. */
  OnlyUntyped?: boolean
  ProductName: string
}
