/*
 * Describes how a return of goods to a supplier is entered, checked, sent and printed, using the
 * purchaseReturn form of the bill. `prepare` builds the order info once, and `send` and
 * `toPrintInfo` share that object, so the printed document rests on the same data as the posted
 * one.
 */
import { returnExcessRefusal, purchasePaymentOrStockRefusal, amountLimitRefusal } from '#src/app/document/refusals.ts'
import { printedPurchase, purchaseOrderInfo } from '#src/app/document/purchase/purchaseRecords.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { txt } from '#src/utils/txt.ts'
import GoodsBill from './GoodsBill.vue'
import type { GoodsKind } from './kind.ts'
import { freeGoodsQuestion } from './pricing.ts'

export const purchaseReturn: GoodsKind = {
  hover: 1, tag: 2, title: txt('采购退货'), code: 'JTD', readNumber: httpPurchaseOrder.getPurchaseReturnOrderId,
  form: 'purchaseReturn',
  party: 'supplier',
  isReturn: true,
  from: 'purchaseReturn',
  screen: GoodsBill,
  due: txt('折后应收'),
  paid: txt('本单实收'),
  // The check for returning too much runs only if the amount check gives null or undefined, so at
  // most one refusal is reported.
  refusal: ({ forms }) => amountLimitRefusal(forms.purchaseReturn) ?? returnExcessRefusal(forms.purchaseReturn),
  question: async ({ forms }) => freeGoodsQuestion(forms.purchaseReturn),
  balanceRefusal: ({ forms: { purchaseReturn: form } }) => purchasePaymentOrStockRefusal(form, form.party, true),
  prepare: ({ forms: { purchaseReturn: form } }, choices) => {
    const supplier = form.party
    const info = purchaseOrderInfo(form, supplier, choices, true)
    return {
      send: () => httpPurchaseOrder.postPurchaseReturnOrder(info),
      toPrintInfo: OrderID => printedPurchase(OrderID, info, form, supplier, true),
    }
  },
}
