/*
 * Sends the requests for expense claims and for what a claim form needs: invoice types, clerks,
 * accounts and stored remarks. Each function hands on the server's reply as it is, and none goes
 * through the cached reads, so callers check the reply themselves.
 */
import type {
  ClaimCommonRemark, ExpensesClerk, ExpensesClerkQuery, ExpensesInvoice, ExpensesInvoiceQuery, ExpensesInvoiceType,
} from '#model/claim.ts'
import type { SettleAccount } from '#model/finance.ts'
import { del, get, post, put } from '#src/datas/http.ts'

export const httpExpenses = {
  allExpensesInvoiceTypeList: () => get<ExpensesInvoiceType[]>('/expenses/invoice/type/list/'),
  /** Also adds new types. */
  updateExpensesInvoiceType: (type: ExpensesInvoiceType) => put('/expenses/invoice/type/', type),
  delExpensesInvoiceType: (typeID: number) => del(`/expenses/invoice/type/${typeID}/`),
  createReimbursementDocuments: (claim: ExpensesInvoice) => post('/expenses/invoice/', claim),
  getBaoxiaoWorker: (query: ExpensesClerkQuery) => post<ExpensesClerk[]>('/expenses/clerk/pagelist/', query),
  /** Always reads from the server, so that the balances are up to date. */
  getSettleaccounts: () => get<SettleAccount[]>('/settleaccounts/'),
  getDesc: () => get<ClaimCommonRemark[]>('/expenses/eicomoondesc/list/'),
  removeDesc: (remarkID: number) => del(`/expenses/eicomoondesc/${remarkID}/`),
}

/**
 * Works on the same claims as `createReimbursementDocuments` above: that one creates a claim,
 * these list, change and delete it.
 */
export const httpBaoXiao = {
  // Only reads, although it is a POST: the query travels in the body.
  checkExpensesInvoiceList: (query: Partial<ExpensesInvoiceQuery>) => post<ExpensesInvoice[]>('/expenses/invoice/pagelist', query),
  updateReimbursementDocuments: (claim: ExpensesInvoice) => put('/expenses/invoice', claim),
  delExpensesInvoiceList: (claimID: number) => del(`/expenses/invoice/${claimID}/`),
}
