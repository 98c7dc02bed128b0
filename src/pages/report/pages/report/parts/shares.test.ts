/*
 * Checks the order, colours, total and shares of ranked rows, with the second value of every list
 * hidden.
 */
import { expect, test } from 'vitest'
import { calculateTotalAndShares } from './shares.ts'

/**
 * The ids are the positions in `sums`, so the value at position 1 is the hidden one.
 */
const of = (...sums: number[]) => calculateTotalAndShares(sums.map((sum, id) => ({ sum, id })), ({ sum }) => sum, ({ id }) => id !== 1)

test.each([
  ['the largest value comes first, and a hidden row takes up a colour but doesn\'t count in the total',
    of(10, 20, 30), 40, [[2, '#f56860', 75], [0, '#f7ba4d', 25]]],
  ['equal values keep their order', of(5, 0, 5), 10, [[0, '#f56860', 50], [2, '#f6984c', 50]]],
  ['all shares are 0 if the total is negative', of(-10, 0, 5), -5, [[2, '#f56860', 0], [0, '#f7ba4d', 0]]],
  ['a value of 0 has a share of 0', of(0), 0, [[0, '#f56860', 0]]],
])('in a report with shares, %s', (_, { total, rows }, sum, expected) => {
  expect(total).toBe(sum)
  expect(rows.map(({ row, color, share }) => [row.id, color, share])).toEqual(expected)
})

// Twelve equal rows keep their order, so the hidden one takes the second of ten colours. Of the
// eleven rows left, nine have a colour.
test('only the ten highest rows of a report have colours', () => {
  expect(of(...Array<number>(12).fill(1)).rows.map(({ color }) => Boolean(color))).toEqual([...Array<boolean>(9).fill(true), false, false])
})
