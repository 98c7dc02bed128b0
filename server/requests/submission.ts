import type { Db } from '#server/data/db.ts'
import { may, type Caller } from '#server/requests/access.ts'
import { refuse } from '#server/requests/replies.ts'

/** A record that came of an entry, by its table and its number there. */
export interface CreatedRecord {
  table: string
  key: Record<string, string | number>
  /** Whether somebody else has changed it since. */
  isChangedByOthers?: boolean
}

/** What a person enters. When no answer came he sends it again, perhaps corrected: then it changes what it made before. */
export interface Submission {
  /** The phone's name for it. */
  requestID: string
  createdRecords: CreatedRecord[]
  earlierRecords: readonly CreatedRecord[]
  /** Whether this very request was first answered just now. */
  isRecent: boolean
  /** How often it was saved since its page read what it changes. */
  saveCount: number
}

interface WriteContext {
  db: Db
  StoreID: number
  submission?: Submission
}

type SubmittingCaller = Caller & Pick<WriteContext, 'submission'>

/** Whoever saved an entry for the first time just now may still correct it without further rights. */
export const mayCorrect = (call: SubmittingCaller, right?: number) => call.submission?.isRecent || may(call, right)

/** The number of the record that the entry made in a table when it was sent before; 0 for a new one. */
export const earlierRecordID = ({ submission }: Pick<WriteContext, 'submission'>, table: string) =>
  Number(Object.values(submission?.earlierRecords.find(made => made.table === table)?.key ?? {})[0] ?? 0)

/** The same for whoever corrects it: later that takes a right, and nobody overwrites what somebody else has changed in it since. */
export const correctableRecordID = (call: SubmittingCaller, table: string, right?: number) => {
  const before = earlierRecordID(call, table)
  const isChanged = call.submission?.earlierRecords.some(made => made.table === table && made.isChangedByOthers)
  return before && (isChanged || !mayCorrect(call, right)) ? refuse('这条记录已经保存过了，请打开它核对和修改') : before
}

/** Remembers a record that comes of the entry; answers its number. */
export const trackCreated = (entry: Submission | undefined, table: string, column: string, number: number) => {
  entry?.createdRecords.push({ table, key: { [column]: number } })
  return number
}

/** Refuses a name that another record of its kind bears in the store, or in all stores (0). `own` is the number of the record itself. */
export const checkNameIsUnique = (
  { db, StoreID }: WriteContext,
  table: string,
  column: string,
  name: string,
  own: number,
  refuseTaken: () => never = () => refuse('该名称已存在，请换一个', 202),
) => {
  if (db.get(`select 1 from ${table} where StoreID in (0, ?) and ${column} = ? and rowid <> ?`, StoreID, name, own)) refuseTaken()
}

/** Adds a record, or changes the one whose number the key names; answers its number. */
export const upsertRecord = ({ db, StoreID, submission }: WriteContext, table: string, key: Record<string, number>, fields: object) => {
  const [[column, known] = ['', 0]] = Object.entries(key)
  if (known) db.update(table, fields, { ...key, StoreID })
  const number = known || db.insert(table, { ...fields, StoreID })
  return trackCreated(submission, table, column, number)
}

/** Undoes what the entry did to the rows of a table before: it adds them anew. */
export const deleteEarlierRows = ({ db, submission }: WriteContext, table: string) => {
  for (const made of submission?.earlierRecords ?? []) {
    if (made.table !== table) continue
    const [[column, number] = ['', 0]] = Object.entries(made.key)
    db.run(`delete from ${table} where ${column} = ?`, number)
  }
}
