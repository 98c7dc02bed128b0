import { createHash } from 'node:crypto'
import type { Reply } from '#model/reply.ts'
import type { Db } from '#server/data/db.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { isNotFoundError, refuse } from '#server/requests/replies.ts'
import { rebaseEdit, extractEdit, isJsonObject, shownVersions } from '#server/requests/edits.ts'
import type { Submission, CreatedRecord } from '#server/requests/submission.ts'
import { dayOf, text } from '#server/requests/fields.ts'
import type { Call, Route } from '#server/requests/http.ts'
import { refuseLate } from '#server/requests/expiredRequests.ts'

/**
 * Answers to what changed something, for phones that never got them. `Request` is who sent which entry to which address, `Sent`
 * what stood in it, `Edit` the same in full where it is needed to go on from it, and `Made` what came of it. `Saw` tells which
 * versions its page showed, and `Times` how often it was saved since then. `Tried` is when a phone sent it last.
 */
export const answerTables = `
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

/** Whoever sends an entry again hears that it is saved, however late. All else is forgotten. */
export const deleteOldAnswers = (db: Db) => {
  // What strangers entered, or held a password.
  db.run('delete from answer where StoreID = 0 and At < ?', steadyTime(db, minutesPerDay))
  // What still holds the names and numbers of people.
  db.run("delete from answer where Edit <> '' and At < ?", steadyTime(db, 30 * minutesPerDay))
}

interface SentRequest {
  url: string
  /** The phone's name for the entry: the same when it sends it again because no answer came. */
  id: unknown
  /** When the phone sent it, where it says so. */
  at: string
  raw: string
  body: unknown
}

type Run = (entry: Submission | undefined, body: unknown) => Reply | Promise<Reply>

interface StoredAnswer {
  Reply: string
  At: string
  Sent: string
  Edit: string
  Made: string
  Saw: string
  Times: number
}

/** Documents carry the name of the entry that they were made from; it outlives a restart of the phone. */
const requestIDOf = ({ id, body }: SentRequest) => {
  const name = text.parse(isJsonObject(body) ? body.RequestID : '') || text.parse(id)
  return name.length > 100 ? refuse('提交的内容有误，请检查后重试', -400) : name
}

const digest = (...parts: unknown[]) => createHash('sha256').update(JSON.stringify(parts)).digest('base64')

/** As a date is read, whichever way a phone writes it. */
const dateFormat = /^\d{4}-\d\d-\d\d(T\d\d:\d\d:\d\d)?$/

/**
 * What a person entered, in short: once with all dates, and once without today's, which goes on with the day on most pages. The
 * time of day is the phone's, and another one each time. Whether a price was typed changes nothing in it: an app that was updated
 * meanwhile says so, and the one before didn't.
 */
const contentDigests = ({ body: schema }: Route, body: unknown, now: Date) => {
  const entered = schema ? schema.parse(body) : body
  return ['', dayOf(now)].map(today => digest(today !== '', JSON.stringify(entered, (name, value) => {
    if (name === 'IsTyped') return undefined
    return dateFormat.test(value) ? value.slice(0, 10).replace(today, '') : value
  })))
}

/** The database holds no token that could be used. */
const containsToken = (reply: string) => /"[0-9a-f]{48}"/.test(reply)

const totalChanges = (db: Db) => db.get<{ changes: number }>('select total_changes() as changes')?.changes

/** Does what somebody asks for, as long as he hasn't added too much today. */
type RunWithinQuota = <T>(call: Call, work: () => T) => T

/**
 * Does what a request asks for. One that is sent again after its answer was lost is answered as the first time, and nothing is
 * done; one that was corrected meanwhile corrects what its first try made.
 */
export const runIdempotent = (db: Db, runWithinQuota: RunWithinQuota) => {
  /** Those that wait for something, such as a carrier. */
  const running = new Map<string, Promise<Reply>>()

  /** A record as it stands, in short; empty once it is gone. */
  const recordDigest = ({ table, key }: CreatedRecord) => {
    const columns = Object.keys(key).map(column => `${column} = ?`)
    const row = db.get(`select * from ${table} where ${columns.join(' and ')}`, ...Object.values(key))
    return row ? digest(row) : ''
  }

  const findAnswer = (request: string) => {
    const answer = db.get<StoredAnswer>('select * from answer where Request = ?', request)
    if (!answer) return undefined
    const made: (CreatedRecord & { left?: string })[] = JSON.parse(answer.Made)
    const states = made.map(recordDigest)
    // Whoever deletes what came of an entry and sends it again wants it anew.
    if (states[0] === '') return undefined
    return {
      ...answer,
      before: made.map(({ left, ...each }, place) => ({ ...each, isChangedByOthers: left !== undefined && left !== states[place] })),
    }
  }

  return async (call: Call, route: Route, sent: SentRequest, run: Run) => {
    const { body, at } = sent
    const name = route.method === 'GET' || route.takesFile ? '' : requestIDOf(sent)
    if (!name) return route.isAsync ? run(undefined, body) : db.transaction(() => run(undefined, body))
    const { UserID, now } = call
    // Whoever makes his first store is in it afterwards.
    const StoreID = 'storeless' in route ? 0 : call.StoreID
    const isDeletion = route.method === 'DELETE'
    // A deletion is known by what it deletes: pages that are opened anew give it another name.
    const request = digest(UserID, StoreID, route.method, sent.url, isDeletion ? sent.raw : name)
    const contents = () => isDeletion ? [digest(name)] : contentDigests(route, body, now)
    const Saw = shownVersions(sent.raw)
    const edit = route.isAsync ? undefined : extractEdit(route.body, body)

    /** What an entry was answered before, if nothing in it has changed since; else what there is to correct. */
    const lookUp = () => {
      // The line held this try back while a newer one was saved, or what came of that was deleted.
      if (at && db.get('select 1 from answer where Request = ? and Tried > ?', request, at)) refuseLate()
      const earlier = findAnswer(request)
      const isSame = earlier && contents().some(content => earlier.Sent.includes(content))
      const entry: Submission = {
        requestID: name,
        createdRecords: [],
        earlierRecords: earlier?.before ?? [],
        isRecent: earlier !== undefined && earlier.At > steadyTime(db, 5),
        saveCount: earlier?.Saw === Saw ? earlier.Times : 0,
      }
      if (isSame && at) db.run('update answer set Tried = ? where Request = ?', at, request)
      return { earlier, entry, answered: isSame ? JSON.parse(earlier.Reply) as Reply : undefined }
    }

    const storeAnswer = (reply: Reply, { createdRecords, saveCount }: Submission, At = steadyTime(db)) => {
      // What was refused is tried again: the reason may be gone. Strangers could fill the disk with what they may read.
      if (!(UserID ? [200, 201, 204] : [201, 204]).includes(reply.ret)) return
      const Reply = JSON.stringify(reply)
      if (containsToken(Reply)) return
      const row = {
        Request: request, StoreID: route.isAsync ? 0 : StoreID, UserID, Reply, At, Saw, Times: saveCount + 1, Tried: at || steadyTime(db),
        Sent: contents().join(' '),
        Edit: edit ? JSON.stringify(edit) : '',
        Made: JSON.stringify(createdRecords.map(each => ({ ...each, left: recordDigest(each) }))),
      }
      if (!db.update('answer', row, { Request: request })) db.insert('answer', row)
    }

    const runInTransaction = () => db.transaction(() => {
      const before = totalChanges(db)
      const { earlier, entry, answered } = lookUp()
      if (answered) return answered
      const first = edit && earlier?.Edit ? extractEdit(route.body, JSON.parse(earlier.Edit)) : undefined
      const asked = isJsonObject(body) ? { ...edit && first ? rebaseEdit(edit, first) : body, RequestID: name } : body
      const reply = run(entry, asked)
      if (!(reply instanceof Promise) && totalChanges(db) !== before) runWithinQuota(call, () => storeAnswer(reply, entry, earlier?.At))
      return reply
    })

    if (!route.isAsync) {
      try {
        return runInTransaction()
      } catch (error) {
        // Whoever has deleted it himself is done.
        const earlier = isDeletion && isNotFoundError(error) && findAnswer(request)
        if (earlier) return JSON.parse(earlier.Reply) as Reply
        throw error
      }
    }

    const key = request + digest(sent.raw)
    const first = running.get(key)
    if (first) return first
    const answer = Promise.try(async () => {
      const { earlier, entry, answered } = lookUp()
      if (answered) return answered
      const reply = await run(entry, body)
      storeAnswer(reply, entry, earlier?.At)
      return reply
    }).finally(() => running.delete(key))
    running.set(key, answer)
    return answer
  }
}
