import type { PageQuery, Versioned } from './reply.ts'

/** 1 reimbursed, 2 not yet. */
export type ExpensesInvoiceStatus = 1 | 2

/** An expense claim: an employee paid something for the store. */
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
  /** The day of the expense: midnight in UTC, in Unix seconds. */
  ExpensesTime: number
  /** Unix seconds. */
  Created: number
  LastOperationTime: number
  /** The user who entered the claim. */
  UserName: string
  /** The employee who gets the money back. */
  ClerkID: number
  ClerkUserName: string
  Status: ExpensesInvoiceStatus
  PayeeAccount: string
  /** The account from which the claim is paid. */
  PayeeAccountTypeID: number
  SettleAccountName?: string
  /** Picture paths joined by ";". */
  Files: string
  Desc: string
}

export interface ExpensesInvoiceType {
  /** Absent in a new type. */
  ID?: number
  GroupID: number
  /** 0 = built in. */
  StoreID: number
  Icon: string
  Name: string
}

/** The types that every store has from the start. */
export const defaultClaimTypes: readonly (readonly [ID: number, Name: string, Icon: string])[] = [
  [1, '交通费', '8'], [2, '餐饮费', '6'], [3, '运输费', '2'], [4, '办公费', '10'], [5, '通讯费', '9'], [6, '差旅费', '20'],
  [7, '维修费', '13'], [8, '招待费', '12'], [9, '医药费', '17'], [10, '培训费', '18'], [11, '其他', '32'],
]

export interface ExpensesInvoiceQuery extends PageQuery {
  ID: number
  /** 0 = all. */
  Status: 0 | ExpensesInvoiceStatus
  /** Ids of types joined by ","; empty = all. */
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
  /** 1 = employed, 0 = former employees, -1 = all. */
  IsJob: number
  Start: number
  End: number
}

/** A remark from an earlier claim, offered for the next one. */
export interface ClaimCommonRemark {
  ID: number
  Desc: string
}
