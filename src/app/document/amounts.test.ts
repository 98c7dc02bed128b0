import { expect, test } from 'vitest'
import type { MemberSetting } from '#model/member.ts'
import type { IncomeFees } from '#src/app/document/sale/saleFees.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { setLargeNumberFormat } from '#src/utils/numbers.ts'
import {
  amountDue, labelledAmountDue, unpaidGoodsAmount, paidAmount, spreadTotalOverUnpricedLines, labelledReturnDue, allocatePayments,
  withTypedCardPayment, withCart, withFees, withTypedMoney, withItemsAtTypedOrCustomerRate, withLines, withPointsSwitch, withRate,
  withReceivable, withPaymentsWithinBalance,
} from './amounts.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from './forms.ts'
import { priceLinesFor, applyTypedChange, toBillLines, withGoodsMoney } from './lines.ts'
import { formFromStored } from './savedForm.ts'
import { memberLevelDiscountRate, reservationTerms, type Terms } from './terms.ts'

const lineOf = (goodsMoney: number): BillLine =>
  ({ ProductID: 1, ProductName: '大米', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count: 1, price: goodsMoney, goodsMoney })

const memberSetting: MemberSetting = {
  MemberSettingID: 1, StoreID: 1, DiscountLevel1: 9.8, DiscountLevel2: 9.5, DiscountLevel3: 9,
  ISDiscount: true, ISPoint: true, Point: 1, PointPay: 2, PointMax: 5000,
}
const member = (more: Partial<ChosenCustomer> = {}): ChosenCustomer =>
  ({ CustomerID: 3, Name: '王小明', CustomerType: 0, MemberLevel: 2, CardBalance: 50, MemberPoints: 0, ...more })
const termsOf = (customer: ChosenCustomer, more: Partial<Terms> = {}): Terms =>
  ({ customer, memberSetting, defaultReceive: false, isReturn: false, ...more })
const walkIn = termsOf(WalkInRetailCustomer)
const fees: IncomeFees = {
  IncomeFreightCost: 10, IncomeMaterialsCost: 0, IncomePackCost: 5.4, IncomeInstallCost: 0, IncomeRecycleCost: 0, IncomeOtherCost: 0,
  IncomeDesc: '', otherIncomeAmount: 15.4,
}

const bill = (sum: number, terms: Terms) => withItemsAtTypedOrCustomerRate(newGoodsForm(), [lineOf(sum)], terms)
const paidBy = ({ deductibleAmount, memberDebit, realIncome }: GoodsForm) => [deductibleAmount, memberDebit, realIncome]

test.each<[string, GoodsForm, Partial<GoodsForm>]>([
  ['a member gets the discount of their level, and the card pays before money', bill(200, termsOf(member())),
    { discountRate: 95, amountReceivable: 190, memberDebit: 50, realIncome: 140, Point: 190 }],
  ['a discount rate entered for a sale lowers the amount due', withRate(bill(200, walkIn), 90, walkIn),
    { amountReceivable: 180, realIncome: 180 }],
  ['a discounted amount entered for a sale sets its discount rate', withReceivable(bill(200, walkIn), 150, walkIn),
    { discountRate: 75, realIncome: 150 }],
  ['a manual discount rate stays when another customer is chosen', withItemsAtTypedOrCustomerRate(withRate(bill(200, walkIn), 90, walkIn), [lineOf(200)], termsOf(member())),
    { discountRate: 90, memberDiscountRate: 95 }],
  ['extra fees are added to the money to receive', withFees(bill(99.9, walkIn), { otherIncome: fees }, walkIn),
    { realIncome: 115.3 }],
  ['an entered payment stays when the page for extra fees changes nothing', withFees(withTypedMoney(bill(99.9, walkIn), 20, walkIn), {}, walkIn),
    { realIncome: 20 }],
  ['card and money pay nothing while "receive nothing by default" is on', bill(200, termsOf(member(), { defaultReceive: true })),
    { amountReceivable: 190, memberDebit: 0, realIncome: 0 }],
  ['an amount entered for the card leaves the rest to money', withTypedCardPayment(bill(200, termsOf(member())), 20, termsOf(member())),
    { memberDebit: 20, realIncome: 170 }],
  ['an amount entered for the card stays when the products change',
    withItemsAtTypedOrCustomerRate(
      withTypedCardPayment(bill(200, termsOf(member())), 0, termsOf(member())), [lineOf(100)], termsOf(member()),
    ),
    { memberDebit: 0, realIncome: 95 }],
  ['a return takes back no more points than the customer has', bill(50, termsOf(member({ MemberPoints: 30 }), { isReturn: true })),
    { amountReceivable: 47.5, memberDebit: 0, realIncome: 47.5, Point: 30 }],
])('%s', (_, form, expected) => expect(form).toMatchObject(expected))

type Step = (form: GoodsForm, terms: Terms) => GoodsForm
const goods = (sum: number): Step => (form, terms) => withLines(form, [lineOf(sum)], terms)
const agreed = (sum: number): Step => (form, terms) => withReceivable(form, sum, terms)
const paying = (sum: number): Step => (form, terms) => withTypedMoney(form, sum, terms)
const byCard = (sum: number): Step => (form, terms) => withTypedCardPayment(form, sum, terms)
const remark: Step = (form, terms) => withLines(form, form.items, terms)
const rich = member({ MemberLevel: 1, CardBalance: 500 })

test.each<[string, Terms, number, [step: Step, money: number, card?: number][]]>([
  ['a sale on credit stays unpaid when its products change', walkIn, 139,
    [[paying(0), 0], [goods(145), 0]]],
  ['an entered part payment is lowered only while less is due', walkIn, 683,
    [[paying(300), 300], [goods(250), 250], [goods(400), 300]]],
  ['an entered payment stays while a new amount due is typed digit by digit', walkIn, 100,
    [[paying(20), 20], [agreed(9), 9], [agreed(95), 20]]],
  ['an entered payment of exactly the amount due changes together with the amount due', walkIn, 100,
    [[paying(100), 100], [goods(60), 60], [goods(140), 140]]],
  ['an entered payment above the amount due stays until less is due', walkIn, 100,
    [[paying(120), 120], [remark, 120], [agreed(110), 120], [agreed(90), 90]]],
  ['a return gives back the entered amount, but never more than its products are worth', { ...walkIn, isReturn: true }, 100,
    [[paying(50), 50], [goods(30), 30], [goods(80), 50], [paying(80), 80], [goods(20), 20]]],
  ['the card pays only what was entered for it while "receive nothing by default" is on', termsOf(rich, { defaultReceive: true }), 100,
    [[remark, 0, 0], [byCard(40), 0, 40], [remark, 0, 40]]],
  ['money pays what the card leaves, though 0 was entered for money while the card paid everything', termsOf(rich), 100,
    [[paying(0), 0, 98], [byCard(50), 48, 50]]],
  ['a delivery is paid with the entered money, then by the card', termsOf(rich, { deposit: 0 }), 100,
    [[remark, 0, 98], [paying(20), 20, 78], [agreed(9), 9, 0], [agreed(95), 20, 75], [byCard(40), 20, 40]]],
  ['the card pays what is added to a delivery, though 0 was entered for money while the deposit paid everything', termsOf(rich, { deposit: 50 }), 50,
    [[paying(0), 0, 0], [goods(100), 0, 48]]],
])('%s', (_, terms, sum, steps) => {
  let form = bill(sum, terms)
  for (const [step, money, card = 0] of steps) {
    form = step(form, terms)
    expect([form.realIncome, form.memberDebit]).toEqual([money, card])
  }
})

test.each<[string, number, number[], number[], Partial<Terms>?]>([
  ['one line takes all of it', 50, [2], [50]],
  ['several lines share it by quantity, and the last one takes the odd cent', 10, [1, 1, 1], [3.33, 3.33, 3.34]],
  ['a single cent goes to one line', 0.01, [1, 2, 1], [0, 0.01, 0]],
  ['but not on a delivery, where a price of 0 means a gift', 50, [2], [0], { deposit: 0 }],
])('a total entered for products without prices becomes their price: %s', (_, sum, counts, shares, more) => {
  const terms = { ...walkIn, ...more }
  const free = withItemsAtTypedOrCustomerRate(newGoodsForm(), counts.map(count => ({ ...lineOf(0), count })), terms)
  const priced = remark(spreadTotalOverUnpricedLines(agreed(sum)(agreed(5)(free, terms), terms), terms), terms)
  expect(priced).toMatchObject({ amountReceivable: sum, items: shares.map(goodsMoney => ({ goodsMoney })) })
})

const roundedOff = withReceivable(bill(100, walkIn), 99, walkIn)
const halfPrice = withRate(bill(100, walkIn), 50, walkIn)
const tea = lineOf(100)
const cup = { ...lineOf(90), ProductID: 2 }

test.each<[string, GoodsForm, BillLine[], Terms, number, number]>([
  ['adding a product removes a discounted amount that was entered', roundedOff,
    [tea, cup], walkIn, 100, 190],
  ['raising the quantity of a product removes the discounted amount entered for the whole sale', roundedOff,
    [{ ...tea, count: 2, goodsMoney: 200 }], walkIn, 100, 200],
  ['a product that replaces one at half price has its full price', halfPrice,
    [cup], walkIn, 100, 90],
  ['a product added after a sale at half price was emptied has its full price', withLines(halfPrice, [], walkIn),
    [cup], walkIn, 100, 90],
  ['adding a product for a member removes a manual discount rate, and the rate of their level returns', withRate(bill(100, termsOf(member())), 50, termsOf(member())),
    [tea, cup], termsOf(member()), 95, 180.5],
  ['removing a product in the product picker keeps a manual discount rate', withRate(withCart(bill(100, walkIn), [tea, cup], walkIn), 50, walkIn),
    [tea], walkIn, 50, 50],
  ['coming back from the product picker without changes keeps a manual discount rate', halfPrice,
    [tea], walkIn, 50, 50],
])('%s', (_, form, items, terms, discountRate, amountReceivable) =>
  expect(withCart(form, items, terms)).toMatchObject({
    discountRate,
    amountReceivable,
    realIncome: amountReceivable - withCart(form, items, terms).memberDebit,
  }))

test('a sale keeps its manual discount rate when products are removed', () =>
  expect(withLines(withRate(bill(200, walkIn), 90, walkIn), [lineOf(150)], walkIn))
    .toMatchObject({ discountRate: 90, amountReceivable: 135, realIncome: 135 }))

test.each<[string, Partial<ChosenCustomer>, Partial<MemberSetting>, number, number[], boolean?]>([
  ['only whole money units, and the card pays the rest', { MemberPoints: 1000, CardBalance: 100 }, {},
    392, [196, 0.5, 0]],
  ['150.00 with 300 of 301 points, since 2 points are worth 1.00', { MemberPoints: 301, CardBalance: 100 }, {},
    300, [150, 46.5, 0]],
  ['first, then the card, and money the rest', { MemberPoints: 301, CardBalance: 20 }, {},
    300, [150, 20, 26.5]],
  ['no more than one sale may use', { MemberPoints: 390, CardBalance: 0 }, { PointMax: 101 },
    100, [50, 0, 146.5]],
  ['amounts with cents when a saved sale is edited', { MemberPoints: 1000, CardBalance: 100 }, {},
    393, [196.5, 0, 0], true],
  ['nothing if the customer has fewer than 0', { MemberPoints: -12, CardBalance: 0 }, {},
    0, [0, 0, 196.5]],
  ['nothing if the store allows none in one sale', { MemberPoints: 1000, CardBalance: 0 }, { PointMax: 0 },
    0, [0, 0, 196.5]],
])('points pay %s', (_, customer, setting, pointDebit, paid, exactPoints = false) => {
  const terms = termsOf(member({ ...customer, MemberLevel: 1 }), {
    exactPoints,
    memberSetting: { ...memberSetting, DiscountLevel1: 10, ...setting },
  })
  const form = withPointsSwitch(bill(196.5, terms), true, terms)
  expect([form.pointDebit, form.Point, paidBy(form)]).toEqual([pointDebit, 0, paid])
  expect(unpaidGoodsAmount(form)).toBe(0)
})

test('after a refusal, card and points pay less only if their balances no longer cover it', () => {
  const terms = termsOf(member({ CardBalance: 50, MemberPoints: -12 }))
  const onCredit = withTypedMoney(withTypedCardPayment(bill(200, terms), 50, terms), 0, terms)
  expect(withPaymentsWithinBalance(onCredit, terms)).toBe(onCredit)
  expect(paidBy(withPaymentsWithinBalance(onCredit, termsOf(member({ CardBalance: 30 }))))).toEqual([0, 30, 0])
  const beyond = withTypedCardPayment(bill(200, terms), 80, terms)
  expect(withPaymentsWithinBalance(beyond, terms)).toBe(beyond)
  const unpaid = { ...onCredit, memberDebit: 0 }
  expect(withPaymentsWithinBalance(unpaid, termsOf(member({ CardBalance: -5, MemberPoints: -12 })))).toBe(unpaid)
  const rich = termsOf(member({ CardBalance: 200, MemberPoints: 100 }))
  const byBoth = withTypedCardPayment(withPointsSwitch(bill(100, rich), true, rich), 10, rich)
  const withMoreOnCard = withPaymentsWithinBalance(byBoth, termsOf(member({ CardBalance: 200 })))
  expect([byBoth, withMoreOnCard].map(paidBy)).toEqual([[50, 10, 35], [0, 10, 85]])
})

const reserved = (sum: number, deposit: number, customer: Partial<ChosenCustomer> = {}, setting: Partial<MemberSetting> = {}) => {
  const terms = termsOf(member({ CardBalance: 0, ...customer }), {
    deposit,
    memberSetting: { ...memberSetting, DiscountLevel2: 10, PointPay: 100, ...setting },
  })
  return { terms, form: allocatePayments(bill(sum, terms), terms) }
}

test.each<[string, number, number, Partial<ChosenCustomer>, (form: GoodsForm, terms: Terms) => GoodsForm, Partial<GoodsForm>, number]>([
  ['by its deposit alone if that covers it', 40, 50, {},
    form => form, { EarnestPay: 40, memberDebit: 0, realIncome: 0 }, 40],
  ['by the card for what the deposit leaves', 100, 40, { CardBalance: 200 },
    form => form, { EarnestPay: 40, memberDebit: 60, Point: 60 }, 100],
  ['in money only if an amount is entered, even if the card holds too little', 100, 40, { CardBalance: 10 },
    form => form, { memberDebit: 10, realIncome: 0 }, 50],
  ['by no more points than the customer has', 70, 40, { MemberPoints: 1250 },
    (form, terms) => withPointsSwitch(form, true, terms), { pointDebit: 1200, deductibleAmount: 12, Point: 0 }, 52],
  ['by no more points than are needed', 50, 40, { MemberPoints: 1250 },
    (form, terms) => withPointsSwitch(form, true, terms), { pointDebit: 1000, deductibleAmount: 10 }, 50],
  ['by points for what the money leaves', 100, 40, { MemberPoints: 9000 },
    (form, terms) => withPointsSwitch(withTypedMoney(form, 50, terms), true, terms), { pointDebit: 1000, deductibleAmount: 10 }, 100],
  ['by no more than the card holds, even if more is entered for it', 300, 0, { CardBalance: 200 },
    (form, terms) => withTypedCardPayment(form, 300, terms), { memberDebit: 200, Point: 200 }, 200],
  ['by more from the card once more is due', 100, 40, { CardBalance: 200 },
    (form, terms) => withReceivable(form, 110, terms), { EarnestPay: 40, memberDebit: 70 }, 110],
  ['by less from the card once less is due', 100, 40, { CardBalance: 200 },
    (form, terms) => withReceivable(form, 90, terms), { discountRate: 90, EarnestPay: 40, memberDebit: 50 }, 90],
  ['by less from the deposit once less is due', 200, 180, {},
    (form, terms) => withRate(form, 85, terms), { amountReceivable: 170, EarnestPay: 170 }, 170],
])('the delivery of a reservation is paid %s', (_, sum, deposit, customer, change, expected, paid) => {
  const { form, terms } = reserved(sum, deposit, customer)
  const changed = change(form, terms)
  expect(changed).toMatchObject(expected)
  expect(paidAmount(changed)).toBe(paid)
})

test.each<[string, ChosenCustomer, number, object]>([
  ['nothing is given back', member(), 0, { name: '本单实退', amount: 0, lowers: 257 }],
  ['a part is given back', member(), 100, { name: '本单实退', amount: 100, lowers: 157 }],
  ['all is given back', member(), 257, { name: '折后应退', amount: 257 }],
  ['a walk-in customer has no debt', WalkInRetailCustomer, 100, { name: '折后应退', amount: 257 }],
])('the line above the save buttons of a return shows the refund and what is taken off the debt (%s)', (_, customer, back, line) => {
  const terms = termsOf(customer, { memberSetting: undefined, isReturn: true })
  expect(labelledReturnDue(withTypedMoney(bill(257, terms), back, terms), { due: '折后应退', paid: '本单实退' }, customer)).toEqual(line)
})

test(
  'when no line with a quote is left, the others return from wholesale to their usual prices, except for typed and saved ones',
  () => {
    const agent = { ...member(), CustomerType: 2 as const }
    const lines = toBillLines([1, 2, 3].map(ProductID => ({ ...lineOf(10), ProductID, RetailPrice: 10, WholesalePrice: 9, AgentPrice: 8 })))
    const quoted = priceLinesFor(agent, lines, [1, 2].map(ProductID => ({ ProductID, RetailPrice: 7, WholesalePrice: 7, Desc: '' })))
    const [moved] = quoted.slice(2)
    const others = moved ? [applyTypedChange(moved, { price: 5 }), { ...moved, saved: { count: 1, price: 9, goodsMoney: 9 } }] : []
    let form = withLines(newGoodsForm(), [...quoted, ...others], reservationTerms)
    const left = [1, 2].map(struck => {
      form = withLines(form, form.items.filter(({ ProductID }) => ProductID !== struck), reservationTerms)
      return [form.items.map(({ price }) => price), form.totalAmount]
    })
    expect(left).toEqual([[[7, 9, 5, 9], 30], [[8, 5, 9], 22]])
  },
)

test.each<[string, string, Partial<GoodsForm>, object]>([
  ['the discounted amount of a sale, and what is unpaid', '折后应收', { realIncome: 60 },
    { name: '折后应收', amount: 100, owed: 40 }],
  ['the amount of a sale with its extra fees', '折后应收', { otherIncome: fees, realIncome: 100 },
    { name: '应收', amount: 115.4, owed: 15.4 }],
  ['the amount of a purchase with its extra fees', '折后应付', { otherIncome: fees, realIncome: 115.4 },
    { name: '应付', amount: 115.4, owed: 0 }],
  ['the amount of an old sale less the store\'s own costs', '折后应收', { ExpendTakenOff: 5, realIncome: 95 },
    { name: '应收', amount: 95, owed: 0 }],
  ['the full amount of a sale with returns, though they lower what is unpaid', '折后应收', { returned: 30, realIncome: 60 },
    { name: '折后应收', amount: 100, owed: 10 }],
  ['what the deposit of a delivery leaves to pay', '折后应收', { otherIncome: fees, EarnestPay: 40, realIncome: 0 },
    { name: '待付款', amount: 75.4, owed: 0 }],
])('the line above the save buttons shows %s', (_, name, paid, line) =>
  expect(labelledAmountDue({ ...bill(100, walkIn), ...paid }, name)).toEqual(line))

test('a delivery that is corrected to less than its deposit paid has nothing left to pay', () =>
  expect(amountDue({ ...bill(24, walkIn), EarnestPay: 40 })).toBe(0))

test.each([
  [9.5, 95], [95, 95], [0.95, 95], [0, 100], [10, 100], [100, 100], [980, 100], [1, 10],
])('a member discount entered as %d means a rate of %d percent', (DiscountLevel2, rate) => {
  expect(memberLevelDiscountRate(termsOf(member(), { memberSetting: { ...memberSetting, DiscountLevel2 } }))).toBe(rate)
})

test('sales and their returns have whole amounts in a currency without cents', () => {
  setLargeNumberFormat({ unit: 1_000_000, name: 'tr', inFullTo: 1_000_000_000, withoutCents: true })
  const steel = (count: number) => withGoodsMoney({ ...lineOf(17_500), count })
  const sold = withLines(newGoodsForm(), [steel(12.375)], walkIn)
  const back = (count: number, TotalPriceFinal = 216_563, price = 17_500) => {
    const line = { OrderProductID: 1, ProductID: 1, Spec: '', Price: 17_500, Amount: 12.375, SoldAmount: 12.375, TotalPriceFinal }
    const returnable = {
      Lines: [line], TotalPrice: 216_563, TotalPriceFinal, Fees: 0,
      Pay: TotalPriceFinal, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0,
    }
    return withCart({ ...newGoodsForm(), returnable }, [withGoodsMoney({ ...steel(count), price })], { ...walkIn, isReturn: true })
  }
  // Returning the whole sale refunds all that it brought (216,562.5), although nobody pays in cents here: the sale was saved
  // in another language.
  const sums = [
    sold, withRate(sold, 97.5, walkIn),
    back(12.375), back(5), back(5, 211_149, 16_010), back(12.375, 216_562.5),
  ].map(({ amountReceivable, realIncome }) => [amountReceivable, realIncome])
  setLargeNumberFormat({ unit: 10_000, name: '万' })
  expect(sums).toEqual([
    [216_563, 216_563], [211_149, 211_149],
    [216_563, 216_563], [87_500, 87_500], [78_049, 78_049], [216_562.5, 216_562.5],
  ])
})

test('a saved return with cents keeps its amount when a remark is entered in a language without cents', () => {
  setLargeNumberFormat({ unit: 1_000_000, name: 'tr', inFullTo: 1_000_000_000, withoutCents: true })
  const sold = { OrderProductID: 1, ProductID: 1, Spec: '', Price: 17_500.5, Amount: 2, SoldAmount: 2, TotalPriceFinal: 31_500.9 }
  const returnable = {
    Lines: [sold], TotalPrice: 35_001, TotalPriceFinal: 31_500.9, Fees: 0,
    Pay: 31_500.9, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0,
  }
  const line = { ...lineOf(17_500.5), saved: { count: 1, price: 17_500.5, goodsMoney: 17_500.5 } }
  const order = {
    OrderDate: '2026-05-01', OperatorID: 1, WarehouseID: 1,
    TotalPrice: 17_500.5, TotalPriceFinal: 15_750.45, Pay: 15_750.45, Desc: '',
  }
  const terms = { ...walkIn, isReturn: true }
  const saved = formFromStored(order, [line], '', { returnable })
  const steps = [
    withLines(saved, [{ ...line, Description: '破' }], terms),
    withLines(saved, [withGoodsMoney({ ...line, count: 2 })], terms),
  ].map(({ amountReceivable, realIncome }) => [amountReceivable, realIncome])
  setLargeNumberFormat({ unit: 10_000, name: '万' })
  expect(steps).toEqual([[15_750.45, 15_750.45], [31_500.9, 31_500.9]])
})

test.each<[string, number, (form: GoodsForm, line: BillLine, terms: Terms) => GoodsForm]>([
  ['keeps its amount when a mistyped price is corrected', 10,
    (form, line, terms) => withLines(withLines(form, [withGoodsMoney({ ...line, price: 50 })], terms), [line], terms)],
  ['keeps a manual discount when a remark is entered', 5,
    (form, line, terms) => withLines(withRate(form, 100, terms), [{ ...line, Description: '破' }], terms)],
])('a saved return %s', (_, TotalPriceFinal, edit) => {
  const sold = { OrderProductID: 1, ProductID: 1, Spec: '', Price: 10, Amount: 1, SoldAmount: 1, TotalPriceFinal: 10 }
  const returnable = {
    Lines: [sold], TotalPrice: 10, TotalPriceFinal: 10, Fees: 0,
    Pay: 10, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0,
  }
  const line = { ...lineOf(10), saved: { count: 1, price: 10, goodsMoney: 10 } }
  const order = { OrderDate: '2026-05-01', OperatorID: 1, WarehouseID: 1, TotalPrice: 10, TotalPriceFinal, Pay: TotalPriceFinal, Desc: '' }
  const form = edit(formFromStored(order, [line], '', { returnable }), line, { ...walkIn, isReturn: true })
  expect([form.amountReceivable, form.realIncome]).toEqual([10, 10])
})

test('returned products are worth what their sale brought, or less if a lower price or rate is entered', () => {
  const terms = termsOf(member(), { isReturn: true })
  const [hammer, saw] = [lineOf(10), { ...lineOf(100), ProductID: 2 }]
  const sold = (line: BillLine, TotalPriceFinal: number) => ({
    OrderProductID: line.ProductID, ProductID: line.ProductID, Spec: '', Price: line.price, Amount: 1, SoldAmount: 1, TotalPriceFinal,
  })
  const returnable = {
    Lines: [sold(hammer, 9), sold(saw, 90)], TotalPrice: 110, TotalPriceFinal: 99, Fees: 0,
    Pay: 99, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0,
  }
  const both = withCart({ ...newGoodsForm(), returnable }, [hammer, saw], terms)
  const half = withRate(both, 50, terms)
  const cheaper = withLines(both, [hammer, { ...saw, price: 50, goodsMoney: 50 }], terms)
  const hammerOnly = withLines(half, [hammer], terms)
  const worth = [both, withLines(both, [hammer], terms), cheaper, hammerOnly, withCart(hammerOnly, [hammer, saw], terms)]
  expect(worth.map(({ amountReceivable, realIncome }) => [amountReceivable, realIncome]))
    .toEqual([[99, 99], [9, 9], [54, 54], [5, 5], [99, 99]])
  // 90 % of 16.75 is 15.075, sold for 15.08. Rounding to the cent doesn't change the rate.
  const rope = lineOf(16.75)
  expect(withCart({ ...newGoodsForm(), returnable: { ...returnable, Lines: [sold(rope, 15.08)] } }, [rope], terms))
    .toMatchObject({ discountRate: 90, amountReceivable: 15.08 })
})
