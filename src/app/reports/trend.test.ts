import { expect, test } from 'vitest'
import { buildTrend } from './trend.ts'

const sold = (...rows: [Date: number, Price: number][]) => rows.map(([Date, Price]) => ({ Date, Price }))

test.for([
  ['a week', '2026-12-21', '2026-12-25', sold([20261222, 50], [20261224, -10]),
    '12/21 0, 12/22 50, 12/23 0, 12/24 -10, 12/25 0', '12月25日'],
  ['what is dated ahead', '2026-12-24', '2026-12-25', sold([20261227, 5]),
    '12/24 0, 12/25 0, 12/26 0, 12/27 5', '12月25日'],
  ['days of a past month', '2026-02-24', '2026-02-28', sold([20260228, 7]),
    '02/24 0, 02/25 0, 02/26 0, 02/27 0, 02/28 7', '02月25日'],
  ['a past month without today\'s day', '2026-06-01', '2026-06-03', [],
    '06/01 0, 06/02 0, 06/03 0', '06月03日'],
  ['months over the turn of a year', '2026-11-30', '2027-02-01', sold([20261231, 1.1], [20270101, 2]),
    '2026/11 0, 2026/12 1.1, 2027/01 2, 2027/02 0', '2026年12月'],
  ['more days than there is room for', '2026-10-20', '2026-12-25', sold([20261020, 0.1], [20261031, 0.2], [20261201, 3]),
    '2026/10 0.3, 2026/11 0, 2026/12 3', '2026年12月'],
] as const)('%s', ([, startDate, endDate, rows, columns, marked]) => {
  const { points, at } = buildTrend(rows, { startDate, endDate }, { sameDay: true, today: '2026-12-25' })
  expect(points.map(({ label, value }) => `${label} ${value}`).join(', ')).toBe(columns)
  expect(points[at]?.name).toBe(marked)
})

test('of money, the last column of a past period is marked', () => {
  expect(buildTrend([], { startDate: '2026-02-24', endDate: '2026-02-28' }, { today: '2026-12-25' }).at).toBe(4)
})
