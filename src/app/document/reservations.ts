import type { ReserveOrderStatus } from '#model/reserve.ts'
import { storage } from '#src/runtime/storage.ts'
import { getAssignMonth } from '#src/utils/dates.ts'
import { txt } from '#src/utils/written.ts'

/** How far reservations are delivered. */
export const reservationStates = txt([
  { value: 0, text: '未执行', tag: 'brand' },
  { value: 1, text: '执行中', tag: 'warn' },
  { value: 2, text: '已完成', tag: 'plain' },
] as const satisfies { value: ReserveOrderStatus, text: string, tag: string }[])

/** Which reservations the list shows. */
export interface ReservationFilter {
  /** The days are those of the order (1) or of the delivery (2). */
  orderDateType: 1 | 2
  start: string
  end: string
  /** The range by its number on the filter page; 0 = none of them. */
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

/** What was chosen last on this phone; at first the goods that were to be delivered this month, up to today. */
export const reservationFilter = (): ReservationFilter => {
  const { startDate: start, endDate: end } = getAssignMonth(new Date())
  return storage.get('filterDateData') ?? { orderDateType: 2, start, end, filterDateType: 0, statusFalg: -1 }
}
