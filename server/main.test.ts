import { spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { LoginResult } from '#model/user.ts'
import type { Reply } from '#model/reply.ts'
import { digestOf } from '#server/stores/staff.ts'

test('an empty server opens its demo store, and its log never tells a secret', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-'))
  const server = spawn(process.execPath, ['server/main.ts'], { env: { ...process.env, PORT: '0', DATA_DIR: folder, DIST: folder, DEMO_PASSWORD: 'abc123', LOG_LEVEL: 'trace' } })
  onTestFinished(() => { server.kill() })
  let log = ''
  const url = await new Promise<string>((resolve, reject) => {
    const read = (part: Buffer) => {
      log += part
      const found = /http:\/\/localhost:\d+/.exec(log)
      if (found) resolve(found[0])
    }
    server.stdout.on('data', read)
    server.stderr.on('data', read)
    server.on('exit', () => reject(new Error(log)))
  })
  const ask = async <T>(method: string, path: string, body?: object): Promise<Reply<T>> =>
    (await fetch(`${url}/salesapi/api${path}`, { method, body: body && JSON.stringify(body) })).json()

  const Password = digestOf('abc123')
  const { Data } = await ask<LoginResult>('POST', `/user/applet/login/${'0'.repeat(32)}`, { Mobile: '13800138000', Password })
  const token = Data?.Token ?? ''
  const wrong = digestOf('xyz789')
  expect((await ask<object[]>('GET', `/products/${token}`)).Data).toHaveLength(61)
  expect((await ask('DELETE', `/user/account/cancellation/${wrong}/${token}`)).ret).toBe(203)
  expect((await ask('GET', `/no/such/place/${token}`)).ret).toBe(404)
  expect(log).toContain('request completed')
  for (const secret of [token, Password, wrong, 'abc123']) expect(log).not.toContain(secret)
}, 30_000)
