import { withCart, withFees, withItemsAt, withLines, withMoreItems } from '#src/app/document/amounts.ts'
import { linkedDebt } from '#src/app/document/checks.ts'
import { readdressed } from '#src/app/document/expressNote.ts'
import type { BillLine, SettleForm } from '#src/app/document/forms.ts'
import { buyingPrice, pricedFor, quotedOnly, taken, unpriced, withGoodsToday } from '#src/app/document/lines.ts'
import { tellRate } from '#src/app/document/savedGoods.ts'
import { tellOffSale } from '#src/app/document/scanning.ts'
import { linkDebts } from '#src/app/document/settlement.ts'
import { readGoodsToday } from '#src/app/goods/goodsToday.ts'
import { isStoredCustomer } from '#src/app/parties/walkIns.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { storage } from '#src/runtime/storage.ts'
import { transDate } from '#src/utils/dates.ts'
import { newRequestID } from '#src/utils/requestID.ts'
import { currentKind, readParty } from './entries.ts'
import { newForms, type Billing, type Forms } from './kinds/forms.ts'
import { buyerOf, billTerms } from './kinds/terms.ts'
import { hasGoods, isFund, type GoodsEntry } from './kinds/kind.ts'
import { kinds } from './kinds/kinds.ts'
import { changeItems, layQuotes, priceForCustomer } from './kinds/pricing.ts'
import type { KeptForm } from './templates.ts'

const goodsEntries = kinds.map(({ entry }) => entry).filter(hasGoods)
/** Whose lines follow the customer. */
const customerEntries = goodsEntries.filter(({ party }) => party === 'customer')

/** What the store gives its members, read whenever the page is seen. A bill that stands already follows a change. */
export const readMemberSetting = async (bill: Billing) => {
  const { ret, Data } = await httpCustomer.memberSettingList()
  if (ret !== 200 || JSON.stringify(Data) === JSON.stringify(bill.memberSetting)) return
  bill.memberSetting = Data
  if (!bill.customer.MemberLevel) return
  for (const entry of customerEntries) changeItems(bill, entry, items => items)
}

/** What was linked belongs to one party, and so does the amount that it came to. */
const forgetDebts = (form: SettleForm, partyID: number) => {
  if (form.debtParty === partyID) return
  if (linkedDebt(form)) form.totalAmount = 0
  Object.assign(form, { relevanceOrderList: [], debtParty: 0 })
}

/** Other incomes and expenses name a party of their own: whose sales and purchases are entered stays. */
const takeCounterparty = (bill: Billing) => {
  const item = storage.take('otherItem')
  const entry = currentKind(bill)?.entry
  if (!isFund(entry)) return
  const form = bill.forms[entry.form]
  if (item) form.currentOption = item
  const customer = storage.take('guestInfo')
  const party = storage.take('supplierInfo') ?? customer
  if (party) Object.assign(form, { otherCompany: party, RequestID: newRequestID() })
}

/** A new customer brings his own prices, discount, card and points: what is entered for him is another document. */
const takeCustomer = (bill: Billing, customer = storage.take('guestInfo'), keepsPrices?: keyof Forms) => {
  const wasChosen = storage.take('billingSource') === 'customer'
  if (!customer) return
  // Whoever was only just entered stood there: what was typed was agreed with him.
  const isNew = !wasChosen && isStoredCustomer(customer)
  const { salePayment, saleShipment } = bill.forms
  if (saleShipment.expressItem) saleShipment.expressItem = readdressed(saleShipment.expressItem, bill.customer, customer)
  const isOther = customer.CustomerID !== bill.customer.CustomerID
  bill.customer = customer
  if (isOther) salePayment.RequestID = newRequestID()
  forgetDebts(salePayment, customer.CustomerID)
  // Goods come back at the price they were sold for, and what was promised to a customer stays.
  const priced = customerEntries.filter(({ form, isReturn }) => form !== keepsPrices && (isReturn ? !bill.forms[form].returnable : form !== 'pageItem' || isOther))
  for (const entry of customerEntries) {
    const form = bill.forms[entry.form]
    if (isOther) Object.assign(form, { RequestID: newRequestID(), isMemberPointPrice: false, typedDebit: undefined })
    if (priced.includes(entry) && !isNew) form.discountRate = form.memberDiscountRate
    changeItems(bill, entry, items => priced.includes(entry) ? unpriced(items, isNew) : items)
  }
  void priceForCustomer(bill, ...priced)
}

/** What is entered for another supplier is another document, and pays none of the last one's purchases. */
const takeSupplier = (bill: Billing, supplier = storage.take('supplierInfo')) => {
  if (!supplier) return
  const { purchaseShipment, purchaseReturn, purchasePayment } = bill.forms
  if (supplier.SupplierID !== bill.supplier.SupplierID) for (const form of [purchaseShipment, purchaseReturn, purchasePayment]) form.RequestID = newRequestID()
  forgetDebts(purchasePayment, supplier.SupplierID)
  bill.supplier = supplier
}

const takeCart = (bill: Billing) => {
  const cart = storage.take('shoppingArr')
  const isTemplate = [storage.take('salesTemplateID'), storage.take('reserveTemplateID')].some(id => id !== undefined)
  const soldAt = storage.take('shopping')?.discountRate
  const entry = currentKind(bill)?.entry
  if (!cart || !hasGoods(entry)) return
  const form = bill.forms[entry.form]
  const terms = billTerms(bill, entry)
  if (soldAt !== undefined) {
    bill.forms[entry.form] = withItemsAt(soldAt, form, taken(cart), terms)
    // Of goods that go back to a supplier, those count that lie in their warehouse.
    if (entry.from === 'purchaseReturn') void meetGoods(bill, entry)
    return
  }
  const lines = taken(cart)
  // Templates come at the price for everybody: a reservation's goods too, until it is known whose they are.
  const isPriced = isTemplate && (entry.form !== 'pageItem' || isStoredCustomer(bill.customer))
  bill.forms[entry.form] = tellRate(form, isTemplate ? withMoreItems(form, isPriced ? pricedFor(buyerOf(bill, entry), lines) : lines, terms) : withCart(form, lines, terms))
  if (isTemplate) void layQuotes(bill, [entry], quotedOnly)
}

const takeFees = (bill: Billing) => {
  const { saleShipment } = bill.forms
  const income = storage.take('otherIncome')
  const expend = storage.take('otherExpend')
  const entry = customerEntries.find(({ form }) => form === 'saleShipment')
  if (!entry || !income && !expend) return
  const { otherIncome, otherExpend } = saleShipment
  bill.forms.saleShipment = withFees(saleShipment, { otherIncome: income ?? otherIncome, otherExpend: expend ?? otherExpend }, billTerms(bill, entry))
}

const takeDebts = ({ forms: { salePayment, purchasePayment } }: Billing) => {
  const sales = storage.take('relevanceOrderArr')
  const purchases = storage.take('relevancePurchasePayArr')
  linkDebts(salePayment, sales?.CustomerID, sales?.relevanceOrderList)
  linkDebts(purchasePayment, purchases?.SupplierID, purchases?.relevancePurchasePayList)
}

/** The goods of a kept form with what the server says of them now; what they cost there was kept with it. What is off sale is bought no more, but still goes back. */
const meetGoods = async (bill: Billing, entry: GoodsEntry) => {
  const { RequestID, items, WarehouseID } = bill.forms[entry.form]
  const { Data: today } = await readGoodsToday(items, WarehouseID)
  const now = bill.forms[entry.form]
  if (!today || now.RequestID !== RequestID) return
  const isOffSale = ({ ProductID }: BillLine) => !entry.isReturn && today.get(ProductID)?.Status === false
  tellOffSale(now.items.filter(isOffSale))
  const lines = now.items.map(line => withGoodsToday(line, today.get(line.ProductID)))
  if (lines.some(isOffSale)) bill.forms[entry.form] = withLines(now, lines.filter(line => !isOffSale(line)), billTerms(bill, entry))
  else now.items = lines
}

/** A form that was kept comes back as it was, for whom it was and with its account: but it is today's. */
const takeForm = (bill: Billing) => {
  const kept = storage.take('templatevalue')
  const entry = currentKind(bill)?.entry
  if (!kept || !entry) return
  const { party, buttonAccount = bill.buttonAccount, purchaseExpress = bill.purchaseExpress, ...form }: KeptForm = JSON.parse(kept)
  if (party && 'SupplierID' in party) takeSupplier(bill, party)
  else if (party) takeCustomer(bill, party, entry.form)
  bill.forms = { ...bill.forms, [entry.form]: { ...newForms()[entry.form], ...form, date: transDate() } }
  Object.assign(bill, { buttonAccount, purchaseExpress })
  if (entry.party) void readParty(bill, entry.party)
  if (hasGoods(entry)) void meetGoods(bill, entry)
}

/** The goods whose bar code was scanned at the home screen start every document with goods but a reservation. */
const takeScanned = (bill: Billing) => {
  const goods = storage.take('barCodeProduct')
  if (!goods) return
  for (const entry of goodsEntries.filter(({ form }) => form !== 'pageItem')) {
    const price = entry.party === 'supplier' ? buyingPrice(goods) : goods.RetailPrice
    bill.forms[entry.form] = withMoreItems(bill.forms[entry.form], taken([{ ...goods, count: 1, price }]), billTerms(bill, entry))
  }
}

/**
 * Takes what other pages have handed over since this one was last seen. The order matters: the payer of an income
 * goes first, or `takeCustomer` would make him the customer of the sale; goods come after the customer whose prices
 * they get; a kept form comes last, since it brings its own customer.
 */
export const takeBillHandbacks = (bill: Billing) => {
  takeScanned(bill)
  takeCounterparty(bill)
  takeCustomer(bill)
  takeSupplier(bill)
  takeCart(bill)
  takeFees(bill)
  takeDebts(bill)
  takeForm(bill)
  const { saleShipment } = bill.forms
  saleShipment.expressItem = storage.take('billExpressItem') ?? saleShipment.expressItem
}
