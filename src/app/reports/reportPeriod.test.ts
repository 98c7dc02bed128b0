import { expect, test } from 'vitest'
import { requestedDays } from './reportPeriod.ts'

test.for([
  ['this month includes its remaining days', 3, '2028-02-01', '2028-02-14', '2028-02-29'],
  ['this year includes the remaining days of the current month', 4, '2026-01-01', '2026-11-25', '2026-11-30'],
  ['this week ends today', 2, '2026-12-28', '2027-01-01', '2027-01-01'],
  ['days chosen by hand has exactly these days', -1, '2026-11-29', '2026-12-05', '2026-12-05'],
] as const)('a report of %s', ([, kind, startDate, endDate, asked]) => {
  expect(requestedDays({ kind, startDate, endDate })).toEqual({ startDate, endDate: asked })
})
