import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { liveNotice, announce, announceUntilRead } from '#src/runtime/liveNotice.ts'

let page = new EventTarget()
const happen = (...kinds: string[]) => { for (const kind of kinds) page.dispatchEvent(new Event(kind)) }

beforeEach(() => {
  vi.useFakeTimers()
  page = new EventTarget()
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
})
afterEach(() => { vi.useRealTimers() })

test.each([
  ['a tap', 'pointerdown'],
  ['a key', 'keydown'],
])('a notice outlives %s that brought it by leaving a field, and is ended by the next one', (_name, begins) => {
  happen(begins)
  void announceUntilRead('请输入整数', 1500)
  // A tap on a label is followed by a second click, on the label's field.
  happen('click', 'click')
  expect(liveNotice.value.text).toBe('请输入整数')
  happen(begins, 'click')
  expect(liveNotice.value.text).toBe('')
})

test('a notice is ended by the press of a screen reader, which sends a click alone', () => {
  void announceUntilRead('请输入整数', 1500)
  vi.advanceTimersByTime(500)
  happen('click')
  expect(liveNotice.value.text).toBe('')
})

test('what was said of a press is gone after a while, but not what was said since', () => {
  announce('数量 1')
  vi.advanceTimersByTime(4000)
  announce('数量 2')
  vi.advanceTimersByTime(4000)
  expect(liveNotice.value.text).toBe('数量 2')
  vi.advanceTimersByTime(4000)
  expect(liveNotice.value.text).toBe('')
})
