import { checkDigit } from './barCodes.ts'

/** What a label's printer takes for a bar code. */
interface LabelBarcode {
  /** Its number for the kind of bar code. */
  type: number
  data: number[]
  /** The width in bars of the narrowest kind. */
  modules: number
}

/** The dots across a label. */
export const labelWidth = 384
/** The narrowest bar that scanners read, in dots. */
export const narrowestBar = 2

export const ean13Modules = 95

const bytesOf = (text: string) => [...text].map(sign => sign.charCodeAt(0))

/**
 * Code 128 holds what EAN-13 can't. Digits in pairs take half the room.
 * One that is left over calls for another set of signs: only where the code is too long without.
 */
const code128 = (code: string): LabelBarcode => {
  const pairs = /^(\d\d)+$|^\d{13,}$/.test(code) ? code.match(/\d\d/g) ?? [] : []
  const signs = code.slice(2 * pairs.length)
  const data = [...bytesOf(pairs.length ? '{C' : ''), ...pairs.map(Number), ...bytesOf(signs && `{B${signs.replaceAll('{', '{{')}`)]
  const symbols = pairs.length + signs.length + (pairs.length && signs ? 1 : 0)
  return { type: 73, data, modules: 11 * (symbols + 2) + 13 }
}

/** The bars of a code on a label; nothing where none can hold it, or where it is too long. */
export const labelBarcode = (typed: string): LabelBarcode | undefined => {
  const code = typed.trim()
  if (/^\d{12}$/.test(code) || (/^\d{13}$/.test(code) && checkDigit(code.slice(0, 12)) === Number(code[12]))) {
    return { type: 67, data: bytesOf(code), modules: ean13Modules }
  }
  const bars = /^[\x20-\x7e]+$/.test(code) ? code128(code) : undefined
  return bars && bars.modules * narrowestBar <= labelWidth ? bars : undefined
}
