import { unpaidSaleAmount, unpaidPurchaseAmount } from '#model/unpaidAmount.ts'
import type { PurchaseOrder } from '#model/purchase.ts'
import { sumAmountsByProduct, findReturnExcess, maxMoneyRefund, pointsThatPaid, calculateDebtReductionByReturn, withoutReturns, type Payment, type Returnable } from '#model/returns.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'
import type { SentLine } from '#server/trade/lines.ts'
import {
  requireOrder, purchase, purchaseReturn, removeOrder, sale, salesReturn, findLines, findOrder, type OrderRow, type DocumentKind,
} from '#server/trade/orders.ts'

/** The fields of a document that matter for its returns. Purchases have neither card payments nor points, so these are optional. */
interface TradedRow extends OrderRow, Partial<Omit<Payment, 'Pay'>> {
  TotalPriceFinal: number
  Pay: number
  Point?: number
  EarnestPay?: number
  SalesOtherIncome?: number
  ExpendTakenOff?: number
  CustomerID?: number
  SupplierID?: number
  SalesOrderID?: number
  PurchaseOrderID?: number
}

/** What differs between returns of sales and returns of purchases. */
export interface ReturnRules {
  source: DocumentKind
  returns: DocumentKind
  sourceID: 'SalesOrderID' | 'PurchaseOrderID'
  partyID: 'CustomerID' | 'SupplierID'
  /** The balance in the ledger that has the party's debt. */
  debt: 'customer' | 'supplier'
  /** The unpaid amount of a document as it was saved, before any returns. */
  calculateOpenAmount: (order: Required<TradedRow>) => number
}

export const saleReturnRules: ReturnRules = {
  source: sale, returns: salesReturn, sourceID: 'SalesOrderID',
  partyID: 'CustomerID', debt: 'customer', calculateOpenAmount: unpaidSaleAmount,
}
export const purchaseReturnRules: ReturnRules = {
  source: purchase, returns: purchaseReturn, sourceID: 'PurchaseOrderID',
  partyID: 'SupplierID', debt: 'supplier', calculateOpenAmount: unpaidPurchaseAmount,
}

const emptyFields = {
  CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0, EarnestPay: 0, SalesOtherIncome: 0, ExpendTakenOff: 0,
  Created: '', Version: 0, CustomerID: 0, SupplierID: 0, SalesOrderID: 0, PurchaseOrderID: 0,
}

const loadLinesAndAmounts = (call: Call, trade: DocumentKind, row: TradedRow) => {
  const lines = findLines<SentLine>(call, trade, row.OrderID)
  const Lines = lines.map(({ OrderProductID, ProductID, Spec, Price, Amount, TotalPriceFinal }) =>
    ({ OrderProductID, ProductID, Spec, Price, Amount, SoldAmount: Amount, TotalPriceFinal }))
  const { TotalPriceFinal, Pay, CardPay, PointPay, PointTransPrice, Point } = { ...emptyFields, ...row }
  return {
    Lines, TotalPrice: cents(sumOf(lines, line => line.TotalPrice)),
    TotalPriceFinal, Pay, CardPay, PointPay, PointTransPrice, Point,
  }
}

const findReturns = ({ db, StoreID }: Call, { returns, sourceID }: ReturnRules, OrderID: number, except = 0) =>
  db.all<TradedRow>(
    `select * from ${returns.orders} where StoreID = ? and ${sourceID} = ? and ${sourceID} > 0 and OrderID <> ?`,
    StoreID, OrderID, except,
  )

/** What can still be returned of a document. `except` is a return that isn't counted, because it is being shown or edited. */
const calculateReturnable = (call: Call, rules: ReturnRules, order: TradedRow, except?: number): Returnable => {
  const { SalesOtherIncome, ExpendTakenOff, EarnestPay } = { ...emptyFields, ...order }
  const sourceAmounts = loadLinesAndAmounts(call, rules.source, order)
  const settled = order.SettledBy ? order.OpenAmount : 0
  return withoutReturns(
    // Older releases subtracted the store's own costs from the debt of a sale (`ExpendTakenOff`). The customer never paid
    // this amount, so it can't be refunded.
    {
      ...sourceAmounts,
      TotalPriceFinal: cents(sourceAmounts.TotalPriceFinal - ExpendTakenOff),
      Fees: SalesOtherIncome,
      Pay: cents(sourceAmounts.Pay + EarnestPay + settled),
    },
    findReturns(call, rules, order.OrderID, except).map(row => loadLinesAndAmounts(call, rules.returns, row)),
  )
}

/** What can still be returned of a document. For a return, this is about the document that it came from. */
export const findReturnable = (call: Call, rules: ReturnRules, trade: DocumentKind, order: Pick<TradedRow, 'OrderID' | ReturnRules['sourceID']>) => {
  const isReturn = trade === rules.returns
  const from = findOrder<TradedRow>(call, rules.source, isReturn ? order[rules.sourceID] ?? 0 : order.OrderID)
  return from && calculateReturnable(call, rules, from, isReturn ? order.OrderID : undefined)
}

/** The unpaid amount of a document, less what its returns took off the debt. */
export const deductReturnsFromOpenAmount = (call: Call, rules: ReturnRules, OrderID: number, open: number) =>
  Math.max(0, cents(open - sumOf(findReturns(call, rules, OrderID), calculateDebtReductionByReturn)))

/** Updates the unpaid amount after a return. A settled document keeps its amount: this is what the receipt or payment has paid. */
export const recalculateOpenAmount = (call: Call, rules: ReturnRules, OrderID: number) => {
  const order = findOrder<TradedRow>(call, rules.source, OrderID)
  if (!order || order.SettledBy) return
  const OpenAmount = deductReturnsFromOpenAmount(call, rules, OrderID, rules.calculateOpenAmount({ ...emptyFields, ...order }))
  call.db.update(rules.source.orders, { OpenAmount }, { StoreID: call.StoreID, OrderID })
}

const keepWarehouseIDIfActive = ({ db, StoreID }: Call, WarehouseID: number) =>
  db.get('select 1 from warehouse where StoreID = ? and WarehouseID = ? and Status <> 0', StoreID, WarehouseID) ? WarehouseID : 0

/**
 * Returns the document from which a return was started, and the return with that document's id. A saved return can't change
 * to another document. The products of a new return go back to the warehouse that they came from.
 */
export const resolveReturnSource = <Order extends { WarehouseID: number }>(
  call: Call,
  rules: ReturnRules,
  OrderID: number,
  order: Order & Partial<TradedRow>,
) => {
  const before = findOrder<TradedRow>(call, rules.returns, OrderID)
  const startID = (before ?? order)[rules.sourceID] ?? 0
  const from = findOrder<TradedRow & Pick<PurchaseOrder, 'IsArrival'>>(call, rules.source, startID)
  if (startID && !from && !before) refuse('单据不存在或已被删除')
  if (from?.IsArrival === 0 && !before) refuse('货品还没有到货，不能退货，请修改或删除该采购单')
  return {
    from,
    order: {
      ...order,
      [rules.sourceID]: startID,
      WarehouseID: from && !before ? keepWarehouseIDIfActive(call, from.WarehouseID) : order.WarehouseID,
    },
  }
}

/**
 * Refuses to lower or delete a return if this would bring back debt for a document that is already settled: no list of
 * unpaid documents would show that debt.
 */
const checkSettledOrderStaysPaid = (
  call: Call, rules: ReturnRules, from: TradedRow | undefined, before: TradedRow | undefined, newDebtReduction = 0,
) => {
  const restoredDebt = before ? calculateDebtReductionByReturn(before) - newDebtReduction : 0
  if (!from?.SettledBy || restoredDebt <= 0) return
  const open = deductReturnsFromOpenAmount(call, rules, from.OrderID, rules.calculateOpenAmount({ ...emptyFields, ...from }) + restoredDebt)
  if (open > from.OpenAmount) refuse('原单据已结清，请先删除关联的收款单或付款单')
}

type Goods = Pick<SentLine, 'ProductID' | 'ProductName' | 'Spec' | 'Price' | 'Amount'>

/** Refuses a return that takes more than is left of its document. The quantities and amounts of a saved return may stay or be lowered. */
export const checkReturn = (
  call: Call,
  rules: ReturnRules,
  from: TradedRow,
  before: TradedRow | undefined,
  order: Omit<TradedRow, 'SettledBy'>,
  lines: readonly Goods[],
  linesBefore: readonly Goods[],
) => {
  if (order[rules.partyID] !== from[rules.partyID] && order[rules.partyID] !== before?.[rules.partyID]) refuse('退货单属于原单据的客户或供应商，不能更换')
  const returnable = calculateReturnable(call, rules, from, order.OrderID)
  const [returnableByProduct, amountsBefore, amountsNow] = [returnable.Lines, linesBefore, lines].map(sumAmountsByProduct)
  for (const { ProductID, ProductName } of lines) {
    const [returnableAmount, newAmount] = [returnableByProduct?.get(ProductID) ?? 0, amountsNow?.get(ProductID) ?? 0]
    if (newAmount > Math.max(returnableAmount, amountsBefore?.get(ProductID) ?? 0)) refuse('【{}】最多还能退:{}', -1, ProductName, returnableAmount)
  }
  const [now, previous] = [
    { ...emptyFields, ...order, Lines: lines }, { ...emptyFields, TotalPriceFinal: 0, Pay: 0, ...before, Lines: linesBefore },
  ]
  const isMore = (field: 'CardPay' | 'PointPay' | 'PointTransPrice', limit = returnable[field]) => now[field] > Math.max(limit, previous[field])
  if (isMore('CardPay') || isMore('PointTransPrice') || isMore('PointPay', pointsThatPaid(returnable, now.PointTransPrice))) {
    refuse('退回会员卡和积分的金额不能大于其支付的金额')
  }
  const excess = findReturnExcess(returnable, now, previous)
  if (excess) refuse(excess)
  checkSettledOrderStaysPaid(call, rules, from, before, calculateDebtReductionByReturn(order))
}

/** Refuses to change a document so that it has less than was returned of it, or another customer or supplier. */
export const checkEditCoversReturns = (
  call: Call,
  rules: ReturnRules,
  before: TradedRow,
  order: Pick<TradedRow, 'TotalPriceFinal'> & Partial<TradedRow>,
  lines: readonly Goods[],
  linesBefore: readonly Goods[],
) => {
  const returns = findReturns(call, rules, before.OrderID)
  if (!returns.length) return
  if (order[rules.partyID] !== before[rules.partyID]) refuse('该单据已有退货，不能更换客户或供应商')
  const [newAmounts, previousAmounts] = [lines, linesBefore].map(sumAmountsByProduct)
  const returned = returns.flatMap(({ OrderID }) => findLines<SentLine>(call, rules.returns, OrderID))
  for (const [ProductID, returnedAmount] of sumAmountsByProduct(returned)) {
    const newAmount = newAmounts?.get(ProductID) ?? 0
    if (newAmount < returnedAmount && newAmount < (previousAmounts?.get(ProductID) ?? 0)) {
      refuse('【{}】已退货，数量不能少于:{}', -1, returned.find(line => line.ProductID === ProductID)?.ProductName ?? '', returnedAmount)
    }
  }
  // Returns count with their own amounts: the document may have had another discount rate at the time.
  const returnedTotal = cents(sumOf(returns, ({ TotalPriceFinal }) => TotalPriceFinal))
  // Products that were already refunded in money can't be paid by card or points afterwards, so an edit may not change the
  // payment like this.
  const leftInMoney = (row: TradedRow) =>
    cents(maxMoneyRefund(calculateReturnable(call, rules, row)) + sumOf(returns, calculateDebtReductionByReturn))
  const isByCard = leftInMoney({ ...before, ...order }) < Math.min(0, leftInMoney(before))
  if (isByCard || order.TotalPriceFinal < Math.min(returnedTotal, before.TotalPriceFinal)) refuse('该单据已有退货，请先删除退货单')
}

export const checkNothingReturned = (call: Call, rules: ReturnRules, OrderID: number) => {
  if (findReturns(call, rules, OrderID).length) refuse('该单据已有退货，请先删除退货单')
}

export const removeReturn = (call: Call, rules: ReturnRules, OrderID: number, Version: number) => {
  const order = requireOrder<TradedRow>(call, rules.returns, OrderID, Version)
  checkSettledOrderStaysPaid(call, rules, findOrder<TradedRow>(call, rules.source, order[rules.sourceID] ?? 0), order)
  removeOrder(call, rules.returns, OrderID)
  recalculateOpenAmount(call, rules, order[rules.sourceID] ?? 0)
}
