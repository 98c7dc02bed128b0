/*
 * Checks that a quick range is worked out from the store's current day.
 */
import { expect, test, vi } from 'vitest'
import { setShopTimeZone } from '#src/utils/dates.ts'
import { withCurrentDays } from './dateRanges.ts'

test('the date range "this year" follows the time zone of the store, not that of the phone', () => {
  // At this moment it is already 02:00 on 1 January 2025 in Kiritimati, which is 14 hours ahead of
  // UTC.
  vi.useFakeTimers({ now: new Date('2024-12-31T12:00:00Z') })
  setShopTimeZone('Pacific/Kiritimati')
  expect(withCurrentDays({ kind: 4, startDate: '', endDate: '' })).toMatchObject({ startDate: '2025-01-01', endDate: '2025-12-31' })
  setShopTimeZone('')
  vi.useRealTimers()
})
