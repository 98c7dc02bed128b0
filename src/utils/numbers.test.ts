import { expect, test } from 'vitest'
import { multiplication, sum } from './compute.ts'
import { changeTwoDecimal, decimalCount, formatQuantity, isNumber, toFixed, twoDecimal } from './numbers.ts'

test.each([
  [12.5, 4, 12.5],
  ['12.50', 2, '12.50'],
  [0.1 + 0.2, 2, '0.30'],
  [1.005, 2, '1.00'],
  [-12.345, 2, '-12.35'],
  ['1.2.3', 2, '1.2'],
  [0.0000001, 4, '0.0000'],
])('toFixed(%j, %i) returns %j', (value, decimals, result) => {
  expect(toFixed(value, decimals)).toBe(result)
})

test.each([
  ['12.345元', '12.35'],
  [12.345, 12.35],
  [0.5 * 3.15, 1.58],
  ['', ''],
])('twoDecimal(%j) returns %j', (value, result) => {
  expect(twoDecimal(value)).toBe(result)
})

test.each([
  [2.345, '', '2.35'],
  [-12.345, '', '-12.34'],
  [1.005, '', '1.01'],
  [-0.005, '', '0.00'],
  ['12.5元', '', '12.50'],
  ['abc', false, false],
  ['', undefined, ''],
])('changeTwoDecimal(%j, %j) returns %j', (value, valueIfNoNumber, result) => {
  expect(changeTwoDecimal(value, valueIfNoNumber)).toBe(result)
})

test.each([
  [10, '10.00'],
  [10.125, '10.125'],
  [10 - 9.865, '0.135'],
])('formatQuantity shows the quantity %d with at least two decimals: %s', (quantity, shown) => {
  expect(formatQuantity(quantity)).toBe(shown)
})

test('isNumber accepts 12.5 and -0.5, but no incomplete number, plus sign or space', () => {
  expect(['12', '12.5', '-1.0', '-0.5'].filter(isNumber)).toHaveLength(4)
  expect(['12.', '.5', '-0', '-0.00', '+5', ' 5', ''].filter(isNumber)).toEqual([])
  expect([decimalCount(1.25), decimalCount('12.'), decimalCount(3)]).toEqual([2, 0, 0])
})

test('multiplication and sum have no floating-point errors (0.1 × 3 = 0.3), and count missing numbers as 0', () => {
  expect([multiplication(0.1, 3), multiplication('19.9', 100), multiplication('', 3)]).toEqual([0.3, 1990, 0])
  expect(sum([0.1, '0.2', undefined])).toBe(0.3)
})
