import type { CustomerOffer } from '#model/customer.ts'
import { withItems } from '#src/app/document/amounts.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { pricedFor } from '#src/app/document/lines.ts'
import { readOffers } from '#src/app/document/offers.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { termsOf, type Billing } from './billing.ts'
import type { GoodsKind } from './kinds.ts'

export type GoodsFormName = GoodsKind['form']

/** Changes the lines of a bill that has some, and all that is due for them. */
export const changeItems = (bill: Billing, form: GoodsFormName, change: (items: BillLine[]) => BillLine[]) => {
  if (bill[form].items.length) bill[form] = withItems(bill[form], change(bill[form].items), termsOf(bill, form === 'saleReturn'))
}

/** Lays the customer's quotes over a bill once they arrive; until then it stands with the prices that it has. */
export const layQuotes = async (bill: Billing, forms: GoodsFormName[], price: (items: BillLine[], offers: CustomerOffer[]) => BillLine[]) => {
  const { CustomerID } = bill.customer
  const offers = forms.some(form => bill[form].items.length) ? await readOffers(bill.customer) : []
  if (!offers.length || bill.customer.CustomerID !== CustomerID) return
  for (const form of forms) changeItems(bill, form, items => price(items, offers))
}

export const priceForCustomer = (bill: Billing, ...forms: GoodsFormName[]) => {
  for (const form of forms) changeItems(bill, form, items => pricedFor(bill.customer, items))
  return layQuotes(bill, forms, (items, offers) => pricedFor(bill.customer, items, offers))
}

/** What the store gives its members. It is read once; a bill that stands already gets its discount then. */
export const readMemberSetting = async (bill: Billing) => {
  if (bill.memberSetting) return
  const { ret, Data } = await httpCustomer.memberSettingList()
  if (ret !== 200) return
  bill.memberSetting = Data
  if (!bill.customer.MemberLevel) return
  for (const form of ['saleShipment', 'saleReturn'] as const) changeItems(bill, form, items => items)
}
