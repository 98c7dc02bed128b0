/*
 * Checks a delivery from its prices to the sale that is saved. Entries are built with newEntry and
 * atMemberRate, then go through deliveryRefusal and balanceQuestion, or through deliveredSale.
 * Payments and discounts are put straight into the form, so each case sets just the amounts it is
 * about.
 */
import { expect, test } from 'vitest'
import type { Delivery } from '#src/app/document/delivery.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { WalkInRetailCustomer, WalkInWholesaleCustomer } from '#src/app/parties/walkIns.ts'
import { balanceQuestion, deliveryRefusal } from './checks.ts'
import { atMemberRate, deliveredSale, newEntry, withPrices, type DeliveryEntry } from './entry.ts'

const line = (price: number, count = 1, more: Partial<BillLine> = {}): BillLine =>
  ({ ProductID: 1, ProductName: '纯牛奶', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count, price, goodsMoney: price * count, ...more })
const known = { CustomerID: 3, Name: '周建华', CustomerType: 0 } as const

const delivery = (RemainEarnestMoney: number, customer: Delivery['customer'], ...list: BillLine[]) => {
  const entry = newEntry({
    orderId: 5, orderDate: '2024-05-01', customer, list, listCount: 0, totalAmount: 0, discountAmount: 0, discountRate: 100,
    earnestMoney: RemainEarnestMoney, RemainEarnestMoney, remark: '', operatorId: 1, accountId: 1,
  })
  return { ...entry, form: atMemberRate(entry) }
}
const paying = (entry: DeliveryEntry, realIncome: number) => ({ ...entry, form: { ...entry.form, realIncome } })

test.each([
  ['retail customers of the counter', WalkInRetailCustomer, [], [9, 10]],
  ['wholesale customers of the counter', WalkInWholesaleCustomer, [], [9, 8]],
  ['customers by name', known, [], [9, 8]],
  ['customers who were quoted a price', known, [{ ProductID: 1, RetailPrice: 7, WholesalePrice: 7 }], [9, 7]],
])('%s keep what they were promised, and pay their price for goods without one', (_, customer, offers, prices) => {
  // The first line already has a price of 9 and keeps it. The second has 0, so it takes an offer
  // if there is one, otherwise the retail or wholesale price that suits the customer.
  const own = { RetailPrice: 10, WholesalePrice: 8 }
  expect(withPrices(customer, [line(9, 1, own), line(0, 1, own)], offers).map(({ price }) => price)).toEqual(prices)
})

const choices = { OperatorID: 1, WarehouseID: 0, SettleAccountID: 1 }
/**
 * A refusal comes before a question, so `undefined` means that the delivery goes through without
 * either.
 */
const wayOf = (entry: DeliveryEntry) => deliveryRefusal(entry)?.text ?? balanceQuestion(entry)

// Goods for 100 with a deposit of 40 are underpaid with 20 (60 in all) and overpaid with 80 (120).
// At the counter, 50 on top of a deposit of 50 is still refused, though the sum fits: the money
// received has to cover the 100 alone.
test.each<[string, DeliveryEntry, string | undefined]>([
  ['paid by the deposit', delivery(50, known, line(8, 5)), undefined],
  ['paid in part', paying(delivery(40, known, line(10, 10)), 20), 'siml_实收小于应收'],
  ['paid too well', paying(delivery(40, known, line(10, 10)), 80), 'siml_实收大于应收'],
  ['to the counter, with the deposit as a part', paying(delivery(50, WalkInRetailCustomer, line(100)), 50), '零售客户/批发客户不能欠款'],
  ['to the counter, paid in full', paying(delivery(50, WalkInRetailCustomer, line(100)), 100), undefined],
  ['of nothing', delivery(50, known), '货品信息不能为空'],
  ['of too much', delivery(0, known, line(100_000_000)), 'siml_ovflow折收'],
  ['just below too much', delivery(0, known, line(99_999_999.99)), 'siml_实收小于应收'],
])('a delivery %s', (_, entry, text) => expect(wayOf(entry)).toBe(text))

test('the sale names its reservation; its lines share the discount, but for a gift', () => {
  const entry = delivery(0, known, line(10, 10))
  // Rate and receivable amount are set together by hand, since nothing recalculates one from the
  // other here.
  const saleAt = (discountRate: number, amountReceivable: number) => deliveredSale({ ...entry, form: { ...entry.form, discountRate, amountReceivable } }, choices, true)
  expect(saleAt(95, 95)).toMatchObject({ SalesOrder: { ReserveOrderID: 5, LabelID: ',6,', TotalPriceFinal: 95 }, SaleOrderProducts: [{ TotalPriceFinal: 95 }] })
  // At rate 0 the sale totals 0, but its line keeps 100.
  expect(saleAt(0, 0)).toMatchObject({ SalesOrder: { TotalPriceFinal: 0 }, SaleOrderProducts: [{ TotalPriceFinal: 100 }] })
})
