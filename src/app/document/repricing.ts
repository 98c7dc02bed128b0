import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { withoutMemberEntries, withItemsAtTypedOrCustomerRate, withItemsAtRate, withLines, withItemsAtCustomerRate } from './amounts.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { priceLinesFor, pricingCustomerForReservation, prepareLineForRepricing, withGoodsMoney, type Quote } from './lines.ts'
import { readdressNote } from './sale/expressNote.ts'
import { notifyOfDiscountChange } from './takeCart.ts'
import { memberLevelDiscountRate, type Terms } from './terms.ts'

/** Prices the lines for a customer. Manual and agreed prices stay. */
export const priceItemsByTerms = (customer: ChosenCustomer, items: readonly BillLine[], { isReserved }: Terms, offers?: readonly Quote[]) =>
  priceLinesFor(isReserved ? pricingCustomerForReservation(customer) : customer, items, offers)

const wasSavedFor = ({ saved }: GoodsForm, { CustomerID }: ChosenCustomer) => saved?.CustomerID === CustomerID

/** Returns keep the prices of their sale. Reservations and saved documents keep their prices if the same customer is chosen again. */
const keepsAgreedPrices = (form: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, { isReserved = false }: Terms) =>
  form.returnable !== undefined || before.CustomerID === after.CustomerID && (isReserved || wasSavedFor(form, after))

/** Whether all lines keep their prices, so that the customer's quotes don't have to be read. */
export const keepsAllPrices = (form: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, terms: Terms) =>
  keepsAgreedPrices(form, before, after, terms) || wasSavedFor(form, after) && form.items.every(({ saved }) => saved)

/** Gives a saved line its saved price and remark back. A changed quantity stays, and so does a remark that was entered since. */
const restoreSavedPriceAndRemark = ({ saved, ...line }: BillLine): BillLine => saved
  ? withGoodsMoney({
      ...line,
      saved,
      price: saved.price,
      PriceType: undefined,
      isAgreed: true,
      Description: line.copyDesc === saved.copyDesc ? saved.Description : line.Description,
    })
  : line

/** For a saved document that gets its own customer back: the saved prices return. The saved rate returns only if no products were added. */
const restoreSavedPrices = (form: GoodsForm, items: BillLine[], terms: Terms): GoodsForm => {
  const restored = items.map(restoreSavedPriceAndRemark)
  const { discountRate } = form.saved ?? {}
  if (discountRate === undefined || !restored.every(({ saved }) => saved)) return withItemsAtCustomerRate(form, restored, terms)
  return withItemsAtRate(discountRate, { ...form, memberDiscountRate: discountRate }, restored, terms)
}

/**
 * The form after another customer was chosen: with their prices, discount, card, points and, unless one was entered, their
 * address. `isNew` = the customer was just created: manual prices and a manual rate were agreed with them, and stay. Quotes
 * are applied once they are read.
 */
export const repriceForCustomer = (
  form: GoodsForm, before: ChosenCustomer, after: ChosenCustomer, terms: Terms, isNew: boolean,
): GoodsForm => {
  const next = {
    ...before.CustomerID === after.CustomerID ? form : withoutMemberEntries(form),
    orderAddress: form.orderAddress === (before.Address ?? '') ? undefined : form.orderAddress,
    expressItem: form.expressItem && readdressNote(form.expressItem, before, after),
  }
  if (!form.items.length) return next
  if (keepsAgreedPrices(form, before, after, terms)) return withLines(next, form.items, terms)
  // A reserved product with price 0 is a gift, and stays one for any customer.
  const lines = form.items.map(line => prepareLineForRepricing(line, isNew || terms.isReserved && !line.price))
  const items = priceItemsByTerms(after, lines, terms)
  if (wasSavedFor(form, after)) return restoreSavedPrices(next, items, terms)
  if (!isNew) return withItemsAtCustomerRate(next, items, terms)
  // Saved documents don't store whether their rate was entered. It counts as manual if it isn't the rate of the last customer's level.
  const memberDiscountRate = memberLevelDiscountRate({ ...terms, customer: before })
  return withItemsAtTypedOrCustomerRate({ ...next, memberDiscountRate }, items, terms)
}

/** Like `repriceForCustomer`, but a notice tells the user if a manual discount ends. */
export const repriceWithNotice: typeof repriceForCustomer = (form, before, after, terms, isNew) => {
  const repriced = repriceForCustomer(form, before, after, terms, isNew)
  return form.discountRate === memberLevelDiscountRate({ ...terms, customer: before }) ? repriced : notifyOfDiscountChange(form, repriced)
}
