import type { Db } from '#server/db.ts'
import { stamp } from '#server/fields.ts'

export const attemptTables = `
  create table if not exists attempt (Subject text not null, At text not null);
  create index if not exists attemptSubject on attempt (Subject, At);
  create index if not exists attemptAt on attempt (At);`

const ago = (now: Date, minutes: number) => stamp(new Date(now.getTime() - minutes * 60_000))

/** Whether the subject has had its share of attempts; otherwise this one counts. */
export const tooMany = ({ db, now }: { db: Db, now: Date }, subject: string, limit: number, minutes: number) => {
  const { count } = db.get<{ count: number }>('select count(*) as count from attempt where Subject = ? and At > ?', subject, ago(now, minutes)) ?? { count: 0 }
  if (count >= limit) return true
  db.run('delete from attempt where At < ?', ago(now, 24 * 60))
  db.insert('attempt', { Subject: subject, At: stamp(now) })
  return false
}

export const forgive = (db: Db, subject: string) => db.run('delete from attempt where Subject = ?', subject)
