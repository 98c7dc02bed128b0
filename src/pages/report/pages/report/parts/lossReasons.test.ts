/*
 * Checks how the losses of two months are merged by reason and sorted, including reasons that
 * occur in only one of the months.
 */
import { expect, test } from 'vitest'
import { compareLossReasons } from './lossReasons.ts'

test('the reasons for losses in a month are compared with the month before, and the largest comes first', () => {
  const types = ['过期', '破损', '变质', '丢失'].map((ScrapTypeName, index) => ({ ScrapTypeID: index + 1, ScrapTypeName }))
  const lost = (ScrapTypeID: number, ScrapCount: number, LossMoney: number) => ({ ScrapTypeID, ScrapCount, LossMoney })
  // Reasons 1 and 4 tie at 5, so the lower id goes first. Reason 3 has only an earlier row, which
  // supplies its count of 7.
  expect(compareLossReasons(types, [lost(4, 1, 5), lost(2, 4, 10), lost(1, 1, 5)], [lost(3, 7, 9), lost(2, 2, 3.3)], 'LossMoney')).toEqual([
    { id: 2, name: '破损', ScrapCount: 4, now: 10, before: 3.3 },
    { id: 1, name: '过期', ScrapCount: 1, now: 5, before: 0 },
    { id: 4, name: '丢失', ScrapCount: 1, now: 5, before: 0 },
    { id: 3, name: '变质', ScrapCount: 7, now: 0, before: 9 },
  ])
})
