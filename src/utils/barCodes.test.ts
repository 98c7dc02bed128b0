/*
 * Checks that codes of 12 digits get a check digit while others stay as typed, and that a new code
 * goes through the same step.
 */
import { expect, test } from 'vitest'
import { completeBarCode, newBarCode } from '#src/utils/barCodes.ts'

test.each([
  ['690200000001', '6902000000018'],
  ['1234567890123', '1234567890123'],
  ['400638133393', '4006381333931'],
  ['000000000000', '0000000000000'],
  ['ABCDEFGHIJKL', 'ABCDEFGHIJKL'],
  ['SHIRT-00001-M', 'SHIRT-00001-M'],
  ['69020000000', '69020000000'],
  ['69020000000123', '69020000000123'],
])('the entered bar code %s is saved as %s, since only codes of 12 digits get a check digit', (typed, kept) => {
  expect(completeBarCode(typed)).toBe(kept)
})

test('a new bar code consists of the current date and time, such as 261225060708, and a check digit', () => {
  // Month 11 is December. The digits 20261225060708 lose their first two.
  expect(newBarCode(new Date(2026, 11, 25, 6, 7, 8))).toBe(completeBarCode('261225060708'))
})
