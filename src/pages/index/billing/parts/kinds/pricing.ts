import type { CustomerOffer } from '#model/customer.ts'
import { withItemsAtTypedOrCustomerRate } from '#src/app/document/amounts.ts'
import { freeGoodsNames } from '#src/app/document/refusals.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import { readCustomerQuotes } from '#src/app/document/sale/customerQuotes.ts'
import { prefixNamesTxt } from '#src/app/language.ts'
import { isSameParty } from '#src/app/parties/party.ts'
import { txt } from '#src/utils/txt.ts'
import type { BillingState } from './billingForms.ts'
import type { GoodsKind } from './kind.ts'
import { billTerms } from './terms.ts'

/** Changes the lines of a form and recalculates its amounts. */
export const changeItems = (bill: BillingState, kind: GoodsKind, change: (items: BillLine[]) => BillLine[]) => {
  const form = bill.forms[kind.form]
  if (form.items.length) Object.assign(form, withItemsAtTypedOrCustomerRate(form, change(form.items), billTerms(bill, kind)))
}

/** Reads the customer's quotes, then prices the lines with them. Until then the lines keep their prices. */
export const repriceFormWithQuotes = async (
  bill: BillingState, kind: GoodsKind, price: (items: BillLine[], offers: CustomerOffer[]) => BillLine[],
) => {
  const { party, items } = bill.forms[kind.form]
  const offers = 'SupplierID' in party || !items.length ? [] : await readCustomerQuotes(party)
  if (offers.length && isSameParty(party, bill.forms[kind.form].party)) changeItems(bill, kind, items => price(items, offers))
}

/** The question before products are bought or returned at a price of 0. */
export const freeGoodsQuestion = (form: GoodsForm) => {
  const names = freeGoodsNames(form)
  return names.length ? prefixNamesTxt(names, txt('siml_采购价零开单')) : undefined
}
