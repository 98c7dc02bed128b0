import { randomInt, randomUUID } from 'node:crypto'
import { tooMany } from '#server/accounts/attempts.ts'
import { stamp } from '#server/fields.ts'
import { refuse, type Call } from '#server/http.ts'

export const codeTables = `
  create table if not exists imagecode (
    Guid text primary key,
    Code text not null,
    Passed integer not null default 0,
    Created text not null
  );

  create table if not exists smscode (
    Mobile text not null,
    Purpose text not null,
    Ticket text not null,
    Code text not null,
    Misses integer not null default 0,
    Created text not null,
    primary key (Mobile, Purpose)
  ) without rowid;

  create table if not exists proof (
    Guid text primary key,
    Subject text not null,
    Purpose text not null,
    Created text not null
  ) without rowid;`

/** What a code or its proof is good for, and for nothing else. */
export type Purpose = 'newNumber' | 'account' | 'changeNumber' | 'joinStore' | 'weChat'

/** Image codes, SMS codes and proofs are good for ten minutes. */
const since = (now: Date) => stamp(new Date(now.getTime() - 10 * 60_000))

const digits = (length: number) => String(randomInt(10 ** length)).padStart(length, '0')

/** A new picture; the code of a picture that it takes the place of is worth nothing any more. */
export const newImageCode = ({ db, now }: Call, known: string) => {
  db.run('delete from imagecode where Created < ?', since(now))
  const Guid = db.get('select 1 from imagecode where Guid = ?', known) ? known : randomUUID()
  const Code = digits(4)
  db.run('insert or replace into imagecode (Guid, Code, Created) values (?, ?, ?)', Guid, Code, stamp(now))
  return { Guid, Code }
}

/** One try for each picture. */
export const passImageCode = ({ db, now }: Call, Guid: string, typed: string) => {
  const right = db.run("update imagecode set Passed = 1, Code = '' where Guid = ? and Code = ? and Code <> '' and Created >= ?", Guid, typed.trim(), since(now)) === 1
  if (!right) db.run("update imagecode set Code = '' where Guid = ?", Guid)
  return right
}

/** A passed image code is good for one SMS. */
export const spendImageCode = ({ db, now }: Call, Guid: string) =>
  db.run('update imagecode set Passed = 0 where Guid = ? and Passed = 1 and Created >= ?', Guid, since(now)) === 1

type Sending = 'sent' | 'tooSoon' | 'tooOften'

/** Sends a code to a number: once a minute, ten times a day. */
export const sendCode = async (call: Call, Mobile: string, purpose: Purpose, ticket: string): Promise<Sending> => {
  const { db, now, services } = call
  if (tooMany(call, `sms ${Mobile}`, 1, 1)) return 'tooSoon'
  if (tooMany(call, `sms of the day ${Mobile}`, 10, 24 * 60)) return 'tooOften'
  const Code = digits(6)
  db.run('insert or replace into smscode (Mobile, Purpose, Ticket, Code, Created) values (?, ?, ?, ?, ?)', Mobile, purpose, ticket, Code, stamp(now))
  await services.sendSms({ To: Mobile, Text: `【Vantrel】您的验证码是${Code}，10分钟内有效。如非本人操作，请忽略本短信。` })
  return 'sent'
}

/** Tests a typed SMS code; five wrong tries end it. The ticket names the request that it was sent for. */
export const codeFits = ({ db, now }: Call, Mobile: string, purpose: Purpose, ticket: string | undefined, typed: string) => {
  const sent = db.get<{ Code: string, Misses: number }>(`
    select Code, Misses from smscode
    where Mobile = ? and Purpose = ? and Ticket = coalesce(?, Ticket) and Created >= ?`, Mobile, purpose, ticket, since(now))
  if (!sent || sent.Misses >= 5) return false
  if (sent.Code === typed.trim()) return true
  db.update('smscode', { Misses: sent.Misses + 1 }, { Mobile, Purpose: purpose })
  return false
}

/** What the next request shows in place of a code. */
export const prove = ({ db, now }: Pick<Call, 'db' | 'now'>, subject: string, purpose: Purpose) => {
  const Guid = randomUUID()
  db.run('delete from proof where Created < ?', since(now))
  db.insert('proof', { Guid, Subject: subject, Purpose: purpose, Created: stamp(now) })
  return Guid
}

/** Uses a proof up, and with it the code that it was given for; answers whom it is about. */
export const spendProof = ({ db, now }: Call, Guid: string, purpose: Purpose, subject?: string) => {
  const { Subject } = db.get<{ Subject: string }>(`
    delete from proof where Guid = ? and Purpose = ? and Subject = coalesce(?, Subject) and Created >= ?
    returning Subject`, Guid, purpose, subject, since(now)) ?? refuse('验证已失效，请重新获取', 203)
  db.run('delete from smscode where Mobile = ? and Purpose = ?', Subject, purpose)
  return Subject
}

/** For requests that carry no proof: whether the number passed a check just now. */
export const spendAnyProof = ({ db, now }: Call, subject: string, purpose: Purpose) =>
  db.run('delete from proof where Subject = ? and Purpose = ? and Created >= ?', subject, purpose, since(now)) > 0
