import { checkDigit } from '#model/barCodes.ts'
import { formatTime } from '#src/utils/dates.ts'

const withCheckDigit = (code: string) => `${code}${checkDigit(code)}`

/** A typed bar code: one with twelve or thirteen characters ends in its check digit. */
export const completedBarCode = (typed: string) => typed.length === 12 || typed.length === 13 ? withCheckDigit(typed.slice(0, 12)) : typed

/** A bar code for goods that came without one: the moment, to the second. */
export const newBarCode = (now = new Date()) => withCheckDigit(formatTime(now).replace(/\D/g, '').slice(2))
