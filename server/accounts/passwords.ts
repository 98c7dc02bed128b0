import { createHash, randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { callerKey, resetAttempts, networkOf, runExclusive, exceedsLimitElseCountAttempt } from '#server/accounts/rateLimits.ts'
import { findHolderEvidence, type AttemptingCaller } from '#server/accounts/knownPhones.ts'
import type { Db } from '#server/data/db.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'
import { maxParallelHashes } from '#server/requests/limits.ts'
import { createFairQueue } from '#server/requests/fairQueue.ts'

const scryptAsync = promisify<string, string, number, Buffer>(scrypt)
const inTurn = createFairQueue(maxParallelHashes)

const deriveHash = (queueKey: string, digest: string, salt: string) => inTurn(queueKey, () => scryptAsync(digest, salt, 32))

/** For passwords that the server itself sets, as in a demo store. */
const serverCaller: Pick<Call, 'UserID' | 'callerIP'> = { UserID: 0, callerIP: '' }

/** The app never sends a password, only this MD5 digest of it. */
export const digestOf = (password: string) => createHash('md5').update(password).digest('hex').toUpperCase()

const digestFormat = /^[0-9A-F]{32}$/

export const requireDigest = (text: string) => {
  const digest = text.trim().toUpperCase()
  return digestFormat.test(digest) ? digest : refuse('提交的内容有误，请检查后重试', 203)
}

/** The password of a shared document: the app sends its digest, or the password as entered. */
export const ensureDigest = (sent: string) => digestFormat.test(sent.toUpperCase()) ? sent.toUpperCase() : digestOf(sent)

/** The form in which a password is stored. Nobody can sign in with it, even if they have the database. */
export const hashPassword = async (digest: string, call = serverCaller) => {
  const salt = randomBytes(16).toString('hex')
  return `${salt}:${(await deriveHash(callerKey(call), digest, salt)).toString('hex')}`
}

/** Checks with the same `queueKey` share a queue, so that many of them don't hold up those with another key. */
export const matchesHash = async (queueKey: string, digest: string, storedHash: string) => {
  const [salt = '', hash = ''] = storedHash.split(':')
  const derived = await deriveHash(queueKey, digest, salt)
  // Without a password, `hash` is empty and nothing matches.
  return hash !== '' && timingSafeEqual(derived, Buffer.from(hash, 'hex'))
}

/**
 * Returns whether the password is correct. Refuses if the caller has made too many attempts, such as ten wrong ones.
 * `accountName` is the phone number. Without an `account` it does the same work, so that the time it takes doesn't show
 * whether the number has one.
 */
export const verifyPassword = async (
  call: AttemptingCaller, accountName: string, typedDigest: string, account?: { UserID: number, PasswordHash: string },
) => {
  const subject = `password ${accountName}`
  const network = networkOf(call)
  const recognizedBy = account && findHolderEvidence(call, account.UserID)
  const attemptSource = recognizedBy ?? network
  const strangerLimits = recognizedBy ? [] : [[subject, 200, 60], [`passwords from ${network}`, 100, 10]] as const
  return runExclusive(`${subject} ${attemptSource}`, async () => {
    // The limit that begins with `any` also counts correct passwords, because checking them is as much work for the server.
    if (exceedsLimitElseCountAttempt(call, [`${subject} ${attemptSource}`, 10, 10], [`any ${subject} ${attemptSource}`, 60, 10], ...strangerLimits)) refuse('密码输错次数太多，请10分钟后再试，或用短信重设密码')
    const isRight = await matchesHash(subject, typedDigest.trim().toUpperCase(), account?.PasswordHash ?? '')
      // The password may have been changed during the check. That has ended all sign-ins with the old one, so no new one may follow.
      && call.db.get('select 1 from user where UserID = ? and PasswordHash = ?', account?.UserID, account?.PasswordHash) !== undefined
    if (isRight) resetAttempts(call.db, `${subject} ${attemptSource}`)
    return isRight
  })
}

/** After a password change, earlier wrong attempts no longer count. */
export const resetPasswordAttempts = (db: Db, accountName: string) => resetAttempts(db, `password ${accountName}`)

/** Without letters and digits that look alike. */
const passwordCharacters = 'abcdefghjkmnpqrstuvwxyz23456789'

export const generatePassword = () => Array.from({ length: 8 }, () => passwordCharacters[randomInt(passwordCharacters.length)]).join('')
