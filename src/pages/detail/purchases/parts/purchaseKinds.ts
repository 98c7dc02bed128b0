import type { PurchaseOrder, PurchaseOrderDeletion } from '#model/purchase.ts'
import { isDone, type Reply, type IDOrRefusal } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import { saveFreight } from '#src/app/document/purchase/freight.ts'
import { fetchPurchase, fetchPurchaseReturn, purchaseToSend, type PurchaseView } from '#src/app/document/purchase/purchaseView.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { txt } from '#src/utils/txt.ts'
import type { SavedGoodsKind } from '../../parts/savedGoods.ts'

/** How the pages of purchases and purchase returns differ. */
export interface PurchaseKind extends SavedGoodsKind {
  read: (orderID: number) => Promise<Reply<PurchaseView>>
  put: (purchase: PurchaseView) => Promise<Reply<IDOrRefusal>>
  remove: (purchase: PurchaseOrderDeletion) => Promise<Reply>
  /** In the list of documents, returns have negative amounts. */
  toListFields: (order: PurchaseOrder) => Pick<PurchaseOrder, 'TotalPriceFinal' | 'IsArrival'>
}

/**
 * The freight is saved first, as a new record that replaces the old one only when the purchase is saved. So if the server
 * refuses the purchase, nothing has changed.
 */
const saveFreightAndPurchase = async (purchase: PurchaseView) => {
  const sent = purchaseToSend(purchase)
  const { saleShipment, supplier, freightAccountID } = purchase
  const { OperatorID, OrderDate } = sent.PurchaseOrder
  const freight = await saveFreight(saleShipment, supplier, { OperatorID, SettleAccountID: freightAccountID }, OrderDate)
  if (!isDone(freight)) return freight
  return httpPurchaseOrder.putPurchaseOrder({
    ...sent,
    PurchaseOrder: { ...sent.PurchaseOrder, PurchaseExpressFeeID: Number(freight.Data) },
  })
}

const linkedText = txt('siml_收款单已关联')

export const purchaseKind: PurchaseKind = {
  code: 'JHD',
  title: txt('查看采购单'),
  editTitle: txt('编辑采购单'),
  due: txt('折后应付'),
  changes: {
    edit: { right: Right.editPurchases, obstacles: ['stockInOut', 'right', 'link'], linked: linkedText },
    remove: { right: Right.deletePurchases, obstacles: ['right', 'stockInOut', 'link'], linked: linkedText },
  },
  returnRight: Right.returnPurchase,
  read: fetchPurchase,
  put: saveFreightAndPurchase,
  remove: httpPurchaseOrder.delPurchaseOrder,
  toListFields: ({ TotalPriceFinal, IsArrival }) => ({ TotalPriceFinal, IsArrival }),
}

export const purchaseReturnKind: PurchaseKind = {
  code: 'JTD',
  title: txt('查看退货单'),
  editTitle: txt('编辑退货单'),
  due: txt('折后应收'),
  paid: txt('本单实收'),
  changes: {
    edit: { right: Right.editPurchases, obstacles: ['stockInOut', 'right'] },
    remove: { right: Right.deletePurchases, obstacles: ['right', 'stockInOut'] },
  },
  read: fetchPurchaseReturn,
  put: sent => httpPurchaseOrder.putPurchaseReturnOrder(purchaseToSend(sent)),
  remove: httpPurchaseOrder.delPurchaseReturnOrder,
  savesBeforePrinting: true,
  toListFields: ({ TotalPriceFinal }) => ({ TotalPriceFinal: -TotalPriceFinal }),
}
