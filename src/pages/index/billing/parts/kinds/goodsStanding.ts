import { customerOf, supplierOf } from '#src/app/document/parties.ts'
import { placeOf } from '#src/app/document/storeLists.ts'
import { restocking } from '#src/app/document/warehouses.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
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

/** Reads what quantities are held against, as others have left it: the stock, and what can come back. That belongs to the party of its document. */
export const readGoodsStanding = async (bill: Billing, kind: GoodsKind) => {
  const { items, WarehouseID } = bill.forms[kind.form]
  const [restock, { returnable, party } = {}] = await Promise.all([restocking(placeOf(WarehouseID), items, takesStock(kind)), sourceOf(bill.forms[kind.form])])
  const form = bill.forms[kind.form]
  Object.assign(form, restock && { items: form.items.map(restock) }, returnable && { returnable }, party && !form.isUnanswered && { party })
}
