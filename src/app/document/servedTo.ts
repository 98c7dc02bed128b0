import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { forAnother, withItems, withMoreItems } from './amounts.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { pricedFor, reserving, unpriced, type Quote } from './lines.ts'
import { readdressed } from './sale/expressNote.ts'
import { tellRate } from './takeCart.ts'
import { memberRate, type Terms } from './terms.ts'

/** What lines cost their customer. A price that was agreed stays. */
export const atPricesOf = (customer: ChosenCustomer, items: readonly BillLine[], { isReserved }: Terms, offers?: readonly Quote[]) =>
  pricedFor(isReserved ? reserving(customer) : customer, items, offers)

/** What was reserved for nothing is a gift, whoever gets it. */
const withoutPrices = (items: readonly BillLine[], { isReserved }: Terms, agreed: boolean) =>
  items.flatMap(line => unpriced([line], agreed || isReserved && !line.price))

/** Goods come back at the price they were sold for, and what was promised to a customer stays when he is chosen again. */
export const keepsPrices = ({ returnable }: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, { isReserved = false }: Terms) =>
  returnable !== undefined || isReserved && before.CustomerID === after.CustomerID

/**
 * A document, new or saved, as whoever gets it has it: at his prices and discount, with his card and points, and sent to his address
 * unless one was typed. Who `isNew` was only just entered: what was typed was agreed with him. His quotes follow once they are read.
 */
export const servedTo = (form: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, terms: Terms, isNew: boolean): GoodsForm => {
  const next = {
    ...before.CustomerID === after.CustomerID ? form : forAnother(form),
    orderAddress: form.orderAddress === (before.Address ?? '') ? undefined : form.orderAddress,
    expressItem: form.expressItem && readdressed(form.expressItem, before, after),
  }
  if (!form.items.length) return next
  if (keepsPrices(form, before, after, terms)) return withItems(next, form.items, terms)
  const items = atPricesOf(after, withoutPrices(form.items, terms, isNew), terms)
  if (!isNew) return withMoreItems(next, items, terms)
  // A saved document doesn't say whether its rate was typed: it was if the last customer's level gives another one.
  return withItems({ ...next, memberDiscountRate: memberRate({ ...terms, customer: before }) }, items, terms)
}

/** The same on a page, which says when a discount ends that was typed. */
export const serve: typeof servedTo = (form, before, after, terms, isNew) => {
  const served = servedTo(form, before, after, terms, isNew)
  return form.discountRate === memberRate({ ...terms, customer: before }) ? served : tellRate(form, served)
}
