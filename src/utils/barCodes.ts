import { calculateCheckDigit } from '#model/barCodes.ts'
import { serverNow } from '#src/utils/clock.ts'
import { formatTime } from '#src/utils/dates.ts'

const withCheckDigit = (code: string) => `${code}${calculateCheckDigit(code)}`

/**
 * Adds the check digit to a bar code of 12 digits. All others, such as a shop's own labels, stay as typed: this is what
 * scanners read on them.
 */
export const completeBarCode = (typed: string) => /^\d{12}$/.test(typed) ? withCheckDigit(typed) : typed

/** Creates a bar code for a product that has none, from the current date and time. */
export const newBarCode = (now: Date | number = serverNow()) => withCheckDigit(formatTime(now).replace(/\D/g, '').slice(2))
