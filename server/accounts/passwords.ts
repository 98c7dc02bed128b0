import { randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { forgive, tooMany } from '#server/accounts/attempts.ts'
import { refuse, type Call } from '#server/http.ts'

const derive = promisify<string, string, number, Buffer>(scrypt)

/** Phones never send a password but its MD5 digest, in capitals. */
const digestForm = /^[0-9A-F]{32}$/

export const readDigest = (text: string) => {
  const digest = text.trim().toUpperCase()
  return digestForm.test(digest) ? digest : refuse('密码格式有误', 203)
}

/** What is kept of a password: nobody can sign in with it, not even with the database at hand. */
export const hashPassword = async (digest: string) => {
  const salt = randomBytes(16).toString('hex')
  return `${salt}:${(await derive(digest, salt, 32)).toString('hex')}`
}

const matches = async (digest: string, kept: string) => {
  const [salt = '', hash = ''] = kept.split(':')
  const derived = await derive(digest, salt, 32)
  // An account without a password matches none.
  return hash !== '' && timingSafeEqual(derived, Buffer.from(hash, 'hex'))
}

/** Tests a password; whoever guesses has to wait after ten tries. */
export const passwordFits = async (call: Call, account: string, text: string, kept: string) => {
  const subject = `password ${account}`
  if (tooMany(call, subject, 10, 10)) refuse('密码输错次数太多，请10分钟后再试')
  const fits = await matches(text.trim().toUpperCase(), kept)
  if (fits) forgive(call.db, subject)
  return fits
}

/** Letters and digits that can't be taken for one another. */
const signs = 'abcdefghjkmnpqrstuvwxyz23456789'

export const easyPassword = () => Array.from({ length: 8 }, () => signs[randomInt(signs.length)]).join('')
