import { z } from 'zod'
import { withoutUnseen } from '#model/textNormalization.ts'
import type { Flag } from '#model/reply.ts'
import { cents } from '#model/rounding.ts'
import { maxLength, type TextKind } from '#model/textLimits.ts'
import { picturePaths } from '#server/data/picturePaths.ts'
import { refuse, tooLarge } from '#server/requests/replies.ts'
import { maxRows, maxValuesPerList } from '#server/requests/limits.ts'

/**
 * The kinds of fields in a request's body. Phones send numbers as text, leave fields out
 * and write dates in five forms; a handler always gets the kind that is named here.
 */
const field = <T>(read: (value: unknown) => T | undefined) =>
  z.unknown().optional().transform((value, context): T => {
    const result = typeof value === 'object' && value !== null ? undefined : read(value)
    if (result !== undefined) return result
    context.addIssue({ code: 'custom', message: '格式有误' })
    return z.NEVER
  })

/**
 * A field for each value of a record that people type: what they send under another name is passed over.
 * `Own` is what the server itself puts there.
 */
export type FieldsOf<Row, Own extends keyof Row> = { [Name in keyof Omit<Row, Own>]: z.ZodType }

const isBlank = (value: unknown) => value === undefined || value === null || value === ''

const numberBelow = (limit: number, rounded = (number: number) => number) =>
  z.unknown().optional().transform((value, context) => {
    const number = isBlank(value) ? 0 : ['string', 'number', 'boolean'].includes(typeof value) ? Number(value) : NaN
    if (Math.abs(number) < limit) return rounded(number)
    context.addIssue({ code: 'custom', message: Number.isNaN(number) ? '格式有误' : tooLarge })
    return z.NEVER
  })

/** Balances are whole numbers of ten-thousandths: a bar code scanned into an amount would grow them beyond what can be counted. */
const maxAmount = 1e10

/** A number; 0 when it is missing. */
export const num = numberBelow(maxAmount)

/** An amount of money, rounded to cents. */
export const money = numberBelow(maxAmount, cents)

/** What many amounts have come to. */
export const balance = numberBelow(10 * maxAmount)

export const int = numberBelow(Number.MAX_SAFE_INTEGER, Math.trunc)

const maxTextLength = 500

/** Refuses a text that is too long: nothing that a person typed is cut but what he can't see. */
const cleanText = (sent: string, most: number) => {
  const text = withoutUnseen(sent)
  return text.length > most ? refuse('内容太长，最多{}个字', -1, most) : text
}

/** A text of so many characters at most; empty when it is missing. */
const textUpTo = (most: number) => field(value => isBlank(value) ? '' : cleanText(String(value), most))

/** A text that is as long as its kind may be in any language: colleagues speak several. */
export const textOf = (kind: TextKind) => textUpTo(maxLength(kind))

/** The number of a document that somebody looks for: 0 = any of them. What is no such number finds nothing. */
export const documentNumberFilter = field(value => {
  if (isBlank(value)) return 0
  return /^\s*\d{1,15}\s*$/.test(String(value)) ? Number(value) : -1
})

export const text = textUpTo(maxTextLength)

/** A text with a page of its own, such as the introduction of goods. */
export const longText = textUpTo(20_000)

/** A text that may not be missing. */
export const requiredText = z.union([z.string(), z.number()]).transform(value => cleanText(String(value), maxTextLength))

/** A whole form as it stands on a phone, with all its lines. */
export const formText = textUpTo(300_000)

/** Numbers joined by ",", each of them once: lists compare every record with all of them. */
export const ids = longText.transform(list => {
  const numbers = [...new Set(list.split(',').map(Number).filter(Boolean))]
  return numbers.length > maxValuesPerList ? refuse('一次最多选择{}项', -1, maxValuesPerList) : numbers
})

/** Stored paths of pictures, joined by ";": phones send them back as whole addresses. */
export const pictures = longText.transform(addresses => picturePaths(addresses).join(';'))

/** 1 or 0, also from true and "false". */
export const flag = field((value): Flag => !isBlank(value) && (Number(value) || value === 'true') ? 1 : 0)

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** Date and time as the store keeps them: local, without a zone. */
export const stamp = (date: Date) => {
  const day = `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
  return `${day}T${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}:${twoDigits(date.getSeconds())}`
}

/** The day alone. */
export const dayOf = (date: Date) => stamp(date).slice(0, 10)

/** The same moment in Unix seconds, as some records hold it. */
export const unixSeconds = (date: Date) => Math.floor(date.getTime() / 1000)

const normalizeDate = (value: unknown) => {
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

/** Every month may end on its 31st: so do the ranges that phones ask for. */
const validDateTime = /^\d{4}-(0[1-9]|1[0-2])(-(0[1-9]|[12]\d|3[01])(T([01]\d|2[0-3]):[0-5]\d:[0-5]\d)?)?$/

/** Reads YYYY-MM-DD with or without a time, YYYYMMDD, YYYYMM and Unix seconds; 0 and an empty text mean no limit. */
export const parseDateTime = (value: unknown): string | undefined => {
  if (isBlank(value) || Number(value) === 0) return ''
  const normalized = normalizeDate(value)
  return validDateTime.test(normalized) ? normalized : undefined
}

/** A month, a day, or a day with its time, as `stamp` writes it; empty means no limit. */
export const dateTime = field(parseDateTime)

const endOfRange = (end: string) => {
  if (end.length === 7) return `${end}-31T23:59:59`
  return end.length === 10 || end.endsWith('T00:00:00') ? `${end.slice(0, 10)}T23:59:59` : end
}

/** The first and the last moment of a range, both ends included; an open end is without limit. */
export const dateRange = (start: string, end: string) => ({ from: start || '0000', to: end ? endOfRange(end) : '9999' })

const isRealDay = (moment: string) => {
  const [year = 0, month = 0, day = 0] = moment.slice(0, 10).split('-').map(Number)
  return new Date(Date.UTC(year, month - 1, day)).getUTCDate() === day
}

/** The date of a document, always with its time: lists and balances go by it. */
export const documentDate = (sent: string, now: Date) => {
  if (sent && !isRealDay(sent)) refuse('这个日期不存在，请重新选择')
  return sent.length === 10 ? `${sent}T00:00:00` : sent || stamp(now)
}

/** Where a person chooses the day alone: it gets the time of saving. */
export const dayWithCurrentTime = (sent: string, now: Date) => documentDate(sent, now).slice(0, 10) + stamp(now).slice(10)

/** A field that means something else than 0 when it is missing. */
export const withDefault = <Field extends z.ZodType<unknown, unknown>>(value: unknown, of: Field) =>
  z.unknown().optional().transform((sent): unknown => isBlank(sent) ? value : sent).pipe(of)

/** Names as they are stored that were found by the texts in which people read them. */
export const storedNames = withDefault([], z.array(text))

/** What every paged list takes. */
export const paging = { Page: int, PageSize: int }

export const limitAndOffset = ({ Page, PageSize }: { Page: number, PageSize: number }) => {
  const size = Math.min(Math.max(PageSize || 20, 1), maxRows)
  return { limit: size, offset: (Math.max(Page, 1) - 1) * size }
}
