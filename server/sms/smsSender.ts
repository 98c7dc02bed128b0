import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { refuse } from '#server/requests/replies.ts'
import { dayOf } from '#server/requests/fields.ts'
import type { SendSms } from '#server/requests/services.ts'

/** Bytes after which the waiting messages make way for new ones: as many as may be sent in a day. */
const maxOutboxSize = 2 ** 20

/** Keeps messages in a file while no gateway is set. A terminal also shows their text: somebody may need the code. A log never does. */
const createFileSender = (dataDir: string): SendSms => {
  const folder = join(dataDir, 'outbox')
  const file = join(folder, 'sms.jsonl')
  mkdirSync(folder, { recursive: true })
  return message => {
    if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > maxOutboxSize) renameSync(file, join(folder, 'sms.old.jsonl'))
    appendFileSync(file, `${JSON.stringify({ ...message, At: new Date().toISOString() })}\n`)
    // In quotes, text with line breaks stays on one line.
    console.log(process.stdout.isTTY
      ? `A message to ${message.To}: ${JSON.stringify(message.Text)}`
      : `A message to ${message.To.slice(0, 3)}…${message.To.slice(-2)} waits in ${file}`)
  }
}

const sendTimeout = 10_000

const createHttpSender = (address: string): SendSms => async message => {
  const { ok, status } = await fetch(address, {
    method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(message), signal: AbortSignal.timeout(sendTimeout),
  })
  if (!ok) throw new Error(`${new URL(address).host} answered ${status}`)
}

/** Ends a program with all that it has started. */
const killWithChildren = (running: ChildProcess) => {
  try {
    process.kill(-Number(running.pid), 'SIGKILL')
  } catch {
    // Windows knows no groups.
    running.kill('SIGKILL')
  }
}

const createProgramSender = (program: string): SendSms => async message => {
  // Windows would open a window for it.
  const running = spawn(program, { stdio: ['pipe', 'ignore', 'inherit'], detached: process.platform !== 'win32' })
  // A program that doesn't read on has its reasons: what counts is how it ends.
  running.stdin.on('error', () => {}).end(JSON.stringify(message))
  let isLate = false
  const timer = setTimeout(() => {
    isLate = true
    killWithChildren(running)
  }, sendTimeout)
  const [code] = await once(running, 'exit').finally(() => clearTimeout(timer))
  if (isLate) throw new Error(`${program} took longer than ${sendTimeout / 1000} s`)
  if (code !== 0) throw new Error(`${program} ended with ${code}`)
}

/** `fetch` only says that it failed, and hides why. */
const errorText = (error: unknown): string =>
  !(error instanceof Error) ? String(error) : error.cause ? `${error.message}, ${errorText(error.cause)}` : error.message

interface SmsSenderOptions {
  dataDir: string
  /** The address or the program that takes messages on. */
  gateway?: string
  /** However many ask for codes, the operator pays for so many messages a day. */
  perDay: number
}

/** What shops may use of a day's messages: the rest is for codes, without which nobody registers or gets a new password. */
const maxShopShare = 0.8

export const createSmsSender = ({ dataDir, gateway, perDay }: SmsSenderOptions): SendSms => {
  const send = !gateway ? createFileSender(dataDir) : /^https?:/i.test(gateway) ? createHttpSender(gateway) : createProgramSender(gateway)
  let day = ''
  let sent = 0
  let sentByShops = 0
  return async (message, kind) => {
    const today = dayOf(new Date())
    if (today !== day) [day, sent, sentByShops] = [today, 0, 0]
    if (sent >= perDay || kind !== 'code' && ++sentByShops > maxShopShare * perDay) refuse('今天的短信已经发完，请明天再试', -100)
    sent++
    try {
      await send(message)
    } catch (error) {
      console.error(`A message was not sent: ${errorText(error)}`)
      refuse('短信没有发出去，请稍后再试', -100)
    }
  }
}
