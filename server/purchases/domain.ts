import { z } from 'zod'
import type { PurchaseOrderInfo, PurchaseOrderProduct } from '#model/purchase.ts'
import { Right } from '#model/rights.ts'
import { findNextNumber, assignNumber } from '#server/ledger/documentNumbers.ts'
import { sentPurchase, sentPurchaseReturn, type PurchaseRow } from '#server/purchases/fields.ts'
import { freightRoutes, freightTables } from '#server/purchases/freight.ts'
import { purchaseLists } from '#server/purchases/lists.ts'
import { supplierReservationRoutes } from '#server/purchases/supplierReservations.ts'
import { removePurchase, savePurchase, savePurchaseReturn } from '#server/purchases/savePurchase.ts'
import { everyone, may } from '#server/requests/access.ts'
import { created, done, saved } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { int } from '#server/requests/fields.ts'
import { delWithBody, get, post, put, type Call } from '#server/requests/http.ts'
import { requireOrder, purchase, purchaseReturn, findLines, type DocumentKind } from '#server/trade/orders.ts'
import { purchaseReturnRules, removeReturn, findReturnable } from '#server/trade/returns.ts'

const purchaseReply = (call: Call, trade: DocumentKind) => {
  const PurchaseOrder = requireOrder<PurchaseRow>(call, trade, Number(call.params.order))
  return done<PurchaseOrderInfo>({
    PurchaseOrder,
    PurchaseOrderProducts: findLines<PurchaseOrderProduct>(call, trade, PurchaseOrder.OrderID),
    Returnable: findReturnable(call, purchaseReturnRules, trade, PurchaseOrder),
  })
}

const deletion = z.object({ PurchaseOrder: z.object({ OrderID: int, Version: int }) })

export const purchases: Domain = {
  tables: freightTables,
  routes: [
    get('/purchaseorderid', call => done(findNextNumber(call, purchase.Kind)), everyone),
    get('/purchaseorderinfo/:order', call => purchaseReply(call, purchase), { right: purchase.read }),

    post('/purchaseorder', sentPurchase, (call, sent) => {
      const OrderID = assignNumber(call, purchase.Kind, sent.RequestID, mayCorrect(call, Right.editPurchases))
      savePurchase(call, OrderID, sent)
      return created(OrderID)
    }, { right: Right.purchase }),

    put('/purchaseorder', sentPurchase, (call, sent) => {
      savePurchase(call, requireOrder(call, purchase, sent.PurchaseOrder.OrderID, sent.PurchaseOrder.Version).OrderID, sent)
      return saved()
    }, { right: Right.editPurchases }),

    delWithBody('/purchaseorder', deletion, (call, { PurchaseOrder: { OrderID, Version } }) => {
      removePurchase(call, OrderID, Version)
      return done()
    }, { right: Right.deletePurchases }),

    get('/purchasereturnorderid', call => done(findNextNumber(call, purchaseReturn.Kind)), everyone),
    get('/purchasereturnorderinfo/:order', call => purchaseReply(call, purchaseReturn), { right: purchaseReturn.read }),

    post('/purchasereturnorder', sentPurchaseReturn, (call, sent) => {
      const OrderID = assignNumber(call, purchaseReturn.Kind, sent.RequestID, mayCorrect(call, Right.editPurchases))
      savePurchaseReturn(call, OrderID, sent)
      return created(OrderID)
    }, { right: Right.returnPurchase }),

    put('/purchasereturnorder', sentPurchaseReturn, (call, sent) => {
      savePurchaseReturn(
        call,
        requireOrder(call, purchaseReturn, sent.PurchaseOrder.OrderID, sent.PurchaseOrder.Version).OrderID,
        sent,
        may(call, Right.editPurchases),
      )
      return saved()
    }, { right: [Right.editPurchases, Right.seePurchases] }),

    delWithBody('/purchasereturnorder', deletion, (call, { PurchaseOrder: { OrderID, Version } }) => {
      removeReturn(call, purchaseReturnRules, OrderID, Version)
      return done()
    }, { right: Right.deletePurchases }),

    ...purchaseLists,
    ...freightRoutes,
    ...supplierReservationRoutes,
  ],
}
