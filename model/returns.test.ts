import { expect, test } from 'vitest'
import { findReturnExcess, calculateRefund, findExcessWithoutSale, remainingLines, withoutReturns, calculateReturnedValue, type Returnable } from './returns.ts'
import { cents } from './rounding.ts'

const createLine = (ProductID: number, Amount: number, Price: number, Spec = '') => ({ ProductID, Spec, Amount, Price })

/** A line of a sale, with its total after the discount. */
const createSoldLine = (line: ReturnType<typeof createLine>, TotalPriceFinal = line.Amount * line.Price) =>
  ({ ...line, OrderProductID: 0, SoldAmount: line.Amount, TotalPriceFinal })

const createSale = (TotalPriceFinal: number, paid: Partial<Returnable>): Returnable => ({
  Lines: [createSoldLine(createLine(1, 10, TotalPriceFinal / 10))],
  TotalPrice: TotalPriceFinal, TotalPriceFinal, Fees: 0, Pay: 0, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0,
  ...paid,
})

test.each<[string, Returnable, number, Partial<Returnable>]>([
  ['a return worth less than the unpaid amount of its sale refunds nothing', createSale(380, { Pay: 100 }), 50, { Pay: 0 }],
  ['a return worth more than the unpaid amount of its sale refunds the difference', createSale(380, { Pay: 100 }), 300, { Pay: 20 }],
  ['the return of all products of a partly paid sale refunds only what was paid', createSale(380, { Pay: 100 }), 380, { Pay: 100 }],
  ['a return from an overpaid sale refunds only the value of the returned products', createSale(100, { Pay: 130 }), 20, { Pay: 20 }],
  ['the return of all products doesn\'t refund the extra fees that the customer paid', createSale(100, { Pay: 110, Fees: 10 }), 100, { Pay: 100 }],
  ['if the extra fees of a sale are unpaid, they are deducted from the refund for its products', createSale(100, { Pay: 100, Fees: 10 }), 100, { Pay: 90 }],
  ['the refund for a sale paid by card, points and money goes to the card first, then to points, and the rest is in money',
    createSale(100, { CardPay: 30, PointPay: 40, PointTransPrice: 20, Pay: 50 }), 60,
    { CardPay: 30, PointPay: 40, PointTransPrice: 20, Pay: 10 }],
  ['the return of a quarter of a sale gives back a quarter of the points with which the customer paid',
    createSale(100, { PointPay: 200, PointTransPrice: 100 }), 25, { PointPay: 50, PointTransPrice: 25, Pay: 0 }],
  ['the return of half of a sale takes back half of the points that the customer earned with it, rounded up', createSale(99.5, { Pay: 99.5, Point: 99 }), 50, { Pay: 50, Point: 50 }],
  ['the return of a gift refunds nothing and takes back no points', { ...createSale(0, {}), TotalPrice: 10 }, 0, { Pay: 0, Point: 0 }],
])('%s', (_, left, worth, back) => expect(calculateRefund(left, worth)).toMatchObject(back))

test('returned products are subtracted from the sale line with the same size first, then from the one with the same price, in whatever order they are returned', () => {
  const lines = [createLine(1, 2, 10), createLine(1, 3, 8), createLine(2, 1, 5)]
  expect(remainingLines(lines, [createLine(1, 1, 8)])).toEqual([createLine(1, 2, 10), createLine(1, 2, 8), createLine(2, 1, 5)])
  expect(remainingLines(lines, [createLine(1, 1, 9), createLine(1, 2, 10)])).toEqual([createLine(1, 2, 8), createLine(2, 1, 5)])
  const coats = [createLine(1, 1, 900, '黑色 M'), createLine(1, 1, 900, '驼色 L')]
  expect(remainingLines(coats, [createLine(1, 1, 850, '驼色 L')])).toEqual(coats.slice(0, 1))
})

test('the products of a sale refund the same total whether they are returned one by one or all at once', () => {
  const [hammer, saw, tea] = [createLine(1, 1, 10), createLine(2, 1, 100), createLine(3, 1, 3.3333)]
  const sale99: Returnable = {
    ...createSale(99, { Pay: 99 }), Lines: [createSoldLine(hammer, 9), createSoldLine(saw, 90)], TotalPrice: 110,
  }
  expect(
    [calculateReturnedValue(sale99, [hammer]), calculateReturnedValue(sale99, [saw]), calculateReturnedValue(sale99, [hammer, saw])],
  ).toEqual([9, 90, 99])

  const three = { ...createSale(9.5, { Pay: 9.5 }), Lines: [createSoldLine({ ...tea, Amount: 3 }, 9.5)], TotalPrice: 10 }
  const returns: Returnable[] = []
  for (const TotalPrice of [3.33, 3.33, 3.34]) {
    const left = withoutReturns(three, returns)
    const TotalPriceFinal = calculateReturnedValue(left, [tea])
    returns.push({ ...calculateRefund(left, TotalPriceFinal), Lines: [createSoldLine(tea)], TotalPrice, TotalPriceFinal, Fees: 0 })
  }
  expect(returns.map(({ Pay }) => Pay)).toEqual([3.17, 3.16, 3.17])
  expect(withoutReturns(three, returns)).toMatchObject({ Lines: [], TotalPriceFinal: 0, Pay: 0 })
})

test.each<[string, number, number[], number]>([
  ['if three pieces cost 100,000 and two returns were worth 33,333 each, the last one is worth 33,334', 100_000, [33_333, 33_333], 33_334],
  ['if three pieces cost 100,000 and two returns were worth 33,333 and 33,334, the last one is worth 33,333', 100_000, [33_333, 33_334], 33_333],
  ['if three pieces cost 100 and two returns were worth 33.33 and 33.34, the last one is worth 33.33', 100, [33.33, 33.34], 33.33],
  ['if three pieces cost 100 and two returns were worth 33.33 each, the last one is worth 33.34', 100, [33.33, 33.33], 33.34],
  ['if three pieces cost 100 and an earlier return was lowered by 13.33 for damage, the last one is still worth 33.33', 100, [33.33, 20], 33.33],
  ['the last return gets the rounding difference of earlier returns, but not what was deducted from them for damage', 100_000, [33_333, 20_000], 33_333.66],
])('%s', (_, sum, given, last) => {
  const piece = createLine(1, 1, cents(sum / 3))
  const three: Returnable = { ...createSale(sum, { Pay: sum }), Lines: [createSoldLine({ ...piece, Amount: 3 }, sum)] }
  const left = withoutReturns(
    three,
    given.map(TotalPriceFinal => ({ ...createSale(TotalPriceFinal, { Pay: TotalPriceFinal }), Lines: [piece] })),
  )
  expect(calculateReturnedValue(left, [piece])).toBe(last)
})

test('the return of the last paid product gets the rounding difference of earlier returns, even if the customer keeps a gift from the same sale', () => {
  const [tile, bag] = [createLine(1, 1, 33_333.33), createLine(2, 1, 0)]
  const bought: Returnable = { ...createSale(100_000, {}), Lines: [createSoldLine({ ...tile, Amount: 3 }, 100_000), createSoldLine(bag)] }
  const left = withoutReturns(bought, [{ ...createSale(66_666, {}), Lines: [{ ...tile, Amount: 2 }] }])
  expect(calculateReturnedValue(left, [tile])).toBe(33_334)
})

const createReturn = (
  TotalPriceFinal: number,
  paid: { Pay?: number, CardPay?: number, Point?: number } = {},
  ...Lines: ReturnType<typeof createLine>[]
) => ({
  Lines: Lines.length ? Lines : [createLine(1, 10, 10)],
  TotalPriceFinal, Pay: 0, CardPay: 0, PointTransPrice: 0, Point: 0,
  ...paid,
})

test.each<[string, Partial<Returnable>, ReturnType<typeof createReturn>, string | undefined, ReturnType<typeof createReturn>?]>([
  ['a refund in money is refused if a card paid for the sale', { CardPay: 100 }, createReturn(100, { Pay: 100 }), '会员卡和积分支付的部分不能退现金'],
  ['a refund in money is refused for the part that points paid', { PointPay: 40, PointTransPrice: 20, Pay: 80 }, createReturn(100, { Pay: 80.01 }), '会员卡和积分支付的部分不能退现金'],
  ['a refund of 60 to the card and 40 in money is accepted if the sale was paid with 60 by card and 40 in money', { CardPay: 60, Pay: 40 }, createReturn(100, { Pay: 40, CardPay: 60 }), undefined],
  ['a refund in money is accepted for the unpaid part of a sale: a receipt that isn\'t linked to it may have paid it', { CardPay: 60 }, createReturn(100, { Pay: 40, CardPay: 60 }), undefined],
  ['a refund in money is accepted up to the amount that was paid in money, even if the extra fees were paid with it', { CardPay: 100, Fees: 10, Pay: 10 }, createReturn(100, { Pay: 10, CardPay: 90 }), undefined],
  ['a return may take back all points that the sale had earned', { Point: 7 }, createReturn(100, { Point: 7 }), undefined],
  ['a return that takes back more points than the sale had earned is refused', { Point: 7 }, createReturn(100, { Point: 8 }), '扣回积分不能大于该单获得的积分'],
  ['an edited return may take back as many points as before, even if these are too many', { Point: 7 }, createReturn(100, { Point: 8 }), undefined, createReturn(100, { Point: 8 })],
  ['a return that takes back no points is accepted, even if earlier returns took back more points than the sale had earned', { Point: -2 }, createReturn(100), undefined],
  ['an edited return may refund less money than before, even if this is still too much', { CardPay: 100 }, createReturn(100, { Pay: 70 }), undefined, createReturn(100, { Pay: 80 })],
])('%s', (_, paid, now, excess, before) => expect(findReturnExcess(createSale(100, paid), now, before)).toBe(excess))

const [cup, nail] = [createLine(1, 1, 6.8), createLine(2, 1, 0)]
const createTerms = (Price: number, ByCard: 0 | 1 = 0, IsZeroStock: 0 | 1 = 0) => [{ ProductID: 1, Price, ByCard, IsZeroStock }]

test.each<[string, ReturnType<typeof createTerms>, ReturnType<typeof createReturn>, string | undefined, ReturnType<typeof createReturn>?]>([
  ['accepted at the list price', createTerms(6.8), createReturn(6.8, { Pay: 6.8 }, cup), undefined],
  ['refused above the list price', createTerms(6.8), createReturn(6.81, {}, cup), '退货金额超过了货品标价和客户报价，请从原销售单退货'],
  ['refused with a value above 0 for a product that has neither a list price nor a quote', createTerms(6.8), createReturn(0.01, {}, nail), '退货金额超过了货品标价和客户报价，请从原销售单退货'],
  ['refused if the refund is higher than the value of the return', createTerms(6.8), createReturn(5, { Pay: 5.01 }, cup), '退回的金额不能大于退货金额'],
  ['refused with a refund in money if the customer has bought these products by card before', createTerms(6.8, 1), createReturn(6.8, { Pay: 0.01 }, cup), '客户用会员卡或积分买过这些货品，请从原销售单退货'],
  ['accepted if nothing is refunded, even if the customer has bought these products by card before', createTerms(6.8, 1), createReturn(6.8, {}, cup), undefined],
  ['refused with a refund in money for products without stock tracking', createTerms(6.8, 0, 1), createReturn(6.8, { Pay: 0.01 }, nail, cup), '含零库存货品，不能直接退款，请从原销售单退货'],
  ['accepted for products without stock tracking if nothing is refunded', createTerms(6.8, 0, 1), createReturn(6.8, {}, cup), undefined],
  ['accepted with a lower refund than before the edit for products without stock tracking', createTerms(6.8, 0, 1), createReturn(6.8, { Pay: 6 }, cup), undefined, createReturn(6.8, { Pay: 6.8 }, cup)],
  ['accepted with 35,001 for a list price of 35,000.50, since phones may round large amounts', createTerms(35_000.5), createReturn(35_001, {}, cup), undefined],
  ['accepted with the same amount as before the edit if the price has fallen since', createTerms(6.8), createReturn(9, { Pay: 9 }, cup), undefined, createReturn(9, { Pay: 9 }, cup)],
  ['refused if an edit raises an amount that was already above the list price', createTerms(6.8), createReturn(9.01, { Pay: 9 }, cup), '退货金额超过了货品标价和客户报价，请从原销售单退货', createReturn(9, { Pay: 9 }, cup)],
  ['refused if an edit replaces expensive products by cheap ones for the same amount', createTerms(6.8), createReturn(9, {}, nail), '退货金额超过了货品标价和客户报价，请从原销售单退货', createReturn(9, {}, cup)],
])('a return that isn\'t linked to a sale is %s', (_, priced, now, excess, before) => expect(findExcessWithoutSale(priced, now, before)).toBe(excess))
