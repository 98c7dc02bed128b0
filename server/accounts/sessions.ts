import { createHash, randomBytes } from 'node:crypto'
import type { Role } from '#model/user.ts'
import type { Db } from '#server/db.ts'
import { stamp } from '#server/fields.ts'

/** Who calls, in which store, with which rights. */
export interface Caller {
  UserID: number
  /** 0 = the user has no store yet. */
  StoreID: number
  Role: Role
  isMaster: boolean
  /** Permission numbers joined by ",". */
  roleStr: string
}

export const sessionTables = `
  create table if not exists session (
    TokenHash text primary key,
    UserID integer not null,
    StoreID integer not null,
    Created text not null
  ) without rowid;
  create index if not exists sessionUser on session (UserID);`

/** Longer than a client key or a password digest, so that an address tells them apart. */
export const tokenForm = /^[0-9a-f]{48}$/

/** The database holds no token that could be used. */
const hash = (token: string) => createHash('sha256').update(token).digest('hex')

export const openSession = (db: Db, UserID: number, StoreID: number) => {
  const token = randomBytes(24).toString('hex')
  db.insert('session', { TokenHash: hash(token), UserID, StoreID, Created: stamp(new Date()) })
  return token
}

export const enterStore = (db: Db, token: string, StoreID: number) => db.update('session', { StoreID }, { TokenHash: hash(token) })

export const endSession = (db: Db, token: string) => db.run('delete from session where TokenHash = ?', hash(token))

export const endSessionsOf = (db: Db, UserID: number) => db.run('delete from session where UserID = ?', UserID)

export const callerOf = (db: Db, token: string): Caller | undefined => {
  const row = db.get<{ UserID: number, StoreID: number, Creator: number | null, RoleID: number | null, Auths: string | null }>(`
    select session.UserID, session.StoreID, store.Creator, storeuser.RoleID, storerole.Auths
    from session
    left join store on store.StoreID = session.StoreID
    left join storeuser on storeuser.StoreID = session.StoreID and storeuser.UserID = session.UserID and storeuser.IsValid = 1
    left join storerole on storerole.RoleID = storeuser.RoleID
    where TokenHash = ?`, hash(token))
  if (!row) return undefined
  const owner = row.Creator === row.UserID
  // Whoever was removed from a store is outside it at once.
  const inside = owner || row.RoleID !== null
  return {
    UserID: row.UserID,
    StoreID: inside ? row.StoreID : 0,
    Role: owner ? 1 : 2,
    isMaster: owner || row.RoleID === 1,
    roleStr: row.Auths ?? '',
  }
}
