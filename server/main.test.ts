import { expect, test } from 'vitest'
import type { LoginResult } from '#model/user.ts'
import type { Reply } from '#model/reply.ts'
import { digestOf } from '#server/stores/staff.ts'
import { startServer, testFolder } from '#server/testProcess.ts'

test('an empty server opens its demo store, and its log never tells a secret', async () => {
  const { url, log } = await startServer(testFolder(), { DEMO_PASSWORD: 'abc123', LOG_LEVEL: 'trace' })
  const ask = async <T>(method: string, path: string, body?: object): Promise<Reply<T>> =>
    (await fetch(`${url}/salesapi/api${path}`, { method, body: body && JSON.stringify(body) })).json()

  const Password = digestOf('abc123')
  const { Data } = await ask<LoginResult>('POST', `/user/applet/login/${'0'.repeat(32)}`, { Mobile: '13800138000', Password })
  const token = Data?.Token ?? ''
  const wrong = digestOf('xyz789')
  expect((await ask<object[]>('GET', `/products/${token}`)).Data).toHaveLength(61)
  expect((await ask('DELETE', `/user/account/cancellation/${wrong}/${token}`)).ret).toBe(203)
  expect((await ask('GET', `/no/such/place/${token}`)).ret).toBe(404)
  expect(log()).toContain('request completed')
  for (const secret of [token, Password, wrong, 'abc123']) expect(log()).not.toContain(secret)
}, 300_000)
