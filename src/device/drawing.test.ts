import { expect, it } from 'vitest'
import { wrapText, type Pen } from '#src/device/drawing.ts'

/** Latin letters are half as wide as Chinese characters. */
const measureText = (text: string) => ({ width: [...text].reduce((width, sign) => width + (sign < '\x7f' ? 5 : 10), 0) })

it.for([
  ['', []],
  ['大米', ['大米']],
  ['东北长粒香米5kg', ['东北长粒', '香米5kg']],
  ['一二三四五六七八', ['一二三四', '五六七八']],
  ['一二三四，五六', ['一二三', '四，五六']],
  ['Sữa tươi Vinamilk 180ml', ['Sữa', 'tươi', 'Vinamilk', '180ml']],
  ['👍👍👍👍👍', ['👍👍👍👍', '👍']],
] as const)('the text "%s" is broken into lines that fit, between words, Chinese characters or emoji', ([text, lines]) => {
  expect(wrapText({ measureText } as Pen, text, 40)).toEqual(lines)
})

it('in a Uyghur text, a size on a line of its own still runs from left to right', () => {
  expect(wrapText({ measureText } as Pen, 'نان 150×200', 40)).toEqual(['\u2067نان\u2069', '\u2067\u200e150×200\u2069'])
})
