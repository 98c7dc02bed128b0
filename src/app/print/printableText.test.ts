/*
 * Compares the preview of a text with its printed form.
 */
import { expect, test } from 'vitest'
import { replaceUnprintable, printedText } from '#src/app/print/printableText.ts'

// ² stays in the preview because it can be printed as 2; ٣ has no such replacement and becomes a
// question mark.
test.each([
  ['瓷砖 60×60 m²，€5', '瓷砖 60×60 m²，€5', '瓷砖 60×60 m2，EUR5'],
  ['\u200eGạo\u200b thơm', '\u200eGạo\u200b thơm', 'Gao thom'],
  ['①“苹果”¥3～㎡', '①“苹果”¥3～㎡', '①“苹果”￥3～㎡'],
  ['🍎䶮 ٣', '?䶮 ?', '?䶮 ?'],
  ['«گۆشلۈك»، ﻻﻣﭙﺎ؟', '«گۆشلۈك»، ﻻﻣﭙﺎ؟', '"goshluk", lampa?'],
])('the text %s is shown as %s in the preview, and printed as %s', (text, shown, printed) => {
  expect([replaceUnprintable(text), printedText(text)]).toEqual([shown, printed])
})
