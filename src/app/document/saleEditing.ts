import { hasMemberDiscount, isOpen, memberRate, withFees, withItemsAt } from '#src/app/document/amounts.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { pricedFor, scanned, taken, unpriced } from '#src/app/document/lines.ts'
import { readOffers } from '#src/app/document/offers.ts'
import { chooseGoods, openPicker } from '#src/app/document/pickers.ts'
import { feeRecord } from '#src/app/document/records.ts'
import { feeSides } from '#src/app/document/savedSale.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { isStoredCustomer } from '#src/app/walkIns.ts'
import { storage } from '#src/runtime/storage.ts'
import { termsOf, type SaleView } from './saleView.ts'

const put = (sale: SaleView, items: BillLine[], discountRate: number) => {
  sale.saleShipment = withItemsAt(discountRate, sale.saleShipment, items, termsOf(sale))
}

/** A member's discount stays while goods come and go; any other was given for the goods that stood there. */
const keptRate = (sale: SaleView) => hasMemberDiscount(termsOf(sale)) ? sale.saleShipment.discountRate : 100

/** Takes the lines as they were edited, or without one that was struck out. */
export const setItems = (sale: SaleView, items: BillLine[]) =>
  put(sale, items, items.length < sale.saleShipment.items.length ? keptRate(sale) : sale.saleShipment.discountRate)

/** Prices goods for the customer, at the rate of his level, and once more when his quotes arrive. */
const price = async (sale: SaleView, items: BillLine[]) => {
  const { customer } = sale
  const set = (priced: BillLine[]) => {
    const rate = memberRate(termsOf(sale))
    put(sale, priced, rate)
    sale.saleShipment.memberDiscountRate = rate
  }
  set(pricedFor(customer, items))
  const offers = await readOffers(customer)
  if (offers.length && sale.customer === customer) set(pricedFor(customer, sale.saleShipment.items, offers))
}

export const scanCode = async (sale: SaleView) => {
  const goods = await scanProduct()
  if (goods) void price(sale, scanned(sale.saleShipment.items, goods))
}

export const addGoods = ({ saleShipment, customer }: SaleView) =>
  chooseGoods(saleShipment, { from: 'sales_sale', type: customer.CustomerType === 0 ? 0 : 1, customerid: customer.CustomerID })

export const editFees = ({ saleShipment }: SaleView, page: 'selectOtherIncome/selectOtherIncome' | 'selectOtherExpend/selectOtherExpend') => {
  storage.set('SalesOtherIncomeExpend', feeRecord(saleShipment))
  openPicker(page, { salesDetail: 1 })
}

export const editExpress = ({ saleShipment: { expressItem }, stored, customer }: SaleView) => {
  const CustomerName = isStoredCustomer(customer) ? customer.Name : ''
  if (expressItem) storage.set('billExpressItem', expressItem)
  openPicker('express', expressItem ? { hasitem: 1, CustomerName } : { expressId: stored.SalesOrder.ExpressID, CustomerName })
}

/** Another customer brings his own prices, discount and address. */
const takeCustomer = (sale: SaleView) => {
  const customer = storage.take('guestInfo')
  if (!customer) return
  // The last one's card has paid nothing for him.
  if (isOpen(sale.saleShipment)) sale.saleShipment.memberDebit = 0
  sale.customer = customer
  sale.saleShipment.orderAddress = undefined
  void price(sale, unpriced(sale.saleShipment.items))
}

const takeCart = (sale: SaleView) => {
  const cart = storage.take('shoppingArr')
  storage.remove('shopping')
  // A picker that was left without a choice leaves the cart as it got it.
  if (cart && JSON.stringify(cart) !== JSON.stringify(sale.saleShipment.items)) put(sale, taken(cart), keptRate(sale))
}

const takeFees = (sale: SaleView) => {
  const [income, expend, record] = [storage.take('otherIncome'), storage.take('otherExpend'), storage.take('SalesOtherIncomeExpend')]
  if (!record || !income && !expend) return
  const { otherIncome, otherExpend } = sale.saleShipment
  const fees = feeSides(record, {
    SalesOtherIncome: (income ?? otherIncome)?.otherIncomeAmount,
    SalesOtherExpend: (expend ?? otherExpend)?.otherExpendAmount,
  })
  sale.saleShipment = withFees(sale.saleShipment, fees, termsOf(sale))
}

/** A note that stands on the server already was changed there; a new one waits for the sale to be saved. */
const takeExpress = ({ saleShipment, stored }: SaleView) => {
  stored.SalesOrder.ExpressID = storage.take('expressID') ?? stored.SalesOrder.ExpressID
  saleShipment.expressItem = storage.take('billExpressItem') ?? saleShipment.expressItem
}

/** Takes what other pages have handed over since this one was last seen. */
export const takeHandbacks = (sale: SaleView) => {
  takeExpress(sale)
  takeFees(sale)
  takeCustomer(sale)
  takeCart(sale)
}
