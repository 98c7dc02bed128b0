import type { Db } from '#server/data/db.ts'
import { may, type Caller } from '#server/requests/access.ts'
import { maxChoices } from '#server/requests/limits.ts'
import { refuse } from '#server/requests/replies.ts'

export interface CreatedRecord {
  table: string
  key: Record<string, string | number>
  /** Whether somebody else has changed the record since this submission was last saved. */
  isChangedByOthers?: boolean
}

/**
 * A form that the app sends. If no reply came, the app sends it again, perhaps corrected: then the handler changes the
 * records of the earlier try.
 */
export interface Submission {
  /** Chosen by the phone, and the same for each try. */
  requestID: string
  createdRecords: CreatedRecord[]
  earlierRecords: readonly CreatedRecord[]
  /** The first try was saved less than five minutes ago. */
  isRecent: boolean
  /** How often this submission was saved since its page read the document. Each time has raised the document's version by 1. */
  saveCount: number
}

interface WriteContext {
  db: Db
  StoreID: number
  submission?: Submission
}

type SubmittingCaller = Caller & Pick<WriteContext, 'submission'>

/** In the first five minutes after saving, a user may correct a submission without the right to edit. */
export const mayCorrect = (call: SubmittingCaller, right?: number) => call.submission?.isRecent || may(call, right)

/** The id of the record that an earlier try of this submission created in the table; 0 if there is none. */
export const earlierRecordID = ({ submission }: Pick<WriteContext, 'submission'>, table: string) =>
  Number(Object.values(submission?.earlierRecords.find(record => record.table === table)?.key ?? {})[0] ?? 0)

/** Refuses if somebody else has changed the record of the earlier try since, or if the caller may no longer correct it. */
export const checkEarlierRecordIsCorrectable = (call: SubmittingCaller, table: string, right?: number) => {
  const isChanged = call.submission?.earlierRecords.some(record => record.table === table && record.isChangedByOthers)
  if (earlierRecordID(call, table) && (isChanged || !mayCorrect(call, right))) refuse('这条记录已经保存过了，请打开它核对和修改')
}

/** Remembers the created record, so that a later try of the submission finds it. Returns the record's id. */
export const trackCreatedRecord = (submission: Submission | undefined, table: string, column: string, id: number): number => {
  submission?.createdRecords.push({ table, key: { [column]: id } })
  return id
}

/**
 * Refuses a name that another record in the table has, either in this store or among those that all stores share (`StoreID`
 * 0). `ownID` is the id of the record itself.
 */
export const checkNameIsUnique = (
  { db, StoreID }: WriteContext,
  table: string,
  column: string,
  name: string,
  ownID: number,
  refuseTaken: () => never = () => refuse('该名称已存在，请换一个', 202),
) => {
  if (db.get(`select 1 from ${table} where StoreID in (0, ?) and ${column} = ? and rowid <> ?`, StoreID, name, ownID)) refuseTaken()
}

/** The app draws all records of these tables together, to choose from. */
const choiceTables = ['producttype', 'incometype', 'expendituretype', 'expensesinvoicetype', 'salesmodel', 'ordermodel', 'offermodel']

const hasMaxChoices = ({ db, StoreID }: WriteContext, table: string) => choiceTables.includes(table)
  && db.get(`select 1 from ${table} where StoreID = ? limit 1 offset ?`, StoreID, maxChoices - 1) !== undefined

/** Adds a record if the id in `key` is 0, otherwise updates it. Returns the record's id. */
export const upsertRecord = (context: WriteContext, table: string, key: Record<string, number>, fields: object) => {
  const { db, StoreID, submission } = context
  const [[column, existingID] = ['', 0]] = Object.entries(key)
  if (!existingID && hasMaxChoices(context, table)) refuse('最多保存{}项，请先删除不用的', -1, maxChoices)
  if (existingID) db.update(table, fields, { ...key, StoreID })
  const id = existingID || db.insert(table, { ...fields, StoreID })
  return trackCreatedRecord(submission, table, column, id)
}

/** Deletes the rows that an earlier try of this submission added to the table, because this try adds them again. */
export const deleteRowsOfEarlierTry = ({ db, submission }: WriteContext, table: string) => {
  for (const record of submission?.earlierRecords ?? []) {
    if (record.table !== table) continue
    const [[column, number] = ['', 0]] = Object.entries(record.key)
    db.run(`delete from ${table} where ${column} = ?`, number)
  }
}
