import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { forAnother, withItems, withItemsAt, withLines, withMoreItems } from './amounts.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { pricedFor, reserving, unpriced, withMoney, type Quote } from './lines.ts'
import { readdressed } from './sale/expressNote.ts'
import { tellRate } from './takeCart.ts'
import { memberRate, type Terms } from './terms.ts'

/** What lines cost their customer. A price that was agreed stays. */
export const atPricesOf = (customer: ChosenCustomer, items: readonly BillLine[], { isReserved }: Terms, offers?: readonly Quote[]) =>
  pricedFor(isReserved ? reserving(customer) : customer, items, offers)

/** Whose a document was when it was saved. */
const isOwner = ({ saved }: GoodsForm, { CustomerID }: ChosenCustomer) => saved?.CustomerID === CustomerID

/** Goods come back at the price they were sold for, and what was agreed with a customer stays when he is chosen again. */
const staysAsItIs = (form: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, { isReserved = false }: Terms) =>
  form.returnable !== undefined || before.CustomerID === after.CustomerID && (isReserved || isOwner(form, after))

/** Whether the quotes of whoever is chosen don't matter: nothing on the document costs what he pays today. */
export const keepsPrices = (form: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, terms: Terms) =>
  staysAsItIs(form, before, after, terms) || isOwner(form, after) && form.items.every(({ saved }) => saved)

/** A saved line as it was agreed, but for its quantity and for a remark that was typed since. */
const asAgreed = ({ saved, ...line }: BillLine): BillLine => saved
  ? withMoney({
      ...line,
      saved,
      price: saved.price,
      PriceType: undefined,
      isAgreed: true,
      Description: line.copyDesc === saved.copyDesc ? saved.Description : line.Description,
    })
  : line

/** A saved document that is its own customer's again. Its rate was given for the goods of then: others end it. */
const backAgain = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const agreed = items.map(asAgreed)
  const { discountRate } = form.saved ?? {}
  if (discountRate === undefined || !agreed.every(({ saved }) => saved)) return withMoreItems(form, agreed, terms)
  return withItemsAt(discountRate, { ...form, memberDiscountRate: discountRate }, agreed, terms)
}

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
  if (staysAsItIs(form, before, after, terms)) return withLines(next, form.items, terms)
  // What was reserved for nothing is a gift, whoever gets it.
  const lines = form.items.map(line => unpriced(line, isNew || terms.isReserved && !line.price))
  const items = atPricesOf(after, lines, terms)
  if (isOwner(form, after)) return backAgain(next, items, terms)
  if (!isNew) return withMoreItems(next, items, terms)
  // A saved document doesn't say whether its rate was typed: it was if the last customer's level gives another one.
  return withItems({ ...next, memberDiscountRate: memberRate({ ...terms, customer: before }) }, items, terms)
}

/** The same on a page, which says when a discount ends that was typed. */
export const serve: typeof servedTo = (form, before, after, terms, isNew) => {
  const served = servedTo(form, before, after, terms, isNew)
  return form.discountRate === memberRate({ ...terms, customer: before }) ? served : tellRate(form, served)
}
