import type { Db } from '#server/db.ts'
import { stamp } from '#server/fields.ts'
import { masterRole } from '#server/roles.ts'

interface StoreFields {
  ShopName: string
  IndustryID?: number
  BusinessMode?: number
  Address?: string
  Tel?: string
  QQ?: string
}

/** The records that a store can't work without, kind by kind; each domain names its own. */
export type StoreSeeds = Readonly<Record<string, (db: Db, StoreID: number, now: Date) => void>>

/** Which of them a store was given. */
export const seedTable = `
  create table if not exists storeseed (
    StoreID integer not null,
    Seed text not null,
    primary key (StoreID, Seed)
  ) without rowid;`

/** Gives a store what it lacks of them: all to a new one, and to an old one what was added since. */
export const plant = (db: Db, StoreID: number, seeds: StoreSeeds, now: Date) => {
  for (const [Seed, fill] of Object.entries(seeds)) {
    if (db.run('insert or ignore into storeseed (StoreID, Seed) values (?, ?)', StoreID, Seed)) fill(db, StoreID, now)
  }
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
