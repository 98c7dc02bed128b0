import { refuse } from '#server/answers.ts'
import type { Db } from '#server/db.ts'

/** A record that came of an entry, by its table and its number there. */
export interface Made {
  table: string
  key: Record<string, string | number>
}

/** What a person enters. When no answer came he sends it again, perhaps corrected: then it changes what it made before. */
export interface Entry {
  /** The phone's name for it. */
  name: string
  made: Made[]
  before: readonly Made[]
  /** Which version of which document its page showed, and how often it was saved since then. */
  saw: string
  times: number
}

interface Writing {
  db: Db
  StoreID: number
  entry?: Entry
}

/** The number of the record that the entry made in a table when it was sent before; 0 for a new one. */
export const madeBefore = ({ entry }: Pick<Writing, 'entry'>, table: string) =>
  Number(Object.values(entry?.before.find(made => made.table === table)?.key ?? {})[0] ?? 0)

/** Remembers a record that comes of the entry; answers its number. */
export const note = (entry: Entry | undefined, table: string, column: string, number: number) => {
  entry?.made.push({ table, key: { [column]: number } })
  return number
}

/** Refuses a name that another record of its kind bears in the store, or in all stores (0). `own` is the number of the record itself. */
export const checkName = ({ db, StoreID }: Writing, table: string, column: string, name: string, own: number, refuseTaken: () => never = () => refuse('该名称已存在，请换一个', 202)) => {
  if (db.get(`select 1 from ${table} where StoreID in (0, ?) and ${column} = ? and rowid <> ?`, StoreID, name, own)) refuseTaken()
}

/** Adds a record, or changes the one whose number the key names; answers its number. */
export const keepRecord = ({ db, StoreID, entry }: Writing, table: string, key: Record<string, number>, fields: object) => {
  const [[column, known] = ['', 0]] = Object.entries(key)
  if (known) db.update(table, fields, { ...key, StoreID })
  const number = known || db.insert(table, { ...fields, StoreID })
  return note(entry, table, column, number)
}

/** Takes away the rows that the entry added to a table before: it adds them anew. */
export const takeBack = ({ db, entry }: Writing, table: string) => {
  for (const made of entry?.before ?? []) {
    if (made.table !== table) continue
    const [[column, number] = ['', 0]] = Object.entries(made.key)
    db.run(`delete from ${table} where ${column} = ?`, number)
  }
}

/** Whether what came of an entry is still there: whoever deletes it and sends the entry again wants it anew. */
export const stands = (db: Db, [first]: readonly Made[]) => {
  if (!first) return true
  const columns = Object.keys(first.key).map(column => `${column} = ?`)
  return db.get(`select 1 from ${first.table} where ${columns.join(' and ')}`, ...Object.values(first.key)) !== undefined
}
