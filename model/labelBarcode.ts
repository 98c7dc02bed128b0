import { calculateCheckDigit } from './barCodes.ts'

/** A bar code as the label printer receives it. */
interface LabelBarcode {
  /** The printer's number for the format: 67 = EAN-13, 73 = Code 128. */
  type: number
  data: number[]
  /** The width, as a multiple of the narrowest bar. */
  modules: number
}

/** The width of a label in dots. */
export const labelWidth = 384
/** The width of the narrowest bar that scanners can read, in dots. */
export const narrowestBar = 2

export const ean13Modules = 95

const toBytes = (text: string) => [...text].map(character => character.charCodeAt(0))

/**
 * Encodes everything that EAN-13 can't. Digits in pairs take half the width. A single digit after the pairs needs another
 * character set, so an odd number of digits is only sent in pairs if the code would be too long otherwise.
 */
const encodeCode128 = (code: string): LabelBarcode => {
  const pairs = /^(\d\d)+$|^\d{13,}$/.test(code) ? code.match(/\d\d/g) ?? [] : []
  const singles = code.slice(2 * pairs.length)
  const data = [...toBytes(pairs.length ? '{C' : ''), ...pairs.map(Number), ...toBytes(singles && `{B${singles.replaceAll('{', '{{')}`)]
  const symbols = pairs.length + singles.length + (pairs.length && singles ? 1 : 0)
  return { type: 73, data, modules: 11 * (symbols + 2) + 13 }
}

/** Returns nothing if the code has characters that no format can encode, or is too wide for the label. */
export const encodeLabelBarcode = (typed: string): LabelBarcode | undefined => {
  const code = typed.trim()
  if (/^\d{12}$/.test(code) || (/^\d{13}$/.test(code) && calculateCheckDigit(code.slice(0, 12)) === Number(code[12]))) {
    return { type: 67, data: toBytes(code), modules: ean13Modules }
  }
  const bars = /^[\x20-\x7e]+$/.test(code) ? encodeCode128(code) : undefined
  return bars && bars.modules * narrowestBar <= labelWidth ? bars : undefined
}
