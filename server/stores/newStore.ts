import type { Db } from '#server/db.ts'
import { stamp } from '#server/fields.ts'

interface StoreFields {
  ShopName: string
  IndustryID?: number
  Address?: string
  Tel?: string
}

/** Fills a new store with the records that it can't work without; each domain names its own. */
export type StoreSeed = (db: Db, StoreID: number, now: Date) => void

/** Makes a store that works at once: its owner may sell from the first minute. */
export const createStore = (db: Db, Creator: number, fields: StoreFields, seeds: readonly StoreSeed[], now = new Date()) => db.transaction(() => {
  const { next } = db.get<{ next: number }>('select coalesce(max(StoreNo), 10000) + 1 as next from store') ?? { next: 10001 }
  const StoreID = db.insert('store', { ...fields, StoreNo: next, Creator, Created: stamp(now) })
  for (const seed of seeds) seed(db, StoreID, now)
  return StoreID
})
