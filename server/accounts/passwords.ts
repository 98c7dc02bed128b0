import { createHash, randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { callerName, forgive, networkOf, oneByOne, tooMany } from '#server/accounts/attempts.ts'
import { knownBy, type Asker } from '#server/accounts/phones.ts'
import type { Db } from '#server/data/db.ts'
import { refuse } from '#server/requests/answers.ts'
import type { Call } from '#server/requests/http.ts'
import { hashesAtOnce } from '#server/requests/limits.ts'
import { takingTurns } from '#server/requests/turns.ts'

const scrypted = promisify<string, string, number, Buffer>(scrypt)
const inTurn = takingTurns(hashesAtOnce)

const derive = (turn: string, digest: string, salt: string) => inTurn(turn, () => scrypted(digest, salt, 32))

/** The server, when it fills a demo store. */
const itself: Pick<Call, 'UserID' | 'address'> = { UserID: 0, address: '' }

/** Phones never send a password but its MD5 digest, in capitals. */
export const digestOf = (password: string) => createHash('md5').update(password).digest('hex').toUpperCase()

const digestForm = /^[0-9A-F]{32}$/

export const readDigest = (text: string) => {
  const digest = text.trim().toUpperCase()
  return digestForm.test(digest) ? digest : refuse('提交的内容有误，请检查后重试', 203)
}

/** The digest of what may have been sent as it was typed. */
export const asDigest = (sent: string) => digestForm.test(sent.toUpperCase()) ? sent.toUpperCase() : digestOf(sent)

/** What is kept of a password: nobody can sign in with it, not even with the database at hand. */
export const hashPassword = async (digest: string, call = itself) => {
  const salt = randomBytes(16).toString('hex')
  return `${salt}:${(await derive(callerName(call), digest, salt)).toString('hex')}`
}

/** `subject` is what the password opens: whoever tries that often keeps nobody else waiting. */
export const matches = async (subject: string, digest: string, kept: string) => {
  const [salt = '', hash = ''] = kept.split(':')
  const derived = await derive(subject, digest, salt)
  // An account without a password matches none.
  return hash !== '' && timingSafeEqual(derived, Buffer.from(hash, 'hex'))
}

/** Tests the password of an account, whether there is one or not; `name` is its number. Whoever guesses has to wait after ten tries. */
export const passwordFits = async (call: Asker, name: string, text: string, account?: { UserID: number, PasswordHash: string }) => {
  const subject = `password ${name}`
  const network = networkOf(call)
  const known = account && knownBy(call, account.UserID)
  const who = known ?? network
  const many = known ? [] : [[subject, 200, 60], [`passwords from ${network}`, 100, 10]] as const
  return oneByOne(`${subject} ${who}`, async () => {
    // Right passwords take as long as wrong ones.
    if (tooMany(call, [`${subject} ${who}`, 10, 10], [`any ${subject} ${who}`, 60, 10], ...many)) refuse('密码输错次数太多，请10分钟后再试，或用短信重设密码')
    const fits = await matches(subject, text.trim().toUpperCase(), account?.PasswordHash ?? '')
      // Whoever has changed it meanwhile has ended all sign-ins with the old one.
      && call.db.get('select 1 from user where UserID = ? and PasswordHash = ?', account?.UserID, account?.PasswordHash) !== undefined
    if (fits) forgive(call.db, `${subject} ${who}`)
    return fits
  })
}

/** A new password begins with no wrong try. */
export const forgiveGuesses = (db: Db, name: string) => forgive(db, `password ${name}`)

/** Letters and digits that can't be taken for one another. */
const signs = 'abcdefghjkmnpqrstuvwxyz23456789'

export const easyPassword = () => Array.from({ length: 8 }, () => signs[randomInt(signs.length)]).join('')
