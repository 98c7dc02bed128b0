import type { ReserveOrderStatus } from '#model/reserve.ts'
import { storage } from '#src/runtime/storage.ts'
import { calculateDate, getAssignYear, getMonthDays, getQuarter, getThisWeek, transDate, type DateRange } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

/** How far reservations are delivered. */
export const reservationStates = txt([
  { value: 0, text: '未执行', tag: 'brand' },
  { value: 1, text: '执行中', tag: 'warn' },
  { value: 2, text: '已完成', tag: 'plain' },
] as const satisfies { value: ReserveOrderStatus, text: string, tag: string }[])

/** Which reservations the list shows. */
interface ReservationFilter {
  /** The days are those of the order (1) or of the delivery (2). */
  orderDateType: 1 | 2
  start: string
  end: string
  /** The range by its number; its days are worked out anew each time, but for those that were chosen by hand. */
  filterDateType: number
  /** -1 = all. */
  statusFalg: -1 | ReserveOrderStatus
}

/** How the goods that are needed are summed up: in all (1) or by day of delivery (2). */
export interface DemandFilter {
  statsType: 1 | 2
  /** Leaves out goods of which there are enough. */
  hideZero: boolean
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    filterDateData: ReservationFilter
    filterTotalData: DemandFilter
  }
}

const todayParts = () => transDate().split('-').map(Number)
/** From a year ago to a year ahead: reservations are for later. */
const allDays = (): DateRange => {
  const [year = 0] = todayParts()
  return { startDate: calculateDate(undefined, undefined, year - 1), endDate: calculateDate(undefined, undefined, year + 1) }
}
const thisMonth = (): DateRange => {
  const [year = 0, month = 1] = todayParts()
  return { startDate: calculateDate(1), endDate: calculateDate(getMonthDays(year, month - 1)) }
}

/** All that are open, and what else is due from a year ago to a year ahead. */
export const allRange = -1
export const customRange = -2
export const reservationRanges: readonly { value: number, text: string, days?: () => DateRange }[] = [
  { value: allRange, text: txt('全部'), days: allDays },
  { value: 1, text: txt('本日'), days: () => ({ startDate: transDate(), endDate: transDate() }) },
  { value: 2, text: txt('本周'), days: getThisWeek },
  { value: 3, text: txt('本月'), days: thisMonth },
  { value: 4, text: txt('本季'), days: getQuarter },
  { value: 5, text: txt('本年'), days: () => getAssignYear(todayParts()[0]) ?? allDays() },
  { value: customRange, text: txt('自定义') },
]

/** A filter with another range, or with the same one as it stands today. */
export const withRange = (filter: ReservationFilter, filterDateType = filter.filterDateType): ReservationFilter => {
  const days = reservationRanges.find(({ value }) => value === filterDateType)?.days?.()
  return { ...filter, filterDateType, ...days && { start: days.startDate, end: days.endDate } }
}

/** What was chosen last on this phone; at first all reservations. */
export const reservationFilter = () => {
  const kept = storage.get('filterDateData')
  // Phones have kept a month, numbered 0, that nobody chose.
  return withRange(kept ?? { orderDateType: 2, start: '', end: '', filterDateType: allRange, statusFalg: -1 }, kept?.filterDateType || allRange)
}
