import { createHash } from 'node:crypto'
import type { Reply } from '#model/reply.ts'
import { may } from '#server/access.ts'
import { day, steadyTime } from '#server/accounts/steadyTime.ts'
import { refuse } from '#server/answers.ts'
import type { Db } from '#server/db.ts'
import { editedAgain } from '#server/edits.ts'
import { stands, type Entry, type Made } from '#server/entries.ts'
import type { Call, Route } from '#server/http.ts'

/**
 * Answers to what changed something, for phones that never got them. `Request` is who sent which entry to which address, `Sent`
 * what stood in it, `Edit` the same in full where it is needed to go on from it, and `Made` what came of it.
 */
export const answerTables = `
  create table if not exists answer (
    Request text primary key,
    UserID integer not null,
    Entry text not null default '',
    Reply text not null,
    At text not null,
    Sent text not null default '',
    Edit text not null default '',
    Made text not null default '[]',
    Saw text not null default '',
    Times integer not null default 0
  ) without rowid;`

/** Nobody waits longer than a day for an answer. */
export const forgetAnswers = (db: Db) => db.run('delete from answer where At < ?', steadyTime(db, day))

interface Sent {
  url: string
  /** The phone's name for the entry: the same when it sends it again because no answer came. */
  id: unknown
  raw: string
  body: unknown
}

type Run = (entry: Entry | undefined, body: unknown) => Reply | Promise<Reply>

interface Answer {
  Reply: string
  At: string
  Sent: string
  Edit: string
  Made: string
  Saw: string
  Times: number
}

const isRecord = (body: unknown): body is Record<string, unknown> => typeof body === 'object' && body !== null && !Array.isArray(body)

/** Documents carry the name of the entry that they were made from; it outlives a restart of the phone. */
const nameOf = ({ id, body }: Sent) => {
  const name = isRecord(body) && body.RequestID || id
  if (typeof name !== 'string') return ''
  return name.length > 100 ? refuse('提交的内容有误，请检查后重试', -400) : name
}

/** Whoever saved an entry for the first time just now may still correct it without further rights. */
export const mayCorrect = (call: Call, right?: number) => {
  const { db, UserID, entry } = call
  const first = entry && db.get<{ At: string | null }>('select min(At) as At from answer where UserID = ? and Entry = ?', UserID, entry.name)?.At
  return first && first > steadyTime(db, 5) || may(call, right)
}

const digest = (...parts: unknown[]) => createHash('sha256').update(JSON.stringify(parts)).digest('base64')

/** The database holds no token that could be used. */
const holdsToken = (reply: string) => /"[0-9a-f]{48}"/.test(reply)

const changes = (db: Db) => db.get<{ changes: number }>('select total_changes() as changes')?.changes

/**
 * Does what a request asks for. One that is sent again after its answer was lost is answered as the first time, and nothing is
 * done; one that was corrected meanwhile corrects what its first try made.
 */
export const doOnce = (db: Db) => {
  /** Those that wait for something, such as a carrier. */
  const running = new Map<string, Promise<Reply>>()

  const answerTo = (request: string) => {
    const answer = db.get<Answer>('select * from answer where Request = ?', request)
    if (!answer) return undefined
    const made: Made[] = JSON.parse(answer.Made)
    return stands(db, made) ? { ...answer, made } : undefined
  }

  return async (call: Call, route: Route, sent: Sent, run: Run) => {
    const { body } = sent
    const name = route.method === 'GET' || route.file ? '' : nameOf(sent)
    if (!name) return route.waits ? run(undefined, body) : db.transaction(() => run(undefined, body))
    const { UserID, StoreID } = call
    // Whoever makes his first store is in it afterwards.
    const request = digest(UserID, 'storeless' in route ? 0 : StoreID, route.method, sent.url, name)
    const Sent = digest(sent.raw)

    const entryAfter = (earlier: ReturnType<typeof answerTo>): Entry => ({ name, made: [], before: earlier?.made ?? [], saw: earlier?.Saw ?? '', times: earlier?.Times ?? 0 })

    const keep = (reply: Reply, { made, saw, times }: Entry, At = steadyTime(db)) => {
      // What was refused is tried again: the reason may be gone. Strangers could fill the disk with what they may read.
      if (!(UserID ? [200, 201, 204] : [201, 204]).includes(reply.ret)) return
      const text = JSON.stringify(reply)
      const Edit = !route.waits && isRecord(body) && body.Before ? sent.raw : ''
      if (!holdsToken(text)) db.run('insert or replace into answer (Request, UserID, Entry, Reply, At, Sent, Edit, Made, Saw, Times) values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)',
        request, UserID, name, text, At, Sent, Edit, JSON.stringify(made), saw, times + 1)
    }

    if (!route.waits) return db.transaction(() => {
      const before = changes(db)
      const earlier = answerTo(request)
      if (earlier?.Sent === Sent) return JSON.parse(earlier.Reply) as Reply
      const entry = entryAfter(earlier)
      const asked = isRecord(body) ? { ...earlier?.Edit ? editedAgain(body, JSON.parse(earlier.Edit)) : body, RequestID: name } : body
      const reply = run(entry, asked)
      if (!(reply instanceof Promise) && changes(db) !== before) keep(reply, entry, earlier?.At)
      return reply
    })

    const key = request + Sent
    const first = running.get(key)
    if (first) return first
    const answer = Promise.try(async () => {
      const earlier = answerTo(request)
      if (earlier?.Sent === Sent) return JSON.parse(earlier.Reply) as Reply
      const entry = entryAfter(earlier)
      const reply = await run(entry, body)
      keep(reply, entry, earlier?.At)
      return reply
    }).finally(() => running.delete(key))
    running.set(key, answer)
    return answer
  }
}
