import type { PageQuery } from '#model/reply.ts'
import type {
  CustomerProfitRow, CustomerRankRow, ExpenseStat, FundStatRow, GoodsFlowRow, IncomeStat, PeriodQuery, ProductProfitRow, ProductRankRow,
  ProductSalesQuery, ProductSalesRow, ProfitFlowRow, ProfitTotal, PurchaseGoodsRow, RankKind, SalesGoodsRow, SalesIndexRow, TrendRow,
  UserSalesStat,
} from '#model/stat.ts'
import { get, post } from '#src/datas/http.ts'

/** `start` and `end` are YYYYMMDD; trends and rankings also accept YYYYMM. */
export const httpStat = {
  /** `userID` 0 = the whole store. */
  getStatsalesUserIndex: (userID: number) => get<SalesIndexRow[]>(`/stat/salesindex/${userID}`),

  getSalesMonth: (start: string, end: string) => get<TrendRow[]>(`/stat/sales/${start}/${end}`),
  getProductMonth: (start: string, end: string) => get<SalesGoodsRow[]>(`/stat/sales/product/${start}/${end}`),
  getProductFlowMonth: (productID: number, start: string, end: string, { PageSize, Page }: PageQuery) =>
    get<GoodsFlowRow[]>(`/stat/sales/product/flow/${productID}/${start}/${end}/${PageSize}/${Page}`),
  getProductRankMonth: (start: string, end: string, kind: RankKind) =>
    get<ProductRankRow[]>(`/stat/sales/product/rank/${start}/${end}/${kind}`),
  getCustomerRankMonth: (start: string, end: string, kind: RankKind) =>
    get<CustomerRankRow[]>(`/stat/sales/customer/rank/${start}/${end}/${kind}`),
  getUserSale: (start: string, end: string) => get<UserSalesStat[]>(`/stat/user/sales/${start}/${end}`),
  getProductSales: (query: ProductSalesQuery) => post<ProductSalesRow[]>('/stat/product/sales/orderbypage', query),

  getPurchaseCountList: (start: string, end: string) => get<TrendRow[]>(`/stat/purchases/${start}/${end}`),
  getPurchaseProductList: (start: string, end: string) => get<PurchaseGoodsRow[]>(`/stat/purchases/product/${start}/${end}`),
  getPurchaseProductFlowList: (productID: number, start: string, end: string, { PageSize, Page }: PageQuery) =>
    get<GoodsFlowRow[]>(`/stat/purchases/product/flow/${productID}/${start}/${end}/${PageSize}/${Page}`),

  getIncomeMonth: (start: string, end: string) => get<IncomeStat[]>(`/stat/incomemonth/${start}/${end}`),
  getSalesIncomeDetailByPage: (query: PeriodQuery) => post<FundStatRow[]>('/stat/sales/incomedetail', query),
  getPayablesDetailByPage: (query: PeriodQuery) => post<FundStatRow[]>('/stat/payables/detail', query),
  getOtherIncomeDetailByPage: (query: PeriodQuery, incomeTypeID: number) =>
    post<FundStatRow[]>(`/stat/other/incomedetail/${incomeTypeID}`, query),
  getExpenseMonth: (start: string, end: string) => get<ExpenseStat[]>(`/stat/expenditure/${start}/${end}`),
  getPurchaseExpenseDetail: (start: string, end: string) => get<FundStatRow[]>(`/stat/purchase/detail/${start}/${end}`),
  getPaymentDetail: (start: string, end: string) => get<FundStatRow[]>(`/stat/payment/detail/${start}/${end}`),
  getOtherExpenseDetail: (start: string, end: string, expenditureTypeID: number) =>
    get<FundStatRow[]>(`/stat/other/expendituredetail/${start}/${end}/${expenditureTypeID}`),

  getProfit: (start: string, end: string) => get<CustomerProfitRow[]>(`/stat/profit/${start}/${end}`),
  getProfitStatCustomer: (query: PeriodQuery) => post<ProfitTotal>('/v1/stat/profit/customer/detail', query),
  getProfitCustomerDetail: (start: string, end: string) => get<CustomerProfitRow[]>(`/stat/profit/customer/detail/${start}/${end}`),
  getProfitCustomerDetailByPage: (query: PeriodQuery) => post<CustomerProfitRow[]>('/stat/profit/customer/detail', query),
  getProfitProductDetail: (start: string, end: string) => get<ProductProfitRow[]>(`/stat/profit/product/detail/${start}/${end}`),
  getProfitCustomerFlow: (customerID: number, start: string, end: string, { PageSize, Page }: PageQuery) =>
    get<ProfitFlowRow[]>(`/stat/profit/customer/flow/${customerID}/${start}/${end}/${PageSize}/${Page}`),
  getProfitProductFlow: (productID: number, start: string, end: string, { PageSize, Page }: PageQuery) =>
    get<ProfitFlowRow[]>(`/stat/profit/product/flow/${productID}/${start}/${end}/${PageSize}/${Page}`),
}
