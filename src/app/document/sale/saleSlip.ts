import type { SaleSlip } from '#model/sales.ts'
import { sum } from '#src/utils/compute.ts'
import { formatDatetime } from '#src/utils/dates.ts'
import { changeTwoDecimal, formatNumber } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

/** `label` is translated where it is shown. */
export interface SlipRow {
  label: string
  value: string | number
}

export const headRows = ({ IsReturn, ShopName, OrderID, Operator, CustomerName, OrderDate }: SaleSlip): SlipRow[] => [
  { label: txt('商家'), value: ShopName },
  { label: txt('单号'), value: `${IsReturn ? 'XTD' : 'XSD'}${OrderID}` },
  { label: txt('siml_单据销售'), value: Operator },
  { label: txt('客户'), value: CustomerName },
  { label: txt('时间'), value: formatDatetime(OrderDate) },
]

export const formatTotalQuantity = ({ SaleOrderProducts: lines }: Pick<SaleSlip, 'SaleOrderProducts'>) =>
  formatNumber(sum(lines.map(({ Amount }) => Amount)))

export const formatDiscountRate = ({ TotalPrice, TotalPriceFinal }: Pick<SaleSlip, 'TotalPrice' | 'TotalPriceFinal'>) =>
  TotalPrice && TotalPriceFinal ? `${changeTwoDecimal(TotalPriceFinal / TotalPrice * 100)}%` : '100%'

export const totalRows = (slip: SaleSlip): SlipRow[] => [
  { label: slip.IsReturn ? txt('折后应退') : txt('折后应付'), value: changeTwoDecimal(slip.TotalPriceFinal) },
  { label: txt('折扣率'), value: formatDiscountRate(slip) },
  { label: txt('其他收入'), value: changeTwoDecimal(slip.SalesOtherIncome) },
  ...slip.ExpendTakenOff ? [{ label: txt('其他支出'), value: changeTwoDecimal(slip.ExpendTakenOff) }] : [],
  ...slip.EarnestPay ? [{ label: txt('本单扣除订金'), value: changeTwoDecimal(slip.EarnestPay) }] : [],
  { label: slip.IsReturn ? txt('本单实退') : txt('现金支付'), value: changeTwoDecimal(slip.Pay) },
  ...slip.Receipt
    ? [{ label: txt('收款单'), value: `SKD${slip.Receipt}${slip.ReceiptPay ? ` ${changeTwoDecimal(slip.ReceiptPay)}` : ''}` }]
    : [],
]

/** One row each for card and points, if they paid anything. */
export const memberPaymentRows = ({ CardPay, PointTransPrice }: Pick<SaleSlip, 'CardPay' | 'PointTransPrice'>): SlipRow[] =>
  [{ label: txt('会员卡扣款'), amount: CardPay }, { label: txt('积分抵扣'), amount: PointTransPrice }]
    .flatMap(({ label, amount }) => amount ? [{ label, value: changeTwoDecimal(amount) }] : [])
