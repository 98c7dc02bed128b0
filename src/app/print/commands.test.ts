/*
 * Puts the start of a receipt after several broken printouts and checks that the last line still
 * comes out right.
 */
import { expect, test } from 'vitest'
import { receiptStart } from '#src/app/print/commands.ts'
import { printOn } from '../../../tests/printer/paper.ts'

// The bar code announces 30 bytes (0x1e) but sends four, so it swallows 26 of the 32 zeros.
test.each([
  ['half a line', 'Total 1'],
  ['large letters', '\x1d!\x11'],
  ['the Chinese characters switched off', '\x1c.'],
  ['an incomplete bar code', '\x1dkI\x1e{BTB'],
  ['half a character', '\xc4'],
])('a receipt is printed correctly even if the printout before it ended with %s', (_, left) => {
  const receipt = Uint8Array.from([
    ...Buffer.from(left, 'latin1'),
    ...Buffer.from(receiptStart, 'base64'),
    0xcb, 0xae,
    ...Buffer.from(' 12345678901234567890'),
  ])
  expect(printOn(58, receipt).lines.at(-1)).toBe('水 12345678901234567890')
})
