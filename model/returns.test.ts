import { expect, test } from 'vitest'
import { goesBack, withoutGoods, withoutReturns, worthOf, type Returnable } from './returns.ts'

const goods = (ProductID: number, Amount: number, Price: number, Spec = '') => ({ ProductID, Spec, Amount, Price })

/** Lines of a sale, with what they had brought. */
const sold = (line: ReturnType<typeof goods>, TotalPriceFinal = line.Amount * line.Price) => ({ ...line, OrderProductID: 0, SoldAmount: line.Amount, TotalPriceFinal })

const sale = (TotalPriceFinal: number, paid: Partial<Returnable>): Returnable =>
  ({ Lines: [sold(goods(1, 10, TotalPriceFinal / 10))], TotalPrice: TotalPriceFinal, TotalPriceFinal, Fees: 0, Pay: 0, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0, ...paid })

test.each<[string, Returnable, number, Partial<Returnable>]>([
  ['a debt that is larger than the return only shrinks', sale(380, { Pay: 100 }), 50, { Pay: 0 }],
  ['what was paid for nothing any more goes back', sale(380, { Pay: 100 }), 300, { Pay: 20 }],
  ['never more than was paid', sale(380, { Pay: 100 }), 380, { Pay: 100 }],
  ['never more than the goods are worth', sale(100, { Pay: 130 }), 20, { Pay: 20 }],
  ['fees stay paid', sale(100, { Pay: 110, Fees: 10 }), 100, { Pay: 100 }],
  ['fees that are still owed are kept back', sale(100, { Pay: 100, Fees: 10 }), 100, { Pay: 90 }],
  ['the card comes first, then points, then money', sale(100, { CardPay: 30, PointPay: 40, PointTransPrice: 20, Pay: 50 }), 60, { CardPay: 30, PointPay: 40, PointTransPrice: 20, Pay: 10 }],
  ['some points for some of what they paid', sale(100, { PointPay: 200, PointTransPrice: 100 }), 25, { PointPay: 50, PointTransPrice: 25, Pay: 0 }],
  ['points that were earned go with their goods', sale(99.5, { Pay: 99.5, Point: 99 }), 50, { Pay: 50, Point: 50 }],
  ['a gift is worth nothing', { ...sale(0, {}), TotalPrice: 10 }, 0, { Pay: 0, Point: 0 }],
])('%s', (_, left, worth, back) => expect(goesBack(left, worth)).toMatchObject(back))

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
  expect([worthOf(sale99, [hammer]), worthOf(sale99, [saw]), worthOf(sale99, [hammer, saw])]).toEqual([9, 90, 99])

  const three = { ...sale(9.5, { Pay: 9.5 }), Lines: [sold({ ...tea, Amount: 3 }, 9.5)], TotalPrice: 10 }
  const returns: Returnable[] = []
  for (const TotalPrice of [3.33, 3.33, 3.34]) {
    const left = withoutReturns(three, returns)
    const TotalPriceFinal = worthOf(left, [tea])
    returns.push({ ...goesBack(left, TotalPriceFinal), Lines: [sold(tea)], TotalPrice, TotalPriceFinal, Fees: 0 })
  }
  expect(returns.map(({ Pay }) => Pay)).toEqual([3.17, 3.16, 3.17])
  expect(withoutReturns(three, returns)).toMatchObject({ Lines: [], TotalPriceFinal: 0, Pay: 0 })
})
