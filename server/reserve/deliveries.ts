import type { ReserveOrder, ReserveOrderProduct, ReserveOrderStatus } from '#model/reserve.ts'
import { subtractGoods } from '#model/returns.ts'
import { Right } from '#model/rights.ts'
import { cents, round } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { bumpVersion } from '#server/ledger/ledger.ts'
import type { StoreContext } from '#server/ledger/movements.ts'
import { versionSql } from '#server/ledger/documentNumbers.ts'
import { may } from '#server/requests/access.ts'
import { refuse } from '#server/requests/replies.ts'
import { checkVersion } from '#server/requests/edits.ts'
import type { Call } from '#server/requests/http.ts'

/** Who opens a reservation also changes and delivers it. Deposits stand among the funds: their list opens reservations too. */
export const reservationRights = [Right.seeReservations, Right.reserve, Right.seeFunds]

/** Who sees the own reservations only. */
export const seesOnlyOwnReservations = (call: Call) => !may(call) && may(call, Right.ownReservations)

/** Whose reservations somebody sees, as a condition of every list of them: 0 = everybody's. */
export const reservationOperatorFilter = (call: Call) => seesOnlyOwnReservations(call) ? call.UserID : 0

/** So many of some goods, in one size and at one price, and what they come to. */
type PricedLine = Pick<ReserveOrderProduct, 'ProductID' | 'Amount' | 'Price' | 'TotalPrice'> & { Spec: string }

interface ReservedLine extends PricedLine {
  OrderProductID: number
  SendedAmount: number
  SendedTotalPrice: number
}

/** Sales keep their prices to four decimals. */
const isAlike = (one: PricedLine) => (other: PricedLine) =>
  one.ProductID === other.ProductID && one.Spec === other.Spec && round(one.Price, 4) === round(other.Price, 4)

const isFullyDelivered = ({ Amount, SendedAmount }: ReservedLine) => SendedAmount >= Amount

/**
 * What was asked for the part of a line that is delivered, odd cents and all: the rest costs what is left of its price. Of lines
 * that are alike the first one that is open answers for those before it.
 */
const calculateDeliveredPrice = (line: ReservedLine, before: readonly ReservedLine[], delivered: readonly PricedLine[]) => {
  if (isFullyDelivered(line)) return line.TotalPrice
  if (!before.every(isFullyDelivered)) return 0
  const atOtherPrices = sumOf([...before, line], ({ SendedAmount }) => SendedAmount) - sumOf(delivered, ({ Amount }) => Amount)
  return cents(
    sumOf(delivered, ({ TotalPrice }) => TotalPrice)
    + atOtherPrices * line.Price
    - sumOf(before, ({ TotalPrice }) => TotalPrice),
  )
}

/** Counts what was delivered for the lines that reserved it. They fill up in order, and the last line of the goods takes what is over. */
export const allocateDeliveries = (reserved: readonly ReservedLine[], delivered: readonly PricedLine[]): ReservedLine[] => {
  const { left, over } = subtractGoods(reserved.map(line => ({ ...line, Price: round(line.Price, 4) })), delivered)
  const lines = reserved.map((line, index) => {
    const isOwn = ({ ProductID }: PricedLine) => ProductID === line.ProductID
    const more = reserved.slice(index + 1).some(isOwn) ? [] : over.filter(isOwn)
    return { ...line, SendedAmount: round(line.Amount - (left[index]?.Amount ?? 0) + sumOf(more, ({ Amount }) => Amount), 4) }
  })
  return lines.map((line, index) => ({
    ...line,
    SendedTotalPrice: calculateDeliveredPrice(line, lines.slice(0, index).filter(isAlike(line)), delivered.filter(isAlike(line))),
  }))
}

const statusOf = (lines: readonly ReservedLine[]): ReserveOrderStatus => {
  if (lines.every(isFullyDelivered)) return 2
  return lines.some(({ SendedAmount }) => SendedAmount > 0) ? 1 : 0
}

/**
 * A delivery belongs to the customer who reserved.
 * A new one also says which version of the reservation it goes by: others may have delivered meanwhile.
 */
export const checkDelivery = (call: Call, ReserveOrderID: number, CustomerID: number, isNew: boolean, shownVersion: number) => {
  const { db, StoreID } = call
  const order = db.get<Pick<ReserveOrder, 'OrderID' | 'CustomerID' | 'Status' | 'Version'>>(
    `select OrderID, CustomerID, Status, ${versionSql('reserveorder', 'XSDD')} from reserveorder where StoreID = ? and OrderID = ?`,
    StoreID, ReserveOrderID,
  ) ?? refuse('订单不存在或已被删除')
  if (isNew) {
    if (order.Status === 2) refuse('该订单已全部发货', -409)
    checkVersion(call, order, shownVersion)
  }
  if (order.CustomerID !== CustomerID) refuse('该订单属于其他客户')
}

/** Who took a reservation: its deliveries are his sales too, whoever hands out the goods. */
export const findReservationOperatorID = ({ db, StoreID }: StoreContext, ReserveOrderID: number) =>
  ReserveOrderID
    ? db.get<Pick<ReserveOrder, 'OperatorID'>>(
      'select OperatorID from reserveorder where StoreID = ? and OrderID = ?',
      StoreID, ReserveOrderID,
    )?.OperatorID
    : undefined

export const findReservedLines = ({ db, StoreID }: StoreContext, OrderID: number) => db.all<ReservedLine>(`
  select OrderProductID, ProductID, Spec, Amount, Price, TotalPrice, SendedAmount, SendedTotalPrice
  from reserveorderproduct where StoreID = ? and OrderID = ? order by OrderProductID`, StoreID, OrderID)

/** What a delivery may use of the deposit: all that the other ones left. */
export const depositLeft = ({ db, StoreID }: StoreContext, ReserveOrderID: number, except = 0) =>
  cents(db.get<{ Rest: number }>(`
    select EarnestMoney - (
      select total(EarnestPay) from salesorder
      where salesorder.StoreID = reserveorder.StoreID and ReserveOrderID = reserveorder.OrderID and ReserveOrderID > 0
        and salesorder.OrderID <> ?
    ) as Rest
    from reserveorder where StoreID = ? and OrderID = ?`, except, StoreID, ReserveOrderID)?.Rest ?? 0)

/**
 * Works out from the sales that deliver a reservation what is delivered of it and what remains
 * of its deposit. Called whenever one of them or the reservation itself changes, so there is
 * nothing to take back.
 */
export const recalculateReservation = (books: StoreContext, OrderID: number) => {
  const { db, StoreID } = books
  const key = { StoreID, OrderID }
  const delivered = db.all<PricedLine>(`
    select ProductID, Spec, Amount, saleorderproduct.Price, saleorderproduct.TotalPrice
    from salesorder join saleorderproduct using (StoreID, OrderID)
    where StoreID = ? and ReserveOrderID = ? and ReserveOrderID > 0`, StoreID, OrderID)
  const lines = allocateDeliveries(findReservedLines(books, OrderID), delivered)
  for (const { OrderProductID, SendedAmount, SendedTotalPrice } of lines) {
    db.run(
      'update reserveorderproduct set SendedAmount = ?, SendedTotalPrice = ? where StoreID = ? and OrderID = ? and OrderProductID = ?',
      SendedAmount, SendedTotalPrice, StoreID, OrderID, OrderProductID,
    )
  }
  db.update('reserveorder', { Status: statusOf(lines), RemainEarnestMoney: depositLeft(books, OrderID) }, key)
}

/** A sale that delivers a reservation was saved, changed or deleted: whoever saw the reservation before has to look at it again. */
export const refreshReservation = (books: StoreContext, OrderID: number) => {
  recalculateReservation(books, OrderID)
  bumpVersion(books, 'XSDD', OrderID)
}
