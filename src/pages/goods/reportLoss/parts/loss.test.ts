import { expect, test } from 'vitest'
import { lossRefusal } from './loss.ts'

test.each([
  [undefined, 1, '请输入报损数量'],
  [0, 1, '报损数量不能为0'],
  [20, 0, '请选择报损理由'],
  [13.01, 1, '报损数量不能大于库存数量'],
  [13, 1, undefined],
])('of 13 pieces, %s are lost for reason %i', (count, ScrapTypeID, refusal) => {
  expect(lossRefusal({ count, ScrapTypeID, OptionalDate: '' }, { Amount: 13 })).toBe(refusal)
})
