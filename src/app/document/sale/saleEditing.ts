import { Right } from '#model/rights.ts'
import { forAnother, withFees, withItems, withLines, withMoreItems } from '#src/app/document/amounts.ts'
import { memberRate } from '#src/app/document/terms.ts'
import { readdressed } from './expressNote.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { pricedFor, unpriced } from '#src/app/document/lines.ts'
import { readOffers } from './offers.ts'
import { chooseGoods, editExpressNote, openPicker } from '#src/app/document/pickers.ts'
import { feeRecord } from './saleRecords.ts'
import { takeCart, takeGoods, tellRate } from '#src/app/document/takeCart.ts'
import { feeSides } from './savedSale.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { may, showNoPermission } from '#src/app/rights.ts'
import { isStoredCustomer } from '#src/app/parties/walkIns.ts'
import { storage } from '#src/runtime/storage.ts'
import { saleTerms, type SaleView } from './saleView.ts'

/** Takes the lines as they were edited, or without one that was struck out: the rest was sold at the same rate. */
export const setItems = (sale: SaleView, items: BillLine[]) => {
  sale.saleShipment = withLines(sale.saleShipment, items, saleTerms(sale))
}

/** Prices goods for the customer, and once more when his quotes arrive. */
const price = async (sale: SaleView, items: BillLine[], take: typeof withItems) => {
  const { customer } = sale
  const set = (priced: BillLine[]) => { sale.saleShipment = tellRate(sale.saleShipment, take(sale.saleShipment, priced, saleTerms(sale))) }
  set(pricedFor(customer, items))
  const offers = await readOffers(customer)
  if (offers.length && sale.customer === customer) set(pricedFor(customer, sale.saleShipment.items, offers))
}

export const scanIntoSale = (sale: SaleView, code: string) => scanProduct(code, (goods, offers) => {
  sale.saleShipment = takeGoods(sale.saleShipment, goods, saleTerms(sale), sale.customer, offers)
}, { customer: sale.customer })

export const pickForSale = ({ isReturn, saleShipment, customer }: SaleView) =>
  chooseGoods(saleShipment, { from: isReturn ? 'sales_return' : 'sales_sale', type: customer.CustomerType, customerid: customer.CustomerID })

export const editFees = ({ saleShipment }: SaleView, page: 'selectOtherIncome/selectOtherIncome' | 'selectOtherExpend/selectOtherExpend') => {
  storage.set('SalesOtherIncomeExpend', feeRecord(saleShipment))
  openPicker(page, { salesDetail: 1 })
}

/** Several sales may go in one parcel: a saved note is known by its sale. */
export const editExpress = ({ saleShipment, stored: { SalesOrder }, customer }: SaleView) => {
  if (!saleShipment.expressItem && SalesOrder.ExpressID) openPicker('express', { orderId: SalesOrder.OrderID, fromSale: 1 })
  else if (may(Right.billSales)) editExpressNote(saleShipment, customer)
  else showNoPermission()
}

/** Another customer brings his own prices, discount and, unless one was typed, address. What was typed was agreed with whoever is only entered now. */
const takeCustomer = (sale: SaleView) => {
  const wasChosen = storage.take('billingSource') === 'customer'
  const customer = storage.take('guestInfo')
  if (!customer) return
  const saleShipment = customer.CustomerID === sale.customer.CustomerID ? sale.saleShipment : forAnother(sale.saleShipment)
  if (saleShipment.orderAddress === (sale.customer.Address ?? '')) saleShipment.orderAddress = undefined
  if (saleShipment.expressItem) saleShipment.expressItem = readdressed(saleShipment.expressItem, sale.customer, customer)
  const memberDiscountRate = memberRate(saleTerms(sale))
  sale.customer = customer
  const isNew = !wasChosen && isStoredCustomer(customer)
  sale.saleShipment = isNew ? { ...saleShipment, memberDiscountRate } : saleShipment
  void price(sale, unpriced(saleShipment.items, isNew), isNew ? withItems : withMoreItems)
}

const takeFees = (sale: SaleView) => {
  const [income, expend, record] = [storage.take('otherIncome'), storage.take('otherExpend'), storage.take('SalesOtherIncomeExpend')]
  if (!record || !income && !expend) return
  const { otherIncome, otherExpend } = sale.saleShipment
  const fees = feeSides(record, {
    SalesOtherIncome: (income ?? otherIncome)?.otherIncomeAmount,
    SalesOtherExpend: (expend ?? otherExpend)?.otherExpendAmount,
  })
  sale.saleShipment = withFees(sale.saleShipment, fees, saleTerms(sale))
}

/** A note that stands on the server already was changed there; a new one waits for the sale to be saved. */
const takeExpress = ({ saleShipment, stored }: SaleView) => {
  stored.SalesOrder.ExpressID = storage.take('expressID') ?? stored.SalesOrder.ExpressID
  saleShipment.expressItem = storage.take('billExpressItem') ?? saleShipment.expressItem
}

/** Takes what other pages have handed over since this one was last seen. */
export const takeSaleHandbacks = (sale: SaleView, isEditing: boolean) => {
  takeExpress(sale)
  if (!isEditing) return
  takeFees(sale)
  takeCustomer(sale)
  sale.saleShipment = takeCart(sale.saleShipment, saleTerms(sale))
}
