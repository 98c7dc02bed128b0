/*
 * Checks and stores a customer's reservation, or removes one. Saving goes from the sent form to
 * complete lines, then to the row of the reservation, then to the ledger, which gets only the
 * deposit. The refusals for quantities, deposit and customer come before the first write here. The
 * deliveries are counted again after the lines are stored, because storing replaces the old lines.
 * A reservation that the customer's store has turned into a purchase can be neither changed nor
 * removed, and one with deliveries can't be removed.
 */
import { z } from 'zod'
import { calculateOrderedQuantityAndTotal, type ReserveOrder, type ReserveOrderProduct } from '#model/reserve.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { requireProductFieldsOfLine } from '#server/goods/goodsFields.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { accountMovement, type StoreContext, type Movement } from '#server/ledger/movements.ts'
import { requireSettleAccountID, requireOperatorID } from '#server/ledger/documentReferences.ts'
import { saveTypedPricesAsQuotes, removeQuotesOfDocument } from '#server/parties/documentQuotes.ts'
import { saveStoreLinks } from '#server/parties/storeLinks.ts'
import { refuse } from '#server/requests/replies.ts'
import { documentDate, flag, int, dateTime, money, num, pictures, quantity, stamp, text } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'
import { calculateDepositLeft, recalculateReservation, findReservedLines } from '#server/reserve/deliveries.ts'
import { roundTo4Decimals, calculateLineTotals, createLineIDGenerator, sentLine } from '#server/trade/lines.ts'
import { requireCustomerOrWalkIn } from '#server/trade/parties.ts'

/**
 * Don't change the order of these fields: the server compares a form that is sent again, even after an update, with what it
 * stored of the first try.
 */
const reservedLine = z.object({
  OrderProductID: int, ProductID: int, ProductName: text, ProductPic: pictures, UnitID: int, Spec: text,
  Amount: quantity, SendedAmount: quantity, Price: num, IsTyped: sentLine.shape.IsTyped, TotalPrice: money, Desc: text,
})

export const sentReservation = z.object({
  ReserveOrder: z.object({
    OrderID: int, Version: int, CustomerID: int, CustomerName: text, OrderDate: dateTime, DeliveryDate: dateTime, OperatorID: int,
    TotalPrice: money, TotalPriceFinal: money, EarnestMoney: money, SettleAccountID: int, Desc: text, IsUpdate: flag,
  }),
  ReserveOrderProducts: z.array(reservedLine),
  RequestID: text,
})

type SentReservation = z.infer<typeof sentReservation>
/** A stored reservation. `PurchaseOrderID` is the purchase that the customer's own store has made of the whole order. */
interface ReservedRow extends ReserveOrder {
  PurchaseOrderID: number
}

/** A reservation moves only its deposit. Stock and debt change with the deliveries. */
const reservationMovements = ({ SettleAccountID, EarnestMoney }: Pick<ReserveOrder, 'SettleAccountID' | 'EarnestMoney'>): Movement[] =>
  [accountMovement(SettleAccountID, EarnestMoney)]

/**
 * Completes the sent lines with product fields, cost and profit. A line is matched to its stored
 * one by OrderProductID; if none has that number, it counts as new and gets the next one. Lines
 * whose quantity comes out as 0 are dropped at the end, so the result can be empty, and the caller
 * has to check for that.
 */
const prepareReservedLines = (
  call: Call,
  OrderID: number,
  sent: SentReservation['ReserveOrderProducts'],
  before: readonly ReserveOrderProduct[],
) => {
  const nextLineID = createLineIDGenerator(OrderID, before)
  return sent.map(line => {
    const stored = before.find(({ OrderProductID }) => OrderProductID === line.OrderProductID)
    const { ProductName, ProductPic, UnitID, Spec, UnitCost } = requireProductFieldsOfLine(call, line, stored)
    // The form of a stored line holds what is still open and what it has seen as delivered, so
    // both are needed for the ordered quantity: 0.2 open and 0.1 delivered make 0.3. A new line is
    // taken as sent.
    const ordered = stored ? calculateOrderedQuantityAndTotal(line, stored) : line
    const TotalCost = cents(UnitCost * ordered.Amount)
    // The spread has to come first, so that the values worked out here replace those of the form.
    // With a unit cost of 6, 5 pieces for 50 have a TotalCost of 30 and a Profit of 20.
    return {
      ...line,
      ProductName, ProductPic, UnitID, Spec,
      OrderProductID: stored?.OrderProductID ?? nextLineID(),
      Amount: roundTo4Decimals(ordered.Amount),
      TotalPrice: ordered.TotalPrice,
      TotalPriceFinal: ordered.TotalPrice,
      Cost: UnitCost,
      TotalCost,
      Profit: cents(ordered.TotalPrice - TotalCost),
      Created: stored?.Created ?? stamp(call.now),
    }
  }).filter(({ Amount }) => Amount !== 0)
}

/**
 * The last condition makes the answer false for an OrderID of 0, whatever the sales hold in that
 * column.
 */
const hasDeliveries = ({ db, StoreID }: StoreContext, OrderID: number) =>
  db.get('select 1 from salesorder where StoreID = ? and ReserveOrderID = ? and ReserveOrderID > 0', StoreID, OrderID) !== undefined

/** The customer's own store has already booked the whole order. */
const checkNotPurchased = (order?: ReservedRow) => { if (order?.PurchaseOrderID) refuse('客户已将该订单转为采购单，不能修改或删除') }

export const removeReservation = (context: StoreContext, OrderID: number) => {
  const { db, StoreID } = context
  const order = db.get<ReservedRow>('select * from reserveorder where StoreID = ? and OrderID = ?', StoreID, OrderID)
  checkNotPurchased(order)
  if (hasDeliveries(context, OrderID)) refuse('该订单已发货，不能删除', 205)
  // Has to run before the deletes, because the lines that tell which quotes to remove are read
  // from the table here.
  if (order) removeQuotesOfDocument(context, { ...order, Kind: 'XSDD', lines: findReservedLines(context, OrderID) })
  for (const table of ['reserveorder', 'reserveorderproduct']) {
    db.run(`delete from ${table} where StoreID = ? and OrderID = ?`, StoreID, OrderID)
  }
  unbook(context, 'XSDD', OrderID)
}

/**
 * Saves under the given OrderID, whether or not it exists yet: a stored row makes it an edit.
 * IsUpdate and Version are taken out of the form, since they aren't stored, so the caller has to
 * deal with them before.
 */
export const saveReservation = (
  call: Call,
  OrderID: number,
  { ReserveOrder: { IsUpdate: _, Version: _seen, ...order }, ReserveOrderProducts, RequestID }: SentReservation,
) => {
  const { db, StoreID } = call
  const key = { StoreID, OrderID }
  const before = db.get<ReservedRow>('select * from reserveorder where StoreID = ? and OrderID = ?', StoreID, OrderID)
  checkNotPurchased(before)
  // Read before anything is written. The old lines are needed for their numbers and creation
  // times, and at the end for the comparison of quotes, when the table no longer has them.
  const linesBefore = db.all<ReserveOrderProduct>('select * from reserveorderproduct where StoreID = ? and OrderID = ?', StoreID, OrderID)
  if (ReserveOrderProducts.some(({ Amount, Price, TotalPrice }) => Math.min(Amount, Price, TotalPrice) < 0)) refuse('数量和金额不能小于零')
  const lines = prepareReservedLines(call, OrderID, ReserveOrderProducts, linesBefore)
  if (!lines.length) refuse('请先选择货品')
  if (order.EarnestMoney < 0) refuse('金额不能小于零')
  // The part of the old deposit that deliveries have used. With a deposit of 100 and 20 left it is
  // 80, so the new deposit can't go below 80.
  const used = before ? cents(before.EarnestMoney - calculateDepositLeft(call, OrderID)) : 0
  if (order.EarnestMoney < used) refuse('订金不能少于发货时已抵扣的金额')
  const customer = requireCustomerOrWalkIn(call, order.CustomerID, order.CustomerName)
  if (before && before.CustomerID !== customer.CustomerID && hasDeliveries(call, OrderID)) refuse('该订单已发货，不能更换客户')

  const TotalPrice = cents(sumOf(lines, line => line.TotalPrice))
  // Deliveries may have used more of the deposit than their products cost, for example for freight.
  if (order.EarnestMoney > Math.max(TotalPrice, used)) refuse('定金不能大于总金额')
  // The customer's fields follow those of the form and replace them. TotalPriceFinal is taken from
  // the form only for a new reservation, and only if it isn't 0; an edit sets it to the sum of the
  // lines.
  const row = {
    ...order,
    ...customer,
    // Pages send only the day. If it is the same as before, the time stays too.
    OrderDate: before && before.OrderDate.startsWith(order.OrderDate) ? before.OrderDate : documentDate(order.OrderDate, call.now),
    DeliveryDate: documentDate(order.DeliveryDate, call.now),
    // Everyone who may change a reservation can also choose another operator.
    OperatorID: requireOperatorID(call, order.OperatorID),
    SettleAccountID: requireSettleAccountID(call, order.SettleAccountID, order.EarnestMoney),
    ...calculateLineTotals(lines),
    TotalPrice,
    TotalPriceFinal: before ? TotalPrice : order.TotalPriceFinal || TotalPrice,
    RemainEarnestMoney: order.EarnestMoney,
    Created: before?.Created ?? stamp(call.now),
  }
  // The customer's own store recognises this one by its owner's phone number, which may have been proved only recently: link
  // the two stores now.
  if (!before) saveStoreLinks(call, 'CustomerID', customer.CustomerID)
  // An update comes first, so columns that `row` doesn't set keep their stored values. Only if
  // there is no such row is one inserted.
  if (!db.update('reserveorder', row, key)) db.insert('reserveorder', { ...row, ...key })
  db.run('delete from reserveorderproduct where StoreID = ? and OrderID = ?', StoreID, OrderID)
  // IsTyped has no column in this table. It stays in `lines`, where saveTypedPricesAsQuotes gets
  // it.
  for (const line of lines) db.insert('reserveorderproduct', { ...line, ...key, IsTyped: undefined })
  const { OrderDate, OperatorID, CustomerID, CustomerName } = row
  book(call, {
    Kind: 'XSDD', OrderID, OrderDate, OperatorID, RequestID,
    Counterparty: 1, CounterpartyID: CustomerID, CounterpartyName: CustomerName,
  }, reservationMovements(row))
  // Must follow the inserts: the new lines start with the SendedAmount of the form and a
  // SendedTotalPrice of 0, and RemainEarnestMoney was set to the full deposit.
  recalculateReservation(call, OrderID)
  saveTypedPricesAsQuotes(call, { ...row, Kind: 'XSDD', OrderID, lines }, before && { ...before, Kind: 'XSDD', lines: linesBefore })
}
