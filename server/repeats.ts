import { createHash } from 'node:crypto'
import type { Reply } from '#model/reply.ts'
import { steadyTime } from '#server/accounts/steadyTime.ts'
import type { Db } from '#server/db.ts'
import type { Call, Route } from '#server/http.ts'

/** Answers to what changed something, for phones that never got them. */
export const answerTables = `
  create table if not exists answer (
    Request text primary key,
    UserID integer not null,
    Entry text not null default '',
    Reply text not null,
    At text not null
  ) without rowid;`

/** Nobody waits longer than a day for an answer. */
export const forgetAnswers = (db: Db) => db.run('delete from answer where At < ?', steadyTime(db, 24 * 60))

interface Sent {
  url: string
  /** The phone's name for the request: the same when it sends it again because no answer came. */
  id: unknown
  raw: string
  body: unknown
}

/** Documents carry the name of the entry that they were made from; it outlives a restart of the phone. */
const entryOf = (body: unknown) => typeof body === 'object' && body !== null && 'RequestID' in body ? String(body.RequestID ?? '') : ''

/** Whether the caller himself saved the entry for the first time just now: he may still correct it without further rights. */
export const sentLately = ({ db, UserID }: Call, entry: string) => {
  const first = db.get<{ At: string | null }>('select min(At) as At from answer where UserID = ? and Entry = ?', UserID, entry)?.At
  return Boolean(first && first > steadyTime(db, 5))
}

const requestOf = ({ UserID, StoreID }: Call, { method, file }: Route, { url, id, raw, body }: Sent) => {
  const name = entryOf(body) || id
  if (typeof name !== 'string' || method === 'GET' || file) return undefined
  return createHash('sha256').update(JSON.stringify([UserID, StoreID, method, url, name, raw])).digest('base64')
}

/** The database holds no token that could be used. */
const holdsToken = (reply: string) => /"[0-9a-f]{48}"/.test(reply)

const changes = (db: Db) => db.get<{ changes: number }>('select total_changes() as changes')?.changes

/** Does what a request asks for. One that is sent again after its answer was lost is answered as the first time, and nothing is done. */
export const doOnce = (db: Db) => {
  /** Those that wait for something, such as a carrier. */
  const running = new Map<string, Promise<Reply>>()

  const known = (request: string): Reply | undefined => {
    const answer = db.get<{ Reply: string }>('select Reply from answer where Request = ?', request)
    return answer && JSON.parse(answer.Reply)
  }

  const keep = (request: string, { UserID }: Call, { body }: Sent, reply: Reply) => {
    const text = JSON.stringify(reply)
    if (!holdsToken(text)) db.run('insert or replace into answer (Request, UserID, Entry, Reply, At) values (?, ?, ?, ?, ?)', request, UserID, entryOf(body), text, steadyTime(db))
  }

  return async (call: Call, route: Route, sent: Sent, run: () => Reply | Promise<Reply>) => {
    const request = requestOf(call, route, sent)
    if (!route.waits) return db.transaction(() => {
      const before = changes(db)
      const reply = request && known(request) || run()
      if (reply instanceof Promise || changes(db) === before) return reply
      // Who deletes a document and sends its entry again wants it anew.
      if (route.method === 'DELETE') db.run('delete from answer where UserID = ?', call.UserID)
      if (request) keep(request, call, sent, reply)
      return reply
    })
    if (!request) return run()
    const first = running.get(request)
    if (first) return first
    const answer = Promise.try(async () => {
      const reply = known(request) ?? await run()
      keep(request, call, sent, reply)
      return reply
    }).finally(() => running.delete(request))
    running.set(request, answer)
    return answer
  }
}
