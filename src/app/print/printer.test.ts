/*
 * Runs two overlapping print jobs on a simulated iPhone and checks when it disconnects. Each job
 * waits for a converted text, which the test supplies by hand, and a shared log records what the
 * printer receives.
 */
import { expect, test, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import { printCopies } from '#src/app/print/printer.ts'

/**
 * Hoisted above the imports, since the platform is read while printer.ts loads.
 */
const { answers, heard } = vi.hoisted(() => {
  const answers = new Array<(reply: Reply<string>) => void>()
  const heard = new Array<string>()
  let isConnected = false
  const characteristic = { service: '', uuid: '', notify: true, write: true, confirms: true }
  globalThis.vantrelDevice = {
    info: { platform: 'ios', isInsideApp: false },
    bluetooth: {
      state: async () => 'on',
      search: async () => false,
      stopSearch: async () => {},
      connect: async () => isConnected = true,
      isConnected: () => isConnected,
      services: async () => Array.from({ length: 3 }, () => ({ uuid: '', characteristics: [characteristic] })),
      notify: async () => true,
      write: async (_, __, bytes) => {
        // Control bytes and signs are dropped, so the start of a receipt leaves an empty entry,
        // which the last check filters out.
        if (isConnected) heard.push(new TextDecoder().decode(bytes).replace(/[^\w ]/g, ''))
        return isConnected
      },
      disconnect: async () => {
        isConnected = false
        heard.push('bye')
      },
    },
  }
  return { answers, heard }
})
vi.mock('#src/runtime/dialogs.ts', () => ({ showLoading() {}, hideLoading() {} }))
vi.mock('#src/datas/http.ts', () => ({}))
vi.mock('#src/datas/print.ts', () => ({ httpPrint: { StringToUnicode: () => new Promise<Reply<string>>(answer => answers.push(answer)) } }))

test('an iPhone disconnects from the printer only after the last of several receipts', async () => {
  const send = async (text: string) => {
    const before = answers.length
    const printed = printCopies('printer', text, 1)
    await expect.poll(() => answers.length).toBe(before + 1)
    // The promise is wrapped in an object: returned bare, it would be awaited together with send,
    // before the test could answer.
    return { printed, answer: () => answers[before]?.({ ret: 200, Data: btoa(text) }) }
  }
  // Both jobs are counted before the first answer, so the first one finds two active and stays
  // connected.
  const [first, second] = [await send('first'), await send('second')]
  first.answer()
  expect(await first.printed).toEqual({ printed: 1 })
  second.answer()
  expect(await second.printed).toEqual({ printed: 1 })
  expect(heard.filter(Boolean)).toEqual(['first', 'second', 'bye'])
})
