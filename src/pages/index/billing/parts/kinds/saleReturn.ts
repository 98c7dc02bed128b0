/*
 * Describes how a customer's return is entered, checked, sent and printed, using the saleReturn
 * form. It shares its record functions with sales and tells them by a last argument of `true` that
 * goods come back.
 */
import { returnRefusal } from '#src/app/document/refusals.ts'
import { unlinkedRefundRefusal } from '#src/app/document/sale/unlinkedReturn.ts'
import { printedSale, salesOrderInfo } from '#src/app/document/sale/saleRecords.ts'
import { tooLowRefundQuestion } from '#src/app/document/sale/missingRefund.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { txt } from '#src/utils/txt.ts'
import GoodsBill from './GoodsBill.vue'
import type { GoodsKind } from './kind.ts'
import { billTerms } from './terms.ts'

export const saleReturn: GoodsKind = {
  hover: 0, tag: 2, title: txt('销售退货'), code: 'XTD', readNumber: httpSalesOrder.getSaleReturnOrderId,
  form: 'saleReturn',
  party: 'customer',
  isReturn: true,
  from: 'sales_return',
  screen: GoodsBill,
  due: txt('折后应退'),
  paid: txt('本单实退'),
  // The second check runs only if the first gives null or undefined. `isReturn` on this kind makes
  // `billTerms` switch `defaultReceive` off, whatever the bill has set.
  refusal: async bill => returnRefusal(bill.forms.saleReturn, billTerms(bill, saleReturn))
    ?? unlinkedRefundRefusal(bill.forms.saleReturn, bill.forms.saleReturn.party),
  question: async bill => tooLowRefundQuestion(bill.forms.saleReturn, billTerms(bill, saleReturn)),
  prepare: ({ forms: { saleReturn: form } }, choices) => {
    const customer = form.party
    // This `true` and the one given to `printedSale` must agree, or the order would be sent as one
    // kind and printed as the other.
    const info = salesOrderInfo(form, { customer, ...choices }, true)
    return {
      send: () => httpSalesOrder.postSalesReturnOrderInfo(info),
      toPrintInfo: OrderID => printedSale(OrderID, info, form, customer, true),
    }
  },
}
