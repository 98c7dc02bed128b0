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
import { checkVersionIsCurrent } from '#server/requests/edits.ts'
import type { Call } from '#server/requests/http.ts'

/**
 * Any of these rights is enough to open, change and deliver a reservation. `seeFunds` is among them because the list of
 * funds contains deposits, and opens their reservations.
 */
export const reservationRights = [Right.seeReservations, Right.reserve, Right.seeFunds]

export const seesOnlyOwnReservations = (call: Call) => !may(call) && may(call, Right.ownReservations)

/** The `OperatorID` by which lists of reservations are filtered, 0 = no filter. */
export const reservationOperatorIDFilter = (call: Call) => seesOnlyOwnReservations(call) ? call.UserID : 0

type PricedLine = Pick<ReserveOrderProduct, 'ProductID' | 'Amount' | 'Price' | 'TotalPrice'> & { Spec: string }

interface ReservedLine extends PricedLine {
  OrderProductID: number
  SendedAmount: number
  SendedTotalPrice: number
}

/** What lines have in common if they are alike. Sales store prices with four decimals, so only these are compared. */
const keyOf = ({ ProductID, Spec, Price }: PricedLine) => [ProductID, Spec, round(Price, 4)].join()

const isFullyDelivered = ({ Amount, SendedAmount }: ReservedLine) => SendedAmount >= Amount

/**
 * The part of a line's price that was charged for its deliveries, exact to the cent: the rest of the line costs what is
 * left. If several lines are alike, the first one that isn't fully delivered gets the difference between what was charged
 * and the prices of the lines before it.
 */
const calculateDeliveredTotalPrice = (line: ReservedLine, before: readonly ReservedLine[], delivered: readonly PricedLine[]) => {
  if (isFullyDelivered(line)) return line.TotalPrice
  if (!before.every(isFullyDelivered)) return 0
  const atOtherPrices = sumOf([...before, line], ({ SendedAmount }) => SendedAmount) - sumOf(delivered, ({ Amount }) => Amount)
  return cents(
    sumOf(delivered, ({ TotalPrice }) => TotalPrice)
    + atOtherPrices * line.Price
    - sumOf(before, ({ TotalPrice }) => TotalPrice),
  )
}

/** What was delivered beyond the order counts for the last line that fits best: by size, then by price, then by whether it is free. */
const findSurplusLine = (reserved: readonly ReservedLine[], surplus: PricedLine) => {
  const ofProduct = reserved.filter(({ ProductID }) => ProductID === surplus.ProductID)
  const ofSize = ofProduct.filter(({ Spec }) => Spec === surplus.Spec)
  const lines = ofSize.length ? ofSize : ofProduct
  return lines.findLast(({ Price }) => round(Price, 4) === round(surplus.Price, 4))
    ?? lines.findLast(({ Price }) => !Price === !surplus.Price)
    ?? lines.at(-1)
}

/** Counts delivered quantities for the reserved lines, in their order. */
export const allocateDeliveries = (reserved: readonly ReservedLine[], delivered: readonly PricedLine[]): ReservedLine[] => {
  const { left, over } = subtractGoods(reserved.map(line => ({ ...line, Price: round(line.Price, 4) })), delivered)
  const surplus = Map.groupBy(over, each => findSurplusLine(reserved, each))
  const lines = reserved.map((line, index) => ({
    ...line,
    SendedAmount: round(line.Amount - (left[index]?.Amount ?? 0) + sumOf(surplus.get(line) ?? [], ({ Amount }) => Amount), 4),
  }))
  const [linesByKey, deliveredByKey] = [Map.groupBy(lines, keyOf), Map.groupBy(delivered, keyOf)]
  return lines.map(line => {
    const alike = linesByKey.get(keyOf(line)) ?? []
    return {
      ...line,
      SendedTotalPrice: calculateDeliveredTotalPrice(line, alike.slice(0, alike.indexOf(line)), deliveredByKey.get(keyOf(line)) ?? []),
    }
  })
}

const calculateStatus = (lines: readonly ReservedLine[]): ReserveOrderStatus => {
  if (lines.every(isFullyDelivered)) return 2
  return lines.some(({ SendedAmount }) => SendedAmount > 0) ? 1 : 0
}

/**
 * Refuses a delivery to a customer other than the one who reserved. A new delivery is also refused if a colleague has
 * delivered or changed something since the page was loaded (`shownVersion`).
 */
export const checkDelivery = (call: Call, ReserveOrderID: number, CustomerID: number, isNew: boolean, shownVersion: number) => {
  const { db, StoreID } = call
  const order = db.get<Pick<ReserveOrder, 'OrderID' | 'CustomerID' | 'Status' | 'Version'>>(
    `select OrderID, CustomerID, Status, ${versionSql('reserveorder', 'XSDD')} from reserveorder where StoreID = ? and OrderID = ?`,
    StoreID, ReserveOrderID,
  ) ?? refuse('订单不存在或已被删除')
  if (isNew) {
    if (order.Status === 2) refuse('该订单已全部发货', -409)
    checkVersionIsCurrent(call, order, shownVersion)
  }
  if (order.CustomerID !== CustomerID) refuse('该订单属于其他客户')
}

/** Deliveries count as sales of the operator who took the reservation, even if a colleague hands out the products. */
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

/** The part of the deposit that deliveries haven't used. The delivery `except` isn't counted. */
export const calculateDepositLeft = ({ db, StoreID }: StoreContext, ReserveOrderID: number, except = 0) =>
  cents(db.get<{ Rest: number }>(`
    select EarnestMoney - (
      select total(EarnestPay) from salesorder
      where salesorder.StoreID = reserveorder.StoreID and ReserveOrderID = reserveorder.OrderID and ReserveOrderID > 0
        and salesorder.OrderID <> ?
    ) as Rest
    from reserveorder where StoreID = ? and OrderID = ?`, except, StoreID, ReserveOrderID)?.Rest ?? 0)

/**
 * Calculates what was delivered of a reservation and what is left of its deposit. This always starts from all of its
 * deliveries, so a changed or deleted one doesn't need a correction.
 */
export const recalculateReservation = (context: StoreContext, OrderID: number) => {
  const { db, StoreID } = context
  const key = { StoreID, OrderID }
  const delivered = db.all<PricedLine>(`
    select ProductID, Spec, Amount, saleorderproduct.Price, saleorderproduct.TotalPrice
    from salesorder join saleorderproduct using (StoreID, OrderID)
    where StoreID = ? and ReserveOrderID = ? and ReserveOrderID > 0`, StoreID, OrderID)
  const lines = allocateDeliveries(findReservedLines(context, OrderID), delivered)
  for (const { OrderProductID, SendedAmount, SendedTotalPrice } of lines) {
    db.run(
      'update reserveorderproduct set SendedAmount = ?, SendedTotalPrice = ? where StoreID = ? and OrderID = ? and OrderProductID = ?',
      SendedAmount, SendedTotalPrice, StoreID, OrderID, OrderProductID,
    )
  }
  db.update('reserveorder', { Status: calculateStatus(lines), RemainEarnestMoney: calculateDepositLeft(context, OrderID) }, key)
}

/**
 * Call this after a delivery was saved, changed or deleted. The reservation gets a new version, so that people who have the
 * old one open must read it again before they save.
 */
export const updateReservationAfterDelivery = (context: StoreContext, OrderID: number) => {
  recalculateReservation(context, OrderID)
  bumpVersion(context, 'XSDD', OrderID)
}
