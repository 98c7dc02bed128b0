import { createHash } from 'node:crypto'
import type { Reply } from '#model/reply.ts'
import type { Db } from '#server/data/db.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { isNotFoundError, refuse } from '#server/requests/replies.ts'
import { rebaseEdit, extractEdit, isJsonObject, findShownVersions } from '#server/requests/edits.ts'
import type { Submission, CreatedRecord } from '#server/requests/submission.ts'
import { dayOf, text } from '#server/requests/fields.ts'
import type { Call, Route } from '#server/requests/http.ts'
import { refuseLateRequest } from '#server/requests/expiredRequests.ts'

/**
 * Replies to requests that changed something, for phones that never got them. `Request` identifies the user, the endpoint
 * and the submission. `Sent` has digests of what was entered; `Edit` has all of it, if a correction needs to compare with
 * it. `Made` lists the created records. `Saw` has the versions of the documents that the page showed, and `Times` how often
 * the submission was saved since then. `Tried` is when the phone last sent it.
 */
export const replyTables = `
  create table if not exists answer (
    Request text primary key,
    StoreID integer not null default 0,
    UserID integer not null,
    Reply text not null,
    At text not null,
    Sent text not null default '',
    Edit text not null default '',
    Made text not null default '[]',
    Saw text not null default '',
    Times integer not null default 0,
    Tried text not null default ''
  ) without rowid;
  create index if not exists answerPassing on answer (At) where StoreID = 0 or Edit <> '';`

/**
 * Deletes only two kinds of replies. All others are kept forever, so that a form is never saved twice, however late the app
 * sends it again.
 */
export const deleteOldReplies = (db: Db) => {
  // Replies to callers without a sign-in, and to requests that may have contained a password, are kept for a day.
  db.run('delete from answer where StoreID = 0 and At < ?', steadyTime(db, minutesPerDay))
  // Replies to edits are stored with names and phone numbers of people, so they are kept only for 30 days.
  db.run("delete from answer where Edit <> '' and At < ?", steadyTime(db, 30 * minutesPerDay))
}

interface SentRequest {
  url: string
  /** Identifies the submission: each try to send it has the same id. */
  id: unknown
  /** When the phone sent it; empty if the phone doesn't say. */
  at: string
  raw: string
  body: unknown
}

type Run = (submission: Submission | undefined, body: unknown) => Reply | Promise<Reply>

interface StoredReply {
  Reply: string
  At: string
  Sent: string
  Edit: string
  Made: string
  Saw: string
  Times: number
}

/**
 * Prefers the `RequestID` in the body to the one in the header: the server stores it with the document, and the phone stores it
 * with the form, so it stays the same after a restart.
 */
const requestIDOf = ({ id, body }: SentRequest) => {
  const requestID = text.parse(isJsonObject(body) ? body.RequestID : '') || text.parse(id)
  return requestID.length > 100 ? refuse('提交的内容有误，请检查后重试', -400) : requestID
}

const digest = (...parts: unknown[]) => createHash('sha256').update(JSON.stringify(parts)).digest('base64')

/** A date as the fields of a body return it, whichever format the phone sent. */
const dateFormat = /^\d{4}-\d\d-\d\d(T\d\d:\d\d:\d\d)?$/

/**
 * Two digests of what the user entered, one with all dates and one without today's: most pages replace today's date when a
 * new day begins, so either may match an earlier try. Times of day are left out, because the phone adds the current one. So
 * is `IsTyped`, because older releases don't send it.
 */
const contentDigests = ({ body: schema }: Route, body: unknown, now: Date) => {
  const entered = schema ? schema.parse(body) : body
  return ['', dayOf(now)].map(today => digest(today !== '', JSON.stringify(entered, (name, value) => {
    if (name === 'IsTyped') return undefined
    return dateFormat.test(value) ? value.slice(0, 10).replace(today, '') : value
  })))
}

/** Replies with a sign-in token aren't stored, so that nobody can read a valid one in the database. */
const containsToken = (reply: string) => /"[0-9a-f]{48}"/.test(reply)

const countChangedRows = (db: Db) => db.get<{ changes: number }>('select total_changes() as changes')?.changes

/** Runs `work`, or refuses if the caller's records have added too much to the disk today. */
type RunWithinQuota = <T>(call: Call, work: () => T) => T

/**
 * Runs each submission once. If its reply got lost and the app sends it again, the stored reply is returned and nothing else
 * happens. If the user has corrected the form in the meantime, the handler changes the records that the first try created.
 */
export const createIdempotentRunner = (db: Db, runWithinQuota: RunWithinQuota) => {
  /** Async requests in progress: a repeated one waits for the same reply. */
  const running = new Map<string, Promise<Reply>>()

  /** Changes whenever the record changes; empty if the record was deleted. */
  const recordDigest = ({ table, key }: CreatedRecord) => {
    const columns = Object.keys(key).map(column => `${column} = ?`)
    const row = db.get(`select * from ${table} where ${columns.join(' and ')}`, ...Object.values(key))
    return row ? digest(row) : ''
  }

  const findStoredReply = (submissionKey: string) => {
    const stored = db.get<StoredReply>('select * from answer where Request = ?', submissionKey)
    if (!stored) return undefined
    const made: (CreatedRecord & { left?: string })[] = JSON.parse(stored.Made)
    const digests = made.map(recordDigest)
    // If the record that the form created was deleted since, sending the form again creates a new one.
    if (digests[0] === '') return undefined
    return {
      ...stored,
      earlierRecords: made.map(({ left, ...record }, index) => (
        { ...record, isChangedByOthers: left !== undefined && left !== digests[index] })),
    }
  }

  return async (call: Call, route: Route, sent: SentRequest, run: Run) => {
    const { body, at } = sent
    const requestID = route.method === 'GET' || route.takesFile ? '' : requestIDOf(sent)
    if (!requestID) return route.isAsync ? run(undefined, body) : db.transaction(() => run(undefined, body))
    const { UserID, now } = call
    // Storeless endpoints may change the caller's store, as when a user creates their first one. A repeated request must
    // still be recognised.
    const StoreID = 'storeless' in route ? 0 : call.StoreID
    const isDeletion = route.method === 'DELETE'
    // A deletion is identified by what it deletes: if the page was opened again, its request has another id.
    const submissionKey = digest(UserID, StoreID, route.method, sent.url, isDeletion ? sent.raw : requestID)
    const contents = () => isDeletion ? [digest(requestID)] : contentDigests(route, body, now)
    const Saw = findShownVersions(sent.raw)
    const edit = route.isAsync ? undefined : extractEdit(route.body, body)

    /** Finds an earlier try of this submission. `storedReply` is its reply, unless the user has corrected the form since. */
    const findEarlierTry = () => {
      // This try was held up on its way. A newer one was saved in the meantime, and what it created may even be deleted already.
      if (at && db.get('select 1 from answer where Request = ? and Tried > ?', submissionKey, at)) refuseLateRequest()
      const earlier = findStoredReply(submissionKey)
      const isSame = earlier && contents().some(content => earlier.Sent.includes(content))
      const submission: Submission = {
        requestID,
        createdRecords: [],
        earlierRecords: earlier?.earlierRecords ?? [],
        isRecent: earlier !== undefined && earlier.At > steadyTime(db, 5),
        saveCount: earlier?.Saw === Saw ? earlier.Times : 0,
      }
      if (isSame && at) db.run('update answer set Tried = ? where Request = ?', at, submissionKey)
      return { earlier, submission, storedReply: isSame ? JSON.parse(earlier.Reply) as Reply : undefined }
    }

    const storeReply = (reply: Reply, { createdRecords, saveCount }: Submission, At = steadyTime(db)) => {
      // Refusals aren't stored, because the next try may succeed. Without a sign-in 200 isn't stored either: requests that
      // only read get it too, and strangers could fill the disk with them.
      if (!(UserID ? [200, 201, 204] : [201, 204]).includes(reply.ret)) return
      const Reply = JSON.stringify(reply)
      if (containsToken(Reply)) return
      const row = {
        Request: submissionKey, StoreID: route.isAsync ? 0 : StoreID, UserID, Reply, At,
        Saw, Times: saveCount + 1, Tried: at || steadyTime(db),
        Sent: contents().join(' '),
        Edit: edit ? JSON.stringify(edit) : '',
        Made: JSON.stringify(createdRecords.map(each => ({ ...each, left: recordDigest(each) }))),
      }
      if (!db.update('answer', row, { Request: submissionKey })) db.insert('answer', row)
    }

    const runInTransaction = () => db.transaction(() => {
      const changesBefore = countChangedRows(db)
      const { earlier, submission, storedReply } = findEarlierTry()
      if (storedReply) return storedReply
      const firstEdit = edit && earlier?.Edit ? extractEdit(route.body, JSON.parse(earlier.Edit)) : undefined
      const rebasedBody = isJsonObject(body) ? { ...edit && firstEdit ? rebaseEdit(edit, firstEdit) : body, RequestID: requestID } : body
      const reply = run(submission, rebasedBody)
      if (!(reply instanceof Promise) && countChangedRows(db) !== changesBefore) {
        runWithinQuota(call, () => storeReply(reply, submission, earlier?.At))
      }
      return reply
    })

    if (!route.isAsync) {
      try {
        return runInTransaction()
      } catch (error) {
        // The caller has already deleted this record, so deleting it again succeeds.
        const earlier = isDeletion && isNotFoundError(error) && findStoredReply(submissionKey)
        if (earlier) return JSON.parse(earlier.Reply) as Reply
        throw error
      }
    }

    const key = submissionKey + digest(sent.raw)
    const sameRequest = running.get(key)
    if (sameRequest) return sameRequest
    const pendingReply = Promise.try(async () => {
      const { earlier, submission, storedReply } = findEarlierTry()
      if (storedReply) return storedReply
      const reply = await run(submission, body)
      storeReply(reply, submission, earlier?.At)
      return reply
    }).finally(() => running.delete(key))
    running.set(key, pendingReply)
    return pendingReply
  }
}
