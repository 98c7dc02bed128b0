import type { Db } from '#server/data/db.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import type { Call } from '#server/requests/http.ts'

export const attemptTables = `
  create table if not exists attempt (Subject text not null, At text not null);
  create index if not exists attemptSubject on attempt (Subject, At);
  create index if not exists attemptAt on attempt (At);`

type Limit = readonly [subject: string, maxAttempts: number, minutes: number]

/** Subjects contain text from callers without a sign-in, which may have any length. */
const truncateSubject = (subject: string) => subject.slice(0, 100)

/** Whether the subject, such as a phone number, has already used up its attempts. */
export const isRateLimited = ({ db }: Pick<Call, 'db'>, [subject, maxAttempts, minutes]: Limit) =>
  db.get(
    'select 1 from attempt where Subject = ? and At > ? limit 1 offset ?',
    truncateSubject(subject), steadyTime(db, minutes), maxAttempts - 1,
  ) !== undefined

/** Returns true if one of the limits is reached. Otherwise counts this attempt for all of them. */
export const exceedsLimitElseCountAttempt = (call: Pick<Call, 'db'>, ...limits: Limit[]) => {
  const { db } = call
  if (limits.some(limit => isRateLimited(call, limit))) return true
  // In one transaction, because the server waits for the disk after each.
  db.transaction(() => {
    db.run('delete from attempt where At < ?', steadyTime(db, minutesPerDay))
    for (const [subject] of limits) db.insert('attempt', { Subject: truncateSubject(subject), At: steadyTime(db) })
  })
  return false
}

const pendingAttempts = new Map<string, Promise<unknown>>()

/**
 * Runs attempts with the same subject one after the other. Each is counted before its password is checked, so guesses that
 * are sent at the same time all count. A correct password resets the count before the next attempt begins.
 */
export const runExclusive = <T>(subject: string, attempt: () => Promise<T>): Promise<T> => {
  const ownAttempt = (pendingAttempts.get(subject) ?? Promise.resolve()).then(attempt, attempt)
  const removeIfLast = () => { if (pendingAttempts.get(subject) === ownAttempt) pendingAttempts.delete(subject) }
  pendingAttempts.set(subject, ownAttempt)
  ownAttempt.then(removeIfLast, removeIfLast)
  return ownAttempt
}

/** Also resets subjects that consist of this one, a space and more text. */
export const resetAttempts = (db: Db, subject: string) =>
  db.run("delete from attempt where Subject = ?1 or Subject between ?1 || ' ' and ?1 || '!'", truncateSubject(subject))

/**
 * The network of the caller, for limits. It is the whole IPv4 address, but only half of an IPv6 address: one customer has
 * all addresses that begin with this half.
 */
export const networkOf = ({ callerIP }: Pick<Call, 'callerIP'>) =>
  callerIP.includes('.') ? callerIP.slice(callerIP.lastIndexOf(':') + 1) : callerIP.split('::')[0]?.split(':').slice(0, 4).join(':') ?? ''

/** The part of an IPv6 address that many networks of one provider or one rented server have in common. An IPv4 address stays whole. */
export const providerNetworkOf = (call: Pick<Call, 'callerIP'>) => networkOf(call).split(':').slice(0, 3).join(':')

/** Requests with the same key wait in one queue. Callers without a sign-in share a key with everybody in their network. */
export const callerKey = (call: Pick<Call, 'UserID' | 'callerIP'>) => call.UserID ? `user ${call.UserID}` : networkOf(call)
