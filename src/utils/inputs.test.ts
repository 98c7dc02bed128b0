import { afterEach, expect, test, vi } from 'vitest'
import { checkPhoneNumber, inputTimer, isEmojiCharacter, limitBH, limitMoney, limitNumber, localNumber } from './inputs.ts'

afterEach(() => vi.useRealTimers())

test.each([
  ['', 2, ''],
  ['abc', 2, ''],
  ['12.345', 2, '12.34'],
  ['12.', 2, '12.'],
  ['..5', 2, '0.5'],
  ['1.2.3', 0, '1.23'],
  ['007', 2, 7],
  [-5, 2, 5],
  ['1,234', 2, 1234],
  ['9999999.999', 2, '9999999.99'],
  ['10000000', 2, '1000000'],
  ['12345678.5', 2, '1234567'],
  ['12.3456789', 4, '12.3456'],
])('a money field turns %j with %i decimals into %j', (typed, decimals, shown) => {
  expect(limitMoney(typed, decimals)).toBe(shown)
})

test('quantities may be longer', () => {
  expect([limitNumber(12345678), limitNumber('1234567890')]).toEqual([12345678, '123456789'])
})

test('codes, phone numbers and symbols', () => {
  expect(limitBH('Ab-1_号 2')).toBe('Ab1_2')
  expect(['123456', '123456789012345678', '12345', '1234567890123456789', '138-0000'].filter(checkPhoneNumber)).toHaveLength(2)
  expect(['★', '笑😀', '1\u20e3'].filter(isEmojiCharacter)).toHaveLength(3)
  expect(['a★', '中文', ''].filter(isEmojiCharacter)).toEqual([])
})

test('a mobile number comes without the country, however the phone fills it in', () => {
  expect(['+86 139 0000 0001', '008613900000001', '139-0000-0001', '8613'].map(localNumber)).toEqual(['13900000001', '13900000001', '13900000001', '8613'])
})

test('only the last search of a burst runs', () => {
  vi.useFakeTimers()
  const runs: string[] = []
  inputTimer(() => runs.push('first'))
  vi.advanceTimersByTime(200)
  inputTimer(() => runs.push('second'))
  vi.advanceTimersByTime(349)
  expect(runs).toEqual([])
  vi.advanceTimersByTime(1)
  expect(runs).toEqual(['second'])
})
