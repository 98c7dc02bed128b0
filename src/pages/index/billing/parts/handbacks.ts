import { forAnother, withCart, withFees, withItemsAt, withLines, withMoreItems } from '#src/app/document/amounts.ts'
import { linkedDebt } from '#src/app/document/checks.ts'
import { readdressed } from '#src/app/document/sale/expressNote.ts'
import type { BillLine, SettleForm } from '#src/app/document/forms.ts'
import { buyingPrice, pricedFor, quotedOnly, taken, unpriced, withGoodsToday } from '#src/app/document/lines.ts'
import { tellRate } from '#src/app/document/takeCart.ts'
import { tellOffSale } from '#src/app/document/scanning.ts'
import { linkDebts } from '#src/app/document/settle/settlement.ts'
import { readGoodsToday } from '#src/app/goods/goodsToday.ts'
import { isStoredCustomer } from '#src/app/parties/walkIns.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { storage } from '#src/runtime/storage.ts'
import { transDate } from '#src/utils/dates.ts'
import { newRequestID } from '#src/utils/requestID.ts'
import { currentKind, readParty } from './bills.ts'
import { newForms, type Billing, type Forms } from './kinds/forms.ts'
import { buyerOf, billTerms } from './kinds/terms.ts'
import { hasGoods, isFund, type GoodsKind } from './kinds/kind.ts'
import { kinds } from './kinds/kinds.ts'
import { changeItems, layQuotes, priceForCustomer } from './kinds/pricing.ts'
import type { KeptForm } from './templates.ts'

const goodsKinds = kinds.filter(hasGoods)
/** Whose lines follow the customer. */
const customerKinds = goodsKinds.filter(({ party }) => party === 'customer')

/** What the store gives its members, read whenever the page is seen. A bill that stands already follows a change. */
export const readMemberSetting = async (bill: Billing) => {
  const { ret, Data } = await httpCustomer.memberSettingList()
  if (ret !== 200 || JSON.stringify(Data) === JSON.stringify(bill.memberSetting)) return
  bill.memberSetting = Data
  if (!bill.customer.MemberLevel) return
  for (const kind of customerKinds) changeItems(bill, kind, items => items)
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
  const kind = currentKind(bill)
  if (!isFund(kind)) return
  const form = bill.forms[kind.form]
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
  const priced = customerKinds.filter(({ form, isReturn }) => form !== keepsPrices && (isReturn ? !bill.forms[form].returnable : form !== 'pageItem' || isOther))
  for (const kind of customerKinds) {
    if (isOther) bill.forms[kind.form] = { ...forAnother(bill.forms[kind.form]), RequestID: newRequestID() }
    const form = bill.forms[kind.form]
    if (priced.includes(kind) && !isNew) form.discountRate = form.memberDiscountRate
    changeItems(bill, kind, items => priced.includes(kind) ? unpriced(items, isNew) : items)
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
  const kind = currentKind(bill)
  if (!cart || !hasGoods(kind)) return
  const form = bill.forms[kind.form]
  const terms = billTerms(bill, kind)
  if (soldAt !== undefined) {
    bill.forms[kind.form] = withItemsAt(soldAt, form, taken(cart), terms)
    // Of goods that go back to a supplier, those count that lie in their warehouse.
    if (kind.from === 'purchaseReturn') void meetGoods(bill, kind)
    return
  }
  const lines = taken(cart)
  // Templates come at the price for everybody: a reservation's goods too, until it is known whose they are.
  const isPriced = isTemplate && (kind.form !== 'pageItem' || isStoredCustomer(bill.customer))
  bill.forms[kind.form] = tellRate(form, isTemplate ? withMoreItems(form, isPriced ? pricedFor(buyerOf(bill, kind), lines) : lines, terms) : withCart(form, lines, terms))
  if (isTemplate) void layQuotes(bill, [kind], quotedOnly)
}

const takeFees = (bill: Billing) => {
  const { saleShipment } = bill.forms
  const income = storage.take('otherIncome')
  const expend = storage.take('otherExpend')
  const kind = customerKinds.find(({ form }) => form === 'saleShipment')
  if (!kind || !income && !expend) return
  const { otherIncome, otherExpend } = saleShipment
  bill.forms.saleShipment = withFees(saleShipment, { otherIncome: income ?? otherIncome, otherExpend: expend ?? otherExpend }, billTerms(bill, kind))
}

const takeDebts = ({ forms: { salePayment, purchasePayment } }: Billing) => {
  const sales = storage.take('relevanceOrderArr')
  const purchases = storage.take('relevancePurchasePayArr')
  linkDebts(salePayment, sales?.CustomerID, sales?.relevanceOrderList)
  linkDebts(purchasePayment, purchases?.SupplierID, purchases?.relevancePurchasePayList)
}

/** The goods of a kept form with what the server says of them now; what they cost there was kept with it. What is off sale is bought no more, but still goes back. */
const meetGoods = async (bill: Billing, kind: GoodsKind) => {
  const { RequestID, items, WarehouseID } = bill.forms[kind.form]
  const { Data: today } = await readGoodsToday(items, WarehouseID)
  const now = bill.forms[kind.form]
  if (!today || now.RequestID !== RequestID) return
  const isOffSale = ({ ProductID }: BillLine) => !kind.isReturn && today.get(ProductID)?.Status === false
  tellOffSale(now.items.filter(isOffSale))
  const lines = now.items.map(line => withGoodsToday(line, today.get(line.ProductID)))
  if (lines.some(isOffSale)) bill.forms[kind.form] = withLines(now, lines.filter(line => !isOffSale(line)), billTerms(bill, kind))
  else now.items = lines
}

/** A form that was kept comes back as it was, for whom it was and with its account: but it is today's. */
const takeForm = (bill: Billing) => {
  const kept = storage.take('templatevalue')
  const kind = currentKind(bill)
  if (!kept || !kind) return
  const { party, buttonAccount = bill.buttonAccount, purchaseExpress = bill.purchaseExpress, ...form }: KeptForm = JSON.parse(kept)
  if (party && 'SupplierID' in party) takeSupplier(bill, party)
  else if (party) takeCustomer(bill, party, kind.form)
  bill.forms = { ...bill.forms, [kind.form]: { ...newForms()[kind.form], ...form, date: transDate() } }
  Object.assign(bill, { buttonAccount, purchaseExpress })
  if (kind.party) void readParty(bill, kind.party)
  if (hasGoods(kind)) void meetGoods(bill, kind)
}

/** The goods whose bar code was scanned at the home screen start every document with goods but a reservation. */
const takeScanned = (bill: Billing) => {
  const goods = storage.take('barCodeProduct')
  if (!goods) return
  for (const kind of goodsKinds.filter(({ form }) => form !== 'pageItem')) {
    const price = kind.party === 'supplier' ? buyingPrice(goods) : goods.RetailPrice
    bill.forms[kind.form] = withMoreItems(bill.forms[kind.form], taken([{ ...goods, count: 1, price }]), billTerms(bill, kind))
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
