import type { PaymentOrder } from '#model/finance.ts'
import { unpaidPurchaseAmount } from '#model/unpaidAmount.ts'
import type { PurchaseOrder, PurchaseOrderInfo } from '#model/purchase.ts'
import type { Reply } from '#model/reply.ts'
import { emptyRefusal, returnExcessRefusal, purchasePaymentOrStockRefusal, purchaseAmountLimitRefusal, type Refusal } from '#src/app/document/refusals.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import { fetchDocumentSupplier } from '#src/app/document/latestParties.ts'
import { dateToSend } from '#src/app/document/records.ts'
import { toFeeRecord } from '#src/app/document/sale/saleRecords.ts'
import { splitFeesByPayer } from '#src/app/document/sale/savedSale.ts'
import { formFromStored, lineFromStored, mergedForm, debtReductionByReturns, includeRemovedLines } from '#src/app/document/savedForm.ts'
import { accountOrDefault, warehouseIDOrMainIfZero } from '#src/app/document/storeLists.ts'
import type { Terms } from '#src/app/document/terms.ts'
import { fetchStockUpdater, fetchStockLookup } from '#src/app/document/warehouses.ts'
import type { ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { isStoredParty } from '#src/app/parties/party.ts'
import { applyEdit, type LocalEdit } from '#src/app/record.ts'
import { httpFinance } from '#src/datas/finance.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { txt } from '#src/utils/txt.ts'
import type { Freight } from './freight.ts'
import { purchaseOrderInfo } from './purchaseRecords.ts'

/** A saved purchase or purchase return, as its page shows and edits it. */
export interface PurchaseView {
  isReturn: boolean
  /** The record as the server sent it. */
  stored: PurchaseOrderInfo
  /** The form on the page, with edits that aren't saved yet. */
  saleShipment: GoodsForm
  supplier: ChosenSupplier
  SettleAccountID: number
  freightAccountID: number
  /** The payment that settled this purchase. */
  relevancePayOrder?: PaymentOrder
}

/** {} = no freight; undefined = no reply. The purchase can't be shown then, or the next save would lose its freight. */
export const fetchFreight = async (
  { StoreID, OrderID, PurchaseExpressFeeID }: Pick<PurchaseOrder, 'StoreID' | 'OrderID' | 'PurchaseExpressFeeID'>,
): Promise<Partial<Freight> | undefined> => {
  if (!PurchaseExpressFeeID) return {}
  const { ret, Data } = await httpPurchaseOrder.getPurchaseExpressFee(StoreID, OrderID)
  return ret === 200 ? Data?.[0] ?? {} : undefined
}

/** Extra fees that the supplier charges in addition to the products, with the same fields as those of a sale. */
export const purchaseFees = (order: Pick<PurchaseOrder, 'SalesOtherIncome'>) => splitFeesByPayer(toFeeRecord({}), order).otherIncome

const buildPurchaseViewFromReply = async (
  reply: Reply<PurchaseOrderInfo>, isReturn: boolean, relevancePayOrder?: PaymentOrder,
): Promise<Reply<PurchaseView>> => {
  const { Data: stored } = reply
  if (reply.ret !== 200 || !stored) return toRefusal(reply)
  const { PurchaseOrder: order, PurchaseOrderProducts: lines } = stored
  const [{ Data: units = [] }, { Data: goods = [] }, supplier, freight, stockOf] = await Promise.all([
    httpProduct.getUnits(),
    httpProduct.postProductPrice(lines.map(({ ProductID }) => ProductID)),
    fetchDocumentSupplier(order),
    fetchFreight(order),
    isReturn ? fetchStockLookup(warehouseIDOrMainIfZero(order.WarehouseID), lines, true) : undefined,
  ])
  if (!supplier || !freight) return { ret: 0 }
  const items = lines.map(line => {
    const entered = lineFromStored(line, goods.find(({ ProductID }) => ProductID === line.ProductID), units)
    // Returned products leave this warehouse, so the line shows its stock.
    return stockOf ? { ...entered, Amount: stockOf(line) } : entered
  })
  const SettleAccountID = order.SettleAccountID || accountOrDefault(storage.get('settleAccountList') ?? [], 0)?.SettleAccountID || 0
  const purchase: PurchaseView = {
    isReturn,
    stored,
    saleShipment: formFromStored(order, items, order.PurchaseOrderImg, {
      returnable: isReturn ? stored.Returnable : undefined,
      returned: isReturn ? 0 : debtReductionByReturns(unpaidPurchaseAmount(order), order.OpenAmount),
      PurchaseOrderID: order.PurchaseOrderID, IsArrival: order.IsArrival, PurchaseExpressFeePrice: freight.Pay,
      otherIncome: purchaseFees(order),
    }),
    supplier,
    SettleAccountID,
    freightAccountID: freight.SettleAccountID ?? SettleAccountID,
    relevancePayOrder,
  }
  return { ret: 200, Data: purchase }
}

/** Reads a purchase with its freight and the payment that settled it. */
export const fetchPurchase = async (orderID: number) => {
  const [purchase, payment] = await Promise.all([
    httpPurchaseOrder.getPurchaseOrderInfo(orderID),
    httpFinance.getPaymentOrderPurchaseOrder(orderID),
  ])
  // If the payment can't be read, the purchase isn't shown: it would look unpaid, and be printed so.
  return payment.ret ? buildPurchaseViewFromReply(purchase, false, payment.ret === 200 ? payment.Data : undefined) : { ret: 0 }
}

export const fetchPurchaseReturn = async (orderID: number) =>
  buildPurchaseViewFromReply(await httpPurchaseOrder.getPurchaseReturnOrderInfo(orderID), true)

/** Updates what other users may have changed: the stock, and what can still be returned. Products and prices stay as they were entered. */
export const refreshStockAndReturnable = async (purchase: PurchaseView) => {
  const { isReturn, stored: { PurchaseOrder: { OrderID } }, saleShipment: { items, WarehouseID } } = purchase
  const [withStock, { Data: order }] = await Promise.all([
    fetchStockUpdater(warehouseIDOrMainIfZero(WarehouseID), items, isReturn),
    isReturn ? httpPurchaseOrder.getPurchaseReturnOrderInfo(OrderID) : httpPurchaseOrder.getPurchaseOrderInfo(OrderID),
  ])
  if (withStock) purchase.saleShipment.items = purchase.saleShipment.items.map(withStock)
  if (!order?.Returnable) return
  purchase.stored.Returnable = order.Returnable
  if (isReturn) purchase.saleShipment.returnable = order.Returnable
}

export const purchaseTerms = ({ isReturn }: Pick<PurchaseView, 'isReturn'>): Terms => ({ isReturn, defaultReceive: false })

export const purchaseToSend = (
  { isReturn, stored: { PurchaseOrder: before, PurchaseOrderProducts }, saleShipment, supplier, SettleAccountID }: PurchaseView,
): PurchaseOrderInfo => {
  const { OperatorID, WarehouseID } = saleShipment
  const { PurchaseOrder, PurchaseOrderProducts: lines } = purchaseOrderInfo(
    saleShipment,
    supplier,
    { OperatorID, WarehouseID, SettleAccountID },
    isReturn,
  )
  const { OrderID, Version, ExpressID, PurchaseExpressFeeID, SalesOtherIncome } = before
  return {
    PurchaseOrder: {
      ...PurchaseOrder,
      OrderID, Version, ExpressID, PurchaseExpressFeeID, SalesOtherIncome,
      OrderDate: dateToSend(before.OrderDate, saleShipment.date),
    },
    PurchaseOrderProducts: includeRemovedLines(lines, PurchaseOrderProducts),
  }
}

/** The supplier, with the debt that the store would have without this document. */
export const supplierWithoutPurchaseDebt = (
  { isReturn, stored: { PurchaseOrder }, supplier, relevancePayOrder }: PurchaseView,
): ChosenSupplier => {
  if (!isStoredParty(supplier) || supplier.SupplierID !== PurchaseOrder.SupplierID || relevancePayOrder) return supplier
  const unpaid = unpaidPurchaseAmount(PurchaseOrder)
  return { ...supplier, Payables: sum([supplier.Payables, isReturn ? unpaid : -unpaid]) }
}

/** Adds this user's edits to the purchase that another user has saved meanwhile. */
export const mergePurchase = (latest: PurchaseView, { loaded, typed }: LocalEdit<PurchaseView>): PurchaseView => {
  const { supplier, SettleAccountID, freightAccountID } = applyEdit(latest, { loaded, typed })
  const purchase = { ...latest, supplier, SettleAccountID, freightAccountID }
  const form = { loaded: loaded.saleShipment, typed: typed.saleShipment }
  return { ...purchase, saleShipment: mergedForm(latest.saleShipment, form, purchaseTerms(purchase)) }
}

/** A purchase with returns can't be set back to "on its way": the returned products had arrived. */
const undoArrivalRefusal = (
  { isReturn, stored: { PurchaseOrder: { IsArrival }, PurchaseOrderProducts, Returnable }, saleShipment }: PurchaseView,
): Refusal | undefined => {
  if (isReturn || !Returnable || IsArrival === 0 || saleShipment.IsArrival !== 0) return undefined
  const [returnable, bought] = [Returnable.Lines, PurchaseOrderProducts].map(lines => sum(lines.map(({ Amount }) => Amount)))
  return returnable === bought ? undefined : { text: txt('该单据已有退货，请先删除退货单'), mayBeOutdated: true }
}

export const editedPurchaseRefusal = (purchase: PurchaseView) => {
  const { isReturn, stored: { PurchaseOrderProducts }, saleShipment, supplier } = purchase
  return purchaseAmountLimitRefusal(saleShipment)
    ?? emptyRefusal(saleShipment)
    ?? undoArrivalRefusal(purchase)
    ?? returnExcessRefusal(saleShipment, PurchaseOrderProducts)
    ?? purchasePaymentOrStockRefusal(saleShipment, supplier, isReturn, PurchaseOrderProducts)
}
