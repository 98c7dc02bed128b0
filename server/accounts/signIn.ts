import { z } from 'zod'
import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { Reply } from '#model/reply.ts'
import { callerKey, networkOf, providerNetworkOf, exceedsLimitElseCountAttempt } from '#server/accounts/rateLimits.ts'
import {
  checkProof, verifySmsCode, saveImageCode, verifyImageCode, createProof, sendSmsCode, trySpendImageCode, spendProof, type Purpose,
} from '#server/accounts/verificationCodes.ts'
import { createOrReuseImageCode } from '#server/accounts/imageCode.ts'
import { findNumberHolderAccount, tryReleaseMobileNumber } from '#server/accounts/mobileNumbers.ts'
import { resetPasswordAttempts, hashPassword, verifyPassword, requireDigest } from '#server/accounts/passwords.ts'
import { rememberPhone } from '#server/accounts/knownPhones.ts'
import { endSession } from '#server/accounts/sessions.ts'
import { accountsByMobile, addUser, resumeSession, giveAccountToNumberHolder, signIn, type Account } from '#server/accounts/users.ts'
import { minutesPerDay } from '#server/data/steadyTime.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { int, text } from '#server/requests/fields.ts'
import { get, post, put, type Call } from '#server/requests/http.ts'

export const checkAppKey = (call: Call, key: string) => {
  if (key.toUpperCase() !== call.services.appKey.toUpperCase()) refuse('应用已更新，请刷新后再登录')
}

export const requireMobile = (mobile: string) => /^\d{6,18}$/.test(mobile) ? mobile : refuse('请输入正确的手机号码', 203)

/**
 * A phone that remembers number and password also sends `expectedUserID`, since the number may belong to another person by now.
 * 0 accepts any account with this number.
 */
export const authenticate = async (call: Call, Mobile: string, Password: string, expectedUserID = 0) => {
  // Only digits are allowed, because wrong attempts are counted under the number, a space and a word such as `phone`. A
  // stranger who could type all this as the number would use up the attempts of the owner's phone.
  requireMobile(Mobile)
  const [account, other] = accountsByMobile(call.db, Mobile).filter(({ UserID }) => !expectedUserID || UserID === expectedUserID)
  const isPasswordFor = (one?: Account) => verifyPassword(call, one?.Mobile ?? withoutCountryCode(Mobile), Password, one)
  if (await isPasswordFor(account) && account) return account
  return other && await isPasswordFor(other) ? other : refuse('用户名或密码错误', 203)
}

/** Links may contain anything. A referrer that isn't a number counts as none. */
const referrer = int.catch(0)

/** The app sends one of these numbers to say what a verification code is for. */
const purposes: Partial<Record<string, Purpose>> = { 1: 'newNumber', 2: 'account' }

/** A code for a new account is refused if the number has an account already, and a code for a new password if it has none. */
const findPurposeConflict = ({ db }: Call, Mobile: string, purpose: Purpose): Reply<number> | undefined => {
  const account = findNumberHolderAccount(db, Mobile)
  if (purpose === 'account') return account ? undefined : done(-204)
  // The owner chose the password of this account, and it stopped working when the employee left. So the employee needs a new one.
  return account && { ...done(-201), ...account.State === 'left' && { Msg: '账号已注册，请用“忘记密码”重设密码后登录' } }
}

/**
 * Limits how often a caller can ask whether a number has an account, so that nobody can try all numbers: no image code is
 * needed here. The previous release of the app asks without a sign-in.
 */
const rateLimitsForMobileChecks = (call: Call) => call.UserID
  ? [[`new numbers of ${callerKey(call)}`, 10, minutesPerDay]] as const
  : [[`new numbers of ${networkOf(call)}`, 5, minutesPerDay], [`new numbers of line ${providerNetworkOf(call)}`, 50, minutesPerDay]] as const

export const signInRoutes = [
  post('/user/applet/login/:clientKey', z.object({
    Mobile: text, Password: text, StoreID: int, UserID: int,
  }), async (call, { Mobile, Password, StoreID, UserID }) => {
    checkAppKey(call, call.params.clientKey ?? '')
    return done(signIn(call, await authenticate(call, Mobile, Password, UserID), StoreID))
  }, { open: true, isAsync: true }),

  // `open`, so that an ended session gets this refusal. After the usual 401 the phone would open the sign-in page, which
  // sends this request itself.
  post('/user/goon', z.unknown(), call => call.UserID ? done(resumeSession(call)) : refuse('登录已过期，请重新登录', 203), { open: true }),

  post('/user/regsiter', z.object({
    Referrer: referrer, ReferrerStoreID: referrer, GUID: text, Mobile: text, Password: text, From: text,
  }), async (call, body) => {
    const Mobile = requireMobile(body.Mobile)
    checkProof(call, body.GUID, 'newNumber', Mobile)
    const PasswordHash = await hashPassword(requireDigest(body.Password), call)
    return call.db.transaction(() => {
      if (!tryReleaseMobileNumber(call, Mobile)) refuse('账号已注册', 202)
      spendProof(call, body.GUID, 'newNumber', Mobile)
      const { Referrer, ReferrerStoreID, From } = body
      addUser(call.db, { UserName: Mobile, Mobile, PasswordHash, Referrer, ReferrerStoreID, Source: From.slice(0, 20) }, call.now)
      return created()
    })
  }, { open: true, isAsync: true }),

  put('/user/password/reset', z.object({ GUID: text, Mobile: text, Password: text }), async (call, { GUID, Mobile, Password }) => {
    checkProof(call, GUID, 'account', Mobile)
    const PasswordHash = await hashPassword(requireDigest(Password), call)
    return call.db.transaction(() => {
      const account = findNumberHolderAccount(call.db, Mobile) ?? refuse('帐号不存在', 203)
      spendProof(call, GUID, 'account', Mobile)
      giveAccountToNumberHolder(call, account, { PasswordHash, IsRegained: 1 })
      resetPasswordAttempts(call.db, account.Mobile)
      rememberPhone(call, account.UserID)
      return saved()
    })
  }, { open: true, isAsync: true }),

  // Signing out succeeds even if the session has ended already.
  post('/user/unlogin', z.unknown(), ({ db, token }) => {
    endSession(db, token)
    return done()
  }, { open: true }),

  get('/verifycode/image/:guid', call => {
    if (exceedsLimitElseCountAttempt(call, [`pictures to ${networkOf(call)}`, 300, 10])) refuse('请求太频繁，稍后再试')
    const { code, picture } = createOrReuseImageCode()
    return done({ Guid: saveImageCode(call, call.params.guid ?? '', code), Code: picture })
  }, { open: true }),

  post('/verifycode/image/check', z.object({ Guid: text, ImageCode: text }), (call, { Guid, ImageCode }) =>
    verifyImageCode(call, Guid, ImageCode) ? done() : { ret: 203, Msg: '图形验证码错误' }, { open: true }),

  get('/verifycode/sms/:guid/:mobile/:purpose', async call => {
    const { guid = '', mobile = '' } = call.params
    const purpose = purposes[Number(call.params.purpose)] ?? refuse('提交的内容有误，请检查后重试')
    requireMobile(mobile)
    if (!trySpendImageCode(call, guid)) return { ret: 203, Data: -100, Msg: '请先通过图形验证码' }
    const purposeConflict = findPurposeConflict(call, mobile, purpose)
    if (purposeConflict) return purposeConflict
    const sending = await sendSmsCode(call, mobile, purpose, guid)
    return sending === 'sent' ? done(1) : { ret: 203, Data: sending === 'tooSoon' ? -1 : -100, Msg: '请求太频繁' }
  }, { open: true, isAsync: true }),

  post('/verifycode/sms/checknew', z.object({ Guid: text, Mobile: text, VerifyCode: text }), (call, { Guid, Mobile, VerifyCode }) => {
    const purpose = Guid && Object.values(purposes).find(each => each && verifySmsCode(call, Mobile, each, Guid, VerifyCode))
    return purpose ? done(createProof(call, Mobile, purpose)) : { ret: 203, Msg: '短信验证码错误' }
  }, { open: true }),

  post('/verifycode/sms', text, async (call, typed) => {
    const mobile = requireMobile(typed.trim())
    const tooOften = { ret: 203, Data: '-1', Msg: '请求太频繁，稍后再试' }
    if (exceedsLimitElseCountAttempt(call, ...rateLimitsForMobileChecks(call))) return tooOften
    if (findNumberHolderAccount(call.db, mobile)) return { ret: 203, Data: '-2', Msg: '该号码已经注册过' }
    return await sendSmsCode(call, mobile, 'changeNumber', '') === 'sent' ? done() : tooOften
  }, { open: true, isAsync: true, rawText: true }),

  // The code stays valid, because a user who joins a store sends it again.
  post('/verifycode/sms/check', z.object({ Mobile: text, VerifyCode: text }), (call, { Mobile, VerifyCode }) => {
    const purpose = (['changeNumber', 'joinStore'] as const).find(each => verifySmsCode(call, Mobile, each, undefined, VerifyCode))
    return purpose ? done(createProof(call, Mobile, purpose)) : { ret: 203, Msg: '短信验证码错误' }
  }, { open: true }),
]
