import type { Reply } from '#model/reply.ts'
import type { ReserveOrderInfo, ReserveOrderProduct } from '#model/reserve.ts'
import { withLines, type Terms } from '#src/app/document/amounts.ts'
import { reservedLine } from '#src/app/document/reserve/delivery.ts'
import { newGoodsForm, type GoodsForm } from '#src/app/document/forms.ts'
import { withMoney } from '#src/app/document/lines.ts'
import { customerOf } from '#src/app/document/parties.ts'
import { newLines } from '#src/app/document/reserve/reserveRecords.ts'
import { mergedForm } from '#src/app/document/savedForm.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { withChanges, type Typed } from '#src/app/record.ts'
import { refused } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpReserveOrder } from '#src/datas/reserve.ts'
import { sum } from '#src/utils/compute.ts'

/** A reservation that is edited. */
export interface EditedReservation {
  /** As the server keeps it. */
  stored: ReserveOrderInfo
  /** As it stands on the screen: of each line what is still to be delivered. */
  pageItem: GoodsForm
  customer: ChosenCustomer
  SettleAccountID: number
}

/** Reserved goods are paid for when they are delivered. */
export const reservationTerms: Terms = { isReturn: false, defaultReceive: true }

/** A line that is all delivered shows what was ordered. */
const shownCount = ({ Amount, SendedAmount = 0 }: ReserveOrderProduct) => Amount > SendedAmount ? sum([Amount, -SendedAmount]) : Amount

export const readEdited = async (orderID: number): Promise<Reply<EditedReservation>> => {
  const [reply, { Data: units = [] }] = await Promise.all([httpReserveOrder.getReserveOrderInfo(orderID), httpProduct.getUnits()])
  const { Data: stored } = reply
  if (reply.ret !== 200 || !stored) return refused(reply)
  const { ReserveOrder: order, ReserveOrderProducts } = stored
  const customer = await customerOf(order)
  if (!customer) return { ret: 0 }
  const form = {
    ...newGoodsForm({ OperatorID: order.OperatorID }),
    date: order.OrderDate.slice(0, 10), DeliveryDate: order.DeliveryDate.slice(0, 10), EarnestMoney: order.EarnestMoney, Remarks: order.Desc,
  }
  const items = ReserveOrderProducts.map(line => reservedLine(line, shownCount(line), units))
  return { ret: 200, Data: { stored, pageItem: withLines(form, items, reservationTerms), customer, SettleAccountID: order.SettleAccountID } }
}

/** A reservation as somebody else has left it, with what was typed into the one before. */
export const mergedReservation = (today: EditedReservation, { loaded, typed }: Typed<EditedReservation>): EditedReservation => {
  const { customer, SettleAccountID } = withChanges(today, { loaded, typed })
  return { ...today, customer, SettleAccountID, pageItem: mergedForm(today.pageItem, { loaded: loaded.pageItem, typed: typed.pageItem }, reservationTerms) }
}

/**
 * The order for another customer. Retail and wholesale customers bring their prices, where the goods have some; agents leave
 * them as they are, and a gift stays one. Who is picked again was promised what stands there.
 */
export const withCustomer = (reservation: EditedReservation, customer: ChosenCustomer): EditedReservation => {
  const { pageItem } = reservation
  if (customer.CustomerID === reservation.customer.CustomerID) return { ...reservation, customer }
  const items = pageItem.items.map(line => {
    const own = { 0: line.oldRetailPrice || line.RetailPrice, 1: line.oldWholesalePrice || line.WholesalePrice, 2: undefined }[customer.CustomerType]
    return line.price ? withMoney({ ...line, price: own || line.price }) : line
  })
  return { ...reservation, customer, pageItem: withLines(pageItem, items, reservationTerms) }
}

/** The reservation as it goes back. The server knows what was delivered of each line; what was struck out goes along with quantity 0. */
export const changedReservation = ({ stored, pageItem: form, customer, SettleAccountID }: EditedReservation): ReserveOrderInfo => {
  const { ReserveOrder, ReserveOrderProducts } = stored
  const kept = ReserveOrderProducts.map(line => {
    const typed = form.items.find(({ OrderProductID }) => OrderProductID === line.OrderProductID)
    return typed ? { ...line, Amount: typed.count, Price: typed.price, TotalPrice: typed.goodsMoney, Spec: typed.Spec, Desc: typed.Description ?? '' } : { ...line, Amount: 0 }
  })
  const lines = [...kept, ...newLines(form.items.filter(({ OrderProductID }) => !OrderProductID))]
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
