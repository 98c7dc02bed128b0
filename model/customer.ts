import { mergeChoices } from './mergeChoices.ts'
import type { Product } from './goods.ts'
import type { Flag, PageQuery, WholeListQuery } from './reply.ts'

/** The fixed customers of the counter. They are never stored and may not carry debts. */
export const WalkInRetailCustomerID = 1
export const WalkInWholesaleCustomerID = 2

/** The parties of the counter, whoever they are, have no debts, cards or points. Suppliers that are stored begin behind them too. */
export const isWalkIn = (PartyID: number) => PartyID <= WalkInWholesaleCustomerID

/** The price class: 0 retail, 1 wholesale, 2 agent. */
export type CustomerType = 0 | 1 | 2

/** Which price of the goods each kind of customer pays. */
export const priceFieldByType = { 0: 'RetailPrice', 1: 'WholesalePrice', 2: 'AgentPrice' } as const satisfies Record<CustomerType, keyof Product>

/** 0 is no member, 1 to 3 are the levels. */
type MemberLevel = 0 | 1 | 2 | 3

export interface Customer {
  CustomerID: number
  CustomerNumber: string
  Name: string
  /** The pinyin initials of the name, as the server reads them. */
  Initials?: string
  /** A short code: the initials, unless another one was typed. */
  Code: string
  GroupID: number
  StoreID: number
  Linkman: string
  Mobile: string
  Tel: string
  Address: string
  /** Ids of the customer's tags, such as "3,7". */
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
  /** The salesperson; 0 = none. */
  OperatorID: number
  OperatorName?: string
  /** 1 = may order online. */
  OpenQuorvel: Flag
  /** The customer's own store in the system; 0 = not linked. */
  CustomerStoreID: number
  CustomerStoreNo: number
  /** The last follow-up note; only in the list of customers that have one. */
  FollowUpContent?: string
}

const idsIn = (list: string) => list.split(',').filter(Boolean)

/** The tags of a customer whom two people have tagged. */
export const mergeLabelIDs = (today: string, shown: string, typed: string) => mergeChoices(idsIn(today), idsIn(shown), idsIn(typed)).join()

export interface CustomerPageQuery extends WholeListQuery {
  CustomerName: string
  /** 1 = only those who owe something, 2 = only members. */
  type: Flag | 2
  CustomerID: number
  /** -1 = all. */
  CustomerType: -1 | CustomerType
  /** 0 = everybody's. */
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
  /** Eight digits, as is the end. */
  Start: string
  End: string
}

export interface CustomerStatement {
  StartAmount: number
  EndAmount: number
  /** What was collected in the range. */
  IncomeAmount: number
  /** What was added in the range. */
  ReFundAmount: number
  items: StatementItem[] | null
}

export interface StatementItem {
  OrderID: number
  /** 1 and 2 sale and sales return, 3 receipt, 6 reservation order. */
  TypeID: number
  OrderTypeName: string
  Price: number
  /** What was paid with it; below zero what was given back. */
  Collected: number
  /** Unix seconds. */
  Created: number
}

/** What one customer was promised for one goods. */
export interface CustomerOffer {
  OfferID: number
  GroupID: number
  StoreID: number
  ProductID: number
  /** The customer. */
  TargetID: number
  RetailPrice: number
  /** The quote; `RetailPrice` holds the same. */
  WholesalePrice: number
  KeyAccountPrice: number
  OperatorID: number
  Desc?: string
  Created?: string
  AgentPrice?: number
  /** The customer's last bill of the goods; 0 = none. */
  LastOrderPrice?: number
  /** Unix seconds. */
  LastOrderDate?: number
  /** The customer's name, in the list of one goods' quotes. */
  Name?: string
  /** The goods as lists show them. */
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

/** Goods with the price that a customer was quoted last; `Price` is the goods' own. */
export type QuotedProduct = Product & { Price: number }

export interface OfferProductQuery extends PageQuery {
  CustomerID: number
  ProductTypeID: number
  /** Goods without a category: `ProductTypeID` 0 asks for all. */
  OnlyUntyped?: boolean
  ProductName: string
}
