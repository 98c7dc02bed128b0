import { hasPoints, memberRate, settled, withItemsAt } from '#src/app/document/amounts.ts'
import { deliveryTerms, type Delivery } from '#src/app/document/delivery.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from '#src/app/document/forms.ts'
import { pricedFor, type Quote } from '#src/app/document/lines.ts'
import { salesOrderInfo, type Choices } from '#src/app/document/records.ts'
import { owingLabel } from '#src/app/document/savedSale.ts'
import { WalkInRetailCustomer } from '#src/app/parties/walkIns.ts'

/** Reserved goods on their way to the customer: what was handed over, and the sale that it becomes. */
export interface DeliveryEntry extends Pick<Delivery, 'orderId' | 'customer' | 'memberSetting' | 'RemainEarnestMoney' | 'accountId'> {
  form: GoodsForm
  /** The form before anything was typed. */
  start?: GoodsForm
  /** What is known of the sale: it is saved, or it went to the store server and no answer came. */
  sale?: 'saved' | 'unanswered'
}

/** Without a hand-over there is nothing to deliver. */
export const newEntry = (delivery?: Delivery): DeliveryEntry => {
  const { orderId = 0, customer = WalkInRetailCustomer, memberSetting, RemainEarnestMoney = 0, accountId = 0 } = delivery ?? {}
  const form = newGoodsForm({ OperatorID: delivery?.operatorId })
  if (delivery) {
    const { orderDate: date, list: items, listCount: Total, totalAmount, discountRate, discountAmount: amountReceivable, remark: Remarks } = delivery
    Object.assign(form, { date, items, Total, totalAmount, discountRate, memberDiscountRate: discountRate, amountReceivable, Remarks })
  }
  return { orderId, customer, memberSetting, RemainEarnestMoney, accountId, form }
}

/** Reserved goods keep the price at which they were promised. Those without one cost what retail customers of the counter pay; everybody else pays wholesale, or his quote. */
export const withPrices = ({ CustomerID, Name }: Delivery['customer'], items: readonly BillLine[], offers: readonly Quote[]) => {
  const buyer = { CustomerID, Name, CustomerType: CustomerID === WalkInRetailCustomer.CustomerID ? 0 : 1 } as const
  return items.flatMap(line => line.price ? [line] : pricedFor(buyer, [line], offers))
}

/** The goods at the rate of the customer's level, with which a delivery begins. */
export const atMemberRate = (entry: DeliveryEntry, items = entry.form.items) => {
  const terms = deliveryTerms(entry)
  const memberDiscountRate = memberRate(terms)
  const form = withItemsAt(memberDiscountRate, { ...entry.form, memberDiscountRate }, items, terms)
  return hasPoints(terms) ? settled(form, terms) : form
}

/** The sale that delivers the goods. */
export const deliveredSale = ({ orderId: ReserveOrderID, customer, form }: DeliveryEntry, choices: Choices, isOwing: boolean) => {
  // A rate of 0 is a gift: the lines still tell what it is worth.
  const info = salesOrderInfo({ ...form, discountRate: form.discountRate || 100 }, { customer, ...choices }, false)
  return { ...info, SalesOrder: { ...info.SalesOrder, ReserveOrderID, LabelID: isOwing ? `,${owingLabel},` : '' } }
}
