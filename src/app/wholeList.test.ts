/*
 * Drives whole lists against a pretend server that parks each question in `waiting`, so a test
 * decides which answer arrives first. `open` stands for a page showing one selection, and `answer`
 * or `answerAll` lets replies through. All tests share one `useThings`, which keeps its selections
 * between them, so each test needs its own query.
 */
import { effectScope, ref } from 'vue'
import { beforeEach, expect, test } from 'vitest'
import { fakeStorage } from '#src/runtime/storage.fake.ts'
import { textIndex, wholeList } from './wholeList.ts'

interface Thing { id: number, name: string }

fakeStorage()

/** A server with 1,500 things: two pages. Its answers wait until they are let through. */
let things: Thing[]
let isAway: boolean
let waiting: (() => void)[]
/**
 * A timer fires after pending promise callbacks, so Vue's watchers and the list's follow-up
 * questions have run by then.
 */
const settled = () => new Promise(done => { setTimeout(done) })
const answer = async (...questions: (() => void)[]) => {
  for (const question of questions) question()
  await settled()
}
/**
 * Loops because an answer can raise a new question.
 */
const answerAll = async () => { while (waiting.length) await answer(...waiting.splice(0)) }
const read = ({ Page, PageSize }: { Page: number, PageSize: number }, search: string) => new Promise<{ ret: number, Data?: Thing[] }>(resolve => {
  const Data = things.filter(({ name }) => name.includes(search)).slice((Page - 1) * PageSize, Page * PageSize)
  // Rows are picked when asked, but `isAway` counts when the answer is let through.
  waiting.push(() => resolve(isAway ? { ret: 0 } : { ret: 200, Data }))
})

beforeEach(() => {
  things = Array.from({ length: 1500 }, (_, place) => ({ id: 1500 - place, name: `No ${1500 - place}` }))
  isAway = false
  waiting = []
})

const names = textIndex(({ name }: Thing) => [name])
const useThings = wholeList(({ id }: Thing) => id, names)
/**
 * The list registers a watcher and a dispose hook, so it needs a scope.
 */
const open = (query: string) => {
  const search = ref('')
  const list = effectScope().run(() => useThings(query, read, () => search.value))
  if (!list) throw new Error('no list')
  return { list, search, ids: () => names.find(list.rows, search.value).map(({ id }) => id) }
}

test('a search finds what the phone has not read yet, and the whole list ends up complete', async () => {
  const { list, search, ids } = open('a')
  void list.refresh()
  await answer(...waiting.splice(0, 1))
  expect(list.rows).toHaveLength(50)
  search.value = 'No 17'
  await settled()
  // The search asked last, so its answer overtakes the full reading still waiting.
  await answer(...waiting.splice(-1))
  expect(ids()).toEqual([179, 178, 177, 176, 175, 174, 173, 172, 171, 170, 17])
  await answerAll()
  expect([list.state, list.rows.length, list.rows[0]?.id]).toEqual(['end', 1500, 1500])
})

test('the last list stands at once, survives a lost connection, and is read again once the server answers', async () => {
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
  // Only this search asks; its answer after the failure restarts the reading, which drops row
  // 1500.
  search.value = 'No 7'
  await settled()
  await answerAll()
  expect([list.state, list.rows[0]?.id]).toEqual(['end', 1499])

  expect(open('another warehouse').list.rows).toHaveLength(0)
})
