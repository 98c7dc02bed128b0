import type { Product } from '#model/goods.ts'
import { withCart, withFees, withTypedMoney, withLines, withItemsAtCustomerRate } from '#src/app/document/amounts.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import type { ItemType } from '#src/app/document/funds/itemTypes.ts'
import { buyingPrice, priceLinesFor, repriceQuotedLines, toBillLines, withLatestGoods } from '#src/app/document/lines.ts'
import { showNoLongerSoldNotice } from '#src/app/document/scanning.ts'
import { priceItemsByTerms, keepsAllPrices, repriceWithNotice } from '#src/app/document/repricing.ts'
import type { DebtRow } from '#src/app/document/settle/debts.ts'
import { unlinkDebtsOfOthers, linkDebts } from '#src/app/document/settle/settlement.ts'
import { notifyOfDiscountChange } from '#src/app/document/takeCart.ts'
import { fetchLatestProducts } from '#src/app/goods/latestGoods.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer, isStoredParty, type Party } from '#src/app/parties/party.ts'
import { transDate } from '#src/utils/dates.ts'
import { clearForm, currentKind, refreshPartyBalances } from './billingState.ts'
import type { BillingState } from './kinds/billingForms.ts'
import { hasGoods, isFundKind, isSettleKind, takesStock, type GoodsKind, type SettleKind } from './kinds/kind.ts'
import { billingKinds } from './kinds/kinds.ts'
import { repriceFormWithQuotes } from './kinds/pricing.ts'
import { sale } from './kinds/sale.ts'
import { billTerms, customerForPrices } from './kinds/terms.ts'
import { sentOrLatestParty } from './nextDocument.ts'
import type { TemplateForm } from './formTemplates.ts'

/** What other pages have passed to the billing page since it was last shown. */
export interface PageResults extends Pick<GoodsForm, 'otherIncome' | 'otherExpend' | 'expressItem'> {
  /** The product whose bar code was scanned on the home screen. */
  scanned?: Omit<CartLine, 'count' | 'price'> & Pick<Product, 'RetailPrice'>
  customer?: ChosenCustomer
  supplier?: ChosenSupplier
  /** The customer was chosen from the list. Otherwise the customer was just created, or the page was opened for them. */
  wasChosen?: boolean
  /** The item of other income or another expense, such as rent. */
  item?: ItemType
  cart?: CartLine[]
  isTemplate?: boolean
  /** The unpaid documents that were offered for a receipt or payment, with their customer or supplier. */
  sales?: { customerID: number, rows?: DebtRow[], owed?: number }
  purchases?: { supplierID: number, rows?: DebtRow[], owed?: number }
  templateForm?: TemplateForm
}

/** Puts the product that was scanned on the home screen into all forms with products, except for the reservation. */
const applyScannedGoods = (bill: BillingState, { scanned }: PageResults) => {
  if (!scanned) return
  for (const kind of billingKinds.filter(hasGoods)) {
    if (kind.form === 'pageItem') continue
    const form = bill.forms[kind.form]
    const price = kind.party === 'supplier' ? buyingPrice(scanned) : scanned.RetailPrice
    Object.assign(
      form,
      withItemsAtCustomerRate(form, toBillLines([{ ...scanned, count: 1, price }]), billTerms(bill, kind)),
      { scanned: scanned.ProductID },
    )
  }
}

const repriceForParty = (bill: BillingState, kind: GoodsKind, previousParty: Party, wasChosen = false) => {
  const form = bill.forms[kind.form]
  const { party } = form
  if ('SupplierID' in party || 'SupplierID' in previousParty) return
  const terms = billTerms(bill, kind)
  const isPriced = !keepsAllPrices(form, previousParty, party, terms)
  Object.assign(form, repriceWithNotice(form, previousParty, party, terms, !wasChosen && isStoredCustomer(party)))
  if (isPriced) void repriceFormWithQuotes(bill, kind, (items, offers) => priceItemsByTerms(party, items, terms, offers))
}

const setFormParty = (bill: BillingState, kind: GoodsKind | SettleKind, party: Party, wasChosen?: boolean) => {
  const form = bill.forms[kind.form]
  const before = form.party
  Object.assign(form, { party: sentOrLatestParty(form, party) })
  if (isSettleKind(kind)) unlinkDebtsOfOthers(bill.forms[kind.form], party)
  else repriceForParty(bill, kind, before, wasChosen)
}

/**
 * Sets the chosen customer or supplier in all forms of the open tab. At most one of them has content, so this changes no
 * other document. Forms of other tabs keep theirs.
 */
const applyParty = (bill: BillingState, { customer, supplier, wasChosen }: PageResults) => {
  const openedKind = currentKind(bill)
  if (!openedKind) return
  const party = isFundKind(openedKind) ? supplier ?? customer : openedKind.party === 'customer' ? customer : supplier
  if (!party) return
  if (isFundKind(openedKind)) bill.forms[openedKind.form].otherCompany = party
  for (const kind of billingKinds) if (!isFundKind(kind) && kind.hover === openedKind.hover) setFormParty(bill, kind, party, wasChosen)
}

const applyFundItem = (bill: BillingState, { item }: PageResults) => {
  const kind = currentKind(bill)
  if (item && isFundKind(kind)) bill.forms[kind.form].currentOption = item
}

/**
 * Updates the products of a form with the latest data from the server. Prices stay. Products that are off sale are removed,
 * except from returns.
 */
const refreshFormGoods = async (bill: BillingState, kind: GoodsKind) => {
  const { RequestID, items, WarehouseID } = bill.forms[kind.form]
  const { Data: latest } = await fetchLatestProducts(items, WarehouseID, takesStock(kind))
  const currentForm = bill.forms[kind.form]
  if (!latest || currentForm.RequestID !== RequestID) return
  const isOffSale = ({ ProductID }: BillLine) => !kind.isReturn && latest.get(ProductID)?.Status === false
  showNoLongerSoldNotice(currentForm.items.filter(isOffSale))
  const lines = currentForm.items.map(line => withLatestGoods(line, latest.get(line.ProductID)))
  if (lines.some(isOffSale)) {
    Object.assign(currentForm, withLines(currentForm, lines.filter(line => !isOffSale(line)), billTerms(bill, kind)))
  } else {
    currentForm.items = lines
  }
}

const applyCart = (bill: BillingState, { cart, isTemplate }: PageResults) => {
  const kind = currentKind(bill)
  if (!cart || !hasGoods(kind)) return
  const form = bill.forms[kind.form]
  const terms = billTerms(bill, kind)
  const lines = toBillLines(cart)
  if (form.returnable) {
    Object.assign(form, withItemsAtCustomerRate(form, lines, terms))
    // A return to a supplier is limited by the stock of its warehouse, so read that.
    if (kind.from === 'purchaseReturn') void refreshFormGoods(bill, kind)
    return
  }
  if (!isTemplate) {
    Object.assign(form, notifyOfDiscountChange(form, withCart(form, lines, terms)))
    return
  }
  // Products from a template have the usual prices. Apply the customer's own prices, unless this is a reservation whose
  // customer isn't chosen yet.
  const buyer = kind.form !== 'pageItem' || isStoredParty(form.party) ? customerForPrices(bill, kind) : undefined
  Object.assign(form, notifyOfDiscountChange(form, withItemsAtCustomerRate(form, buyer ? priceLinesFor(buyer, lines) : lines, terms)))
  void repriceFormWithQuotes(bill, kind, repriceQuotedLines)
}

/** The extra fees, other costs and express note of a sale. */
const applyFeesAndExpress = (bill: BillingState, { otherIncome, otherExpend, expressItem }: PageResults) => {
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

const applyLinkedDebts = ({ forms: { salePayment, purchasePayment } }: BillingState, { sales, purchases }: PageResults) => {
  linkDebts(salePayment, sales?.customerID, sales?.rows, sales?.owed)
  linkDebts(purchasePayment, purchases?.supplierID, purchases?.rows, purchases?.owed)
}

/**
 * Fills the form from a template, with its customer or supplier and its account. The date is today, and the operator is the
 * user who enters the form.
 */
const applyTemplate = (bill: BillingState, { templateForm: template }: PageResults) => {
  const kind = currentKind(bill)
  if (!template || !kind) return
  const { purchaseExpress = bill.purchaseExpress, ...form } = template
  bill.purchaseExpress = purchaseExpress
  clearForm(bill, kind.form)
  Object.assign(bill.forms[kind.form], form, { date: transDate(), OperatorID: 0 })
  const party = refreshPartyBalances(bill, kind)
  if (!hasGoods(kind)) return
  // Treat the paid amount as entered by the user: older templates don't say whether it was.
  const filledForm = bill.forms[kind.form]
  const recalculate = () => Object.assign(filledForm, withTypedMoney(filledForm, filledForm.realIncome, billTerms(bill, kind)))
  recalculate()
  // Once more with the latest customer: the points that a return takes back depend on the member level, which templates don't hold.
  void party.then(recalculate)
  void refreshFormGoods(bill, kind)
}

/**
 * The order matters. The customer comes before the products, which get the customer's prices. The template comes last, since
 * it has a customer or supplier of its own.
 */
export const applyPageResults = (bill: BillingState, handed: PageResults) => {
  for (const take of [applyScannedGoods, applyParty, applyFundItem, applyCart, applyFeesAndExpress, applyLinkedDebts, applyTemplate]) {
    take(bill, handed)
  }
}
