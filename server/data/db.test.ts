import { expect, onTestFinished, test, vi } from 'vitest'
import { openDb } from '#server/data/db.ts'
import { startTestStore } from '#server/testing/testStore.ts'

test('on a full disk saving is refused with the reason, reading still works, and the log reports it once', async () => {
  const said = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => { vi.restoreAllMocks() })
  const { api, app, db } = startTestStore()
  const health = async () => (await app.inject('/salesapi/server.html')).statusCode
  const { page_count } = db.get<{ page_count: number }>('pragma page_count') ?? { page_count: 0 }
  db.exec(`pragma max_page_count = ${page_count}`)
  const add = () => api('POST', '/product', { ProductName: '茶叶', Introduce: '香'.repeat(10_000) })
  expect(await add()).toMatchObject({ ret: -1, Msg: '服务器的硬盘已满，没有保存，请联系管理员' })
  expect((await api('GET', '/products')).Data).toEqual([])
  expect([(await add()).ret, await health(), said.mock.calls]).toEqual([-1, 503, [['The disk is full: nothing can be saved']]])
  db.exec('pragma max_page_count = 100000')
  expect((await add()).ret).toBe(201)
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 120_000)
  expect(await health()).toBe(200)
})

test('an error that has already ended its transaction is thrown unchanged', () => {
  const db = openDb(':memory:')
  expect(() => db.transaction(() => {
    // SQLite itself does this when the disk is full.
    db.exec('rollback')
    throw new Error('the disk is full')
  })).toThrow('the disk is full')
})

test('after a query has failed in one request, it works in the next one', () => {
  const db = openDb(':memory:')
  const read = (json: string) => db.limitReads(1000, () => db.all('select value from json_each(?)', json))
  expect(() => read('{broken')).toThrow('malformed JSON')
  expect(read('[1]')).toEqual([{ value: 1 }])
})
