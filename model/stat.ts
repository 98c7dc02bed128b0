import type { IncomeExpenseOrder } from './finance.ts'
import type { Flag, PageQuery } from './reply.ts'

export type StatPeriod = 'today' | 'yesterday' | 'month' | 'premonth'

/** The home screen's figures of one period. */
export interface SalesIndexRow {
  Date: StatPeriod
  TotalPrice: number
  Profit: number
  Count: number
}

/** One day or month of a trend. */
export interface TrendRow {
  /** YYYYMMDD or YYYYMM, as a number or its text. */
  Date: number | string
  Count: number
  Price: number
}

export interface SalesGoodsRow {
  ProductID: number
  ProductName: string
  ProductPic: string
  BarCode?: string
  Spec: string
  UnitID: number
  SalesCount: number
  TotalPrice: number
}

export interface PurchaseGoodsRow {
  ProductID: number
  ProductName: string
  Img: string
  BarCode?: string
  Spec: string
  UnitID: number
  ProductCount: number
  PriceCount: number
}

export interface GoodsFlowRow {
  /** Eight digits. */
  Date: number
  OrderID: number
  OrderProductID: number
  Name: string
  Spec: string
  SalesCount: number
  Price: number
  TotalPrice: number
  TotalPriceFinal: number
  IsReturn: Flag
  UnitID: number
}

/** One line of a salesperson's bills; what came back is below zero. */
export interface SalespersonLine {
  OrderProductID: number
  OrderID: number
  OrderDate: string
  ProductName: string
  Spec?: string
  ProductPic: string
  UnitID: number
  Amount: number
  Price: number
  TotalPrice: number
  TotalPriceFinal: number
  IsReturn: Flag
  OperatorName: string
}

/** 1 by money, 2 by quantity. */
export type RankKind = 1 | 2

/** A month against the month before. */
export interface RankFigures {
  Price: number
  LastPrice: number
  Amount: number
  LastAmount: number
}

export interface ProductRankRow extends RankFigures {
  ProductID: number
  ProductName: string
  Spec?: string
  UnitID: number
  UnitName: string
}

export interface CustomerRankRow extends RankFigures {
  CustomerID: number
  CustomerName: string
}

export interface UserSalesStat {
  UserID: number
  UserName: string
  TotalPrice: number
  TotalPriceFinal: number
  Cost: number
  Profit: number
  Count: number
  /** Isn't employed any more. */
  HasLeft: Flag
}

export interface ProductSalesQuery extends PageQuery {
  /** Eight-digit days or six-digit months. */
  StartDate: string
  EndDate: string
  StoreID: number
  /** -1 = all. */
  ProductTypeID: number
}

export interface ProductSalesRow {
  ProductID: number
  ProductName: string
  Spec?: string
  Amount: number
  Profit: number
  TotalCost: number
  TotalPriceFinal: number
}

export interface StockWarningQuery extends PageQuery {
  /** 0 all, 1 above the upper bound, 2 below the lower one. */
  Status: 0 | 1 | 2
  OrderFieldsName: string
}

export interface StockWarningRow {
  ProductID: number
  ProductName: string
  Spec?: string
  ProductPic: string
  Amount: number
  MinStock: number
  MaxStock: number
}

export interface PeriodQuery extends PageQuery {
  /** Eight digits, as is the end. */
  StartDate: string
  EndDate: string
}

export interface IncomeStat {
  /** 1 sales, 2 what customers paid besides, else an item type of the store; 0 = none. */
  IncomeTypeID: number
  IncomeTypeName: string
  TotalPrice: number
}

export interface ExpenseStat {
  /** 1 purchases, 2 payments to suppliers, else an item type of the store; 0 = fees, and what has none. */
  ExpenditureTypeID: number
  ExpenditureTypeName: string
  TotalPrice: number
}

/** One document behind an income or expense figure. */
export interface FundStatRow extends IncomeExpenseOrder {
  /** "returnsupplier" marks what counts negative. */
  TypeName?: 'returnsupplier' | ''
  CustomerName?: string
  SupplierName?: string
}

export interface ProfitRow {
  TotalPrice: number
  Cost: number
  Profit: number
}

export interface CustomerProfitRow extends ProfitRow {
  CustomerID: number
  CustomerName: string
}

export interface ProductProfitRow extends ProfitRow {
  ProductID: number
  ProductName: string
  Spec?: string
}

export interface ProfitTotal {
  TotalPrice: number
  TotalCost: number
  TotalProfit: number
}

/** One document behind a profit figure. */
export interface ProfitFlowRow extends ProfitRow {
  OrderID: number
  OrderDate: string
  CustomerName: string
  IsReturn: Flag
}

export interface RechargeStatQuery extends PeriodQuery {
  OrderBy: number
  OrderField: string
}

export interface MemberRechargeStat {
  CustomerID: number
  CustomerName: string
  Pay: number
}

/** A sale to a member, or what came back of one, below zero. */
export interface MemberSaleRow {
  OrderID: number
  OrderDate: string
  IsReturn: Flag
  TotalPrice: number
  TotalPriceFinal: number
}

export interface MemberExpendStat {
  CustomerID: number
  UserName: string
  TotalPrice: number
  TotalPriceFinal: number
  CardBalance: number
}
