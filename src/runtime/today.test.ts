import { reactive } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { watchDay, isNewDay, updateDateForNewDay, updateToday, type KeptDate } from './today.ts'

const setTime = (time: string) => {
  vi.setSystemTime(new Date(`2026-12-${time}`))
  updateToday()
}
beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers() })

it('a new day is reported once, and immediately if it began before a reload', () => {
  setTime('25T23:59:59')
  const turns: string[] = []
  const follow = (day: string) => watchDay(reactive({ day }), (now, before) => { turns.push(`${before} ${now}`) })
  follow('2026-12-25')
  follow('2026-12-24')
  expect(turns).toEqual(['2026-12-24 2026-12-25'])
  vi.advanceTimersByTime(1000)
  expect(isNewDay()).toBe(true)
  updateToday()
  setTime('26T12:00:00')
  expect(turns.slice(1)).toEqual(['2026-12-25 2026-12-26', '2026-12-25 2026-12-26'])
})

it.each([
  ['that is today\'s changes to the new day', ['12-30', '12-31', '01-01'], ['12-30', '12-31', '01-01']],
  ['that is today\'s changes to the new day even if the phone slept for days', ['12-30', '01-02'], ['12-30', '01-02']],
  ['that the user has set to tomorrow stays unchanged', ['12-30', '12-31', '01-01', '01-02'], ['12-31', '12-31', '12-31', '12-31']],
  ['that the user has set to yesterday stays unchanged', ['12-30', '12-31'], ['12-29', '12-29']],
] as const)('when a new day begins, a form\'s date %s', (_name, days, dates) => {
  const full = (day: string) => `${day.startsWith('12') ? 2026 : 2027}-${day}`
  let kept: KeptDate = { date: full(dates[0]) }
  const shown = days.map((day, index) => {
    const before = days[index - 1]
    if (before) kept = updateDateForNewDay(kept, full(day), full(before))
    return kept.date
  })
  expect(shown).toEqual(dates.map(full))
})
