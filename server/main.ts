import { chmodSync, existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { easyPassword } from '#server/accounts/passwords.ts'
import { buildApp } from '#server/app.ts'
import { openDb } from '#server/db.ts'
import { startReader } from '#server/reader.ts'
import { forgetAnswers } from '#server/repeats.ts'
import { isEmpty, openDemoStore } from '#server/seed/demo.ts'
import type { Services } from '#server/services.ts'
import { appKey, appSettings, dataDir, demo, port, smsGateway, smsPerDay, smsPerMonth, tlsFiles, trustProxy, uploadsDir, webDir } from '#server/settings.ts'
import { outbox } from '#server/sms/outbox.ts'
import { serveWeb } from '#server/web.ts'

/** While the demo store is being filled, phones are told to wait. */
let ready = false

/** A step without which the server can't start. The person at the terminal reads what is wrong, not a trace. */
const need = async <T>(what: string, step: () => T | Promise<T>) => {
  try {
    return await step()
  } catch (error) {
    console.error(`Vantrel can't ${what}: ${error instanceof Error ? error.message : String(error)}`)
    return process.exit(1)
  }
}

const https = await need('read its certificate', () => tlsFiles && { cert: readFileSync(tlsFiles.cert), key: readFileSync(tlsFiles.key) })

// Other users of the machine have no business in the books.
process.umask(0o077)

const { db, services, app } = await need(`keep its data in ${dataDir}`, () => {
  mkdirSync(uploadsDir, { recursive: true })
  for (const own of ['store.db', 'uploadfile', 'outbox']) {
    const path = join(dataDir, own)
    if (existsSync(path)) chmodSync(path, own === 'store.db' ? 0o600 : 0o700)
  }
  const services: Services = {
    appKey,
    uploads: uploadsDir,
    sendSms: outbox({ dataDir, gateway: smsGateway, perDay: smsPerDay }),
    smsPerMonth,
    // No WeChat gateway is configured: its sign-ins are refused.
    weChatIdentity: async () => undefined,
    // A file named `maintenance` in the data folder takes the store out of service.
    maintenance: () => !ready || existsSync(join(dataDir, 'maintenance')),
  }
  const file = join(dataDir, 'store.db')
  const db = openDb(file)
  return { db, services, app: buildApp(db, services, { https, trustProxy, read: startReader(file) }) }
})
serveWeb(app, webDir, uploadsDir, appSettings())

const address = new URL(await need(`listen on port ${port}`, () => app.listen({ port, host: '0.0.0.0' })))

// Only once the port is ours: a start that fails must not use up the one time that the password is told.
const freshDemo = demo && isEmpty(db) ? { mobile: demo.mobile, password: demo.password || easyPassword() } : undefined
if (freshDemo) await need('fill the demo store', () => openDemoStore(db, services, freshDemo))
ready = true

console.log(`Vantrel is open at ${https ? 'https' : 'http'}://localhost:${address.port}`)
if (freshDemo) console.log(`Sign in to the demo store with ${freshDemo.mobile} and the password ${demo?.password ? 'in DEMO_PASSWORD' : freshDemo.password}`)

setInterval(() => {
  forgetAnswers(db)
  // A growing store changes what is fast.
  db.exec('pragma optimize')
}, 3_600_000).unref()

const close = async () => {
  await app.close()
  db.close()
  process.exit(0)
}
process.on('SIGINT', close)
process.on('SIGTERM', close)
