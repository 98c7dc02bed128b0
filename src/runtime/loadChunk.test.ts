import { expect, test, vi } from 'vitest'
import { trackFirstTapOrKey, loadWhenOnline, loadChunk } from '#src/runtime/loadChunk.ts'
import { createPage, stack } from '#src/runtime/pages.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({ isBusy: () => false }))
stubLocalStorage()
vi.useFakeTimers()
vi.stubGlobal('fetch', async () => new Response('<script id="settings">'))
vi.stubGlobal('addEventListener', (_event: string, run: () => void) => run())
const reload = vi.fn()
vi.stubGlobal('location', { pathname: '/', reload })
let isTyping = true
vi.stubGlobal('document', { activeElement: { matches: () => isTyping } })

const load = () => Promise.reject(new TypeError())

test.each([
  ['which the user has asked for', () => {}, () => void loadChunk(load).catch(() => {})],
  ['that was already missing when it started', () => void loadWhenOnline(load), () => void stack.push(createPage('/pages/index/index'))],
])('the app reloads to get an app file %s, but never while someone is typing', async (_name, begin, goOn) => {
  trackFirstTapOrKey()
  begin()
  const startsWithin = async (seconds: number) => {
    reload.mockClear()
    goOn()
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    return reload.mock.calls.length
  }
  isTyping = true
  await vi.advanceTimersByTimeAsync(1000)
  expect(await startsWithin(60)).toBe(0)
  isTyping = false
  expect(await startsWithin(1)).toBe(1)
})
