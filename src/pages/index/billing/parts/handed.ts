import type { Product } from '#model/goods.ts'
import { withCart, withFees, withIncome, withLines, withMoreItems } from '#src/app/document/amounts.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import type { ItemType } from '#src/app/document/funds/itemTypes.ts'
import { buyingPrice, pricedFor, quotedOnly, taken, withGoodsToday } from '#src/app/document/lines.ts'
import { tellOffSale } from '#src/app/document/scanning.ts'
import { atPricesOf, keepsPrices, serve } from '#src/app/document/servedTo.ts'
import type { DebtRow } from '#src/app/document/settle/debts.ts'
import { forgetDebts, linkDebts } from '#src/app/document/settle/settlement.ts'
import { tellRate } from '#src/app/document/takeCart.ts'
import { readGoodsToday } from '#src/app/goods/goodsToday.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosen.ts'
import { isStoredCustomer, isStoredParty, type Party } from '#src/app/parties/walkIns.ts'
import { transDate } from '#src/utils/dates.ts'
import { clearForm, currentKind, readParty } from './bills.ts'
import type { Billing } from './kinds/forms.ts'
import { hasGoods, isFund, settles, takesStock, type GoodsKind, type SettleKind } from './kinds/kind.ts'
import { kinds } from './kinds/kinds.ts'
import { layQuotes } from './kinds/pricing.ts'
import { sale } from './kinds/sale.ts'
import { billTerms, buyerOf } from './kinds/terms.ts'
import { asSent } from './lastOrNext.ts'
import type { KeptForm } from './templates.ts'

/** What other pages have handed over since the billing page was last seen. */
export interface Handed extends Pick<GoodsForm, 'otherIncome' | 'otherExpend' | 'expressItem'> {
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
  sales?: { of: number, rows?: DebtRow[], owed?: number }
  purchases?: { of: number, rows?: DebtRow[], owed?: number }
  /** A whole form as it was kept. */
  kept?: KeptForm
}

/** The goods whose bar code was scanned at the home screen start every document with goods but a reservation. */
const takeScanned = (bill: Billing, { scanned }: Handed) => {
  if (!scanned) return
  for (const kind of kinds.filter(hasGoods)) {
    if (kind.form === 'pageItem') continue
    const form = bill.forms[kind.form]
    const price = kind.party === 'supplier' ? buyingPrice(scanned) : scanned.RetailPrice
    Object.assign(
      form,
      withMoreItems(form, taken([{ ...scanned, count: 1, price }]), billTerms(bill, kind)),
      { scanned: scanned.ProductID },
    )
  }
}

const serveParty = (bill: Billing, kind: GoodsKind, before: Party, wasChosen = false) => {
  const form = bill.forms[kind.form]
  const { party } = form
  if ('SupplierID' in party || 'SupplierID' in before) return
  const terms = billTerms(bill, kind)
  const isPriced = !keepsPrices(form, before, party, terms)
  Object.assign(form, serve(form, before, party, terms, !wasChosen && isStoredCustomer(party)))
  if (isPriced) void layQuotes(bill, kind, (items, offers) => atPricesOf(party, items, terms, offers))
}

const giveTo = (bill: Billing, kind: GoodsKind | SettleKind, party: Party, wasChosen?: boolean) => {
  const form = bill.forms[kind.form]
  const before = form.party
  Object.assign(form, { party: asSent(form, party) })
  if (settles(kind)) forgetDebts(bill.forms[kind.form], party)
  else serveParty(bill, kind, before, wasChosen)
}

/**
 * Who is chosen belongs to the open tab: beside the open form, the others of that tab are empty.
 * What is begun on another tab keeps its customer or supplier.
 */
const takeParty = (bill: Billing, { customer, supplier, wasChosen }: Handed) => {
  const open = currentKind(bill)
  if (!open) return
  const party = isFund(open) ? supplier ?? customer : open.party === 'customer' ? customer : supplier
  if (!party) return
  if (isFund(open)) bill.forms[open.form].otherCompany = party
  for (const kind of kinds) if (!isFund(kind) && kind.hover === open.hover) giveTo(bill, kind, party, wasChosen)
}

const takeItem = (bill: Billing, { item }: Handed) => {
  const kind = currentKind(bill)
  if (item && isFund(kind)) bill.forms[kind.form].currentOption = item
}

/**
 * The goods of a form with what the server says of them now; what they cost there was kept with it.
 * What is off sale is bought no more, but still goes back.
 */
const meetGoods = async (bill: Billing, kind: GoodsKind) => {
  const { RequestID, items, WarehouseID } = bill.forms[kind.form]
  const { Data: today } = await readGoodsToday(items, WarehouseID, takesStock(kind))
  const now = bill.forms[kind.form]
  if (!today || now.RequestID !== RequestID) return
  const isOffSale = ({ ProductID }: BillLine) => !kind.isReturn && today.get(ProductID)?.Status === false
  tellOffSale(now.items.filter(isOffSale))
  const lines = now.items.map(line => withGoodsToday(line, today.get(line.ProductID)))
  if (lines.some(isOffSale)) Object.assign(now, withLines(now, lines.filter(line => !isOffSale(line)), billTerms(bill, kind)))
  else now.items = lines
}

const takeCart = (bill: Billing, { cart, isTemplate }: Handed) => {
  const kind = currentKind(bill)
  if (!cart || !hasGoods(kind)) return
  const form = bill.forms[kind.form]
  const terms = billTerms(bill, kind)
  const lines = taken(cart)
  if (form.returnable) {
    Object.assign(form, withMoreItems(form, lines, terms))
    // Of goods that go back to a supplier, those count that lie in their warehouse.
    if (kind.from === 'purchaseReturn') void meetGoods(bill, kind)
    return
  }
  if (!isTemplate) {
    Object.assign(form, tellRate(form, withCart(form, lines, terms)))
    return
  }
  // Templates come at the price for everybody: a reservation's goods too, until it is known whose they are.
  const buyer = kind.form !== 'pageItem' || isStoredParty(form.party) ? buyerOf(bill, kind) : undefined
  Object.assign(form, tellRate(form, withMoreItems(form, buyer ? pricedFor(buyer, lines) : lines, terms)))
  void layQuotes(bill, kind, quotedOnly)
}

/** The extra fees and the parcel of a sale. */
const takeExtras = (bill: Billing, { otherIncome, otherExpend, expressItem }: Handed) => {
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

const takeDebts = ({ forms: { salePayment, purchasePayment } }: Billing, { sales, purchases }: Handed) => {
  linkDebts(salePayment, sales?.of, sales?.rows, sales?.owed)
  linkDebts(purchasePayment, purchases?.of, purchases?.rows, purchases?.owed)
}

/** A form that was kept comes back for whom it was and with its account, but as today's, and entered by whoever calls it up. */
const takeKept = (bill: Billing, { kept }: Handed) => {
  const kind = currentKind(bill)
  if (!kept || !kind) return
  const { purchaseExpress = bill.purchaseExpress, ...form } = kept
  bill.purchaseExpress = purchaseExpress
  clearForm(bill, kind.form)
  Object.assign(bill.forms[kind.form], form, { date: transDate(), OperatorID: 0 })
  const party = readParty(bill, kind)
  if (!hasGoods(kind)) return
  // Older templates only say what was paid, not that it was typed.
  const now = bill.forms[kind.form]
  const reckon = () => Object.assign(now, withIncome(now, now.realIncome, billTerms(bill, kind)))
  reckon()
  // The points that a return takes back depend on the customer's level, which isn't kept.
  void party.then(reckon)
  void meetGoods(bill, kind)
}

/** The order matters: goods come after the customer whose prices they get, and a kept form last, since it brings its own. */
export const takeHanded = (bill: Billing, handed: Handed) => {
  for (const take of [takeScanned, takeParty, takeItem, takeCart, takeExtras, takeDebts, takeKept]) take(bill, handed)
}
