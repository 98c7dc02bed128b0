import { expect, test } from 'vitest'
import { multiplication, sum } from './compute.ts'
import { changeTwoDecimal, decimalCount, formatQuantity, isNumber, toFixed, twoDecimal } from './numbers.ts'

test.each([
  [toFixed, 12.5, 4, 12.5],
  [toFixed, '12.50', 2, '12.50'],
  [toFixed, 0.1 + 0.2, 2, '0.30'],
  [toFixed, 1.005, 2, '1.00'],
  [toFixed, -12.345, 2, '-12.35'],
  [toFixed, '1.2.3', 2, '1.2'],
  [toFixed, 0.0000001, 4, '0.0000'],
  [twoDecimal, '12.345元', 2, '12.35'],
  [twoDecimal, 12.345, 2, 12.35],
  [twoDecimal, 0.5 * 3.15, 2, 1.58],
  [twoDecimal, '', 2, ''],
  [changeTwoDecimal, 2.345, '', '2.35'],
  [changeTwoDecimal, -12.345, '', '-12.34'],
  [changeTwoDecimal, 1.005, '', '1.01'],
  [changeTwoDecimal, -0.005, '', '0.00'],
  [changeTwoDecimal, '12.5元', '', '12.50'],
  [changeTwoDecimal, 'abc', false, false],
  [changeTwoDecimal, '', undefined, ''],
  [formatQuantity, 10, '', '10.00'],
  [formatQuantity, 10.125, '', '10.125'],
  [formatQuantity, 10 - 9.865, '', '0.135'],
])('%o called with %j, and with %j as its number of decimals or its fallback, returns %j', (round: (value: never, option: never) => unknown, value, option, result) => {
  expect(round(value as never, option as never)).toBe(result)
})

test('isNumber accepts 12.5 and -0.5, but no incomplete number, plus sign or blank', () => {
  expect(['12', '12.5', '-1.0', '-0.5'].filter(isNumber)).toHaveLength(4)
  expect(['12.', '.5', '-0', '-0.00', '+5', ' 5', ''].filter(isNumber)).toEqual([])
  expect([decimalCount(1.25), decimalCount('12.'), decimalCount(3)]).toEqual([2, 0, 0])
})

test('decimals are multiplied and added exactly', () => {
  expect([multiplication(0.1, 3), multiplication('19.9', 100), multiplication('', 3)]).toEqual([0.3, 1990, 0])
  expect(sum([0.1, '0.2', undefined])).toBe(0.3)
})
