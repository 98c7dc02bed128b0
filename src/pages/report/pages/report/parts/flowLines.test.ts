/*
 * Passes three variants of one row to `toFlowLines` and compares the values derived from them.
 */
import { expect, test } from 'vitest'
import { toFlowLines } from './flowLines.ts'

test('the documents of a product are sorted by day, and returns are negative whatever sign the server sends', () => {
  const row = {
    Date: 20240516, OrderID: 7, OrderProductID: 70001, Name: '张三', Spec: '', SalesCount: 2, Price: 10,
    TotalPrice: 20, TotalPriceFinal: 18, IsReturn: 0, UnitID: 1,
  } as const
  // The second row has positive figures and the third negative ones, but both are returns and end
  // up negative. Rows of the same day keep their order.
  const lines = toFlowLines([
    row,
    { ...row, Date: 20240515, IsReturn: 1 },
    { ...row, OrderID: 8, SalesCount: -1, TotalPriceFinal: -9, IsReturn: 1 },
  ], ['XSD', 'XTD'], () => '瓶')
  expect(lines.map(({ day, code, sum, amount, discount, final }) => [day, code, sum, amount, discount, final])).toEqual([
    [20240515, 'XTD7', '￥10.00*-2.00瓶', -20, -2, -18],
    [20240516, 'XSD7', '￥10.00*2.00瓶', 20, 2, 18],
    [20240516, 'XTD8', '￥10.00*-1.00瓶', -10, -1, -9],
  ])
})
