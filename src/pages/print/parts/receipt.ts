import { isWalkIn } from '#model/customer.ts'
import type { PrintableDocument } from '#model/document.ts'
import type { MemberSetting } from '#model/member.ts'
import { ReceiptField, defaultReceipt, type PrintType, type ReceiptTemplate } from '#model/print.ts'
import type { Store } from '#model/store.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { changeTwoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

/** A document, with everything else that its print slip shows. */
export interface Receipt extends PrintOrderInfo {
  /** Missing until the server has replied. */
  storeInfo?: Pick<Store, 'ShopName' | 'Tel' | 'Address'>
  memberSetting?: Pick<MemberSetting, 'ISPoint' | 'ISDiscount'>
  /** The operator's name. */
  UserName: string
  accountName: string
  /** Stored path of the account's payment QR code; empty if it has none. */
  QRCode: string
  /** The unpaid amount of this document. */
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

/** The letters before the number of a return, which differ from its `orderType`. */
const returnCodes: Partial<Record<string, string>> = { TXSD: 'XTD', TJHD: 'JTD' }
export const documentNumber = ({ orderType, order }: PrintOrderInfo) => `${returnCodes[orderType] ?? orderType}${order.OrderID}`

/** The default closing line is translated. One that the store has entered is printed unchanged. */
export const isDefaultFoot = (foot: string) => foot === defaultReceipt.printFoot

/** Entries that only print slips for customers have. */
export const customerOnlyFields: number[] = [
  ReceiptField.express, ReceiptField.cardPay, ReceiptField.pointPay, ReceiptField.otherIncome, ReceiptField.otherExpend,
  ReceiptField.customerAddress, ReceiptField.customerPhone,
]

/** The store's template without the entries that don't apply to this document, such as a debt of 0. */
export const withoutUnusedEntries = (receipt: Receipt, template: ReceiptTemplate): ReceiptTemplate => {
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
 * How much returned products have reduced a debt. The print slip of the return shows this, and so does that of the
 * sale or purchase. Walk-in customers and suppliers have no debt.
 */
const amountDeductedForReturns = (receipt: Receipt) => {
  const { CustomerID = 0, SupplierID = 0, Returned } = receipt.order
  if (receipt.isReturn !== '1') return Returned
  return isWalkIn(isPurchase(receipt) ? SupplierID : CustomerID) ? 0 : receipt.arrears
}

/**
 * Entries that no template contains: fees that a supplier charges, and what has paid a part of the document, such as a
 * deposit, returned products, or the receipt or payment that settled it.
 */
const partPaymentEntries = (receipt: Receipt) => {
  const { EarnestPay, SalesOtherIncome, SettledBy } = receipt.order
  const returned = amountDeductedForReturns(receipt)
  return [
    ...receipt.orderType === 'JHD' && SalesOtherIncome ? [{ name: txt('费用'), value: changeTwoDecimal(SalesOtherIncome) }] : [],
    ...EarnestPay ? [{ name: txt('本单扣除订金'), value: changeTwoDecimal(EarnestPay) }] : [],
    ...returned ? [{ name: txt('退货抵扣'), value: changeTwoDecimal(returned) }] : [],
    ...SettledBy ? [{ name: isPurchase(receipt) ? txt('付款单') : txt('收款单'), value: SettledBy }] : [],
  ]
}

/** The selected entries of a template, with their values. `partPaymentEntries` always come before the paid amount. */
export const createReceiptEntries = (
  receipt: Receipt,
  { printContent }: ReceiptTemplate,
  fields: readonly ReceiptField[],
  values: Partial<Record<ReceiptField, string>>,
) => fields.flatMap(field => [
  ...field === ReceiptField.paid ? partPaymentEntries(receipt) : [],
  { name: printContent[field]?.name ?? '', value: values[field] ?? '' },
])

/** Values that are the same on paper and in the preview. */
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
