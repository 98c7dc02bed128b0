import { reactive } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { followDay, isNewDay, turnDay } from './today.ts'

const at = (time: string) => {
  vi.setSystemTime(new Date(`2026-12-${time}`))
  turnDay()
}
beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers() })

it('tells each new day once, and what was kept over a reload at once', () => {
  at('25T23:59:59')
  const turns: string[] = []
  const follow = (day: string) => followDay(reactive({ day }), (now, before) => { turns.push(`${before} ${now}`) })
  follow('2026-12-25')
  follow('2026-12-24')
  expect(turns).toEqual(['2026-12-24 2026-12-25'])
  vi.advanceTimersByTime(1000)
  expect(isNewDay()).toBe(true)
  turnDay()
  at('26T12:00:00')
  expect(turns.slice(1)).toEqual(['2026-12-25 2026-12-26', '2026-12-25 2026-12-26'])
})
