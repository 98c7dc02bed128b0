import { expect, test } from 'vitest'
import { requestedDays } from './reportPeriod.ts'

test.for([
  ['this month is asked to its end', 3, '2028-02-01', '2028-02-14', '2028-02-29'],
  ['so is this year', 4, '2026-01-01', '2026-11-25', '2026-11-30'],
  ['a week ends today', 2, '2026-12-28', '2027-01-01', '2027-01-01'],
  ['days that were chosen are those that are asked for', -1, '2026-11-29', '2026-12-05', '2026-12-05'],
] as const)('%s', ([, kind, startDate, endDate, asked]) => {
  expect(requestedDays({ kind, startDate, endDate })).toEqual({ startDate, endDate: asked })
})
