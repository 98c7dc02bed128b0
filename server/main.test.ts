/*
 * Starts real server processes on temporary data folders and checks how they start, refuse to
 * start and stop. The first test also works through the HTTP API, while the others judge by the
 * log, the message of a failed start or the database file. Steps in one folder build on each
 * other: a database must exist and its server must have stopped before the next start there can
 * succeed.
 */
import { writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Reply } from '#model/reply.ts'
import type { LoginResult } from '#model/user.ts'
import { digestOf } from '#server/accounts/passwords.ts'
import { openDb } from '#server/data/db.ts'
import { startServerProcess, createTestFolder } from '#server/testing/testServer.ts'

test('an empty server creates the demo store, and its log contains no password or token', async () => {
  // At `trace` the log is at its most detailed, so the search for secrets at the end covers as
  // much output as possible.
  const { url, readLog } = await startServerProcess(createTestFolder(), { DEMO_PASSWORD: 'abc123', LOG_LEVEL: 'trace' })
  const ask = async <T>(method: string, path: string, body?: object): Promise<Reply<T>> =>
    (await fetch(`${url}/salesapi/api${path}`, { method, body: body && JSON.stringify(body) })).json()

  const Password = digestOf('abc123')
  const { Data } = await ask<LoginResult>('POST', `/user/applet/login/${'0'.repeat(32)}`, { Mobile: '13800138000', Password })
  const token = Data?.Token ?? ''
  // This digest travels in the path of a request that is refused, so the log must leave it out as
  // well.
  const wrong = digestOf('xyz789')
  expect((await ask<object[]>('GET', `/products/${token}`)).Data).toHaveLength(61)
  const sale = {
    SalesOrder: { CustomerID: 1, TotalPriceFinal: 5, Pay: 5, SettleAccountID: 1 },
    SaleOrderProducts: [{ ProductID: 1, Amount: 1, TotalPriceFinal: 5 }],
  }
  const OrderID = (await ask<number>('POST', `/salesorderinfo/${token}`, sale)).Data
  await ask('DELETE', `/salesorder/${token}`, { SalesOrder: { OrderID } })
  expect((await ask('DELETE', `/user/account/cancellation/${wrong}/${token}`)).ret).toBe(203)
  // No route matches this path, yet it carries the token, which must stay out of the log here too.
  expect((await ask('GET', `/no/such/place/${token}`)).ret).toBe(404)
  // The log says who deleted a document, and when.
  expect(readLog())
    .toMatch(new RegExp(`"time":\\d+.*"route":"DELETE /salesorder","StoreID":1,"UserID":1,"deleted":${OrderID},.*request completed`))
  for (const secret of [token, Password, wrong, 'abc123']) expect(readLog()).not.toContain(secret)
}, 300_000)

test('no second server can start on the same data, and the first one stops soon despite an unfinished request', async () => {
  const folder = createTestFolder()
  const server = await startServerProcess(folder, { DEMO: 'No' })
  expect(server.readLog()).toContain(`There were no data yet in ${folder}`)
  await expect(startServerProcess(folder, { DEMO: 'off' })).rejects.toThrow('another server is running there')

  // A raw socket can send half a request: the header announces 100 bytes and only `{` follows, so
  // the server keeps waiting.
  const phone = connect(Number(new URL(server.url).port), 'localhost')
  // The stopping server may reset this connection. Without a listener, the `error` event would be
  // thrown and fail the test.
  phone.on('error', () => {}).write('POST /salesapi/api/user/unlogin HTTP/1.1\r\nhost: shop\r\ncontent-length: 100\r\n\r\n{')
  await (await fetch(`${server.url}/salesapi/server.html`)).text()
  const asked = Date.now()
  await server.stop()
  // The server waits 2 seconds at most for an unfinished request; the other 8 allow for a busy machine.
  expect(Date.now() - asked).toBeLessThan(10_000)
  // This start succeeds only if the stop released the lock, and it must find the `store.db` of the
  // first one.
  expect((await startServerProcess(folder, { DEMO: 'off' })).readLog()).not.toContain('no data')
}, 300_000)

test('the server refuses to start with a damaged lock file, and doesn\'t blame another running server', async () => {
  const folder = createTestFolder()
  // The text lacks the header of an SQLite file, so the lock fails with an error other than
  // "busy", which is passed on unchanged.
  writeFileSync(join(folder, 'running'), 'no database'.repeat(99))
  await expect(startServerProcess(folder, { DEMO: 'off' })).rejects.toThrow('file is not a database')
}, 300_000)

test('a server that can\'t start because its port is taken leaves the database as it was', async () => {
  const folder = createTestFolder()
  await (await startServerProcess(folder, { DEMO: 'off' })).stop()
  const version = (change = '') => {
    const db = openDb(join(folder, 'store.db'))
    db.exec(change)
    const found = db.get<{ user_version: number }>('pragma user_version')?.user_version
    db.close()
    return found
  }
  // Marks the database as one of an older version, which a start would raise.
  const before = version('pragma user_version = 20')
  const { port } = new URL((await startServerProcess(createTestFolder(), { DEMO: 'off' })).url)
  // The port is tried after the changes to the database but before their commit, so the exit
  // undoes them.
  await expect(startServerProcess(folder, { DEMO: 'off', PORT: port })).rejects.toThrow('EADDRINUSE')
  expect([before, version()]).toEqual([20, 20])
  await (await startServerProcess(folder, { DEMO: 'off' })).stop()
  // Shows that a start does raise the number; otherwise the 20 found above would prove nothing.
  expect(version()).toBeGreaterThan(20)
}, 300_000)

test.each([
  ['TZ', 'Asia/Beijing'],
  ['TZ', 'CST'],
  ['PORT', '2231o'],
  ['TLS_CERT', 'package.json'],
  ['TRUST_PROXY', 'nginx'],
  ['LOG_LEVEL', 'warning'],
])('the server refuses to start with %s=%s and names the setting', async (name, value) => {
  await expect(startServerProcess(createTestFolder(), { DEMO: 'off', TLS_KEY: name === 'TLS_CERT' ? value : '', [name]: value })).rejects.toThrow(name)
}, 300_000)
