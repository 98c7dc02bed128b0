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

/** In minutes. After this time without a sign-in, a phone is no longer known. */
const lifetime = 90 * minutesPerDay

/** Identifies a caller who tries a password or asks for a code. */
export type AttemptingCaller = Pick<Call, 'db' | 'UserID' | 'phoneSecret' | 'callerIP'>

/**
 * Returns how the caller is recognised as a holder of the account: `signIn` if signed in to it, `phone` if somebody has
 * signed in to it on this phone, which sends its own secret. Wrong attempts of each are counted separately, so that
 * strangers can't lock out the holder, and a thief with a stolen sign-in can't lock out a known phone.
 */
export const findHolderEvidence = ({ db, phoneSecret, UserID: caller }: AttemptingCaller, UserID: number) => {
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
