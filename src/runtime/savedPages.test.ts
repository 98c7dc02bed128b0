import { expect, test, vi } from 'vitest'
import { mayHaveBeenSaved } from '#src/runtime/submission.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({}))
stubLocalStorage()

/** The tab's `sessionStorage`, with limited space. */
const tab = new Map<string, string>()
let maxLength = Infinity
let writes: string[] = []
vi.stubGlobal('sessionStorage', {
  getItem: (key: string) => tab.get(key) ?? null,
  setItem: (key: string, value: string) => {
    const others = [...tab].filter(([name]) => name !== key).reduce((length, [, text]) => length + text.length, 0)
    if (others + value.length > maxLength) throw new DOMException('', 'QuotaExceededError')
    tab.set(key, value)
    writes.push(value)
  },
  removeItem: (key: string) => tab.delete(key),
})

const picture = `data:image/jpeg;base64,${'A'.repeat(5000)}`
const saved = { state: { Desc: 'taxi', imgArr: ['/stored.jpg', picture], cover: picture } }

/** Starts the app again in the same tab. */
const startApp = async () => {
  vi.resetModules()
  const { createPage, stack } = await import('#src/runtime/pages.ts')
  const { reopenPagesAfterReload, savePages } = await import('#src/runtime/savedPages.ts')
  return { createPage, stack, reopenPagesAfterReload, rememberPages: savePages }
}

test.each([
  ['a form', { entry: { name: 'form', isUnanswered: false } }],
  ['a form that had got no reply before', { entry: { name: 'form', isUnanswered: true } }],
  ['a delivery', { entry: { name: 'other' }, state: { form: { RequestID: 'form' } } }],
  ['a document of the billing page for over a second', {
    entry: { name: 'other' },
    state: { forms: { sale: { RequestID: 'form', sent: {} }, receipt: { RequestID: 'next', totalAmount: 5 } } },
  }],
  ['a document of the billing page for less than a second', {
    entry: { name: 'other' },
    state: { forms: { sale: { RequestID: 'form', totalAmount: 5 }, receipt: { RequestID: 'next', totalAmount: 0 } } },
  }],
])('if the app was updated while it was sending %s, the form counts as possibly saved and keeps its id', async (_name, kept) => {
  const page = { url: '/pages/store/store', title: '', begun: 'sent', saved: kept }
  tab.set('vantrel.pages', JSON.stringify({
    shape: 2, waiting: [], open: { UserID: 0, StoreID: 0, rights: '', handed: {}, pages: [page] },
  }))
  vi.stubGlobal('history', { state: { depth: 0 } })
  vi.stubGlobal('location', { hash: '#/pages/store/store' })
  vi.stubGlobal('requestAnimationFrame', () => {})
  const { stack, reopenPagesAfterReload } = await startApp()
  reopenPagesAfterReload(() => ({ UserID: 0, StoreID: 0, rights: '' }))
  const unanswered: string[] = []
  JSON.stringify(stack[0]?.saved, (_key, value) => {
    if (value.RequestID && mayHaveBeenSaved(value)) unanswered.push(value.RequestID)
    return value
  })
  expect(unanswered).toEqual(['form'])
})

test.each([
  ['everything', 20_000, saved, undefined],
  ['all but the pictures', 2000, { state: { Desc: 'taxi', imgArr: ['/stored.jpg'], cover: '' } }, 'pictures'],
  ['only its URL', 300, {}, 'typed'],
])('after a reload the page comes back with %s if the browser can store %i characters, and knows which loss to report', async (_name, room, left, lost) => {
  tab.clear()
  maxLength = room
  const first = await startApp()
  first.stack.push(first.createPage('/pages/detail/baoxiao/weibaoxiao/weibaoxiao', { url: '', title: '', begun: 'typed', saved }))
  first.rememberPages()
  writes = []
  first.rememberPages()
  expect(writes.join()).not.toContain(picture)

  vi.stubGlobal('history', { state: { depth: 0 } })
  vi.stubGlobal('location', { hash: '#/pages/detail/baoxiao/weibaoxiao/weibaoxiao' })
  vi.stubGlobal('requestAnimationFrame', () => {})
  const next = await startApp()
  expect(next.reopenPagesAfterReload(() => ({ UserID: 0, StoreID: 0, rights: '' }))).toBe(true)
  expect(next.stack[0]?.saved).toEqual(left)
  expect(JSON.parse(tab.get('vantrel.pages') ?? '').open.lost).toBe(lost)
})
