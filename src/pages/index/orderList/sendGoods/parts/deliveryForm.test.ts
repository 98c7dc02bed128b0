/*
 * Checks the delivery form through its life: newDelivery fills in discount, deposit and card, the
 * checks refuse or ask, and toDeliverySale turns the form into a sale. In between,
 * withLatestReservation and withAnotherCustomer merge what others changed with what was typed.
 * These merges compare three states (loaded, typed and latest), so the tests build each of them
 * separately. The last test covers how the amount of a reserved line is split over several
 * deliveries.
 */
import { expect, test } from 'vitest'
import type { MemberSetting } from '#model/member.ts'
import { withTypedCardPayment, withRate } from '#src/app/document/amounts.ts'
import { withGoodsMoney } from '#src/app/document/lines.ts'
import { deliveryPaymentTerms, pendingLine, type ReservedLine } from '#src/app/document/reserve/delivery.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { underpaymentQuestion, deliveryRefusal } from './deliveryRefusal.ts'
import { toDeliverySale, withAnotherCustomer, newDelivery, withLatestReservation, type DeliveryForm } from './deliveryForm.ts'

/**
 * The count equals `waitSend`, so a line counts as untouched until a test replaces it. All lines
 * share ProductID 1 and are told apart by `OrderProductID`.
 */
const line = (price: number, count = 1, OrderProductID = 1): ReservedLine => ({
  OrderProductID, ProductID: 1, ProductName: '纯牛奶', ProductPic: '', BarCode: '', Spec: '', UnitID: 1,
  count, waitSend: count, price, goodsMoney: price * count,
})
const known = { CustomerID: 3, Name: '周建华', CustomerType: 0 } as const
const member: ChosenCustomer = { ...known, MemberLevel: 3, CardBalance: 53.7, MemberPoints: 500 }

const delivery = (
  RemainEarnestMoney: number,
  customer: ChosenCustomer,
  list: ReservedLine[],
  setting: Partial<MemberSetting> = {},
) => newDelivery({
  orderId: 5, customer, list, left: [], RemainEarnestMoney, remark: '', operatorId: 1, accountId: 1,
  memberSetting: {
    MemberSettingID: 1, StoreID: 1, DiscountLevel1: 9.8, DiscountLevel2: 9.5, DiscountLevel3: 9,
    ISDiscount: false, ISPoint: false, Point: 1, PointPay: 100, PointMax: 5000, ...setting,
  },
})
/**
 * Replaces only the money received. Deposit and card payments stay as newDelivery calculated them.
 */
const withPayment = (sent: DeliveryForm, realIncome: number) => ({ ...sent, form: { ...sent.form, realIncome } })

// Level 3 has a discount of 9, which means 90%: 200 becomes 180. The deposit pays 20 and the card
// its whole 53.7; the other 106.3 is not filled in as received. The line without a price adds
// nothing to the amount, but its 2 pieces count in `Total`.
test.each([
  ['discounts and points has the member discount, and deposit and card pay', { ISDiscount: true, ISPoint: true }, { amountReceivable: 180, EarnestPay: 20, memberDebit: 53.7 }],
  ['discounts only has the member discount, and deposit and card pay', { ISDiscount: true }, { amountReceivable: 180, EarnestPay: 20, memberDebit: 53.7 }],
  ['points only has no discount, and only the deposit pays', { ISPoint: true }, { amountReceivable: 200, EarnestPay: 20, memberDebit: 0 }],
])('a delivery to a member in a store with %s', (_name, setting, expected) => {
  expect(delivery(20, member, [line(20, 10), line(0, 2, 2)], setting).form)
    .toMatchObject({ ...expected, totalAmount: 200, Total: 12, realIncome: 0 })
})

const choices = { OperatorID: 1, WarehouseID: 0, SettleAccountID: 1 }
const refusalOrQuestion = (sent: DeliveryForm) => deliveryRefusal(sent)?.text ?? underpaymentQuestion(sent)

// With a deposit of 40 on goods for 100, receiving 20 leaves 40 open and receiving 80 is 20 too
// much. A walk-in customer must pay the full 100 in money, even if a deposit of 50 exists.
test.each<[string, DeliveryForm, string | undefined]>([
  ['that the deposit pays is accepted', delivery(50, known, [line(8, 5)]), undefined],
  ['that is paid in part needs a confirmation', withPayment(delivery(40, known, [line(10, 10)]), 20), 'siml_实收小于应收'],
  ['that is paid with too much money is refused', withPayment(delivery(40, known, [line(10, 10)]), 80), '本单实收不能大于折后应收'],
  ['to a walk-in customer is refused if the deposit would have to pay a part', withPayment(delivery(50, WalkInRetailCustomer, [line(100)]), 50), '零售客户/批发客户不能欠款'],
  ['to a walk-in customer who pays in full is accepted', withPayment(delivery(50, WalkInRetailCustomer, [line(100)]), 100), undefined],
  ['without products is refused', withPayment(delivery(50, known, []), 20), '货品信息不能为空'],
  ['worth 100,000,000 is refused', delivery(0, known, [line(100_000_000)]), 'siml_ovflow折收'],
  ['worth 99,999,999.99 only needs a confirmation that it isn\'t paid', delivery(0, known, [line(99_999_999.99)]), 'siml_实收小于应收'],
])('a delivery %s', (_, sent, text) => expect(refusalOrQuestion(sent)).toBe(text))

test('a delivery whose reservation was changed by others drops what they delivered, adds what they added, and keeps what was entered', () => {
  const sent = { ...delivery(40, known, [line(10, 6, 1), line(5, 3, 2), line(8, 4, 3)]), left: [line(7, 9, 4)] }
  const typed = { ...sent, form: { ...sent.form, Remarks: '送到后门', items: [line(9, 6, 1), line(5, 3, 2), line(8, 7, 3)] } }
  const order = { Version: 4, RemainEarnestMoney: 10, Desc: '周五送', OperatorID: 7, SettleAccountID: 2 }
  const latestLines = [line(12, 2, 1), line(5, 0, 2), line(6, 4, 3), line(7, 9, 4), line(3, 5, 5)].map(now => ({ ...now, Description: '冷藏' }))
  const next = withLatestReservation(typed, order, latestLines)
  expect(next.form).toMatchObject({
    Remarks: '送到后门', OperatorID: 7, EarnestPay: 10,
    items: [{ price: 9, count: 2, Description: '冷藏' }, { price: 6, count: 7 }, { price: 3, count: 5 }],
    amountReceivable: 75,
  })
  expect(toDeliverySale(next, choices, true)).toMatchObject({ ReserveVersion: 4 })
  // The first merge must also move `start` to the new remark. Otherwise the second would take that
  // remark for a typed one and keep it.
  expect(withLatestReservation(withLatestReservation(sent, order, latestLines), { ...order, Desc: '周六送' }, latestLines).form.Remarks).toBe('周六送')
})

// The typed 4 differs from the old rest of 6, so it stays while the rest covers it: min(4, 5) = 4,
// but min(4, 3) = 3.
test.each([[5, 4], [3, 3]])('a delivery of 4 out of 6 pieces, once others have changed the rest to %i, has %i pieces', (waiting, expected) => {
  const sent = delivery(0, known, [line(10, 6)])
  const typed = { ...sent, form: { ...sent.form, items: [line(10, 4)] } }
  const order = { Version: 4, RemainEarnestMoney: 0, Desc: '', OperatorID: 1, SettleAccountID: 1 }
  expect(withLatestReservation(typed, order, [line(10, waiting)]).form.items).toMatchObject([{ count: expected }])
})

test('a delivery whose reservation got another customer has that customer\'s discount and card', () => {
  const sent = delivery(0, { ...member, CustomerID: 4 }, [line(20, 10)], { ISDiscount: true })
  const typed = { ...sent, form: withTypedCardPayment(sent.form, 30, deliveryPaymentTerms(sent)) }
  expect(withAnotherCustomer(typed, known)).toMatchObject(
    { customer: known, form: { discountRate: 100, amountReceivable: 200, memberDebit: 0 } },
  )
  // The 30 typed for the old customer's card is dropped, so the new card pays its full balance of
  // 53.7.
  expect(withAnotherCustomer(typed, member).form).toMatchObject({ amountReceivable: 180, memberDebit: 53.7 })
})

test('a manual discount of a delivery stays if others deliver a part, and ends if they add products', () => {
  const sent = delivery(0, known, [line(10, 6, 1)])
  const half = { ...sent, form: withRate(sent.form, 50, deliveryPaymentTerms(sent)) }
  const order = { Version: 4, RemainEarnestMoney: 0, Desc: '', OperatorID: 1, SettleAccountID: 1 }
  const [fewer, more] = [
    [line(10, 4, 1)],
    [line(10, 6, 1), { ...line(100, 5, 2), ProductID: 2 }],
  ].map(latestLines => withLatestReservation(half, order, latestLines).form)
  // Half of the remaining 40 is 20. With the added product the rate returns to 100, so 60 + 500 =
  // 560 is due.
  expect([fewer, more]).toMatchObject([{ discountRate: 50, amountReceivable: 20 }, { discountRate: 100, amountReceivable: 560 }])
})

test('the lines of a delivery share its discount, but keep their full amounts if the whole delivery is free', () => {
  const sent = delivery(0, known, [line(10, 10)])
  const saleAt = (discountRate: number, amountReceivable: number) =>
    toDeliverySale({ ...sent, form: { ...sent.form, discountRate, amountReceivable } }, choices, true)
  expect(saleAt(95, 95)).toMatchObject({
    SalesOrder: { ReserveOrderID: 5, LabelID: ',6,', TotalPriceFinal: 95 },
    SaleOrderProducts: [{ TotalPriceFinal: 95 }],
  })
  // toDeliverySale passes 100 instead of a rate of 0, which keeps the line at 100 while the sale
  // totals 0.
  expect(saleAt(0, 0)).toMatchObject({ SalesOrder: { TotalPriceFinal: 0 }, SaleOrderProducts: [{ TotalPriceFinal: 100 }] })
})

test('the amounts of several deliveries of one reserved line add up to its agreed amount', () => {
  // The price is rounded: 300 times 0.3333 is 99.99, while 100 was agreed.
  const reserved = {
    OrderProductID: 1, GroupID: 0, StoreID: 1, OrderID: 5, ProductID: 1, ProductName: '纯牛奶', ProductPic: '',
    Amount: 300, Price: 0.3333, PreferentialPrice: 0, TotalPrice: 100, TotalPriceFinal: 100,
    Created: '', Desc: '', Cost: 0, Profit: 0, TotalCost: 0,
  }
  const part = (SendedAmount: number, SendedTotalPrice: number, count: number) =>
    withGoodsMoney({ ...pendingLine({ ...reserved, SendedAmount, SendedTotalPrice }, []), count }).goodsMoney
  // The first three parts add up to exactly 100. The last part takes what is left of the agreed
  // amount, so it is 33.33 after 66.67 and 33.34 after 66.66.
  expect([part(0, 0, 100), part(100, 33.33, 100), part(200, 66.67, 100), part(200, 66.66, 100)]).toEqual([33.33, 33.34, 33.33, 33.34])
  expect(part(300, 100, 300)).toBe(100)
  // If more than the ordered quantity is delivered, the amount is quantity times price.
  expect(part(200, 66.67, 1000)).toBe(333.3)
})
