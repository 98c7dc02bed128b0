import iconv from 'iconv-lite'
import { toPrinterText } from '#model/textNormalization.ts'
import { encodeLabelBarcode, ean13Modules, labelWidth, narrowestBar } from '#model/labelBarcode.ts'

/** Bytes that a printer takes before it needs a pause. */
const maxPieceSize = 80

/**
 * Receipt printers read GBK. The line feed is the only control character that stays: others in a product's name could give
 * the printer commands, and tabs would shift the columns, which are aligned by spaces.
 */
export const encodeForPrinter = (text: string) =>
  iconv.encode(toPrinterText(text).replace(/[\x00-\x09\x0b-\x1f\x7f]/g, ''), 'gbk')

/**
 * If a receipt is printed in pieces, the app puts eight extra spaces before the shop's name, which would no longer be
 * centred. A long name has several lines.
 */
export const removeExtraLeadingSpaces = (receipt: string) => receipt.replace(/^\t\t {8}(?=[^\r]*\n\t\t\r)/, '')

/** Splits only between characters, since some have two bytes. */
export const splitPrintoutIntoPieces = (bytes: Buffer) => {
  const cut: Buffer[] = []
  let start = 0
  for (let at = 0; at < bytes.length;) {
    const next = at + ((bytes[at] ?? 0) > 0x80 ? 2 : 1)
    if (next - start > maxPieceSize) {
      cut.push(bytes.subarray(start, at))
      start = at
    }
    at = next
  }
  return start < bytes.length ? [...cut, bytes.subarray(start)] : cut
}

interface BarCode {
  code: string
  /** The width of the narrowest bar. All sizes are in dots. */
  width: number
  height: number
  left: number
  captionFont: number
  /** Where the digits are printed: 0 = nowhere, 1 = above the bars, 2 = below, 3 = both. */
  captionPlace: number
}

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** The printer command for a bar code. Undefined if the code doesn't fit on a label. */
export const createBarCodeCommand = ({ code, width, height, left, captionFont, captionPlace }: BarCode): Buffer | undefined => {
  const bars = encodeLabelBarcode(code)
  if (!bars) return undefined
  const { type, data, modules } = bars
  // At most as wide as an EAN-13, unless scanners couldn't read such narrow bars.
  const barWidth = clamp(Math.min(width, Math.floor(ean13Modules * width / modules)), narrowestBar, 6)
  // Printers omit bars that end beyond the label, so a wide code starts further left.
  const start = clamp(left, 0, Math.max(0, labelWidth - barWidth * modules))
  return Buffer.from([
    0x1b, 0x24, start & 0xff, start >> 8,
    0x1d, 0x77, barWidth,
    0x1d, 0x68, clamp(height, 1, 0xff),
    0x1d, 0x66, captionFont & 1,
    0x1d, 0x48, captionPlace & 3,
    0x1d, 0x6b, type, data.length, ...data,
  ])
}
