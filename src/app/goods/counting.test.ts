import { expect, test } from 'vitest'
import { upsertCountedLine } from './counting.ts'
import type { CountedLine } from './goods.ts'

/** 8 were counted when the stock was 9. Two have been sold since. */
const line: CountedLine = {
  ProductID: 1, ProductName: '胶带', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count: 0, price: 0,
  depositCount: 9, realCount: 8, countedAt: 1, cost: 2, profitLossCount: '-1', profitLossPrice: '-2.00',
}

test.each<[string, Partial<CountedLine>, string]>([
  ['a new remark leaves the difference as it was counted', { Description: '受潮' }, '-1'],
  ['a new count is compared with the current stock', { countedAt: 2 }, '1'],
])('a line of a stock check that is edited after the stock has changed: %s', (_, changed, profitLossCount) => {
  expect(upsertCountedLine([line], { ...line, depositCount: 7, ...changed })).toMatchObject([{ ...changed, profitLossCount }])
})
