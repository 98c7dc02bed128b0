import { fork } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openDb } from '#server/data/db.ts'
import { domains } from '#server/serving/domains.ts'
import { createSlowReadRunner } from '#server/serving/reader.ts'
import { createTestFolder } from '#server/testing/testServer.ts'
import { startTestStore } from '#server/testing/testStore.ts'

vi.mock(import('node:child_process'), { spy: true })

/** Runs slow reads of a test store in a separate process. `open` writes the store to `file`, `ask` sends a request. */
const startTestReader = (maxIdle = 1000) => {
  const file = join(createTestFolder(), 'store.db')
  const { db, StoreID, owner } = startTestStore()
  const read = createSlowReadRunner(file, maxIdle)
  return {
    file,
    open: () => {
      db.exec(`vacuum into '${file}'`)
      openDb(file).close()
    },
    ask: async (route: string, raw: string, page = '1') => JSON.parse(await read({
      UserID: owner, StoreID, Role: 1, isMaster: true, roleStr: '', token: '', callerIP: '', phoneSecret: '', language: 'zh-CN',
      now: new Date(), route, raw,
      params: Object.fromEntries(Array.from(
        route.matchAll(/:(\w+)/g),
        ([, name = '']) => [name, /start|end/.test(name) ? '20260101' : { page, type: 'PurchaseOrder' }[name] ?? '1'],
      )),
    }, () => false)),
  }
}

test('every slow read works in the reader process, which can only read, and survives errors', async () => {
  const { open, ask } = startTestReader()
  open()
  const routes = domains.flatMap(domain => domain.routes).filter(({ isSlowRead }) => isSlowRead)
  expect(routes.length).toBeGreaterThan(20)
  for (const { method, path } of routes) expect(await ask(`${method} ${path}`, '{}'), path).toMatchObject({ ret: 200 })
  expect(await ask('POST /stat/product/sales/orderbypage', '{"Page":"first"}')).toMatchObject({ ret: -400 })
  await expect(ask('GET /no/such/report', '')).rejects.toThrow()
  const paged = routes.filter(({ path }) => path.includes(':page'))
  expect(paged.length).toBeGreaterThan(5)
  for (const { method, path } of paged) {
    for (const page of ['NaN', '1.5']) expect([-400, 200], path).toContain((await ask(`${method} ${path}`, '{}', page)).ret)
  }
  expect(await ask('GET /products', '')).toEqual({ ret: 200, Data: [] })
})

test('the process that answers slow requests ends when it is idle, and starts again for the next one, even after a crash', async () => {
  const { open, ask } = startTestReader(1)
  open()
  const started = vi.mocked(fork).mockClear()
  const lost = expect(ask('GET /products', '')).rejects.toThrow('ended before it answered')
  await new Promise(setImmediate)
  started.mock.results[0]?.value.kill('SIGKILL')
  await lost
  for (let pause = 0; pause < 4; pause++) {
    expect(await ask('GET /products', '')).toMatchObject({ ret: 200 })
    await new Promise(resolve => { setTimeout(resolve, pause) })
  }
  await vi.waitFor(() => expect(started.mock.results.at(-1)?.value.exitCode).toBe(0), 10_000)
})

test('the reader process ends without an error if the server stops during a request', async () => {
  const { file, open } = startTestReader()
  open()
  const reader = fork(new URL('./readerProcess.ts', import.meta.url), [file], { serialization: 'advanced' })
  reader.send({ route: 'GET /products', raw: '' })
  reader.disconnect()
  expect(await once(reader, 'exit')).toEqual([0, null])
})
