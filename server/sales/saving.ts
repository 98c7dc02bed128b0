import { isDeepStrictEqual } from 'node:util'
import { atCounter } from '#model/customer.ts'
import { openAmount, overpaid, stillTakenOff } from '#model/openAmount.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { renewSales, unitCost } from '#server/ledger/cost.ts'
import { overdrawn, type Change, type Posting } from '#server/ledger/ledger.ts'
import { bookGoods } from '#server/ledger/twoSteps.ts'
import { followPrices, forgetPrices } from '#server/parties/followPrices.ts'
import { forbid } from '#server/requests/access.ts'
import { refuse } from '#server/requests/answers.ts'
import type { Call } from '#server/requests/http.ts'
import { checkDelivery, depositLeft, followDelivery, reservedBy, reservedLines } from '#server/reserve/deliveries.ts'
import { saleEffects, salesReturnEffects } from '#server/sales/effects.ts'
import { removeExpressOrder } from '#server/sales/express.ts'
import type { SaleRow, SentSale } from '#server/sales/fields.ts'
import { checkLoose } from '#server/sales/looseReturns.ts'
import { checkReturnedPoints, pointsOfSale } from '#server/sales/points.ts'
import { followShare } from '#server/sales/shares.ts'
import { tellOf } from '#server/sms/tell.ts'
import { checkFree } from '#server/stock/shortage.ts'
import type { SentLine } from '#server/trade/lines.ts'
import {
  knownOrder, removeOrder, sale, salesReturn, storedLines, storedOrder, storeOrder, unchanged, type Trade,
} from '#server/trade/orders.ts'
import { namedCustomer } from '#server/trade/parties.ts'
import { prepareOrder } from '#server/trade/prepare.ts'
import {
  checkKept, checkNothingReturned, checkReturn, openLessReturns, removeReturn, renewOpen, saleBack, startOf,
} from '#server/trade/returns.ts'

const checkPayment = ({
  CustomerID, Pay, CardPay, Point, PointPay, PointTransPrice, SalesOtherIncome, SalesOtherExpend,
}: SentSale['SalesOrder']) => {
  if (Math.min(Pay, CardPay, Point, PointPay, PointTransPrice, SalesOtherIncome, SalesOtherExpend) < 0) refuse('金额不能小于零')
  if (atCounter(CustomerID) && (CardPay || PointTransPrice)) refuse('零售客户/批发客户没有会员卡和积分')
}

/**
 * A sale may not spend more of a card, of points or of the stock than there is.
 * Points that it earns less of when it is corrected may be spent already.
 */
const checkCovered = (call: Call, { PointPay }: { PointPay: number }, changes: readonly Change[]) => {
  if (overdrawn(changes, 'card')) refuse('会员卡扣款不能大于会员卡余额')
  if (PointPay && overdrawn(changes, 'points')) refuse('扣除积分不能大于剩余积分')
  checkFree(call, changes)
}

/** What sales and their returns have in common. */
const prepare = (call: Call, trade: Trade, OrderID: number, { SalesOrder: order, SaleOrderProducts }: SentSale, standing?: number) => {
  checkPayment(order)
  const { header, ...rest } = prepareOrder<SaleRow, typeof order>(call, trade, OrderID, order, SaleOrderProducts, standing)
  return { ...rest, header: { ...header, ...namedCustomer(call, order.CustomerID, order.CustomerName) } }
}

/** What the goods cost the store when they were sold, whatever the phone sends for that. */
const costed = <Order extends { TotalPriceFinal: number }>(call: Call, order: Order, sold: readonly SentLine[], CostDate: string) => {
  const lines = sold.map(line => {
    const Cost = cents(unitCost(call, line.ProductID, CostDate) * line.Amount)
    return { ...line, Cost, Profit: cents(line.TotalPriceFinal - Cost), CostDate }
  })
  const Cost = cents(sumOf(lines, line => line.Cost))
  return { lines, order: { ...order, Cost, Profit: cents(order.TotalPriceFinal - Cost) } }
}

const posting = (
  { Kind }: Trade,
  { OrderID, OrderDate, OperatorID, CustomerID, CustomerName }: ReturnType<typeof prepare>['header'],
  RequestID: string,
): Posting => ({
  Kind, OrderID, OrderDate, OperatorID, RequestID, Counterparty: 1, CounterpartyID: CustomerID, CounterpartyName: CustomerName,
})

const keepExtraFees = ({ db, StoreID }: Call, SalesOrderID: number, fees: SentSale['SalesOtherIncomeExpend']) => {
  db.run('delete from salesotherincomeexpend where StoreID = ? and SalesOrderID = ?', StoreID, SalesOrderID)
  if (fees) db.insert('salesotherincomeexpend', { ...fees, StoreID, SalesOrderID })
}

/** What came back of a sale goes on costing what it did then, when the sale gets another date. */
const followSale = (call: Call, SalesOrderID: number, CostDate: string) => {
  const { db, StoreID } = call
  const returned = db.all<{ ProductID: number }>(`
    update salesreturnorderproduct set CostDate = ?1
    where StoreID = ?2 and CostDate <> ?1
      and OrderID in (select OrderID from salesreturnorder where StoreID = ?2 and SalesOrderID = ?3 and SalesOrderID > 0)
    returning ProductID`, CostDate, StoreID, SalesOrderID)
  for (const ProductID of new Set(returned.map(line => line.ProductID))) renewSales(call, ProductID, CostDate)
}

const asked = ['CustomerID', 'TotalPriceFinal', 'SalesOtherIncome', 'ExpendTakenOff', 'Pay', 'CardPay', 'PointTransPrice'] as const

/** What a customer's own store has of a delivery in its books. */
const bookedByCustomer = (order: Pick<SaleRow, typeof asked[number]>, lines: readonly SentLine[]) =>
  [asked.map(name => order[name]), lines.map(({ ProductID, Amount, Price }) => [ProductID, Amount, Price])]

/** Whether a correction changes what a customer's own store has in its books. */
const changesPurchase = (
  before: SaleRow | undefined,
  linesBefore: readonly SentLine[],
  order: Partial<Pick<SaleRow, typeof asked[number]>>,
  lines: readonly SentLine[],
) => {
  if (!before?.CustomerPurchaseID) return false
  return !isDeepStrictEqual(bookedByCustomer(before, linesBefore), bookedByCustomer({ ...before, ...order }, lines))
}

/**
 * What pays a delivery of the deposit. Who corrects it uses no more than it did, whatever has become free since;
 * one that is sent anew is still a new one.
 */
const depositFor = (call: Call, header: ReturnType<typeof prepare>['header'], ReserveOrderID: number, corrected?: SaleRow) =>
  Math.min(depositLeft(call, ReserveOrderID, header.OrderID), corrected?.EarnestPay ?? Infinity, openAmount(header))

export const saveSale = (call: Call, OrderID: number, sent: SentSale, isCorrection = false) => {
  const { before, header: named, lines: sold, linesBefore } = prepare(
    call, sale, OrderID, sent, reservedBy(call, sent.SalesOrder.ReserveOrderID),
  )
  const header = { ...named, ExpendTakenOff: stillTakenOff(named, before?.ExpendTakenOff) }
  if (before?.SettledBy) refuse('不能修改已被关联的销售单')
  if (before) checkKept(call, saleBack, before, header, sold, linesBefore)
  if (changesPurchase(before, linesBefore, header, sold)) {
    refuse('客户已将该单据转为采购单，客户、货品和付款不能再修改，货品退回请开退货单')
  }
  const ReserveOrderID = before?.ReserveOrderID ?? header.ReserveOrderID
  if (ReserveOrderID) checkDelivery(call, ReserveOrderID, header.CustomerID, !before, sent.ReserveVersion)
  const EarnestPay = ReserveOrderID ? depositFor(call, header, ReserveOrderID, isCorrection ? before : undefined) : 0
  const open = openAmount({ ...header, EarnestPay })
  const OpenAmount = openLessReturns(call, saleBack, OrderID, open)
  const { order, lines } = costed(
    call,
    { ...header, Point: pointsOfSale(call, header, before), ReserveOrderID, EarnestPay, OpenAmount },
    sold,
    header.OrderDate,
  )
  if (overpaid(header) > (before ? overpaid(before) : 0)) refuse('本单实收不能大于折后应收')
  // What they didn't pay would be lost.
  if (atCounter(order.CustomerID) && open !== 0) refuse('零售客户/批发客户不能欠款')

  storeOrder(call, sale, OrderID, order, lines)
  followShare(call, sale, before, order)
  keepExtraFees(call, OrderID, sent.SalesOtherIncomeExpend)
  if (before) followSale(call, OrderID, order.OrderDate)
  const changes = bookGoods(
    call,
    posting(sale, order, sent.RequestID),
    saleEffects(order, lines),
    before && saleEffects(before, linesBefore),
  )
  checkCovered(call, order, changes)
  tellOf(call, changes)
  if (ReserveOrderID) followDelivery(call, ReserveOrderID)
  const reserved = ReserveOrderID ? reservedLines(call, ReserveOrderID) : undefined
  followPrices(call, { ...order, Kind: 'XSD', lines }, before && { ...before, Kind: 'XSD', lines: linesBefore }, reserved)
}

/** Returns come with their quantities and points under either sign and are kept under the positive one. */
const unsigned = (sent: SentSale): SentSale => ({
  ...sent,
  SalesOrder: { ...sent.SalesOrder, Point: Math.abs(sent.SalesOrder.Point) },
  SaleOrderProducts: sent.SaleOrderProducts.map(line => ({
    ...line, Amount: Math.abs(line.Amount), TotalPrice: Math.abs(line.TotalPrice), TotalPriceFinal: Math.abs(line.TotalPriceFinal),
  })),
})

/** The store of a customer for whom goods were reserved takes in what is left of their delivery. */
const followReturn = (call: Call, SalesOrderID: number) => {
  const { ReserveOrderID } = storedOrder<SaleRow>(call, sale, SalesOrderID) ?? {}
  if (ReserveOrderID) followDelivery(call, ReserveOrderID)
}

/** A delivery that came back in part was taken in without that. */
const refuseTakenOff = () => refuse('客户的采购单已扣除该退货，客户、货品和金额不能再修改，也不能删除')

/** Printing a return saves it first, so a return that comes back as it is stored needs no permission. */
export const saveSalesReturn = (call: Call, OrderID: number, sent: SentSale, mayEdit = true) => {
  const positive = unsigned(sent)
  const { from, order: started } = startOf(call, saleBack, OrderID, positive.SalesOrder)
  // What comes back of a sale is taken off the figures of whoever made it.
  const { before, header: named, lines: returned, linesBefore } = prepare(
    call, salesReturn, OrderID, { ...positive, SalesOrder: started }, from?.OperatorID,
  )
  const header = { ...named, OpenAmount: 0 }
  if (before && unchanged(before, header, linesBefore, returned)) return
  if (!mayEdit) forbid()
  if (changesPurchase(before, linesBefore, header, returned)) refuseTakenOff()
  if (atCounter(header.CustomerID) && header.Pay > header.TotalPriceFinal) refuse('零售客户/批发客户不能欠款')
  if (from) checkReturn(call, saleBack, from, before, header, returned, linesBefore)
  else {
    checkReturnedPoints(call, header, before)
    checkLoose(call, header, before, returned, linesBefore)
  }
  const { order, lines } = costed(call, { ...header, SalesOrderID: from?.OrderID ?? 0 }, returned, from?.OrderDate ?? header.OrderDate)
  storeOrder(call, salesReturn, OrderID, order, lines)
  followShare(call, salesReturn, before, order)
  const changes = bookGoods(
    call,
    posting(salesReturn, order, sent.RequestID),
    salesReturnEffects(order, lines),
    before && salesReturnEffects(before, linesBefore),
  )
  if (from) {
    renewOpen(call, saleBack, from.OrderID)
    followReturn(call, from.OrderID)
  } else if (order.Point > (before?.Point ?? 0) && overdrawn(changes, 'points')) refuse('扣回积分不能大于剩余积分')
}

export const removeSalesReturn = (call: Call, OrderID: number, Version: number) => {
  const { CustomerPurchaseID, SalesOrderID = 0 } = knownOrder<SaleRow>(call, salesReturn, OrderID, Version)
  if (CustomerPurchaseID) refuseTakenOff()
  removeReturn(call, saleBack, OrderID, Version)
  followReturn(call, SalesOrderID)
}

export const removeSale = (call: Call, OrderID: number, Version: number) => {
  const order = knownOrder<SaleRow>(call, sale, OrderID, Version)
  const { SettledBy, ReserveOrderID, CustomerPurchaseID } = order
  if (SettledBy) refuse('不能删除已被关联的销售单')
  if (CustomerPurchaseID) refuse('客户已将该单据转为采购单，不能删除')
  checkNothingReturned(call, saleBack, OrderID)
  forgetPrices(call, { ...order, Kind: 'XSD', lines: storedLines(call, sale, OrderID) })
  removeOrder(call, sale, OrderID)
  keepExtraFees(call, OrderID, undefined)
  removeExpressOrder(call, OrderID)
  if (ReserveOrderID) followDelivery(call, ReserveOrderID)
}
