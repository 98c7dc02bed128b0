import type { CustomerOffer } from '#model/customer.ts'
import { detailTxt } from '#src/app/language.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { withCart, withItemsAtCustomerRate } from './amounts.ts'
import type { CartLine } from './cart.ts'
import type { GoodsForm } from './forms.ts'
import { buyingPrice, priceLinesFor, addScannedLine, toBillLines } from './lines.ts'
import type { Terms } from './terms.ts'

/** If a manual discount rate has ended, tells the user the new rate. */
export const notifyOfDiscountChange = (before: GoodsForm, after: GoodsForm): GoodsForm => {
  const [rate, last] = [after, before].map(({ discountRate }) => twoDecimal(discountRate))
  const isTold = rate !== last && (before.items.length > 0 || last !== 100)
  if (isTold) showToast(detailTxt('折扣率', `${rate}%`))
  return after
}

/**
 * Adds one piece of a scanned product, at the price for the `buyer`. Without a `buyer`, the form is a purchase, and the
 * purchase price counts.
 */
export const withScannedProduct = (form: GoodsForm, goods: CartLine, terms: Terms, buyer?: ChosenCustomer, offers?: CustomerOffer[]) => {
  const priced = buyer ? priceLinesFor(buyer, toBillLines([goods]), offers) : [{ ...goods, price: buyingPrice(goods) }]
  const items = priced.reduce(addScannedLine, form.items)
  return notifyOfDiscountChange(form, withItemsAtCustomerRate(form, buyer ? priceLinesFor(buyer, items, offers) : items, terms))
}

/** Takes over the cart that the product picker returned. */
export const takeCartFromPicker = (form: GoodsForm, terms: Terms): GoodsForm => {
  const cart = storage.take('shoppingArr')
  storage.remove('shopping')
  return cart ? notifyOfDiscountChange(form, withCart(form, toBillLines(cart), terms)) : form
}
