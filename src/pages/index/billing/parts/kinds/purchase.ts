/*
 * Defines the purchase of goods from a supplier. Saving takes two steps: the freight goes first,
 * then the purchase that carries its id. `prepare` builds the purchase data once, for both sending
 * and printing.
 */
import { isDone } from '#model/reply.ts'
import { purchasePaymentOrStockRefusal, purchaseAmountLimitRefusal } from '#src/app/document/refusals.ts'
import { saveFreight } from '#src/app/document/purchase/freight.ts'
import { printedPurchase, purchaseOrderInfo } from '#src/app/document/purchase/purchaseRecords.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { txt } from '#src/utils/txt.ts'
import type { GoodsKind } from './kind.ts'
import { freeGoodsQuestion } from './pricing.ts'
import PurchaseBill from './PurchaseBill.vue'

export const purchase: GoodsKind = {
  hover: 1, tag: 1, title: txt('采购进货'), code: 'JHD', readNumber: httpPurchaseOrder.getPurchaseOrderId,
  form: 'purchaseShipment',
  party: 'supplier',
  from: 'purchaseShipment',
  screen: PurchaseBill,
  due: txt('折后应付'),
  paid: txt('本单实付'),
  refusal: ({ forms }) => purchaseAmountLimitRefusal(forms.purchaseShipment),
  question: async ({ forms }) => freeGoodsQuestion(forms.purchaseShipment),
  // Runs after the question about free goods is confirmed.
  balanceRefusal: ({ forms: { purchaseShipment: form } }) => purchasePaymentOrStockRefusal(form, form.party, false),
  prepare: ({ forms: { purchaseShipment: form }, purchaseExpress }, choices) => {
    const supplier = form.party
    const info = purchaseOrderInfo(form, supplier, choices, false)
    return {
      send: async () => {
        // The freight may be paid from another account than the purchase. With 0 there and 4 in
        // `choices`, account 4 pays both.
        const freight = await saveFreight(form, supplier, {
          ...choices,
          SettleAccountID: purchaseExpress.SettleAccountID || choices.SettleAccountID,
        })
        // Without saved freight the purchase isn't posted, and the caller gets the freight's reply
        // as the result.
        if (!isDone(freight)) return freight
        // Puts the freight id into a copy, so `info` stays as prepared for a further `send` and
        // for printing.
        return httpPurchaseOrder.postPurchaseOrder({
          ...info,
          PurchaseOrder: { ...info.PurchaseOrder, PurchaseExpressFeeID: Number(freight.Data) },
        })
      },
      toPrintInfo: OrderID => printedPurchase(OrderID, info, form, supplier, false),
    }
  },
}
