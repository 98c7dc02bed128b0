import { once } from 'node:events'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { openDb } from '#server/data/db.ts'
import { storeSeeds } from '#server/serving/domains.ts'
import { createStore } from '#server/stores/newStore.ts'
import { floods, type SmallStore } from './floods.ts'
import { memoryOf } from './memory.ts'
import type { Row } from './row.ts'

export const openSmallStore = (folder: string): SmallStore => {
  const db = openDb(join(folder, 'store.db'))
  const owner = addUser(db, { UserName: '李四', Mobile: '13800000002' })
  const StoreID = createStore(db, owner, { ShopName: '街角' }, storeSeeds)
  const ProductID = db.insert('product', { StoreID, ProductName: '茶', IsZeroStock: 1, Created: '' })
  const SettleAccountID = db.get<{ SettleAccountID: number }>('select SettleAccountID from settleaccount where StoreID = ?', StoreID)?.SettleAccountID ?? 0
  const token = openSession(db, owner, StoreID)
  db.close()
  return { token, ProductID, SettleAccountID }
}

const sales = 100

/** How long the slowest sale takes, and how much memory the server, while a hundred phones at a time ask for all they can. */
export const measureStrangers = async (api: string, sell: () => Promise<unknown>, store: SmallStore, pid?: number): Promise<Row[]> => {
  const rows: Row[] = []
  for (const { what } of floods) {
    const flood = new Worker(new URL('./flood.ts', import.meta.url), { workerData: { what, api, store } })
    await once(flood, 'message')
    let [slowest, memory] = [0, 0]
    for (let sold = 0; sold < sales; sold++) {
      const start = performance.now()
      await sell()
      slowest = Math.max(slowest, performance.now() - start)
      memory = Math.max(memory, memoryOf(pid).own)
    }
    await flood.terminate()
    rows.push({ what: `the slowest of ${sales} sales during a flood: ${what}`, measured: `${slowest.toFixed(0)} ms, ${memory.toFixed(0)} MB`, target: 'within 200 ms, 400 MB', reached: slowest <= 200 && memory < 400 })
  }
  return rows
}
