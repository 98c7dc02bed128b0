import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { withoutMemberEntries, withItemsForCustomer, withItemsAtRate, withLines, withMoreItems } from './amounts.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { priceLinesFor, customerForReservation, resetLinePricing, withGoodsMoney, type Quote } from './lines.ts'
import { readdressNote } from './sale/expressNote.ts'
import { showRateChange } from './takeCart.ts'
import { memberRate, type Terms } from './terms.ts'

/** What lines cost their customer. A price that was agreed stays. */
export const priceItemsByTerms = (customer: ChosenCustomer, items: readonly BillLine[], { isReserved }: Terms, offers?: readonly Quote[]) =>
  priceLinesFor(isReserved ? customerForReservation(customer) : customer, items, offers)

/** Whose a document was when it was saved. */
const wasSavedFor = ({ saved }: GoodsForm, { CustomerID }: ChosenCustomer) => saved?.CustomerID === CustomerID

/** Goods come back at the price they were sold for, and what was agreed with a customer stays when he is chosen again. */
const keepsAgreedPrices = (form: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, { isReserved = false }: Terms) =>
  form.returnable !== undefined || before.CustomerID === after.CustomerID && (isReserved || wasSavedFor(form, after))

/** Whether the quotes of whoever is chosen don't matter: nothing on the document costs what he pays today. */
export const keepsPrices = (form: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, terms: Terms) =>
  keepsAgreedPrices(form, before, after, terms) || wasSavedFor(form, after) && form.items.every(({ saved }) => saved)

/** A saved line as it was agreed, but for its quantity and for a remark that was typed since. */
const restoreSavedLine = ({ saved, ...line }: BillLine): BillLine => saved
  ? withGoodsMoney({
      ...line,
      saved,
      price: saved.price,
      PriceType: undefined,
      isAgreed: true,
      Description: line.copyDesc === saved.copyDesc ? saved.Description : line.Description,
    })
  : line

/** A saved document that is its own customer's again. Its rate was given for the goods of then: others end it. */
const restoreSavedPrices = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const agreed = items.map(restoreSavedLine)
  const { discountRate } = form.saved ?? {}
  if (discountRate === undefined || !agreed.every(({ saved }) => saved)) return withMoreItems(form, agreed, terms)
  return withItemsAtRate(discountRate, { ...form, memberDiscountRate: discountRate }, agreed, terms)
}

/**
 * A document, new or saved, as whoever gets it has it: at his prices and discount, with his card and points, and sent to his address
 * unless one was typed. Who `isNew` was only just entered: what was typed was agreed with him. His quotes follow once they are read.
 */
export const repricedFor = (form: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, terms: Terms, isNew: boolean): GoodsForm => {
  const next = {
    ...before.CustomerID === after.CustomerID ? form : withoutMemberEntries(form),
    orderAddress: form.orderAddress === (before.Address ?? '') ? undefined : form.orderAddress,
    expressItem: form.expressItem && readdressNote(form.expressItem, before, after),
  }
  if (!form.items.length) return next
  if (keepsAgreedPrices(form, before, after, terms)) return withLines(next, form.items, terms)
  // What was reserved for nothing is a gift, whoever gets it.
  const lines = form.items.map(line => resetLinePricing(line, isNew || terms.isReserved && !line.price))
  const items = priceItemsByTerms(after, lines, terms)
  if (wasSavedFor(form, after)) return restoreSavedPrices(next, items, terms)
  if (!isNew) return withMoreItems(next, items, terms)
  // A saved document doesn't say whether its rate was typed: it was if the last customer's level gives another one.
  return withItemsForCustomer({ ...next, memberDiscountRate: memberRate({ ...terms, customer: before }) }, items, terms)
}

/** The same on a page, which says when a discount ends that was typed. */
export const repriceWithNotice: typeof repricedFor = (form, before, after, terms, isNew) => {
  const repriced = repricedFor(form, before, after, terms, isNew)
  return form.discountRate === memberRate({ ...terms, customer: before }) ? repriced : showRateChange(form, repriced)
}
