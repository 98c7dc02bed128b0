import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { openDb } from '#server/db.ts'
import { storeSeeds } from '#server/domains.ts'
import { createStore } from '#server/stores/newStore.ts'
import type { Row } from './row.ts'

/** A free account with a store and one goods of its own. */
export const openSmallStore = (folder: string) => {
  const db = openDb(join(folder, 'store.db'))
  const owner = addUser(db, { UserName: '李四', Mobile: '13800000002' })
  const StoreID = createStore(db, owner, { ShopName: '街角' }, storeSeeds)
  const ProductID = db.insert('product', { StoreID, ProductName: '茶', IsZeroStock: 1, Created: '' })
  const token = openSession(db, owner, StoreID)
  db.close()
  return { token, ProductID }
}

type Small = ReturnType<typeof openSmallStore>
type Send = (path: string, body: string) => Promise<unknown>

/** What costs the server most of all that callers may send without end: hashes, remembered answers, and documents of 500 lines. */
const floods: readonly { what: string, path: (store: Small) => string, body: (store: Small) => object }[] = [
  { what: 'strangers who register', path: () => '/user/regsiter', body: () => ({ GUID: 'x', Mobile: '13900000009', Password: '0123456789ABCDEF'.repeat(2) }) },
  { what: 'strangers who guess codes', path: () => '/verifycode/image/check', body: () => ({ Guid: 'x', ImageCode: 'x', RequestID: `${Math.random()}`.padEnd(16_000, 'x') }) },
  {
    what: 'sales of 500 lines by another store', path: ({ token }) => `/salesorderinfo/${token}`,
    body: ({ ProductID }) => ({ SalesOrder: { TotalPriceFinal: 1, Pay: 1, SettleAccountID: 1 }, SaleOrderProducts: Array(500).fill({ ProductID, Amount: 1, Price: 1 }) }),
  },
]

const phones = 100
const sales = 20

const memoryOf = (pid: number) => Number(execFileSync('ps', ['-o', 'rss=', '-p', String(pid)])) / 1024

/** How long the slowest sale takes, and how much memory the server, while a hundred phones at a time ask for all they can. */
export const measureStrangers = async (send: Send, sell: () => Promise<unknown>, store: Small, pid: number): Promise<Row[]> => {
  const rows: Row[] = []
  for (const { what, path, body } of floods) {
    let isOn = true
    const flood = Array.from({ length: phones }, async () => {
      while (isOn) await send(path(store), JSON.stringify(body(store)))
    })
    let [slowest, memory] = [0, 0]
    for (let sold = 0; sold < sales; sold++) {
      const start = performance.now()
      await sell()
      slowest = Math.max(slowest, performance.now() - start)
      memory = Math.max(memory, memoryOf(pid))
    }
    isOn = false
    await Promise.all(flood)
    rows.push({ what: `the slowest sale during a flood: ${what}`, measured: `${slowest.toFixed(0)} ms, ${memory.toFixed(0)} MB`, target: 'within 200 ms, 400 MB', reached: slowest <= 200 && memory < 400 })
  }
  return rows
}
