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
  /** Only whoever may see funds is told. */
  Balance?: number
  /** The bank and the number there. */
  AccountName: string
  Account: string
  /** The stored path of the payment code's picture. */
  QRCode: string
  UseQRCode: Flag
  /** 1 = a bill starts with this account. */
  IsDefault: Flag
}

export interface SettleAccountOrderQuery extends PageQuery {
  /** The account. */
  ID: number
  /** Eight digits, as is the end. */
  Start: string
  End: string
}

/** One movement of an account; a member's recharge also brings what its page shows. */
export interface SettleAccountOrder extends Partial<Pick<IncomeExpenseOrder, 'name' | 'Counterparty' | 'GrantMoney' | 'GrantPoints'>> {
  OrderDate: string
  OrderType: DocumentTypeCode
  OrderID: number
  /** 1 = `ID` names a customer, else a supplier. */
  IDType: number
  ID: number
  personName: string
  /** Signed: what left the account is negative. */
  TotalPrice: number
  Name: string
  Icon: string
}

export interface AccountTransfer {
  AccountTransferID?: number
  /** Eight digits. */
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
  /** Eight digits, as is the end. */
  Start: string
  End: string
}

/** Money that settles debts: what a receipt and a payment say alike. */
export interface SettlementOrder extends WithRequestID, Versioned {
  CollectionID: number
  /** 0 in a new document: the server numbers it. */
  OrderID: number
  GroupID: number
  StoreID: number
  Pay: number
  SettleAccountID: number
  /** In lists. */
  SettleAccountName?: string
  OrderDate: string
  Desc: string
  OperatorID: number
  /** From the server, which also names those who have left. */
  OperatorName?: string
  /** Credit paid a part of what it settled. */
  HasCredit?: Flag
}

/** Money received from a customer. */
export interface CollectionOrder extends SettlementOrder {
  CustomerID: number
  CustomerName?: string
  /** The sales it settles, such as "12,13". */
  SalesOrderIDs?: string
}

/** Money paid to a supplier. */
export interface PaymentOrder extends SettlementOrder {
  SupplierID: number
  SupplierName?: string
  /** The purchases it settles (_1) or no longer settles (_0), such as "12_1,13_0". */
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

/** What other incomes and other expenses share. */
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
  /** Stored paths joined by ";". */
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
  /** A picture number. */
  Icon: string
  GroupID: number
  StoreID: number
}

export interface ExpenditureType {
  ExpenditureTypeID: number
  ExpenditureTypeName: string
  /** A picture number. */
  Icon: string
  GroupID: number
  StoreID: number
}

export interface FundOrderQuery extends PageQuery, NameSearch {
  UserID: number
  OperatorID: number
  OrderID: number
  CounterpartyName: string
  /** Eight digits, as is the end. */
  StartDate: string
  EndDate: string
  /** 1 income, 2 expense. */
  OrderType: 1 | 2
  SearchType: string
}

/** Any document that moved money, as the funds lists show it. */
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
  /** Only in a member's recharge, whose `Counterparty` is its settle account: the member's name and what was given on top. */
  name?: string
  GrantMoney?: number
  GrantPoints?: number
}

export interface FundOrderPage {
  Datas: IncomeExpenseOrder[]
  /** Over the whole filter, not only this page. */
  StatisMoney: number
}
