import { expect, test, vi } from 'vitest'
import { fakeStorage } from '#src/runtime/storage.fake.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({}))
fakeStorage()

/** What a tab keeps: no more than so many characters. */
const tab = new Map<string, string>()
let most = Infinity
let writes: string[] = []
vi.stubGlobal('sessionStorage', {
  getItem: (key: string) => tab.get(key) ?? null,
  setItem: (key: string, value: string) => {
    const others = [...tab].filter(([name]) => name !== key).reduce((length, [, text]) => length + text.length, 0)
    if (others + value.length > most) throw new DOMException('', 'QuotaExceededError')
    tab.set(key, value)
    writes.push(value)
  },
  removeItem: (key: string) => tab.delete(key),
})

const picture = `data:image/jpeg;base64,${'A'.repeat(5000)}`
const saved = { state: { Desc: 'taxi', imgArr: ['/stored.jpg', picture], cover: picture } }

/** The app as a start of it finds the tab. */
const start = async () => {
  vi.resetModules()
  const { openPage, stack } = await import('#src/runtime/pages.ts')
  const { reopenPages, rememberPages } = await import('#src/runtime/keptPages.ts')
  return { openPage, stack, reopenPages, rememberPages }
}

test('a form that an earlier build has sent keeps its name', async () => {
  const page = { url: '/pages/store/store', title: '', begun: 'sent', saved: { entry: { name: 'form', isUnanswered: true } } }
  tab.set('vantrel.pages', JSON.stringify({ shape: 2, waiting: [], open: { UserID: 0, StoreID: 0, rights: '', handed: {}, pages: [page] } }))
  vi.stubGlobal('history', { state: { depth: 0 } })
  vi.stubGlobal('location', { hash: '#/pages/store/store' })
  vi.stubGlobal('requestAnimationFrame', () => {})
  const { stack, reopenPages } = await start()
  reopenPages(() => ({ UserID: 0, StoreID: 0, rights: '' }))
  expect(stack[0]?.saved.entry).toMatchObject({ RequestID: 'form', isUnanswered: true })
})

test.each([
  ['everything', 20_000, saved, undefined],
  ['all but the pictures', 2000, { state: { Desc: 'taxi', imgArr: ['/stored.jpg'], cover: '' } }, 'pictures'],
  ['only the address', 300, {}, 'typed'],
])('a reload finds %s where the browser keeps %i characters, and knows what is missing', async (_name, room, left, lost) => {
  tab.clear()
  most = room
  const first = await start()
  first.stack.push(first.openPage('/pages/detail/baoxiao/weibaoxiao/weibaoxiao', { url: '', title: '', begun: 'typed', saved }))
  first.rememberPages()
  writes = []
  first.rememberPages()
  expect(writes.join()).not.toContain(picture)

  vi.stubGlobal('history', { state: { depth: 0 } })
  vi.stubGlobal('location', { hash: '#/pages/detail/baoxiao/weibaoxiao/weibaoxiao' })
  vi.stubGlobal('requestAnimationFrame', () => {})
  const next = await start()
  expect(next.reopenPages(() => ({ UserID: 0, StoreID: 0, rights: '' }))).toBe(true)
  expect(next.stack[0]?.saved).toEqual(left)
  expect(JSON.parse(tab.get('vantrel.pages') ?? '').open.lost).toBe(lost)
})
