import type { Db } from '#server/data/db.ts'

/** What every store has from the start, record by record; each domain names its own. */
export type StoreSeeds = Readonly<Record<string, (db: Db, StoreID: number) => void>>

/** Those that stores have been given. */
export const seedTable = 'create table if not exists seed (Name text primary key) without rowid;'

/** The records of a list that stores change as they like. Who has one of that name keeps his own. */
export const seedsOf = <Row extends object>(table: string, name: keyof Row & string, rows: readonly Row[]): StoreSeeds =>
  Object.fromEntries(rows.map(row => [`${table} ${row[name]}`, (db: Db, StoreID: number) => {
    if (!db.get(`select 1 from ${table} where StoreID = ? and ${name} = ?`, StoreID, String(row[name]))) db.insert(table, { ...row, StoreID })
  }]))

/** Gives all of it to a store that has nothing yet. */
export const plant = (db: Db, StoreID: number, seeds: StoreSeeds) => {
  for (const give of Object.values(seeds)) give(db, StoreID)
}

/** Gives the stores that exist what was added since, once: what they delete or rename doesn't come back. */
export const plantAdded = (db: Db, seeds: StoreSeeds) => {
  const stores = db.all<{ StoreID: number }>('select StoreID from store')
  for (const [name, give] of Object.entries(seeds)) {
    if (db.run('insert or ignore into seed (Name) values (?)', name)) for (const { StoreID } of stores) give(db, StoreID)
  }
}
