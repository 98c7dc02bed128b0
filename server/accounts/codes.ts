import { randomInt, randomUUID } from 'node:crypto'
import { callerName, forgive, hadEnough, networkOf, providerOf, tooMany } from '#server/accounts/attempts.ts'
import { accountOf } from '#server/accounts/numbers.ts'
import { knownBy } from '#server/accounts/phones.ts'
import { day, steadyTime } from '#server/data/steadyTime.ts'
import { refuse } from '#server/requests/answers.ts'
import type { Call } from '#server/requests/http.ts'
import { messageIn, signed } from '#server/requests/messages.ts'

export const codeTables = `
  create table if not exists imagecode (
    Guid text primary key,
    Code text not null,
    Passed integer not null default 0,
    Created text not null
  );

  create table if not exists sentcode (
    Mobile text not null,
    Purpose text not null,
    Ticket text not null,
    Code text not null,
    Misses integer not null default 0,
    Created text not null,
    primary key (Mobile, Purpose, Ticket)
  ) without rowid;

  create table if not exists proof (
    Guid text primary key,
    Subject text not null,
    Purpose text not null,
    Created text not null
  ) without rowid;`

/** What a code or its proof is good for, and for nothing else. */
export type Purpose = 'newNumber' | 'account' | 'changeNumber' | 'joinStore' | 'weChat'

/** Image codes, SMS codes and proofs are good for so many minutes. */
const lifetime = 10

const digits = (length: number) => String(randomInt(10 ** length)).padStart(length, '0')

/** A new picture; the code of a picture that it takes the place of is worth nothing any more. */
export const newImageCode = ({ db }: Call, known: string, Code: string) => {
  db.run('delete from imagecode where Created < ?', steadyTime(db, lifetime))
  const Guid = db.get('select 1 from imagecode where Guid = ?', known) ? known : randomUUID()
  db.run('insert or replace into imagecode (Guid, Code, Created) values (?, ?, ?)', Guid, Code, steadyTime(db))
  return Guid
}

/** One try for each picture. The right one may come again, since its answer may get lost. */
export const passImageCode = ({ db }: Call, Guid: string, typed: string) => {
  const right = db.run(
    "update imagecode set Passed = 1 where Guid = ? and Code = ? and Code <> '' and Created >= ?",
    Guid, typed.trim(), steadyTime(db, lifetime),
  ) === 1
  if (!right) db.run("update imagecode set Code = '' where Guid = ?", Guid)
  return right
}

/** A passed image code is good for one SMS. */
export const spendImageCode = ({ db }: Call, Guid: string) =>
  db.run("update imagecode set Passed = 0, Code = '' where Guid = ? and Passed = 1 and Created >= ?", Guid, steadyTime(db, lifetime)) === 1

type Sending = 'sent' | 'tooSoon' | 'tooOften'

/** No picture stands before these: whoever asks for many of them uses up none of those behind a picture. */
const withoutPicture: readonly Purpose[] = ['changeNumber', 'joinStore']

/**
 * Sends a code to a number: once a minute and ten times a day for the same person. Strangers can't use up what is left to its own people.
 */
export const sendCode = async (call: Call, Mobile: string, purpose: Purpose, ticket: string): Promise<Sending> => {
  const { db, services, language } = call
  const account = accountOf(db, Mobile)
  const network = networkOf(call)
  const known = account && knownBy(call, account.UserID)
  // Who moves his account to another number is known by his sign-in. The number may be anybody's: its limits count all the same.
  const who = known ?? (purpose === 'changeNumber' ? callerName(call) : network)
  const [codes, mostInDay] = withoutPicture.includes(purpose) ? [`${purpose} codes`, 500] : ['codes', 2000]
  const many = known ? [] : [
    [`${codes} to ${Mobile}`, 30, day],
    [`${codes} from ${who}`, 60, day],
    [`${codes} from line ${providerOf(call)}`, 120, day],
    [codes, mostInDay, day],
  ] as const
  const lately = `code to ${Mobile} ${who} of ${codes}`
  if (hadEnough(call, [lately, 1, 1])) return 'tooSoon'
  if (tooMany(call, [lately, 1, 1], [`${codes} to ${Mobile} ${who}`, 10, day], ...many)) return 'tooOften'
  forgive(db, `misses for ${Mobile}`)
  db.run('delete from sentcode where Created < ?', steadyTime(db, lifetime))
  // Whoever asks again gets the same one: the first message may come late, or be the only one that comes.
  const { Code } = db.get<{ Code: string }>(
    'select Code from sentcode where Mobile = ? and Purpose = ? and Ticket = ?',
    Mobile, purpose, ticket,
  ) ?? { Code: digits(6) }
  db.run(
    'insert or replace into sentcode (Mobile, Purpose, Ticket, Code, Created) values (?, ?, ?, ?, ?)',
    Mobile, purpose, ticket, Code, steadyTime(db),
  )
  try {
    await services.sendSms({ To: Mobile, Text: signed(language, services.company, messageIn(language, 'code', Code)) }, 'code')
  } catch (error) {
    // Nobody waits for a message that never left.
    forgive(db, lately)
    throw error
  }
  return 'sent'
}

/**
 * Tests a typed SMS code; five wrong tries end it for whoever made them, fifty for everybody: a stranger can't take it from the
 * person who waits for it. The ticket names the request that it was sent for.
 */
export const codeFits = (call: Call, Mobile: string, purpose: Purpose, ticket: string | undefined, typed: string) => {
  const { db } = call
  const sent = 'Mobile = ? and Purpose = ? and Ticket = coalesce(?, Ticket) and Created >= ? and Misses < 50'
  const misses = [`misses for ${Mobile} ${purpose} ${networkOf(call)}`, 5, lifetime] as const
  const values = [Mobile, purpose, ticket, steadyTime(db, lifetime)]
  // An empty field is no guess.
  if (!typed.trim() || hadEnough(call, misses)) return false
  if (db.get(`select 1 from sentcode where ${sent} and Code = ?`, ...values, typed.trim())) return true
  // A number that no code was sent to needs no count.
  if (db.run(`update sentcode set Misses = Misses + 1 where ${sent}`, ...values)) tooMany(call, misses)
  return false
}

/** What the next request shows in place of a code. A new one takes the place of the last: the same code is good for any number of them. */
export const prove = ({ db }: Pick<Call, 'db'>, subject: string, purpose: Purpose) => {
  const Guid = randomUUID()
  db.run('delete from proof where Created < ? or Subject = ? and Purpose = ?', steadyTime(db, lifetime), subject, purpose)
  db.insert('proof', { Guid, Subject: subject, Purpose: purpose, Created: steadyTime(db) })
  return Guid
}

const proven = 'Guid = ? and Purpose = ? and Subject = coalesce(?, Subject) and Created >= ?'

const unproven = () => refuse('验证已失效，请重新获取')

/** Asks for a proof before a password is hashed for it: that takes long, and strangers could ask for it without end. */
export const checkProof = ({ db }: Call, Guid: string, purpose: Purpose, subject: string) => {
  if (!db.get(`select 1 from proof where ${proven}`, Guid, purpose, subject, steadyTime(db, lifetime))) unproven()
}

/** Uses a proof up, and with it the code that it was given for; answers whom it is about. */
export const spendProof = ({ db }: Call, Guid: string, purpose: Purpose, subject?: string) => {
  const { Subject } = db.get<{ Subject: string }>(
    `delete from proof where ${proven} returning Subject`,
    Guid, purpose, subject, steadyTime(db, lifetime),
  ) ?? unproven()
  db.run('delete from sentcode where Mobile = ? and Purpose = ?', Subject, purpose)
  return Subject
}

/** For requests that carry no proof: whether the number passed a check just now. That check and its code are used up. */
export const spendAnyProof = ({ db }: Call, subject: string, purpose: Purpose) => {
  const spent = db.run(
    'delete from proof where Subject = ? and Purpose = ? and Created >= ?',
    subject, purpose, steadyTime(db, lifetime),
  ) > 0
  if (spent) db.run('delete from sentcode where Mobile = ? and Purpose = ?', subject, purpose)
  return spent
}
