import type { ReserveOrder } from '#model/reserve.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { withoutMemberEntries, withCart, withItemsAtRate } from '#src/app/document/amounts.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from '#src/app/document/forms.ts'
import { withGoodsMoney } from '#src/app/document/lines.ts'
import type { Choices } from '#src/app/document/records.ts'
import { deliveryPaymentTerms, type Delivery, type ReservedLine } from '#src/app/document/reserve/delivery.ts'
import { readdressNote } from '#src/app/document/sale/expressNote.ts'
import { salesOrderInfo } from '#src/app/document/sale/saleRecords.ts'
import { owingLabel } from '#src/app/document/sale/savedSale.ts'
import { memberLevelDiscountRate } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { applyEdit } from '#src/app/record.ts'
import { copy } from '#src/utils/lists.ts'

/** The form with which products of a reservation are delivered. It is saved as a sale. */
export interface DeliveryForm extends Omit<Delivery, 'remark' | 'operatorId'> {
  form: GoodsForm
  /** The form before anything was entered. */
  start: GoodsForm
  isSaved?: boolean
}

const emptyDelivery: Delivery = {
  orderId: 0, customer: WalkInRetailCustomer, list: [], left: [],
  RemainEarnestMoney: 0, remark: '', operatorId: 0, accountId: 0,
}

/**
 * The form for a delivery. It has the discount of the customer's member level, and deposit and card pay as much as they can.
 * Without a selection from the reservation's page, the form is empty.
 */
export const newDelivery = (
  { remark: Remarks, operatorId: OperatorID, ...delivery }: Delivery = emptyDelivery,
  WarehouseID?: number,
): DeliveryForm => {
  const terms = deliveryPaymentTerms(delivery)
  const memberDiscountRate = memberLevelDiscountRate(terms)
  const form = withItemsAtRate(
    memberDiscountRate,
    { ...newGoodsForm({ OperatorID, WarehouseID }), memberDiscountRate, Remarks },
    delivery.list,
    terms,
  )
  return { ...delivery, form, start: copy(form) }
}

type LatestReservation = Pick<ReserveOrder, 'Version' | 'RemainEarnestMoney' | 'Desc' | 'OperatorID' | 'OperatorName' | 'SettleAccountID'>

/** The values that change with the reservation, unless the user has entered others. */
const pickLineValues = ({ price, Description = '' }: BillLine) => ({ price, Description })
const pickHeaderValues = ({ Remarks, OperatorID }: GoodsForm) => ({ Remarks, OperatorID })

/** The reserved line to which a line of the form belongs. The product is compared too, since a new line can get the id of a deleted one. */
const findReservedLine = ({ OrderProductID, ProductID }: BillLine, lines: readonly ReservedLine[]) =>
  lines.find(line => line.OrderProductID === OrderProductID && line.ProductID === ProductID)

/**
 * The quantity to deliver after others have changed how much is left (`previousRest`, `latestRest`): the whole rest, unless
 * another quantity was entered. An entered quantity stays, but if others have delivered some, it can't exceed the rest.
 */
const adjustCountToRest = (typedCount: number, previousRest: number, latestRest: number) => {
  if (typedCount === previousRest) return latestRest
  return latestRest < previousRest ? Math.min(typedCount, latestRest) : typedCount
}

/**
 * Merges the form with a reservation that others have changed or delivered from. What they delivered isn't delivered again,
 * what they added is included, and everything that wasn't entered here follows the reservation.
 */
export const withLatestReservation = (delivery: DeliveryForm, order: LatestReservation, latestLines: ReservedLine[]): DeliveryForm => {
  const { Version, RemainEarnestMoney = 0, SettleAccountID: accountId, Desc, OperatorID, OperatorName: operatorName } = order
  const typed = delivery.form.items.flatMap(line => {
    const [before, now] = [findReservedLine(line, delivery.list), findReservedLine(line, latestLines)]
    if (!before || !now) return []
    const count = adjustCountToRest(line.count, before.waitSend, now.waitSend)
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
  return { ...next, form: withCart(form, [...typed, ...added], deliveryPaymentTerms(next)) }
}

/**
 * Changes the customer of the delivery, since the reservation has another one now. The new customer's discount applies, and
 * what was entered for the old customer's card and points is dropped.
 */
export const withAnotherCustomer = ({ form, ...delivery }: DeliveryForm, customer: ChosenCustomer): DeliveryForm => {
  const terms = deliveryPaymentTerms({ ...delivery, customer })
  const memberDiscountRate = memberLevelDiscountRate(terms)
  const expressItem = form.expressItem && readdressNote(form.expressItem, delivery.customer, customer)
  return {
    ...delivery,
    customer,
    form: withItemsAtRate(memberDiscountRate, { ...withoutMemberEntries(form), memberDiscountRate, expressItem }, form.items, terms),
  }
}

export const toDeliverySale = (
  { orderId: ReserveOrderID, Version: ReserveVersion, customer, form }: DeliveryForm,
  choices: Choices,
  isOwing: boolean,
): SalesOrderInfo => {
  // The lines of the sale get ids of their own.
  const items = form.items.map(line => ({ ...line, OrderProductID: undefined }))
  // At a rate of 0 everything is a gift. The lines keep their amounts, which show what it is worth.
  const info = salesOrderInfo({ ...form, items, discountRate: form.discountRate || 100 }, { customer, ...choices }, false)
  return { ...info, ReserveVersion, SalesOrder: { ...info.SalesOrder, ReserveOrderID, LabelID: isOwing ? `,${owingLabel},` : '' } }
}
