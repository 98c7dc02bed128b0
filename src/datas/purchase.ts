import type { PaymentOrder } from '#model/finance.ts'
import type { ProductHistoryLine, ProductLineQuery } from '#model/goods.ts'
import type {
  DebtPurchaseOrder, DebtPurchaseOrderQuery, PurchaseExpressFee, PurchaseOrder, PurchaseOrderDeletion, PurchaseOrderInfo,
  PurchaseOrderQuery, PurchaseReturnQuery, PurchaseSumQuery,
} from '#model/purchase.ts'
import type { IDOrRefusal } from '#model/reply.ts'
import type { ReserveOrderInfo } from '#model/reserve.ts'
import { delObj, get, post, put } from '#src/datas/http.ts'

export const httpPurchaseOrder = {
  getPurchaseOrderId: () => get<number>('/purchaseorderid'),
  postPurchaseOrder: (purchase: PurchaseOrderInfo) => post<IDOrRefusal>('/purchaseorder', purchase),
  getPurchaseOrderInfo: (orderID: number) => get<PurchaseOrderInfo>(`/purchaseorderinfo/${orderID}`),
  putPurchaseOrder: (purchase: PurchaseOrderInfo) => put<IDOrRefusal>('/purchaseorder', purchase),
  delPurchaseOrder: (purchase: PurchaseOrderDeletion) => delObj('/purchaseorder', purchase),

  getPurchaseReturnOrderId: () => get<number>('/purchasereturnorderid'),
  postPurchaseReturnOrder: (purchaseReturn: PurchaseOrderInfo) => post<IDOrRefusal>('/purchasereturnorder', purchaseReturn),
  getPurchaseReturnOrderInfo: (orderID: number) => get<PurchaseOrderInfo>(`/purchasereturnorderinfo/${orderID}`),
  putPurchaseReturnOrder: (purchaseReturn: PurchaseOrderInfo) => put<IDOrRefusal>('/purchasereturnorder', purchaseReturn),
  delPurchaseReturnOrder: (purchaseReturn: PurchaseOrderDeletion) => delObj('/purchasereturnorder', purchaseReturn),

  /** Saves a supplier's reservation as a purchase. */
  putPurchaseReserveOrder: (order: ReserveOrderInfo) => post<IDOrRefusal>('/salesreserveordertopurchaseorder', order),
  /** Returns the id of the fee. The fee is booked only when a purchase with this id is saved. */
  creatPurchaseExpressFee: (fee: PurchaseExpressFee) => post<IDOrRefusal>('/purchaseexpressfeepost', fee),
  getPurchaseExpressFee: (storeID: number, orderID: number) => get<PurchaseExpressFee[]>(`/purchaseexpressfeeget/${storeID}/${orderID}`),

  getPurchaseOrderPageList: (query: PurchaseOrderQuery) => post<PurchaseOrder[]>('/purchaseordersbypagedate/0', query),
  getPurchaseReturnOrderPageList: (query: PurchaseReturnQuery) => post<PurchaseOrder[]>('/purchasereturnorderspagelist', query),
  getPurchaseOrderDataSummarizing: (query: PurchaseSumQuery) =>
    post<Pick<PurchaseOrder, 'TotalPriceFinal'>>('/PurchaseOrderDataSummarizingGet', query),
  getPurchaseReturnOrderDataSum: (query: PurchaseSumQuery) =>
    post<Pick<PurchaseOrder, 'TotalPriceFinal'>>('/purchase/returnorder/datasum', query),
  getPaymentOrderDataSum: (query: PurchaseSumQuery) => post<Pick<PaymentOrder, 'Pay'>>('/purchase/paymentorder/datasum', query),
  postPurchaseProduct: (storeID: number, query: ProductLineQuery) =>
    post<ProductHistoryLine[]>(`/purchaseorderproductofdetailspagelist/${storeID}`, query),
  postPurchaseReturnProduct: (storeID: number, query: ProductLineQuery) =>
    post<ProductHistoryLine[]>(`/purchasereturnorderproductofdetailspagelist/${storeID}`, query),

  getSupplierDebtOrder: (query: DebtPurchaseOrderQuery) => post<DebtPurchaseOrder[]>('/purchaseorder/supplierdebt/orderlist', query),
  /** The purchases that a payment settled. */
  getPurchaseOrderByPaymentOrder: (paymentOrderID: number) => get<DebtPurchaseOrder[]>(`/purchaseorder/paymentorder/${paymentOrderID}`),
}
