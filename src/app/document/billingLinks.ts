import { Right } from '#model/rights.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { txt } from '#src/utils/txt.ts'

/** Tab of the billing page: 0 = sales, 1 = purchases, 2 = other income, 3 = other expenses, 4 = reservations. */
export type Hover = 0 | 1 | 2 | 3 | 4

/** Kind of document in the tabs for sales and purchases: 1 = sale or purchase, 2 = return, 3 = receipt or payment. */
export type ButtonTag = 1 | 2 | 3

export const goToBilling = (hover: Hover, tag?: ButtonTag) => {
  const name = hover === 0 ? 'saleButtonTag' : hover === 1 ? 'purchaseButtonTag' : undefined
  navigateTo(`/pages/index/billing/billing?hover=${hover}${name ? `&&${name}=${tag ?? 1}` : ''}`)
}

/** Documents of sales and purchases in the menu for a new document. */
export const billingGroups = [
  {
    name: txt('销售开单'),
    icon: 'sales-order',
    entries: [
      { text: txt('出货'), hover: 0, tag: 1, right: Right.sell },
      { text: txt('退货'), hover: 0, tag: 2, right: Right.takeSalesReturn },
      { text: txt('收款'), hover: 0, tag: 3, right: Right.receivePayment },
    ],
  },
  {
    name: txt('采购开单'),
    icon: 'purchase-order',
    entries: [
      { text: txt('进货'), hover: 1, tag: 1, right: Right.purchase },
      { text: txt('退货'), hover: 1, tag: 2, right: Right.returnPurchase },
      { text: txt('付款'), hover: 1, tag: 3, right: Right.pay },
    ],
  },
] as const

/** All other documents in the menu for a new document. Everyone may open those with a `page` of their own. */
export const otherBilling = [
  { text: txt('其他收入'), icon: 'income', hover: 2, right: Right.otherIncome },
  { text: txt('其他支出'), icon: 'expenditure', hover: 3, right: Right.otherExpense },
  { text: txt('预订单'), icon: 'advance-order', hover: 4, right: Right.reserve },
  { text: txt('组装拆卸'), icon: 'assemble', page: '/pages/assemble/productassemble/productassemble' },
  { text: txt('报销'), icon: 'claim', page: '/pages/index/billing/myExpenses/myExpenses' },
] as const
