/*
 * Defines the payment of purchases to a supplier. The form carries its own party, which the list
 * of unpaid purchases, the refusal and the order all use.
 */
import { settleRefusal } from '#src/app/document/refusals.ts'
import { choosePurchasesToSettle } from '#src/app/document/pickers.ts'
import { paymentOrder } from '#src/app/document/settle/settleRecords.ts'
import { httpFinance } from '#src/datas/finance.ts'
import { txt } from '#src/utils/txt.ts'
import type { SettleKind } from './kind.ts'
import SettleBill from './SettleBill.vue'

export const payment: SettleKind = {
  hover: 1, tag: 3, title: txt('采购付款'), code: 'FKD', readNumber: httpFinance.getPaymentOrderID,
  form: 'purchasePayment',
  party: 'supplier',
  screen: SettleBill,
  // Having `link` is also what makes `isSettleKind` recognise this kind.
  link: ({ forms: { purchasePayment: form } }) => choosePurchasesToSettle(form, form.party),
  refusal: ({ forms: { purchasePayment: form } }) => settleRefusal(form, form.party),
  prepare: ({ forms: { purchasePayment: form } }, choices) => {
    // Built once, before `send`, so calling `send` again posts the same order.
    const order = paymentOrder(form, form.party.SupplierID, choices)
    return { send: () => httpFinance.postPaymentOrder(order) }
  },
}
