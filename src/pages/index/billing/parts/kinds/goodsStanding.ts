import { placeOf } from '#src/app/document/storeLists.ts'
import { restocking } from '#src/app/document/warehouses.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import type { Billing } from './forms.ts'
import { takesStock, type GoodsKind } from './kind.ts'

/** What can still come back of the document from which a return started. */
const returnableOf = async ({ SalesOrderID, PurchaseOrderID }: Billing['forms'][GoodsKind['form']]) => {
  if (SalesOrderID) return (await httpSalesOrder.getSaleOrderInfo(SalesOrderID)).Data?.Returnable
  return PurchaseOrderID ? (await httpPurchaseOrder.getPurchaseOrderInfo(PurchaseOrderID)).Data?.Returnable : undefined
}

/** Reads what quantities are held against, as others have left it: the stock, and what can come back. */
export const readGoodsStanding = async (bill: Billing, kind: GoodsKind) => {
  const { items, WarehouseID } = bill.forms[kind.form]
  const [restock, returnable] = await Promise.all([restocking(placeOf(WarehouseID), items, takesStock(kind)), returnableOf(bill.forms[kind.form])])
  Object.assign(bill.forms[kind.form], restock && { items: bill.forms[kind.form].items.map(restock) }, returnable && { returnable })
}
