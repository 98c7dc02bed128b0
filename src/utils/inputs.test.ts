import { afterEach, expect, test, vi } from 'vitest'
import { checkPhoneNumber, inputTimer, isEmojiCharacter, limitBH, toLocalMobile, extractMobile, parseTypedNumber } from './inputs.ts'

afterEach(() => vi.useRealTimers())

test.each([
  ['', 2, ''],
  ['350000000', 2, '350000000'],
  ['12.', 2, '12.'],
  ['.5', 2, '.5'],
  ['12.34', 2, '12.34'],
  ['12.345', 2, '最多{}位小数'],
  ['12.3456', 4, '12.3456'],
  ['12.', 0, '请输入整数'],
  ['1.2.3', 4, '请输入正确的数字'],
  ['12..', 4, '请输入正确的数字'],
  ['12a', 2, '请输入正确的数字'],
  ['1e5', 2, '请输入正确的数字'],
  ['-20', 2, '请输入正确的数字'],
  // Numbers as other programs and keyboards write them.
  [' 1,234.50 ', 2, '1234.50'],
  ['￥12', 2, '12'],
  ['１２。５', 2, '12.5'],
  ['1 234 567', 0, '1234567'],
  ['1 234,567', 4, '1234.567'],
  ['12,5', 2, '12.5'],
  ['350.000.000 đ', 2, '350000000'],
  ['1.234,50 ₫', 2, '1234.50'],
  ['1,23,4', 2, '请输入正确的数字'],
])('the text "%s", typed into a number field with up to %i decimals, gives "%s" (a number, or the reason why it is refused)', (typed, decimals, shown) => {
  expect(Object.values(parseTypedNumber(typed, decimals))[0]).toBe(shown)
})

test.each(['-', '-20.5', '−20.5', '2-'])('%j in a field that allows negative numbers is accepted if the minus is at the beginning, otherwise refused', typed => {
  expect(parseTypedNumber(typed, 2, { signed: true }))
    .toMatchObject(typed === '2-' ? { refusal: '请输入正确的数字' } : { text: typed.replace('−', '-') })
})

test.each([
  ['35,000', '35.000', '35000', '35000'],
  ['35.000', '35.000', '35.000', '35000'],
  ['1250.000', '1250.000', '1250.000', '1250000'],
  ['0,125', '0.125', '0.125', '0.125'],
  ['12,3456', '12.3456', '12.3456', '12.3456'],
  ['1,250,000', '1250000', '1250000', '1250000'],
  ['1.250.000', '1250000', '1250000', '1250000'],
  ['1.234,50', '1234.50', '1234.50', '1234.50'],
  ['1 250 000', '1250000', '1250000', '1250000'],
])('the typed number %j is read as %s by default, as %s if commas separate thousands, and as %s if commas or points do', (typed, ...expected) => {
  expect(['', ',', ',.'].map(parting => parseTypedNumber(typed, 4, { parting }))).toEqual(expected.map(text => ({ text })))
})

test.each(['1,250,000', '1.250.000', '1.234,50', '1 250 000'])('the number %j can be typed character by character: no incomplete number on the way is refused', typed => {
  const keys = [4, 2].flatMap(decimals => [...typed].map((_, last) => parseTypedNumber(typed.slice(0, last + 1), decimals)))
  expect(keys.filter(taken => 'refusal' in taken && !taken.mayBecomeValid)).toEqual([])
})

test.each(['0,', '0,05', '12.3456'])('%j in a field for whole numbers is left unchanged while the user is typing, and refused afterwards', typed => {
  expect(parseTypedNumber(typed, 0)).toEqual({ refusal: '请输入整数', mayBecomeValid: true })
})

test('limitBH removes everything from a code except Latin letters, digits and "_"', () => {
  expect(limitBH('Ab-1_号 2')).toBe('Ab1_2')
})

test('a phone number is valid if it has 6 to 18 digits and no other characters', () => {
  expect(['123456', '123456789012345678', '12345', '1234567890123456789', '138-0000'].filter(checkPhoneNumber)).toHaveLength(2)
})

test('isEmojiCharacter accepts a text that contains an emoji or is a single symbol, but not a word with a symbol', () => {
  expect(['★', '笑😀', '1\u20e3'].filter(isEmojiCharacter)).toHaveLength(3)
  expect(['a★', '中文', ''].filter(isEmojiCharacter)).toEqual([])
})

test('a Chinese or Vietnamese mobile number loses its country code, spaces and other separators', () => {
  expect(['+86 139 0000 0001', '008613900000001', '139-0000-0001', '１３９０００００００１', '8613'].map(toLocalMobile))
    .toEqual(['13900000001', '13900000001', '13900000001', '13900000001', '8613'])
  expect(['+84 912 345 678', '0084 0912.345.678', '0912 345 678', '8491'].map(toLocalMobile))
    .toEqual(['0912345678', '0912345678', '0912345678', '8491'])
})

test.each([
  ['小王 139 0000 0001', '13900000001'],
  ['0912 345 678 (Lan)', '0912345678'],
  ['139 0000 0001，2号店小王', '139 0000 0001，2号店小王'],
  ['0912 345 678, 2 Lê Lợi', '0912 345 678, 2 Lê Lợi'],
  ['Kho 1: 0912 345 678', 'Kho 1: 0912 345 678'],
  ['139 0000 0001 转 801', '139 0000 0001 转 801'],
  ['139****0001', '139****0001'],
])('extractMobile(%j) returns %j: the mobile number if it is complete and the text has no other digits, otherwise the whole text', (text, number) =>
  expect(extractMobile(text)).toBe(number))

test('if two searches are requested within 350 ms, only the last one runs, 350 ms after its request', () => {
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
