/*
 * Sends the requests for money that comes in and goes out: receipts from customers, payments,
 * transfers between accounts, and other income and expenses with their types. Documents are read
 * from and written to the server directly. Only the two lists of types are kept on the phone, each
 * under its own key; adding, changing or deleting a type drops the list it belongs to, and the
 * next read fetches it again.
 */
import type {
  AccountTransfer, AccountTransferQuery, CollectionOrder, ExpenditureType, FundOrderPage, FundOrderQuery, IncomeType, OtherExpenditure,
  OtherIncome, PaymentOrder, PaymentOrderQuery,
} from '#model/finance.ts'
import type { IDOrRefusal } from '#model/reply.ts'
import type { CustomerOrderQuery, DebtSalesOrder } from '#model/sales.ts'
import { createCachedRead, sendAndDropCache } from '#src/datas/cache.ts'
import { del, get, post, put } from '#src/datas/http.ts'

/**
 * Both entries are arrays of objects, which is what lets the cache take them as list keys. They
 * have no time stamp beside them, so a stored list of types doesn't expire by age: it serves until
 * a forced read replaces it or a change made on this phone drops it.
 */
declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    incomeTypes: IncomeType[]
    expenseTypes: ExpenditureType[]
  }
}

export const httpFinance = {
  getCollectionorderID: () => get<number>('/collectionorderid'),
  postCollectionOrder: (receipt: CollectionOrder) => post<IDOrRefusal>('/collectionorder', receipt),
  getCollectionOrder: (orderID: number) => get<CollectionOrder>(`/collectionorder/${orderID}`),
  // Creating and changing share one path and differ by the method. Either may be refused by the
  // server, so look at the reply before taking its data for an ID.
  putCollectionOrder: (receipt: CollectionOrder) => put<IDOrRefusal>('/collectionorder', receipt),
  delCollectionOrder: (orderID: number) => del(`/collectionorder/${orderID}`),
  /** The sales that a receipt settled. */
  getRelevanceSalesOrder: (orderID: number) => get<DebtSalesOrder[]>(`/salesorderbyrepaymentorder/${orderID}`),
  postCollectionOrdersGetByDate: (query: CustomerOrderQuery) => post<CollectionOrder[]>('/collectionordersgetbydate', query),

  getPaymentOrderID: () => get<number>('/paymentorderid'),
  postPaymentOrder: (payment: PaymentOrder) => post<IDOrRefusal>('/paymentorder', payment),
  getPaymentOrder: (orderID: number) => get<PaymentOrder>(`/paymentorder/${orderID}`),
  putPaymentOrder: (payment: PaymentOrder) => put<IDOrRefusal>('/paymentorder', payment),
  delPaymentOrder: (orderID: number) => del(`/paymentorder/${orderID}`),
  /** The payment that settled a purchase. */
  getPaymentOrderPurchaseOrder: (purchaseOrderID: number) => get<PaymentOrder>(`/paymentorder/purchaseorderid/${purchaseOrderID}`),
  postPaymentOrdersGetByDate: (query: PaymentOrderQuery) => post<PaymentOrder[]>('/paymentordersgetbydate', query),

  postAccounttransfer: (transfer: AccountTransfer) => post('/accounttransfer', transfer),
  postAccountTransfers: (query: AccountTransferQuery) => post<AccountTransfer[]>('/accounttransfers', query),
}

export const httpOtherIncome = {
  getOtherIncomeId: () => get<number>('/otherincomeid'),
  createOtherIncome: (income: OtherIncome) => post<IDOrRefusal>('/otherincome', income),
  /** Returns the document, not its type. */
  getIncomeTypeByOrderId: (orderID: number) => get<OtherIncome>(`/otherincomegetbyorderid/${orderID}`),
  updateOtherIncome: (income: OtherIncome) => put<IDOrRefusal>('/otherincome', income),
  delOtherIncome: (orderID: number) => del(`/otherincome/${orderID}`),
  // `OrderType` is sent twice, as the end of the path and within the body, so it must be set in
  // the query.
  getInComeOrExpensPageList: (query: FundOrderQuery) =>
    post<FundOrderPage>(`/incomeandexpenses/orders/statis/search/${query.OrderType}`, query),

  getIncomeTypes: createCachedRead('incomeTypes', '/incometypes'),
  // The request is already under way when the helper gets it, and the copy is dropped only after
  // the reply. Until then an unforced read can still return the old types.
  createIncomeType: (type: IncomeType) => sendAndDropCache('incomeTypes', post('/incometype', type)),
  updateIncomeType: (type: IncomeType) => sendAndDropCache('incomeTypes', put('/incometype', type)),
  // The list is dropped even if the server declines to delete the type; the next read then simply
  // brings the same types back.
  delIncomeType: (typeID: number) => sendAndDropCache('incomeTypes', del(`/incometype/${typeID}`)),
}

/**
 * Built like the income group above, but with its own storage key, so a change to the expense
 * types leaves the stored income types in place.
 */
export const httpOtherExpense = {
  getOtherExpenseId: () => get<number>('/otherexpenditureid'),
  createOtherExpense: (expense: OtherExpenditure) => post<IDOrRefusal>('/otherexpenditure', expense),
  /** Returns the document, not its type. */
  getExpenseTypeByOrderId: (orderID: number) => get<OtherExpenditure>(`/otherexpendituregetbyorderid/${orderID}`),
  updateOtherExpense: (expense: OtherExpenditure) => put<IDOrRefusal>('/otherexpenditure', expense),
  delOtherExpense: (orderID: number) => del(`/otherexpenditure/${orderID}`),

  getExpenseTypes: createCachedRead('expenseTypes', '/expendituretypes'),
  createExpenseType: (type: ExpenditureType) => sendAndDropCache('expenseTypes', post('/expendituretype', type)),
  updateExpenseType: (type: ExpenditureType) => sendAndDropCache('expenseTypes', put('/expendituretype', type)),
  delExpenseType: (typeID: number) => sendAndDropCache('expenseTypes', del(`/expendituretype/${typeID}`)),
}
