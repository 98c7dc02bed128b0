import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as sleep } from 'node:timers/promises'
import { createSecureContext } from 'node:tls'
import { generatePassword } from '#server/accounts/passwords.ts'
import { isBusyError, openDb } from '#server/data/db.ts'
import { describeInaccessibleFile } from '#server/data/fileOwner.ts'
import { steadyTime } from '#server/data/steadyTime.ts'
import { recalculateCostsOfPendingProduct } from '#server/ledger/documentCosts.ts'
import { deleteOldReplies } from '#server/requests/idempotency.ts'
import type { Services } from '#server/requests/services.ts'
import { isDatabaseEmpty, createDemoStoreWithHistory } from '#server/seed/demo.ts'
import { buildApp } from '#server/serving/app.ts'
import { createSlowReadRunner } from '#server/serving/reader.ts'
import { serveWeb } from '#server/serving/web.ts'
import {
  appKey, appSettings, company, dataDir, demo, findLocalIPAddresses, port, smsGateway, smsPerDay, smsPerMonth, tlsFiles, trustProxy,
  uploadsDir, webDir,
} from '#server/settings.ts'
import { createSmsSender } from '#server/sms/smsSender.ts'
import { incomingFolder } from '#server/uploads/pictures.ts'
import { deleteUnusedPictures } from '#server/uploads/unusedPictures.ts'

/** Phones are told to wait until the demo store is filled. */
let isReady = false

const dataPaths = ['running', 'store.db', 'uploadfile', 'outbox'].map(part => join(dataDir, part))

/** Runs a step without which the server can't start. If it fails, the terminal shows the reason, not a stack trace. */
const runOrExit = async <T>(what: string, step: () => T | Promise<T>) => {
  try {
    return await step()
  } catch (error) {
    const reasons = [error instanceof Error ? error.message : String(error), describeInaccessibleFile([dataDir, ...dataPaths])]
    console.error(`Vantrel can't ${what}: ${reasons.filter(Boolean).join('. ')}`)
    return process.exit(1)
  }
}

const https = await runOrExit('speak https with TLS_CERT and TLS_KEY', () => {
  if (!tlsFiles) return undefined
  const files = { cert: readFileSync(tlsFiles.cert), key: readFileSync(tlsFiles.key) }
  createSecureContext(files)
  return files
})

// Other users of the machine can't read the files that the server creates.
process.umask(0o077)

/**
 * Keeps a second server off the same data: each would count limits, such as text messages a day, only for itself. SQLite
 * releases the lock however the process ends. A server that is just stopping gets 5 seconds.
 */
const lockDataFolder = () => {
  const lock = new DatabaseSync(join(dataDir, 'running'), { timeout: 5000 })
  try {
    lock.exec('begin exclusive')
  } catch (error) {
    throw isBusyError(error) ? new Error('another server is running there') : error
  }
  return lock
}

const { db, services, app, lock } = await runOrExit(`keep its data in ${dataDir}`, () => {
  mkdirSync(uploadsDir, { recursive: true })
  const lock = lockDataFolder()
  rmSync(incomingFolder(uploadsDir), { recursive: true, force: true })
  for (const path of dataPaths) if (existsSync(path)) chmodSync(path, statSync(path).isDirectory() ? 0o700 : 0o600)
  const services: Services = {
    appKey,
    uploads: uploadsDir,
    company,
    sendSms: createSmsSender({ dataDir, gateway: smsGateway, perDay: smsPerDay }),
    smsPerMonth,
    // Signing in with WeChat is refused, since no gateway to WeChat is configured.
    weChatIdentity: async () => undefined,
    // While a file named `maintenance` is in the data folder, new sign-ins are refused. Users who are signed in can keep working.
    maintenance: () => !isReady || existsSync(join(dataDir, 'maintenance')),
  }
  const file = join(dataDir, 'store.db')
  // With a mistyped folder, or a disk that isn't mounted, the server starts without the shop's data. This message reveals that.
  if (!existsSync(file)) console.log(`There were no data yet in ${dataDir}: they begin anew`)
  const db = openDb(file)
  // Begins a transaction for everything that the start changes in the database. A failed start undoes it, since the previous
  // release may have to continue with these data.
  db.exec('begin immediate')
  return { db, services, lock, app: buildApp(db, services, { https, trustProxy, read: createSlowReadRunner(file) }) }
})
serveWeb(app, webDir, uploadsDir, appSettings())

const address = new URL(await runOrExit(`listen on port ${port}`, () => app.listen({ port, host: '0.0.0.0' })))
await runOrExit(`keep its data in ${dataDir}`, () => db.exec('commit'))

// Create the password only after the server has its port: it is shown only once, so a start that fails must not use it up.
const newDemoAccount = demo && isDatabaseEmpty(db) ? { mobile: demo.mobile, password: demo.password || generatePassword() } : undefined
if (newDemoAccount) await runOrExit('fill the demo store', () => createDemoStoreWithHistory(db, services, newDemoAccount))
isReady = true
// Prints a warning if the machine's clock was set back.
steadyTime(db)

const createServerUrl = (host: string) => `${https ? 'https' : 'http'}://${host}:${address.port}`
console.log(`Vantrel is open at ${createServerUrl('localhost')}`)
if (findLocalIPAddresses().length) console.log(`Phones in its network open ${findLocalIPAddresses().map(createServerUrl).join(' or ')}`)
if (newDemoAccount) {
  console.log(
    `Sign in to the demo store with ${newDemoAccount.mobile} `
    + `and the password ${demo?.password ? 'in DEMO_PASSWORD' : newDemoAccount.password}`,
  )
}

/** Many shops switch their machine off at night, so the nightly work is also done an hour after each start. */
let isFirstHour = true

setInterval(() => {
  deleteOldReplies(db)
  // Lets SQLite examine its tables again: as the data grow, another way of searching may be faster.
  db.exec('pragma optimize')
  // At 4 in the morning, when nobody sells.
  if (isFirstHour || new Date().getHours() === 4) deleteUnusedPictures(db, uploadsDir).catch(error => app.log.error(error))
  isFirstHour = false
}, 3_600_000).unref()

/** Corrects the costs of earlier sales after a purchase was edited, a part at a time, so that nobody at a counter has to wait. */
const recalculateCostsInBackground = () => {
  let pause = 100
  try {
    recalculateCostsOfPendingProduct(db)
  } catch (error) {
    // Tries again in a minute: the disk may be full.
    app.log.error(error)
    pause = 60_000
  }
  setTimeout(recalculateCostsInBackground, pause).unref()
}
recalculateCostsInBackground()

const stopServer = async () => {
  // Waits 2 seconds at most: a phone that sent half a request, or has a bad connection, could keep the server from stopping.
  await Promise.race([app.close(), sleep(2000)])
  db.close()
  lock.close()
  process.exit(0)
}
process.on('SIGINT', stopServer)
process.on('SIGTERM', stopServer)
