import { isWalkIn } from '#model/customer.ts'
import type { PrintableDocument } from '#model/document.ts'
import type { MemberSetting } from '#model/member.ts'
import { ReceiptField, defaultReceipt, type PrintType, type ReceiptTemplate } from '#model/print.ts'
import type { Store } from '#model/store.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { changeTwoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

/** A document with all that its receipt says. */
export interface Receipt extends PrintOrderInfo {
  /** The store; nothing until it was read. */
  storeInfo?: Pick<Store, 'ShopName' | 'Tel' | 'Address'>
  memberSetting?: Pick<MemberSetting, 'ISPoint' | 'ISDiscount'>
  /** Who made the document. */
  UserName: string
  accountName: string
  /** The stored path of the account's payment code; empty when it has none. */
  QRCode: string
  /** What this document left open. */
  arrears: number
  currentDate: string
}

export const templateTypes: Record<PrintableDocument, PrintType> = {
  XSD: 'SaleOrder',
  TXSD: 'SaleReturnOrder',
  JHD: 'PurchaseOrder',
  TJHD: 'PurchaseReturnOrder',
  XSDD: 'ReserveOrder',
}

export const isPurchase = ({ orderType }: Pick<PrintOrderInfo, 'orderType'>) => orderType === 'JHD' || orderType === 'TJHD'

/** Papers know returns by other letters than their numbers have. */
const returnCodes: Partial<Record<string, string>> = { TXSD: 'XTD', TJHD: 'JTD' }
export const documentNumber = ({ orderType, order }: PrintOrderInfo) => `${returnCodes[orderType] ?? orderType}${order.OrderID}`

/** The closing words that every store has from the start are said in the person's language, its own ones as they were typed. */
export const isDefaultFoot = (foot: string) => foot === defaultReceipt.printFoot

/** What only customers' documents say. */
export const customerOnlyFields: number[] = [
  ReceiptField.express, ReceiptField.cardPay, ReceiptField.pointPay, ReceiptField.otherIncome, ReceiptField.otherExpend,
  ReceiptField.customerAddress, ReceiptField.customerPhone,
]

/** The store's template without the entries that have nothing to say about this document. */
export const templateFor = (receipt: Receipt, template: ReceiptTemplate): ReceiptTemplate => {
  const { order, arrears, memberSetting } = receipt
  const isReturn = receipt.isReturn === '1'
  const hasMembers = Boolean(memberSetting?.ISPoint || memberSetting?.ISDiscount)
  const isIdle: Partial<Record<number, boolean>> = {
    [ReceiptField.otherIncome]: isReturn || Number(order.SalesOtherIncome) === 0,
    [ReceiptField.otherExpend]: !order.ExpendTakenOff,
    [ReceiptField.totalDebt]: !order.AccumulativeArrears,
    [ReceiptField.debt]: isReturn || arrears === 0,
    [ReceiptField.cardPay]: !hasMembers && !order.CardPay,
    [ReceiptField.pointPay]: !hasMembers && !order.PointTransPrice,
  }
  const printContent = template.printContent.map((entry, index) =>
    isIdle[index] || isPurchase(receipt) && customerOnlyFields.includes(index) ? { ...entry, selected: 0 as const } : entry)
  return { ...template, printContent }
}

/**
 * What a return took off the debt: its own paper says it as that of the document from which the goods came back.
 * The counter's parties have no debt.
 */
const returnDeduction = (receipt: Receipt) => {
  const { CustomerID = 0, SupplierID = 0, Returned } = receipt.order
  if (receipt.isReturn !== '1') return Returned
  return isWalkIn(isPurchase(receipt) ? SupplierID : CustomerID) ? 0 : receipt.arrears
}

/**
 * What a supplier asks for beside the goods, and what else has paid a document:
 * a reservation's deposit, its returns, and what settled it.
 */
const extraPaymentEntries = (receipt: Receipt) => {
  const { EarnestPay, SalesOtherIncome, SettledBy } = receipt.order
  const returned = returnDeduction(receipt)
  return [
    ...receipt.orderType === 'JHD' && SalesOtherIncome ? [{ name: txt('费用'), value: changeTwoDecimal(SalesOtherIncome) }] : [],
    ...EarnestPay ? [{ name: txt('本单扣除订金'), value: changeTwoDecimal(EarnestPay) }] : [],
    ...returned ? [{ name: txt('退货抵扣'), value: changeTwoDecimal(returned) }] : [],
    ...SettledBy ? [{ name: isPurchase(receipt) ? txt('付款单') : txt('收款单'), value: SettledBy }] : [],
  ]
}

/**
 * Entries of a template with what they say.
 * What else is asked for, and has paid, stands before what was paid in money, in every template.
 */
export const entriesOf = (
  receipt: Receipt,
  { printContent }: ReceiptTemplate,
  fields: readonly ReceiptField[],
  values: Partial<Record<ReceiptField, string>>,
) => fields.flatMap(field => [
  ...field === ReceiptField.paid ? extraPaymentEntries(receipt) : [],
  { name: printContent[field]?.name ?? '', value: values[field] ?? '' },
])

/** What the entries say on the paper and in its preview alike. */
export const valuesOf = ({ order, accountName, arrears, currentDate, storeInfo }: Receipt): Partial<Record<ReceiptField, string>> => ({
  [ReceiptField.discounted]: changeTwoDecimal(order.TotalPriceFinal),
  [ReceiptField.otherIncome]: changeTwoDecimal(order.SalesOtherIncome ?? 0),
  [ReceiptField.otherExpend]: changeTwoDecimal(order.ExpendTakenOff ?? 0),
  [ReceiptField.cardPay]: changeTwoDecimal(order.CardPay ?? 0),
  [ReceiptField.pointPay]: changeTwoDecimal(order.PointTransPrice ?? 0),
  [ReceiptField.paid]: changeTwoDecimal(order.Pay ?? 0),
  [ReceiptField.account]: accountName,
  [ReceiptField.debt]: changeTwoDecimal(arrears),
  [ReceiptField.printTime]: currentDate,
  [ReceiptField.storePhone]: storeInfo?.Tel ?? '',
  [ReceiptField.storeAddress]: storeInfo?.Address ?? '',
})
