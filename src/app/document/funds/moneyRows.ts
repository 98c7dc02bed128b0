import type { DocumentTypeCode } from '#model/document.ts'
import type { IncomeExpenseOrder } from '#model/finance.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import type { Path, Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'

/** What a list of incomes, of expenses or of an account's movements says of a document that moved money. */
export type MoneyRow = Pick<IncomeExpenseOrder, 'OrderType' | 'OrderID'> & Partial<IncomeExpenseOrder>

type UrlBuilder = (row: MoneyRow) => Url

const urlWithID = (path: Path, parameter = 'orderID'): UrlBuilder => ({ OrderID }) => pageUrl(path, { [parameter]: OrderID })
const urlWithIDAndType = (path: Path): UrlBuilder => ({ OrderID, OrderType }) => pageUrl(path, { id: OrderID, type: OrderType })

const purchase = urlWithID('/pages/detail/purchases/purchaseOrder/purchaseOrder')
const express = urlWithID('/pages/index/billing/express', 'orderId')

/** A recharge isn't read again: its page shows what the row says. There, `Counterparty` is the account. */
const recharge: UrlBuilder = row => {
  storage.set('detailOrder', { ...row, personName: row.name, SettleAccountID: row.Counterparty })
  return '/pages/personal/pages/personal/memberSetting/memberRecharge?type=CZD'
}

const urlBuilders: Partial<Record<DocumentTypeCode, UrlBuilder>> = {
  XSD: urlWithID('/pages/detail/sales/saleOrder/saleOrder'),
  XTD: urlWithID('/pages/detail/sales/returnOrder/returnOrder'),
  SKD: urlWithID('/pages/detail/sales/salePayment/salePayment'),
  JHD: purchase,
  JTD: urlWithID('/pages/detail/purchases/returnOrder/returnOrder'),
  FKD: urlWithID('/pages/detail/purchases/salePayment/salePayment'),
  CGYF: purchase,
  KDD: express,
  XSDD: ({ OrderID }) => pageUrl('/pages/index/orderList/crud/orderInfo', { id: OrderID, status: 0 }),
  CZD: recharge,
  SRD: urlWithIDAndType('/pages/detail/funds/income/income'),
  ZCD: urlWithIDAndType('/pages/detail/funds/expense/expense'),
  // Only what was paid back has moved money.
  BX: ({ OrderID }) => pageUrl('/pages/detail/baoxiao/yibaoxiao/yibaoxiao', { info: JSON.stringify({ ID: OrderID }) }),
  DBD: urlWithID('/pages/warehouse/allocationDetail/allocationDetail'),
  ZC: urlWithID('/pages/assemble/assembleInfo/assembleInfo', 'assembleID'),
}

/** Returns stand in lists of money under the code of what they give back; deposits and freight have others than their documents. */
const returnCodes: Partial<Record<DocumentTypeCode, DocumentTypeCode>> = { XSD: 'XTD', JHD: 'JTD' }
const parentDocumentCodes: Partial<Record<DocumentTypeCode, DocumentTypeCode>> = { YDD: 'XSDD', XSYF: 'KDD', XSYFD: 'KDD' }

const documentCode = ({ OrderType, IsReturn }: MoneyRow) =>
  IsReturn && returnCodes[OrderType] || (parentDocumentCodes[OrderType] ?? OrderType)

/** The number of a document as it is printed. */
export const documentNumber = (row: MoneyRow) => `${documentCode(row)}${row.OrderID}`

const findUrlBuilder = (row: MoneyRow) => urlBuilders[documentCode(row)]

/** Whether a row of money has a document to open. */
export const hasDocument = (row: MoneyRow) => findUrlBuilder(row) !== undefined

/** Opens the document of a row of money, wherever such a row stands. */
export const openMoneyRow = (row: MoneyRow) => {
  const buildUrl = findUrlBuilder(row)
  if (buildUrl) navigateTo(buildUrl(row))
}
