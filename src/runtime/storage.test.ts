import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'

/** Starts the app again: what it had only in memory is lost. */
const startApp = async () => {
  vi.resetModules()
  return import('#src/runtime/storage.ts')
}

const refuse = (name: string) => () => { throw new DOMException('refused', name) }

let kept = stubLocalStorage()
beforeEach(() => { kept = stubLocalStorage() })
afterEach(() => { vi.restoreAllMocks() })

test.each([
  ['refuses access to its storage', () => vi.spyOn(globalThis, 'localStorage', 'get').mockImplementation(refuse('SecurityError'))],
  ['refuses to store anything', () => vi.spyOn(localStorage, 'setItem').mockImplementation(refuse('QuotaExceededError'))],
  ['has no storage', () => vi.stubGlobal('localStorage', null)],
])('if the browser %s, values last until the app is closed, and the app knows that they will be lost', async (_name, limit) => {
  limit()
  const { storage, hasUnstoredValues } = await startApp()
  storage.set('token', 'T')
  storage.set('Mobile', '139')
  storage.set('Mobile', '138')
  expect([storage.get('token'), storage.take('Mobile'), storage.get('Mobile'), hasUnstoredValues.value]).toEqual(['T', '138', undefined, true])
  expect(storage.allExcept([])).toEqual({ 'vantrel.token': '"T"' })
  storage.keepOnly([])
  storage.putBack({ 'vantrel.token': '"back"' })
  expect(storage.get('token')).toBe('back')
  expect((await startApp()).storage.get('token')).toBeUndefined()
})

test('a full phone deletes long lists to store a new value; if that is not enough, the old value is deleted too', async () => {
  const { storage, hasUnstoredValues } = await startApp()
  const room = 60
  const set = localStorage.setItem.bind(localStorage)
  vi.spyOn(localStorage, 'setItem').mockImplementation((name, text) => {
    const others = [...kept].filter(([key]) => key !== name).reduce((sum, [, value]) => sum + value.length, 0)
    if (others + text.length > room) refuse('QuotaExceededError')()
    set(name, text)
  })
  kept.set('vantrel.productList', '茶杯'.repeat(20))
  storage.set('token', 'short')
  storage.set('token', 'a longer one, for which there is room')
  expect([...kept.keys(), hasUnstoredValues.value]).toEqual(['vantrel.token', false])

  storage.set('token', 'x'.repeat(room))
  expect([storage.get('token'), hasUnstoredValues.value]).toEqual(['x'.repeat(room), true])
  expect((await startApp()).storage.get('token')).toBeUndefined()
})
