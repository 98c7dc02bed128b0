import { randomInt, randomUUID } from 'node:crypto'
import { callerKey, resetAttempts, isRateLimited, networkOf, providerNetworkOf, exceedsLimitElseCountAttempt } from '#server/accounts/rateLimits.ts'
import { findNumberHolderAccount } from '#server/accounts/mobileNumbers.ts'
import { findHolderEvidence } from '#server/accounts/knownPhones.ts'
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

/** A code and its proof are valid only for one purpose. */
export type Purpose = 'newNumber' | 'account' | 'changeNumber' | 'joinStore' | 'weChat'

/** In minutes, for image codes, verification codes and proofs. */
const lifetime = 10

const randomDigits = (length: number) => String(randomInt(10 ** length)).padStart(length, '0')

/** Returns the id of the image code. The code that it replaces is no longer valid. */
export const saveImageCode = ({ db }: Call, previousGuid: string, Code: string) => {
  db.run('delete from imagecode where Created < ?', steadyTime(db, lifetime))
  const Guid = db.get('select 1 from imagecode where Guid = ?', previousGuid) ? previousGuid : randomUUID()
  db.run('insert or replace into imagecode (Guid, Code, Created) values (?, ?, ?)', Guid, Code, steadyTime(db))
  return Guid
}

/** A wrong attempt invalidates an image code. A correct one may be repeated, because its reply may get lost. */
export const verifyImageCode = ({ db }: Call, Guid: string, typedCode: string): boolean => {
  const isRight = db.run(
    "update imagecode set Passed = 1 where Guid = ? and Code = ? and Code <> '' and Created >= ?",
    Guid, typedCode.trim(), steadyTime(db, lifetime),
  ) === 1
  if (!isRight) db.run("update imagecode set Code = '' where Guid = ?", Guid)
  return isRight
}

/** A solved image code allows one text message. Returns false if it isn't solved, or was used already. */
export const trySpendImageCode = ({ db }: Call, Guid: string) =>
  db.run("update imagecode set Passed = 0, Code = '' where Guid = ? and Passed = 1 and Created >= ?", Guid, steadyTime(db, lifetime)) === 1

type SendCodeStatus = 'sent' | 'tooSoon' | 'tooOften'

/**
 * Anybody can request codes for these purposes without solving an image code. So these codes have limits of their own: many
 * requests for them don't use up the limits of the other codes.
 */
const purposesWithoutImageCode: readonly Purpose[] = ['changeNumber', 'joinStore']

/**
 * Sends a code. Each sender can request one a minute and ten a day for the same number. There are more limits for strangers:
 * callers whom `findHolderEvidence` doesn't recognise as the account's holder.
 */
export const sendSmsCode = async (call: Call, Mobile: string, purpose: Purpose, contextID: string): Promise<SendCodeStatus> => {
  const { db, services, language } = call
  const account = findNumberHolderAccount(db, Mobile)
  const network = networkOf(call)
  const recognizedBy = account && findHolderEvidence(call, account.UserID)
  // A user who changes their number is limited by account, not by network. The limits for strangers apply to them too,
  // because the new number may be anybody's.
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
  if (exceedsLimitElseCountAttempt(call, [minuteLimitSubject, 1, 1], [`${limitName} to ${Mobile} ${senderKey}`, 10, minutesPerDay], ...strangerLimits)) return 'tooOften'
  resetAttempts(db, `misses for ${Mobile}`)
  db.run('delete from sentcode where Created < ?', steadyTime(db, lifetime))
  // A repeated request gets the same code: the first message may arrive late, or be the only one that arrives.
  const { Code } = db.get<{ Code: string }>(
    'select Code from sentcode where Mobile = ? and Purpose = ? and Ticket = ?',
    Mobile, purpose, contextID,
  ) ?? { Code: randomDigits(6) }
  db.run(
    'insert or replace into sentcode (Mobile, Purpose, Ticket, Code, Created) values (?, ?, ?, ?, ?)',
    Mobile, purpose, contextID, Code, steadyTime(db),
  )
  try {
    await services.sendSms({ To: Mobile, Text: withSenderName(language, services.company, messageText(language, 'code', Code)) }, 'code')
  } catch (error) {
    // The message wasn't sent, so the next request needn't wait a minute.
    resetAttempts(db, minuteLimitSubject)
    throw error
  }
  return 'sent'
}

/**
 * Returns whether the entered verification code is correct. After five wrong attempts the code stops working for the
 * caller's network, and only after fifty for everybody, so that a stranger can't invalidate the owner's code. `contextID` is
 * what the code was sent for, such as the id of a solved image code or of a store; undefined accepts any.
 */
export const verifySmsCode = (call: Call, Mobile: string, purpose: Purpose, contextID: string | undefined, typedCode: string): boolean => {
  const { db } = call
  const sentCodeSql = 'Mobile = ? and Purpose = ? and Ticket = coalesce(?, Ticket) and Created >= ? and Misses < 50'
  const missLimit = [`misses for ${Mobile} ${purpose} ${networkOf(call)}`, 5, lifetime] as const
  const values = [Mobile, purpose, contextID, steadyTime(db, lifetime)]
  // An empty field doesn't count as a wrong attempt.
  if (!typedCode.trim() || isRateLimited(call, missLimit)) return false
  if (db.get(`select 1 from sentcode where ${sentCodeSql} and Code = ?`, ...values, typedCode.trim())) return true
  // If no code was sent to this number, wrong attempts aren't counted.
  if (db.run(`update sentcode set Misses = Misses + 1 where ${sentCodeSql}`, ...values)) exceedsLimitElseCountAttempt(call, missLimit)
  return false
}

/**
 * Returns the id of a proof, which the app sends with its next request in place of the code. A new proof replaces the last
 * one, so that repeated checks of a code don't fill the database.
 */
export const createProof = ({ db }: Pick<Call, 'db'>, subject: string, purpose: Purpose) => {
  const Guid = randomUUID()
  db.run('delete from proof where Created < ? or Subject = ? and Purpose = ?', steadyTime(db, lifetime), subject, purpose)
  db.insert('proof', { Guid, Subject: subject, Purpose: purpose, Created: steadyTime(db) })
  return Guid
}

const isValidProofSql = 'Guid = ? and Purpose = ? and Subject = coalesce(?, Subject) and Created >= ?'

const refuseProof = () => refuse('验证已失效，请重新获取')

/** Called before a new password is hashed: hashing takes long, and strangers could keep the server busy with it. */
export const checkProof = ({ db }: Call, Guid: string, purpose: Purpose, subject: string) => {
  if (!db.get(`select 1 from proof where ${isValidProofSql}`, Guid, purpose, subject, steadyTime(db, lifetime))) refuseProof()
}

/** Deletes a proof and its code, so that neither can be used again. Returns the phone number or WeChat identity that was proved. */
export const spendProof = ({ db }: Call, Guid: string, purpose: Purpose, subject?: string) => {
  const { Subject } = db.get<{ Subject: string }>(
    `delete from proof where ${isValidProofSql} returning Subject`,
    Guid, purpose, subject, steadyTime(db, lifetime),
  ) ?? refuseProof()
  db.run('delete from sentcode where Mobile = ? and Purpose = ?', Subject, purpose)
  return Subject
}

/** For requests that send no proof: whether the number was proved in the last ten minutes. Deletes the proof and its code. */
export const trySpendLatestProof = ({ db }: Call, subject: string, purpose: Purpose) => {
  const spent = db.run(
    'delete from proof where Subject = ? and Purpose = ? and Created >= ?',
    subject, purpose, steadyTime(db, lifetime),
  ) > 0
  if (spent) db.run('delete from sentcode where Mobile = ? and Purpose = ?', subject, purpose)
  return spent
}
