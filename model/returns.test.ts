import { expect, test } from 'vitest'
import { findReturnExcess, refundFor, findExcessWithoutSale, withoutGoods, withoutReturns, returnedGoodsValue, type Returnable } from './returns.ts'
import { cents } from './rounding.ts'

const goods = (ProductID: number, Amount: number, Price: number, Spec = '') => ({ ProductID, Spec, Amount, Price })

/** A line of a sale, with its total after the discount. */
const sold = (line: ReturnType<typeof goods>, TotalPriceFinal = line.Amount * line.Price) =>
  ({ ...line, OrderProductID: 0, SoldAmount: line.Amount, TotalPriceFinal })

const sale = (TotalPriceFinal: number, paid: Partial<Returnable>): Returnable => ({
  Lines: [sold(goods(1, 10, TotalPriceFinal / 10))],
  TotalPrice: TotalPriceFinal, TotalPriceFinal, Fees: 0, Pay: 0, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0,
  ...paid,
})

test.each<[string, Returnable, number, Partial<Returnable>]>([
  ['a debt that is larger than the return only shrinks', sale(380, { Pay: 100 }), 50, { Pay: 0 }],
  ['what was paid for nothing any more goes back', sale(380, { Pay: 100 }), 300, { Pay: 20 }],
  ['never more than was paid', sale(380, { Pay: 100 }), 380, { Pay: 100 }],
  ['never more than the goods are worth', sale(100, { Pay: 130 }), 20, { Pay: 20 }],
  ['fees stay paid', sale(100, { Pay: 110, Fees: 10 }), 100, { Pay: 100 }],
  ['fees that are still owed are kept back', sale(100, { Pay: 100, Fees: 10 }), 100, { Pay: 90 }],
  ['the card comes first, then points, then money',
    sale(100, { CardPay: 30, PointPay: 40, PointTransPrice: 20, Pay: 50 }), 60,
    { CardPay: 30, PointPay: 40, PointTransPrice: 20, Pay: 10 }],
  ['some points for some of what they paid',
    sale(100, { PointPay: 200, PointTransPrice: 100 }), 25, { PointPay: 50, PointTransPrice: 25, Pay: 0 }],
  ['points that were earned go with their goods', sale(99.5, { Pay: 99.5, Point: 99 }), 50, { Pay: 50, Point: 50 }],
  ['a gift is worth nothing', { ...sale(0, {}), TotalPrice: 10 }, 0, { Pay: 0, Point: 0 }],
])('%s', (_, left, worth, back) => expect(refundFor(left, worth)).toMatchObject(back))

test('returns take from the line of the same specification first, then from that with the same price, whatever their order', () => {
  const lines = [goods(1, 2, 10), goods(1, 3, 8), goods(2, 1, 5)]
  expect(withoutGoods(lines, [goods(1, 1, 8)])).toEqual([goods(1, 2, 10), goods(1, 2, 8), goods(2, 1, 5)])
  expect(withoutGoods(lines, [goods(1, 1, 9), goods(1, 2, 10)])).toEqual([goods(1, 2, 8), goods(2, 1, 5)])
  const coats = [goods(1, 1, 900, '黑色 M'), goods(1, 1, 900, '驼色 L')]
  expect(withoutGoods(coats, [goods(1, 1, 850, '驼色 L')])).toEqual(coats.slice(0, 1))
})

test('goods are worth what they had brought, in whatever parts they come back', () => {
  const [hammer, saw, tea] = [goods(1, 1, 10), goods(2, 1, 100), goods(3, 1, 3.3333)]
  const sale99: Returnable = { ...sale(99, { Pay: 99 }), Lines: [sold(hammer, 9), sold(saw, 90)], TotalPrice: 110 }
  expect(
    [returnedGoodsValue(sale99, [hammer]), returnedGoodsValue(sale99, [saw]), returnedGoodsValue(sale99, [hammer, saw])],
  ).toEqual([9, 90, 99])

  const three = { ...sale(9.5, { Pay: 9.5 }), Lines: [sold({ ...tea, Amount: 3 }, 9.5)], TotalPrice: 10 }
  const returns: Returnable[] = []
  for (const TotalPrice of [3.33, 3.33, 3.34]) {
    const left = withoutReturns(three, returns)
    const TotalPriceFinal = returnedGoodsValue(left, [tea])
    returns.push({ ...refundFor(left, TotalPriceFinal), Lines: [sold(tea)], TotalPrice, TotalPriceFinal, Fees: 0 })
  }
  expect(returns.map(({ Pay }) => Pay)).toEqual([3.17, 3.16, 3.17])
  expect(withoutReturns(three, returns)).toMatchObject({ Lines: [], TotalPriceFinal: 0, Pay: 0 })
})

test.each<[string, number, number[], number]>([
  ['what whole sums have left over goes with the last piece', 100_000, [33_333, 33_333], 33_334],
  ['with whatever is the last, once an earlier return is corrected', 100_000, [33_333, 33_334], 33_333],
  ['where cents are paid, nothing is left over', 100, [33.33, 33.34], 33.33],
  ['but the odd cent of a return that was deleted', 100, [33.33, 33.33], 33.34],
  ['what was given back less for a broken piece stays with the store', 100, [33.33, 20], 33.33],
  ['where sums are whole too', 100_000, [33_333, 20_000], 33_333.66],
])('%s', (_, sum, given, last) => {
  const piece = goods(1, 1, cents(sum / 3))
  const three: Returnable = { ...sale(sum, { Pay: sum }), Lines: [sold({ ...piece, Amount: 3 }, sum)] }
  const left = withoutReturns(three, given.map(TotalPriceFinal => ({ ...sale(TotalPriceFinal, { Pay: TotalPriceFinal }), Lines: [piece] })))
  expect(returnedGoodsValue(left, [piece])).toBe(last)
})

test('the last goods that were paid for bring what is left over, whether or not a gift stays', () => {
  const [tile, bag] = [goods(1, 1, 33_333.33), goods(2, 1, 0)]
  const bought: Returnable = { ...sale(100_000, {}), Lines: [sold({ ...tile, Amount: 3 }, 100_000), sold(bag)] }
  const left = withoutReturns(bought, [{ ...sale(66_666, {}), Lines: [{ ...tile, Amount: 2 }] }])
  expect(returnedGoodsValue(left, [tile])).toBe(33_334)
})

const given = (
  TotalPriceFinal: number,
  paid: { Pay?: number, CardPay?: number, Point?: number } = {},
  ...Lines: ReturnType<typeof goods>[]
) => ({
  Lines: Lines.length ? Lines : [goods(1, 10, 10)],
  TotalPriceFinal, Pay: 0, CardPay: 0, PointTransPrice: 0, Point: 0,
  ...paid,
})

test.each<[string, Partial<Returnable>, ReturnType<typeof given>, string | undefined, ReturnType<typeof given>?]>([
  ['what the card paid', { CardPay: 100 }, given(100, { Pay: 100 }), '会员卡和积分支付的部分不能退现金'],
  ['what points paid', { PointPay: 40, PointTransPrice: 20, Pay: 80 }, given(100, { Pay: 80.01 }), '会员卡和积分支付的部分不能退现金'],
  ['what came in money beside them', { CardPay: 60, Pay: 40 }, given(100, { Pay: 40, CardPay: 60 }), undefined],
  ['what a receipt without its sale may have paid', { CardPay: 60 }, given(100, { Pay: 40, CardPay: 60 }), undefined],
  ['what was paid for fees', { CardPay: 100, Fees: 10, Pay: 10 }, given(100, { Pay: 10, CardPay: 90 }), undefined],
  ['with all points that it had earned', { Point: 7 }, given(100, { Point: 7 }), undefined],
  ['with more points than it had earned', { Point: 7 }, given(100, { Point: 8 }), '扣回积分不能大于该单获得的积分'],
  ['with as many points as before', { Point: 7 }, given(100, { Point: 8 }), undefined, given(100, { Point: 8 })],
  ['without points, once more were taken back than it earns by now', { Point: -2 }, given(100), undefined],
  ['as much as was given back before', { CardPay: 100 }, given(100, { Pay: 70 }), undefined, given(100, { Pay: 80 })],
])('comes back, or not: %s', (_, paid, now, excess, before) => expect(findReturnExcess(sale(100, paid), now, before)).toBe(excess))

const [cup, nail] = [goods(1, 1, 6.8), goods(2, 1, 0)]
const terms = (Price: number, ByCard: 0 | 1 = 0, IsZeroStock: 0 | 1 = 0) => [{ ProductID: 1, Price, ByCard, IsZeroStock }]

test.each<[string, ReturnType<typeof terms>, ReturnType<typeof given>, string | undefined, ReturnType<typeof given>?]>([
  ['at the price on the list', terms(6.8), given(6.8, { Pay: 6.8 }, cup), undefined],
  ['for more', terms(6.8), given(6.81, {}, cup), '退货金额超过了货品标价和客户报价，请从原销售单退货'],
  ['goods without a price', terms(6.8), given(0.01, {}, nail), '退货金额超过了货品标价和客户报价，请从原销售单退货'],
  ['with more money than they are worth', terms(6.8), given(5, { Pay: 5.01 }, cup), '退回的金额不能大于退货金额'],
  ['though a card had paid for some', terms(6.8, 1), given(6.8, { Pay: 0.01 }, cup), '客户用会员卡或积分买过这些货品，请从原销售单退货'],
  ['though a card had paid, to be owed', terms(6.8, 1), given(6.8, {}, cup), undefined],
  ['though no stock tells that they did', terms(6.8, 0, 1), given(6.8, { Pay: 0.01 }, nail, cup), '含零库存货品，不能直接退款，请从原销售单退货'],
  ['though no stock tells, to be owed', terms(6.8, 0, 1), given(6.8, {}, cup), undefined],
  ['though no stock tells, as they did before', terms(6.8, 0, 1), given(6.8, { Pay: 6 }, cup), undefined, given(6.8, { Pay: 6.8 }, cup)],
  ['where a phone rounds 35,000.50 up', terms(35_000.5), given(35_001, {}, cup), undefined],
  ['as they did before their price fell', terms(6.8), given(9, { Pay: 9 }, cup), undefined, given(9, { Pay: 9 }, cup)],
  ['for more than before', terms(6.8), given(9.01, { Pay: 9 }, cup), '退货金额超过了货品标价和客户报价，请从原销售单退货', given(9, { Pay: 9 }, cup)],
  ['others in place of dear ones', terms(6.8), given(9, {}, nail), '退货金额超过了货品标价和客户报价，请从原销售单退货', given(9, {}, cup)],
])('goods come back without their sale: %s', (_, priced, now, excess, before) => expect(findExcessWithoutSale(priced, now, before)).toBe(excess))
