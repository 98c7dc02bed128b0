import { parentPort, workerData } from 'node:worker_threads'
import { floods } from './floods.ts'

/**
 * Repeats one request from 100 phones without a pause. This runs in a thread of its own, so that the measured sales wait for
 * nothing but the server.
 */
const phoneCount = 100
const { title, api, store } = workerData

for (const flood of floods) {
  if (flood.title !== title) continue
  const send = async () => (await fetch(api + flood.path(store), {
    method: flood.method,
    body: JSON.stringify(flood.body?.(store)),
  })).json()
  const { ret, Msg } = await send()
  if (ret !== flood.ret) throw new Error(`${title}: ${ret} ${Msg}`)
  const sendForever = async () => {
    while (true) await send()
  }
  for (let phone = 0; phone < phoneCount; phone++) void sendForever()
  parentPort?.postMessage('on')
}
