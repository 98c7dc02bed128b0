import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { buildApp } from '#server/app.ts'
import { openDb } from '#server/db.ts'
import { appKey, appSettings, dataDir, port, smsPerMonth, uploadsDir, webDir } from '#server/settings.ts'
import { outbox } from '#server/sms/outbox.ts'
import { serveWeb } from '#server/web.ts'

mkdirSync(uploadsDir, { recursive: true })
const db = openDb(join(dataDir, 'store.db'))

const app = buildApp(db, {
  appKey,
  uploads: uploadsDir,
  sendSms: outbox(dataDir),
  smsPerMonth,
  // No WeChat gateway is configured: its sign-ins are refused.
  weChatIdentity: async () => undefined,
  // A file named `maintenance` in the data folder takes the store out of service.
  maintenance: () => existsSync(join(dataDir, 'maintenance')),
})
serveWeb(app, webDir, uploadsDir, appSettings())

await app.listen({ port, host: '0.0.0.0' })
console.log(`Vantrel is open at http://localhost:${port}`)

const close = async () => {
  await app.close()
  db.close()
  process.exit(0)
}
process.on('SIGINT', close)
process.on('SIGTERM', close)
