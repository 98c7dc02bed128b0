import type { ReserveOrderStatus } from '#model/reserve.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { may } from '#server/access.ts'
import { refuse } from '#server/answers.ts'
import type { Call } from '#server/http.ts'
import type { Books } from '#server/ledger/movements.ts'

/** Who opens a reservation also changes and delivers it. Deposits stand among the funds: their list opens reservations too. */
export const openingReservations = [Right.seeReservations, Right.reserve, Right.seeFunds]

/** Who sees the own reservations only. */
export const seesOwn = (call: Call) => !may(call) && may(call, Right.ownReservations)

interface ReservedLine {
  OrderProductID: number
  ProductID: number
  Amount: number
  SendedAmount: number
}

/** Spreads what was delivered of each goods over the lines that reserved it: they fill up in order, and the last one takes what is over. */
export const deliver = <Line extends ReservedLine>(lines: readonly Line[], delivered: ReadonlyMap<number, number>): Line[] => {
  const left = new Map(delivered)
  const lastOf = new Map(lines.map(({ ProductID, OrderProductID }) => [ProductID, OrderProductID]))
  return lines.map(line => {
    const rest = left.get(line.ProductID) ?? 0
    const SendedAmount = lastOf.get(line.ProductID) === line.OrderProductID ? rest : Math.min(rest, line.Amount)
    left.set(line.ProductID, rest - SendedAmount)
    return { ...line, SendedAmount }
  })
}

const statusOf = (lines: readonly ReservedLine[]): ReserveOrderStatus => {
  if (lines.every(({ Amount, SendedAmount }) => SendedAmount >= Amount)) return 2
  return lines.some(({ SendedAmount }) => SendedAmount > 0) ? 1 : 0
}

/** A delivery belongs to the customer who reserved. */
export const checkDelivery = ({ db, StoreID }: Books, ReserveOrderID: number, CustomerID: number) => {
  const order = db.get<{ CustomerID: number }>('select CustomerID from reserveorder where StoreID = ? and OrderID = ?', StoreID, ReserveOrderID) ?? refuse('订单不存在或已被删除')
  if (order.CustomerID !== CustomerID) refuse('该订单属于其他客户')
}

/** What a delivery may use of the deposit: all that the other ones left. */
export const depositLeft = ({ db, StoreID }: Books, ReserveOrderID: number, except = 0) =>
  cents(db.get<{ Rest: number }>(`
    select EarnestMoney - (
      select total(EarnestPay) from salesorder where salesorder.StoreID = reserveorder.StoreID and ReserveOrderID = reserveorder.OrderID and salesorder.OrderID <> ?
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
  const delivered = db.all<{ ProductID: number, Amount: number }>(`
    select ProductID, sum(Amount) as Amount
    from salesorder join saleorderproduct using (StoreID, OrderID)
    where StoreID = ? and ReserveOrderID = ? group by ProductID`, StoreID, OrderID)
  const lines = deliver(
    db.all<ReservedLine>('select OrderProductID, ProductID, Amount, SendedAmount from reserveorderproduct where StoreID = ? and OrderID = ? order by OrderProductID', StoreID, OrderID),
    new Map(delivered.map(({ ProductID, Amount }) => [ProductID, Amount])),
  )
  for (const { OrderProductID, SendedAmount } of lines) db.update('reserveorderproduct', { SendedAmount }, { ...key, OrderProductID })
  db.update('reserveorder', { Status: statusOf(lines), RemainEarnestMoney: depositLeft(books, OrderID) }, key)
}
