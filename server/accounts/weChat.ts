import { z } from 'zod'
import { longest } from '#model/textLimits.ts'
import type { LoginResult } from '#model/user.ts'
import { closeAccount } from '#server/accounts/closing.ts'
import { checkProof, prove, spendProof } from '#server/accounts/codes.ts'
import { clearNumber } from '#server/accounts/numbers.ts'
import { hashPassword, readDigest } from '#server/accounts/passwords.ts'
import { isFromItsPhone } from '#server/accounts/sessions.ts'
import { authenticate, checkKey, readMobile } from '#server/accounts/signIn.ts'
import { accountByWeChat, userOf, addUser, signIn } from '#server/accounts/users.ts'
import { created, done, refuse, saved } from '#server/requests/answers.ts'
import { int, text } from '#server/requests/fields.ts'
import { post, put, type Call } from '#server/requests/http.ts'

/** Another way to sign in is made on the phone that signed in: whoever got hold of its token alone must not stay for good. */
const mayAddWayIn = ({ db, token, phone }: Call) => {
  if (!isFromItsPhone(db, token, phone)) refuse('请重新登录后再操作', 203)
}

const identify = async (call: Call, code: string) => await call.services.weChatIdentity(code) ?? refuse('微信登录失败，请使用手机号登录', 203)

const addWeChatUser = (call: Call, OpenID: string, name: string, picture = '') => addUser(call.db, {
  UserName: name.slice(0, longest('staffName')) || '微信用户',
  WxNickName: name,
  WxAppOpenID: OpenID,
  UserPic: picture.startsWith('https://') ? picture : '',
}, call.now)

/** Ties a WeChat identity to an account. One that belongs to somebody else stays there. */
const bind = (call: Call, OpenID: string, UserID: number, WxNickName: string) => {
  const { db } = call
  const holder = accountByWeChat(db, OpenID)
  if (holder && holder.UserID !== UserID) {
    const inUse = holder.Mobile || db.get('select 1 from storeuser where UserID = ?', holder.UserID)
    if (inUse) refuse('该微信已绑定其他账号', 203)
    // A sign-in through WeChat made this account, and it works nowhere.
    closeAccount(call, holder.UserID)
  }
  db.update('user', { WxAppOpenID: OpenID, WxNickName }, { UserID })
}

/** An identity without an account gets a token that is good for binding it to one. */
const signInOrProve = (call: Call, OpenID: string): LoginResult => {
  const account = accountByWeChat(call.db, OpenID)
  return account ? signIn(call, account) : { Token: prove(call, OpenID, 'weChat'), User: null }
}

/** Whoever came through WeChat has an account from then on. */
const signInOrRegister = (call: Call, OpenID: string, name: string, onPhone?: number) =>
  signIn(call, accountByWeChat(call.db, OpenID) ?? userOf(call.db, addWeChatUser(call, OpenID, name)), onPhone)

/** Gives an account without a number the one that its holder has proved, and a password to sign in with. */
export const giveNumber = (
  call: Call,
  UserID: number,
  { Mobile, Guid, PasswordHash }: { Mobile: string, Guid: string, PasswordHash: string },
) => {
  if (call.UserID) mayAddWayIn(call)
  if (userOf(call.db, UserID).Mobile) refuse('账号已绑定手机号', 203)
  if (!clearNumber(call, Mobile)) refuse('该手机号码已被绑定', 203)
  spendProof(call, Guid, 'newNumber', Mobile)
  call.db.update('user', { Mobile, PasswordHash }, { UserID })
}

const withKey = { Code: text, AppKey: text }

export const weChatRoutes = [
  post('/user/wxapp/login', z.object({ ...withKey, StoreID: int }), async (call, { Code, AppKey, StoreID }) => {
    checkKey(call, AppKey)
    const { OpenID, NickName } = await identify(call, Code)
    return done(signInOrRegister(call, OpenID, NickName, StoreID))
  }, { open: true, waits: true }),

  post('/user/wxapplet/login/:clientKey', text, async (call, code) => {
    checkKey(call, call.params.clientKey ?? '')
    return done(signInOrProve(call, (await identify(call, code)).OpenID))
  }, { open: true, waits: true, rawText: true }),

  post('/user/applet/regsiter/login', z.object({ ...withKey, WxName: text }), async (call, { Code, AppKey, WxName }) => {
    checkKey(call, AppKey)
    const { OpenID, NickName } = await identify(call, Code)
    return done(signInOrRegister(call, OpenID, WxName || NickName))
  }, { open: true, waits: true }),

  post('/user/applet/regsiter', z.object({ ...withKey, WxName: text, ImgPath: text }), async (call, { Code, AppKey, WxName, ImgPath }) => {
    checkKey(call, AppKey)
    const { OpenID, NickName } = await identify(call, Code)
    if (!accountByWeChat(call.db, OpenID)) addWeChatUser(call, OpenID, WxName || NickName, ImgPath)
    return created()
  }, { open: true, waits: true }),

  post('/user/wxapplet/banding', z.object({
    AppletAccessToken: text, Mobile: text, Password: text,
  }), async (call, { AppletAccessToken, Mobile, Password }) => {
    const account = await authenticate(call, Mobile, Password)
    return call.db.transaction(() => {
      bind(call, spendProof(call, AppletAccessToken, 'weChat'), account.UserID, '')
      return done(signIn(call, account))
    })
  }, { open: true, waits: true }),

  post('/user/wxapplet/bandingv1', z.object({
    AppletKey: text, Code: text, WxNickName: text,
  }), async (call, { AppletKey, Code, WxNickName }) => {
    checkKey(call, AppletKey)
    mayAddWayIn(call)
    const { OpenID, NickName } = await identify(call, Code)
    return call.db.transaction(() => {
      bind(call, OpenID, call.UserID, WxNickName || NickName)
      return done()
    })
  }, { waits: true, storeless: true }),

  post('/user/wxapp/banding', z.object(withKey), async (call, { Code, AppKey }) => {
    checkKey(call, AppKey)
    mayAddWayIn(call)
    const { OpenID, NickName } = await identify(call, Code)
    return call.db.transaction(() => {
      bind(call, OpenID, call.UserID, NickName)
      return done()
    })
  }, { waits: true, storeless: true }),

  put('/user/wxapp/unbanding', z.unknown(), ({ db, UserID }) => {
    if (!userOf(db, UserID).Mobile) refuse('请先绑定手机后再解绑', 203)
    db.update('user', { WxAppOpenID: '', WxNickName: '' }, { UserID })
    return done()
  }, { storeless: true }),

  put('/user/appletbandingmobilev1', z.object({ Mobile: text, Guid: text, PassWord: text }), async (call, { Mobile, Guid, PassWord }) => {
    readMobile(Mobile)
    checkProof(call, Guid, 'newNumber', Mobile)
    const PasswordHash = await hashPassword(readDigest(PassWord), call)
    return call.db.transaction(() => {
      giveNumber(call, call.UserID, { Mobile, Guid, PasswordHash })
      return saved()
    })
  }, { waits: true, storeless: true }),
]
