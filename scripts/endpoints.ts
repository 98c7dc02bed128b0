import { buildApp } from '#server/app.ts'
import { openDb } from '#server/db.ts'

/** Lists the addresses of the store server that the app calls and that have no route yet. */
const { missing, built } = buildApp(openDb(':memory:'), {
  sendSms: () => {},
  smsPerMonth: 0,
  weChatIdentity: async () => undefined,
  appKey: '',
  uploads: '',
  maintenance: () => false,
})

for (const { method, path } of missing) console.log('missing', method, path)
console.log(`${built} of ${built + missing.length} endpoints are built`)
