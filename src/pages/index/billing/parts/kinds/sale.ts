/*
 * Describes how a sale to a customer is entered, checked, sent and printed, using the saleShipment
 * form. Both refusals judge the form by terms from `billTerms`, and `prepare` builds one order
 * info for sending and printing.
 */
import { salePaymentRefusal, saleRefusal } from '#src/app/document/refusals.ts'
import { sellsBelowCost } from '#src/app/document/sale/belowCost.ts'
import { printedSale, salesOrderInfo } from '#src/app/document/sale/saleRecords.ts'
import { translateTxt } from '#src/app/language.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { txt } from '#src/utils/txt.ts'
import type { GoodsKind } from './kind.ts'
import SaleBill from './SaleBill.vue'
import { billTerms } from './terms.ts'

export const sale: GoodsKind = {
  hover: 0, tag: 1, title: txt('销售出货'), code: 'XSD', readNumber: httpSalesOrder.getSaleOrderId,
  form: 'saleShipment',
  party: 'customer',
  from: 'sales_sale',
  screen: SaleBill,
  due: txt('折后应收'),
  // `sale` can be named inside its own definition because this function runs only later, when the
  // constant has its value.
  refusal: bill => saleRefusal(bill.forms.saleShipment, billTerms(bill, sale)),
  // Without `await`, a promise would count as true and the question would be asked for every sale.
  question: async ({ forms }) => await sellsBelowCost(forms.saleShipment) ? translateTxt('siml_销售小于采购开单') : undefined,
  balanceRefusal: bill => salePaymentRefusal(bill.forms.saleShipment, billTerms(bill, sale)),
  prepare: ({ forms: { saleShipment: form } }, choices) => {
    const customer = form.party
    const info = salesOrderInfo(form, { customer, ...choices }, false)
    return {
      send: () => httpSalesOrder.postSalesOrderInfo(info), toPrintInfo: OrderID => printedSale(OrderID, info, form, customer, false),
    }
  },
}
