import { expect, test } from 'vitest'
import { upsertCountedLine } from './counting.ts'
import type { CountedLine } from './goods.ts'

/** 8 were counted when the stock was 9. Two have been sold since. */
const line: CountedLine = {
  ProductID: 1, ProductName: '胶带', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count: 0, price: 0,
  depositCount: 9, realCount: 8, countedAt: 1, cost: 2, profitLossCount: '-1', profitLossPrice: '-2.00',
}

test.each<[string, Partial<CountedLine>, string]>([
  ['a remark leaves the difference that was counted', { Description: '受潮' }, '-1'],
  ['another count goes by the books of today', { countedAt: 2 }, '1'],
])('a counted line that is opened again: %s', (_, changed, profitLossCount) => {
  expect(upsertCountedLine([line], { ...line, depositCount: 7, ...changed })).toMatchObject([{ ...changed, profitLossCount }])
})
