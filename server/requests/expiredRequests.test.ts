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
let serverTime = Date.now()

/**
 * Sends an income. The phone began to send it 20 seconds before the time at which it gives up, which is `wait` seconds from
 * now. The body arrives after `after` milliseconds.
 */
const sendIncome = async (RequestID: string, Pay: number, wait: number, after = 0, sent?: number, more: Record<string, string> = {}) => {
  const body = JSON.stringify({ RequestID, Pay, SettleAccountID: 1 })
  const payload = Readable.from((async function* () {
    await new Promise(done => setTimeout(done, after))
    yield body
  })())
  const until = Math.round(serverTime + wait * 1000)
  const headers = { 'content-type': 'application/json', sent: String(sent ?? until - 20_000), until: String(until), ...more }
  const answer = await app.inject({ method: 'POST', url: `${apiRoot}/otherincome/${token}`, payload, headers })
  serverTime = Number(answer.headers.time)
  return answer.json().ret
}

const incomes = (RequestID: string) => db.all<{ Pay: number }>(
  "select Pay from otherincome join posting using (StoreID, OrderID) where Kind = 'SRD' and RequestID = ?", RequestID).map(({ Pay }) => Pay)

test.each([
  ['that arrives after its phone has stopped waiting is refused', [-1, 0], -408],
  ['that takes longer to arrive than its phone waits is refused', [0.1, 200], -408],
  ['that was sent at a time in the future is refused', [3600, 0], -408],
  ['that was sent at an impossible time is refused', [20, 0, -1e300], -408],
  ['that arrives in time is saved', [20, 0], 201],
] as const)('a request is saved only while its phone waits for the reply: one %s', async (name, [wait, after, sent], ret) => {
  serverTime = Date.now()
  expect([await sendIncome(name, 10, wait, after, sent), incomes(name)]).toEqual([ret, ret === 201 ? [10] : []])
})

test('an older try of a form that arrives after a newer one changes nothing, and doesn\'t bring back a deleted document', async () => {
  serverTime = Date.now()
  expect([await sendIncome('x', 200, 20), await sendIncome('x', 300, 15), incomes('x')]).toEqual([201, -408, [200]])
  const { OrderID } = db.get<{ OrderID: number }>("select OrderID from posting where RequestID = 'x'") ?? {}
  await app.inject({ method: 'DELETE', url: `${apiRoot}/otherincome/${OrderID}/${token}` })
  expect([incomes('x'), await sendIncome('x', 300, 15), incomes('x')]).toEqual([[], -408, []])
})

test.each([
  ['is refused after the phone has reported it in a request that succeeds', `/otherincomeid/${token}`, {}, -408],
  ['is refused after the phone has reported it in a request that is refused', `/otherincomeid/${token}`, { store: '999' }, -408],
  ['is saved if only a caller without a sign-in has reported it', '/verifycode/image/0', {}, 201],
])('a try that the phone has given up on %s', async (name, path, more, ret) => {
  serverTime = Date.now()
  const [first = '', second = ''] = [1, 2].map(time => createHash('md5').update(name + time).digest('hex'))
  await app.inject({ method: 'GET', url: apiRoot + path, headers: { 'given-up': `${'0'.repeat(32)},${first}`, ...more } })
  expect([await sendIncome(name, 10, 20, 0, undefined, { try: first }), incomes(name)]).toEqual([ret, ret === 201 ? [10] : []])
  expect([await sendIncome(name, 10, 20, 0, undefined, { try: second }), incomes(name)]).toEqual([201, [10]])
})

test('a request without a `try` header is saved, even after the phone has reported invalid tries as given up', async () => {
  serverTime = Date.now()
  await app.inject({ method: 'GET', url: `${apiRoot}/otherincomeid/${token}`, headers: { 'given-up': ',undefined,unnamed' } })
  expect(await sendIncome('unnamed', 10, 20)).toBe(201)
})

test('after the server\'s clock was changed, a phone is refused once, and its next try succeeds', async () => {
  for (const hours of [-1, 1]) {
    serverTime = Date.now()
    const name = `set by ${hours}`
    expect(await sendIncome(name, 10, 20)).toBe(201)
    vi.setSystemTime(Date.now() + hours * 3_600_000)
    expect([await sendIncome(name, 20, 20), await sendIncome(name, 20, 20), incomes(name)]).toEqual([-408, 201, [20]])
    vi.useRealTimers()
  }
})
