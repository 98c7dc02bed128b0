import { expect, test } from 'vitest'
import { calculateShares } from './shares.ts'

const of = (...sums: number[]) => calculateShares(sums.map((sum, id) => ({ sum, id })), ({ sum }) => sum, ({ id }) => id !== 1)

test.each([
  ['the largest come first, and one that is left out keeps its colour and counts nowhere',
    of(10, 20, 30), 40, [[2, '#f56860', 75], [0, '#f7ba4d', 25]]],
  ['equal ones stay as they came', of(5, 0, 5), 10, [[0, '#f56860', 50], [2, '#f6984c', 50]]],
  ['more came back than was sold', of(-10, 0, 5), -5, [[2, '#f56860', 0], [0, '#f7ba4d', 0]]],
  ['what cost nothing has no bar', of(0), 0, [[0, '#f56860', 0]]],
])('%s', (_, { total, rows }, sum, expected) => {
  expect(total).toBe(sum)
  expect(rows.map(({ row, color, share }) => [row.id, color, share])).toEqual(expected)
})

test('there are ten colours', () => {
  expect(of(...Array<number>(12).fill(1)).rows.map(({ color }) => Boolean(color))).toEqual([...Array<boolean>(9).fill(true), false, false])
})
