import iconv from 'iconv-lite'
import { checkDigit } from '#model/barCodes.ts'
import { printable } from '#model/folding.ts'

/** So many bytes a printer takes before it needs a pause. */
const pieceSize = 80

/**
 * Receipt printers read GBK. Of the control characters only the line feed stays: no name of goods gives the printer
 * commands, and a receipt's columns are filled with blanks already, so that its tabs would push them apart.
 */
export const textBytes = (text: string) =>
  iconv.encode(printable(text).replace(/[\x00-\x09\x0b-\x1f\x7f]/g, ''), 'gbk')

/** A receipt that is printed in pieces comes with eight blanks before the shop's name, which would push it off the middle. */
export const withoutLead = (receipt: string) => receipt.replace(/^\t\t {8}(?=.*\n\t\t\r)/, '')

/** Cuts a printout between its characters, some of which have two bytes. */
export const pieces = (bytes: Buffer) => {
  const cut: Buffer[] = []
  let start = 0
  for (let at = 0; at < bytes.length;) {
    const next = at + ((bytes[at] ?? 0) > 0x80 ? 2 : 1)
    if (next - start > pieceSize) {
      cut.push(bytes.subarray(start, at))
      start = at
    }
    at = next
  }
  return start < bytes.length ? [...cut, bytes.subarray(start)] : cut
}

interface Symbology {
  /** The printer's number for the kind of bar code. */
  type: number
  data: Buffer
  /** The width in bars of the narrowest kind. */
  modules: number
}

const ean13Modules = 95

/** Code 128 holds what EAN-13 can't; digits in pairs take half the room. */
const code128 = (code: string): Symbology => {
  const paired = /^(\d\d)+$/.test(code)
  const symbols = paired ? code.match(/\d\d/g)?.map(Number) ?? [] : [...Buffer.from(code.replaceAll('{', '{{'), 'ascii')]
  return { type: 73, data: Buffer.from([0x7b, paired ? 0x43 : 0x42, ...symbols]), modules: 11 * (symbols.length + 2) + 13 }
}

const symbologyOf = (code: string): Symbology | undefined => {
  if (/^\d{12}$/.test(code) || (/^\d{13}$/.test(code) && checkDigit(code.slice(0, 12)) === Number(code[12]))) {
    return { type: 67, data: Buffer.from(code), modules: ean13Modules }
  }
  return /^[\x20-\x7e]{1,60}$/.test(code) ? code128(code) : undefined
}

interface Bars {
  code: string
  /** The width of the narrowest bar, the height and the distance from the left, in dots. */
  width: number
  height: number
  left: number
  captionFont: number
  /** 0 none, 1 above, 2 below, 3 both. */
  captionPlace: number
}

const byte = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** The command that draws a bar code; nothing when no bar code can hold the text. */
export const barCodeBytes = ({ code, width, height, left, captionFont, captionPlace }: Bars) => {
  const symbology = symbologyOf(code)
  if (!symbology) return undefined
  const { type, data, modules } = symbology
  // A printer leaves out what is too wide for the label. An EAN-13 fits, so nothing may be wider.
  const narrow = Math.floor(ean13Modules * width / modules)
  return Buffer.from([
    0x1b, 0x24, left & 0xff, byte(left >> 8, 0, 0xff),
    0x1d, 0x77, byte(Math.min(width, narrow), 2, 6),
    0x1d, 0x68, byte(height, 1, 0xff),
    0x1d, 0x66, captionFont & 1,
    0x1d, 0x48, captionPlace & 3,
    0x1d, 0x6b, type, data.length, ...data,
  ])
}
