import type { CollectionOrder } from '#model/finance.ts'
import type { ProductHistoryLine, ProductLineQuery } from '#model/goods.ts'
import type { Edited, PageQuery, IDOrRefusal } from '#model/reply.ts'
import type { TermsWithoutSale } from '#model/returns.ts'
import type {
  CustomerOrderQuery, DebtSalesOrder, DebtSalesOrderQuery, ExpressOrder, SalesLabel, SalesOrder, SalesOrderDeletion,
  SalesOrderInfo, SalesOrderPage, SalesOrderQuery, SalespersonLineQuery, SalesSumQuery, SharedOrder,
} from '#model/sales.ts'
import type { SalespersonLine } from '#model/stat.ts'
import { compactDates } from '#src/datas/compactDates.ts'
import { delObj, get, post, put, encodePathSegment } from '#src/datas/http.ts'
import { hexMD5 } from '#src/utils/digest.ts'

export const httpSalesOrder = {
  getSaleOrderId: () => get<number>('/salesorderid'),
  postSalesOrderInfo: (sale: SalesOrderInfo) => post<IDOrRefusal>('/salesorderinfo', sale),
  getSaleOrderInfo: (orderID: number) => get<SalesOrderInfo>(`/SalesOrderInfo/${orderID}`),
  putSaleOrderInfo: (sale: SalesOrderInfo) => put<IDOrRefusal>('/salesorderinfo', sale),
  delSalesOrder: (sale: SalesOrderDeletion) => delObj('/salesorder', sale),

  getSaleReturnOrderId: () => get<number>('/salesreturnorderid'),
  postSalesReturnOrderInfo: (saleReturn: SalesOrderInfo) => post<IDOrRefusal>('/salesreturnorderinfo', saleReturn),
  getSaleReturnOrderInfo: (orderID: number) => get<SalesOrderInfo>(`/salesreturnorderinfo/${orderID}`),
  postReturnTerms: (CustomerID: number, ProductIDs: readonly number[]) =>
    post<TermsWithoutSale[]>('/salesreturnorder/terms', { CustomerID, ProductIDs }),
  putSaleReturnOrderInfo: (saleReturn: SalesOrderInfo) => put<IDOrRefusal>('/salesreturnorderinfo', saleReturn),
  delSalesReturnOrder: (saleReturn: SalesOrderDeletion) => delObj('/salesreturnorderdelete', saleReturn),

  getSaleOrderPageListNew: (query: SalesOrderQuery) => post<SalesOrderPage>('/salesorder/statis/list/check', query),
  getSaleReturnOrderPageList: (query: CustomerOrderQuery) => post<SalesOrder[]>('/salesreturnorderspagelist', query),
  getSalesReturnOrderDataSum: (query: SalesSumQuery) => post<Pick<SalesOrder, 'TotalPriceFinal'>>('/sales/returnorder/datasum', query),
  getCollectionOrderDataSum: (query: SalesSumQuery) => post<Pick<CollectionOrder, 'Pay'>>('/sales/collectionorder/datasum', query),
  postSaleProduct: (storeID: number, query: ProductLineQuery) =>
    post<ProductHistoryLine[]>(`/saleorderproductofdetailspagelist/${storeID}`, query),
  postSaleReturnProduct: (storeID: number, query: ProductLineQuery) =>
    post<ProductHistoryLine[]>(`/salereturnorderproductofdetailspagelist/${storeID}`, query),
  /** The lines that one salesperson sold. */
  postSaleOrderProductDetailsPageList: (storeID: number, query: SalespersonLineQuery) =>
    post<SalespersonLine[]>(`/saleorderproduct/detaillist/${storeID}`, compactDates(query)),
  getSaleTagList: (query: PageQuery) => post<SalesLabel[]>('/saleslabelgetbypage', query),

  postExpressOrder: (note: Edited<ExpressOrder>) => post('/expressorder', note),
  putExpressOrder: (note: Edited<ExpressOrder>) => put('/expressorder', note),
  getExpressOrderId: (orderID: number) => get<ExpressOrder>(`/expressorder/${orderID}`),
  getExpressOrderById: (expressID: string) => get<ExpressOrder>(`/expressordergetbyexpressid/${encodePathSegment(expressID)}`),

  /** Returns the key for the link to the document. 203 = the document was already shared. */
  addtransmitpost: (order: SharedOrder) =>
    post<string>('/ordertransmitpost', { ...order, ViewPassword: order.ViewPassword && hexMD5(order.ViewPassword) }),
  getDebtSalesOrder: (query: DebtSalesOrderQuery) => post<DebtSalesOrder[]>('/salesorder/list/customerarrearage', query),
  /** The receipts that settled a sale. */
  getRelevancePayOrder: (orderID: number) => get<CollectionOrder[]>(`/otherincome/repaymentorderbysalesorder/${orderID}`),
}
