import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { refuse } from '#server/requests/answers.ts'
import { dayOf } from '#server/requests/fields.ts'
import type { SendSms } from '#server/requests/services.ts'

/** Bytes after which the waiting messages make way for new ones: as many as may be sent in a day. */
const mostWaiting = 2 ** 20

/** Keeps messages in a file while no gateway is set. A terminal also shows their text: somebody may need the code. A log never does. */
const keepIn = (dataDir: string): SendSms => {
  const folder = join(dataDir, 'outbox')
  const file = join(folder, 'sms.jsonl')
  mkdirSync(folder, { recursive: true })
  return message => {
    if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > mostWaiting) renameSync(file, join(folder, 'sms.old.jsonl'))
    appendFileSync(file, `${JSON.stringify({ ...message, At: new Date().toISOString() })}\n`)
    // In quotes, text with line breaks stays on one line.
    console.log(process.stdout.isTTY
      ? `A message to ${message.To}: ${JSON.stringify(message.Text)}`
      : `A message to ${message.To.slice(0, 3)}…${message.To.slice(-2)} waits in ${file}`)
  }
}

const patience = 10_000

const postTo = (address: string): SendSms => async message => {
  const { ok, status } = await fetch(address, {
    method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(message), signal: AbortSignal.timeout(patience),
  })
  if (!ok) throw new Error(`${new URL(address).host} answered ${status}`)
}

/** Ends a program with all that it has started. */
const endAll = (running: ChildProcess) => {
  try {
    process.kill(-Number(running.pid), 'SIGKILL')
  } catch {
    // Windows knows no groups.
    running.kill('SIGKILL')
  }
}

const handTo = (program: string): SendSms => async message => {
  // Windows would open a window for it.
  const running = spawn(program, { stdio: ['pipe', 'ignore', 'inherit'], detached: process.platform !== 'win32' })
  // A program that doesn't read on has its reasons: what counts is how it ends.
  running.stdin.on('error', () => {}).end(JSON.stringify(message))
  let isLate = false
  const timer = setTimeout(() => {
    isLate = true
    endAll(running)
  }, patience)
  const [code] = await once(running, 'exit').finally(() => clearTimeout(timer))
  if (isLate) throw new Error(`${program} took longer than ${patience / 1000} s`)
  if (code !== 0) throw new Error(`${program} ended with ${code}`)
}

/** `fetch` only says that it failed, and hides why. */
const reasonOf = (error: unknown): string =>
  !(error instanceof Error) ? String(error) : error.cause ? `${error.message}, ${reasonOf(error.cause)}` : error.message

interface Outbox {
  dataDir: string
  /** The address or the program that takes messages on. */
  gateway?: string
  /** However many ask for codes, the operator pays for so many messages a day. */
  perDay: number
}

/** What shops may use of a day's messages: the rest is for codes, without which nobody registers or gets a new password. */
const shareOfShops = 0.8

export const outbox = ({ dataDir, gateway, perDay }: Outbox): SendSms => {
  const send = !gateway ? keepIn(dataDir) : /^https?:/i.test(gateway) ? postTo(gateway) : handTo(gateway)
  let day = ''
  let sent = 0
  let sentByShops = 0
  return async (message, kind) => {
    const today = dayOf(new Date())
    if (today !== day) [day, sent, sentByShops] = [today, 0, 0]
    if (sent >= perDay || kind !== 'code' && ++sentByShops > shareOfShops * perDay) refuse('今天的短信已经发完，请明天再试', -100)
    sent++
    try {
      await send(message)
    } catch (error) {
      console.error(`A message was not sent: ${reasonOf(error)}`)
      refuse('短信没有发出去，请稍后再试', -100)
    }
  }
}
