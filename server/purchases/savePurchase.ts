import { isWalkIn } from '#model/customer.ts'
import { unpaidPurchaseAmount } from '#model/unpaidAmount.ts'
import { cents } from '#model/rounding.ts'
import type { Posting } from '#server/ledger/ledger.ts'
import { bookGoodsDocument } from '#server/ledger/twoStepStock.ts'
import { purchaseMovements, purchaseReturnMovements } from '#server/purchases/purchaseMovements.ts'
import type { PurchaseRow, SentPurchase, SentPurchaseReturn } from '#server/purchases/fields.ts'
import { linkAndBookFreight, removeFreightOfPurchase } from '#server/purchases/freight.ts'
import { forbid } from '#server/requests/access.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'
import { checkAvailableStock } from '#server/stock/shortage.ts'
import { requireOrder, purchase, purchaseReturn, removeOrder, saveOrderRows, isUnchanged, type DocumentKind } from '#server/trade/orders.ts'
import { requireSupplierOrWalkIn } from '#server/trade/parties.ts'
import { prepareOrder } from '#server/trade/prepareOrder.ts'
import { checkEditCoversReturns, checkNothingReturned, checkReturn, deductReturnsFromOpenAmount, purchaseReturnRules, recalculateOpenAmount, resolveReturnSource } from '#server/trade/returns.ts'

const preparePurchase = <Sent extends SentPurchase>(
  call: Call,
  trade: DocumentKind,
  OrderID: number,
  { PurchaseOrder: order, PurchaseOrderProducts }: Sent,
) => {
  if (order.Pay < 0) refuse('金额不能小于零')
  const { header, ...rest } = prepareOrder<PurchaseRow, Sent['PurchaseOrder']>(call, trade, OrderID, order, PurchaseOrderProducts)
  return { ...rest, header: { ...header, ...requireSupplierOrWalkIn(call, order.SupplierID, order.SupplierName) } }
}

const toPurchasePosting = (
  { Kind }: DocumentKind,
  { OrderID, OrderDate, OperatorID, SupplierID, SupplierName }: ReturnType<typeof preparePurchase>['header'],
  RequestID: string,
): Posting => ({
  Kind, OrderID, OrderDate, OperatorID, RequestID, Counterparty: 2, CounterpartyID: SupplierID, CounterpartyName: SupplierName,
})

/**
 * Older releases of the app don't know extra fees, and lower a payment to the price of the products. What was paid beyond
 * that price stays, up to the amount that is due.
 */
const calculatePaymentWithPaidFees = (
  { SalesOtherIncome, Pay: paid }: PurchaseRow,
  { TotalPriceFinal, Pay }: Pick<PurchaseRow, 'TotalPriceFinal' | 'Pay'>,
) => {
  const due = cents(TotalPriceFinal + (SalesOtherIncome ?? 0))
  return Pay === TotalPriceFinal ? Math.max(Pay, Math.min(paid, due)) : Pay
}

/** `supplierFees` are freight and the like that the supplier's own store asks for. An edit never changes them, whatever the app sends. */
export const savePurchase = (call: Call, OrderID: number, sent: SentPurchase, supplierFees = 0) => {
  const { before, header: preparedHeader, lines, linesBefore } = preparePurchase(call, purchase, OrderID, sent)
  const knowsFees = sent.PurchaseOrder.SalesOtherIncome !== undefined
  const header = {
    ...preparedHeader,
    SalesOtherIncome: before?.SalesOtherIncome ?? supplierFees,
    Pay: before && !knowsFees ? calculatePaymentWithPaidFees(before, preparedHeader) : preparedHeader.Pay,
  }
  if (before?.SettledBy) refuse('不能修改已被关联的采购单')
  if (before?.IsArrival && !header.IsArrival) checkNothingReturned(call, purchaseReturnRules, OrderID)
  if (before) checkEditCoversReturns(call, purchaseReturnRules, before, header, lines, linesBefore)
  const order = {
    ...header,
    OpenAmount: deductReturnsFromOpenAmount(call, purchaseReturnRules, OrderID, unpaidPurchaseAmount(header)),
    PurchaseExpressFeeID: linkAndBookFreight(call, OrderID, header.PurchaseExpressFeeID),
  }
  saveOrderRows(call, purchase, OrderID, order, lines)
  bookGoodsDocument(
    call, toPurchasePosting(purchase, order, sent.RequestID),
    purchaseMovements(order, lines), before && purchaseMovements(before, linesBefore),
  )
}

/** The app saves a return each time before it prints it, so nobody needs a right to save it unchanged. */
export const savePurchaseReturn = (call: Call, OrderID: number, sent: SentPurchaseReturn, mayEdit = true) => {
  // The app sends returned quantities with either sign.
  const positive = { ...sent, PurchaseOrderProducts: sent.PurchaseOrderProducts.map(line => ({ ...line, Amount: Math.abs(line.Amount) })) }
  const { from, order: linkedOrder } = resolveReturnSource(call, purchaseReturnRules, OrderID, positive.PurchaseOrder)
  const { before, header, lines, linesBefore } = preparePurchase(call, purchaseReturn, OrderID, { ...positive, PurchaseOrder: linkedOrder })
  const order = { ...header, OpenAmount: 0 }
  if (before && isUnchanged(before, order, linesBefore, lines)) return
  if (!mayEdit) forbid()
  if (isWalkIn(order.SupplierID) && order.Pay > order.TotalPriceFinal) refuse('零散供应商不能欠款')
  if (from) checkReturn(call, purchaseReturnRules, from, before, order, lines, linesBefore)
  saveOrderRows(call, purchaseReturn, OrderID, order, lines)
  checkAvailableStock(call, bookGoodsDocument(
    call,
    toPurchasePosting(purchaseReturn, order, sent.RequestID),
    purchaseReturnMovements(order, lines),
    before && purchaseReturnMovements(before, linesBefore),
  ))
  if (from) recalculateOpenAmount(call, purchaseReturnRules, from.OrderID)
}

/**
 * Documents of suppliers' own stores that this store has copied into a purchase, with the column that has the purchase's
 * number: reservations, deliveries, and returns that were deducted from them.
 */
const purchaseReferences = [
  ['reserveorder', 'PurchaseOrderID'],
  ['salesorder', 'CustomerPurchaseID'],
  ['salesreturnorder', 'CustomerPurchaseID'],
] as const

/**
 * After purchases were deleted, the supplier's documents from which they were copied can be copied again. The default is all
 * purchases.
 */
export const clearReferencesToPurchases = ({ db, StoreID }: Pick<Call, 'db' | 'StoreID'>, firstOrderID = 1, lastOrderID = Number.MAX_SAFE_INTEGER) => {
  for (const [table, number] of purchaseReferences) {
    db.run(
      `update ${table} set ${number} = 0, PurchaseStoreID = 0 where PurchaseStoreID = ? and ${number} > 0 and ${number} between ? and ?`,
      StoreID, firstOrderID, lastOrderID,
    )
  }
}

export const removePurchase = (call: Call, OrderID: number, Version: number) => {
  if (requireOrder(call, purchase, OrderID, Version).SettledBy) refuse('不能删除已被关联的采购单')
  checkNothingReturned(call, purchaseReturnRules, OrderID)
  removeOrder(call, purchase, OrderID)
  removeFreightOfPurchase(call, OrderID)
  clearReferencesToPurchases(call, OrderID, OrderID)
}
