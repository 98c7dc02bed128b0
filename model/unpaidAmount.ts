import type { PurchaseOrder } from './purchase.ts'
import { cents } from './rounding.ts'
import type { SalesOrder } from './sales.ts'

/** What of a sale decides whether it is paid. */
export type SaleAmounts = Pick<
  SalesOrder,
  'TotalPriceFinal' | 'Pay' | 'CardPay' | 'PointTransPrice' | 'SalesOtherIncome' | 'ExpendTakenOff' | 'EarnestPay'
>

const saleBalance = (
  { TotalPriceFinal, SalesOtherIncome = 0, ExpendTakenOff = 0, Pay, CardPay, PointTransPrice, EarnestPay = 0 }: SaleAmounts,
) => cents(TotalPriceFinal + SalesOtherIncome - ExpendTakenOff - Pay - CardPay - PointTransPrice - EarnestPay)

/** What the customer still owes of a sale: unpaid lists, receipts and the customer's balance all go by it. */
export const unpaidSaleAmount = (sale: SaleAmounts) => Math.max(0, saleBalance(sale))

/** How much more was paid for a sale than it asks for. */
export const overpaidAmount = (sale: SaleAmounts) => Math.max(0, -saleBalance(sale))

/** How much of the store's own cost a corrected sale goes on taking off: no more than there is of it, nor than would be owed. */
export const expendTakenOffAfterEdit = (order: SaleAmounts & Pick<SalesOrder, 'SalesOtherExpend'>, before = 0) =>
  Math.min(before, order.SalesOtherExpend ?? 0, unpaidSaleAmount({ ...order, ExpendTakenOff: 0 }))

/** What the store still owes of a purchase. */
export const unpaidPurchaseAmount = (
  { TotalPriceFinal, SalesOtherIncome = 0, Pay }: Pick<PurchaseOrder, 'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay'>,
) => cents(TotalPriceFinal + SalesOtherIncome - Pay)

/**
 * What a receipt or payment asks for to settle documents: what they leave `open` together, but no more than their party owes in all.
 * Credit covers the rest.
 */
export const amountToSettle = (open: number, owed = Infinity) => Math.min(open, Math.max(0, owed))

/** What was paid in money: with the document, and by the receipt or payment that settled it, which paid all that was open. */
export const paidInMoney = ({ Pay, OpenAmount = 0 }: Pick<SalesOrder | PurchaseOrder, 'Pay' | 'OpenAmount'>, isSettled: boolean) =>
  isSettled ? cents(Pay + OpenAmount) : Pay
