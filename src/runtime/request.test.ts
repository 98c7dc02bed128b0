import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { requestExpired } from '#model/requestExpired.ts'
import { request } from '#src/runtime/request.ts'
import { requestTimeout } from '#src/runtime/settings.ts'
import { serverNow } from '#src/utils/clock.ts'
import { transDate } from '#src/utils/dates.ts'

/** The server's clock, which is right. The phone's clock is `fast` milliseconds ahead of it. */
let server = 0
let fast = 0
const advanceTime = (milliseconds: number) => {
  server += milliseconds
  vi.setSystemTime(server + fast)
}

/** For each request: when the phone stops waiting, and when it has told the server that it will. Both by the server's clock. */
let waits: { until: number, told: number }[] = []
/** How many milliseconds the next requests take to the server and back. All later ones are quick. */
let networkDelays: [number, number][] = []

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  server = Date.UTC(2026, 4, 15, 4)
  waits = []
  vi.stubGlobal('fetch', async (_url: string, { headers }: RequestInit) => {
    const [sent = 0, told = 0] = ['sent', 'until'].map(name => Number(new Headers(headers).get(name)))
    waits.push({ until: server + requestTimeout, told })
    const [there, back] = networkDelays.shift() ?? [20, 20]
    advanceTime(there)
    const answer = Response.json(
      { ret: told >= server && sent < server + 1000 ? 200 : requestExpired }, { headers: { time: String(server) } },
    )
    advanceTime(back)
    return answer
  })
})
afterEach(() => { vi.useRealTimers() })

const hour = 3_600_000

test.each([
  ['whose clock is an hour fast', hour, [], 2],
  ['whose clock shows the year 2020', -50_000 * hour, [], 2],
  ['whose clock was wrong and is right again', 0, [], 2],
  ['on a slow network', 0, [[9000, 9000], [20, 20], [9000, 9000]], 1],
] as [string, number, typeof networkDelays, number][])('a phone %s uses the server\'s time, and tells the server when it will stop waiting for the reply', async (
  _name, clock, slow, times,
) => {
  fast = clock
  networkDelays = slow
  advanceTime(0)
  expect(await request({ method: 'GET', url: '' })).toEqual({ ret: 200 })
  expect(waits).toHaveLength(times)
  await request({ method: 'GET', url: '' })
  await request({ method: 'GET', url: '' })
  expect(Math.abs(serverNow() - server)).toBeLessThan(1000)
  expect(transDate()).toBe('2026-05-15')
  expect(waits.slice(times).every(({ until, told }) => told <= until && told > until - 1000)).toBe(true)
})

test('a request that the server always refuses as expired is sent only 3 times', async () => {
  vi.stubGlobal('fetch', vi.fn(async () => Response.json({ ret: requestExpired })))
  expect(await request({ method: 'PUT', url: '', body: '{}' })).toEqual({ ret: requestExpired })
  expect(fetch).toHaveBeenCalledTimes(3)
})

test('each request lists the earlier ones that the phone has given up on, until those would have timed out', async () => {
  advanceTime(0)
  const told: (string | null)[][] = []
  let isCut = true
  vi.stubGlobal('fetch', async (_url: string, { headers }: RequestInit) => {
    told.push(['try', 'given-up'].map(name => new Headers(headers).get(name)))
    if (isCut) throw new TypeError('offline')
    return Response.json({ ret: 200 })
  })
  for (let time = 0; time < 2; time++) await request({ method: 'POST', url: '' })
  isCut = false
  for (const time of [0, requestTimeout - 1, 1]) {
    advanceTime(time)
    await request({ method: 'GET', url: '' })
  }
  const [first, second] = told.map(([name]) => name)
  expect(told.map(([, named]) => named)).toEqual([null, first, `${first},${second}`, `${first},${second}`, null])
})
