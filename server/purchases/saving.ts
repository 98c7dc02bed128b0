import { forbid } from '#server/access.ts'
import { refuse } from '#server/answers.ts'
import type { Call } from '#server/http.ts'
import type { Posting } from '#server/ledger/ledger.ts'
import { openPayable, purchaseEffects, purchaseReturnEffects } from '#server/purchases/effects.ts'
import type { PurchaseRow, SentPurchase } from '#server/purchases/fields.ts'
import { linkFreight, removeFreight } from '#server/purchases/freight.ts'
import { bookGoods } from '#server/stock/twoSteps.ts'
import { knownOrder, purchase, purchaseReturn, removeOrder, storeOrder, unchanged, type Trade } from '#server/trade/orders.ts'
import { namedSupplier } from '#server/trade/parties.ts'
import { prepareOrder } from '#server/trade/prepare.ts'

const prepare = (call: Call, trade: Trade, OrderID: number, { PurchaseOrder: order, PurchaseOrderProducts }: SentPurchase) => {
  if (order.Pay < 0) refuse('金额不能小于零')
  const { header, ...rest } = prepareOrder<PurchaseRow, typeof order>(call, trade, OrderID, order, PurchaseOrderProducts)
  return { ...rest, header: { ...header, ...namedSupplier(call, order.SupplierID, order.SupplierName) } }
}

const posting = ({ Kind }: Trade, { OrderID, OrderDate, OperatorID, SupplierID, SupplierName }: ReturnType<typeof prepare>['header'], RequestID: string): Posting => ({
  Kind, OrderID, OrderDate, OperatorID, RequestID, Counterparty: 2, CounterpartyID: SupplierID, CounterpartyName: SupplierName,
})

export const savePurchase = (call: Call, OrderID: number, sent: SentPurchase) => {
  const { before, header, lines } = prepare(call, purchase, OrderID, sent)
  if (before?.SettledBy) refuse('不能修改已被关联的采购单')
  const order = { ...header, OpenAmount: openPayable(header), PurchaseExpressFeeID: linkFreight(call, OrderID, header.PurchaseExpressFeeID) }
  storeOrder(call, purchase, OrderID, order, lines)
  bookGoods(call, posting(purchase, order, sent.RequestID), purchaseEffects(order, lines))
}

/** Printing a return saves it first, so a return that comes back as it is stored needs no permission. */
export const savePurchaseReturn = (call: Call, OrderID: number, sent: SentPurchase, mayEdit = true) => {
  // Phones send returned quantities under either sign.
  const positive = { ...sent, PurchaseOrderProducts: sent.PurchaseOrderProducts.map(line => ({ ...line, Amount: Math.abs(line.Amount) })) }
  const { before, header, lines, linesBefore } = prepare(call, purchaseReturn, OrderID, positive)
  const order = { ...header, OpenAmount: 0 }
  if (before && unchanged(before, order, linesBefore, lines)) return
  if (!mayEdit) forbid()
  storeOrder(call, purchaseReturn, OrderID, order, lines)
  bookGoods(call, posting(purchaseReturn, order, sent.RequestID), purchaseReturnEffects(order, lines))
}

export const removePurchase = (call: Call, OrderID: number, Version: number) => {
  if (knownOrder(call, purchase, OrderID, Version).SettledBy) refuse('不能删除已被关联的采购单')
  removeOrder(call, purchase, OrderID)
  removeFreight(call, OrderID)
  // A supplier's reservation that it was made from waits again.
  call.db.run('update reserveorder set PurchaseOrderID = 0 where PurchaseOrderID = ? and CustomerID in (select CustomerID from customer where CustomerStoreID = ?)', OrderID, call.StoreID)
}
