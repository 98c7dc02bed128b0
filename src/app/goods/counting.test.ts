import { expect, test } from 'vitest'
import { counting, differences, withLine } from './counting.ts'

const goods = (ProductID: number, Amount: number, UnitCost: number) =>
  ({ ProductID, Amount, UnitCost, ProductName: '酱油', ProductPic: '', BarCode: '', Spec: '', UnitID: 1 })

test('what was counted differs from the books in pieces and in money; a second count corrects the first', () => {
  const first = withLine([], { ...counting(goods(1, 10, 2.5), '瓶', []), realCount: 8 })
  const both = withLine(first, { ...counting(goods(2, 0.3, 0.1), '斤', first), realCount: 0.1 })
  expect(both).toMatchObject([{ depositCount: 10, profitLossCount: '-2', profitLossPrice: '-5.00' }, { profitLossCount: '-0.2', profitLossPrice: '-0.02' }])
  expect(differences(both)).toEqual({ count: -2.2, money: -5.02 })

  const again = counting(goods(1, 10, 2.5), '瓶', both)
  expect(again.realCount).toBe(8)
  expect(differences(withLine(both, { ...again, realCount: 11 }))).toEqual({ count: 0.8, money: 2.48 })
})
