import { hashSecret } from '#server/accounts/hashSecret.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import type { Call } from '#server/requests/http.ts'
import { maxPhones } from '#server/requests/limits.ts'

export const phoneTables = `
  create table if not exists phone (
    UserID integer not null,
    Phone text not null,
    Seen text not null,
    primary key (UserID, Phone)
  ) without rowid;`

/** After so many minutes without a sign-in a phone is a stranger again. */
const lifetime = 90 * minutesPerDay

/** What a request tells of who asks. */
export type AttemptingCaller = Pick<Call, 'db' | 'UserID' | 'phoneSecret' | 'callerIP'>

/**
 * How the account's own people are known: they are signed in to it, or were on this phone, which shows a secret that it has
 * made up. Nobody else's attempts count against them, nor does a stolen sign-in count against those who sign in.
 */
export const recognizeHolder = ({ db, phoneSecret, UserID: caller }: AttemptingCaller, UserID: number) => {
  if (caller === UserID) return 'signIn'
  return phoneSecret && db.get(
    'select 1 from phone where UserID = ? and Phone = ? and Seen >= ?',
    UserID, hashSecret(phoneSecret), steadyTime(db, lifetime),
  ) ? 'phone' : undefined
}

export const rememberPhone = ({ db, phoneSecret }: Call, UserID: number) => {
  db.run('delete from phone where Seen < ?', steadyTime(db, lifetime))
  if (!phoneSecret) return
  db.run('insert or replace into phone (UserID, Phone, Seen) values (?, ?, ?)', UserID, hashSecret(phoneSecret), steadyTime(db))
  db.run(
    'delete from phone where UserID = ?1 and Phone in (select Phone from phone where UserID = ?1 order by Seen desc limit -1 offset ?2)',
    UserID, maxPhones,
  )
}
