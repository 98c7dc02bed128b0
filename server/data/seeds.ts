import type { Db } from '#server/data/db.ts'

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
