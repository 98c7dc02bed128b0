import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { loadLastReservationFilter } from './reservationFilter.ts'

beforeEach(() => {
  stubLocalStorage()
  vi.useFakeTimers({ now: new Date('2026-12-26T09:00:00') })
})
afterEach(() => { vi.useRealTimers() })

it.each([
  ['a year back and a year ahead if nothing was ever chosen', undefined, '2025-12-26 2027-12-26'],
  ['a year back and a year ahead if only a status was chosen', 0, '2025-12-26 2027-12-26'],
  ['today if "today" was chosen yesterday', 1, '2026-12-26 2026-12-26'],
  ['this month if "this month" was chosen last month', 3, '2026-12-01 2026-12-31'],
  ['the same dates as before if the user chose dates', -2, '2026-11-25 2026-11-25'],
])('the list of reservations shows %s', (_, filterDateType, days) => {
  if (filterDateType !== undefined) {
    storage.set('filterDateData', { orderDateType: 1, start: '2026-11-25', end: '2026-11-25', filterDateType, statusFalg: 1 })
  }
  const { start, end } = loadLastReservationFilter()
  expect(`${start} ${end}`).toBe(days)
})
