import { fetchDocumentCustomer, fetchDocumentSupplier } from '#src/app/document/latestParties.ts'
import { resolveWarehouseID } from '#src/app/document/storeLists.ts'
import { fetchStockUpdater } from '#src/app/document/warehouses.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { mayHaveBeenSaved } from '#src/runtime/submission.ts'
import type { BillingState } from './billingForms.ts'
import { takesStock, type GoodsKind } from './kind.ts'

/** The document from which a return started: whose it is by now, and what of it can still come back. */
const fetchSourceDocument = async ({ SalesOrderID, PurchaseOrderID }: BillingState['forms'][GoodsKind['form']]) => {
  if (SalesOrderID) {
    const { Data } = await httpSalesOrder.getSaleOrderInfo(SalesOrderID)
    return Data && { returnable: Data.Returnable, party: await fetchDocumentCustomer(Data.SalesOrder) }
  }
  const { Data } = PurchaseOrderID ? await httpPurchaseOrder.getPurchaseOrderInfo(PurchaseOrderID) : {}
  return Data && { returnable: Data.Returnable, party: await fetchDocumentSupplier(Data.PurchaseOrder) }
}

/**
 * Reads what quantities are held against, as others have left it: the stock, and what can come back.
 * That belongs to the party of its document. A return that may be saved has taken of it itself,
 * and once it is saved another form stands in its place: neither goes by what is read then.
 */
export const refreshGoodsAvailability = async (bill: BillingState, kind: GoodsKind) => {
  const form = bill.forms[kind.form]
  const [withStock, { returnable, party } = {}] = await Promise.all([
    fetchStockUpdater(resolveWarehouseID(form.WarehouseID), form.items, takesStock(kind)),
    fetchSourceDocument(form),
  ])
  Object.assign(
    form,
    withStock && { items: form.items.map(withStock) },
    !mayHaveBeenSaved(form) && { ...returnable && { returnable }, ...party && { party } },
  )
}
