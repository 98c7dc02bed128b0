import { afterEach, expect, test, vi } from 'vitest'
import { createTapFilter } from '#src/utils/accidentalTaps.ts'

afterEach(() => { vi.useRealTimers() })

test.each([
  ['a double tap counts once', [0, 200], [true, false]],
  ['who taps on steadily gets on', [0, 340, 680, 1020, 1360], [true, false, true, false, true]],
  ['a clock that is set back holds nobody up', [0, -600_000, -599_000], [true, true, true]],
])('%s', (_, times, counted) => {
  vi.useFakeTimers()
  const isMeant = createTapFilter()
  expect(times.map(time => { vi.setSystemTime(1e12 + time); return isMeant(0) })).toEqual(counted)
})
