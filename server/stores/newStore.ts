import type { Db } from '#server/db.ts'
import { stamp } from '#server/fields.ts'
import { masterRole } from '#server/roles.ts'
import { plant, type StoreSeeds } from '#server/seeds.ts'

interface StoreFields {
  ShopName: string
  IndustryID?: number
  BusinessMode?: number
  Address?: string
  Tel?: string
  QQ?: string
}

/** Makes a store that works at once: its owner may sell from the first minute. */
export const createStore = (db: Db, Creator: number, fields: StoreFields, seeds: StoreSeeds, now = new Date()) => db.transaction(() => {
  const { next } = db.get<{ next: number }>('select coalesce(max(StoreNo), 10000) + 1 as next from store') ?? { next: 10001 }
  const { GroupID } = db.get<{ GroupID: number | null }>('select max(GroupID) as GroupID from store where Creator = ?', Creator) ?? {}
  const StoreID = db.insert('store', { ...fields, StoreNo: next, GroupID: GroupID ?? 0, Creator, Created: stamp(now) })
  db.insert('storeuser', { StoreID, UserID: Creator, RoleID: masterRole, Created: stamp(now) })
  plant(db, StoreID, seeds, now)
  return StoreID
})
