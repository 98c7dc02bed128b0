import type { DocumentTypeCode } from '#model/document.ts'
import type { IncomeExpenseOrder } from '#model/finance.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import type { Path, Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'

/** A document that moved money, as a row in the lists of income, expenses and account movements. */
export type MoneyRow = Pick<IncomeExpenseOrder, 'OrderType' | 'OrderID'> & Partial<IncomeExpenseOrder>

type UrlBuilder = (row: MoneyRow) => Url

const urlWithID = (path: Path, parameter = 'orderID'): UrlBuilder => ({ OrderID }) => pageUrl(path, { [parameter]: OrderID })
const urlWithIDAndType = (path: Path): UrlBuilder => ({ OrderID, OrderType }) => pageUrl(path, { id: OrderID, type: OrderType })

const purchase = urlWithID('/pages/detail/purchases/purchaseOrder/purchaseOrder')
const express = urlWithID('/pages/index/billing/express', 'orderId')

/**
 * The page of a card recharge shows this row instead of reading the document. In such a row, `Counterparty` is the id of the
 * payment account.
 */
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
  // Only paid expense claims move money, so this opens the page for paid ones.
  BX: ({ OrderID }) => pageUrl('/pages/detail/baoxiao/yibaoxiao/yibaoxiao', { info: JSON.stringify({ ID: OrderID }) }),
  DBD: urlWithID('/pages/warehouse/allocationDetail/allocationDetail'),
  ZC: urlWithID('/pages/assemble/assembleInfo/assembleInfo', 'assembleID'),
}

/**
 * Rows for returns have the code of a sale or purchase, and rows for deposits and freight have codes of their own. These
 * tables give the code of the document to open.
 */
const returnCodes: Partial<Record<DocumentTypeCode, DocumentTypeCode>> = { XSD: 'XTD', JHD: 'JTD' }
const parentDocumentCodes: Partial<Record<DocumentTypeCode, DocumentTypeCode>> = { YDD: 'XSDD', XSYF: 'KDD', XSYFD: 'KDD' }

const documentCode = ({ OrderType, IsReturn }: MoneyRow) =>
  IsReturn && returnCodes[OrderType] || (parentDocumentCodes[OrderType] ?? OrderType)

/** With its letters, as it is printed: XSD7. */
export const documentNumber = (row: MoneyRow) => `${documentCode(row)}${row.OrderID}`

const findUrlBuilder = (row: MoneyRow) => urlBuilders[documentCode(row)]

export const hasDocument = (row: MoneyRow) => findUrlBuilder(row) !== undefined

export const openMoneyRow = (row: MoneyRow) => {
  const buildUrl = findUrlBuilder(row)
  if (buildUrl) navigateTo(buildUrl(row))
}
