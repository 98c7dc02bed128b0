/*
 * Describes how money collected from a customer is linked to sales, checked and sent, with the
 * party of the salePayment form as the customer in each step. Unlike the goods kinds, `prepare`
 * returns only `send`, with nothing to print.
 */
import { settleRefusal } from '#src/app/document/refusals.ts'
import { chooseSalesToSettle } from '#src/app/document/pickers.ts'
import { collectionOrder } from '#src/app/document/settle/settleRecords.ts'
import { httpFinance } from '#src/datas/finance.ts'
import { txt } from '#src/utils/txt.ts'
import type { SettleKind } from './kind.ts'
import SettleBill from './SettleBill.vue'

export const receipt: SettleKind = {
  hover: 0, tag: 3, title: txt('销售收款'), code: 'SKD', readNumber: httpFinance.getCollectionorderID,
  form: 'salePayment',
  party: 'customer',
  screen: SettleBill,
  link: ({ forms: { salePayment: form } }) => chooseSalesToSettle(form, form.party),
  refusal: ({ forms: { salePayment: form } }) => settleRefusal(form, form.party),
  prepare: ({ forms: { salePayment: form } }, choices) => {
    // `choices` is spread last, so a `customer` among them would take the place of the form's
    // party.
    const order = collectionOrder(form, { customer: form.party, ...choices })
    return { send: () => httpFinance.postCollectionOrder(order) }
  },
}
