import type {
  ClaimCommonRemark, ExpensesClerk, ExpensesClerkQuery, ExpensesInvoice, ExpensesInvoiceQuery, ExpensesInvoiceType,
} from '#model/claim.ts'
import type { SettleAccount } from '#model/finance.ts'
import { del, get, post, put } from '#src/datas/http.ts'

export const httpExpenses = {
  allExpensesInvoiceTypeList: () => get<ExpensesInvoiceType[]>('/expenses/invoice/type/list/'),
  /** Also saves a new one. */
  updateExpensesInvoiceType: (type: ExpensesInvoiceType) => put('/expenses/invoice/type/', type),
  delExpensesInvoiceType: (typeID: number) => del(`/expenses/invoice/type/${typeID}/`),
  createReimbursementDocuments: (claim: ExpensesInvoice) => post('/expenses/invoice/', claim),
  getBaoxiaoWorker: (query: ExpensesClerkQuery) => post<ExpensesClerk[]>('/expenses/clerk/pagelist/', query),
  /** Read afresh, so that the balances are true. */
  getSettleaccounts: () => get<SettleAccount[]>('/settleaccounts/'),
  getDesc: () => get<ClaimCommonRemark[]>('/expenses/eicomoondesc/list/'),
  removeDesc: (remarkID: number) => del(`/expenses/eicomoondesc/${remarkID}/`),
}

export const httpBaoXiao = {
  checkExpensesInvoiceList: (query: Partial<ExpensesInvoiceQuery>) => post<ExpensesInvoice[]>('/expenses/invoice/pagelist', query),
  updateReimbursementDocuments: (claim: ExpensesInvoice) => put('/expenses/invoice', claim),
  delExpensesInvoiceList: (claimID: number) => del(`/expenses/invoice/${claimID}/`),
}
