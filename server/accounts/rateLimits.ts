import type { Db } from '#server/data/db.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import type { Call } from '#server/requests/http.ts'

export const attemptTables = `
  create table if not exists attempt (Subject text not null, At text not null);
  create index if not exists attemptSubject on attempt (Subject, At);
  create index if not exists attemptAt on attempt (At);`

type Limit = readonly [subject: string, most: number, minutes: number]

/** Strangers type subjects of any length. */
const truncateSubject = (subject: string) => subject.slice(0, 100)

/** Whether a subject has had its share of attempts. */
export const isRateLimited = ({ db }: Pick<Call, 'db'>, [subject, maxAttempts, minutes]: Limit) =>
  db.get(
    'select 1 from attempt where Subject = ? and At > ? limit 1 offset ?',
    truncateSubject(subject), steadyTime(db, minutes), maxAttempts - 1,
  ) !== undefined

/** Whether one of the subjects has had its share of attempts; otherwise this one counts for all of them. */
export const exceedsRateLimit = (call: Pick<Call, 'db'>, ...limits: Limit[]) => {
  const { db } = call
  if (limits.some(limit => isRateLimited(call, limit))) return true
  // Each transaction waits for the disk, and everybody else meanwhile.
  db.transaction(() => {
    db.run('delete from attempt where At < ?', steadyTime(db, minutesPerDay))
    for (const [subject] of limits) db.insert('attempt', { Subject: truncateSubject(subject), At: steadyTime(db) })
  })
  return false
}

const pendingAttempts = new Map<string, Promise<unknown>>()

/**
 * Lets people try one after the other what counts for the same subject: a try counts before it is compared, which stops guesses that are
 * sent at once, and a right one forgives the count before the next begins.
 */
export const runExclusive = <T>(subject: string, attempt: () => Promise<T>): Promise<T> => {
  const own = (pendingAttempts.get(subject) ?? Promise.resolve()).then(attempt, attempt)
  const leave = () => { if (pendingAttempts.get(subject) === own) pendingAttempts.delete(subject) }
  pendingAttempts.set(subject, own)
  own.then(leave, leave)
  return own
}

/** Forgets the attempts of a subject, and of all whose names go on from its own after a blank. */
export const resetAttempts = (db: Db, subject: string) =>
  db.run("delete from attempt where Subject = ?1 or Subject between ?1 || ' ' and ?1 || '!'", truncateSubject(subject))

/** Where a request comes from. Whoever holds one of the longer addresses holds the whole network around it. */
export const networkOf = ({ callerIP }: Pick<Call, 'callerIP'>) =>
  callerIP.includes('.') ? callerIP.slice(callerIP.lastIndexOf(':') + 1) : callerIP.split('::')[0]?.split(':').slice(0, 4).join(':') ?? ''

/** What a provider or a rented server holds: many networks in one. */
export const providerNetworkOf = (call: Pick<Call, 'callerIP'>) => networkOf(call).split(':').slice(0, 3).join(':')

/** Who shares a turn with whom: somebody who signed in has his own, strangers have one for their network. */
export const callerKey = (call: Pick<Call, 'UserID' | 'callerIP'>) => call.UserID ? `user ${call.UserID}` : networkOf(call)
