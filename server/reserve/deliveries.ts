import type { ReserveOrder, ReserveOrderStatus } from '#model/reserve.ts'
import { Right } from '#model/rights.ts'
import { cents, round } from '#model/rounding.ts'
import { outdate } from '#server/ledger/ledger.ts'
import type { Books } from '#server/ledger/movements.ts'
import { versionOf } from '#server/ledger/numbers.ts'
import { may } from '#server/requests/access.ts'
import { refuse } from '#server/requests/answers.ts'
import { checkVersion } from '#server/requests/edits.ts'
import type { Call } from '#server/requests/http.ts'

/** Who opens a reservation also changes and delivers it. Deposits stand among the funds: their list opens reservations too. */
export const openingReservations = [Right.seeReservations, Right.reserve, Right.seeFunds]

/** Who sees the own reservations only. */
export const seesOwn = (call: Call) => !may(call) && may(call, Right.ownReservations)

/** Whose reservations somebody sees, as a condition of every list of them: 0 = everybody's. */
export const ownerSeen = (call: Call) => seesOwn(call) ? call.UserID : 0

interface ReservedLine {
  OrderProductID: number
  ProductID: number
  Amount: number
  Price: number
  SendedAmount: number
}

/** So many of some goods, delivered at one price. */
type Delivered = Pick<ReservedLine, 'ProductID' | 'Amount' | 'Price'>

/**
 * Spreads what was delivered over the lines that reserved it: first over those with the same price, since some of the
 * goods may be a gift. They fill up in order, and the last line of the goods takes what is over.
 */
export const deliver = <Line extends ReservedLine>(reserved: readonly Line[], delivered: readonly Delivered[]): Line[] => {
  const lines = reserved.map(line => ({ ...line, SendedAmount: 0 }))
  const rest = delivered.map(sold => ({ ...sold }))
  const fill = (line: Line, most: number, hasPrice: (price: number) => boolean) => {
    for (const sold of rest) {
      if (sold.ProductID !== line.ProductID || !hasPrice(sold.Price)) continue
      const taken = Math.min(sold.Amount, most - line.SendedAmount)
      line.SendedAmount = round(line.SendedAmount + taken, 4)
      sold.Amount = round(sold.Amount - taken, 4)
    }
  }
  // Sales keep their prices to four decimals.
  for (const line of lines) fill(line, line.Amount, price => price === round(line.Price, 4))
  for (const line of lines) fill(line, line.Amount, () => true)
  for (const line of lines.toReversed()) fill(line, Infinity, () => true)
  return lines
}

const statusOf = (lines: readonly ReservedLine[]): ReserveOrderStatus => {
  if (lines.every(({ Amount, SendedAmount }) => SendedAmount >= Amount)) return 2
  return lines.some(({ SendedAmount }) => SendedAmount > 0) ? 1 : 0
}

/** A delivery belongs to the customer who reserved. A new one also says which version of the reservation it goes by: others may have delivered meanwhile. */
export const checkDelivery = (call: Call, ReserveOrderID: number, CustomerID: number, isNew: boolean, seen: number) => {
  const { db, StoreID } = call
  const order = db.get<Pick<ReserveOrder, 'OrderID' | 'CustomerID' | 'Status' | 'Version'>>(
    `select OrderID, CustomerID, Status, ${versionOf('reserveorder', 'XSDD')} from reserveorder where StoreID = ? and OrderID = ?`, StoreID, ReserveOrderID) ?? refuse('订单不存在或已被删除')
  if (order.CustomerID !== CustomerID) refuse('该订单属于其他客户')
  if (!isNew) return
  if (order.Status === 2) refuse('该订单已全部发货', -409)
  checkVersion(call, order, seen)
}

/** Who took a reservation: its deliveries are his sales too, whoever hands out the goods. */
export const reservedBy = ({ db, StoreID }: Books, ReserveOrderID: number) =>
  ReserveOrderID ? db.get<Pick<ReserveOrder, 'OperatorID'>>('select OperatorID from reserveorder where StoreID = ? and OrderID = ?', StoreID, ReserveOrderID)?.OperatorID : undefined

export const reservedLines = ({ db, StoreID }: Books, OrderID: number) =>
  db.all<ReservedLine>('select OrderProductID, ProductID, Amount, Price, SendedAmount from reserveorderproduct where StoreID = ? and OrderID = ? order by OrderProductID', StoreID, OrderID)

/** What a delivery may use of the deposit: all that the other ones left. */
export const depositLeft = ({ db, StoreID }: Books, ReserveOrderID: number, except = 0) =>
  cents(db.get<{ Rest: number }>(`
    select EarnestMoney - (
      select total(EarnestPay) from salesorder where salesorder.StoreID = reserveorder.StoreID and ReserveOrderID = reserveorder.OrderID and ReserveOrderID > 0 and salesorder.OrderID <> ?
    ) as Rest
    from reserveorder where StoreID = ? and OrderID = ?`, except, StoreID, ReserveOrderID)?.Rest ?? 0)

/**
 * Works out from the sales that deliver a reservation what is delivered of it and what remains
 * of its deposit. Called whenever one of them or the reservation itself changes, so there is
 * nothing to take back.
 */
export const renewReservation = (books: Books, OrderID: number) => {
  const { db, StoreID } = books
  const key = { StoreID, OrderID }
  const delivered = db.all<Delivered>(`
    select ProductID, Price, Amount
    from salesorder join saleorderproduct using (StoreID, OrderID)
    where StoreID = ? and ReserveOrderID = ? and ReserveOrderID > 0`, StoreID, OrderID)
  const lines = deliver(reservedLines(books, OrderID), delivered)
  for (const { OrderProductID, SendedAmount } of lines) db.update('reserveorderproduct', { SendedAmount }, { ...key, OrderProductID })
  db.update('reserveorder', { Status: statusOf(lines), RemainEarnestMoney: depositLeft(books, OrderID) }, key)
}

/** A sale that delivers a reservation was saved, changed or deleted: whoever saw the reservation before has to look at it again. */
export const followDelivery = (books: Books, OrderID: number) => {
  renewReservation(books, OrderID)
  outdate(books, 'XSDD', OrderID)
}
