import { hasMemberDiscount, memberRate, openOf, withFees, withItemsAt } from '#src/app/document/amounts.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { countsOf, pricedFor, scanned, taken, unpriced } from '#src/app/document/lines.ts'
import { readOffers } from '#src/app/document/offers.ts'
import { chooseGoods, openPicker } from '#src/app/document/pickers.ts'
import { feeRecord } from '#src/app/document/records.ts'
import { feeSides } from '#src/app/document/savedSale.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { translateTxt } from '#src/app/language.ts'
import { isStoredCustomer } from '#src/app/walkIns.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import { termsOf, type SaleView } from './saleView.ts'

const put = (sale: SaleView, items: BillLine[], discountRate: number) => {
  sale.saleShipment = withItemsAt(discountRate, sale.saleShipment, items, termsOf(sale))
}

/** A discount was given for the goods that stood there: further ones end it, and the person hears of it. */
const putMore = (sale: SaleView, items: BillLine[], discountRate: number) => {
  if (discountRate === 100 && sale.saleShipment.discountRate !== 100) showToast(`${translateTxt('折扣率')}：100%`)
  put(sale, items, discountRate)
}

/** Takes the lines as they were edited, or without one that was struck out: the rest was sold at the same rate. */
export const setItems = (sale: SaleView, items: BillLine[]) => put(sale, items, sale.saleShipment.discountRate)

/** Prices goods for the customer, at the rate of his level, and once more when his quotes arrive. */
const price = async (sale: SaleView, items: BillLine[]) => {
  const { customer } = sale
  const set = (priced: BillLine[]) => {
    const rate = memberRate(termsOf(sale))
    putMore(sale, priced, rate)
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

/** Several sales may go in one parcel: a saved note is known by its sale. */
export const editExpress = ({ saleShipment: { expressItem }, stored: { SalesOrder }, customer }: SaleView) => {
  const CustomerName = isStoredCustomer(customer) ? customer.Name : ''
  if (expressItem) storage.set('billExpressItem', expressItem)
  openPicker('express', { CustomerName, ...expressItem ? { hasitem: 1 } : SalesOrder.ExpressID ? { orderId: SalesOrder.OrderID, fromSale: 1 } : {} })
}

/** Another customer brings his own prices, discount and, unless one was typed, address. */
const takeCustomer = (sale: SaleView) => {
  const customer = storage.take('guestInfo')
  if (!customer) return
  const { saleShipment } = sale
  // The last one's card and points have paid nothing for him.
  if (openOf(saleShipment)) saleShipment.memberDebit = 0
  if (saleShipment.typedDebit) saleShipment.typedDebit = 0
  saleShipment.isMemberPointPrice = false
  if (saleShipment.orderAddress === (sale.customer.Address ?? '')) saleShipment.orderAddress = undefined
  sale.customer = customer
  void price(sale, unpriced(sale.saleShipment.items))
}

const takeCart = (sale: SaleView) => {
  const cart = storage.take('shoppingArr')
  storage.remove('shopping')
  if (!cart) return
  const { items, discountRate } = sale.saleShipment
  const before = countsOf(items)
  const isMore = [...countsOf(cart)].some(([goods, count]) => count > (before.get(goods) ?? 0))
  if (isMore) putMore(sale, taken(cart), hasMemberDiscount(termsOf(sale)) ? discountRate : 100)
  else put(sale, taken(cart), discountRate)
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
export const takeHandbacks = (sale: SaleView, isEditing: boolean) => {
  takeExpress(sale)
  if (!isEditing) return
  takeFees(sale)
  takeCustomer(sale)
  takeCart(sale)
}
