import type { ReserveOrder } from '#model/reserve.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { withoutMemberEntries, withCart, withItemsAtRate } from '#src/app/document/amounts.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from '#src/app/document/forms.ts'
import { withGoodsMoney } from '#src/app/document/lines.ts'
import type { Choices } from '#src/app/document/records.ts'
import { deliveryTerms, type Delivery, type ReservedLine } from '#src/app/document/reserve/delivery.ts'
import { readdressNote } from '#src/app/document/sale/expressNote.ts'
import { salesOrderInfo } from '#src/app/document/sale/saleRecords.ts'
import { owingLabel } from '#src/app/document/sale/savedSale.ts'
import { memberRate } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { applyEdit } from '#src/app/record.ts'
import { copy } from '#src/utils/lists.ts'

/** Reserved goods on their way to the customer: what was handed over, and the sale that it becomes. */
export interface DeliveryForm extends Omit<Delivery, 'remark' | 'operatorId'> {
  form: GoodsForm
  /** The form before anything was typed. */
  start: GoodsForm
  /** Its sale is saved. */
  isSaved?: boolean
}

const emptyDelivery: Delivery = {
  orderId: 0, customer: WalkInRetailCustomer, list: [], left: [],
  RemainEarnestMoney: 0, remark: '', operatorId: 0, accountId: 0,
}

/**
 * The goods at the rate of the customer's level, paid by deposit and card as far as these reach.
 * Without a hand-over there is nothing to deliver.
 */
export const newDelivery = (
  { remark: Remarks, operatorId: OperatorID, ...delivery }: Delivery = emptyDelivery,
  WarehouseID?: number,
): DeliveryForm => {
  const terms = deliveryTerms(delivery)
  const memberDiscountRate = memberRate(terms)
  const form = withItemsAtRate(
    memberDiscountRate,
    { ...newGoodsForm({ OperatorID, WarehouseID }), memberDiscountRate, Remarks },
    delivery.list,
    terms,
  )
  return { ...delivery, form, start: copy(form) }
}

type LatestReservation = Pick<ReserveOrder, 'Version' | 'RemainEarnestMoney' | 'Desc' | 'OperatorID' | 'OperatorName' | 'SettleAccountID'>

/** What a reservation says of a line, and of itself, until somebody types something else. */
const pickLineValues = ({ price, Description = '' }: BillLine) => ({ price, Description })
const pickHeaderValues = ({ Remarks, OperatorID }: GoodsForm) => ({ Remarks, OperatorID })

/** The line of a reservation from which these goods come. A line that was struck out leaves its number to the next one. */
const findReservedLine = ({ OrderProductID, ProductID }: BillLine, lines: readonly ReservedLine[]) =>
  lines.find(line => line.OrderProductID === OrderProductID && line.ProductID === ProductID)

/**
 * How many go out once others have changed how many wait: all of them, unless another quantity was typed.
 * That one stays; where they have delivered some, no more than is left.
 */
const mergeCount = (typed: number, before: number, now: number) => {
  if (typed === before) return now
  return now < before ? Math.min(typed, now) : typed
}

/**
 * What was typed, on the reservation as others have left it: what they delivered meanwhile isn't delivered again, what they added
 * goes along, and what nobody typed is as it was agreed since.
 */
export const withLatestReservation = (delivery: DeliveryForm, order: LatestReservation, latestLines: ReservedLine[]): DeliveryForm => {
  const { Version, RemainEarnestMoney = 0, SettleAccountID: accountId, Desc, OperatorID, OperatorName: operatorName } = order
  const typed = delivery.form.items.flatMap(line => {
    const [before, now] = [findReservedLine(line, delivery.list), findReservedLine(line, latestLines)]
    if (!before || !now) return []
    const count = mergeCount(line.count, before.waitSend, now.waitSend)
    return count
      ? [withGoodsMoney({
          ...line,
          count,
          reserved: now.reserved,
          ...applyEdit(pickLineValues(now), { loaded: pickLineValues(before), typed: pickLineValues(line) }),
        })]
      : []
  })
  const added = latestLines.filter(line => line.count && !findReservedLine(line, [...delivery.list, ...delivery.left]))
  const next = {
    ...delivery,
    Version,
    RemainEarnestMoney,
    operatorName,
    accountId,
    list: latestLines,
    start: { ...delivery.start, Remarks: Desc, OperatorID },
  }
  const form = {
    ...delivery.form,
    ...applyEdit(pickHeaderValues(next.start), { loaded: pickHeaderValues(delivery.start), typed: pickHeaderValues(delivery.form) }),
  }
  return { ...next, form: withCart(form, [...typed, ...added], deliveryTerms(next)) }
}

/** The reservation is another customer's by now: the goods go out to him, at his rate. */
export const withNewCustomer = ({ form, ...delivery }: DeliveryForm, customer: ChosenCustomer): DeliveryForm => {
  const terms = deliveryTerms({ ...delivery, customer })
  const memberDiscountRate = memberRate(terms)
  const expressItem = form.expressItem && readdressNote(form.expressItem, delivery.customer, customer)
  return {
    ...delivery,
    customer,
    form: withItemsAtRate(memberDiscountRate, { ...withoutMemberEntries(form), memberDiscountRate, expressItem }, form.items, terms),
  }
}

/** The sale that delivers the goods. */
export const toDeliverySale = (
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
