import { Right } from '#model/rights.ts'
import { withFees, withLines } from '#src/app/document/amounts.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { chooseGoods, editExpressNote, openPicker } from '#src/app/document/pickers.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { priceItemsByTerms, keepsPrices, repriceWithNotice } from '#src/app/document/repricing.ts'
import { takeCart, addScannedGoods } from '#src/app/document/takeCart.ts'
import { translateTxt } from '#src/app/language.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { may, showNoPermission } from '#src/app/rights.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { whileLoading } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import { readOffers } from './customerQuotes.ts'
import { feeRecord } from './saleRecords.ts'
import { saleTerms, type SaleView } from './saleView.ts'
import { feeSides } from './savedSale.ts'

/** Takes the lines as they were edited, or without one that was struck out: the rest was sold at the same rate. */
export const setItems = (sale: SaleView, items: BillLine[]) => {
  sale.saleShipment = withLines(sale.saleShipment, items, saleTerms(sale))
}

export const scanIntoSale = (sale: SaleView, code: string) => scanProduct(code, (goods, offers) => {
  sale.saleShipment = addScannedGoods(sale.saleShipment, goods, saleTerms(sale), sale.customer, offers)
}, { customer: sale.customer })

export const pickForSale = ({ isReturn, saleShipment, customer }: SaleView) =>
  chooseGoods(saleShipment, {
    from: isReturn ? 'sales_return' : 'sales_sale',
    type: customer.CustomerType,
    customerid: customer.CustomerID,
  })

export const editFees = (
  { saleShipment }: SaleView,
  page: 'selectOtherIncome/selectOtherIncome' | 'selectOtherExpend/selectOtherExpend',
) => {
  storage.set('SalesOtherIncomeExpend', feeRecord(saleShipment))
  openPicker(page, { salesDetail: 1 })
}

/** Several sales may go in one parcel: a saved note is known by its sale. */
export const editExpress = async ({ saleShipment, stored: { SalesOrder }, customer }: SaleView) => {
  // A colleague may have written it meanwhile: a second one would take the place of his, and of the freight that he paid.
  if (!saleShipment.expressItem) {
    SalesOrder.ExpressID ||= (await whileLoading(
      translateTxt('加载中'),
      () => httpSalesOrder.getExpressOrderId(SalesOrder.OrderID),
    )).Data?.ExpressID ?? ''
  }
  if (!saleShipment.expressItem && SalesOrder.ExpressID) openPicker('express', { orderId: SalesOrder.OrderID, fromSale: 1 })
  else if (may(Right.billSales)) editExpressNote(saleShipment, customer)
  else showNoPermission()
}

/** His quotes may take a while: until they are there, the sale stands at the usual prices. */
const takeCustomer = async (sale: SaleView) => {
  const wasChosen = storage.take('billingSource') === 'customer'
  const customer = storage.take('guestInfo')
  if (!customer) return
  const { saleShipment: form, customer: before } = sale
  sale.customer = customer
  const terms = saleTerms(sale)
  sale.saleShipment = repriceWithNotice(form, before, customer, terms, !wasChosen && isStoredCustomer(customer))
  if (keepsPrices(form, before, customer, terms)) return
  const offers = await readOffers(customer)
  if (!offers.length || sale.customer.CustomerID !== customer.CustomerID) return
  sale.saleShipment = withLines(sale.saleShipment, priceItemsByTerms(customer, sale.saleShipment.items, terms, offers), terms)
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
export const takeSalePickerResults = (sale: SaleView, isEditing: boolean) => {
  takeExpress(sale)
  if (!isEditing) return
  takeFees(sale)
  void takeCustomer(sale)
  sale.saleShipment = takeCart(sale.saleShipment, saleTerms(sale))
}
