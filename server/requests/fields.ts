import { z } from 'zod'
import { removeInvisibleCharacters } from '#model/textNormalization.ts'
import type { Flag } from '#model/reply.ts'
import { cents, round } from '#model/rounding.ts'
import { maxLength, type TextKind } from '#model/textLimits.ts'
import { picturePaths } from '#server/data/picturePaths.ts'
import { refuse, tooLarge } from '#server/requests/replies.ts'
import { maxRows, maxValuesPerList } from '#server/requests/limits.ts'

/**
 * A field of a request's body. The app sends numbers as text, leaves fields out and writes dates in five formats; handlers
 * always get a `T`. `read` returns undefined if the value is invalid.
 */
const createField = <T>(read: (value: unknown) => T | undefined) =>
  z.unknown().optional().transform((value, context): T => {
    const result = typeof value === 'object' && value !== null ? undefined : read(value)
    if (result !== undefined) return result
    context.addIssue({ code: 'custom', message: '格式有误' })
    return z.NEVER
  })

/**
 * Requires a field for each column of `Row` except `Own`, which the server fills in. Fields with other names are ignored
 * when the app sends them.
 */
export type FieldsOf<Row, Own extends keyof Row> = { [Name in keyof Omit<Row, Own>]: z.ZodType }

const isBlank = (value: unknown) => value === undefined || value === null || value === ''

const numberFieldBelow = (limit: number, round = (number: number) => number) =>
  z.unknown().optional().transform((value, context) => {
    const number = isBlank(value) ? 0 : ['string', 'number', 'boolean'].includes(typeof value) ? Number(value) : NaN
    if (Math.abs(number) < limit) return round(number)
    context.addIssue({ code: 'custom', message: Number.isNaN(number) ? '格式有误' : tooLarge })
    return z.NEVER
  })

/** Balances are stored as whole ten-thousandths, and can't be counted beyond this. */
const maxBalance = Number.MAX_SAFE_INTEGER / 10_000

/** A bar code scanned into an amount would make balances too large to count. */
const maxAmount = 1e10

/** 0 if it is missing. */
export const num = numberFieldBelow(maxAmount)

/** Rounded to four decimals, as stock is counted; 0 if it is missing. */
export const quantity = numberFieldBelow(maxAmount, number => round(number, 4))

/** Rounded to cents; 0 if it is missing. */
export const money = numberFieldBelow(maxAmount, cents)

/** However many amounts a balance is the sum of, it can be corrected. */
export const balance = numberFieldBelow(maxBalance)

export const int = numberFieldBelow(Number.MAX_SAFE_INTEGER, Math.trunc)

const maxTextLength = 500

/** Removes invisible characters. A text that is still too long is refused, never cut. */
const cleanOrRefuseText = (sent: string, maxCharacters: number) => {
  const text = removeInvisibleCharacters(sent)
  return text.length > maxCharacters ? refuse('内容太长，最多{}个字', -1, maxCharacters) : text
}

/** Empty if it is missing; refused if it is longer. */
const textFieldUpTo = (maxCharacters: number) => createField(value => isBlank(value) ? '' : cleanOrRefuseText(String(value), maxCharacters))

/**
 * Names may be longer in letters than in Chinese. The server accepts the longer limit for everybody, because the employees of a
 * store may use several languages.
 */
export const textFieldOf = (kind: TextKind) => textFieldUpTo(maxLength(kind))

/** 0 = no filter. A text that can't be a document's number becomes -1, which finds nothing. */
export const documentNumberFilter = createField(value => {
  if (isBlank(value)) return 0
  return /^\s*\d{1,15}\s*$/.test(String(value)) ? Number(value) : -1
})

export const text = textFieldUpTo(maxTextLength)

/** For texts with a page of their own, such as a product's description. */
export const longText = textFieldUpTo(20_000)

/** Refused if it is missing. It may be empty. */
export const requiredText = z.union([z.string(), z.number()]).transform(value => cleanOrRefuseText(String(value), maxTextLength))

/** The JSON of a whole form with all its lines. */
export const formText = textFieldUpTo(300_000)

/** IDs joined by ",". Repeated ones are dropped, because lists compare every record with each of them. */
export const ids = longText.transform(list => {
  const numbers = [...new Set(list.split(',').map(Number).filter(Boolean))]
  return numbers.length > maxValuesPerList ? refuse('一次最多选择{}项', -1, maxValuesPerList) : numbers
})

/** Paths of pictures, joined by ";". The app sends them back as whole URLs, and never more than nine. */
export const pictures = longText.transform(addresses => picturePaths(addresses).slice(0, 20).join(';'))

/** 1 or 0; the app also sends true and "false". */
export const flag = createField((value): Flag => !isBlank(value) && (Number(value) || value === 'true') ? 1 : 0)

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** Date and time as they are stored: local, without a time zone. */
export const stamp = (date: Date) => {
  const day = `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
  return `${day}T${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}:${twoDigits(date.getSeconds())}`
}

/** YYYY-MM-DD. */
export const dayOf = (date: Date) => stamp(date).slice(0, 10)

export const unixSeconds = (date: Date) => Math.floor(date.getTime() / 1000)

const normalizeDate = (value: unknown): string => {
  const written = String(value)
  const compact = /^(\d{4})(\d{2})(\d{2})?$/.exec(written)
  if (compact) return compact.slice(1).filter(Boolean).join('-')
  if (/^\d{9,10}$/.test(written)) return stamp(new Date(Number(written) * 1000))
  if (/^\d{11,13}$/.test(written)) return stamp(new Date(Number(written)))
  const zoned = /Z|[+-]\d\d:\d\d$/.test(written) && written.includes('T')
  if (zoned) return stamp(new Date(written))
  const [, year, month, day, hour, minute, second = '0']
    = /^(\d{4})[-/](\d{1,2})(?:[-/](\d{1,2})(?:[T ](\d{1,2}):(\d{1,2})(?::(\d{1,2}))?)?)?/.exec(written) ?? []
  const date = [year, month, day].filter(part => part !== undefined).map(part => twoDigits(Number(part))).join('-')
  return hour && minute ? `${date}T${[hour, minute, second].map(part => twoDigits(Number(part))).join(':')}` : date
}

/** Allows day 31 in every month, because the app asks for ranges that end on it. */
const validDateTime = /^\d{4}-(0[1-9]|1[0-2])(-(0[1-9]|[12]\d|3[01])(T([01]\d|2[0-3]):[0-5]\d:[0-5]\d)?)?$/

/**
 * Reads YYYY-MM-DD with or without a time, YYYYMMDD, YYYYMM and Unix time in seconds or milliseconds. A missing value and 0
 * become an empty text; an invalid date becomes undefined.
 */
export const parseDateTime = (value: unknown): string | undefined => {
  if (isBlank(value) || Number(value) === 0) return ''
  const normalized = normalizeDate(value)
  return validDateTime.test(normalized) ? normalized : undefined
}

/** A month, a day, or a day with its time, as `stamp` writes them. Empty if it is missing. */
export const dateTime = createField(parseDateTime)

const endOfRange = (end: string) => {
  if (end.length === 7) return `${end}-31T23:59:59`
  return end.length === 10 || end.endsWith('T00:00:00') ? `${end.slice(0, 10)}T23:59:59` : end
}

/** Both ends are included. An empty `start` or `end` means no limit. */
export const dateRange = (start: string, end: string) => ({ from: start || '0000', to: endOfRange(end || '9999-12') })

const isRealDay = (moment: string) => {
  const [year = 0, month = 0, day = 0] = moment.slice(0, 10).split('-').map(Number)
  return new Date(Date.UTC(year, month - 1, day)).getUTCDate() === day
}

/**
 * Always with a time, because lists and balances are sorted by it: a day without one gets 00:00:00. An empty date becomes the
 * present time.
 */
export const documentDate = (sent: string, now: Date) => {
  if (sent && !isRealDay(sent)) refuse('这个日期不存在，请重新选择')
  return sent.length === 10 ? `${sent}T00:00:00` : sent || stamp(now)
}

/** For pages on which the user chooses only the day. */
export const dayWithCurrentTime = (sent: string, now: Date) => documentDate(sent, now).slice(0, 10) + stamp(now).slice(10)

/** A missing field gets `value` instead of 0. */
export const withDefault = <Field extends z.ZodType<unknown, unknown>>(value: unknown, field: Field) =>
  z.unknown().optional().transform((sent): unknown => isBlank(sent) ? value : sent).pipe(field)

/** Names such as 零售客户 are stored in Chinese. The app sends those whose translation matches the search. */
export const storedNames = withDefault([], z.array(text))

export const paging = { Page: int, PageSize: int }

export const limitAndOffset = ({ Page, PageSize }: { Page: number, PageSize: number }): { limit: number, offset: number } => {
  const size = Math.min(Math.max(PageSize || 20, 1), maxRows)
  return { limit: size, offset: (Math.max(Page, 1) - 1) * size }
}
