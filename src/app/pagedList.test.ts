import { beforeEach, expect, it, vi } from 'vitest'
import type { PageQuery, Reply } from '#model/reply.ts'
import { createPagedList } from './pagedList.ts'

/** The records on a fake server. Its replies wait until a test calls `answer`. */
let stored: number[]
let asked: { query: PageQuery, answer: (isThere?: boolean) => Promise<void> }[]

const read = (query: PageQuery) => new Promise<Reply<number[]>>(resolve => {
  const answer = async (isThere = true) => {
    const first = (query.Page - 1) * query.PageSize
    resolve(isThere ? { ret: 200, Data: stored.slice(first, first + query.PageSize), Amount: stored.length } : { ret: 0 })
    await vi.waitFor(() => {})
  }
  asked.push({ query, answer })
})
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
const answerLast = (isThere?: boolean) => asked.at(-1)?.answer(isThere)

beforeEach(() => {
  stored = numbers(45)
  asked = []
})

it('goes on after a failure where it stopped, and asks for no page twice', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  expect(list).toMatchObject({ rows: numbers(20), total: 45, state: 'more' })
  void list.next()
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

it('shows what was asked last, though an older answer comes later', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  void list.restart()
  await asked[1]?.answer()
  stored = [99]
  await asked[0]?.answer()
  expect(list.rows).toEqual(numbers(20))
})

it('says why the server gives no rows', async () => {
  const list = createPagedList(async () => ({ ret: -1, Msg: '该门店已被禁用，请联系管理员' }), Number)
  await list.next()
  expect(list.state).toEqual({ refusal: '该门店已被禁用，请联系管理员' })
})

it('asks the same question again after a new search failed, without the rows of the old one', async () => {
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

it('misses and doubles no row when rows come and go meanwhile', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  stored.shift()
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

it('misses no row when one is deleted while the next page is on its way', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  void list.next()
  const coming = asked.at(-1)
  stored.shift()
  list.remove(1)
  await coming?.answer()
  await answerLast()
  expect(list.rows).toEqual(numbers(41).slice(1))
})

it('reads the first rows once more when others have deleted some of them', async () => {
  const list = createPagedList(read, row => row)
  void list.restart()
  await answerLast()
  stored.shift()
  void list.next()
  await answerLast()
  await answerLast()
  expect(list.rows).toEqual(numbers(41).slice(1))
})
