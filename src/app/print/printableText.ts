import { toPrinterText } from '#model/textNormalization.ts'

/** Chinese characters count as 2, since they are twice as wide as Latin letters. */
export const printedWidth = (text: string) => text.replace(/[^\x20-\x7e\u00a0]/g, '  ').length

/** Characters that are neither Latin nor Chinese: printers may lack them. */
const maybeUnprintable = /[^\n -~\u00a0\u0300-\u036f\u2e80-\u9fff]/gu

let gbkCharacters = ''
/** Printers have the characters of GBK. Every browser can decode these, so the app needs no list of them. */
const readGbkCharacters = () => new TextDecoder('gbk').decode(Uint8Array.from({ length: 126 * 192 * 2 }, (_, at) => {
  const place = at >> 1
  return at % 2 ? 0x40 + place % 192 : 0x81 + Math.floor(place / 192)
}))

const isInGbk = (character: string) => character <= '~' || (gbkCharacters ||= readGbkCharacters()).includes(character)

/**
 * Puts a question mark in place of each character that receipt printers lack. Characters that `toPrinterText` can write in
 * another way stay.
 */
export const replaceUnprintable = (text: string) => text.replace(maybeUnprintable, character => [...toPrinterText(character)].every(isInGbk) ? character : '?')

/** The text as it appears on the paper. */
export const printedText = (text: string) => replaceUnprintable(toPrinterText(text))
