import { customerOf, supplierOf } from '#src/app/document/parties.ts'
import { placeOf } from '#src/app/document/storeLists.ts'
import { restocking } from '#src/app/document/warehouses.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { mayBeSaved } from '#src/runtime/sent.ts'
import type { Billing } from './forms.ts'
import { takesStock, type GoodsKind } from './kind.ts'

/** The document from which a return started: whose it is by now, and what of it can still come back. */
const sourceOf = async ({ SalesOrderID, PurchaseOrderID }: Billing['forms'][GoodsKind['form']]) => {
  if (SalesOrderID) {
    const { Data } = await httpSalesOrder.getSaleOrderInfo(SalesOrderID)
    return Data && { returnable: Data.Returnable, party: await customerOf(Data.SalesOrder) }
  }
  const { Data } = PurchaseOrderID ? await httpPurchaseOrder.getPurchaseOrderInfo(PurchaseOrderID) : {}
  return Data && { returnable: Data.Returnable, party: await supplierOf(Data.PurchaseOrder) }
}

/**
 * Reads what quantities are held against, as others have left it: the stock, and what can come back.
 * That belongs to the party of its document. A return that may be saved has taken of it itself,
 * and once it is saved another form stands in its place: neither goes by what is read then.
 */
export const readGoodsStanding = async (bill: Billing, kind: GoodsKind) => {
  const form = bill.forms[kind.form]
  const [restock, { returnable, party } = {}] = await Promise.all([
    restocking(placeOf(form.WarehouseID), form.items, takesStock(kind)),
    sourceOf(form),
  ])
  Object.assign(
    form,
    restock && { items: form.items.map(restock) },
    !mayBeSaved(form) && { ...returnable && { returnable }, ...party && { party } },
  )
}
