import { serverNow } from '#src/utils/clock.ts'
import { txt } from '#src/utils/txt.ts'

/** Two day texts (YYYY-MM-DD); both ends belong to the range. */
export interface DateRange {
  startDate: string
  endDate: string
}

type Moment = Date | number | string

const twoDigits = (part: number) => String(part).padStart(2, '0')

/** What a calendar and a clock show, kept as if it were UTC, where no hour is left out and none comes twice. */
const asUtc = (...parts: Parameters<typeof Date.UTC>) => new Date(Date.UTC(...parts))

const dayText = (date: Date) => `${String(date.getUTCFullYear()).padStart(4, '0')}-${twoDigits(date.getUTCMonth() + 1)}-${twoDigits(date.getUTCDate())}`
const clockText = (date: Date) => `${twoDigits(date.getUTCHours())}:${twoDigits(date.getUTCMinutes())}:${twoDigits(date.getUTCSeconds())}`

/** Reads the texts of the server and of the date pickers as the shop's time; anything else is an invalid date. */
const readDate = (text: string) => {
  const parts = /^\d{4}\D/.test(text) ? text.match(/\d+/g) ?? [] : []
  const [year = NaN, month = 1, day = 1, hour = 0, minute = 0, second = 0] = parts.map(Number)
  return asUtc(year, month - 1, day, hour, minute, second)
}

/** The shop's clock, where the phone's own shows another time. */
let shopClock: Intl.DateTimeFormat | undefined

/** Days begin when the shop's do, wherever the phone is. One that doesn't know the shop's time zone goes by its own. */
export const setShopTimeZone = (timeZone: string) => {
  const isKnown = timeZone && timeZone !== Intl.DateTimeFormat().resolvedOptions().timeZone
  try {
    shopClock = isKnown ? new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' }) : undefined
  } catch {
    shopClock = undefined
  }
}

/** What the shop's calendar and clock show at a moment. */
const toShopTime = (moment: Date | number) => shopClock
  ? readDate(shopClock.format(moment))
  : new Date(Number(moment) - new Date(moment).getTimezoneOffset() * 60_000)
const shopNow = () => toShopTime(serverNow())

const toDate = (moment: Moment) => typeof moment === 'string' ? readDate(moment) : toShopTime(moment)

/** "2024-05-03 09:05:07" */
export const formatTime = (moment: Date | number = serverNow()) => {
  const date = toShopTime(moment)
  return `${dayText(date)} ${clockText(date)}`
}

/** With a date: its day and the time of now, the way documents send their date. Without one: today. */
export const transDate = (date?: string, separator?: string) =>
  date ? `${date.slice(0, 10)} ${clockText(shopNow())}` : formatSpecial(dayText(shopNow()), separator || '-')

export const timeToString = (moment?: number | string) => {
  if (!moment) return undefined
  const date = toDate(moment)
  return { date: dayText(date), time: clockText(date) }
}

/** The day of a moment that the server gives in seconds or in milliseconds. */
export const timeToYYYYMMDD = (moment: number) => dayText(toShopTime(moment < 1e10 ? moment * 1000 : moment))

/** Fills the first run of each of y, M, d, h, m, s, q and S; one letter gives the bare number, more give two digits. */
export const dateFormat = (moment: Date, pattern: string) => {
  const date = toShopTime(moment)
  const parts: [RegExp, number][] = [
    [/M+/, date.getUTCMonth() + 1],
    [/d+/, date.getUTCDate()],
    [/h+/, date.getUTCHours()],
    [/m+/, date.getUTCMinutes()],
    [/s+/, date.getUTCSeconds()],
    [/q+/, Math.floor(date.getUTCMonth() / 3) + 1],
    [/S/, date.getUTCMilliseconds()],
  ]
  const withYear = pattern.replace(/y+/, run => dayText(date).slice(0, 4).slice(-run.length))
  return parts.reduce((text, [run, part]) => text.replace(run, ({ length }) => length > 1 ? twoDigits(part) : String(part)), withYear)
}

/** Changes the "-" of a date; without a separator a day becomes a compact one, "20240503". */
export const formatSpecial = (text?: string, separator = '') => (text ?? '').replaceAll('-', separator)

/** The ends of a range as compact days. */
export const compactRange = ({ startDate, endDate }: DateRange) => [formatSpecial(startDate), formatSpecial(endDate)] as const

/** The moment at which the shop's clock shows a time. Looked for twice: the first time, the clock may not have been changed yet. */
export const gettTime = (text: string) => {
  const time = readDate(text).getTime()
  const lessAhead = (moment: number) => isNaN(time) ? NaN : time - (toShopTime(moment).getTime() - moment)
  return lessAhead(lessAhead(time))
}

const unitLength = { dd: 86_400_000, hh: 3_600_000, mm: 60_000, ss: 1000 }

/** Whole units from one time to another, rounded down; not a number when a text is no time. */
export const getTimeDiff = (from: string, to: string, unit: keyof typeof unitLength = 'mm') =>
  Math.floor((gettTime(to) - gettTime(from)) / unitLength[unit])

const compactDay = (value: string | number) => String(value).replace(/[T ].*/s, '').replaceAll('-', '')
const monthNumber = (month: string) => Number(month.slice(0, 4)) * 12 + Number(month.slice(4))
const dayNumber = (day: string) => Date.parse(day.replace(/(\d{4})(\d\d)(\d\d)/, '$1-$2-$3')) / unitLength.dd

/** 0 when a report may ask for this span, else the text that says why not. */
export const checkDate = (start: string | number, end: string | number) => {
  const [from, to] = [compactDay(start), compactDay(end)]
  if (from.length !== to.length) return txt('开始日期与结束日期格式不一致！')
  if (from.length === 6 && Math.abs(monthNumber(to) - monthNumber(from)) > 24) return txt('查询区间不能超过24个月！')
  if (from.length === 8 && Math.abs(dayNumber(to) - dayNumber(from)) > 730) return txt('查询区间不能超过730天！')
  return 0
}

/** The day text of a day, a month counted from 0 and a year; what is missing is taken from today. */
export const calculateDate = (day?: number, month?: number, year?: number) => {
  const today = shopNow()
  return dayText(asUtc(year || today.getUTCFullYear(), month ?? today.getUTCMonth(), day || today.getUTCDate()))
}

/** The month (YYYY-MM) so many months after another. */
export const addMonths = (month: string, by: number) =>
  dayText(asUtc(Number(month.slice(0, 4)), Number(month.slice(5)) - 1 + by, 1)).slice(0, 7)

/** The number of days of a month counted from 0. */
export const getMonthDays = (year: number, month: number) => asUtc(year, month + 1, 0).getUTCDate()

/** From the first day of a month, counted from 0, to the last day of the `months`-th month from there. */
const wholeMonths = (year: number, month: number, months: number): DateRange => ({
  startDate: dayText(asUtc(year, month, 1)),
  endDate: dayText(asUtc(year, month + months, 0)),
})

/** The day so many days after today. */
export const dayFromToday = (days: number) => {
  const today = shopNow()
  return dayText(asUtc(today.getUTCFullYear(), today.getUTCMonth(), today.getUTCDate() + days))
}

const daysSinceMonday = () => (shopNow().getUTCDay() + 6) % 7

/** Monday to today. */
export const getThisWeek = (): DateRange => ({ startDate: dayFromToday(-daysSinceMonday()), endDate: dayFromToday(0) })

/** Monday to Sunday of the week before. */
export const getlastWeek = (): DateRange =>
  ({ startDate: dayFromToday(-daysSinceMonday() - 7), endDate: dayFromToday(-daysSinceMonday() - 1) })

/** Kind 2: last month; kind 3: the month before it; else the date's month up to the date, never beyond today in this month. */
export const getAssignMonth = (moment: Moment, kind?: number | string): DateRange => {
  const today = shopNow()
  if (Number(kind) === 2) return wholeMonths(today.getUTCFullYear(), today.getUTCMonth() - 1, 1)
  if (Number(kind) === 3) return wholeMonths(today.getUTCFullYear(), today.getUTCMonth() - 2, 1)
  const date = toDate(moment)
  const { startDate } = wholeMonths(date.getUTCFullYear(), date.getUTCMonth(), 1)
  const isThisMonth = startDate.slice(0, 7) === dayText(today).slice(0, 7)
  return { startDate, endDate: dayText(isThisMonth && date > today ? today : date) }
}

/** Kind 2: the quarter before; else the current one, to its last day. */
export const getQuarter = (kind?: number | string): DateRange => {
  const today = shopNow()
  const first = Math.floor(today.getUTCMonth() / 3) * 3
  return wholeMonths(today.getUTCFullYear(), Number(kind) === 2 ? first - 3 : first, 3)
}

export const getAssignYear = (year?: number) => year ? wholeMonths(year, 0, 12) : undefined

/** "2024/5/3 9:05:07" and "2024-05-03T09:05:07" become "2024-05-03 09:05". */
export const formatDatetime = (time?: string) => (time ?? '')
  .replace(/T/gi, ' ')
  .replaceAll('/', '-')
  .replace(/([-: ])(\d)(?=[-: ])/g, (_, before, digit) => `${before}0${digit}`)
  .slice(0, 16)

/** Writes every compact day in a text as "2024/05/03". */
export const formatDate = (value?: number | string) => String(value || '').replace(/(\d{4})(\d\d)(\d\d)/g, '$1/$2/$3')
