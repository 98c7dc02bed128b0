import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { liveNotice, announce, showToScreenReadersUntilRead } from '#src/runtime/liveNotice.ts'

let page = new EventTarget()
const sendEvents = (...kinds: string[]) => { for (const kind of kinds) page.dispatchEvent(new Event(kind)) }

beforeEach(() => {
  vi.useFakeTimers()
  page = new EventTarget()
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
})
afterEach(() => { vi.useRealTimers() })

test.each([
  ['a tap', 'pointerdown'],
  ['a key', 'keydown'],
])('a notice that %s brings up by leaving a field is hidden only by the next tap or key', (_name, begins) => {
  sendEvents(begins)
  void showToScreenReadersUntilRead('请输入整数', 1500)
  // A tap on a label is followed by a second click, on the label's field.
  sendEvents('click', 'click')
  expect(liveNotice.value.text).toBe('请输入整数')
  sendEvents(begins, 'click')
  expect(liveNotice.value.text).toBe('')
})

test('a notice is hidden when a screen reader presses something, which sends only a click', () => {
  void showToScreenReadersUntilRead('请输入整数', 1500)
  vi.advanceTimersByTime(500)
  sendEvents('click')
  expect(liveNotice.value.text).toBe('')
})

test('an announcement for screen readers is removed after a while, but a newer one stays', () => {
  announce('数量 1')
  vi.advanceTimersByTime(4000)
  announce('数量 2')
  vi.advanceTimersByTime(4000)
  expect(liveNotice.value.text).toBe('数量 2')
  vi.advanceTimersByTime(4000)
  expect(liveNotice.value.text).toBe('')
})
