import { afterEach, expect, test, vi } from 'vitest'
import { createIntendedTapCheck } from '#src/utils/accidentalTaps.ts'

afterEach(() => { vi.useRealTimers() })

test.each([
  ['two taps on "delete" in the same row within 500 ms count as one', [0, 200], [true, false]],
  ['of steady taps on "delete" in the same row, 340 ms apart, every second one counts', [0, 340, 680, 1020, 1360], [true, false, true, false, true]],
  ['taps on "delete" still count after the phone\'s clock was set back', [0, -600_000, -599_000], [true, true, true]],
])('%s', (_, times, counted) => {
  vi.useFakeTimers()
  const isMeant = createIntendedTapCheck()
  expect(times.map(time => { vi.setSystemTime(1e12 + time); return isMeant(0) })).toEqual(counted)
})
