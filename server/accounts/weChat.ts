/*
 * Signs users in through WeChat, and connects accounts with WeChat identities and phone numbers or
 * separates them. A WeChat route checks the app key, trades the phone's code for an `OpenID` and
 * looks for its account. Without an account, it either creates one or replies with a proof token,
 * which `/user/wxapplet/banding` later spends to get the `OpenID` back. Slow steps, such as asking
 * WeChat or hashing a password, are awaited before a transaction starts, so that the checks and
 * writes within it run without a pause.
 */
import { z } from 'zod'
import { maxLength } from '#model/textLimits.ts'
import type { LoginResult } from '#model/user.ts'
import { closeAccount } from '#server/accounts/closeAccount.ts'
import { checkProof, createProof, spendProof } from '#server/accounts/verificationCodes.ts'
import { tryReleaseMobileNumber } from '#server/accounts/mobileNumbers.ts'
import { hashPassword, requireDigest } from '#server/accounts/passwords.ts'
import { isTokenOfPhone } from '#server/accounts/sessions.ts'
import { authenticate, checkAppKey, requireMobile } from '#server/accounts/signIn.ts'
import { findAccountByWeChat, requireUserAccount, addUser, signIn } from '#server/accounts/users.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { int, text } from '#server/requests/fields.ts'
import { post, put, type Call } from '#server/requests/http.ts'

/** Another way to sign in can be added only on the phone that signed in: a thief with a stolen token must not get in for good. */
const checkTokenBelongsToPhone = ({ db, token, phoneSecret }: Call) => {
  // Callers go straight on after this check: it is the throw in `refuse` that keeps them from
  // changing the account.
  if (!isTokenOfPhone(db, token, phoneSecret)) refuse('请重新登录后再操作', 203)
}

/**
 * `await` binds tighter than `??`, so a missing identity is refused, while a failed request to
 * WeChat is thrown on as it is.
 */
const requireWeChatIdentity = async (call: Call, code: string) => await call.services.weChatIdentity(code) ?? refuse('微信登录失败，请使用手机号登录', 203)

/**
 * Only `UserName` is cut to the length of a staff name, and an empty one gets a default;
 * `WxNickName` keeps the whole name. A picture that doesn't begin with https is stored as an empty
 * text.
 */
const addWeChatUser = (call: Call, OpenID: string, name: string, picture = '') => addUser(call.db, {
  UserName: name.slice(0, maxLength('staffName')) || '微信用户',
  WxNickName: name,
  WxAppOpenID: OpenID,
  UserPic: picture.startsWith('https://') ? picture : '',
}, call.now)

/**
 * Connects a WeChat identity with an account. If another account has this identity, that one is closed, or the request is
 * refused if that account has a phone number or a store.
 */
const bindWeChat = (call: Call, OpenID: string, UserID: number, WxNickName: string) => {
  // The callers run this in a transaction, since closing one account and connecting the other
  // belong together.
  const { db } = call
  const holder = findAccountByWeChat(db, OpenID)
  if (holder && holder.UserID !== UserID) {
    const inUse = holder.Mobile || db.get('select 1 from storeuser where UserID = ?', holder.UserID)
    if (inUse) refuse('该微信已绑定其他账号', 203)
    // The other account was created by a sign-in through WeChat, and its user has no store.
    closeAccount(call, holder.UserID)
  }
  // This also runs if the account already has this identity: then nothing was closed, and only the
  // nickname changes.
  db.update('user', { WxAppOpenID: OpenID, WxNickName }, { UserID })
}

/** Without an account, the reply's token is a proof that the phone can use to connect the WeChat identity with an account. */
const signInOrCreateProof = (call: Call, OpenID: string): LoginResult => {
  // The kind 'weChat' must be the same where the proof is spent. `User: null` tells the phone that
  // the token isn't a sign-in.
  const account = findAccountByWeChat(call.db, OpenID)
  return account ? signIn(call, account) : { Token: createProof(call, OpenID, 'weChat'), User: null }
}

/** The first sign-in through WeChat creates an account. */
const signInOrRegister = (call: Call, OpenID: string, name: string, phoneStoreID?: number) =>
  signIn(call, findAccountByWeChat(call.db, OpenID) ?? requireUserAccount(call.db, addWeChatUser(call, OpenID, name)), phoneStoreID)

/** For an account without a phone number: adds a number that the user has proved, and a password. */
export const addMobileToAccount = (
  call: Call,
  UserID: number,
  { Mobile, Guid, PasswordHash }: { Mobile: string, Guid: string, PasswordHash: string },
) => {
  // `UserID` is 0 if nobody has signed in; then there is no sign-in token to compare with the
  // phone.
  if (call.UserID) checkTokenBelongsToPhone(call)
  if (requireUserAccount(call.db, UserID).Mobile) refuse('账号已绑定手机号', 203)
  if (!tryReleaseMobileNumber(call, Mobile)) refuse('该手机号码已被绑定', 203)
  // The proof counts for this number only. It is spent after the refusals above, so they don't use
  // it up.
  spendProof(call, Guid, 'newNumber', Mobile)
  call.db.update('user', { Mobile, PasswordHash }, { UserID })
}

const codeAndAppKey = { Code: text, AppKey: text }

/**
 * Routes with `open` also answer callers without a valid token, and their bodies may have 2 ** 14
 * = 16384 bytes. In the others, `call.UserID` is the signed-in user.
 */
export const weChatRoutes = [
  post('/user/wxapp/login', z.object({ ...codeAndAppKey, StoreID: int }), async (call, { Code, AppKey, StoreID }) => {
    checkAppKey(call, AppKey)
    const { OpenID, NickName } = await requireWeChatIdentity(call, Code)
    return done(signInOrRegister(call, OpenID, NickName, StoreID))
  }, { open: true, isAsync: true }),

  post('/user/wxapplet/login/:clientKey', text, async (call, code) => {
    // The key is in the address because the body is nothing but the code. `rawText` keeps a code
    // such as 123 a text instead of parsing it as a number.
    checkAppKey(call, call.params.clientKey ?? '')
    return done(signInOrCreateProof(call, (await requireWeChatIdentity(call, code)).OpenID))
  }, { open: true, isAsync: true, rawText: true }),

  post('/user/applet/regsiter/login', z.object({ ...codeAndAppKey, WxName: text }), async (call, { Code, AppKey, WxName }) => {
    checkAppKey(call, AppKey)
    const { OpenID, NickName } = await requireWeChatIdentity(call, Code)
    return done(signInOrRegister(call, OpenID, WxName || NickName))
  }, { open: true, isAsync: true }),

  post('/user/applet/regsiter', z.object({ ...codeAndAppKey, WxName: text, ImgPath: text }), async (call, { Code, AppKey, WxName, ImgPath }) => {
    checkAppKey(call, AppKey)
    const { OpenID, NickName } = await requireWeChatIdentity(call, Code)
    // Sending this again creates no second account, and changes neither name nor picture of the
    // first. Nobody is signed in here.
    if (!findAccountByWeChat(call.db, OpenID)) addWeChatUser(call, OpenID, WxName || NickName, ImgPath)
    return created()
  }, { open: true, isAsync: true }),

  post('/user/wxapplet/banding', z.object({
    AppletAccessToken: text, Mobile: text, Password: text,
  }), async (call, { AppletAccessToken, Mobile, Password }) => {
    const account = await authenticate(call, Mobile, Password)
    return call.db.transaction(() => {
      // The proof is spent before `bindWeChat` begins, so a refused token closes no account. It
      // yields only the `OpenID`, hence the empty nickname.
      bindWeChat(call, spendProof(call, AppletAccessToken, 'weChat'), account.UserID, '')
      return done(signIn(call, account))
    })
  }, { open: true, isAsync: true }),

  post('/user/wxapplet/bandingv1', z.object({
    AppletKey: text, Code: text, WxNickName: text,
  }), async (call, { AppletKey, Code, WxNickName }) => {
    checkAppKey(call, AppletKey)
    checkTokenBelongsToPhone(call)
    const { OpenID, NickName } = await requireWeChatIdentity(call, Code)
    return call.db.transaction(() => {
      bindWeChat(call, OpenID, call.UserID, WxNickName || NickName)
      return done()
    })
  }, { isAsync: true, storeless: true }),

  post('/user/wxapp/banding', z.object(codeAndAppKey), async (call, { Code, AppKey }) => {
    checkAppKey(call, AppKey)
    checkTokenBelongsToPhone(call)
    const { OpenID, NickName } = await requireWeChatIdentity(call, Code)
    return call.db.transaction(() => {
      bindWeChat(call, OpenID, call.UserID, NickName)
      return done()
    })
  }, { isAsync: true, storeless: true }),

  put('/user/wxapp/unbanding', z.unknown(), ({ db, UserID }) => {
    // Without a number, the account would be left with neither a phone number nor a WeChat
    // identity to sign in with.
    if (!requireUserAccount(db, UserID).Mobile) refuse('请先绑定手机后再解绑', 203)
    db.update('user', { WxAppOpenID: '', WxNickName: '' }, { UserID })
    return done()
  }, { storeless: true }),

  put('/user/appletbandingmobilev1', z.object({ Mobile: text, Guid: text, PassWord: text }), async (call, { Mobile, Guid, PassWord }) => {
    requireMobile(Mobile)
    // This only looks at the proof, to refuse early before the slow hashing. `addMobileToAccount`
    // spends it in the transaction, as another request may have used it in the meantime.
    checkProof(call, Guid, 'newNumber', Mobile)
    const PasswordHash = await hashPassword(requireDigest(PassWord), call)
    return call.db.transaction(() => {
      addMobileToAccount(call, call.UserID, { Mobile, Guid, PasswordHash })
      return saved()
    })
  }, { isAsync: true, storeless: true }),
]
