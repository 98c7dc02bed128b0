import type { CustomerOffer } from '#model/customer.ts'
import { withItems } from '#src/app/document/amounts.ts'
import { freeGoods } from '#src/app/document/checks.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import { pricedFor } from '#src/app/document/lines.ts'
import { readOffers } from '#src/app/document/offers.ts'
import { translateTxt } from '#src/app/language.ts'
import type { Billing } from './forms.ts'
import { buyerOf, billTerms } from './terms.ts'
import type { GoodsEntry } from './kind.ts'

/** Changes the lines of a bill that has some, and all that is due for them. */
export const changeItems = (bill: Billing, entry: GoodsEntry, change: (items: BillLine[]) => BillLine[]) => {
  const form = bill.forms[entry.form]
  if (form.items.length) bill.forms[entry.form] = withItems(form, change(form.items), billTerms(bill, entry))
}

/** Lays the customer's quotes over a bill once they arrive; until then it stands with the prices that it has. */
export const layQuotes = async (bill: Billing, entries: GoodsEntry[], price: (items: BillLine[], offers: CustomerOffer[], entry: GoodsEntry) => BillLine[]) => {
  const { CustomerID } = bill.customer
  const offers = entries.some(({ form }) => bill.forms[form].items.length) ? await readOffers(bill.customer) : []
  if (!offers.length || bill.customer.CustomerID !== CustomerID) return
  for (const entry of entries) changeItems(bill, entry, items => price(items, offers, entry))
}

export const priceForCustomer = (bill: Billing, ...entries: GoodsEntry[]) => {
  for (const entry of entries) changeItems(bill, entry, items => pricedFor(buyerOf(bill, entry), items))
  return layQuotes(bill, entries, (items, offers, entry) => pricedFor(buyerOf(bill, entry), items, offers))
}

/** Asks before goods are bought, or given back, for nothing. */
export const askOfFreeGoods = (form: GoodsForm) => {
  const names = freeGoods(form)
  return names.length ? `${names.join(',')},${translateTxt('siml_采购价零开单')}` : undefined
}
