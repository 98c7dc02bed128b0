import type { ReserveOrder, ReserveOrderProduct } from '#model/reserve.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { memberRate, settled, withItemsAt, withLines } from '#src/app/document/amounts.ts'
import { deliveryTerms, pendingOf, type Delivery, type ReservedLine } from '#src/app/document/reserve/delivery.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from '#src/app/document/forms.ts'
import { withMoney } from '#src/app/document/lines.ts'
import { salesOrderInfo } from '#src/app/document/sale/saleRecords.ts'
import type { Choices } from '#src/app/document/records.ts'
import { owingLabel } from '#src/app/document/sale/savedSale.ts'
import { WalkInRetailCustomer } from '#src/app/parties/walkIns.ts'
import { copy } from '#src/utils/lists.ts'

/** Reserved goods on their way to the customer: what was handed over, and the sale that it becomes. */
export interface DeliveryForm extends Omit<Delivery, 'remark' | 'operatorId'> {
  form: GoodsForm
  /** The form before anything was typed. */
  start: GoodsForm
  /** What is known of the sale: it is saved, or it went to the store server and no answer came. */
  sale?: 'saved' | 'unanswered'
}

const nothing: Delivery = { orderId: 0, customer: WalkInRetailCustomer, list: [], RemainEarnestMoney: 0, remark: '', operatorId: 0, accountId: 0 }

/** The goods at the rate of the customer's level, paid by deposit and card as far as these reach. Without a hand-over there is nothing to deliver. */
export const newDelivery = ({ remark: Remarks, operatorId: OperatorID, ...delivery }: Delivery = nothing): DeliveryForm => {
  const terms = deliveryTerms(delivery)
  const memberDiscountRate = memberRate(terms)
  const form = settled(withItemsAt(memberDiscountRate, { ...newGoodsForm({ OperatorID }), memberDiscountRate, Remarks }, delivery.list, terms), terms)
  return { ...delivery, form, start: copy(form) }
}

interface ReservationToday {
  ReserveOrder: Pick<ReserveOrder, 'Version' | 'RemainEarnestMoney'>
  ReserveOrderProducts: Pick<ReserveOrderProduct, 'OrderProductID' | 'Amount' | 'SendedAmount'>[]
}

/** What was typed, on the reservation as others have left it: what they delivered meanwhile isn't delivered again. */
export const overtaken = (delivery: DeliveryForm, { ReserveOrder, ReserveOrderProducts }: ReservationToday): DeliveryForm => {
  const { Version, RemainEarnestMoney = 0 } = ReserveOrder
  const list = delivery.list.map((line): ReservedLine => {
    const today = ReserveOrderProducts.find(({ OrderProductID }) => OrderProductID === line.OrderProductID)
    return { ...line, waitSend: today ? pendingOf(today) : 0 }
  })
  const pendingIn = (lines: ReservedLine[], { OrderProductID }: BillLine) => lines.find(line => line.OrderProductID === OrderProductID)?.waitSend ?? 0
  const items = delivery.form.items.flatMap(line => {
    const today = pendingIn(list, line)
    const count = today < pendingIn(delivery.list, line) ? Math.min(line.count, today) : line.count
    return count ? [withMoney({ ...line, count })] : []
  })
  const next = { ...delivery, Version, RemainEarnestMoney, list }
  return { ...next, form: withLines(delivery.form, items, deliveryTerms(next)) }
}

/** The sale that delivers the goods. */
export const deliveredSale = ({ orderId: ReserveOrderID, Version: ReserveVersion, customer, form }: DeliveryForm, choices: Choices, isOwing: boolean): SalesOrderInfo => {
  // The sale numbers its own lines.
  const items = form.items.map(line => ({ ...line, OrderProductID: undefined }))
  // A rate of 0 is a gift: the lines still tell what it is worth.
  const info = salesOrderInfo({ ...form, items, discountRate: form.discountRate || 100 }, { customer, ...choices }, false)
  return { ...info, ReserveVersion, SalesOrder: { ...info.SalesOrder, ReserveOrderID, LabelID: isOwing ? `,${owingLabel},` : '' } }
}
