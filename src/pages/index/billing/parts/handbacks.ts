import { memberRate, withFees, withItems, withItemsAt } from '#src/app/document/amounts.ts'
import { linkedDebt } from '#src/app/document/checks.ts'
import { quotedOnly, taken, unpriced } from '#src/app/document/lines.ts'
import { isStoredCustomer } from '#src/app/walkIns.ts'
import type { CartLine } from '#src/runtime/handovers.ts'
import { storage } from '#src/runtime/storage.ts'
import { getUnitName } from '#src/utils/filter.ts'
import { currentKind, termsOf, type Billing } from './billing.ts'
import { changeItems, layQuotes, priceForCustomer, type GoodsFormName } from './pricing.ts'

/** Pages that hand over goods as they are stored leave out the unit's name. */
const linesOf = (cart: readonly CartLine[]) => {
  const units = storage.get('unitList')
  return taken(cart.map(line => ({ ...line, unitName: line.unitName ?? getUnitName(line.UnitID, units) })))
}

/** A new customer brings his own prices, discount, card and points. */
const takeCustomer = (bill: Billing) => {
  const customer = storage.take('guestInfo')
  const wasChosen = storage.take('billingSource') === 'customer'
  if (!customer) return
  bill.customer = customer
  if (bill.salePayment.debtCustomer !== customer.CustomerID) Object.assign(bill.salePayment, { relevanceOrderList: [], debtCustomer: 0 })
  // A customer who was only just entered leaves the prices of a sale alone, and goods come back at the price they were sold for.
  const priced: GoodsFormName[] = []
  if (wasChosen || !isStoredCustomer(customer)) priced.push('saleShipment')
  if (!bill.relation) priced.push('saleReturn')
  for (const form of ['saleShipment', 'saleReturn'] as const) {
    bill[form].discountRate = bill[form].memberDiscountRate
    changeItems(bill, form, items => priced.includes(form) ? unpriced(items) : items)
  }
  void priceForCustomer(bill, ...priced)
}

const takeCart = (bill: Billing) => {
  const cart = storage.take('shoppingArr')
  const isTemplate = storage.take('salesTemplateID') !== undefined
  const soldAt = storage.take('shopping')?.discountRate
  const form = currentKind(bill)?.goods?.form
  // A picker that was left without a choice leaves the cart as it got it.
  if (!cart || !form || JSON.stringify(cart) === JSON.stringify(bill[form].items)) return
  const terms = termsOf(bill, form === 'saleReturn')
  // The rate of a sale counts like a typed one, also before the customer's own is known.
  const asSold = { ...bill[form], memberDiscountRate: bill.memberSetting ? memberRate(terms) : 0 }
  bill[form] = soldAt === undefined ? withItems(bill[form], linesOf(cart), terms) : withItemsAt(soldAt, asSold, linesOf(cart), terms)
  if (isTemplate) void layQuotes(bill, [form], quotedOnly)
}

const takeFees = (bill: Billing) => {
  const { otherIncome, otherExpend } = bill.saleShipment
  const income = storage.take('otherIncome')
  const expend = storage.take('otherExpend')
  if (!income && !expend) return
  bill.saleShipment = withFees(bill.saleShipment, { otherIncome: income ?? otherIncome, otherExpend: expend ?? otherExpend }, termsOf(bill))
}

const takeDebts = ({ salePayment }: Billing) => {
  const debts = storage.take('relevanceOrderArr')
  if (!debts?.relevanceOrderList.length) return
  const before = linkedDebt(salePayment)
  salePayment.relevanceOrderList = debts.relevanceOrderList
  salePayment.debtCustomer = debts.CustomerID
  // An amount that was typed for no sale in particular stays.
  if (before || linkedDebt(salePayment)) salePayment.totalAmount = linkedDebt(salePayment)
}

/** The goods whose bar code was scanned at the home screen start every document with goods. */
const takeScanned = (bill: Billing) => {
  const goods = storage.take('barCodeProduct')
  if (!goods) return
  for (const form of ['saleShipment', 'saleReturn'] as const) {
    bill[form] = withItems(bill[form], linesOf([{ ...goods, count: 1, price: goods.RetailPrice }]), termsOf(bill, form === 'saleReturn'))
  }
}

/** Takes what other pages have handed over since this one was last seen. */
export const takeHandbacks = (bill: Billing) => {
  takeScanned(bill)
  takeCustomer(bill)
  takeCart(bill)
  takeFees(bill)
  takeDebts(bill)
  bill.saleShipment.expressItem = storage.take('billExpressItem') ?? bill.saleShipment.expressItem
}
