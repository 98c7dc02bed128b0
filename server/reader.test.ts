/*
 * Asks every route marked `reads` through the reader, working on a file copy of a test store, and
 * then checks that bad input is refused with a reply while an unknown route rejects.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startReader } from '#server/reader.ts'
import { domains } from '#server/domains.ts'
import { openDb } from '#server/db.ts'
import { startTestStore } from '#server/testing.ts'
import { testFolder } from '#server/testProcess.ts'

test('whatever is answered beside the counter only reads, and an error there ends nothing', async () => {
  const file = join(testFolder(), 'store.db')
  const { db, StoreID, owner } = startTestStore()
  // The reader takes a path and its thread connects by itself, so the store's data has to be in a
  // file first.
  db.exec(`vacuum into '${file}'`)
  openDb(file).close()
  const read = startReader(file)
  const ask = async (route: string, raw: string, page = '1') => JSON.parse(await read({
    UserID: owner, StoreID, Role: 1, isMaster: true, roleStr: '', token: '', address: '', phone: '', now: new Date(), route, raw,
    params: Object.fromEntries(Array.from(route.matchAll(/:(\w+)/g), ([, name = '']) => [name, /start|end/.test(name) ? '20260101' : { page, type: 'PurchaseOrder' }[name] ?? '1'])),
  }, () => false))

  const routes = domains.flatMap(domain => domain.routes).filter(({ reads }) => reads)
  // Without a minimum, an empty list would let the loop below pass unnoticed.
  expect(routes.length).toBeGreaterThan(20)
  for (const { method, path } of routes) expect(await ask(`${method} ${path}`, '{}'), path).toMatchObject({ ret: 200 })
  expect(await ask('POST /stat/product/sales/orderbypage', '{"Page":"first"}')).toMatchObject({ ret: -400 })
  await expect(ask('GET /no/such/report', '')).rejects.toThrow()
  const paged = routes.filter(({ path }) => path.includes(':page'))
  expect(paged.length).toBeGreaterThan(5)
  // Either code will do here; a thrown error would reject `ask` and fail the test.
  for (const { method, path } of paged) for (const page of ['NaN', '1.5']) expect([-400, 200], path).toContain((await ask(`${method} ${path}`, '{}', page)).ret)
  // Comes after the rejection on purpose: later questions must still get their reply.
  expect(await ask('GET /products', '')).toEqual({ ret: 200, Data: [] })
})
