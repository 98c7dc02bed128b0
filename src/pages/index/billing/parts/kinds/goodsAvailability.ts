import { fetchDocumentCustomer, fetchDocumentSupplier } from '#src/app/document/latestParties.ts'
import { warehouseIDOrMainIfZero } from '#src/app/document/storeLists.ts'
import { fetchStockUpdater } from '#src/app/document/warehouses.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { mayHaveBeenSaved } from '#src/runtime/submission.ts'
import type { BillingState } from './billingForms.ts'
import { takesStock, type GoodsKind } from './kind.ts'

/** Reads the sale or purchase of a return: its current customer or supplier, and what can still be returned. */
const fetchReturnableAndParty = async ({ SalesOrderID, PurchaseOrderID }: BillingState['forms'][GoodsKind['form']]) => {
  if (SalesOrderID) {
    const { Data } = await httpSalesOrder.getSaleOrderInfo(SalesOrderID)
    return Data && { returnable: Data.Returnable, party: await fetchDocumentCustomer(Data.SalesOrder) }
  }
  const { Data } = PurchaseOrderID ? await httpPurchaseOrder.getPurchaseOrderInfo(PurchaseOrderID) : {}
  return Data && { returnable: Data.Returnable, party: await fetchDocumentSupplier(Data.PurchaseOrder) }
}

/**
 * Reads what limits the quantities of a form: the stock and, for a return, what can still come back. A return that may
 * already be saved keeps its old limits, since the new ones already count it. If the form is emptied while this reads, the
 * new form stays as it is.
 */
export const refreshStockAndReturnable = async (bill: BillingState, kind: GoodsKind) => {
  const form = bill.forms[kind.form]
  const [withStock, { returnable, party } = {}] = await Promise.all([
    fetchStockUpdater(warehouseIDOrMainIfZero(form.WarehouseID), form.items, takesStock(kind)),
    fetchReturnableAndParty(form),
  ])
  Object.assign(
    form,
    withStock && { items: form.items.map(withStock) },
    !mayHaveBeenSaved(form) && { ...returnable && { returnable }, ...party && { party } },
  )
}
