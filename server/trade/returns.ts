import { openAmount, openPayable } from '#model/openAmount.ts'
import type { PurchaseOrder } from '#model/purchase.ts'
import { amountsOf, excessOf, notByCard, pointsFor, takenOffDebt, withoutReturns, type Payment, type Returnable } from '#model/returns.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { refuse } from '#server/requests/answers.ts'
import type { Call } from '#server/requests/http.ts'
import type { SentLine } from '#server/trade/lines.ts'
import {
  knownOrder, purchase, purchaseReturn, removeOrder, sale, salesReturn, storedLines, storedOrder, type OrderRow, type Trade,
} from '#server/trade/orders.ts'

/** What counts of a document when its goods come back. Suppliers know neither card, points nor fees. */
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

/** Documents whose goods may come back, and the returns that name them. */
export interface WayBack {
  source: Trade
  returns: Trade
  sourceID: 'SalesOrderID' | 'PurchaseOrderID'
  partyID: 'CustomerID' | 'SupplierID'
  /** Where the ledger keeps what the party owes, or is owed. */
  debt: 'customer' | 'supplier'
  /** What was left open when the document was saved. */
  openOf: (order: Required<TradedRow>) => number
}

export const saleBack: WayBack = {
  source: sale, returns: salesReturn, sourceID: 'SalesOrderID',
  partyID: 'CustomerID', debt: 'customer', openOf: openAmount,
}
export const purchaseBack: WayBack = {
  source: purchase, returns: purchaseReturn, sourceID: 'PurchaseOrderID',
  partyID: 'SupplierID', debt: 'supplier', openOf: openPayable,
}

const nothing = {
  CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0, EarnestPay: 0, SalesOtherIncome: 0, ExpendTakenOff: 0,
  Created: '', Version: 0, CustomerID: 0, SupplierID: 0, SalesOrderID: 0, PurchaseOrderID: 0,
}

const traded = (call: Call, trade: Trade, row: TradedRow) => {
  const lines = storedLines<SentLine>(call, trade, row.OrderID)
  const Lines = lines.map(({ OrderProductID, ProductID, Spec, Price, Amount, TotalPriceFinal }) =>
    ({ OrderProductID, ProductID, Spec, Price, Amount, SoldAmount: Amount, TotalPriceFinal }))
  const { TotalPriceFinal, Pay, CardPay, PointPay, PointTransPrice, Point } = { ...nothing, ...row }
  return {
    Lines, TotalPrice: cents(sumOf(lines, line => line.TotalPrice)),
    TotalPriceFinal, Pay, CardPay, PointPay, PointTransPrice, Point,
  }
}

const returnsOf = ({ db, StoreID }: Call, { returns, sourceID }: WayBack, OrderID: number, except = 0) =>
  db.all<TradedRow>(
    `select * from ${returns.orders} where StoreID = ? and ${sourceID} = ? and ${sourceID} > 0 and OrderID <> ?`,
    StoreID, OrderID, except,
  )

/** What can still come back of a document; `except` is the return that is looked at. */
const returnableOf = (call: Call, way: WayBack, order: TradedRow, except?: number): Returnable => {
  const { SalesOtherIncome, ExpendTakenOff, EarnestPay } = { ...nothing, ...order }
  const all = traded(call, way.source, order)
  const settled = order.SettledBy ? order.OpenAmount : 0
  return withoutReturns(
    // What the store's own cost took off, goods didn't bring.
    {
      ...all,
      TotalPriceFinal: cents(all.TotalPriceFinal - ExpendTakenOff),
      Fees: SalesOtherIncome,
      Pay: cents(all.Pay + EarnestPay + settled),
    },
    returnsOf(call, way, order.OrderID, except).map(row => traded(call, way.returns, row)),
  )
}

/** The same for whoever opens a document, or a return that started from one. */
export const shownReturnable = (call: Call, way: WayBack, trade: Trade, order: Pick<TradedRow, 'OrderID' | WayBack['sourceID']>) => {
  const isReturn = trade === way.returns
  const from = storedOrder<TradedRow>(call, way.source, isReturn ? order[way.sourceID] ?? 0 : order.OrderID)
  return from && returnableOf(call, way, from, isReturn ? order.OrderID : undefined)
}

/** What of a document is still open, when its returns took something off. */
export const openLessReturns = (call: Call, way: WayBack, OrderID: number, open: number) =>
  Math.max(0, cents(open - sumOf(returnsOf(call, way, OrderID), takenOffDebt)))

/** A receipt or payment goes on having paid what was open when it settled the document. */
export const renewOpen = (call: Call, way: WayBack, OrderID: number) => {
  const order = storedOrder<TradedRow>(call, way.source, OrderID)
  if (!order || order.SettledBy) return
  const OpenAmount = openLessReturns(call, way, OrderID, way.openOf({ ...nothing, ...order }))
  call.db.update(way.source.orders, { OpenAmount }, { StoreID: call.StoreID, OrderID })
}

const inUse = ({ db, StoreID }: Call, WarehouseID: number) =>
  db.get('select 1 from warehouse where StoreID = ? and WarehouseID = ? and Status <> 0', StoreID, WarehouseID) ? WarehouseID : 0

/** The document from which a return started when it was saved first, and the return as it goes on. Its goods go where they came from. */
export const startOf = <Order extends { WarehouseID: number }>(
  call: Call,
  way: WayBack,
  OrderID: number,
  order: Order & Partial<TradedRow>,
) => {
  const before = storedOrder<TradedRow>(call, way.returns, OrderID)
  const startID = (before ?? order)[way.sourceID] ?? 0
  const from = storedOrder<TradedRow & Pick<PurchaseOrder, 'IsArrival'>>(call, way.source, startID)
  if (startID && !from && !before) refuse('单据不存在或已被删除')
  if (from?.IsArrival === 0 && !before) refuse('货品还没有到货，不能退货，请修改或删除该采购单')
  return {
    from,
    order: {
      ...order,
      [way.sourceID]: startID,
      WarehouseID: from && !before ? inUse(call, from.WarehouseID) : order.WarehouseID,
    },
  }
}

/**
 * Refuses that a return takes less off a debt, or nothing any more, once the rest of it was paid:
 * what is owed again would stand on no list of open documents.
 */
const checkPaid = (call: Call, way: WayBack, from: TradedRow | undefined, before: TradedRow | undefined, takenOff = 0) => {
  const owed = before ? takenOffDebt(before) - takenOff : 0
  if (!from?.SettledBy || owed <= 0) return
  const open = openLessReturns(call, way, from.OrderID, way.openOf({ ...nothing, ...from }) + owed)
  if (open > from.OpenAmount) refuse('原单据已结清，请先删除关联的收款单或付款单')
}

type Goods = Pick<SentLine, 'ProductID' | 'ProductName' | 'Spec' | 'Price' | 'Amount'>

/** Refuses a return that takes more than its document still has. What it took before may stay, or become less. */
export const checkReturn = (
  call: Call,
  way: WayBack,
  from: TradedRow,
  before: TradedRow | undefined,
  order: Omit<TradedRow, 'SettledBy'>,
  lines: readonly Goods[],
  linesBefore: readonly Goods[],
) => {
  if (order[way.partyID] !== from[way.partyID] && order[way.partyID] !== before?.[way.partyID]) refuse('退货单属于原单据的客户或供应商，不能更换')
  const left = returnableOf(call, way, from, order.OrderID)
  const [most, had, taken] = [left.Lines, linesBefore, lines].map(amountsOf)
  for (const { ProductID, ProductName } of lines) {
    const [rest, now] = [most?.get(ProductID) ?? 0, taken?.get(ProductID) ?? 0]
    if (now > Math.max(rest, had?.get(ProductID) ?? 0)) refuse('【{}】最多还能退:{}', -1, ProductName, rest)
  }
  const [now, then] = [{ ...nothing, ...order, Lines: lines }, { ...nothing, TotalPriceFinal: 0, Pay: 0, ...before, Lines: linesBefore }]
  const isMore = (field: 'CardPay' | 'PointPay' | 'PointTransPrice', limit = left[field]) => now[field] > Math.max(limit, then[field])
  if (isMore('CardPay') || isMore('PointTransPrice') || isMore('PointPay', pointsFor(left, now.PointTransPrice))) {
    refuse('退回会员卡和积分的金额不能大于其支付的金额')
  }
  const excess = excessOf(left, now, then)
  if (excess) refuse(excess)
  checkPaid(call, way, from, before, takenOffDebt(order))
}

/** Refuses to make a document smaller than what came back of it, or to give it to somebody else. */
export const checkKept = (
  call: Call,
  way: WayBack,
  before: TradedRow,
  order: Pick<TradedRow, 'TotalPriceFinal'> & Partial<TradedRow>,
  lines: readonly Goods[],
  linesBefore: readonly Goods[],
) => {
  const returns = returnsOf(call, way, before.OrderID)
  if (!returns.length) return
  if (order[way.partyID] !== before[way.partyID]) refuse('该单据已有退货，不能更换客户或供应商')
  const [now, then] = [lines, linesBefore].map(amountsOf)
  const returned = returns.flatMap(({ OrderID }) => storedLines<SentLine>(call, way.returns, OrderID))
  for (const [ProductID, back] of amountsOf(returned)) {
    const kept = now?.get(ProductID) ?? 0
    if (kept < back && kept < (then?.get(ProductID) ?? 0)) {
      refuse('【{}】已退货，数量不能少于:{}', -1, returned.find(line => line.ProductID === ProductID)?.ProductName ?? '', back)
    }
  }
  // What came back was given back at the rate of then.
  const worth = cents(sumOf(returns, ({ TotalPriceFinal }) => TotalPriceFinal))
  // Nor does a card pay afterwards for what went back in money.
  const leftInMoney = (row: TradedRow) => cents(notByCard(returnableOf(call, way, row)) + sumOf(returns, takenOffDebt))
  const isByCard = leftInMoney({ ...before, ...order }) < Math.min(0, leftInMoney(before))
  if (isByCard || order.TotalPriceFinal < Math.min(worth, before.TotalPriceFinal)) refuse('该单据已有退货，请先删除退货单')
}

export const checkNothingReturned = (call: Call, way: WayBack, OrderID: number) => {
  if (returnsOf(call, way, OrderID).length) refuse('该单据已有退货，请先删除退货单')
}

export const removeReturn = (call: Call, way: WayBack, OrderID: number, Version: number) => {
  const order = knownOrder<TradedRow>(call, way.returns, OrderID, Version)
  checkPaid(call, way, storedOrder<TradedRow>(call, way.source, order[way.sourceID] ?? 0), order)
  removeOrder(call, way.returns, OrderID)
  renewOpen(call, way, order[way.sourceID] ?? 0)
}
