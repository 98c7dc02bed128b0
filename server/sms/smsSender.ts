import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { refuse } from '#server/requests/replies.ts'
import { dayOf } from '#server/requests/fields.ts'
import type { SendSms } from '#server/requests/services.ts'

/** In bytes, enough for all messages of a day. A larger file is renamed, and replaces the one that was renamed before. */
const maxOutboxSize = 2 ** 20

/**
 * Without a gateway, messages are kept in a file. A terminal also shows their text, since it may be a verification code that
 * a user needs now. A log never shows it.
 */
const createFileSender = (dataDir: string): SendSms => {
  const folder = join(dataDir, 'outbox')
  const file = join(folder, 'sms.jsonl')
  mkdirSync(folder, { recursive: true })
  return message => {
    if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > maxOutboxSize) renameSync(file, join(folder, 'sms.old.jsonl'))
    appendFileSync(file, `${JSON.stringify({ ...message, At: new Date().toISOString() })}\n`)
    // `JSON.stringify` keeps a text with line breaks on one line.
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

const killWithChildren = (running: ChildProcess) => {
  try {
    process.kill(-Number(running.pid), 'SIGKILL')
  } catch {
    // Windows has no process groups, so only the program itself is ended.
    running.kill('SIGKILL')
  }
}

const createProgramSender = (program: string): SendSms => async message => {
  // A process group of its own, so that the program can be ended with everything that it has started. On Windows, `detached`
  // would open a window.
  const running = spawn(program, { stdio: ['pipe', 'ignore', 'inherit'], detached: process.platform !== 'win32' })
  // A program may stop reading early: only its exit code counts.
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

/** The message of a `fetch` error only says that it failed. The reason is in its `cause`. */
const describeError = (error: unknown): string =>
  !(error instanceof Error) ? String(error) : error.cause ? `${error.message}, ${describeError(error.cause)}` : error.message

interface SmsSenderOptions {
  dataDir: string
  /** The URL or the program that sends the messages. Without it, they are kept in a file. */
  gateway?: string
  /** The most messages a day, including verification codes, because each one costs money. */
  perDay: number
}

/**
 * The share of a day's messages that stores may use. The rest is kept for verification codes, without which nobody can
 * register or reset a password.
 */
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
      console.error(`A message was not sent: ${describeError(error)}`)
      refuse('短信没有发出去，请稍后再试', -100)
    }
  }
}
