/*
 * Checks the rounding with chosen amounts, then compares `cents` with exact decimal arithmetic
 * over a grid of prices and quantities.
 */
import Big from 'big.js'
import { expect, test } from 'vitest'
import { cents, round } from './rounding.ts'

test('an amount of money with half a cent is rounded up, even if floating-point errors make it slightly lower (1.005 becomes 1.01)', () => {
  // Negative halves go up too, towards zero; -0.005 must give 0, because `toEqual` distinguishes
  // it from -0.
  expect([1.5 * 2.01, 0.5 * 3.15, 1.005, 3.5 * 95 / 100, 2.344999, -0.005, -12.345].map(cents))
    .toEqual([3.02, 1.58, 1.01, 3.33, 2.34, 0, -12.34])
  expect(round(0.33335 * 3, 4)).toBe(1.0001)
  const wrong: unknown[] = []
  for (let price = 1; price < 5000; price += 37) {
    for (let count = 1; count < 2000; count += 17) {
      // Cents times thousandths stay whole numbers, so only Big's exact division by 100,000
      // precedes its half-up rounding (mode 1).
      if (cents(price / 100 * (count / 1000)) !== new Big(price).times(count).div(100_000).round(2, 1).toNumber()) {
        wrong.push([price, count])
      }
    }
  }
  expect(wrong).toEqual([])
})
