import { expect, test } from 'vitest'
import { goesBack, returnRate, withoutGoods, withoutReturns, type Returnable } from './returns.ts'

const goods = (ProductID: number, Amount: number, Price: number) => ({ OrderProductID: 0, ProductID, Amount, Price })

const sale = (TotalPriceFinal: number, paid: Partial<Returnable>): Returnable =>
  ({ Lines: [goods(1, 10, TotalPriceFinal / 10)], TotalPrice: TotalPriceFinal, TotalPriceFinal, Fees: 0, Pay: 0, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0, ...paid })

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

test('returns take from the line with the same price first, whatever their order', () => {
  const sold = [goods(1, 2, 10), goods(1, 3, 8), goods(2, 1, 5)]
  expect(withoutGoods(sold, [goods(1, 1, 8)])).toEqual([goods(1, 2, 10), goods(1, 2, 8), goods(2, 1, 5)])
  expect(withoutGoods(sold, [goods(1, 1, 9), goods(1, 2, 10)])).toEqual([goods(1, 2, 8), goods(2, 1, 5)])
})

test('goods that come back one by one give back what was paid for all, to the cent', () => {
  const sold = { ...sale(9.5, { Pay: 9.5 }), Lines: [goods(1, 3, 3.3333)], TotalPrice: 10 }
  const returns: Returnable[] = []
  for (const TotalPrice of [3.33, 3.33, 3.34]) {
    const left = withoutReturns(sold, returns)
    const TotalPriceFinal = Math.round(TotalPrice * returnRate(left)) / 100
    returns.push({ ...goesBack(left, TotalPriceFinal), Lines: [goods(1, 1, 3.3333)], TotalPrice, TotalPriceFinal, Fees: 0 })
  }
  expect(withoutReturns(sold, returns)).toMatchObject({ Lines: [], TotalPriceFinal: 0, Pay: 0 })
})
