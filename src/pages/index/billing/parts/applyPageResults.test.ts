/*
 * Checks what happens to the forms of the billing page when another page hands back a customer,
 * supplier, products, linked sales or a template. Most tests replay steps, each of which selects a
 * form and applies one result to it, and then compare only the fields that matter. Handing a sale
 * to another customer is tested on a new and on a saved sale, which must behave alike. The last
 * tests cover the discount notice, the points of a return and the detection of unsaved input.
 */
import { expect, test, vi } from 'vitest'
import type { MemberSetting } from '#model/member.ts'
import { withTypedCardPayment, withLines, withPointsSwitch, withRate } from '#src/app/document/amounts.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import { applyTypedChange } from '#src/app/document/lines.ts'
import { takeSalePickerResults } from '#src/app/document/sale/saleEditing.ts'
import { deliveryAddress } from '#src/app/document/sale/saleRecords.ts'
import { createTestSaleView } from '#src/app/document/sale/saleView.fake.ts'
import { saleTerms } from '#src/app/document/sale/saleView.ts'
import type { DebtRow } from '#src/app/document/settle/debts.ts'
import type { Terms } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { kindsWithInput, selectBillingKind } from './billingState.ts'
import { applyPageResults, type PageResults } from './applyPageResults.ts'
import { newForms, type BillingState, type BillingForms } from './kinds/billingForms.ts'
import { billingKinds } from './kinds/kinds.ts'
import { sale } from './kinds/sale.ts'
import { billTerms } from './kinds/terms.ts'

// Replaced by a spy, so that a test can count the notices.
vi.mock('#src/runtime/dialogs.ts', () => ({ showToast: vi.fn() }))
// Without quotes for a customer, the expected prices come from the product itself.
vi.mock('#src/app/document/sale/customerQuotes.ts', () => ({ readCustomerQuotes: async () => [] }))
// Only customer 5 has newer data, with 500 points. For all other parties the lookup finds nothing,
// so they stay as they were handed over.
vi.mock('#src/app/document/latestParties.ts', () => ({
  fetchLatestParty: async (party: object) => 'CustomerID' in party && party.CustomerID === 5
    ? { ...party, MemberLevel: 1, MemberPoints: 500 }
    : undefined,
}))
// A reply without products, so the prices of the test products aren't refreshed.
vi.mock('#src/app/goods/latestGoods.ts', () => ({ fetchLatestProducts: async () => ({ ret: 0 }) }))

/**
 * `CustomerType` decides the price in these tests: 0 pays the retail price of 100 for the pot, 1
 * the wholesale price of 80.
 */
const retail: ChosenCustomer = { CustomerID: 3, Name: '李四', CustomerType: 0 }
const wholesale: ChosenCustomer = { CustomerID: 4, Name: '张三', CustomerType: 1 }
const supplier = { SupplierID: 3, SupplierName: '瓷厂' }
/**
 * Retail, wholesale and purchase price differ, so a form's total shows which of them was applied.
 */
const pot = {
  ProductID: 1, ProductName: '茶壶', ProductPic: '', BarCode: '', Spec: '', UnitID: 0,
  RetailPrice: 100, WholesalePrice: 80, PurchaseCost: 60, count: 1, price: 100,
}
/**
 * `partyID` is the id of the customer `retail`, to whom the receipts below link this sale.
 */
const debt: DebtRow = { OrderID: 1, partyID: 3, name: '李四', selected: true, debtOrderDate: '', OrderSum: 70, OrderDebtSum: 70 }

/**
 * An empty result, `{}`, is a step that only switches to the form.
 */
type Step = [form: keyof BillingForms, handed: PageResults]
/**
 * Starts from new forms on each call, so cases don't influence each other. The same state goes
 * through all steps, which lets a later step meet what an earlier one left.
 */
const billAfter = (steps: Step[]) => {
  const billing: BillingState = {
    hover: 0, saleButtonTag: 1, purchaseButtonTag: 1,
    purchaseExpress: { Pay: 0, SettleAccountID: 0 }, defaultReceive: false, forms: newForms(),
  }
  for (const [form, handed] of steps) {
    const kind = billingKinds.find(each => each.form === form)
    // The form must be selected before the result is applied, because `applyPageResults` isn't
    // told which form is meant.
    if (kind) selectBillingKind(billing, kind)
    applyPageResults(billing, handed)
  }
  return billing
}

/**
 * `wasChosen` separates a customer picked from the list from one who was just created. Only the
 * first kind replaces manual prices and discounts.
 */
const chosenFromList = (customer: ChosenCustomer): PageResults => ({ customer, wasChosen: true })
/**
 * `PriceType` 1 marks the price as entered by hand. 88 equals none of the pot's own prices, so a
 * total of 88 proves that it was kept.
 */
const typed = { ...pot, price: 88, PriceType: 1 as const }
/**
 * New forms start with these parties, so finding one of them means that no choice has reached the
 * form.
 */
const [walkInCustomer, walkInSupplier] = [{ CustomerID: 1 }, { SupplierID: 1 }]

// Each case has a title, its steps, and the expected part of some forms. Forms and fields that
// aren't listed aren't checked, so a case names a form it expects to be untouched. In the case
// with the gift, the line at 0 adds nothing and the pot adds 100. If the gift were priced again,
// the total would be 200.
test.each<[string, Step[], { [Name in keyof BillingForms]?: object }]>([
  ['a reservation keeps its customer while a sale for another customer is entered', [
    ['pageItem', chosenFromList(retail)], ['pageItem', { cart: [typed] }], ['saleShipment', chosenFromList(wholesale)], ['saleShipment', { cart: [pot] }],
  ], { pageItem: { party: retail, totalAmount: 88 }, saleShipment: { party: wholesale } }],
  ['a sale keeps its customer while a reservation for another customer is entered', [
    ['saleShipment', chosenFromList(wholesale)], ['saleShipment', { cart: [typed] }], ['pageItem', chosenFromList(retail)],
  ], { saleShipment: { party: wholesale, totalAmount: 88 }, pageItem: { party: retail } }],
  ['a chosen customer also applies to the empty forms of the same tab, but not to the reservation', [
    ['saleShipment', chosenFromList(retail)],
  ], { saleReturn: { party: retail }, salePayment: { party: retail }, pageItem: { party: walkInCustomer } }],
  ['a chosen supplier applies to all forms for purchases, but not to sales', [
    ['purchasePayment', { supplier }],
  ], { purchaseShipment: { party: supplier }, purchaseReturn: { party: supplier }, saleShipment: { party: walkInCustomer } }],
  ['the customer of other income does not apply to sales', [
    ['otherIncome', { customer: retail }],
  ], { otherIncome: { otherCompany: retail }, saleShipment: { party: walkInCustomer } }],
  ['the supplier of another expense does not apply to purchases', [
    ['otherExpense', { supplier }],
  ], { otherExpense: { otherCompany: supplier }, purchaseShipment: { party: walkInSupplier } }],

  ['when a customer is chosen from the list, their own price replaces the manual price of a product', [
    ['saleShipment', { cart: [typed] }], ['saleShipment', chosenFromList(wholesale)],
  ], { saleShipment: { totalAmount: 80 } }],
  ['a customer who was just created gets the manual price', [
    ['saleShipment', { cart: [typed] }], ['saleShipment', { customer: wholesale }],
  ], { saleShipment: { totalAmount: 88 } }],
  ['a reservation keeps its manual price when the same customer is chosen again', [
    ['pageItem', chosenFromList(retail)], ['pageItem', { cart: [typed] }], ['pageItem', chosenFromList(retail)],
  ], { pageItem: { totalAmount: 88 } }],
  ['a gift in a reservation stays a gift when a customer is chosen', [
    ['pageItem', { cart: [{ ...typed, price: 0 }, pot] }], ['pageItem', chosenFromList(retail)],
  ], { pageItem: { totalAmount: 100 } }],
  ['products from a template get the price for the customer\'s type', [
    ['saleShipment', chosenFromList(wholesale)], ['saleShipment', { cart: [pot], isTemplate: true }],
  ], { saleShipment: { totalAmount: 80 } }],

  ['linked sales and their amount are removed from a receipt when another customer is chosen', [
    ['salePayment', chosenFromList(retail)], ['salePayment', { sales: { customerID: 3, rows: [debt] } }], ['salePayment', chosenFromList(wholesale)],
  ], { salePayment: { party: wholesale, relevanceOrderList: [], debtParty: 0, totalAmount: 0 } }],
  ['linked sales stay in a receipt when the same customer is chosen again', [
    ['salePayment', chosenFromList(retail)], ['salePayment', { sales: { customerID: 3, rows: [debt] } }], ['salePayment', chosenFromList(retail)],
  ], { salePayment: { relevanceOrderList: [debt], totalAmount: 70 } }],

  ['a product scanned on the home screen has the customer\'s price in sales and the purchase price in purchases', [
    ['saleShipment', { scanned: pot, customer: wholesale }],
  ], {
    saleShipment: { totalAmount: 80 }, saleReturn: { totalAmount: 80 },
    purchaseShipment: { totalAmount: 60 }, pageItem: { items: [] },
  }],
  ['a template for purchases fills the supplier, account and remark of that form only, with today\'s date and without an operator', [
    ['saleShipment', { cart: [pot] }],
    ['pageItem', {}],
    ['purchaseShipment', {
      templateForm: { party: supplier, buttonAccount: 7, OperatorID: 5, date: '2020-01-01', items: [], Remarks: '每周' },
    }],
  ], {
    purchaseShipment: { party: supplier, buttonAccount: 7, OperatorID: 0, date: newForms().pageItem.date, Remarks: '每周' },
    purchaseReturn: { party: walkInSupplier, buttonAccount: 0 },
    saleShipment: { buttonAccount: 0 },
  }],
])('%s', (_, steps, forms) => expect(billAfter(steps).forms).toMatchObject(forms))

/**
 * The levels are in tenths: 9.5 for level 2 becomes a `discountRate` of 95, and 10 for level 1
 * means no discount.
 */
const memberSetting: MemberSetting = {
  MemberSettingID: 1, StoreID: 1, DiscountLevel1: 10, DiscountLevel2: 9.5, DiscountLevel3: 9, ISDiscount: true, ISPoint: true,
  Point: 1, PointPay: 100, PointMax: 5000,
}
/**
 * Has a card balance and points, so that a payment with either can be entered before the sale goes
 * to someone else.
 */
const regular: ChosenCustomer
  = { CustomerID: 5, Name: '赵敏', CustomerType: 0, MemberLevel: 1, CardBalance: 500, MemberPoints: 3000, Address: '河东路1号' }
/**
 * Differs from `regular` in level, balance and address, so anything left over from the first
 * customer shows up. The points are the same.
 */
const next: ChosenCustomer = { ...regular, CustomerID: 6, Name: '孙丽', MemberLevel: 2, CardBalance: 0, Address: '山西路2号' }

/**
 * Enters a sale of one pot for 100 to a regular customer, edits its form with `change`, then chooses the other customer in
 * `handed`. Returns the form.
 */
type ReassignSale = (change: (form: GoodsForm, terms: Terms) => GoodsForm, handed: PageResults) => GoodsForm
/**
 * The new sale lives in the billing state, and the result is applied to it directly.
 */
const reassignNewSale: ReassignSale = (change, handed) => {
  const billing = { ...billAfter([['saleShipment', chosenFromList(regular)], ['saleShipment', { cart: [pot] }]]), memberSetting }
  // Writes into the existing form instead of replacing it. The terms are computed first, from the
  // form as it was before the change.
  Object.assign(billing.forms.saleShipment, change(billing.forms.saleShipment, billTerms(billing, sale)))
  applyPageResults(billing, handed)
  return billing.forms.saleShipment
}
/**
 * The saved sale gets the same customer by another way: `takeSalePickerResults` receives no
 * customer as an argument, so the choice is left in storage for it.
 */
const reassignSavedSale: ReassignSale = (change, { customer, wasChosen }) => {
  const view = Object.assign(createTestSaleView(regular, { Pay: 100 }, [pot]), { memberSetting })
  view.saleShipment = change(view.saleShipment, saleTerms(view))
  if (customer) storage.set('guestInfo', customer)
  // Plays the part of `wasChosen`. Without this entry the customer counts as just created.
  if (wasChosen) storage.set('billingSource', 'customer')
  takeSalePickerResults(view, true)
  return view.saleShipment
}

/**
 * Changes the price as if it were typed into each line, then lets `withLines` compute the form's
 * amounts again.
 */
const atPrice = (price: number): Parameters<ReassignSale>[0] => (form, terms) =>
  withLines(form, form.items.map(line => applyTypedChange(line, { price })), terms)

// Each case edits the sale, hands it to a customer and names the fields to compare. With level 2,
// the pot for 100 comes to 100 × 95% = 95. The cases with a manual discount or price come in
// pairs: a customer from the list replaces it, one who was just created doesn't.
test.each<[string, Parameters<ReassignSale>[0], PageResults, object]>([
  ['gets the discount of the customer\'s level', form => form, chosenFromList(next), { discountRate: 95, amountReceivable: 95 }],
  ['gets the discount of the customer\'s level instead of a manual one', (form, terms) => withRate(form, 90, terms), chosenFromList(next), { discountRate: 95 }],
  ['keeps a manual discount if the customer was just created',
    (form, terms) => withRate(form, 90, terms), { customer: next }, { discountRate: 90 }],
  ['gets the discount of the level of a customer who was just created', form => form, { customer: next }, { discountRate: 95 }],
  ['gets the customer\'s price instead of a manual one', atPrice(88), chosenFromList(wholesale), { totalAmount: 80 }],
  ['keeps a manual price if the customer was just created', atPrice(88), { customer: wholesale }, { totalAmount: 88 }],
  ['loses the payment that was entered for the first customer\'s card', (form, terms) => withTypedCardPayment(form, 40, terms), chosenFromList(next), { memberDebit: 0 }],
  ['loses the payment with the first customer\'s points', (form, terms) => withPointsSwitch(form, true, terms), chosenFromList(next), { deductibleAmount: 0 }],
  ['gets the address of the customer', form => form, chosenFromList(next), { address: '山西路2号' }],
  ['keeps an entered address', form => ({ ...form, orderAddress: '后门' }), chosenFromList(next), { address: '后门' }],
])('a sale, new or saved, that is given to another customer %s', (_, change, handed, expected) => {
  // Comes first because the saved sale passes its customer through storage, and an entry from an
  // earlier case could otherwise be taken for this one.
  stubLocalStorage()
  storage.set('isMaster', true)
  // Both kinds of sale must meet the same expectation, so a rule changed for one has to be changed
  // for the other.
  for (const reassign of [reassignNewSale, reassignSavedSale]) {
    const form = reassign(change, handed)
    // The address isn't compared as a field of the form but worked out for the new customer. An
    // address entered in the form takes precedence over the customer's own.
    expect({ ...form, address: deliveryAddress(form, handed.customer ?? regular) }).toMatchObject(expected)
  }
})

test('a manual discount stays for a customer who was just created, and ends with a notice for one chosen from the list', () => {
  // Earlier tests in this file may have shown notices through the same spy, which would spoil the
  // count at the end.
  vi.mocked(showToast).mockClear()
  const billing = billAfter([['saleShipment', { cart: [pot] }]])
  Object.assign(billing.forms.saleShipment, { discountRate: 90 })
  applyPageResults(billing, { customer: retail })
  expect(billing.forms.saleShipment.discountRate).toBe(90)
  applyPageResults(billing, chosenFromList(wholesale))
  expect(billing.forms.saleShipment.discountRate).toBe(100)
  // Called once in all, so the first handover, which kept the 90%, showed no notice.
  expect(showToast).toHaveBeenCalledExactlyOnceWith('折扣率：100%')
})

test('a return filled from a template for a member takes back the points that its products earned', async () => {
  const billing = billAfter([['saleReturn', {}]])
  // Set before the template is applied, since the points depend on it. All levels are 10, so the
  // discount leaves the amounts at 100.
  billing.memberSetting = {
    MemberSettingID: 1, StoreID: 1, DiscountLevel1: 10, DiscountLevel2: 10, DiscountLevel3: 10,
    ISDiscount: true, ISPoint: true, Point: 1, PointPay: 10, PointMax: 5000,
  }
  const items = [{ ...pot, goodsMoney: 100 }]
  applyPageResults(billing, {
    templateForm: {
      party: { CustomerID: 5, Name: '王会员', CustomerType: 0 },
      items, totalAmount: 100, amountReceivable: 100, realIncome: 100,
    },
  })
  // The points arrive later, because the template's customer has no member data until the mocked
  // lookup answers. Goods for 100 at 1 point each give 100 points, while the refund stays at 100.
  await vi.waitFor(() => expect(billing.forms.saleReturn).toMatchObject({ Point: 100, realIncome: 100 }))
})

// The columns after the title are the steps, fields set directly in the sale's form, and how many
// kinds of document count as having input.
test.each<[string, Step[], object, number]>([
  ['no unsaved input after a scan on the home screen', [['saleShipment', { scanned: pot }]], {}, 0],
  ['no unsaved input after a scan on the home screen and the choice of a customer', [['saleShipment', { scanned: pot }], ['saleShipment', chosenFromList(wholesale)]], {}, 0],
  ['unsaved input if the document with the scanned product may already be saved', [['saleShipment', { scanned: pot }]], { isUnanswered: true }, 1],
  ['unsaved input after a second piece of the scanned product', [['saleShipment', { scanned: pot }], ['saleShipment', { cart: [{ ...pot, count: 2 }] }]], {}, 1],
  ['unsaved input after a product was chosen in the picker', [['saleShipment', { cart: [pot] }]], {}, 1],
  ['unsaved input after a remark was entered', [], { Remarks: '明天送' }, 1],
])('the billing page has %s', (_, steps, change, count) => {
  const billing = billAfter(steps)
  Object.assign(billing.forms.saleShipment, change)
  // A scan puts the pot into several forms at once, yet none of them counts. The picker's product
  // counts for one kind only.
  expect(kindsWithInput(billing)).toHaveLength(count)
})
