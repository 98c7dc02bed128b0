import type { CustomerOffer } from '#model/customer.ts'
import { withItemsForCustomer } from '#src/app/document/amounts.ts'
import { freeGoods } from '#src/app/document/refusals.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import { readOffers } from '#src/app/document/sale/customerQuotes.ts'
import { withNamesTxt } from '#src/app/language.ts'
import { isSameParty } from '#src/app/parties/party.ts'
import { txt } from '#src/utils/txt.ts'
import type { BillingState } from './billingForms.ts'
import type { GoodsKind } from './kind.ts'
import { billTerms } from './terms.ts'

/** Changes the lines of a bill that has some, and all that is due for them. */
export const changeItems = (bill: BillingState, kind: GoodsKind, change: (items: BillLine[]) => BillLine[]) => {
  const form = bill.forms[kind.form]
  if (form.items.length) Object.assign(form, withItemsForCustomer(form, change(form.items), billTerms(bill, kind)))
}

/** Lays the customer's quotes over a bill once they arrive; until then it stands with the prices that it has. */
export const applyQuotes = async (
  bill: BillingState, kind: GoodsKind, price: (items: BillLine[], offers: CustomerOffer[]) => BillLine[],
) => {
  const { party, items } = bill.forms[kind.form]
  const offers = 'SupplierID' in party || !items.length ? [] : await readOffers(party)
  if (offers.length && isSameParty(party, bill.forms[kind.form].party)) changeItems(bill, kind, items => price(items, offers))
}

/** Asks before goods are bought, or given back, for nothing. */
export const freeGoodsQuestion = (form: GoodsForm) => {
  const names = freeGoods(form)
  return names.length ? withNamesTxt(names, txt('siml_采购价零开单')) : undefined
}
