import type { CustomerOffer } from '#model/customer.ts'
import { withItems } from '#src/app/document/amounts.ts'
import { freeGoods } from '#src/app/document/checks.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import { pricedFor } from '#src/app/document/lines.ts'
import { readOffers } from '#src/app/document/sale/offers.ts'
import { translateTxt } from '#src/app/language.ts'
import type { Billing } from './forms.ts'
import { buyerOf, billTerms } from './terms.ts'
import type { GoodsKind } from './kind.ts'

/** Changes the lines of a bill that has some, and all that is due for them. */
export const changeItems = (bill: Billing, kind: GoodsKind, change: (items: BillLine[]) => BillLine[]) => {
  const form = bill.forms[kind.form]
  if (form.items.length) bill.forms[kind.form] = withItems(form, change(form.items), billTerms(bill, kind))
}

/** Lays the customer's quotes over a bill once they arrive; until then it stands with the prices that it has. */
export const layQuotes = async (bill: Billing, kinds: GoodsKind[], price: (items: BillLine[], offers: CustomerOffer[], kind: GoodsKind) => BillLine[]) => {
  const { CustomerID } = bill.customer
  const offers = kinds.some(({ form }) => bill.forms[form].items.length) ? await readOffers(bill.customer) : []
  if (!offers.length || bill.customer.CustomerID !== CustomerID) return
  for (const kind of kinds) changeItems(bill, kind, items => price(items, offers, kind))
}

export const priceForCustomer = (bill: Billing, ...kinds: GoodsKind[]) => {
  for (const kind of kinds) changeItems(bill, kind, items => pricedFor(buyerOf(bill, kind), items))
  return layQuotes(bill, kinds, (items, offers, kind) => pricedFor(buyerOf(bill, kind), items, offers))
}

/** Asks before goods are bought, or given back, for nothing. */
export const askOfFreeGoods = (form: GoodsForm) => {
  const names = freeGoods(form)
  return names.length ? `${names.join(',')},${translateTxt('siml_采购价零开单')}` : undefined
}
