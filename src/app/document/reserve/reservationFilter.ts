import type { ReserveOrderStatus } from '#model/reserve.ts'
import { storage } from '#src/runtime/storage.ts'
import { calculateDate, getAssignYear, getMonthDays, getQuarter, getThisWeek, transDate, type DateRange } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

/** How much of a reservation is delivered: nothing, a part, or all. */
export const reservationStates = txt([
  { value: 0, text: '未执行', tag: 'brand' },
  { value: 1, text: '执行中', tag: 'warn' },
  { value: 2, text: '已完成', tag: 'plain' },
] as const satisfies { value: ReserveOrderStatus, text: string, tag: string }[])

interface ReservationFilter {
  /** `start` and `end` are order dates (1) or delivery dates (2). */
  orderDateType: 1 | 2
  start: string
  end: string
  /**
   * The `value` of one of the `reservationRanges`, such as this month. Its dates are calculated again each time, unless the
   * user chose them.
   */
  filterDateType: number
  /** -1 = all. */
  statusFalg: -1 | ReserveOrderStatus
}

/** For the list of products that reservations need: in all (1) or by delivery date (2). */
export interface DemandFilter {
  statsType: 1 | 2
  /** Hides products with enough stock. */
  hideZero: boolean
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    filterDateData: ReservationFilter
    filterTotalData: DemandFilter
  }
}

const todayParts = () => transDate().split('-').map(Number)
/** Reservations are for later dates, so the range reaches a year back and a year ahead. */
const yearBackAndAhead = (): DateRange => {
  const [year = 0] = todayParts()
  return { startDate: calculateDate(undefined, undefined, year - 1), endDate: calculateDate(undefined, undefined, year + 1) }
}
const thisMonth = (): DateRange => {
  const [year = 0, month = 1] = todayParts()
  return { startDate: calculateDate(1), endDate: calculateDate(getMonthDays(year, month - 1)) }
}

/** All open reservations of any date, and completed ones from a year ago to a year ahead. */
export const allRange = -1
export const customRange = -2
export const reservationRanges: readonly { value: number, text: string, days?: () => DateRange }[] = [
  { value: allRange, text: txt('全部'), days: yearBackAndAhead },
  { value: 1, text: txt('本日'), days: () => ({ startDate: transDate(), endDate: transDate() }) },
  { value: 2, text: txt('本周'), days: getThisWeek },
  { value: 3, text: txt('本月'), days: thisMonth },
  { value: 4, text: txt('本季'), days: getQuarter },
  { value: 5, text: txt('本年'), days: () => getAssignYear(todayParts()[0]) ?? yearBackAndAhead() },
  { value: customRange, text: txt('自定义') },
]

/** Sets another range. Without `filterDateType`, it updates the dates of the current range. */
export const withDateRange = (filter: ReservationFilter, filterDateType = filter.filterDateType): ReservationFilter => {
  const days = reservationRanges.find(({ value }) => value === filterDateType)?.days?.()
  return { ...filter, filterDateType, ...days && { start: days.startDate, end: days.endDate } }
}

/** The filter that was last used on this phone; at first all reservations. */
export const loadLastReservationFilter = () => {
  const stored = storage.get('filterDateData')
  // Older releases stored this month as range 0, though no one had chosen it: it counts as "all".
  return withDateRange(stored ?? { orderDateType: 2, start: '', end: '', filterDateType: allRange, statusFalg: -1 }, stored?.filterDateType || allRange)
}
