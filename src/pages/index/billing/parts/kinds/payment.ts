import { settleRefusal } from '#src/app/document/checks.ts'
import { linkPurchases } from '#src/app/document/pickers.ts'
import { paymentOrder } from '#src/app/document/settle/settleRecords.ts'
import { httpFinance } from '#src/datas/finance.ts'
import { txt } from '#src/utils/written.ts'
import type { SettleKind } from './kind.ts'
import SettleBill from './SettleBill.vue'

export const payment: SettleKind = {
  hover: 1, tag: 3, title: txt('采购付款'), code: 'FKD', readNumber: httpFinance.getPaymentOrderID,
  form: 'purchasePayment',
  party: 'supplier',
  screen: SettleBill,
  link: ({ forms, supplier }) => linkPurchases(forms.purchasePayment, supplier),
  refusal: ({ forms, supplier }) => settleRefusal(forms.purchasePayment, supplier),
  prepare: ({ forms, supplier }, choices) => {
    const order = paymentOrder(forms.purchasePayment, supplier.SupplierID, choices)
    return { send: () => httpFinance.postPaymentOrder(order) }
  },
}
