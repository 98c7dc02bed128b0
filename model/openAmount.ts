import { cents } from './rounding.ts'
import type { SalesOrder } from './sales.ts'

/** What of a sale decides whether it is paid. */
export type SaleAmounts = Pick<SalesOrder, 'TotalPriceFinal' | 'Pay' | 'CardPay' | 'PointTransPrice' | 'SalesOtherIncome' | 'SalesOtherExpend' | 'EarnestPay'>

/** What the customer still owes of a sale: unpaid lists, receipts and the customer's balance all go by it. */
export const openAmount = ({ TotalPriceFinal, SalesOtherIncome = 0, SalesOtherExpend = 0, Pay, CardPay, PointTransPrice, EarnestPay = 0 }: SaleAmounts) =>
  Math.max(0, cents(TotalPriceFinal + SalesOtherIncome - SalesOtherExpend - Pay - CardPay - PointTransPrice - EarnestPay))
