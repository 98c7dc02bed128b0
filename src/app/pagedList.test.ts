/*
 * Drives `createPagedList` against a fake server whose rows are plain numbers that serve as their
 * own ids. Most calls are started with `void`, because their promise settles only after the test
 * has answered the request that they add to `asked`. So a test chooses the order of the replies,
 * and can change `stored` while a request is under way.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { PageQuery, Reply } from '#model/reply.ts'
import { createPagedList } from './pagedList.ts'

/** The records on a fake server. Its replies wait until a test calls `answer`. */
let stored: number[]
let asked: { query: PageQuery, answer: (isThere?: boolean) => Promise<void> }[]

const read = (query: PageQuery) => new Promise<Reply<number[]>>(resolve => {
  // The rows are cut out when the test answers, not when the list asks, so changes to `stored` in
  // between reach the reply.
  const answer = async (isThere = true) => {
    const first = (query.Page - 1) * query.PageSize
    resolve(isThere ? { ret: 200, Data: stored.slice(first, first + query.PageSize), Amount: stored.length } : { ret: 0 })
    // Resolving only queues the code that awaits the reply; this wait lets the list process it
    // before the test goes on.
    await vi.waitFor(() => {})
  }
  asked.push({ query, answer })
})
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
/**
 * Looks up the newest request at each call, so a second call in a row can answer a request that
 * the list sent by itself.
 */
const answerLast = (isThere?: boolean) => asked.at(-1)?.answer(isThere)

beforeEach(() => {
  stored = numbers(45)
  asked = []
})

it('a list requests each page once, and only a failed one again', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  expect(list).toMatchObject({ rows: numbers(20), total: 45, state: 'more' })
  void list.next()
  // Sends nothing, since page 2 is still pending. Page 2 is asked for twice only because of the
  // failure.
  void list.next()
  await answerLast(false)
  expect(list).toMatchObject({ rows: numbers(20), state: 'failed' })
  void list.next()
  await answerLast()
  void list.next()
  await answerLast()
  await list.next()
  expect(list).toMatchObject({ rows: numbers(45), state: 'end' })
  expect(asked.map(({ query }) => query.Page)).toEqual([1, 2, 2, 3])
})

it('a list that is loaded twice shows the result of the later request, even if the earlier reply comes last', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  void list.restart()
  await asked[1]?.answer()
  // Makes the late reply differ from the first one, so the test would notice if it replaced the
  // rows.
  stored = [99]
  await asked[0]?.answer()
  expect(list.rows).toEqual(numbers(20))
})

it('a list that the server refuses has the server\'s reason as its state', async () => {
  const list = createPagedList(async () => ({ ret: -1, Msg: '该门店已被禁用，请联系管理员' }), Number)
  await list.next()
  expect(list.state).toEqual({ refusal: '该门店已被禁用，请联系管理员' })
})

it('a list that starts again scrolls to its beginning at once, and once more when other rows arrive, but not if only one was added', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  const readRestartCount = async () => {
    void list.restart()
    const atOnce = list.restartCount
    await answerLast()
    return [atOnce, list.restartCount]
  }
  // The reply is now 100, 1, 2 and so on. It still holds the old first row 1, so the count stays
  // at 2.
  stored.unshift(100)
  expect(await readRestartCount()).toEqual([2, 2])
  stored = [99]
  expect(await readRestartCount()).toEqual([3, 4])
})

it('a new search that fails removes the rows of the old one, and can be repeated', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  void list.restart()
  await answerLast(false)
  expect(list).toMatchObject({ rows: [], state: 'failed' })
  void list.next()
  await answerLast()
  expect(list.rows).toEqual(numbers(20))
})

it('a list has each row once, even if rows are added and deleted while it is open', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  stored.shift()
  // Leaves 19 rows, less than one page, so `next` loads page 1 again and gets 2 to 21.
  list.remove(1)
  void list.next()
  await answerLast()
  expect(list.rows).toEqual(numbers(21).slice(1))
  stored.unshift(0)
  void list.next()
  await answerLast()
  void list.next()
  await answerLast()
  expect(list).toMatchObject({ rows: numbers(45).slice(1), state: 'end' })
  void list.refresh()
  await answerLast()
  expect(list.rows).toEqual([0, ...numbers(45).slice(1)])
})

it('a list that is refreshed twice is loading until the second reply, so that its end then asks for the next rows', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  void list.refresh()
  void list.refresh()
  // Answers the first refresh, which is ignored because the second one is newer.
  await asked[1]?.answer()
  expect(list.state).toBe('loading')
  await answerLast()
  expect(list.state).toBe('more')
})

it('a list that is refreshed after one of its rows was deleted keeps its length, and so its scroll position', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  void list.next()
  await answerLast()
  stored.shift()
  list.remove(1)
  // Only 39 rows are left, but the list still counts two shown pages and so asks for 40 rows, 2 to
  // 41.
  void list.refresh()
  await answerLast()
  expect(list.rows).toEqual(numbers(41).slice(1))
})

it('a list misses no row if one is deleted while the next page is loading', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  void list.next()
  // Kept here because `remove` sends a refresh at once, which is then the last request.
  const coming = asked.at(-1)
  stored.shift()
  list.remove(1)
  await coming?.answer()
  await answerLast()
  expect(list.rows).toEqual(numbers(41).slice(1))
})

it('a list loads its first rows again if other users have deleted some of them', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  stored.shift()
  void list.next()
  // Page 2 now starts at 22, so 21 is missing. The total fell from 45 to 44, which makes the list
  // refresh; the next line answers that.
  await answerLast()
  await answerLast()
  expect(list.rows).toEqual(numbers(41).slice(1))
})
