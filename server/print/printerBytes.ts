import iconv from 'iconv-lite'
import { toPrinterText } from '#model/textNormalization.ts'
import { labelBarcode, ean13Modules, labelWidth, narrowestBar } from '#model/labelBarcode.ts'

/** So many bytes a printer takes before it needs a pause. */
const maxPieceSize = 80

/**
 * Receipt printers read GBK. Of the control characters only the line feed stays: no name of goods gives the printer
 * commands, and a receipt's columns are filled with blanks already, so that its tabs would push them apart.
 */
export const textBytes = (text: string) =>
  iconv.encode(toPrinterText(text).replace(/[\x00-\x09\x0b-\x1f\x7f]/g, ''), 'gbk')

/**
 * A receipt that is printed in pieces comes with eight blanks before the shop's name, which would push it off the middle.
 * A long name takes several lines.
 */
export const withoutLeadingBlanks = (receipt: string) => receipt.replace(/^\t\t {8}(?=[^\r]*\n\t\t\r)/, '')

/** Cuts a printout between its characters, some of which have two bytes. */
export const splitPrintout = (bytes: Buffer) => {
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
  /** The width of the narrowest bar, the height and the distance from the left, in dots. */
  width: number
  height: number
  left: number
  captionFont: number
  /** 0 none, 1 above, 2 below, 3 both. */
  captionPlace: number
}

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** The command that draws a bar code; nothing where none fits on the label. */
export const barCodeBytes = ({ code, width, height, left, captionFont, captionPlace }: BarCode) => {
  const bars = labelBarcode(code)
  if (!bars) return undefined
  const { type, data, modules } = bars
  // Nothing is wider than an EAN-13, unless scanners couldn't read it.
  // A printer leaves out bars that end beyond the label: these begin further left.
  const barWidth = clamp(Math.min(width, Math.floor(ean13Modules * width / modules)), narrowestBar, 6)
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
