import { expect, test } from 'vitest'
import { askedDays } from './reportPeriod.ts'

test.for([
  ['this month is asked to its end', 3, '2026-02-01', '2026-02-14', {}, '2026-02-01 2026-02-28'],
  ['so is this year', 4, '2026-01-01', '2026-12-25', {}, '2026-01-01 2026-12-31'],
  ['a year in months stays one', 4, '2026-01', '2026-12', {}, '2026-01 2026-12'],
  ['days chosen by hand', -1, '2026-11-29', '2026-12-05', {}, '2026-11-29 2026-12-05'],
  ['days of two months, told by months', -1, '2026-11-29', '2026-12-05', { isWhole: true }, '2026-11 2026-12'],
  ['a day up to a month', -1, '2024-01-15', '2024-02', { isFilled: true }, '2024-01-15 2024-02-29'],
  ['a month up to a day', -1, '2024-01', '2024-02-03', { isFilled: true }, '2024-01-01 2024-02-03'],
] as const)('%s', ([, kind, startDate, endDate, ways, asked]) => {
  expect(Object.values(askedDays({ kind, startDate, endDate }, ways)).join(' ')).toBe(asked)
})
