import { atCounter } from '#model/customer.ts'
import { openPayable } from '#model/openAmount.ts'
import { cents } from '#model/rounding.ts'
import type { Posting } from '#server/ledger/ledger.ts'
import { bookGoods } from '#server/ledger/twoSteps.ts'
import { purchaseEffects, purchaseReturnEffects } from '#server/purchases/effects.ts'
import type { PurchaseRow, SentPurchase, SentPurchaseReturn } from '#server/purchases/fields.ts'
import { linkFreight, removeFreight } from '#server/purchases/freight.ts'
import { forbid } from '#server/requests/access.ts'
import { refuse } from '#server/requests/answers.ts'
import type { Call } from '#server/requests/http.ts'
import { checkFree } from '#server/stock/shortage.ts'
import { knownOrder, purchase, purchaseReturn, removeOrder, storeOrder, unchanged, type Trade } from '#server/trade/orders.ts'
import { namedSupplier } from '#server/trade/parties.ts'
import { prepareOrder } from '#server/trade/prepare.ts'
import { checkKept, checkNothingReturned, checkReturn, openLessReturns, purchaseBack, renewOpen, startOf } from '#server/trade/returns.ts'

const prepare = <Sent extends SentPurchase>(
  call: Call,
  trade: Trade,
  OrderID: number,
  { PurchaseOrder: order, PurchaseOrderProducts }: Sent,
) => {
  if (order.Pay < 0) refuse('金额不能小于零')
  const { header, ...rest } = prepareOrder<PurchaseRow, Sent['PurchaseOrder']>(call, trade, OrderID, order, PurchaseOrderProducts)
  return { ...rest, header: { ...header, ...namedSupplier(call, order.SupplierID, order.SupplierName) } }
}

const posting = (
  { Kind }: Trade,
  { OrderID, OrderDate, OperatorID, SupplierID, SupplierName }: ReturnType<typeof prepare>['header'],
  RequestID: string,
): Posting => ({
  Kind, OrderID, OrderDate, OperatorID, RequestID, Counterparty: 2, CounterpartyID: SupplierID, CounterpartyName: SupplierName,
})

/** Phones that know nothing of the fees lower a payment to what the goods cost: what was paid beyond that stays, as far as it is due. */
const paidWithFees = (
  { SalesOtherIncome, Pay: paid }: PurchaseRow,
  { TotalPriceFinal, Pay }: Pick<PurchaseRow, 'TotalPriceFinal' | 'Pay'>,
) => {
  const due = cents(TotalPriceFinal + (SalesOtherIncome ?? 0))
  return Pay === TotalPriceFinal ? Math.max(Pay, Math.min(paid, due)) : Pay
}

/** `fees` are what the supplier's own store asks for beside the goods. They stay with the purchase, whatever phones send. */
export const savePurchase = (call: Call, OrderID: number, sent: SentPurchase, fees = 0) => {
  const { before, header: named, lines, linesBefore } = prepare(call, purchase, OrderID, sent)
  const knowsFees = sent.PurchaseOrder.SalesOtherIncome !== undefined
  const header = {
    ...named,
    SalesOtherIncome: before?.SalesOtherIncome ?? fees,
    Pay: before && !knowsFees ? paidWithFees(before, named) : named.Pay,
  }
  if (before?.SettledBy) refuse('不能修改已被关联的采购单')
  if (before?.IsArrival && !header.IsArrival) checkNothingReturned(call, purchaseBack, OrderID)
  if (before) checkKept(call, purchaseBack, before, header, lines, linesBefore)
  const order = {
    ...header,
    OpenAmount: openLessReturns(call, purchaseBack, OrderID, openPayable(header)),
    PurchaseExpressFeeID: linkFreight(call, OrderID, header.PurchaseExpressFeeID),
  }
  storeOrder(call, purchase, OrderID, order, lines)
  bookGoods(call, posting(purchase, order, sent.RequestID), purchaseEffects(order, lines), before && purchaseEffects(before, linesBefore))
}

/** Printing a return saves it first, so a return that comes back as it is stored needs no permission. */
export const savePurchaseReturn = (call: Call, OrderID: number, sent: SentPurchaseReturn, mayEdit = true) => {
  // Phones send returned quantities under either sign.
  const positive = { ...sent, PurchaseOrderProducts: sent.PurchaseOrderProducts.map(line => ({ ...line, Amount: Math.abs(line.Amount) })) }
  const { from, order: started } = startOf(call, purchaseBack, OrderID, positive.PurchaseOrder)
  const { before, header, lines, linesBefore } = prepare(call, purchaseReturn, OrderID, { ...positive, PurchaseOrder: started })
  const order = { ...header, OpenAmount: 0 }
  if (before && unchanged(before, order, linesBefore, lines)) return
  if (!mayEdit) forbid()
  if (atCounter(order.SupplierID) && order.Pay > order.TotalPriceFinal) refuse('零散供应商不能欠款')
  if (from) checkReturn(call, purchaseBack, from, before, order, lines, linesBefore)
  storeOrder(call, purchaseReturn, OrderID, order, lines)
  checkFree(call, bookGoods(
    call,
    posting(purchaseReturn, order, sent.RequestID),
    purchaseReturnEffects(order, lines),
    before && purchaseReturnEffects(before, linesBefore),
  ))
  if (from) renewOpen(call, purchaseBack, from.OrderID)
}

/**
 * What a store has made purchases of, in the books of its suppliers, and where these keep the purchase's number: reservations, deliveries,
 * and returns that were taken off them.
 */
const taken = [
  ['reserveorder', 'PurchaseOrderID'],
  ['salesorder', 'CustomerPurchaseID'],
  ['salesreturnorder', 'CustomerPurchaseID'],
] as const

/** All that purchases of a store were made of waits again: that of all its purchases, or of some. */
export const waitAgain = ({ db, StoreID }: Pick<Call, 'db' | 'StoreID'>, first = 1, last = Number.MAX_SAFE_INTEGER) => {
  for (const [table, number] of taken) {
    db.run(
      `update ${table} set ${number} = 0, PurchaseStoreID = 0 where PurchaseStoreID = ? and ${number} > 0 and ${number} between ? and ?`,
      StoreID, first, last,
    )
  }
}

export const removePurchase = (call: Call, OrderID: number, Version: number) => {
  if (knownOrder(call, purchase, OrderID, Version).SettledBy) refuse('不能删除已被关联的采购单')
  checkNothingReturned(call, purchaseBack, OrderID)
  removeOrder(call, purchase, OrderID)
  removeFreight(call, OrderID)
  waitAgain(call, OrderID, OrderID)
}
