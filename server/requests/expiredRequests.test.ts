import { createHash } from 'node:crypto'
import { Readable } from 'node:stream'
import { afterEach, expect, test, vi } from 'vitest'
import { openSession } from '#server/accounts/sessions.ts'
import { apiRoot } from '#server/serving/app.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const { app, db, owner, StoreID } = startTestStore()
const token = openSession(db, owner, StoreID)

afterEach(() => { vi.useRealTimers() })

/** The server's time in its last reply, which phones use as their clock. */
let heard = Date.now()

/**
 * Sends an other income. The phone began to send it 20 seconds before the time at which it gives up, which is `wait` seconds
 * from now. The body arrives after `after` milliseconds.
 */
const enter = async (RequestID: string, Pay: number, wait: number, after = 0, sent?: number, more: Record<string, string> = {}) => {
  const body = JSON.stringify({ RequestID, Pay, SettleAccountID: 1 })
  const payload = Readable.from((async function* () {
    await new Promise(done => setTimeout(done, after))
    yield body
  })())
  const until = Math.round(heard + wait * 1000)
  const headers = { 'content-type': 'application/json', sent: String(sent ?? until - 20_000), until: String(until), ...more }
  const answer = await app.inject({ method: 'POST', url: `${apiRoot}/otherincome/${token}`, payload, headers })
  heard = Number(answer.headers.time)
  return answer.json().ret
}

const incomes = (RequestID: string) => db.all<{ Pay: number }>(
  "select Pay from otherincome join posting using (StoreID, OrderID) where Kind = 'SRD' and RequestID = ?", RequestID).map(({ Pay }) => Pay)

test.each([
  ['comes after its phone has given up', [-1, 0], -408],
  ['was sent in time, but took too long', [0.1, 200], -408],
  ['was sent at a time that is still to come', [3600, 0], -408],
  ['was sent before there were clocks', [20, 0, -1e300], -408],
  ['comes in time', [20, 0], 201],
] as const)('a request that %s', async (name, [wait, after, sent], ret) => {
  heard = Date.now()
  expect([await enter(name, 10, wait, after, sent), incomes(name)]).toEqual([ret, ret === 201 ? [10] : []])
})

test('an older try changes nothing, nor does it bring back what was deleted', async () => {
  heard = Date.now()
  expect([await enter('x', 200, 20), await enter('x', 300, 15), incomes('x')]).toEqual([201, -408, [200]])
  const { OrderID } = db.get<{ OrderID: number }>("select OrderID from posting where RequestID = 'x'") ?? {}
  await app.inject({ method: 'DELETE', url: `${apiRoot}/otherincome/${OrderID}/${token}` })
  expect([incomes('x'), await enter('x', 300, 15), incomes('x')]).toEqual([[], -408, []])
})

test.each([
  ['that is answered', `/otherincomeid/${token}`, {}, -408],
  ['that is refused', `/otherincomeid/${token}`, { store: '999' }, -408],
  ['of a stranger', '/verifycode/image/0', {}, 201],
])('what a phone has given up before its time, as it tells with a request %s', async (name, path, more, ret) => {
  heard = Date.now()
  const [first = '', second = ''] = [1, 2].map(time => createHash('md5').update(name + time).digest('hex'))
  await app.inject({ method: 'GET', url: apiRoot + path, headers: { 'given-up': `${'0'.repeat(32)},${first}`, ...more } })
  expect([await enter(name, 10, 20, 0, undefined, { try: first }), incomes(name)]).toEqual([ret, ret === 201 ? [10] : []])
  expect([await enter(name, 10, 20, 0, undefined, { try: second }), incomes(name)]).toEqual([201, [10]])
})

test('phones whose program names no tries are heard, whatever others have given up', async () => {
  heard = Date.now()
  await app.inject({ method: 'GET', url: `${apiRoot}/otherincomeid/${token}`, headers: { 'given-up': ',undefined,unnamed' } })
  expect(await enter('unnamed', 10, 20)).toBe(201)
})

test('once the clock of the machine was set, the phone is refused once, hears it, and corrects what it had sent before', async () => {
  for (const hours of [-1, 1]) {
    heard = Date.now()
    const name = `set by ${hours}`
    expect(await enter(name, 10, 20)).toBe(201)
    vi.setSystemTime(Date.now() + hours * 3_600_000)
    expect([await enter(name, 20, 20), await enter(name, 20, 20), incomes(name)]).toEqual([-408, 201, [20]])
    vi.useRealTimers()
  }
})
