import { appendFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { SendSms } from '#server/services.ts'

/** While no carrier is configured, messages wait in a file and show in the server's terminal. */
export const outbox = (dataDir: string): SendSms => {
  const folder = join(dataDir, 'outbox')
  mkdirSync(folder, { recursive: true })
  return message => {
    appendFileSync(join(folder, 'sms.jsonl'), `${JSON.stringify({ ...message, At: new Date().toISOString() })}\n`)
    console.log(`SMS to ${message.To}: ${message.Text}`)
  }
}
