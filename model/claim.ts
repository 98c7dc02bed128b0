import type { PageQuery, Versioned } from './reply.ts'

/** 1 reimbursed, 2 not yet. */
export type ExpensesInvoiceStatus = 1 | 2

/** What a member of staff paid for the store. */
export interface ExpensesInvoice extends Versioned {
  /** 0 in a new claim: the server numbers it. */
  ID: number
  /** The number shown behind "BX". */
  InvoiceNo: string
  UserID: number
  StoreID: number
  StoreName: string
  ExpensesInvoiceTypeID: number
  ExpensesInvoiceTypeName?: string
  ExpenditureTypeID: number
  Price: number
  /** The invoice's day: its midnight in UTC, in Unix seconds. */
  ExpensesTime: number
  /** Unix seconds. */
  Created: number
  LastOperationTime: number
  /** Who entered it. */
  UserName: string
  /** Whom it is for. */
  ClerkID: number
  ClerkUserName: string
  Status: ExpensesInvoiceStatus
  PayeeAccount: string
  /** The settle account that it is paid from. */
  PayeeAccountTypeID: number
  SettleAccountName?: string
  /** Stored paths joined by ";". */
  Files: string
  Desc: string
}

export interface ExpensesInvoiceType {
  /** Absent in a new one. */
  ID?: number
  GroupID: number
  /** 0 = built in. */
  StoreID: number
  Icon: string
  Name: string
}

/** The items that every store has, with their numbers and icons. */
export const defaultClaimTypes: readonly (readonly [ID: number, Name: string, Icon: string])[] = [
  [1, '交通费', '8'], [2, '餐饮费', '6'], [3, '运输费', '2'], [4, '办公费', '10'], [5, '通讯费', '9'], [6, '差旅费', '20'],
  [7, '维修费', '13'], [8, '招待费', '12'], [9, '医药费', '17'], [10, '培训费', '18'], [11, '其他', '32'],
]

export interface ExpensesInvoiceQuery extends PageQuery {
  ID: number
  /** 0 = all. */
  Status: 0 | ExpensesInvoiceStatus
  /** The chosen types joined by ","; empty = all. */
  ExpensesInvoiceSearchType: string
  InvoiceNo: string
  ClerkID: number
  ClerkUserName: string
  Start: number
  End: number
  PayeeAccountTypeID: number
  Desc: string
}

export interface ExpensesClerk {
  ID: number
  UserName: string
}

export interface ExpensesClerkQuery extends PageQuery {
  ClerkUserName: string
  /** -1 = all. */
  IsJob: number
  Start: number
  End: number
}

/** A remark that was used before. */
export interface ClaimCommonRemark {
  ID: number
  Desc: string
}
