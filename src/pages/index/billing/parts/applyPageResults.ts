import type { Product } from '#model/goods.ts'
import { withCart, withFees, withIncome, withLines, withMoreItems } from '#src/app/document/amounts.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import type { ItemType } from '#src/app/document/funds/itemTypes.ts'
import { buyingPrice, priceLinesFor, repriceQuotedLines, toBillLines, withLatestGoods } from '#src/app/document/lines.ts'
import { showOffSaleNotice } from '#src/app/document/scanning.ts'
import { priceItemsByTerms, keepsPrices, repriceWithNotice } from '#src/app/document/repricing.ts'
import type { DebtRow } from '#src/app/document/settle/debts.ts'
import { unlinkDebtsOfOthers, linkDebts } from '#src/app/document/settle/settlement.ts'
import { showRateChange } from '#src/app/document/takeCart.ts'
import { fetchLatestGoods } from '#src/app/goods/latestGoods.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer, isStoredParty, type Party } from '#src/app/parties/party.ts'
import { transDate } from '#src/utils/dates.ts'
import { clearForm, currentKind, refreshParty } from './billingState.ts'
import type { BillingState } from './kinds/billingForms.ts'
import { hasGoods, isFund, isSettleKind, takesStock, type GoodsKind, type SettleKind } from './kinds/kind.ts'
import { billingKinds } from './kinds/kinds.ts'
import { applyQuotes } from './kinds/pricing.ts'
import { sale } from './kinds/sale.ts'
import { billTerms, customerForPrices } from './kinds/terms.ts'
import { partyForForm } from './nextDocument.ts'
import type { TemplateForm } from './formTemplates.ts'

/** What other pages have handed over since the billing page was last seen. */
export interface PageResults extends Pick<GoodsForm, 'otherIncome' | 'otherExpend' | 'expressItem'> {
  /** The goods that were scanned at the home screen. */
  scanned?: Omit<CartLine, 'count' | 'price'> & Pick<Product, 'RetailPrice'>
  customer?: ChosenCustomer
  supplier?: ChosenSupplier
  /** The customer was chosen from the list: else he was only just entered, or the page was opened for him. */
  wasChosen?: boolean
  /** What an income or an expense is booked under. */
  item?: ItemType
  cart?: CartLine[]
  isTemplate?: boolean
  /** The unpaid documents that were offered for a receipt or a payment, and whose they are. */
  sales?: { customerID: number, rows?: DebtRow[], owed?: number }
  purchases?: { supplierID: number, rows?: DebtRow[], owed?: number }
  /** A whole form as it was kept. */
  templateForm?: TemplateForm
}

/** The goods whose bar code was scanned at the home screen start every document with goods but a reservation. */
const applyScannedGoods = (bill: BillingState, { scanned }: PageResults) => {
  if (!scanned) return
  for (const kind of billingKinds.filter(hasGoods)) {
    if (kind.form === 'pageItem') continue
    const form = bill.forms[kind.form]
    const price = kind.party === 'supplier' ? buyingPrice(scanned) : scanned.RetailPrice
    Object.assign(
      form,
      withMoreItems(form, toBillLines([{ ...scanned, count: 1, price }]), billTerms(bill, kind)),
      { scanned: scanned.ProductID },
    )
  }
}

const repriceForParty = (bill: BillingState, kind: GoodsKind, before: Party, wasChosen = false) => {
  const form = bill.forms[kind.form]
  const { party } = form
  if ('SupplierID' in party || 'SupplierID' in before) return
  const terms = billTerms(bill, kind)
  const isPriced = !keepsPrices(form, before, party, terms)
  Object.assign(form, repriceWithNotice(form, before, party, terms, !wasChosen && isStoredCustomer(party)))
  if (isPriced) void applyQuotes(bill, kind, (items, offers) => priceItemsByTerms(party, items, terms, offers))
}

const setFormParty = (bill: BillingState, kind: GoodsKind | SettleKind, party: Party, wasChosen?: boolean) => {
  const form = bill.forms[kind.form]
  const before = form.party
  Object.assign(form, { party: partyForForm(form, party) })
  if (isSettleKind(kind)) unlinkDebtsOfOthers(bill.forms[kind.form], party)
  else repriceForParty(bill, kind, before, wasChosen)
}

/**
 * Who is chosen belongs to the open tab: beside the open form, the others of that tab are empty.
 * What is begun on another tab keeps its customer or supplier.
 */
const applyParty = (bill: BillingState, { customer, supplier, wasChosen }: PageResults) => {
  const openedKind = currentKind(bill)
  if (!openedKind) return
  const party = isFund(openedKind) ? supplier ?? customer : openedKind.party === 'customer' ? customer : supplier
  if (!party) return
  if (isFund(openedKind)) bill.forms[openedKind.form].otherCompany = party
  for (const kind of billingKinds) if (!isFund(kind) && kind.hover === openedKind.hover) setFormParty(bill, kind, party, wasChosen)
}

const applyItem = (bill: BillingState, { item }: PageResults) => {
  const kind = currentKind(bill)
  if (item && isFund(kind)) bill.forms[kind.form].currentOption = item
}

/**
 * The goods of a form with what the server says of them now; what they cost there was kept with it.
 * What is off sale is bought no more, but still goes back.
 */
const refreshGoods = async (bill: BillingState, kind: GoodsKind) => {
  const { RequestID, items, WarehouseID } = bill.forms[kind.form]
  const { Data: latest } = await fetchLatestGoods(items, WarehouseID, takesStock(kind))
  const currentForm = bill.forms[kind.form]
  if (!latest || currentForm.RequestID !== RequestID) return
  const isOffSale = ({ ProductID }: BillLine) => !kind.isReturn && latest.get(ProductID)?.Status === false
  showOffSaleNotice(currentForm.items.filter(isOffSale))
  const lines = currentForm.items.map(line => withLatestGoods(line, latest.get(line.ProductID)))
  if (lines.some(isOffSale)) Object.assign(
    currentForm, withLines(currentForm, lines.filter(line => !isOffSale(line)), billTerms(bill, kind)),
  )
  else currentForm.items = lines
}

const applyCart = (bill: BillingState, { cart, isTemplate }: PageResults) => {
  const kind = currentKind(bill)
  if (!cart || !hasGoods(kind)) return
  const form = bill.forms[kind.form]
  const terms = billTerms(bill, kind)
  const lines = toBillLines(cart)
  if (form.returnable) {
    Object.assign(form, withMoreItems(form, lines, terms))
    // Of goods that go back to a supplier, those count that lie in their warehouse.
    if (kind.from === 'purchaseReturn') void refreshGoods(bill, kind)
    return
  }
  if (!isTemplate) {
    Object.assign(form, showRateChange(form, withCart(form, lines, terms)))
    return
  }
  // Templates come at the price for everybody: a reservation's goods too, until it is known whose they are.
  const buyer = kind.form !== 'pageItem' || isStoredParty(form.party) ? customerForPrices(bill, kind) : undefined
  Object.assign(form, showRateChange(form, withMoreItems(form, buyer ? priceLinesFor(buyer, lines) : lines, terms)))
  void applyQuotes(bill, kind, repriceQuotedLines)
}

/** The extra fees and the parcel of a sale. */
const applyExtras = (bill: BillingState, { otherIncome, otherExpend, expressItem }: PageResults) => {
  const { saleShipment: form } = bill.forms
  if (otherIncome || otherExpend) {
    Object.assign(form, withFees(
      form,
      { otherIncome: otherIncome ?? form.otherIncome, otherExpend: otherExpend ?? form.otherExpend },
      billTerms(bill, sale),
    ))
  }
  if (expressItem) form.expressItem = expressItem
}

const applyDebts = ({ forms: { salePayment, purchasePayment } }: BillingState, { sales, purchases }: PageResults) => {
  linkDebts(salePayment, sales?.customerID, sales?.rows, sales?.owed)
  linkDebts(purchasePayment, purchases?.supplierID, purchases?.rows, purchases?.owed)
}

/** A form that was kept comes back for whom it was and with its account, but as today's, and entered by whoever calls it up. */
const applyTemplate = (bill: BillingState, { templateForm: template }: PageResults) => {
  const kind = currentKind(bill)
  if (!template || !kind) return
  const { purchaseExpress = bill.purchaseExpress, ...form } = template
  bill.purchaseExpress = purchaseExpress
  clearForm(bill, kind.form)
  Object.assign(bill.forms[kind.form], form, { date: transDate(), OperatorID: 0 })
  const party = refreshParty(bill, kind)
  if (!hasGoods(kind)) return
  // Older templates only say what was paid, not that it was typed.
  const filledForm = bill.forms[kind.form]
  const recalculate = () => Object.assign(filledForm, withIncome(filledForm, filledForm.realIncome, billTerms(bill, kind)))
  recalculate()
  // The points that a return takes back depend on the customer's level, which isn't kept.
  void party.then(recalculate)
  void refreshGoods(bill, kind)
}

/** The order matters: goods come after the customer whose prices they get, and a kept form last, since it brings its own. */
export const applyPageResults = (bill: BillingState, handed: PageResults) => {
  for (const take of [applyScannedGoods, applyParty, applyItem, applyCart, applyExtras, applyDebts, applyTemplate]) take(bill, handed)
}
