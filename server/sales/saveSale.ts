import { isDeepStrictEqual } from 'node:util'
import { isWalkIn } from '#model/customer.ts'
import { unpaidSaleAmount, overpaidAmount, ownCostsDeductedFromTotal } from '#model/unpaidAmount.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { recalculateSaleCosts, findUnitCost } from '#server/ledger/documentCosts.ts'
import { findOverdraft, type BalanceChange, type Posting } from '#server/ledger/ledger.ts'
import { bookGoodsDocument } from '#server/ledger/twoStepStock.ts'
import { saveTypedPricesAsQuotes, removeQuotesOfDocument } from '#server/parties/documentQuotes.ts'
import { forbid } from '#server/requests/access.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'
import { checkDelivery, calculateDepositLeft, updateReservationAfterDelivery, findReservationOperatorID, findReservedLines } from '#server/reserve/deliveries.ts'
import { saleMovements, salesReturnMovements } from '#server/sales/saleMovements.ts'
import { removeExpressOrder } from '#server/sales/express.ts'
import type { SaleRow, SentSale } from '#server/sales/fields.ts'
import { checkUnlinkedRefund } from '#server/sales/unlinkedReturns.ts'
import { checkUnlinkedReturnPoints, calculateEarnedPoints } from '#server/sales/points.ts'
import { endShareIfCustomerChanged } from '#server/sales/shareLinks.ts'
import { sendChangeAlerts } from '#server/sms/changeAlerts.ts'
import { checkAvailableStock } from '#server/stock/shortage.ts'
import type { SentLine } from '#server/trade/lines.ts'
import {
  requireOrder, removeOrder, sale, salesReturn, findLines, findOrder, saveOrderRows, isUnchanged, type DocumentKind,
} from '#server/trade/orders.ts'
import { requireCustomerOrWalkIn } from '#server/trade/parties.ts'
import { prepareOrder } from '#server/trade/prepareOrder.ts'
import {
  checkEditCoversReturns, checkNothingReturned, checkReturn, deductReturnsFromOpenAmount, removeReturn, recalculateOpenAmount,
  saleReturnRules, resolveReturnSource,
} from '#server/trade/returns.ts'

const checkPayment = ({
  CustomerID, Pay, CardPay, Point, PointPay, PointTransPrice, SalesOtherIncome, SalesOtherExpend,
}: SentSale['SalesOrder']) => {
  if (Math.min(Pay, CardPay, Point, PointPay, PointTransPrice, SalesOtherIncome, SalesOtherExpend) < 0) refuse('金额不能小于零')
  if (isWalkIn(CustomerID) && (CardPay || PointTransPrice)) refuse('零售客户/批发客户没有会员卡和积分')
}

/**
 * Refuses a sale that takes more from the card, the points or the stock than there is. Points may fall below 0 if an edit
 * takes back earned points that the customer has already spent.
 */
const checkSufficientBalances = (call: Call, { PointPay }: { PointPay: number }, changes: readonly BalanceChange[]) => {
  if (findOverdraft(changes, 'card')) refuse('会员卡扣款不能大于会员卡余额')
  if (PointPay && findOverdraft(changes, 'points')) refuse('扣除积分不能大于剩余积分')
  checkAvailableStock(call, changes)
}

/** Checks and completes the fields that sales and sales returns have in common. */
const prepareSaleOrReturn = (
  call: Call, trade: DocumentKind, OrderID: number, { SalesOrder: order, SaleOrderProducts }: SentSale, defaultOperatorID?: number,
) => {
  checkPayment(order)
  const { header, ...rest } = prepareOrder<SaleRow, typeof order>(call, trade, OrderID, order, SaleOrderProducts, defaultOperatorID)
  return { ...rest, header: { ...header, ...requireCustomerOrWalkIn(call, order.CustomerID, order.CustomerName) } }
}

/**
 * Adds to a document and its lines what the products cost the store on `CostDate`, and the profit. What the phone sends for
 * these is ignored.
 */
const addCostAndProfitToOrder = <Order extends { TotalPriceFinal: number }>(
  call: Call, order: Order, sold: readonly SentLine[], CostDate: string,
) => {
  const lines = sold.map(line => {
    const Cost = cents(findUnitCost(call, line.ProductID, CostDate) * line.Amount)
    return { ...line, Cost, Profit: cents(line.TotalPriceFinal - Cost), CostDate }
  })
  const Cost = cents(sumOf(lines, line => line.Cost))
  return { lines, order: { ...order, Cost, Profit: cents(order.TotalPriceFinal - Cost) } }
}

const toSalePosting = (
  { Kind }: DocumentKind,
  { OrderID, OrderDate, OperatorID, CustomerID, CustomerName }: ReturnType<typeof prepareSaleOrReturn>['header'],
  RequestID: string,
): Posting => ({
  Kind, OrderID, OrderDate, OperatorID, RequestID, Counterparty: 1, CounterpartyID: CustomerID, CounterpartyName: CustomerName,
})

const replaceExtraFees = ({ db, StoreID }: Call, SalesOrderID: number, fees: SentSale['SalesOtherIncomeExpend']) => {
  db.run('delete from salesotherincomeexpend where StoreID = ? and SalesOrderID = ?', StoreID, SalesOrderID)
  if (fees) db.insert('salesotherincomeexpend', { ...fees, StoreID, SalesOrderID })
}

/** The products of a return cost what they did when they were sold. So when the sale gets another date, its returns follow. */
const updateReturnCostDates = (call: Call, SalesOrderID: number, CostDate: string) => {
  const { db, StoreID } = call
  const returned = db.all<{ ProductID: number }>(`
    update salesreturnorderproduct set CostDate = ?1
    where StoreID = ?2 and CostDate <> ?1
      and OrderID in (select OrderID from salesreturnorder where StoreID = ?2 and SalesOrderID = ?3 and SalesOrderID > 0)
    returning ProductID`, CostDate, StoreID, SalesOrderID)
  for (const ProductID of new Set(returned.map(line => line.ProductID))) recalculateSaleCosts(call, ProductID, CostDate)
}

const customerPurchaseFields = ['CustomerID', 'TotalPriceFinal', 'SalesOtherIncome', 'ExpendTakenOff', 'Pay', 'CardPay', 'PointTransPrice'] as const

/** The values of a delivery that the customer's own store has copied into a purchase. */
const pickCustomerPurchaseValues = (order: Pick<SaleRow, typeof customerPurchaseFields[number]>, lines: readonly SentLine[]) =>
  [customerPurchaseFields.map(name => order[name]), lines.map(({ ProductID, Amount, Price }) => [ProductID, Amount, Price])]

/** Whether an edit changes values that the customer's own store has already copied into a purchase. */
const isCustomerPurchaseAffected = (
  before: SaleRow | undefined,
  linesBefore: readonly SentLine[],
  order: Partial<Pick<SaleRow, typeof customerPurchaseFields[number]>>,
  lines: readonly SentLine[],
) => {
  if (!before?.CustomerPurchaseID) return false
  return !isDeepStrictEqual(pickCustomerPurchaseValues(before, linesBefore), pickCustomerPurchaseValues({ ...before, ...order }, lines))
}

/** Checks and completes the fields of a sale, and reads what is stored of it so far. */
const prepareSale = (call: Call, OrderID: number, sent: SentSale) => {
  const operatorID = findReservationOperatorID(call, sent.SalesOrder.ReserveOrderID)
  const { before, header, ...lines } = prepareSaleOrReturn(call, sale, OrderID, sent, operatorID)
  return {
    ...lines,
    before,
    header: { ...header, ExpendTakenOff: ownCostsDeductedFromTotal(header, before?.ExpendTakenOff) },
    ReserveOrderID: before?.ReserveOrderID ?? header.ReserveOrderID,
  }
}

type PreparedSale = ReturnType<typeof prepareSale>

/** Refuses what doesn't fit the documents that refer to the sale, or the reservation that it delivers. */
const checkLinkedDocuments = (
  call: Call, { before, linesBefore, header, lines, ReserveOrderID }: PreparedSale, ReserveVersion: number,
) => {
  if (before?.SettledBy) refuse('不能修改已被关联的销售单')
  if (before) checkEditCoversReturns(call, saleReturnRules, before, header, lines, linesBefore)
  if (isCustomerPurchaseAffected(before, linesBefore, header, lines)) {
    refuse('客户已将该单据转为采购单，客户、货品和付款不能再修改，货品退回请开退货单')
  }
  if (ReserveOrderID) checkDelivery(call, ReserveOrderID, header.CustomerID, !before, ReserveVersion)
}

/**
 * The part of the deposit that a delivery uses. An edited delivery uses no more than before, even if more is free by now. A
 * form that is sent again after a lost reply still counts as new.
 */
const calculateDepositToUse = (call: Call, header: PreparedSale['header'], ReserveOrderID: number, corrected?: SaleRow) =>
  Math.min(calculateDepositLeft(call, ReserveOrderID, header.OrderID), corrected?.EarnestPay ?? Infinity, unpaidSaleAmount(header))

/** Adds the deposit that pays a part of the sale, the unpaid amount, the earned points, and what the products cost. */
const calculateSale = (call: Call, { before, header, lines, ReserveOrderID }: PreparedSale, isCorrection: boolean) => {
  const EarnestPay = ReserveOrderID ? calculateDepositToUse(call, header, ReserveOrderID, isCorrection ? before : undefined) : 0
  const OpenAmount = deductReturnsFromOpenAmount(call, saleReturnRules, header.OrderID, unpaidSaleAmount({ ...header, EarnestPay }))
  const Point = calculateEarnedPoints(call, header, before)
  return addCostAndProfitToOrder(call, { ...header, ReserveOrderID, EarnestPay, OpenAmount, Point }, lines, header.OrderDate)
}

export const saveSale = (call: Call, OrderID: number, sent: SentSale, isCorrection = false) => {
  const prepared = prepareSale(call, OrderID, sent)
  const { before, linesBefore, header, ReserveOrderID } = prepared
  checkLinkedDocuments(call, prepared, sent.ReserveVersion)
  const { order, lines } = calculateSale(call, prepared, isCorrection)
  if (overpaidAmount(header) > (before ? overpaidAmount(before) : 0)) refuse('本单实收不能大于折后应收')
  // Walk-in customers have no debt, so an unpaid rest would be lost.
  if (isWalkIn(order.CustomerID) && unpaidSaleAmount(order) !== 0) refuse('零售客户/批发客户不能欠款')

  saveOrderRows(call, sale, OrderID, order, lines)
  endShareIfCustomerChanged(call, sale, before, order)
  replaceExtraFees(call, OrderID, sent.SalesOtherIncomeExpend)
  if (before) updateReturnCostDates(call, OrderID, order.OrderDate)
  const changes = bookGoodsDocument(
    call,
    toSalePosting(sale, order, sent.RequestID),
    saleMovements(order, lines),
    before && saleMovements(before, linesBefore),
  )
  checkSufficientBalances(call, order, changes)
  sendChangeAlerts(call, changes)
  if (ReserveOrderID) updateReservationAfterDelivery(call, ReserveOrderID)
  const reserved = ReserveOrderID ? findReservedLines(call, ReserveOrderID) : undefined
  saveTypedPricesAsQuotes(call, { ...order, Kind: 'XSD', lines }, before && { ...before, Kind: 'XSD', lines: linesBefore }, reserved)
}

/** Phones send the quantities and points of returns with either sign; they are stored as positive numbers. */
const withPositiveAmounts = (sent: SentSale): SentSale => ({
  ...sent,
  SalesOrder: { ...sent.SalesOrder, Point: Math.abs(sent.SalesOrder.Point) },
  SaleOrderProducts: sent.SaleOrderProducts.map(line => ({
    ...line, Amount: Math.abs(line.Amount), TotalPrice: Math.abs(line.TotalPrice), TotalPriceFinal: Math.abs(line.TotalPriceFinal),
  })),
})

/**
 * If the sale delivered a reservation, the customer's own store may be about to copy that delivery. The reservation gets a
 * new version, so that this store must first read what the return has left.
 */
const updateReservationOfSale = (call: Call, SalesOrderID: number) => {
  const { ReserveOrderID } = findOrder<SaleRow>(call, sale, SalesOrderID) ?? {}
  if (ReserveOrderID) updateReservationAfterDelivery(call, ReserveOrderID)
}

/** The customer's own store has already copied the delivery without these products. */
const refuseDeductedReturn = () => refuse('客户的采购单已扣除该退货，客户、货品和金额不能再修改，也不能删除')

/** The app saves a return each time before it prints it, so nobody needs a right to save it unchanged. */
export const saveSalesReturn = (call: Call, OrderID: number, sent: SentSale, mayEdit = true) => {
  const positive = withPositiveAmounts(sent)
  const { from, order: linkedOrder } = resolveReturnSource(call, saleReturnRules, OrderID, positive.SalesOrder)
  // The operator of the sale is the default for its return, which lowers that person's sales figures.
  const { before, header: preparedHeader, lines: returned, linesBefore } = prepareSaleOrReturn(
    call, salesReturn, OrderID, { ...positive, SalesOrder: linkedOrder }, from?.OperatorID,
  )
  const header = { ...preparedHeader, OpenAmount: 0 }
  if (before && isUnchanged(before, header, linesBefore, returned)) return
  if (!mayEdit) forbid()
  if (isCustomerPurchaseAffected(before, linesBefore, header, returned)) refuseDeductedReturn()
  if (isWalkIn(header.CustomerID) && header.Pay > header.TotalPriceFinal) refuse('零售客户/批发客户不能欠款')
  if (from) checkReturn(call, saleReturnRules, from, before, header, returned, linesBefore)
  else {
    checkUnlinkedReturnPoints(call, header, before)
    checkUnlinkedRefund(call, header, before, returned, linesBefore)
  }
  const { order, lines } = addCostAndProfitToOrder(
    call, { ...header, SalesOrderID: from?.OrderID ?? 0 }, returned, from?.OrderDate ?? header.OrderDate,
  )
  saveOrderRows(call, salesReturn, OrderID, order, lines)
  endShareIfCustomerChanged(call, salesReturn, before, order)
  const changes = bookGoodsDocument(
    call,
    toSalePosting(salesReturn, order, sent.RequestID),
    salesReturnMovements(order, lines),
    before && salesReturnMovements(before, linesBefore),
  )
  if (from) {
    recalculateOpenAmount(call, saleReturnRules, from.OrderID)
    updateReservationOfSale(call, from.OrderID)
  } else if (order.Point > (before?.Point ?? 0) && findOverdraft(changes, 'points')) refuse('扣回积分不能大于剩余积分')
}

export const removeSalesReturn = (call: Call, OrderID: number, Version: number) => {
  const { CustomerPurchaseID, SalesOrderID = 0 } = requireOrder<SaleRow>(call, salesReturn, OrderID, Version)
  if (CustomerPurchaseID) refuseDeductedReturn()
  removeReturn(call, saleReturnRules, OrderID, Version)
  updateReservationOfSale(call, SalesOrderID)
}

export const removeSale = (call: Call, OrderID: number, Version: number) => {
  const order = requireOrder<SaleRow>(call, sale, OrderID, Version)
  const { SettledBy, ReserveOrderID, CustomerPurchaseID } = order
  if (SettledBy) refuse('不能删除已被关联的销售单')
  if (CustomerPurchaseID) refuse('客户已将该单据转为采购单，不能删除')
  checkNothingReturned(call, saleReturnRules, OrderID)
  removeQuotesOfDocument(call, { ...order, Kind: 'XSD', lines: findLines(call, sale, OrderID) })
  removeOrder(call, sale, OrderID)
  replaceExtraFees(call, OrderID, undefined)
  removeExpressOrder(call, OrderID)
  if (ReserveOrderID) updateReservationAfterDelivery(call, ReserveOrderID)
}
