import { cents } from '#model/rounding.ts'
import type { TrendRow } from '#model/stat.ts'
import { getLanguage } from '#src/app/language.ts'
import { formatSpecial, getMonthDays, transDate, type DateRange } from '#src/utils/dates.ts'
import { asWritten } from '#src/utils/txt.ts'

/** A column of a chart: a day or a month. `label` is short, for the axis; `name` is the date as people say it. */
interface TrendPoint {
  /** YYYYMMDD or YYYYMM. */
  key: string
  label: string
  name: string
  value: number
}

export interface Trend {
  points: TrendPoint[]
  /** The index of the column that is highlighted at first. */
  highlightedIndex: number
}

const twoDigits = (part: number) => String(part).padStart(2, '0')

/** All days from `start` to `end`, as YYYYMMDD. */
const listDays = (start: string, end: string) => {
  const days: string[] = []
  let [year, month, day] = [Number(start.slice(0, 4)), Number(start.slice(4, 6)), Number(start.slice(6))]
  for (;;) {
    const key = `${year}${twoDigits(month)}${twoDigits(day)}`
    if (key > end) return days
    days.push(key)
    if (++day <= getMonthDays(year, month - 1)) continue
    day = 1
    if (++month > 12) [year, month] = [year + 1, 1]
  }
}

const toTrendPoint = (key: string, value: number): TrendPoint => {
  const [year, month, day] = [key.slice(0, 4), key.slice(4, 6), key.slice(6)]
  const { hasWordSpaces, dayFirst } = getLanguage()
  const parts = day ? [month, day] : [year, month]
  const label = (dayFirst ? parts.toReversed() : parts).join('/')
  return { key, label, name: hasWordSpaces ? label : day ? asWritten(`${month}月${day}日`) : asWritten(`${year}年${month}月`), value }
}

/** For more days than this, there is one column for each month. */
const maxDailyColumns = 31

/**
 * Adds up the amounts of each day, or of each month if there are many days. The columns cover the whole period, and continue
 * if `rows` have later dates. Today's column is highlighted. Without one, the last is, or with `sameDay` that of the same
 * day in the shown month.
 */
export const buildTrend = (
  rows: readonly Pick<TrendRow, 'Date' | 'Price'>[],
  { startDate, endDate }: DateRange,
  { sameDay = false, today = transDate() } = {},
): Trend => {
  const [start, now] = [formatSpecial(startDate), formatSpecial(today)]
  const end = rows.reduce((last, { Date }) => String(Date) > last ? String(Date) : last, formatSpecial(endDate))
  const days = listDays(start, end)
  const keys = days.length <= maxDailyColumns ? days : [...new Set(days.map(day => day.slice(0, 6)))]
  const length = keys[0]?.length ?? 0
  const sums = new Map<string, number>()
  for (const { Date, Price } of rows) {
    const key = String(Date).slice(0, length)
    sums.set(key, cents((sums.get(key) ?? 0) + Price))
  }
  const at = [now.slice(0, length), ...sameDay ? [start.slice(0, 6) + now.slice(6)] : []]
    .map(key => keys.indexOf(key))
    .find(place => place >= 0)
  return { points: keys.map(key => toTrendPoint(key, sums.get(key) ?? 0)), highlightedIndex: at ?? keys.length - 1 }
}
