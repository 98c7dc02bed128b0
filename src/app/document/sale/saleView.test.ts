import { beforeEach, expect, test } from 'vitest'
import type { MemberSetting } from '#model/member.ts'
import type { SalesOrder } from '#model/sales.ts'
import { withoutMemberEntries, withTypedCardPayment, withLines, withPointsSwitch, withReceivable } from '#src/app/document/amounts.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { createTestSaleView } from './saleView.fake.ts'
import { mergeSale, saleTerms, type SaleView } from './saleView.ts'
import { editedSaleRefusal } from './savedSale.ts'

beforeEach(() => {
  stubLocalStorage()
  storage.set('isMaster', true)
})

const memberSetting: MemberSetting = {
  MemberSettingID: 1, StoreID: 1, DiscountLevel1: 10, DiscountLevel2: 10, DiscountLevel3: 10,
  ISDiscount: true, ISPoint: true, Point: 1, PointPay: 100, PointMax: 5000,
}
const customer: ChosenCustomer = { CustomerID: 5, Name: '赵敏', CustomerType: 0, MemberLevel: 1, CardBalance: 500, MemberPoints: 3000 }

/** A saved sale of 100: how it was paid, today's member settings if they have changed, and its customer. */
const sold = (paid: Partial<SalesOrder>, latestSetting: Partial<MemberSetting> = {}, buyer: Partial<ChosenCustomer> = {}) =>
  Object.assign(createTestSaleView({ ...customer, ...buyer }, paid, [{}]), { memberSetting: { ...memberSetting, ...latestSetting } })

const byPoints = { PointPay: 2000, PointTransPrice: 20, Pay: 80 }
const byCard = { CardPay: 60, Pay: 40, Point: 100 }
const noMember = { MemberLevel: 0 } as const

/** Paid by points, by card and in money; then the points that are earned. */
const paidBy = ({ deductibleAmount, memberDebit, realIncome, Point }: GoodsForm) => [deductibleAmount, memberDebit, realIncome, Point]

test.each<[string, SaleView, Record<number, number[]>]>([
  ['card and money, and the customer is no longer a member', sold(byCard, {}, noMember),
    { 50: [0, 50, 0, 50], 130: [0, 60, 70, 130] }],
  ['the card alone, and the card is empty now', sold({ CardPay: 100 }, {}, { CardBalance: 0 }),
    { 50: [0, 50, 0, 0], 130: [0, 100, 30, 0] }],
  ['the card alone', sold({ CardPay: 100, Point: 100 }),
    { 130: [0, 130, 0, 130] }],
  ['points alone, and the card still holds money', sold({ PointPay: 10_000, PointTransPrice: 100 }),
    { 130: [100, 0, 30, 0] }],
  ['points and money, and the store has switched points off', sold(byPoints, { ISPoint: false }),
    { 50: [20, 0, 30, 0], 10: [10, 0, 0, 0], 130: [20, 0, 110, 0] }],
  ['more points than one sale may use now, and their value has changed', sold(byPoints, { PointMax: 1000, PointPay: 10 }),
    { 130: [20, 0, 110, 0] }],
  ['money, and earned fewer points than it would now', sold({ Pay: 100, Point: 50 }),
    { 50: [0, 0, 50, 25], 99.99: [0, 0, 99.99, 49] }],
  ['money, and earned no points', sold({ Pay: 100 }, { Point: 2 }),
    { 130: [0, 0, 130, 0] }],
  ['card and money, with the rest on credit', sold({ Pay: 30, CardPay: 20, Point: 100 }),
    { 130: [0, 20, 30, 130], 40: [0, 20, 20, 40] }],
  ['nothing, since its products were free', sold({ TotalPriceFinal: 0 }),
    { 10: [0, 0, 0, 10] }],
  ['deposit, card and money, as the delivery of a reservation', sold({ ReserveOrderID: 3, EarnestPay: 30, CardPay: 50, Pay: 20, Point: 50 }),
    { 90: [0, 40, 20, 40], 40: [0, 0, 10, 0], 130: [0, 50, 50, 50] }],
  ['deposit and card, as the delivery of a reservation', sold({ ReserveOrderID: 3, EarnestPay: 40, CardPay: 60, Point: 60 }),
    { 110: [0, 70, 0, 70] }],
])('an edited sale stays paid as before while the same amount is due; it was paid by %s', (_, view, corrected) => {
  const terms = saleTerms(view)
  const form = view.saleShipment
  expect(withLines(form, form.items, terms)).toEqual(form)
  for (const [sum, paid] of Object.entries(corrected)) {
    const changed = withReceivable(form, Number(sum), terms)
    expect([sum, ...paidBy(changed)]).toEqual([sum, ...paid])
    expect(editedSaleRefusal(view.stored, changed, terms)).toBeUndefined()
    expect(paidBy(withReceivable(changed, form.amountReceivable, terms))).toEqual(paidBy(form))
  }
})

test('two users change the labels of a sale: the changes of both are kept', () => {
  const labelled = (LabelID: string) => createTestSaleView(customer, { LabelID }, [{}])
  expect(mergeSale(labelled('6,1'), { loaded: labelled('6'), typed: labelled('5') }).saleShipment.labels).toEqual([1, 5])
})

test('a sale that a colleague has given to another customer stays with them, without the amount entered for the last one\'s card', () => {
  const other = { ...customer, CustomerID: 6, Name: '钱多多' }
  const loaded = sold({ Pay: 100 })
  const saleShipment = withTypedCardPayment(loaded.saleShipment, 30, saleTerms(loaded))
  // The customer's card balance was read again while the amount was entered.
  const typed = { ...loaded, saleShipment, customer: { ...customer, CardBalance: 560 } }
  const merged = mergeSale(sold({ Pay: 100 }, {}, other), { loaded, typed })
  expect(merged.customer).toEqual(other)
  expect(paidBy(merged.saleShipment)).toEqual(paidBy(loaded.saleShipment))

  const chosen = mergeSale(sold({ Pay: 100 }), { loaded, typed: { ...typed, customer: other } })
  expect(chosen.customer).toEqual(other)
  expect(chosen.saleShipment.memberDebit).toBe(30)
})

test('tapping the switch for points on a saved sale calculates them as on a new sale', () => {
  const view = sold(byPoints, { PointPay: 50 })
  const terms = saleTerms(view)
  const without = withPointsSwitch(view.saleShipment, false, terms)
  expect(paidBy(without)).toEqual([0, 0, 100, 100])
  expect(paidBy(withPointsSwitch(without, true, terms))).toEqual([100, 0, 0, 0])
})

test('a saved sale that gets another customer is paid in money, not by the card and points of the last one', () => {
  const view = sold({ ...byPoints, CardPay: 30, Pay: 50 })
  for (const other of [{ ...customer, CustomerID: 6 }, WalkInRetailCustomer]) {
    const terms = saleTerms({ ...view, customer: other })
    const paidByCard = withTypedCardPayment(view.saleShipment, 10, saleTerms(view))
    const taken = withLines(withoutMemberEntries(paidByCard), view.saleShipment.items, terms)
    expect(paidBy(taken).slice(0, 3)).toEqual([0, 0, 100])
    expect(editedSaleRefusal(view.stored, taken, terms)).toBeUndefined()
  }
})

test('if an employee without the right to receive money raises the amount of a saved sale, the money received stays the same', () => {
  const view = sold(byCard)
  storage.set('isMaster', false)
  const terms = saleTerms(view)
  expect(paidBy(withReceivable(view.saleShipment, 130, terms))).toEqual([0, 60, 40, 130])
  expect(paidBy(withReceivable(view.saleShipment, 70, terms))).toEqual([0, 60, 10, 70])
})
