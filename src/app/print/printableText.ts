import { toPrinterText } from '#model/textNormalization.ts'

/** Chinese characters are twice as wide as Latin ones. */
export const widthOf = (text: string) => text.replace(/[^\x20-\x7e\u00a0]/g, '  ').length

/** What a printer may lack: neither Latin nor Chinese. */
const maybeUnprintable = /[^\n -~\u00a0\u0300-\u036f\u2e80-\u9fff]/gu

let gbkCharacters = ''
/** What printers have beside Latin letters is GBK, which every browser can read. */
const readGbkCharacters = () => new TextDecoder('gbk').decode(Uint8Array.from({ length: 126 * 192 * 2 }, (_, at) => {
  const place = at >> 1
  return at % 2 ? 0x40 + place % 192 : 0x81 + Math.floor(place / 192)
}))

const isInGbk = (character: string) => character <= '~' || (gbkCharacters ||= readGbkCharacters()).includes(character)

/** A text with a question mark for each letter that receipt printers lack, as they print it. Those that can be written otherwise stay. */
export const replaceUnprintable = (text: string) => text.replace(maybeUnprintable, character => [...toPrinterText(character)].every(isInGbk) ? character : '?')

/** A text as it stands on the paper. */
export const printedText = (text: string) => replaceUnprintable(toPrinterText(text))
