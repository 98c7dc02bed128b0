import type { PurchaseOrder } from './purchase.ts'
import { cents } from './rounding.ts'
import type { SalesOrder } from './sales.ts'

/** The fields of a sale that tell how much of it is unpaid. */
export type SaleAmounts = Pick<
  SalesOrder,
  'TotalPriceFinal' | 'Pay' | 'CardPay' | 'PointTransPrice' | 'SalesOtherIncome' | 'ExpendTakenOff' | 'EarnestPay'
>

const calculateTotalLessPayments = (
  { TotalPriceFinal, SalesOtherIncome = 0, ExpendTakenOff = 0, Pay, CardPay, PointTransPrice, EarnestPay = 0 }: SaleAmounts,
) => cents(TotalPriceFinal + SalesOtherIncome - ExpendTakenOff - Pay - CardPay - PointTransPrice - EarnestPay)

/** Lists of unpaid sales, receipts and the customer's debt all use this amount. */
export const unpaidSaleAmount = (sale: SaleAmounts) => Math.max(0, calculateTotalLessPayments(sale))

export const overpaidAmount = (sale: SaleAmounts) => Math.max(0, -calculateTotalLessPayments(sale))

/**
 * In old sales, a part of the store's own costs was deducted from the customer's total (`previousDeduction`). A
 * corrected sale keeps this deduction, but at most the costs, and at most the unpaid amount.
 */
export const ownCostsDeductedFromTotal = (editedSale: SaleAmounts & Pick<SalesOrder, 'SalesOtherExpend'>, previousDeduction = 0) =>
  Math.min(previousDeduction, editedSale.SalesOtherExpend ?? 0, unpaidSaleAmount({ ...editedSale, ExpendTakenOff: 0 }))

export const unpaidPurchaseAmount = (
  { TotalPriceFinal, SalesOtherIncome = 0, Pay }: Pick<PurchaseOrder, 'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay'>,
) => cents(TotalPriceFinal + SalesOtherIncome - Pay)

/**
 * The amount that a receipt or payment needs to settle documents: their whole `unpaidAmount`, but at most the party's whole
 * debt (`partyDebt`). The party's credit covers the rest.
 */
export const amountNeededToSettle = (unpaidAmount: number, partyDebt = Infinity) => Math.min(unpaidAmount, Math.max(0, partyDebt))

/**
 * All money paid for a document: with the document itself, and by the receipt or payment that has settled it, which covered
 * the whole `OpenAmount`.
 */
export const amountPaidInMoney = ({ Pay, OpenAmount = 0 }: Pick<SalesOrder | PurchaseOrder, 'Pay' | 'OpenAmount'>, isOpenAmountPaid: boolean) =>
  isOpenAmountPaid ? cents(Pay + OpenAmount) : Pay
