import { hashOf } from '#server/accounts/secrets.ts'
import { day, steadyTime } from '#server/data/steadyTime.ts'
import type { Call } from '#server/requests/http.ts'
import { mostPhones } from '#server/requests/limits.ts'

export const phoneTables = `
  create table if not exists phone (
    UserID integer not null,
    Phone text not null,
    Seen text not null,
    primary key (UserID, Phone)
  ) without rowid;`

/** After so many minutes without a sign-in a phone is a stranger again. */
const lifetime = 90 * day

/** What a request tells of who asks. */
export type Asker = Pick<Call, 'db' | 'UserID' | 'phone' | 'address'>

/**
 * How the account's own people are known: they are signed in to it, or were on this phone, which shows a secret that it has
 * made up. Nobody else's attempts count against them, nor does a stolen sign-in count against those who sign in.
 */
export const knownBy = ({ db, phone, UserID: caller }: Asker, UserID: number) => {
  if (caller === UserID) return 'signIn'
  return phone && db.get(
    'select 1 from phone where UserID = ? and Phone = ? and Seen >= ?',
    UserID, hashOf(phone), steadyTime(db, lifetime),
  ) ? 'phone' : undefined
}

export const rememberPhone = ({ db, phone }: Call, UserID: number) => {
  db.run('delete from phone where Seen < ?', steadyTime(db, lifetime))
  if (!phone) return
  db.run('insert or replace into phone (UserID, Phone, Seen) values (?, ?, ?)', UserID, hashOf(phone), steadyTime(db))
  db.run(
    'delete from phone where UserID = ?1 and Phone in (select Phone from phone where UserID = ?1 order by Seen desc limit -1 offset ?2)',
    UserID, mostPhones,
  )
}
