import { Right } from '#model/rights.ts'
import { withFees, withLines } from '#src/app/document/amounts.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { openGoodsPicker, openUnsavedExpressNote, openPicker } from '#src/app/document/pickers.ts'
import { handleScannedCode } from '#src/app/document/scanning.ts'
import { priceItemsByTerms, keepsAllPrices, repriceWithNotice } from '#src/app/document/repricing.ts'
import { takeCartFromPicker, withScannedProduct } from '#src/app/document/takeCart.ts'
import { translateTxt } from '#src/app/language.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { may, showNoPermission } from '#src/app/rights.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { whileLoading } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import { readCustomerQuotes } from './customerQuotes.ts'
import { toFeeRecord } from './saleRecords.ts'
import { saleTerms, type SaleView } from './saleView.ts'
import { splitFeesByPayer } from './savedSale.ts'

/** Replaces the lines after some were edited or removed; the discount rate stays. */
export const setItems = (sale: SaleView, items: BillLine[]) => {
  sale.saleShipment = withLines(sale.saleShipment, items, saleTerms(sale))
}

export const scanIntoSale = (sale: SaleView, code: string) => handleScannedCode(code, (goods, offers) => {
  sale.saleShipment = withScannedProduct(sale.saleShipment, goods, saleTerms(sale), sale.customer, offers)
}, { customer: sale.customer })

export const chooseGoodsForSale = ({ isReturn, saleShipment, customer }: SaleView) =>
  openGoodsPicker(saleShipment, {
    from: isReturn ? 'sales_return' : 'sales_sale',
    type: customer.CustomerType,
    customerid: customer.CustomerID,
  })

export const openFeesPage = (
  { saleShipment }: SaleView,
  page: 'selectOtherIncome/selectOtherIncome' | 'selectOtherExpend/selectOtherExpend',
) => {
  storage.set('SalesOtherIncomeExpend', toFeeRecord(saleShipment))
  openPicker(page, { salesDetail: 1 })
}

/**
 * Opens the sale's express note. A saved note is found by the id of the sale, since several sales may share one parcel and
 * its tracking number.
 */
export const openExpressPage = async ({ saleShipment, stored: { SalesOrder }, customer }: SaleView) => {
  // A colleague may have saved a note meanwhile. A second note would replace it, together with the express fee.
  if (!saleShipment.expressItem) {
    SalesOrder.ExpressID ||= (await whileLoading(
      translateTxt('加载中'),
      () => httpSalesOrder.getExpressOrderId(SalesOrder.OrderID),
    )).Data?.ExpressID ?? ''
  }
  if (!saleShipment.expressItem && SalesOrder.ExpressID) openPicker('express', { orderId: SalesOrder.OrderID, fromSale: 1 })
  else if (may(Right.billSales)) openUnsavedExpressNote(saleShipment, customer)
  else showNoPermission()
}

/** Takes over the customer who was chosen. The sale has the usual prices until the customer's quotes are read. */
const applyCustomerPickerResult = async (sale: SaleView) => {
  const wasChosen = storage.take('billingSource') === 'customer'
  const customer = storage.take('guestInfo')
  if (!customer) return
  const { saleShipment: form, customer: before } = sale
  sale.customer = customer
  const terms = saleTerms(sale)
  sale.saleShipment = repriceWithNotice(form, before, customer, terms, !wasChosen && isStoredCustomer(customer))
  if (keepsAllPrices(form, before, customer, terms)) return
  const offers = await readCustomerQuotes(customer)
  if (!offers.length || sale.customer.CustomerID !== customer.CustomerID) return
  sale.saleShipment = withLines(sale.saleShipment, priceItemsByTerms(customer, sale.saleShipment.items, terms, offers), terms)
}

const applyFeesPageResult = (sale: SaleView) => {
  const [income, expend, record] = [storage.take('otherIncome'), storage.take('otherExpend'), storage.take('SalesOtherIncomeExpend')]
  if (!record || !income && !expend) return
  const { otherIncome, otherExpend } = sale.saleShipment
  const fees = splitFeesByPayer(record, {
    SalesOtherIncome: (income ?? otherIncome)?.otherIncomeAmount,
    SalesOtherExpend: (expend ?? otherExpend)?.otherExpendAmount,
  })
  sale.saleShipment = withFees(sale.saleShipment, fees, saleTerms(sale))
}

/**
 * Takes over what the page of the express note has returned. If the note was saved before, that page has saved its changes
 * too, and returns only the tracking number. A new note is saved together with the sale.
 */
const applyExpressPageResult = ({ saleShipment, stored }: SaleView) => {
  stored.SalesOrder.ExpressID = storage.take('expressID') ?? stored.SalesOrder.ExpressID
  saleShipment.expressItem = storage.take('billExpressItem') ?? saleShipment.expressItem
}

/** Takes over what was chosen on other pages since this page was last shown. */
export const takeSalePickerResults = (sale: SaleView, isEditing: boolean) => {
  applyExpressPageResult(sale)
  if (!isEditing) return
  applyFeesPageResult(sale)
  void applyCustomerPickerResult(sale)
  sale.saleShipment = takeCartFromPicker(sale.saleShipment, saleTerms(sale))
}
