import type { Db } from '#server/data/db.ts'
import { stamp } from '#server/requests/fields.ts'
import { masterRoleID } from '#server/requests/roles.ts'
import { addInitialRecords } from '#server/stores/initialRecords.ts'

interface StoreFields {
  ShopName: string
  IndustryID?: number
  BusinessMode?: number
  Address?: string
  Tel?: string
  QQ?: string
}

/** Creates a store with everything that it needs to start selling. */
export const createStore = (db: Db, Creator: number, fields: StoreFields, now = new Date()) => db.transaction(() => {
  // Other stores link their customers to a store by this number, so a new store never gets that of a deleted one.
  const { StoreNo } = db.get<{ StoreNo: number }>(
    `select coalesce(max(seq), 0) + 10001 as StoreNo from sqlite_sequence where name = 'store'`,
  ) ?? { StoreNo: 10001 }
  const { GroupID } = db.get<{ GroupID: number | null }>('select max(GroupID) as GroupID from store where Creator = ?', Creator) ?? {}
  const StoreID = db.insert('store', { ...fields, StoreNo, GroupID: GroupID ?? 0, Creator, Created: stamp(now) })
  db.insert('storeuser', { StoreID, UserID: Creator, RoleID: masterRoleID, Created: stamp(now) })
  addInitialRecords(db, StoreID)
  return StoreID
})
