import type { SaleSlip } from '#model/sales.ts'
import type { SaleView } from '#src/app/document/sale/saleView.ts'
import { memberPaymentRows, type SlipRow } from '#src/app/document/sale/saleSlip.ts'
import { MemberLevelName } from '#src/app/parties/memberLevels.ts'
import { urlForOtherPhones } from '#src/runtime/settings.ts'
import { changeTwoDecimal, formatNumber } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

/** A saved sale in the form in which its customer sees it. */
export const toSaleSlip = (
  { stored: { SalesOrder: order }, saleShipment, relevancePayOrder: [receipt] }: SaleView,
  ShopName: string,
): SaleSlip => {
  const {
    OrderID, CustomerName, OrderDate, TotalPrice, TotalPriceFinal,
    SalesOtherIncome = 0, ExpendTakenOff = 0, CardPay, PointTransPrice, EarnestPay, Pay,
  } = order
  return {
    IsReturn: 0, ShopName, Operator: order.OperatorName ?? '', OrderID, CustomerName, OrderDate, TotalPrice, TotalPriceFinal,
    SalesOtherIncome, ExpendTakenOff, CardPay, PointTransPrice, EarnestPay, Pay,
    Receipt: receipt?.OrderID ?? 0, ReceiptPay: receipt && !receipt.HasCredit ? order.OpenAmount ?? 0 : 0,
    SaleOrderProducts: saleShipment.items.map(({ ProductName, ProductPic, Spec, count, price, goodsMoney, unitName = '' }) =>
      ({ ProductName, ProductPic, Spec, Amount: count, Price: price, TotalPrice: goodsMoney, UnitName: unitName })),
  }
}

/** What the member's card and points have paid for a sale, and what is left of them now. `translate` and `detail` set the language. */
export const cardAndPointsRows = (
  { stored: { SalesOrder: order }, customer, memberSetting }: SaleView,
  translate: (text: string) => string,
  detail = (name: string, value: string) => `${translate(name)}:${value}`,
): SlipRow[] => {
  const { ISDiscount, ISPoint } = memberSetting ?? {}
  // The customer may no longer be a member, but card or points have still paid for this sale.
  if (!customer.MemberLevel || !ISDiscount && !ISPoint) return memberPaymentRows(order).map(
    ({ label, value }) => ({ label: translate(label), value }),
  )
  return [
    { label: translate(MemberLevelName[customer.MemberLevel - 1] ?? ''), value: detail(txt('余额'), changeTwoDecimal(customer.CardBalance ?? 0)) },
    ...ISPoint ? [{ label: translate('剩余积分'), value: formatNumber(customer.MemberPoints) }] : [],
    ...ISPoint || order.PointTransPrice ? [
      { label: `${translate('扣除积分')} ${formatNumber(order.PointPay)}`, value: detail(txt('抵扣金额'), formatNumber(order.PointTransPrice)) },
    ] : [],
    ...ISDiscount || order.CardPay ? [{ label: translate('会员卡扣款'), value: order.CardPay ? formatNumber(order.CardPay) : changeTwoDecimal(0) }] : [],
    ...ISPoint ? [
      { label: translate('本次消费获得积分'), value: !order.Point && order.PointTransPrice > 0 ? translate('本次消费不赠送') : formatNumber(order.Point) },
    ] : [],
  ]
}

/** The page for customers is on the store server. */
export const sharedSaleUrl = (key: string) => urlForOtherPhones(`checkOrder.html#${key}`)
