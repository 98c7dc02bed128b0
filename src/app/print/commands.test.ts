import { expect, test } from 'vitest'
import { receiptStart } from '#src/app/print/commands.ts'
import { printOn } from '../../../tests/printer/paper.ts'

test.each([
  ['half a line', 'Total 1'],
  ['large letters', '\x1d!\x11'],
  ['other letters than Chinese ones', '\x1c.'],
  ['a bar code that was cut', '\x1dkI\x1e{BTB'],
  ['half a letter', '\xc4'],
])('a receipt begins anew after %s', (_, left) => {
  const receipt = Uint8Array.from([
    ...Buffer.from(left, 'latin1'),
    ...Buffer.from(receiptStart, 'base64'),
    0xcb, 0xae,
    ...Buffer.from(' 12345678901234567890'),
  ])
  expect(printOn(58, receipt).lines.at(-1)).toBe('水 12345678901234567890')
})
