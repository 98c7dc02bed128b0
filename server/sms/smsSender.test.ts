import { appendFileSync, chmodSync, existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createSmsSender } from '#server/sms/smsSender.ts'
import { createTestFolder } from '#server/testing/testServer.ts'

const message = { To: '13900000001', Text: '您的验证码是123456' }

test('text messages go to the gateway, or without one to a file and the terminal, but never to a log', async () => {
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { isTTY } = process.stdout
  onTestFinished(() => {
    vi.restoreAllMocks()
    process.stdout.isTTY = isTTY
  })
  const dataDir = createTestFolder()
  const send = (gateway?: string, perDay = 9) => createSmsSender({ dataDir, gateway, perDay })(message)

  process.stdout.isTTY = false
  await send()
  expect(JSON.parse(readFileSync(join(dataDir, 'outbox/sms.jsonl'), 'utf8'))).toMatchObject(message)
  expect(printed.mock.calls.join()).not.toMatch(/123456|13900000001/)
  process.stdout.isTTY = true
  await send()
  expect(printed.mock.calls.join()).toMatch(/13900000001.*您的验证码是123456/)
  // Older messages are deleted, so that the files don't grow for years.
  for (let day = 0; day < 3; day++) {
    appendFileSync(join(dataDir, 'outbox/sms.jsonl'), ' '.repeat(2e6))
    await send()
  }
  expect(readdirSync(join(dataDir, 'outbox')).map(file => statSync(join(dataDir, 'outbox', file)).size < 3e6)).toEqual([true, true])

  const taken: unknown[] = []
  const carrier = createServer(async (request, reply) => {
    taken.push(JSON.parse(Buffer.concat(await request.toArray()).toString()))
    reply.writeHead(taken.length > 1 ? 500 : 200).end()
  }).listen(0)
  onTestFinished(() => { carrier.close() })
  const listening = carrier.address()
  const address = `http://localhost:${typeof listening === 'object' && listening?.port}/sms`
  await send(address)
  expect(taken).toEqual([message])
  await expect(send(address)).rejects.toThrow('短信没有发出去')
  await expect(send(join(dataDir, 'nothing'))).rejects.toThrow('短信没有发出去')
})

test.skipIf(process.platform === 'win32')('a shell script as gateway receives each text message', async () => {
  const dataDir = createTestFolder()
  const program = join(dataDir, 'carrier')
  writeFileSync(program, `#!/bin/sh\ncat > ${dataDir}/taken\n`)
  chmodSync(program, 0o700)
  await createSmsSender({ dataDir, gateway: program, perDay: 9 })(message)
  expect(JSON.parse(readFileSync(join(dataDir, 'taken'), 'utf8'))).toEqual(message)
})

test.skipIf(process.platform === 'win32')('a script that sends text messages is ended with its child processes if it hangs for 10 s', async () => {
  const said = vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  const dataDir = createTestFolder()
  const program = join(dataDir, 'carrier')
  writeFileSync(program, `#!/bin/sh\ntrap '' TERM\n(touch ${dataDir}/begun; sleep 1; touch ${dataDir}/late) &\nwait\n`)
  chmodSync(program, 0o700)
  const sending = createSmsSender({ dataDir, gateway: program, perDay: 9 })(message)
  while (!existsSync(join(dataDir, 'begun'))) await new Promise(setImmediate)
  vi.advanceTimersByTime(10_000)
  await expect(sending).rejects.toThrow('短信没有发出去')
  expect(said.mock.calls.join()).toContain('took longer than 10 s')
  await sleep(1500)
  expect(existsSync(join(dataDir, 'late'))).toBe(false)
})

test('stores can\'t use up a day\'s messages, since some are kept for verification codes', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  onTestFinished(() => { vi.restoreAllMocks() })
  const send = createSmsSender({ dataDir: createTestFolder(), perDay: 5 })
  for (let count = 0; count < 4; count++) await send(message)
  await expect(send(message)).rejects.toThrow('今天的短信已经发完')
  await send(message, 'code')
  await expect(send(message, 'code')).rejects.toThrow('今天的短信已经发完')
})
