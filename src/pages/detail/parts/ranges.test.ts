import { expect, test, vi } from 'vitest'
import { followShop } from '#src/utils/dates.ts'
import { rangeToday } from './ranges.ts'

test('the year of a list is that of the shop, wherever the phone is', () => {
  vi.useFakeTimers({ now: new Date('2024-12-31T12:00:00Z') })
  followShop('Pacific/Kiritimati')
  expect(rangeToday({ kind: 4, startDate: '', endDate: '' })).toMatchObject({ startDate: '2025-01-01', endDate: '2025-12-31' })
  followShop('')
  vi.useRealTimers()
})
