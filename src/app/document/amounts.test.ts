import { expect, test } from 'vitest'
import type { MemberSetting } from '#model/member.ts'
import type { IncomeFees } from '#src/app/document/sale/saleFees.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { setLargeNumberFormat } from '#src/utils/numbers.ts'
import {
  amountDue, dueLine, unpaidGoodsAmount, paidAmount, spreadTypedSum, returnDueLine, allocatePayments,
  withCard, withCart, withFees, withIncome, withItemsForCustomer, withLines, withPoints, withRate, withReceivable, withPaymentsInBalance,
} from './amounts.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from './forms.ts'
import { priceLinesFor, applyTypedChange, toBillLines, withGoodsMoney } from './lines.ts'
import { formFromStored } from './savedForm.ts'
import { memberRate, reservationTerms, type Terms } from './terms.ts'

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

const bill = (sum: number, terms: Terms) => withItemsForCustomer(newGoodsForm(), [lineOf(sum)], terms)
const paidBy = ({ deductibleAmount, memberDebit, realIncome }: GoodsForm) => [deductibleAmount, memberDebit, realIncome]

test.each<[string, GoodsForm, Partial<GoodsForm>]>([
  ['a member pays his level\'s rate, first from the card', bill(200, termsOf(member())),
    { discountRate: 95, amountReceivable: 190, memberDebit: 50, realIncome: 140, Point: 190 }],
  ['a rate typed on the whole', withRate(bill(200, walkIn), 90, walkIn),
    { amountReceivable: 180, realIncome: 180 }],
  ['an amount typed on the whole', withReceivable(bill(200, walkIn), 150, walkIn),
    { discountRate: 75, realIncome: 150 }],
  ['a typed rate outlives another customer', withItemsForCustomer(withRate(bill(200, walkIn), 90, walkIn), [lineOf(200)], termsOf(member())),
    { discountRate: 90, memberDiscountRate: 95 }],
  ['fees are paid to the cent', withFees(bill(99.9, walkIn), { otherIncome: fees }, walkIn),
    { realIncome: 115.3 }],
  ['fees that stay the same leave a typed payment alone', withFees(withIncome(bill(99.9, walkIn), 20, walkIn), {}, walkIn),
    { realIncome: 20 }],
  ['nothing is received by default', bill(200, termsOf(member(), { defaultReceive: true })),
    { amountReceivable: 190, memberDebit: 0, realIncome: 0 }],
  ['a card amount typed leaves the rest to money', withCard(bill(200, termsOf(member())), 20, termsOf(member())),
    { memberDebit: 20, realIncome: 170 }],
  ['what was typed for the card stays while goods come',
    withItemsForCustomer(withCard(bill(200, termsOf(member())), 0, termsOf(member())), [lineOf(100)], termsOf(member())),
    { memberDebit: 0, realIncome: 95 }],
  ['a return takes back no more points than there are', bill(50, termsOf(member({ MemberPoints: 30 }), { isReturn: true })),
    { amountReceivable: 47.5, memberDebit: 0, realIncome: 47.5, Point: 30 }],
])('%s', (_, form, expected) => expect(form).toMatchObject(expected))

type Step = (form: GoodsForm, terms: Terms) => GoodsForm
const goods = (sum: number): Step => (form, terms) => withLines(form, [lineOf(sum)], terms)
const agreed = (sum: number): Step => (form, terms) => withReceivable(form, sum, terms)
const paying = (sum: number): Step => (form, terms) => withIncome(form, sum, terms)
const byCard = (sum: number): Step => (form, terms) => withCard(form, sum, terms)
const remark: Step = (form, terms) => withLines(form, form.items, terms)
const rich = member({ MemberLevel: 1, CardBalance: 500 })

test.each<[string, Terms, number, [step: Step, money: number, card?: number][]]>([
  ['what was sold on credit isn\'t paid by a correction', walkIn, 139,
    [[paying(0), 0], [goods(145), 0]]],
  ['a part payment is lowered only while less is due', walkIn, 683,
    [[paying(300), 300], [goods(250), 250], [goods(400), 300]]],
  ['no key on the way to a sum cuts it', walkIn, 100,
    [[paying(20), 20], [agreed(9), 9], [agreed(95), 20]]],
  ['who pays just what is due goes on doing so', walkIn, 100,
    [[paying(100), 100], [goods(60), 60], [goods(140), 140]]],
  ['what is typed above it stands, to be refused, until less is due', walkIn, 100,
    [[paying(120), 120], [remark, 120], [agreed(110), 120], [agreed(90), 90]]],
  ['a return gives back what was typed', { ...walkIn, isReturn: true }, 100,
    [[paying(50), 50], [goods(30), 30], [goods(80), 50], [paying(80), 80], [goods(20), 20]]],
  ['nothing is received, and the card pays what was typed for it', termsOf(rich, { defaultReceive: true }), 100,
    [[remark, 0, 0], [byCard(40), 0, 40], [remark, 0, 40]]],
  ['who pays with the card only, and says so, pays what is added', termsOf(rich), 100,
    [[paying(0), 0, 98], [byCard(50), 48, 50]]],
  ['reserved goods are paid in money first', termsOf(rich, { deposit: 0 }), 100,
    [[remark, 0, 98], [paying(20), 20, 78], [agreed(9), 9, 0], [agreed(95), 20, 75], [byCard(40), 20, 40]]],
  ['what a deposit pays is no money', termsOf(rich, { deposit: 50 }), 50,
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
  ['several share it by quantity, and the last takes the odd cent', 10, [1, 1, 1], [3.33, 3.33, 3.34]],
  ['a cent goes to one of them', 0.01, [1, 2, 1], [0, 0.01, 0]],
  ['reserved goods without a price are a gift', 50, [2], [0], { deposit: 0 }],
])('a sum typed for goods without a price is their price: %s', (_, sum, counts, shares, more) => {
  const terms = { ...walkIn, ...more }
  const free = withItemsForCustomer(newGoodsForm(), counts.map(count => ({ ...lineOf(0), count })), terms)
  const priced = remark(spreadTypedSum(agreed(sum)(agreed(5)(free, terms), terms), terms), terms)
  expect(priced).toMatchObject({ amountReceivable: sum, items: shares.map(goodsMoney => ({ goodsMoney })) })
})

const roundedOff = withReceivable(bill(100, walkIn), 99, walkIn)
const halfPrice = withRate(bill(100, walkIn), 50, walkIn)
const tea = lineOf(100)
const cup = { ...lineOf(90), ProductID: 2 }

test.each<[string, GoodsForm, BillLine[], Terms, number, number]>([
  ['further goods end a sum that was rounded off', roundedOff,
    [tea, cup], walkIn, 100, 190],
  ['so do more of the same', roundedOff,
    [{ ...tea, count: 2, goodsMoney: 200 }], walkIn, 100, 200],
  ['others in place of those at half price cost what they cost', halfPrice,
    [cup], walkIn, 100, 90],
  ['also once the bill was emptied', withLines(halfPrice, [], walkIn),
    [cup], walkIn, 100, 90],
  ['a member goes on at the rate of his level', withRate(bill(100, termsOf(member())), 50, termsOf(member())),
    [tea, cup], termsOf(member()), 95, 180.5],
  ['goods that are struck out in the picker leave the rate', withRate(withCart(bill(100, walkIn), [tea, cup], walkIn), 50, walkIn),
    [tea], walkIn, 50, 50],
  ['a picker that changes nothing leaves it too', halfPrice,
    [tea], walkIn, 50, 50],
])('%s', (_, form, items, terms, discountRate, amountReceivable) =>
  expect(withCart(form, items, terms)).toMatchObject({
    discountRate,
    amountReceivable,
    realIncome: amountReceivable - withCart(form, items, terms).memberDebit,
  }))

test('what is left of a discounted bill keeps its rate, whoever gave it', () =>
  expect(withLines(withRate(bill(200, walkIn), 90, walkIn), [lineOf(150)], walkIn))
    .toMatchObject({ discountRate: 90, amountReceivable: 135, realIncome: 135 }))

test.each<[string, Partial<ChosenCustomer>, Partial<MemberSetting>, number, number[], boolean?]>([
  ['whole money units, within what one sale may use', { MemberPoints: 1000, CardBalance: 100 }, {},
    392, [196, 0.5, 0]],
  ['a multiple of what buys one unit', { MemberPoints: 301, CardBalance: 100 }, {},
    300, [150, 46.5, 0]],
  ['the card reaches only so far', { MemberPoints: 301, CardBalance: 20 }, {},
    300, [150, 20, 26.5]],
  ['never more than one sale may use, however many there are', { MemberPoints: 390, CardBalance: 0 }, { PointMax: 101 },
    100, [50, 0, 146.5]],
  ['to the cent where a saved sale is edited', { MemberPoints: 1000, CardBalance: 100 }, {},
    393, [196.5, 0, 0], true],
  ['none where more were spent than there are', { MemberPoints: -12, CardBalance: 0 }, {},
    0, [0, 0, 196.5]],
  ['none where a sale may use none', { MemberPoints: 1000, CardBalance: 0 }, { PointMax: 0 },
    0, [0, 0, 196.5]],
])('points pay %s', (_, customer, setting, pointDebit, paid, exactPoints = false) => {
  const terms = termsOf(member({ ...customer, MemberLevel: 1 }), {
    exactPoints,
    memberSetting: { ...memberSetting, DiscountLevel1: 10, ...setting },
  })
  const form = withPoints(bill(196.5, terms), true, terms)
  expect([form.pointDebit, form.Point, paidBy(form)]).toEqual([pointDebit, 0, paid])
  expect(unpaidGoodsAmount(form)).toBe(0)
})

test('after a refusal only what card and points no longer hold is paid otherwise', () => {
  const terms = termsOf(member({ CardBalance: 50, MemberPoints: -12 }))
  const onCredit = withIncome(withCard(bill(200, terms), 50, terms), 0, terms)
  expect(withPaymentsInBalance(onCredit, terms)).toBe(onCredit)
  expect(paidBy(withPaymentsInBalance(onCredit, termsOf(member({ CardBalance: 30 }))))).toEqual([0, 30, 0])
  const beyond = withCard(bill(200, terms), 80, terms)
  expect(withPaymentsInBalance(beyond, terms)).toBe(beyond)
  const unpaid = { ...onCredit, memberDebit: 0 }
  expect(withPaymentsInBalance(unpaid, termsOf(member({ CardBalance: -5, MemberPoints: -12 })))).toBe(unpaid)
  const rich = termsOf(member({ CardBalance: 200, MemberPoints: 100 }))
  const byBoth = withCard(withPoints(bill(100, rich), true, rich), 10, rich)
  expect([byBoth, withPaymentsInBalance(byBoth, termsOf(member({ CardBalance: 200 })))].map(paidBy)).toEqual([[50, 10, 35], [0, 10, 85]])
})

const reserved = (sum: number, deposit: number, customer: Partial<ChosenCustomer> = {}, setting: Partial<MemberSetting> = {}) => {
  const terms = termsOf(member({ CardBalance: 0, ...customer }), {
    deposit,
    memberSetting: { ...memberSetting, DiscountLevel2: 10, PointPay: 100, ...setting },
  })
  return { terms, form: allocatePayments(bill(sum, terms), terms) }
}

test.each<[string, number, number, Partial<ChosenCustomer>, (form: GoodsForm, terms: Terms) => GoodsForm, Partial<GoodsForm>, number]>([
  ['by a deposit that covers them', 40, 50, {},
    form => form, { EarnestPay: 40, memberDebit: 0, realIncome: 0 }, 40],
  ['by the card, for what the deposit leaves', 100, 40, { CardBalance: 200 },
    form => form, { EarnestPay: 40, memberDebit: 60, Point: 60 }, 100],
  ['in money as it is typed only', 100, 40, { CardBalance: 10 },
    form => form, { memberDebit: 10, realIncome: 0 }, 50],
  ['by points, within what the customer has', 70, 40, { MemberPoints: 1250 },
    (form, terms) => withPoints(form, true, terms), { pointDebit: 1200, deductibleAmount: 12, Point: 0 }, 52],
  ['by points, as many as are needed', 50, 40, { MemberPoints: 1250 },
    (form, terms) => withPoints(form, true, terms), { pointDebit: 1000, deductibleAmount: 10 }, 50],
  ['by points for what money has not paid', 100, 40, { MemberPoints: 9000 },
    (form, terms) => withPoints(withIncome(form, 50, terms), true, terms), { pointDebit: 1000, deductibleAmount: 10 }, 100],
  ['by no more than the card holds', 300, 0, { CardBalance: 200 },
    (form, terms) => withCard(form, 300, terms), { memberDebit: 200, Point: 200 }, 200],
  ['by the card for more, once more is due', 100, 40, { CardBalance: 200 },
    (form, terms) => withReceivable(form, 110, terms), { EarnestPay: 40, memberDebit: 70 }, 110],
  ['by the card for no more than is due, once less is', 100, 40, { CardBalance: 200 },
    (form, terms) => withReceivable(form, 90, terms), { discountRate: 90, EarnestPay: 40, memberDebit: 50 }, 90],
  ['as before, but never more by the deposit than is due', 200, 180, {},
    (form, terms) => withRate(form, 85, terms), { amountReceivable: 170, EarnestPay: 170 }, 170],
])('reserved goods are paid %s', (_, sum, deposit, customer, change, expected, paid) => {
  const { form, terms } = reserved(sum, deposit, customer)
  const changed = change(form, terms)
  expect(changed).toMatchObject(expected)
  expect(paidAmount(changed)).toBe(paid)
})

test.each([
  ['all of it was on credit', member(), 0, { name: '本单实退', amount: 0, lowers: 257 }],
  ['some of it was paid', member(), 100, { name: '本单实退', amount: 100, lowers: 157 }],
  ['all of it was paid', member(), 257, { name: '折后应退', amount: 257 }],
  ['a customer of the counter has no debt', WalkInRetailCustomer, 100, { name: '折后应退', amount: 257 }],
] as const)('a return says what it gives back, and what it takes off the debt: %s', (_, customer, back, line) => {
  const terms = termsOf(customer, { memberSetting: undefined, isReturn: true })
  expect(returnDueLine(withIncome(bill(257, terms), back, terms), { due: '折后应退', paid: '本单实退' }, customer)).toEqual(line)
})

test(
  'once the last goods are struck out that were quoted, the others cost what they do without them, but for typed and saved prices',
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
  ['the discounted amount', '折后应收', { realIncome: 60 },
    { name: '折后应收', amount: 100, owed: 40 }],
  ['what a sale comes to with its fees', '折后应收', { otherIncome: fees, realIncome: 100 },
    { name: '应收', amount: 115.4, owed: 15.4 }],
  ['what a purchase comes to with them', '折后应付', { otherIncome: fees, realIncome: 115.4 },
    { name: '应付', amount: 115.4, owed: 0 }],
  ['what an old sale comes to without what it cost the store', '折后应收', { ExpendTakenOff: 5, realIncome: 95 },
    { name: '应收', amount: 95, owed: 0 }],
  ['all that is due, though some came back', '折后应收', { returned: 30, realIncome: 60 },
    { name: '折后应收', amount: 100, owed: 10 }],
  ['what a deposit leaves to be paid', '折后应收', { otherIncome: fees, EarnestPay: 40, realIncome: 0 },
    { name: '待付款', amount: 75.4, owed: 0 }],
])('above the buttons stands %s', (_, name, paid, line) =>
  expect(dueLine({ ...bill(100, walkIn), ...paid }, name)).toEqual(line))

test('a delivery that is corrected to less than its deposit paid is settled', () =>
  expect(amountDue({ ...bill(24, walkIn), EarnestPay: 40 })).toBe(0))

test.each([
  [9.5, 95], [95, 95], [0.95, 95], [0, 100], [10, 100], [100, 100], [980, 100], [1, 10],
])('%d beside 折 means %d percent', (DiscountLevel2, rate) => {
  expect(memberRate(termsOf(member(), { memberSetting: { ...memberSetting, DiscountLevel2 } }))).toBe(rate)
})

test('where nobody pays in cents, neither a bill nor what comes back of it works out any', () => {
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

test('a remark on a saved return leaves its sum as it was, in whatever language that was saved', () => {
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
  ['a price that was mistyped and put right leaves its sum', 10,
    (form, line, terms) => withLines(withLines(form, [withGoodsMoney({ ...line, price: 50 })], terms), [line], terms)],
  ['a remark leaves the rate that was typed last', 5,
    (form, line, terms) => withLines(withRate(form, 100, terms), [{ ...line, Description: '破' }], terms)],
])('on a saved return %s', (_, TotalPriceFinal, edit) => {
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

test('goods of a sale come back for what they had brought, until a lower price or rate is typed', () => {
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
