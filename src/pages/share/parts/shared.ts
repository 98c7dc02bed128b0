import type { SaleSlip } from '#model/sales.ts'
import type { SaleView } from '#src/app/document/sale/saleView.ts'
import { paidByMember, type SlipRow } from '#src/app/document/sale/slip.ts'
import { MemberLevelName } from '#src/app/parties/memberLevels.ts'
import { linkFor } from '#src/runtime/settings.ts'
import { changeTwoDecimal, figureOf } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/written.ts'

/** A saved sale as its customer is to see it. */
export const slipOf = (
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

/** What the customer's membership had to do with the sale, and what card and points hold now, in the language of `say` and `detail`. */
export const memberRows = (
  { stored: { SalesOrder: order }, customer, memberSetting }: SaleView,
  say: (text: string) => string,
  detail = (name: string, value: string) => `${say(name)}:${value}`,
): SlipRow[] => {
  const { ISDiscount, ISPoint } = memberSetting ?? {}
  // Who is no member any more has still paid so.
  if (!customer.MemberLevel || !ISDiscount && !ISPoint) return paidByMember(order).map(({ label, value }) => ({ label: say(label), value }))
  return [
    { label: say(MemberLevelName[customer.MemberLevel - 1] ?? ''), value: detail(txt('余额'), changeTwoDecimal(customer.CardBalance ?? 0)) },
    ...ISPoint ? [{ label: say('剩余积分'), value: figureOf(customer.MemberPoints) }] : [],
    ...ISPoint || order.PointTransPrice ? [
      { label: `${say('扣除积分')} ${figureOf(order.PointPay)}`, value: detail(txt('抵扣金额'), figureOf(order.PointTransPrice)) },
    ] : [],
    ...ISDiscount || order.CardPay ? [{ label: say('会员卡扣款'), value: order.CardPay ? figureOf(order.CardPay) : changeTwoDecimal(0) }] : [],
    ...ISPoint ? [
      { label: say('本次消费获得积分'), value: !order.Point && order.PointTransPrice > 0 ? say('本次消费不赠送') : figureOf(order.Point) },
    ] : [],
  ]
}

/** The customers' page stands beside the store server. */
export const linkTo = (key: string) => linkFor(`checkOrder.html#${key}`)
