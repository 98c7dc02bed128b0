import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as sleep } from 'node:timers/promises'
import { createSecureContext } from 'node:tls'
import { generatePassword } from '#server/accounts/passwords.ts'
import { isBusyError, openDb } from '#server/data/db.ts'
import { describeForeignOwner } from '#server/data/fileOwner.ts'
import { steadyTime } from '#server/data/steadyTime.ts'
import { recalculatePendingCosts } from '#server/ledger/documentCosts.ts'
import { deleteOldAnswers } from '#server/requests/idempotency.ts'
import type { Services } from '#server/requests/services.ts'
import { isEmpty, openDemoStore } from '#server/seed/demo.ts'
import { buildApp } from '#server/serving/app.ts'
import { startReader } from '#server/serving/reader.ts'
import { serveWeb } from '#server/serving/web.ts'
import {
  appKey, appSettings, company, dataDir, demo, networkAddresses, port, smsGateway, smsPerDay, smsPerMonth, tlsFiles, trustProxy,
  uploadsDir, webDir,
} from '#server/settings.ts'
import { createSmsSender } from '#server/sms/smsSender.ts'
import { incomingFolder } from '#server/uploads/pictures.ts'
import { deleteUnusedPictures } from '#server/uploads/unusedPictures.ts'

/** While the demo store is being filled, phones are told to wait. */
let ready = false

const ownParts = ['running', 'store.db', 'uploadfile', 'outbox'].map(part => join(dataDir, part))

/** A step without which the server can't start. The person at the terminal reads what is wrong, not a trace. */
const need = async <T>(what: string, step: () => T | Promise<T>) => {
  try {
    return await step()
  } catch (error) {
    const reasons = [error instanceof Error ? error.message : String(error), describeForeignOwner([dataDir, ...ownParts])]
    console.error(`Vantrel can't ${what}: ${reasons.filter(Boolean).join('. ')}`)
    return process.exit(1)
  }
}

const https = await need('speak https with TLS_CERT and TLS_KEY', () => {
  if (!tlsFiles) return undefined
  const files = { cert: readFileSync(tlsFiles.cert), key: readFileSync(tlsFiles.key) }
  createSecureContext(files)
  return files
})

// Other users of the machine have no business in the books.
process.umask(0o077)

/**
 * Two servers would share books, but no limits. The lock goes with the process, however that ends;
 * one that is just stopping is waited for.
 */
const lockData = () => {
  const lock = new DatabaseSync(join(dataDir, 'running'), { timeout: 5000 })
  try {
    lock.exec('begin exclusive')
  } catch (error) {
    throw isBusyError(error) ? new Error('another server is running there') : error
  }
  return lock
}

const { db, services, app, lock } = await need(`keep its data in ${dataDir}`, () => {
  mkdirSync(uploadsDir, { recursive: true })
  const lock = lockData()
  rmSync(incomingFolder(uploadsDir), { recursive: true, force: true })
  for (const path of ownParts) if (existsSync(path)) chmodSync(path, statSync(path).isDirectory() ? 0o700 : 0o600)
  const services: Services = {
    appKey,
    uploads: uploadsDir,
    company,
    sendSms: createSmsSender({ dataDir, gateway: smsGateway, perDay: smsPerDay }),
    smsPerMonth,
    // No WeChat gateway is configured: its sign-ins are refused.
    weChatIdentity: async () => undefined,
    // While a file named `maintenance` lies in the data folder, nobody signs in; whoever has done so works on.
    maintenance: () => !ready || existsSync(join(dataDir, 'maintenance')),
  }
  const file = join(dataDir, 'store.db')
  // A mistyped folder, or a disk that wasn't there at boot, looks the same as a first start.
  if (!existsSync(file)) console.log(`There were no data yet in ${dataDir}: they begin anew`)
  const db = openDb(file)
  // A start that fails takes back what it has changed in them: the program before it may have to go on.
  db.exec('begin immediate')
  return { db, services, lock, app: buildApp(db, services, { https, trustProxy, read: startReader(file) }) }
})
serveWeb(app, webDir, uploadsDir, appSettings())

const address = new URL(await need(`listen on port ${port}`, () => app.listen({ port, host: '0.0.0.0' })))
await need(`keep its data in ${dataDir}`, () => db.exec('commit'))

// Only once the port is ours: a start that fails must not use up the one time that the password is told.
const freshDemo = demo && isEmpty(db) ? { mobile: demo.mobile, password: demo.password || generatePassword() } : undefined
if (freshDemo) await need('fill the demo store', () => openDemoStore(db, services, freshDemo))
ready = true
// It says so where the machine's clock has gone back.
steadyTime(db)

const at = (host: string) => `${https ? 'https' : 'http'}://${host}:${address.port}`
console.log(`Vantrel is open at ${at('localhost')}`)
if (networkAddresses().length) console.log(`Phones in its network open ${networkAddresses().map(at).join(' or ')}`)
if (freshDemo) {
  console.log(
    `Sign in to the demo store with ${freshDemo.mobile} `
    + `and the password ${demo?.password ? 'in DEMO_PASSWORD' : freshDemo.password}`,
  )
}

/** Many a shop's machine is off at night: then its first hour does what the night would have done. */
let isFirstHour = true

setInterval(() => {
  deleteOldAnswers(db)
  // A growing store changes what is fast.
  db.exec('pragma optimize')
  // Once a night, while nobody sells.
  if (isFirstHour || new Date().getHours() === 4) deleteUnusedPictures(db, uploadsDir).catch(error => app.log.error(error))
  isFirstHour = false
}, 3_600_000).unref()

/** What a corrected purchase changes in years of sales follows bit by bit: nobody at a counter waits for it. */
const followCosts = () => {
  let pause = 100
  try {
    recalculatePendingCosts(db)
  } catch (error) {
    // The disk may be full.
    app.log.error(error)
    pause = 60_000
  }
  setTimeout(followCosts, pause).unref()
}
followCosts()

const close = async () => {
  // A phone that sent half a request, or has a bad line, would keep the server for as long as it likes.
  await Promise.race([app.close(), sleep(2000)])
  db.close()
  lock.close()
  process.exit(0)
}
process.on('SIGINT', close)
process.on('SIGTERM', close)
