import { z } from 'zod'
import type { PurchaseOrderInfo, PurchaseOrderProduct } from '#model/purchase.ts'
import { Right } from '#model/rights.ts'
import { nextNumber, takeNumber } from '#server/ledger/numbers.ts'
import { sentPurchase, sentPurchaseReturn, type PurchaseRow } from '#server/purchases/fields.ts'
import { freightRoutes, freightTables } from '#server/purchases/freight.ts'
import { purchaseLists } from '#server/purchases/lists.ts'
import { reservedRoutes } from '#server/purchases/reserved.ts'
import { removePurchase, savePurchase, savePurchaseReturn } from '#server/purchases/saving.ts'
import { everyone, may } from '#server/requests/access.ts'
import { created, done, saved } from '#server/requests/answers.ts'
import type { Domain } from '#server/requests/domain.ts'
import { mayCorrect } from '#server/requests/entries.ts'
import { int } from '#server/requests/fields.ts'
import { delWith, get, post, put, type Call } from '#server/requests/http.ts'
import { knownOrder, purchase, purchaseReturn, storedLines, type Trade } from '#server/trade/orders.ts'
import { purchaseBack, removeReturn, shownReturnable } from '#server/trade/returns.ts'

const stored = (call: Call, trade: Trade) => {
  const PurchaseOrder = knownOrder<PurchaseRow>(call, trade, Number(call.params.order))
  return done<PurchaseOrderInfo>({
    PurchaseOrder,
    PurchaseOrderProducts: storedLines<PurchaseOrderProduct>(call, trade, PurchaseOrder.OrderID),
    Returnable: shownReturnable(call, purchaseBack, trade, PurchaseOrder),
  })
}

const deletion = z.object({ PurchaseOrder: z.object({ OrderID: int, Version: int }) })

export const purchases: Domain = {
  tables: freightTables,
  routes: [
    get('/purchaseorderid', call => done(nextNumber(call, purchase.Kind)), everyone),
    get('/purchaseorderinfo/:order', call => stored(call, purchase), { right: purchase.read }),

    post('/purchaseorder', sentPurchase, (call, sent) => {
      const OrderID = takeNumber(call, purchase.Kind, sent.RequestID, mayCorrect(call, Right.editPurchases))
      savePurchase(call, OrderID, sent)
      return created(OrderID)
    }, { right: Right.purchase }),

    put('/purchaseorder', sentPurchase, (call, sent) => {
      savePurchase(call, knownOrder(call, purchase, sent.PurchaseOrder.OrderID, sent.PurchaseOrder.Version).OrderID, sent)
      return saved()
    }, { right: Right.editPurchases }),

    delWith('/purchaseorder', deletion, (call, { PurchaseOrder: { OrderID, Version } }) => {
      removePurchase(call, OrderID, Version)
      return done()
    }, { right: Right.deletePurchases }),

    get('/purchasereturnorderid', call => done(nextNumber(call, purchaseReturn.Kind)), everyone),
    get('/purchasereturnorderinfo/:order', call => stored(call, purchaseReturn), { right: purchaseReturn.read }),

    post('/purchasereturnorder', sentPurchaseReturn, (call, sent) => {
      const OrderID = takeNumber(call, purchaseReturn.Kind, sent.RequestID, mayCorrect(call, Right.editPurchases))
      savePurchaseReturn(call, OrderID, sent)
      return created(OrderID)
    }, { right: Right.returnPurchase }),

    put('/purchasereturnorder', sentPurchaseReturn, (call, sent) => {
      savePurchaseReturn(
        call,
        knownOrder(call, purchaseReturn, sent.PurchaseOrder.OrderID, sent.PurchaseOrder.Version).OrderID,
        sent,
        may(call, Right.editPurchases),
      )
      return saved()
    }, { right: [Right.editPurchases, Right.seePurchases] }),

    delWith('/purchasereturnorder', deletion, (call, { PurchaseOrder: { OrderID, Version } }) => {
      removeReturn(call, purchaseBack, OrderID, Version)
      return done()
    }, { right: Right.deletePurchases }),

    ...purchaseLists,
    ...freightRoutes,
    ...reservedRoutes,
  ],
}
