import { checkDigit } from '#model/barCodes.ts'
import { serverNow } from '#src/utils/clock.ts'
import { formatTime } from '#src/utils/dates.ts'

const withCheckDigit = (code: string) => `${code}${checkDigit(code)}`

/** A typed bar code: twelve digits get their check digit. All others, such as shops' own labels, stay what a scanner reads on them. */
export const completeBarCode = (typed: string) => /^\d{12}$/.test(typed) ? withCheckDigit(typed) : typed

/** A bar code for goods that came without one: the moment, to the second. */
export const newBarCode = (now: Date | number = serverNow()) => withCheckDigit(formatTime(now).replace(/\D/g, '').slice(2))
