/*
 * Runs `useServerData` without a page: the mocked `useAutoRefresh` only keeps the refresh
 * function, and the tests call it as `wakeUp`. Replies wait in a queue until `get` releases them,
 * so a test decides what happens while a request is pending. Fake timers control both the date and
 * the delay before old data is cleared.
 */
import { reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import { updateToday } from '#src/runtime/today.ts'
import { useServerData } from './serverData.ts'

let wakeUp = () => {}
vi.mock('#src/runtime/pages.ts', () => ({
  usePageState: (initial: object) => reactive(initial),
  useAutoRefresh: (read: () => void) => { wakeUp = read },
}))

/**
 * Uses `useServerData` as a page does. `get` replies to the oldest request that still waits; without `Data`, as if there was
 * no network.
 */
const phone = () => {
  const asked: ((reply: Reply<string>) => void)[] = []
  const answer = useServerData<string>(() => new Promise(resolve => { asked.push(resolve) }))
  return { answer, get: (Data?: string) => asked.shift()?.(Data ? { ret: 200, Data } : { ret: 0 }) }
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-12-25T12:00:00') })
  // Takes over the faked date, so that only the case that moves the clock to 2027 sees a new day.
  updateToday()
})
afterEach(() => { vi.useRealTimers() })

const noNetwork = '网络异常，请稍后再试'
const gone = { data: undefined, trouble: noNetwork }

test.for<[what: string, act: (load: () => unknown) => void, after: object]>([
  ['a refresh keeps the old data', () => wakeUp(), { data: 'December', trouble: undefined }],
  ['a change of the period removes the old data', load => load(), gone],
  ['a change of the period removes the old data, even if the phone wakes up in the meantime', load => {
    load()
    wakeUp()
  }, gone],
  ['a refresh on a new day removes the old data', () => {
    vi.setSystemTime(new Date('2027-01-01T08:00:00'))
    updateToday()
    wakeUp()
  }, gone],
])('without a network, %s', async ([, act, after]) => {
  const { answer, get } = phone()
  wakeUp()
  get('December')
  await vi.advanceTimersByTimeAsync(1000)
  act(() => answer.load())
  get()
  // The case with `load` and `wakeUp` has two requests waiting. The first reply is ignored as it
  // isn't the latest; the second, without network, finds the data outdated and removes it. In the
  // other cases the queue is already empty and this does nothing.
  get()
  await vi.advanceTimersByTimeAsync(1000)
  expect({ ...answer }).toMatchObject(after)
  wakeUp()
  get('January')
  await vi.advanceTimersByTimeAsync(1000)
  expect({ ...answer }).toMatchObject({ data: 'January', trouble: undefined })
})
