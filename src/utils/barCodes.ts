import { formatTime } from '#src/utils/dates.ts'

/** The EAN-13 check digit of the twelve characters before it; 0 where they aren't all digits. */
const checkDigit = (code: string) => {
  const sum = [...code].reduce((total, digit, at) => total + Number(digit) * (at % 2 ? 3 : 1), 0)
  return (10 - sum % 10) % 10 || 0
}

const withCheckDigit = (code: string) => `${code}${checkDigit(code)}`

/** A typed bar code: one with twelve or thirteen characters ends in its check digit. */
export const completedBarCode = (typed: string) => typed.length === 12 || typed.length === 13 ? withCheckDigit(typed.slice(0, 12)) : typed

/** A bar code for goods that came without one: the moment, to the second. */
export const newBarCode = (now = new Date()) => withCheckDigit(formatTime(now).replace(/\D/g, '').slice(2))
