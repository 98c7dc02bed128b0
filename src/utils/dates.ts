import { serverNow } from '#src/utils/clock.ts'
import { txt } from '#src/utils/txt.ts'

/** Two days as YYYY-MM-DD; both belong to the range. */
export interface DateRange {
  startDate: string
  endDate: string
}

type Moment = Date | number | string

const twoDigits = (part: number) => String(part).padStart(2, '0')

/** Stores a local date and time as if they were UTC: this has no summer time, so no hour is missing or comes twice. */
const createUtcDate = (...parts: Parameters<typeof Date.UTC>) => new Date(Date.UTC(...parts))

const formatDay = (date: Date) => `${String(date.getUTCFullYear()).padStart(4, '0')}-${twoDigits(date.getUTCMonth() + 1)}-${twoDigits(date.getUTCDate())}`
const formatClock = (date: Date) => `${twoDigits(date.getUTCHours())}:${twoDigits(date.getUTCMinutes())}:${twoDigits(date.getUTCSeconds())}`

/**
 * Reads dates from the server and from date pickers. The result has the shop's local time in its UTC fields, so it isn't the
 * real moment: `gettTime` returns that. Any other text gives an invalid date.
 */
const parseToUtcFields = (text: string): Date => {
  const parts = /^\d{4}\D/.test(text) ? text.match(/\d+/g) ?? [] : []
  const [year = NaN, month = 1, day = 1, hour = 0, minute = 0, second = 0] = parts.map(Number)
  return createUtcDate(year, month - 1, day, hour, minute, second)
}

/** Formats times in the shop's time zone; undefined if the phone is in the same one. */
let shopClock: Intl.DateTimeFormat | undefined

/** All dates follow the shop's time zone, wherever the phone is. A phone that doesn't know this zone uses its own. */
export const setShopTimeZone = (timeZone: string) => {
  const isKnown = timeZone && timeZone !== Intl.DateTimeFormat().resolvedOptions().timeZone
  try {
    shopClock = isKnown ? new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' }) : undefined
  } catch {
    shopClock = undefined
  }
}

/** The date and time in the shop's time zone. */
const toShopTimeInUtcFields = (moment: Date | number) => shopClock
  ? parseToUtcFields(shopClock.format(moment))
  : new Date(Number(moment) - new Date(moment).getTimezoneOffset() * 60_000)
const getShopTime = () => toShopTimeInUtcFields(serverNow())

const toDate = (moment: Moment) => typeof moment === 'string' ? parseToUtcFields(moment) : toShopTimeInUtcFields(moment)

/** Returns a text such as "2024-05-03 09:05:07". */
export const formatTime = (moment: Date | number = serverNow()) => {
  const date = toShopTimeInUtcFields(moment)
  return `${formatDay(date)} ${formatClock(date)}`
}

/** With a `dayToAddTimeTo`: this day and the current time, as documents send it. Without: today. */
export const transDate = (dayToAddTimeTo?: string, todaySeparator?: string) => dayToAddTimeTo
  ? `${dayToAddTimeTo.slice(0, 10)} ${formatClock(getShopTime())}`
  : formatSpecial(formatDay(getShopTime()), todaySeparator || '-')

export const timeToString = (moment?: number | string): { date: string, time: string } | undefined => {
  if (!moment) return undefined
  const date = toDate(moment)
  return { date: formatDay(date), time: formatClock(date) }
}

/** `moment` may be in seconds or in milliseconds. */
export const timeToYYYYMMDD = (moment: number) => formatDay(toShopTimeInUtcFields(moment < 1e10 ? moment * 1000 : moment))

/**
 * Replaces the first y, M, d, h, m, s, q (quarter) and S (milliseconds) in `pattern`. One letter gives the plain number,
 * several give two digits.
 */
export const dateFormat = (moment: Date, pattern: string) => {
  const date = toShopTimeInUtcFields(moment)
  const parts: [RegExp, number][] = [
    [/M+/, date.getUTCMonth() + 1],
    [/d+/, date.getUTCDate()],
    [/h+/, date.getUTCHours()],
    [/m+/, date.getUTCMinutes()],
    [/s+/, date.getUTCSeconds()],
    [/q+/, Math.floor(date.getUTCMonth() / 3) + 1],
    [/S/, date.getUTCMilliseconds()],
  ]
  const withYear = pattern.replace(/y+/, run => formatDay(date).slice(0, 4).slice(-run.length))
  return parts.reduce((text, [run, part]) => text.replace(run, ({ length }) => length > 1 ? twoDigits(part) : String(part)), withYear)
}

/** Replaces the hyphens in a date. By default, "2024-05-03" becomes "20240503". */
export const formatSpecial = (dateText?: string, hyphenReplacement = '') => (dateText ?? '').replaceAll('-', hyphenReplacement)

/** Both days as YYYYMMDD. */
export const compactRange = ({ startDate, endDate }: DateRange) => [formatSpecial(startDate), formatSpecial(endDate)] as const

/**
 * The moment at which the shop's clock shows `shopTime`, in milliseconds. It is calculated twice, since the first result
 * may be on the wrong side of a change to or from summer time.
 */
export const gettTime = (shopTime: string): number => {
  const time = parseToUtcFields(shopTime).getTime()
  const withoutOffset = (moment: number) => isNaN(time) ? NaN : time - (toShopTimeInUtcFields(moment).getTime() - moment)
  return withoutOffset(withoutOffset(time))
}

const unitLength = { dd: 86_400_000, hh: 3_600_000, mm: 60_000, ss: 1000 }

/** Whole units from one time to another, rounded down; NaN if a text isn't a time. */
export const getTimeDiff = (from: string, to: string, unit: keyof typeof unitLength = 'mm') =>
  Math.floor((gettTime(to) - gettTime(from)) / unitLength[unit])

const toCompactDay = (value: string | number) => String(value).replace(/[T ].*/s, '').replaceAll('-', '')
const monthsSinceYear0 = (month: string) => Number(month.slice(0, 4)) * 12 + Number(month.slice(4))
const daysSince1970 = (day: string) => Date.parse(day.replace(/(\d{4})(\d\d)(\d\d)/, '$1-$2-$3')) / unitLength.dd

/** Returns 0 if a report may cover this period, otherwise the reason why not. */
export const checkDate = (reportStart: string | number, reportEnd: string | number): string | 0 => {
  const [from, to] = [toCompactDay(reportStart), toCompactDay(reportEnd)]
  if (from.length !== to.length) return txt('开始日期与结束日期格式不一致！')
  if (from.length === 6 && Math.abs(monthsSinceYear0(to) - monthsSinceYear0(from)) > 24) return txt('查询区间不能超过24个月！')
  if (from.length === 8 && Math.abs(daysSince1970(to) - daysSince1970(from)) > 730) return txt('查询区间不能超过730天！')
  return 0
}

/** Returns YYYY-MM-DD. `monthIndex` is counted from 0. Missing parts are taken from today. */
export const calculateDate = (day?: number, monthIndex?: number, year?: number): string => {
  const today = getShopTime()
  return formatDay(createUtcDate(year || today.getUTCFullYear(), monthIndex ?? today.getUTCMonth(), day || today.getUTCDate()))
}

/** `month` and the result are YYYY-MM. */
export const addMonths = (isoMonth: string, count: number) =>
  formatDay(createUtcDate(Number(isoMonth.slice(0, 4)), Number(isoMonth.slice(5)) - 1 + count, 1)).slice(0, 7)

/** `monthIndex` is counted from 0. */
export const getMonthDays = (year: number, monthIndex: number) => createUtcDate(year, monthIndex + 1, 0).getUTCDate()

/** A range of `count` whole months that begins with the month `monthIndex`, which is counted from 0. */
const rangeOfMonths = (year: number, monthIndex: number, count: number): DateRange => ({
  startDate: formatDay(createUtcDate(year, monthIndex, 1)),
  endDate: formatDay(createUtcDate(year, monthIndex + count, 0)),
})

/** The date that is this number of days after today, as YYYY-MM-DD. */
export const dayFromToday = (days: number) => {
  const today = getShopTime()
  return formatDay(createUtcDate(today.getUTCFullYear(), today.getUTCMonth(), today.getUTCDate() + days))
}

const daysSinceMonday = () => (getShopTime().getUTCDay() + 6) % 7

/** Monday to today. */
export const getThisWeek = (): DateRange => ({ startDate: dayFromToday(-daysSinceMonday()), endDate: dayFromToday(0) })

/** Monday to Sunday of last week. */
export const getlastWeek = (): DateRange =>
  ({ startDate: dayFromToday(-daysSinceMonday() - 7), endDate: dayFromToday(-daysSinceMonday() - 1) })

/**
 * `nthLatestMonth` 2 = all of last month, 3 = all of the month before last. Otherwise the month of `rangeEnd`, from its first
 * day until `rangeEnd`; in the current month at most until today.
 */
export const getAssignMonth = (rangeEnd: Moment, nthLatestMonth?: number | string): DateRange => {
  const today = getShopTime()
  if (Number(nthLatestMonth) === 2) return rangeOfMonths(today.getUTCFullYear(), today.getUTCMonth() - 1, 1)
  if (Number(nthLatestMonth) === 3) return rangeOfMonths(today.getUTCFullYear(), today.getUTCMonth() - 2, 1)
  const date = toDate(rangeEnd)
  const { startDate } = rangeOfMonths(date.getUTCFullYear(), date.getUTCMonth(), 1)
  const isThisMonth = startDate.slice(0, 7) === formatDay(today).slice(0, 7)
  return { startDate, endDate: formatDay(isThisMonth && date > today ? today : date) }
}

/** `nthLatestQuarter` 2 = last quarter, otherwise the whole current quarter. */
export const getQuarter = (nthLatestQuarter?: number | string): DateRange => {
  const today = getShopTime()
  const first = Math.floor(today.getUTCMonth() / 3) * 3
  return rangeOfMonths(today.getUTCFullYear(), Number(nthLatestQuarter) === 2 ? first - 3 : first, 3)
}

export const getAssignYear = (year?: number) => year ? rangeOfMonths(year, 0, 12) : undefined

/** "2024/5/3 9:05:07" and "2024-05-03T09:05:07" become "2024-05-03 09:05". */
export const formatDatetime = (time?: string) => (time ?? '')
  .replace(/T/gi, ' ')
  .replaceAll('/', '-')
  .replace(/([-: ])(\d)(?=[-: ])/g, (_, before, digit) => `${before}0${digit}`)
  .slice(0, 16)

/** Changes all days in a text from "20240503" to "2024/05/03". */
export const formatDate = (value?: number | string) => String(value || '').replace(/(\d{4})(\d\d)(\d\d)/g, '$1/$2/$3')
