import type { IncomeExpenseOrder } from './finance.ts'
import type { Flag, PageQuery } from './reply.ts'

export type StatPeriod = 'today' | 'yesterday' | 'month' | 'premonth'

/** The sales in one period, for the home screen. */
export interface SalesIndexRow {
  Date: StatPeriod
  TotalPrice: number
  Profit: number
  Count: number
}

export interface TrendRow {
  /** YYYYMMDD or YYYYMM, as a number or as text. */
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
  /** YYYYMMDD. */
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

/** A line of a sale or a return; returned products have negative numbers. */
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

/** 1 = by money, 2 = by quantity. */
export type RankKind = 1 | 2

/** Figures of a month and of the month before. */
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
  /** 1 = a former employee. */
  HasLeft: Flag
}

export interface ProductSalesQuery extends PageQuery {
  /** YYYYMMDD or YYYYMM, like `EndDate`. */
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
  /** 0 = all, 1 = above `MaxStock`, 2 = below `MinStock`. */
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
  /** YYYYMMDD, like `EndDate`. */
  StartDate: string
  EndDate: string
}

export interface IncomeStat {
  /** 1 = sales, 2 = receipts, deposits and card recharges, otherwise the store's own type; 0 = no type. */
  IncomeTypeID: number
  IncomeTypeName: string
  TotalPrice: number
}

export interface ExpenseStat {
  /** 1 = purchases, 2 = payments to suppliers, otherwise the store's own type; 0 = fees, and expenses without a type. */
  ExpenditureTypeID: number
  ExpenditureTypeName: string
  TotalPrice: number
}

/** One document behind an income or expense figure. */
export interface FundStatRow extends IncomeExpenseOrder {
  /** "returnsupplier" = money that a supplier gave back: it counts as negative. */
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

/** A sale to a member, or a return with negative amounts. */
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
