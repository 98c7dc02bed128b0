import type { DocumentTypeCode } from '#model/document.ts'
import type { IncomeExpenseOrder } from '#model/finance.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import type { Path, Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'

/** What a list of incomes, of expenses or of an account's movements says of a document that moved money. */
export type MoneyRow = Pick<IncomeExpenseOrder, 'OrderType' | 'OrderID'> & Partial<IncomeExpenseOrder>

type Way = (row: MoneyRow) => Url

const to = (path: Path, parameter = 'orderID'): Way => ({ OrderID }) => pageUrl(path, { [parameter]: OrderID })
const fund = (path: Path): Way => ({ OrderID, OrderType }) => pageUrl(path, { id: OrderID, type: OrderType })

const purchase = to('/pages/detail/purchases/purchaseOrder/purchaseOrder')
const express = to('/pages/index/billing/express', 'orderId')

/** A recharge isn't read again: its page shows what the row says. There, `Counterparty` is the account. */
const recharge: Way = row => {
  storage.set('detailOrder', { ...row, personName: row.name, SettleAccountID: row.Counterparty })
  return '/pages/personal/pages/personal/memberSetting/memberRecharge?type=CZD'
}

const ways: Partial<Record<DocumentTypeCode, Way>> = {
  XSD: to('/pages/detail/sales/saleOrder/saleOrder'),
  XTD: to('/pages/detail/sales/returnOrder/returnOrder'),
  SKD: to('/pages/detail/sales/salePayment/salePayment'),
  JHD: purchase,
  JTD: to('/pages/detail/purchases/returnOrder/returnOrder'),
  FKD: to('/pages/detail/purchases/salePayment/salePayment'),
  CGYF: purchase,
  KDD: express,
  XSDD: ({ OrderID }) => pageUrl('/pages/index/orderList/crud/orderInfo', { id: OrderID, status: 0 }),
  CZD: recharge,
  SRD: fund('/pages/detail/funds/income/income'),
  ZCD: fund('/pages/detail/funds/expense/expense'),
  // Only what was paid back has moved money.
  BX: ({ OrderID }) => pageUrl('/pages/detail/baoxiao/yibaoxiao/yibaoxiao', { info: JSON.stringify({ ID: OrderID }) }),
  DBD: to('/pages/warehouse/allocationDetail/allocationDetail'),
  ZC: to('/pages/assemble/assembleInfo/assembleInfo', 'assembleID'),
}

/** Returns stand in lists of money under the code of what they give back; deposits and freight have others than their documents. */
const returnCodes: Partial<Record<DocumentTypeCode, DocumentTypeCode>> = { XSD: 'XTD', JHD: 'JTD' }
const ownCodes: Partial<Record<DocumentTypeCode, DocumentTypeCode>> = { YDD: 'XSDD', XSYF: 'KDD', XSYFD: 'KDD' }

const codeOf = ({ OrderType, IsReturn }: MoneyRow) => IsReturn && returnCodes[OrderType] || (ownCodes[OrderType] ?? OrderType)

/** The number of a document as it is printed. */
export const numberOf = (row: MoneyRow) => `${codeOf(row)}${row.OrderID}`

const wayOf = (row: MoneyRow) => ways[codeOf(row)]

/** Whether a row of money has a document to open. */
export const hasDocument = (row: MoneyRow) => wayOf(row) !== undefined

/** Opens the document of a row of money, wherever such a row stands. */
export const openMoneyRow = (row: MoneyRow) => {
  const way = wayOf(row)
  if (way) navigateTo(way(row))
}
