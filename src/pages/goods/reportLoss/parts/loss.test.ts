import { expect, test } from 'vitest'
import { lossRefusal } from './loss.ts'

test.each([
  ['', 1, '请输入报损数量'],
  ['.', 1, '请输入报损数量'],
  ['00', 1, '报损数量不能为0'],
  ['0.004', 1, '报损数量不能为0'],
  ['20', 0, '请选择报损理由'],
  ['13.005', 1, '报损数量不能大于库存数量'],
  ['13.004', 1, undefined],
])('of 13 pieces, "%s" are lost for reason %i', (count, ScrapTypeID, refusal) => {
  expect(lossRefusal({ count, ScrapTypeID, OptionalDate: '' }, { Amount: 13 })).toBe(refusal)
})
