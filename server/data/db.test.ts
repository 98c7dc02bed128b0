import { expect, test } from 'vitest'
import { openDb } from '#server/data/db.ts'
import { startTestStore } from '#server/testing/testing.ts'

test('a full disk is told in plain words, saves nothing by half, and keeps nobody from reading', async () => {
  const { api, db } = startTestStore()
  const { page_count } = db.get<{ page_count: number }>('pragma page_count') ?? { page_count: 0 }
  db.exec(`pragma max_page_count = ${page_count}`)
  const add = () => api('POST', '/product', { ProductName: '茶叶', Introduce: '香'.repeat(10_000) })
  expect(await add()).toMatchObject({ ret: -1, Msg: '服务器的硬盘已满，没有保存，请联系管理员' })
  expect((await api('GET', '/products')).Data).toEqual([])
  db.exec('pragma max_page_count = 100000')
  expect((await add()).ret).toBe(201)
})

test('the reason of a failure gets through a transaction that it has ended', () => {
  const db = openDb(':memory:')
  expect(() => db.transaction(() => {
    // SQLite does so itself when the disk is full.
    db.exec('rollback')
    throw new Error('the disk is full')
  })).toThrow('the disk is full')
})
