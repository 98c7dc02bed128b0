import { randomBytes } from 'node:crypto'
import type { LanguageTag } from '#model/language.ts'
import { hashSecret } from '#server/accounts/hashSecret.ts'
import type { Db } from '#server/data/db.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import type { Caller } from '#server/requests/access.ts'
import { maxPhones } from '#server/requests/limits.ts'
import { masterRoleID, rightsOfRole } from '#server/requests/roles.ts'

export const sessionTables = `
  create table if not exists session (
    TokenHash text primary key,
    UserID integer not null,
    StoreID integer not null,
    Seen text not null,
    Phone text not null default ''
  ) without rowid;
  create index if not exists sessionUser on session (UserID);`

/** A token is longer than an app key or the digest of a password, so that a URL shows which of them it contains. */
export const tokenFormat = /^[0-9a-f]{48}$/

/** In minutes. After this time without a request, a user has to sign in again. */
const lifetime = 90 * minutesPerDay

/**
 * The time at which a session was last used is stored no more often than this. If an account has too many sessions, the one
 * unused for longest ends.
 */
const minutesBetweenSeenUpdates = 5

/** `phoneSecret` belongs to the phone that gets the token. */
export const openSession = (db: Db, UserID: number, StoreID: number, phoneSecret = '') => {
  const token = randomBytes(24).toString('hex')
  db.run('delete from session where Seen < ?', steadyTime(db, lifetime))
  db.run(
    'delete from session where TokenHash in (select TokenHash from session where UserID = ? order by Seen desc limit -1 offset ?)',
    UserID, maxPhones - 1,
  )
  db.insert('session', { TokenHash: hashSecret(token), UserID, StoreID, Seen: steadyTime(db), Phone: phoneSecret && hashSecret(phoneSecret) })
  return token
}

/** Whether the token was given to this phone. A token that was given to an unknown phone is valid on any. */
export const isTokenOfPhone = (db: Db, token: string, phoneSecret: string) =>
  db.get("select 1 from session where TokenHash = ? and Phone in ('', ?)", hashSecret(token), hashSecret(phoneSecret)) !== undefined

export const setSessionStore = (db: Db, token: string, StoreID: number) => db.update('session', { StoreID }, { TokenHash: hashSecret(token) })

export const endSession = (db: Db, token: string) => db.run('delete from session where TokenHash = ?', hashSecret(token))

/** Ends the user's sessions on all phones, except for the one with this token. */
export const endOtherSessions = (db: Db, UserID: number, token = '') =>
  db.run('delete from session where UserID = ? and TokenHash <> ?', UserID, hashSecret(token))

/** For a user who leaves the store: they lose access immediately. */
export const endUserSessionsInStore = (db: Db, UserID: number, StoreID: number) =>
  db.run('delete from session where UserID = ? and StoreID = ?', UserID, StoreID)

/** Everybody in the store has to sign in again, except on the phone with this token. */
export const endOtherSessionsInStore = (db: Db, StoreID: number, token: string) =>
  db.run('delete from session where StoreID = ? and TokenHash <> ?', StoreID, hashSecret(token))

/** Finds the user who has signed in with this token. Stores the `language` of their phone, in which they get text messages. */
export const findCaller = (db: Db, token: string, language?: LanguageTag): Caller | undefined => {
  const TokenHash = hashSecret(token)
  const row = db.get<{
    UserID: number
    StoreID: number
    Seen: string
    Creator: number | null
    Status: number | null
    Book: string | null
    RoleID: number | null
    Language: string
  }>(`
    select session.UserID, session.StoreID, Seen, user.Language, store.Creator, store.Status, store.Book, storeuser.RoleID
    from session
    join user on user.UserID = session.UserID
    left join store on store.StoreID = session.StoreID
    left join storeuser on storeuser.StoreID = session.StoreID and storeuser.UserID = session.UserID and storeuser.IsValid = 1
    where TokenHash = ? and Seen >= ?`, TokenHash, steadyTime(db, lifetime))
  if (!row) return undefined
  if (row.Seen < steadyTime(db, minutesBetweenSeenUpdates)) db.tryRun('update session set Seen = ? where TokenHash = ?', steadyTime(db), TokenHash)
  if (language && row.Language !== language) db.tryRun('update user set Language = ? where UserID = ?', language, row.UserID)
  const isOwner = row.Creator === row.UserID
  const isMember = isOwner || row.RoleID !== null
  return {
    UserID: row.UserID,
    StoreID: isMember ? row.StoreID : 0,
    isDisabled: isMember && row.Status === 0,
    Book: row.Book ?? '',
    Role: isOwner ? 1 : 2,
    isMaster: isOwner || row.RoleID === masterRoleID,
    roleStr: rightsOfRole(row.RoleID ?? 0).join(),
  }
}
