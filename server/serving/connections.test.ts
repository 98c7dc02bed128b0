import { once } from 'node:events'
import { createServer } from 'node:http'
import { connect } from 'node:net'
import { Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { limitConnections } from '#server/serving/connections.ts'

test('with too many connections, a new one replaces one that doesn\'t read its reply, but not one that is still reading', async () => {
  const server = createServer(({ url }, answer) => {
    if (url === '/short') answer.end('short')
    else new Readable({ read() { this.push(Buffer.alloc(100_000)) } }).pipe(answer)
  })
  limitConnections(server, 3)
  await once(server.listen(0), 'listening')
  const address = server.address()
  const ask = async (path: string) => {
    const phone = connect(typeof address === 'object' && address ? address.port : 0, '127.0.0.1')
    onTestFinished(() => { phone.destroy() })
    phone.on('error', () => {}).write(`GET ${path} HTTP/1.1\r\nhost: shop\r\n\r\n`)
    return { phone, begun: String((await once(phone, 'data'))[0]) }
  }
  onTestFinished(() => { server.close() })

  const { phone: reading } = await ask('/long')
  const greedy = [(await ask('/long')).phone, (await ask('/long')).phone]
  for (const phone of greedy) phone.pause()
  await sleep(200)
  expect((await ask('/short')).begun).toContain('short')
  await Promise.race(greedy.map(phone => once(phone.resume(), 'close')))
  expect(reading.closed).toBe(false)
})
