import { effectScope, ref } from 'vue'
import { beforeEach, expect, test } from 'vitest'
import type { ListChanges, Reply, WholeListQuery } from '#model/reply.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { createSearchIndex, defineCachedList } from './cachedList.ts'

interface Thing { id: number, name: string }

stubLocalStorage()

/**
 * A fake server with 1,500 records, which are two pages. Its replies wait until `answer` releases them. If `version` is set,
 * the server returns only what has `changed` since.
 */
let things: Thing[]
let version: number | undefined
let changed: number[]
let isAway: boolean
let asked: (WholeListQuery & { search?: string })[]
let waiting: (() => void)[]
const settled = () => new Promise(done => { setTimeout(done) })
const answer = async (...questions: (() => void)[]) => {
  for (const question of questions) question()
  await settled()
}
const answerAll = async () => { while (waiting.length) await answer(...waiting.splice(0)) }
const read = ({ Page, ...page }: WholeListQuery, search?: string) => new Promise<Reply<Thing[]> & ListChanges>(resolve => {
  asked.push({ Page, ...page, search })
  const { PageSize, After = Infinity, Since } = page
  const Changed = version && Since === version ? changed : undefined
  const Data = things
    .filter(({ id, name }) => name.includes(search ?? '') && id < After && (Changed?.includes(id) ?? true))
    .slice(0, PageSize)
  waiting.push(() => resolve(isAway ? { ret: 0 } : { ret: 200, Data, Version: version, Changed }))
})

const thingsUpTo = (last: number) => Array.from({ length: last }, (_, index) => ({ id: last - index, name: `No ${last - index}` }))

beforeEach(() => {
  things = thingsUpTo(1500)
  version = undefined
  changed = []
  isAway = false
  asked = []
  waiting = []
})

const names = createSearchIndex(({ name }: Thing) => [name])
const useThings = defineCachedList(({ id }: Thing) => id, names)
const open = (query: string) => {
  const search = ref('')
  const page = effectScope()
  const list = page.run(() => useThings(query, read, () => search.value))
  if (!list) throw new Error('no list')
  return { list, search, close: () => page.stop(), ids: () => names.find(list.rows, search.value).map(({ id }) => id) }
}

test('a search finds records that the phone hasn\'t loaded yet, and the whole list is loaded in the end', async () => {
  const { list, search, ids } = open('a')
  void list.refresh()
  await answer(...waiting.splice(0, 1))
  expect(list.rows).toHaveLength(50)
  search.value = 'No 17'
  await settled()
  await answer(...waiting.splice(-1))
  expect(ids()).toEqual([179, 178, 177, 176, 175, 174, 173, 172, 171, 170, 17])
  await answerAll()
  expect([list.state, list.rows.length, list.rows[0]?.id]).toEqual(['end', 1500, 1500])
})

test('a cached list is shown immediately, and stays without a network until the server replies again', async () => {
  const first = open('b')
  void first.list.refresh()
  await answerAll()

  const { list, search } = open('b')
  expect(list.rows).toHaveLength(1500)
  isAway = true
  void list.refresh()
  await answerAll()
  expect([list.state, list.rows.length]).toEqual(['failed', 1500])
  isAway = false
  things = things.slice(1)
  search.value = 'No 7'
  await settled()
  await answerAll()
  expect([list.state, list.rows[0]?.id]).toEqual(['end', 1499])

  expect(open('another warehouse').list.rows).toHaveLength(0)
})

test('pages share one cached list: loading stops when they close, resumes when one opens again, and later fetches only the changes', async () => {
  version = 1
  things = thingsUpTo(2500)
  const [first, second] = [open('shared'), open('shared')]
  for (const { list } of [first, second]) void list.refresh()
  await answer(...waiting.splice(0))
  first.close()
  second.close()
  await answerAll()
  expect(asked.filter(({ search }) => search === undefined)).toMatchObject([{ Since: 0 }, { Since: 0 }, { After: 1501 }])

  /** Opens the list again, and lets the server reply to all of its requests. */
  const openAgain = async () => {
    asked = []
    const { list, close } = open('shared')
    void list.refresh()
    await answerAll()
    close()
    return list
  }
  expect(await openAgain()).toMatchObject({ state: 'end', rows: { length: 2500 } })
  expect(asked).toMatchObject([{ Since: 1 }, { After: 501 }])

  things = [
    { id: 2501, name: 'new' },
    ...things.filter(({ id }) => id !== 700).map(thing => thing.id === 3 ? { id: 3, name: 'sold out' } : thing),
  ]
  changed = [2501, 700, 3]
  expect((await openAgain()).rows).toEqual(things)
  expect(asked).toMatchObject([{ Since: 1 }])
})
