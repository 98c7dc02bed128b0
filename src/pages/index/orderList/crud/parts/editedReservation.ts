import type { Unit } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import { calculateOrderedQuantityAndTotal, type ReserveOrderInfo, type ReserveOrderProduct } from '#model/reserve.ts'
import { withLines } from '#src/app/document/amounts.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from '#src/app/document/forms.ts'
import { hasTypedPrice, toBillLines } from '#src/app/document/lines.ts'
import { fetchDocumentCustomer } from '#src/app/document/latestParties.ts'
import { pendingCount, lineFromReserved } from '#src/app/document/reserve/delivery.ts'
import { reserveLinesToSend } from '#src/app/document/reserve/reserveRecords.ts'
import { mergedForm, markAmountsAsSaved } from '#src/app/document/savedForm.ts'
import { repriceForCustomer } from '#src/app/document/repricing.ts'
import { reservationTerms } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { applyEdit, type LocalEdit } from '#src/app/record.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpReserveOrder } from '#src/datas/reserve.ts'
import { sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

export interface EditedReservation {
  stored: ReserveOrderInfo
  /** The form. A line has the quantity that is still to be delivered or, if everything was delivered, the ordered quantity. */
  pageItem: GoodsForm
  customer: ChosenCustomer
  SettleAccountID: number
}

/** The quantity that is still to be delivered. A line that was delivered completely shows the ordered quantity. */
const shownCount = (line: ReserveOrderProduct) => pendingCount(line) || line.Amount

/** Whether something was already delivered. Then a line that is removed stays in the reservation, and only its rest is cancelled. */
export const hasDeliveries = ({ stored }: EditedReservation) => stored.ReserveOrderProducts.some(({ SendedAmount }) => SendedAmount)

/** The lines for the form. A reserved price of 0 is a gift that was agreed, so it stays 0. */
const toEditedLines = (lines: readonly ReserveOrderProduct[], units: Unit[]) => toBillLines(lines.map((line): BillLine => ({
  ...lineFromReserved(line, shownCount(line), units),
  isAgreed: !line.Price,
  saved: { count: line.Amount, price: line.Price, goodsMoney: line.TotalPrice },
})))

export const toEditedForm = ({ ReserveOrder: order, ReserveOrderProducts }: ReserveOrderInfo, units: Unit[]) => {
  const form = {
    ...newGoodsForm({ OperatorID: order.OperatorID }),
    date: order.OrderDate.slice(0, 10),
    DeliveryDate: order.DeliveryDate.slice(0, 10),
    EarnestMoney: order.EarnestMoney,
    Remarks: order.Desc,
  }
  return markAmountsAsSaved(withLines(form, toEditedLines(ReserveOrderProducts, units), reservationTerms), order.CustomerID)
}

export const readEditedReservation = async (orderID: number): Promise<Reply<EditedReservation>> => {
  const [reply, { Data: units = [] }] = await Promise.all([httpReserveOrder.getReserveOrderInfo(orderID), httpProduct.getUnits()])
  const { Data: stored } = reply
  if (reply.ret !== 200 || !stored) return toRefusal(reply)
  const customer = await fetchDocumentCustomer(stored.ReserveOrder)
  if (!customer) return { ret: 0 }
  return {
    ret: 200, Data: { stored, pageItem: toEditedForm(stored, units), customer, SettleAccountID: stored.ReserveOrder.SettleAccountID },
  }
}

/** The latest reservation, which another user has changed, with what was entered on this phone. */
export const mergeReservation = (latest: EditedReservation, { loaded, typed }: LocalEdit<EditedReservation>): EditedReservation => {
  const { customer, SettleAccountID } = applyEdit(latest, { loaded, typed })
  return {
    ...latest,
    customer,
    SettleAccountID,
    pageItem: mergedForm(latest.pageItem, { loaded: loaded.pageItem, typed: typed.pageItem }, reservationTerms),
  }
}

/** Changes the customer of a reservation, and with it the prices. */
export const withCustomer = (reservation: EditedReservation, customer: ChosenCustomer, isNewCustomer = false): EditedReservation =>
  ({
    ...reservation,
    customer,
    pageItem: repriceForCustomer(reservation.pageItem, reservation.customer, customer, reservationTerms, isNewCustomer),
  })

/** The edited reservation for the server. A removed line is sent with quantity 0, since something of it may have been delivered. */
export const toReservationRequest = ({ stored, pageItem: form, customer, SettleAccountID }: EditedReservation): ReserveOrderInfo => {
  const { ReserveOrder, ReserveOrderProducts } = stored
  const kept = ReserveOrderProducts.map(line => {
    const typed = form.items.find(({ OrderProductID }) => OrderProductID === line.OrderProductID)
    return typed
      ? {
          ...line,
          Amount: typed.count,
          Price: typed.price,
          IsTyped: hasTypedPrice(typed),
          TotalPrice: typed.goodsMoney,
          Spec: typed.Spec,
          Desc: typed.Description ?? '',
        }
      : { ...line, Amount: 0 }
  })
  const lines = [...kept, ...reserveLinesToSend(form.items.filter(({ OrderProductID }) => !OrderProductID))]
  return {
    ReserveOrder: {
      ...ReserveOrder,
      CustomerID: customer.CustomerID,
      CustomerName: customer.Name,
      OrderDate: form.date,
      DeliveryDate: form.DeliveryDate ?? form.date,
      TotalPrice: form.totalAmount,
      EarnestMoney: form.EarnestMoney ?? 0,
      SettleAccountID,
      Desc: form.Remarks,
      OperatorID: form.OperatorID,
      Count: form.Total,
      OldOrderID: ReserveOrder.OrderID,
      IsUpdate: 1,
      ProductNames: lines.map(({ ProductName }) => ProductName).join(','),
    },
    ReserveOrderProducts: lines,
  }
}

/** The amount of the whole reservation (`all`), and the quantity and amount that are still to be delivered (`count` and `open`). */
export const orderedAndPendingTotals = (reservation: EditedReservation) => {
  const { ReserveOrderProducts: stored } = reservation.stored
  const lines = toReservationRequest(reservation).ReserveOrderProducts.map(line => {
    const before = stored.find(({ OrderProductID }) => OrderProductID === line.OrderProductID)
    return before ? { ...line, ...calculateOrderedQuantityAndTotal(line, before) } : line
  })
  const pending = lines.map(line => ({ count: pendingCount(line), price: line.Price }))
  return {
    all: sum(lines.map(({ TotalPrice }) => TotalPrice)),
    count: sum(pending.map(({ count }) => count)),
    open: sum(pending.map(({ count, price }) => twoDecimal(count * price))),
  }
}

/**
 * The label of a line's quantity. Usually the quantity is what is still to be delivered. For a line that was delivered
 * completely, the label says so or, after another quantity was entered, that this is the new total.
 */
export const pendingOrTotalLabel = ({ stored }: EditedReservation, { OrderProductID, count }: BillLine) => {
  const line = stored.ReserveOrderProducts.find(each => each.OrderProductID === OrderProductID)
  if (!line || pendingCount(line)) return txt('待发')
  return count === line.Amount ? txt('已发完') : txt('总数')
}
