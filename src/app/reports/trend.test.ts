/*
 * Feeds `buildTrend` small sets of sales with a fixed `today`, so that the results don't depend on
 * the date of the run. The table joins the columns into one text, which checks their order and
 * that none is missing or extra, and looks up the highlighted one by its name. The last test
 * leaves out `sameDay`, which the table sets for each case.
 */
import { expect, test } from 'vitest'
import { buildTrend } from './trend.ts'

const sold = (...rows: [Date: number, Price: number][]) => rows.map(([Date, Price]) => ({ Date, Price }))

// For February, the start's month and today's day give 20260225, which is a column; 20260625 isn't
// within 1 to 3 June, so the last column is taken. The 64 days from 2026-11-30 to 2027-02-01 are
// cut to four months.
test.for([
  ['has a column for each day, even without sales', '2026-12-21', '2026-12-25', sold([20261222, 50], [20261224, -10]),
    '12/21 0, 12/22 50, 12/23 0, 12/24 -10, 12/25 0', '12月25日'],
  ['has columns after the period if there are later documents', '2026-12-24', '2026-12-25', sold([20261227, 5]),
    '12/24 0, 12/25 0, 12/26 0, 12/27 5', '12月25日'],
  ['of a past month highlights the same day as today\'s', '2026-02-24', '2026-02-28', sold([20260228, 7]),
    '02/24 0, 02/25 0, 02/26 0, 02/27 0, 02/28 7', '02月25日'],
  ['of a past period without that day highlights the last column', '2026-06-01', '2026-06-03', [],
    '06/01 0, 06/02 0, 06/03 0', '06月03日'],
  ['of more than 31 days has a column for each month, also across two years', '2026-11-30', '2027-02-01', sold([20261231, 1.1], [20270101, 2]),
    '2026/11 0, 2026/12 1.1, 2027/01 2, 2027/02 0', '2026年12月'],
  ['of more than 31 days adds up the amounts of each month', '2026-10-20', '2026-12-25', sold([20261020, 0.1], [20261031, 0.2], [20261201, 3]),
    '2026/10 0.3, 2026/11 0, 2026/12 3', '2026年12月'],
] as const)('a chart %s', ([, startDate, endDate, rows, columns, marked]) => {
  const { points, highlightedIndex } = buildTrend(rows, { startDate, endDate }, { sameDay: true, today: '2026-12-25' })
  expect(points.map(({ label, value }) => `${label} ${value}`).join(', ')).toBe(columns)
  expect(points[highlightedIndex]?.name).toBe(marked)
})

test('a chart of a past period highlights the last column, unless `sameDay` is set', () => {
  // The five days have the indexes 0 to 4. With `sameDay` it would be 1, for 25 February.
  expect(buildTrend([], { startDate: '2026-02-24', endDate: '2026-02-28' }, { today: '2026-12-25' }).highlightedIndex).toBe(4)
})
