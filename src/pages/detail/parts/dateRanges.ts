import { serverNow } from '#src/utils/clock.ts'
import { getAssignMonth, getAssignYear, getlastWeek, getQuarter, getThisWeek, transDate, type DateRange } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

const today = (): DateRange => ({ startDate: transDate(), endDate: transDate() })
const thisMonth = () => getAssignMonth(serverNow())
const yearBefore = (years: number) => getAssignYear(Number(transDate().slice(0, 4)) - years) ?? today()

/** In the order in which they are shown. */
export const ranges = [
  { value: 1, text: txt('今日'), days: today },
  { value: 5, text: txt('上周'), days: getlastWeek },
  { value: 2, text: txt('本周'), days: getThisWeek },
  { value: 6, text: txt('上月'), days: () => getAssignMonth(serverNow(), 2) },
  { value: 3, text: txt('本月'), days: thisMonth },
  { value: 7, text: txt('上季度'), days: () => getQuarter(2) },
  { value: 8, text: txt('本季度'), days: () => getQuarter(1) },
  { value: 9, text: txt('去年'), days: () => yearBefore(1) },
  { value: 4, text: txt('本年'), days: () => yearBefore(0) },
] as const

/** The range of lists that show documents of any day by default. */
export const anyDay = { value: 10, text: txt('全部'), days: (): DateRange => ({ startDate: '', endDate: '' }) } as const

/** `kind` is the `value` of a quick range; 0 = the dates were chosen by hand. */
export interface ListRange extends DateRange {
  kind: number
}

/** Moves a quick range on to the current day: "today" chosen yesterday becomes today. Other ranges stay. */
export const withCurrentDays = (range: ListRange): ListRange => ({ ...range, ...ranges.find(({ value }) => value === range.kind)?.days() })

export const defaultRange = (): ListRange => ({ ...thisMonth(), kind: 3 })
