import { expect, test, vi } from 'vitest'
import type { ProductPriceRow } from '#model/goods.ts'
import type { Flag } from '#model/reply.ts'
import type { SaleOrderProduct, SalesOrder } from '#model/sales.ts'
import { withItemsAtRate, withLines, withRate } from '#src/app/document/amounts.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import { priceLinesFor, applyTypedChange, toBillLines } from '#src/app/document/lines.ts'
import type { SettlingDocument } from '#src/app/document/records.ts'
import type { Terms } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { printedUnpaidAmount } from '#src/app/print/printData.ts'
import { setLargeNumberFormat } from '#src/utils/numbers.ts'
import { printedSale } from './saleRecords.ts'
import { editedSalesOrderInfo, editedSaleRefusal, excludeSaleFromBalances, shownLabelIDs, saleFormFromStored } from './savedSale.ts'

const line = (OrderProductID: number, Amount: number, Price: number): SaleOrderProduct => ({
  OrderProductID, ProductID: OrderProductID, ProductName: '大米', ProductPic: '', BarCode: '', Spec: '', UnitID: 1,
  OrderID: 7, GroupID: 0, StoreID: 1,
  Amount, Price, TotalPrice: Amount * Price, TotalPriceFinal: Amount * Price, Cost: Amount, Profit: 0, TotalAmount: 2,
})
const order: SalesOrder = {
  OrderID: 7, GroupID: 0, StoreID: 1, CustomerID: 5, CustomerName: '张记小卖部',
  Status: 0, Count: 4, OrderDate: '2024-05-03T09:05:07', OrderType: 0, SalesmanID: 0, OperatorID: 1,
  TotalPrice: 150, TotalPriceFinal: 120, Pay: 50, CardPay: 30, PointPay: 0, PointTransPrice: 0, Point: 12, Cost: 4, Profit: 116,
  SettleAccountID: 1, ExpressID: '', Desc: '', Created: '', LabelID: ',1,3', WarehouseID: 0, ProductNames: '',
}
const stored = { SalesOrder: order, SaleOrderProducts: [line(71, 3, 40), line(72, 1, 30)] }
const form = saleFormFromStored(stored, [], [])
const customer: ChosenCustomer = {
  CustomerID: 5, Name: '张记小卖部', CustomerType: 0, MemberLevel: 1, CardBalance: 100, MemberPoints: 40, Receivables: 90,
}
const send = (changes: Partial<GoodsForm>) =>
  editedSalesOrderInfo(stored, { ...form, ...changes }, { customer, OperatorID: 1, WarehouseID: 0, SettleAccountID: 1 })

test('a saved sale that is sent again without changes keeps its date, amounts and lines', () => {
  const { SalesOrder: { OrderDate, TotalPriceFinal, Pay, CardPay, Point }, SaleOrderProducts } = send({})
  expect({ OrderDate, TotalPriceFinal, Pay, CardPay, Point })
    .toEqual({ OrderDate: '2024-05-03T09:05:07', TotalPriceFinal: 120, Pay: 50, CardPay: 30, Point: 12 })
  expect(SaleOrderProducts).toMatchObject([
    { OrderProductID: 71, Amount: 3, TotalPriceFinal: 96 },
    { OrderProductID: 72, Amount: 1, TotalPriceFinal: 24 },
  ])
})

test.each([
  [3.5, 3.33, 95],
  [47.6, 46.65, 98],
  [150, 120, 80],
  [200, 199.99, 99.995],
  [10, 0, 0],
  [0, 10, 100],
])('a saved sale with a total of %d that was sold for %d has a discount rate of %d percent', (TotalPrice, TotalPriceFinal, rate) => {
  expect(saleFormFromStored({ ...stored, SalesOrder: { ...order, TotalPrice, TotalPriceFinal } }, [], []).discountRate).toBeCloseTo(rate, 9)
})

test('a gift on a saved sale keeps its price of 0 when the sale is priced again', () => {
  const rice: ProductPriceRow = {
    ProductID: 71, ProductName: '大米', ProductPic: '', UnitID: 1,
    PurchaseCost: 5, RetailPrice: 8.8, WholesalePrice: 8, AgentPrice: 0, MinStock: 0, Amount: 9, Desc: '',
  }
  const lines = [line(71, 1, 8.8), { ...line(71, 1, 0), OrderProductID: 72 }]
  const { items } = saleFormFromStored({ ...stored, SaleOrderProducts: lines }, [rice], [])
  expect(priceLinesFor(customer, items).map(({ price }) => price)).toEqual([8.8, 0])
})

test('the amount of a saved sale with cents changes only with quantities, prices or rate, even in a language without cents', () => {
  setLargeNumberFormat({ unit: 1_000_000, name: 'tr', withoutCents: true })
  const lines = [{ ...line(71, 1, 17_500.5), TotalPrice: 17_500.5 }, { ...line(72, 3000, 3.3333), TotalPrice: 10_000 }]
  const sold = saleFormFromStored({
    ...stored,
    SalesOrder: { ...order, TotalPrice: 27_500.5, TotalPriceFinal: 27_500.5, Pay: 27_500.5, CardPay: 0 },
    SaleOrderProducts: lines,
  }, [], [])
  const change = (before: GoodsForm, changed: Partial<BillLine>) =>
    withLines(before, toBillLines(before.items.map((each, index) => index ? each : applyTypedChange(each, changed))), terms)
  const terms: Terms = { customer, isReturn: false, defaultReceive: false }
  const remarked = change(sold, { Description: '老客户' })
  const doubled = change(remarked, { count: 2 })
  const sums = [
    remarked,
    doubled,
    change(doubled, { count: 1 }),
    withRate(withRate(sold, 90, terms), 100, terms),
  ].map(({ amountReceivable, realIncome }) => [amountReceivable, realIncome])
  setLargeNumberFormat({ unit: 10_000, name: '万' })
  expect(sums).toEqual([[27_500.5, 27_500.5], [45_001, 45_001], [27_500.5, 27_500.5], [27_500.5, 27_500.5]])
})

test('an edited sale with another date gets the current time of day, and removed lines are sent with quantity 0', () => {
  vi.useFakeTimers({ now: new Date(2024, 5, 1, 18, 30) })
  const { SalesOrder, SaleOrderProducts } = send({ date: '2024-05-04', items: form.items.slice(1) })
  vi.useRealTimers()
  expect(SalesOrder).toMatchObject({ OrderID: 7, OldOrderID: 7, OrderDate: '2024-05-04 18:30:00', LabelID: ',1,3,' })
  expect(SaleOrderProducts).toMatchObject([
    { OrderProductID: 72, Amount: 1, OldAmount: 1 },
    { OrderProductID: 71, Amount: 0, OldAmount: 3 },
  ])
})

test('an edited sale can use its own card payment and points again, but not the points that it earned', () => {
  expect(excludeSaleFromBalances(customer, order)).toMatchObject({ CardBalance: 130, MemberPoints: 28, Receivables: 50 })
  expect(excludeSaleFromBalances({ ...customer, MemberPoints: 0 }, order)).toMatchObject({ MemberPoints: 0 })
  expect(excludeSaleFromBalances({ ...customer, CustomerID: 6 }, order))
    .toMatchObject({ CardBalance: 100, MemberPoints: 40, Receivables: 90 })
})

test('the print slip of a delivery counts the deposit as paid', () => {
  const delivered = { ...stored, SalesOrder: { ...order, EarnestPay: 40 } }
  const choices = { customer, OperatorID: 1, WarehouseID: 0, SettleAccountID: 1 }
  const sent = editedSalesOrderInfo(delivered, saleFormFromStored(delivered, [], []), choices)
  const { order: printed } = printedSale(7, sent, form, customer, false)
  expect([printedUnpaidAmount(printed), printed.AccumulativeArrears]).toEqual([0, customer.Receivables])
})

test.each<[title: string, sale: Partial<SalesOrder>, settledBy: SettlingDocument | undefined, paper: object, owed: number]>([
  ['has a lower unpaid amount after a return', { OpenAmount: 30 }, undefined,
    { Pay: 50, Returned: 10 }, 30],
  ['doesn\'t show the store\'s own costs', { SalesOtherExpend: 25, OpenAmount: 40 }, undefined,
    { ExpendTakenOff: 0 }, 40],
  ['subtracts the store\'s own costs if the sale is an old one', { SalesOtherExpend: 25, ExpendTakenOff: 25, OpenAmount: 15 }, undefined,
    { ExpendTakenOff: 25, Returned: 0 }, 15],
  ['counts as paid what a receipt has settled', { OpenAmount: 30, IsRepayment: 1 }, { number: 'SKD3', OpenAmount: 30 },
    { Pay: 80, Returned: 10 }, 0],
  ['names the receipt that settled it, without an amount, if the customer\'s credit paid a part',
    { OpenAmount: 30, IsRepayment: 1 }, { number: 'SKD3', OpenAmount: 30, HasCredit: 1 },
    { Pay: 50, Returned: 10, SettledBy: 'SKD3' }, 0],
])('the print slip of a sale %s', (_, sale, settledBy, paper, owed) => {
  const returned = { ...stored, SalesOrder: { ...order, ...sale } }
  const shown = saleFormFromStored(returned, [], [])
  const sent = editedSalesOrderInfo(returned, shown, { customer, OperatorID: 1, WarehouseID: 0, SettleAccountID: 1 })
  const { order: printed } = printedSale(7, sent, shown, excludeSaleFromBalances(customer, returned.SalesOrder), false, settledBy)
  expect(printed).toMatchObject({ ...paper, AccumulativeArrears: customer.Receivables })
  expect(printedUnpaidAmount(printed)).toBe(owed)
})

test('price labels that are printed from a sale show the retail price, whatever the customer paid', () => {
  const goods = {
    ProductID: 71, RetailPrice: 45, WholesalePrice: 40, AgentPrice: 38, PurchaseCost: 20,
    ProductName: '大米', ProductPic: '', UnitID: 1, Amount: 2, MinStock: 0, Desc: '',
  }
  const shown = saleFormFromStored(stored, [goods], [])
  const quoted = { ...shown, items: shown.items.map(item => ({ ...item, RetailPrice: 40 })) }
  expect(printedSale(7, stored, quoted, customer, false).products[0]).toMatchObject({ Price: 40, RetailPrice: 45 })
})

test('a saved return with a line removed still gives back the card payment first, and the rest in money', () => {
  expect(excludeSaleFromBalances(customer, order, true)).toMatchObject({ CardBalance: 70, MemberPoints: 52, Receivables: 130 })
  const whole = saleFormFromStored({ ...stored, SalesOrder: { ...order, Pay: 90 } }, [], [], true)
  const left = withItemsAtRate(whole.discountRate, whole, whole.items.slice(0, 1), { customer, defaultReceive: false, isReturn: true })
  const { SalesOrder } = editedSalesOrderInfo(stored, left, { customer, OperatorID: 1, WarehouseID: 0, SettleAccountID: 1 }, true)
  expect(SalesOrder).toMatchObject({ TotalPriceFinal: 96, CardPay: 30, Pay: 66 })
})

test.each<[stored: string, IsRepayment: Flag, shown: number[]]>([
  [',6,', 1, [2]],
  [',1', 1, [1, 2]],
  [',1,2', 1, [1, 2]],
  [',1,6', 0, [1, 6]],
  ['', 0, []],
])('a sale with the stored labels "%s" and %s receipts shows the labels %j (2 = settled, 6 = owing)', (LabelID, IsRepayment, labels) =>
  expect(shownLabelIDs({ LabelID, IsRepayment })).toEqual(labels))

const memberSetting = {
  MemberSettingID: 1, StoreID: 1, DiscountLevel1: 8, DiscountLevel2: 8, DiscountLevel3: 8,
  ISDiscount: true, ISPoint: true, Point: 1, PointPay: 2, PointMax: 20,
}
const counter = { customer: WalkInRetailCustomer }
/** The first line with another quantity. The saved sale had 3 pieces, and 2 more are in stock. */
const withCount = (count: number) => form.items.slice(0, 1).map(item => ({ ...item, count }))

test.each<[title: string, refusal: string | undefined, Partial<GoodsForm>, Partial<Terms>?]>([
  ['can be saved even if nothing was changed', undefined, {}],
  ['is accepted if the customer has fewer than 0 points', undefined, {}, { customer: { ...customer, MemberPoints: -12 } }],
  ['is refused with more points than one sale may use', '输入积分不能大于最大可用积分', { pointDebit: 22 }],
  ['is refused with more points than the customer has', '输入积分不能大于剩余积分', { pointDebit: 20 }, { customer: { ...customer, MemberPoints: 19 } }],
  ['is refused with more from the card than it holds', '会员卡扣款不能大于会员卡余额', { memberDebit: 100.01 }],
  ['is refused if more is paid than is due', '实收金额不能大于应收金额', { realIncome: 90.01 }],
  ['is refused if a walk-in customer pays too little', '零售客户/批发客户不能欠款', { memberDebit: 0, realIncome: 119.99 }, counter],
  ['is accepted if a walk-in customer pays all', undefined, { memberDebit: 0, realIncome: 120 }, counter],
  ['is refused with an amount of 100 million', 'siml_ovflow折收', { amountReceivable: 1e8 }],
  ['is refused without products', '请填写单据明细', { items: [] }],
  ['may take what is in stock and what it had before', undefined, { items: withCount(5) }],
  ['is refused with more pieces than it had before and are in stock together', '库存数量不足，当前库存为', { items: withCount(6) }],
])('an edited sale %s', (_, text, changes, terms) =>
  expect(editedSaleRefusal(
    stored,
    { ...form, ...changes },
    { customer, memberSetting, defaultReceive: false, isReturn: false, ...terms },
  )?.text).toBe(text))
