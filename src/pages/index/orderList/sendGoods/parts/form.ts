import type { ReserveOrder } from '#model/reserve.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { forAnother, withCart, withItemsAt } from '#src/app/document/amounts.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from '#src/app/document/forms.ts'
import { withMoney } from '#src/app/document/lines.ts'
import type { Choices } from '#src/app/document/records.ts'
import { deliveryTerms, type Delivery, type ReservedLine } from '#src/app/document/reserve/delivery.ts'
import { readdressed } from '#src/app/document/sale/expressNote.ts'
import { salesOrderInfo } from '#src/app/document/sale/saleRecords.ts'
import { owingLabel } from '#src/app/document/sale/savedSale.ts'
import { memberRate } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { WalkInRetailCustomer } from '#src/app/parties/walkIns.ts'
import { withChanges } from '#src/app/record.ts'
import { copy } from '#src/utils/lists.ts'

/** Reserved goods on their way to the customer: what was handed over, and the sale that it becomes. */
export interface DeliveryForm extends Omit<Delivery, 'remark' | 'operatorId'> {
  form: GoodsForm
  /** The form before anything was typed. */
  start: GoodsForm
  /** Its sale is saved. */
  isSaved?: boolean
}

const nothing: Delivery = {
  orderId: 0, customer: WalkInRetailCustomer, list: [], left: [],
  RemainEarnestMoney: 0, remark: '', operatorId: 0, accountId: 0,
}

/**
 * The goods at the rate of the customer's level, paid by deposit and card as far as these reach.
 * Without a hand-over there is nothing to deliver.
 */
export const newDelivery = (
  { remark: Remarks, operatorId: OperatorID, ...delivery }: Delivery = nothing,
  WarehouseID?: number,
): DeliveryForm => {
  const terms = deliveryTerms(delivery)
  const memberDiscountRate = memberRate(terms)
  const form = withItemsAt(
    memberDiscountRate,
    { ...newGoodsForm({ OperatorID, WarehouseID }), memberDiscountRate, Remarks },
    delivery.list,
    terms,
  )
  return { ...delivery, form, start: copy(form) }
}

type OrderToday = Pick<ReserveOrder, 'Version' | 'RemainEarnestMoney' | 'Desc' | 'OperatorID' | 'OperatorName' | 'SettleAccountID'>

/** What a reservation says of a line, and of itself, until somebody types something else. */
const agreed = ({ price, Description = '' }: BillLine) => ({ price, Description })
const standing = ({ Remarks, OperatorID }: GoodsForm) => ({ Remarks, OperatorID })

/** The line of a reservation from which these goods come. A line that was struck out leaves its number to the next one. */
const lineOf = ({ OrderProductID, ProductID }: BillLine, lines: readonly ReservedLine[]) =>
  lines.find(line => line.OrderProductID === OrderProductID && line.ProductID === ProductID)

/**
 * How many go out once others have changed how many wait: all of them, unless another quantity was typed.
 * That one stays; where they have delivered some, no more than is left.
 */
const countNow = (typed: number, before: number, now: number) => {
  if (typed === before) return now
  return now < before ? Math.min(typed, now) : typed
}

/**
 * What was typed, on the reservation as others have left it: what they delivered meanwhile isn't delivered again, what they added
 * goes along, and what nobody typed is as it was agreed since.
 */
export const overtaken = (delivery: DeliveryForm, order: OrderToday, today: ReservedLine[]): DeliveryForm => {
  const { Version, RemainEarnestMoney = 0, SettleAccountID: accountId, Desc, OperatorID, OperatorName: operatorName } = order
  const typed = delivery.form.items.flatMap(line => {
    const [before, now] = [lineOf(line, delivery.list), lineOf(line, today)]
    if (!before || !now) return []
    const count = countNow(line.count, before.waitSend, now.waitSend)
    return count
      ? [withMoney({
          ...line,
          count,
          reserved: now.reserved,
          ...withChanges(agreed(now), { loaded: agreed(before), typed: agreed(line) }),
        })]
      : []
  })
  const added = today.filter(line => line.count && !lineOf(line, [...delivery.list, ...delivery.left]))
  const next = {
    ...delivery,
    Version,
    RemainEarnestMoney,
    operatorName,
    accountId,
    list: today,
    start: { ...delivery.start, Remarks: Desc, OperatorID },
  }
  const form = {
    ...delivery.form,
    ...withChanges(standing(next.start), { loaded: standing(delivery.start), typed: standing(delivery.form) }),
  }
  return { ...next, form: withCart(form, [...typed, ...added], deliveryTerms(next)) }
}

/** The reservation is another customer's by now: the goods go out to him, at his rate. */
export const handedOn = ({ form, ...delivery }: DeliveryForm, customer: ChosenCustomer): DeliveryForm => {
  const terms = deliveryTerms({ ...delivery, customer })
  const memberDiscountRate = memberRate(terms)
  const expressItem = form.expressItem && readdressed(form.expressItem, delivery.customer, customer)
  return {
    ...delivery,
    customer,
    form: withItemsAt(memberDiscountRate, { ...forAnother(form), memberDiscountRate, expressItem }, form.items, terms),
  }
}

/** The sale that delivers the goods. */
export const deliveredSale = (
  { orderId: ReserveOrderID, Version: ReserveVersion, customer, form }: DeliveryForm,
  choices: Choices,
  isOwing: boolean,
): SalesOrderInfo => {
  // The sale numbers its own lines.
  const items = form.items.map(line => ({ ...line, OrderProductID: undefined }))
  // A rate of 0 is a gift: the lines still tell what it is worth.
  const info = salesOrderInfo({ ...form, items, discountRate: form.discountRate || 100 }, { customer, ...choices }, false)
  return { ...info, ReserveVersion, SalesOrder: { ...info.SalesOrder, ReserveOrderID, LabelID: isOwing ? `,${owingLabel},` : '' } }
}
