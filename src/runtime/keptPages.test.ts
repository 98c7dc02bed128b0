import { expect, test, vi } from 'vitest'
import { rememberPages } from '#src/runtime/keptPages.ts'
import { openPage, stack } from '#src/runtime/pages.ts'
import { fakeStorage } from '#src/runtime/storage.fake.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({}))
fakeStorage()

const picture = `data:image/jpeg;base64,${'A'.repeat(5000)}`
const saved = { state: { Desc: 'taxi', imgArr: ['/stored.jpg', picture], cover: picture } }
stack.push(openPage('/pages/detail/baoxiao/weibaoxiao/weibaoxiao', { url: '', title: '', begun: 'typed', saved }))

test.each([
  ['everything', 20_000, saved, undefined],
  ['all but the pictures', 2000, { state: { Desc: 'taxi', imgArr: ['/stored.jpg'], cover: '' } }, 'pictures'],
  ['only the address', 250, {}, 'typed'],
])('a reload finds %s where the browser keeps %i characters, and knows what is missing', (_name, most, left, lost) => {
  let text = ''
  vi.stubGlobal('sessionStorage', {
    setItem: (_key: string, value: string) => {
      if (value.length > most) throw new DOMException('', 'QuotaExceededError')
      text = value
    },
  })
  rememberPages()
  const { open } = JSON.parse(text)
  expect([open.pages[0].saved, open.lost]).toEqual([left, lost])
})
