import { randomInt, randomUUID } from 'node:crypto'
import { callerKey, resetAttempts, isRateLimited, networkOf, providerNetworkOf, exceedsRateLimit } from '#server/accounts/rateLimits.ts'
import { findAccountByMobile } from '#server/accounts/mobileNumbers.ts'
import { recognizeHolder } from '#server/accounts/knownPhones.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'
import { messageText, withSenderName } from '#server/requests/smsTexts.ts'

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

const randomDigits = (length: number) => String(randomInt(10 ** length)).padStart(length, '0')

/** A new picture; the code of a picture that it takes the place of is worth nothing any more. */
export const saveImageCode = ({ db }: Call, previousGuid: string, Code: string) => {
  db.run('delete from imagecode where Created < ?', steadyTime(db, lifetime))
  const Guid = db.get('select 1 from imagecode where Guid = ?', previousGuid) ? previousGuid : randomUUID()
  db.run('insert or replace into imagecode (Guid, Code, Created) values (?, ?, ?)', Guid, Code, steadyTime(db))
  return Guid
}

/** One try for each picture. The right one may come again, since its answer may get lost. */
export const verifyImageCode = ({ db }: Call, Guid: string, typed: string) => {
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

type SendCodeResult = 'sent' | 'tooSoon' | 'tooOften'

/** No picture stands before these: whoever asks for many of them uses up none of those behind a picture. */
const purposesWithoutImageCode: readonly Purpose[] = ['changeNumber', 'joinStore']

/**
 * Sends a code to a number: once a minute and ten times a day for the same person. Strangers can't use up what is left to its own people.
 */
export const sendCode = async (call: Call, Mobile: string, purpose: Purpose, ticket: string): Promise<SendCodeResult> => {
  const { db, services, language } = call
  const account = findAccountByMobile(db, Mobile)
  const network = networkOf(call)
  const recognizedBy = account && recognizeHolder(call, account.UserID)
  // Who moves his account to another number is known by his sign-in. The number may be anybody's: its limits count all the same.
  const senderKey = recognizedBy ?? (purpose === 'changeNumber' ? callerKey(call) : network)
  const [limitName, maxPerDay] = purposesWithoutImageCode.includes(purpose) ? [`${purpose} codes`, 500] : ['codes', 2000]
  const strangerLimits = recognizedBy ? [] : [
    [`${limitName} to ${Mobile}`, 30, minutesPerDay],
    [`${limitName} from ${senderKey}`, 60, minutesPerDay],
    [`${limitName} from line ${providerNetworkOf(call)}`, 120, minutesPerDay],
    [limitName, maxPerDay, minutesPerDay],
  ] as const
  const minuteLimitSubject = `code to ${Mobile} ${senderKey} of ${limitName}`
  if (isRateLimited(call, [minuteLimitSubject, 1, 1])) return 'tooSoon'
  if (exceedsRateLimit(call, [minuteLimitSubject, 1, 1], [`${limitName} to ${Mobile} ${senderKey}`, 10, minutesPerDay], ...strangerLimits)) return 'tooOften'
  resetAttempts(db, `misses for ${Mobile}`)
  db.run('delete from sentcode where Created < ?', steadyTime(db, lifetime))
  // Whoever asks again gets the same one: the first message may come late, or be the only one that comes.
  const { Code } = db.get<{ Code: string }>(
    'select Code from sentcode where Mobile = ? and Purpose = ? and Ticket = ?',
    Mobile, purpose, ticket,
  ) ?? { Code: randomDigits(6) }
  db.run(
    'insert or replace into sentcode (Mobile, Purpose, Ticket, Code, Created) values (?, ?, ?, ?, ?)',
    Mobile, purpose, ticket, Code, steadyTime(db),
  )
  try {
    await services.sendSms({ To: Mobile, Text: withSenderName(language, services.company, messageText(language, 'code', Code)) }, 'code')
  } catch (error) {
    // Nobody waits for a message that never left.
    resetAttempts(db, minuteLimitSubject)
    throw error
  }
  return 'sent'
}

/**
 * Tests a typed SMS code; five wrong tries end it for whoever made them, fifty for everybody: a stranger can't take it from the
 * person who waits for it. The ticket names the request that it was sent for.
 */
export const verifySmsCode = (call: Call, Mobile: string, purpose: Purpose, ticket: string | undefined, typed: string) => {
  const { db } = call
  const sentCodeSql = 'Mobile = ? and Purpose = ? and Ticket = coalesce(?, Ticket) and Created >= ? and Misses < 50'
  const missLimit = [`misses for ${Mobile} ${purpose} ${networkOf(call)}`, 5, lifetime] as const
  const values = [Mobile, purpose, ticket, steadyTime(db, lifetime)]
  // An empty field is no guess.
  if (!typed.trim() || isRateLimited(call, missLimit)) return false
  if (db.get(`select 1 from sentcode where ${sentCodeSql} and Code = ?`, ...values, typed.trim())) return true
  // A number that no code was sent to needs no count.
  if (db.run(`update sentcode set Misses = Misses + 1 where ${sentCodeSql}`, ...values)) exceedsRateLimit(call, missLimit)
  return false
}

/** What the next request shows in place of a code. A new one takes the place of the last: the same code is good for any number of them. */
export const createProof = ({ db }: Pick<Call, 'db'>, subject: string, purpose: Purpose) => {
  const Guid = randomUUID()
  db.run('delete from proof where Created < ? or Subject = ? and Purpose = ?', steadyTime(db, lifetime), subject, purpose)
  db.insert('proof', { Guid, Subject: subject, Purpose: purpose, Created: steadyTime(db) })
  return Guid
}

const isValidProofSql = 'Guid = ? and Purpose = ? and Subject = coalesce(?, Subject) and Created >= ?'

const refuseProof = () => refuse('验证已失效，请重新获取')

/** Asks for a proof before a password is hashed for it: that takes long, and strangers could ask for it without end. */
export const checkProof = ({ db }: Call, Guid: string, purpose: Purpose, subject: string) => {
  if (!db.get(`select 1 from proof where ${isValidProofSql}`, Guid, purpose, subject, steadyTime(db, lifetime))) refuseProof()
}

/** Uses a proof up, and with it the code that it was given for; answers whom it is about. */
export const spendProof = ({ db }: Call, Guid: string, purpose: Purpose, subject?: string) => {
  const { Subject } = db.get<{ Subject: string }>(
    `delete from proof where ${isValidProofSql} returning Subject`,
    Guid, purpose, subject, steadyTime(db, lifetime),
  ) ?? refuseProof()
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
