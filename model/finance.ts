import type { CounterpartyKind, DocumentTypeCode } from './document.ts'
import type { Flag, NameSearch, WithRequestID, PageQuery, Versioned } from './reply.ts'

/** 1 cash, 2 bank, 3 card terminal, 4 WeChat, 5 Alipay, 6 other. */
export type AccountType = 1 | 2 | 3 | 4 | 5 | 6

export interface SettleAccount {
  SettleAccountID: number
  GroupID: number
  StoreID: number
  SettleAccountName: string
  AccountTypeID: AccountType
  /** Only for callers who may see funds. */
  Balance?: number
  /** The name of the bank; `Account` is the number there. */
  AccountName: string
  Account: string
  /** Path of the picture with the payment code. */
  QRCode: string
  UseQRCode: Flag
  /** 1 = selected in new documents. */
  IsDefault: Flag
}

export interface SettleAccountOrderQuery extends PageQuery {
  /** The payment account. */
  ID: number
  /** YYYYMMDD, like `End`. */
  Start: string
  End: string
}

/** A change of an account's balance. The optional fields are only in recharges of member cards. */
export interface SettleAccountOrder extends Partial<Pick<IncomeExpenseOrder, 'name' | 'Counterparty' | 'GrantMoney' | 'GrantPoints'>> {
  OrderDate: string
  OrderType: DocumentTypeCode
  OrderID: number
  /** 1 = `ID` is a customer, otherwise a supplier. */
  IDType: number
  ID: number
  personName: string
  /** Negative if money left the account. */
  TotalPrice: number
  Name: string
  Icon: string
}

export interface AccountTransfer {
  AccountTransferID?: number
  /** YYYYMMDD. */
  OrderDatetime: string
  GroupID: number
  StoreID: number
  Desc: string
  Amount: number
  FromAccountID: number
  TargetAccountID: number
  /** The accounts' names. */
  FromAccount: string
  TargetAccount: string
  /** Unix seconds. */
  Created?: number
}

export interface AccountTransferQuery extends PageQuery {
  StoreID: number
  SettleAccountID: number
  TransferDirection: number
  /** YYYYMMDD, like `End`. */
  Start: string
  End: string
}

/** Fields that receipts and payments have in common. */
export interface SettlementOrder extends WithRequestID, Versioned {
  CollectionID: number
  /** 0 in a new document: the server numbers it. */
  OrderID: number
  GroupID: number
  StoreID: number
  Pay: number
  SettleAccountID: number
  /** Only in lists. */
  SettleAccountName?: string
  OrderDate: string
  Desc: string
  OperatorID: number
  /** Set by the server, even for former employees. */
  OperatorName?: string
  /** 1 = the party's credit paid a part of the settled documents. */
  HasCredit?: Flag
}

/** A receipt: money from a customer. */
export interface CollectionOrder extends SettlementOrder {
  CustomerID: number
  CustomerName?: string
  /** Ids of the settled sales, such as "12,13". */
  SalesOrderIDs?: string
}

/** A payment: money to a supplier. */
export interface PaymentOrder extends SettlementOrder {
  SupplierID: number
  SupplierName?: string
  /** Ids of purchases that the payment settles (_1) or no longer settles (_0), such as "12_1,13_0". */
  PurchaseOrderIDs?: string
}

export interface PaymentOrderQuery extends PageQuery, NameSearch {
  UserID: number
  OperatorID: number
  StoreID: number
  OrderID: number
  StartDate: string
  EndDate: string
  LabelID: string
  SupplierName: string
}

/** Fields that other incomes and other expenses have in common. */
export interface OtherFundOrder extends WithRequestID {
  Icon: string
  GroupID: number
  /** 0 in a new document: the server numbers it. */
  OrderID: number
  StoreID: number
  Counterparty: CounterpartyKind
  CounterpartyID: number
  CounterpartyName?: string
  SettleAccountID: number
  /** Picture paths joined by ";". */
  BillPic: string
  Pay: number
  OrderDate: string
  Desc: string
  OperatorID: number
}

export interface OtherIncome extends OtherFundOrder, Versioned {
  IncomeID: number
  IncomeTypeID: number
}

export interface OtherExpenditure extends OtherFundOrder, Versioned {
  ExpenditureID: number
  ExpenditureTypeID: number
}

export interface IncomeType {
  IncomeTypeID: number
  IncomeTypeName: string
  /** The number of a picture. */
  Icon: string
  GroupID: number
  StoreID: number
}

export interface ExpenditureType {
  ExpenditureTypeID: number
  ExpenditureTypeName: string
  /** The number of a picture. */
  Icon: string
  GroupID: number
  StoreID: number
}

export interface FundOrderQuery extends PageQuery, NameSearch {
  UserID: number
  OperatorID: number
  OrderID: number
  CounterpartyName: string
  /** YYYYMMDD, like `EndDate`. */
  StartDate: string
  EndDate: string
  /** 1 income, 2 expense. */
  OrderType: 1 | 2
  SearchType: string
}

/** Any document that moved money, as lists of funds show it. */
export interface IncomeExpenseOrder {
  OrderType: DocumentTypeCode
  OrderID: number
  OrderTypeName: string
  Name: string
  Icon: string
  Counterparty: number
  CounterpartyID: number
  CounterpartyName: string
  SettleAccountID: number
  SettleAccountName?: string
  Pay: number
  OrderDate: string
  IsReturn: Flag
  /**
   * The member's name. This field, `GrantMoney` and `GrantPoints` are only in recharges of member cards, where
   * `Counterparty` is the payment account.
   */
  name?: string
  GrantMoney?: number
  GrantPoints?: number
}

export interface FundOrderPage {
  Datas: IncomeExpenseOrder[]
  /** The total of all pages. */
  StatisMoney: number
}
