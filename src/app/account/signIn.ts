import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { StoreListRow } from '#model/store.ts'
import type { LoginResult, User } from '#model/user.ts'
import { setHomePreload } from '#src/app/account/homePreload.ts'
import { keepLoginInfo } from '#src/app/account/loginInfo.ts'
import { clearStorage, deleteStoredPassword, getUserInfo, setToken } from '#src/app/account/session.ts'
import { translateTxt } from '#src/app/language.ts'
import { saveRights, updataRolejudge } from '#src/app/rights.ts'
import { noReplyText, refusalReason, errorText } from '#src/datas/http.ts'
import { httpStore } from '#src/datas/store.ts'
import { httpUser } from '#src/datas/user.ts'
import { device } from '#src/device/device.ts'
import { endLoadingAndOpen } from '#src/runtime/dialogs.ts'
import { reopenPagesOfCurrentUser } from '#src/runtime/savedPages.ts'
import { currentPage, reLaunch, redirectTo } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import { formatTime } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

/*
 * Each sign-in has two steps: `signInWithPassword` or `signInWithWeChat` finds the user, then `goToStoreOrReturnError` opens a
 * store. If a function returns a text, the step has failed for this reason.
 */

/**
 * Stores the user, and the store that their record names. An account that is bound to WeChat, but has no `WxNickName`, gets
 * the user's own name as one: the personal page shows it beside the button that removes the binding.
 */
const keepUser = (user: User) => {
  keepLoginInfo({ ...user, WxNickName: user.WxNickName || (user.WxAppOpenID && user.UserName) })
  storage.set('userId', user.UserID)
  storage.set('Mobile', user.Mobile)
}

/**
 * Stores a sign-in on the phone. `digest` is the hashed password, for the next automatic sign-in; after a sign-in through
 * WeChat there is none.
 */
export const keepSignIn = async (token: string, user: User, digest = '') => {
  await device.secrets.keep('isRecordPassword', digest)
  setToken(token)
  clearStorage(user)
  keepUser(user)
  storage.set('autoLogin', true)
  storage.set('lastLoginTime', formatTime())
}

const acceptLoginResult = async ({ Token, User }: LoginResult, digest?: string): Promise<User | string> => {
  if (!Token || !User) return translateTxt('siml_stop账号停用')
  await keepSignIn(Token, User, digest)
  // An old date, so that the phone reads all products again.
  storage.set('getProductListTime', formatTime(new Date(2015, 9, 21)))
  return User
}

interface PasswordOptions {
  refused?: string
  /** The store that the phone had open last, to return to it. */
  previousStoreID?: number
  /** The id of the user whose password was stored on the phone; undefined for a typed password. */
  UserID?: number
}

/** `Password` is the hashed password. */
export const signInWithPassword = async (
  Mobile: string,
  Password: string,
  { refused = txt('用户名或密码错误'), previousStoreID, UserID }: PasswordOptions = {},
) => {
  const reply = await httpUser.login({ Mobile, Password, StoreID: previousStoreID, UserID })
  const { ret, Data } = reply
  if (ret !== 200 || !Data) {
    // The stored password is no longer valid: it was changed on another phone, or the number now belongs to someone else. So
    // the next start asks for a password.
    if (ret === 203 && Mobile === storage.get('Mobile') && Password === await device.secrets.read('isRecordPassword')) {
      await deleteStoredPassword()
    }
    return translateTxt(errorText(reply, refused))
  }
  return acceptLoginResult(Data, Password)
}

/** Signs in to the account with this number, if possible in the store `previousStoreID`. Returns the user, or the reason for a failure. */
export type SignIn = (Mobile: string, previousStoreID?: number) => Promise<User | string>

/** Whether this is the number of the user who signed in last on this phone, with or without its country code. */
export const isLastSignInMobile = (Mobile: string) => withoutCountryCode(Mobile) === withoutCountryCode(storage.get('loginInfo')?.Mobile ?? '')

/**
 * Allows a sign-in without a password only with the number that was used last. So if the phone is stolen and the owner
 * changes their number, the thief can't sign in with the new number and the stored password.
 */
const requireLastSignInMobile = (signIn: SignIn): SignIn => async (Mobile, previousStoreID) => isLastSignInMobile(Mobile) ? signIn(Mobile, previousStoreID) : translateTxt('请输入密码')

const resumeSession: SignIn = async () => {
  const reply = await httpUser.goOn()
  if (reply.ret === 200 && reply.Data) return acceptLoginResult(reply.Data)
  if (reply.ret === 203) storage.set('autoLogin', false)
  return translateTxt(errorText(reply, txt('登录已过期，请重新登录')))
}

/**
 * Returns a function that signs in the last user of this phone without asking for a password. It uses the stored password
 * or, in browsers that can't store one, the last session, unless the user has signed out.
 */
export const findRememberedSignIn = async (): Promise<SignIn | undefined> => {
  const last = storage.get('loginInfo')
  if (!last) return undefined
  const digest = await device.secrets.read('isRecordPassword')
  if (digest) return requireLastSignInMobile(
    (Mobile, previousStoreID) => signInWithPassword(Mobile, digest, { previousStoreID, UserID: last.UserID }),
  )
  return !device.secrets.canKeep && storage.get('autoLogin') && storage.get('token') ? requireLastSignInMobile(resumeSession) : undefined
}

/**
 * Enters a store on the server, and returns the user with their role there. If the server refuses, the user stays in the
 * store where they were.
 */
const enterStore = async (user: User, StoreID: number): Promise<User | string> => {
  const { ret, Data } = await httpStore.postStoreLogin(StoreID)
  if (ret === 0) return translateTxt(noReplyText)
  if (!Data?.User) return user
  keepUser(Data.User)
  return Data.User
}

/**
 * Switches to another store, which also becomes the default for sign-ins with a password. If this fails, returns the reason,
 * and nothing has changed on the phone.
 */
export const switchStore = async (StoreID: number): Promise<string | undefined> => {
  const reply = await httpStore.postStoreLogin(StoreID)
  const user = reply.Data?.User
  if (!user) return reply.ret === 0 ? translateTxt(noReplyText) : refusalReason(reply) || translateTxt('该门店已停用')
  const rights = await httpStore.getStoreAuthList()
  if (rights.ret === 0) return translateTxt(noReplyText)
  clearStorage(user)
  keepUser(user)
  saveRights(rights)
  void httpStore.putStoreDefault(StoreID)
  // Don't leave any page of the previous store open.
  reopenPagesOfCurrentUser()
}

interface WeChatOptions {
  /** The only mobile number that may sign in. */
  onlyMobile?: string
  /** The store to return to after an automatic sign-in. Otherwise the first store in the list is entered. */
  previousStoreID?: number
  /** Called if the user's WeChat account isn't bound to a mobile number yet. */
  onUnbound: () => void
  /** Whether the user still waits for the sign-in: WeChat may reply late. */
  isStillWaiting: () => boolean
}

/** Signs in through WeChat and enters a store. Returns the reason for a failure, or undefined if the user needs no notice. */
export const signInWithWeChat = async (
  { onlyMobile, previousStoreID, onUnbound, isStillWaiting }: WeChatOptions,
): Promise<User | string | undefined> => {
  const identity = await getUserInfo()
  if (!isStillWaiting()) return undefined
  if (!identity) return onlyMobile === undefined ? translateTxt('取消授权') : undefined
  const { ret, Data } = await httpUser.wxAppLogin(identity.code, previousStoreID)
  if (ret === 0) return translateTxt(noReplyText)
  if (ret !== 200 || !Data) return translateTxt('微信登录失败，请使用手机号登录')
  const { Token, User } = Data
  if (!Token) return translateTxt('siml_stop账号停用')
  if (!User?.Mobile) {
    onUnbound()
    return undefined
  }
  if (onlyMobile !== undefined && withoutCountryCode(User.Mobile) !== withoutCountryCode(onlyMobile)) return undefined
  await keepSignIn(Token, User)
  if (User.StoreID && User.StoreID === previousStoreID) return User
  const { Data: stores } = await httpStore.getStoreList()
  return stores?.[0] ? enterStore(User, stores[0].StoreID) : User
}

/**
 * Where a sign-in leads: `home` for the user's default store or the last one, `choose` for the list of stores, `closed` if
 * all are disabled, or the id of the only store.
 */
export const signInDestination = (
  user: Pick<User, 'IsDefault' | 'LoginStatus' | 'StoreID'>,
  stores: Pick<StoreListRow, 'StoreID' | 'Status'>[],
  lastStoreID?: number,
) => {
  if (user.IsDefault || user.StoreID === lastStoreID) return 'home'
  const [first] = stores
  if (!first) return user.LoginStatus === 0 ? 'closed' : user.StoreID
  if (stores.every(({ Status }) => !Status)) return 'closed'
  return stores.length > 1 ? 'choose' : first.StoreID
}

interface DestinationHandlers {
  noStore: () => void
  /** Called if the account has no mobile number. Pages that don't need one leave this out. */
  noMobile?: () => void
  home: () => void
  /** The store that the phone had open last. Users who return to it don't have to choose one. */
  previousStoreID?: number
}

/** Loads the user's rights and stores, then opens the page that fits them. Returns the reason for a failure. */
export const goToStoreOrReturnError = async (
  user: User,
  { noStore, noMobile, home, previousStoreID }: DestinationHandlers,
): Promise<string | void> => {
  if (!user.StoreID) return noStore()
  const [hasRights, stores, setting] = await Promise.all([updataRolejudge(), httpStore.getStoreList(), httpStore.getStoreSetting()])
  if (!hasRights || stores.ret === 0) return translateTxt(noReplyText)
  if (setting.ret !== 200) return translateTxt(errorText(setting))
  if (noMobile && !user.Mobile) return noMobile()
  const destination = signInDestination(user, stores.Data ?? [], previousStoreID)
  if (destination === 'closed') return translateTxt('该门店已被禁用，请联系管理员')
  if (destination === 'choose') return redirectTo('/pages/personal/pages/personal/storeList/storeList?pageTag=1')
  if (destination !== 'home') {
    const entered = await enterStore(user, destination)
    if (typeof entered === 'string') return entered
  }
  endLoadingAndOpen(home)
  // Only a home screen that opens now can show these totals. If an unsaved form opens instead, saving it may change them, such
  // as the number of customers.
  if (currentPage()?.path === 'pages/index/index' && setting.Data && stores.Data) {
    setHomePreload({ setting: setting.Data, storeCount: stores.Data.length })
  }
}

/**
 * Opens the first page after a sign-in: the list of products (1) or of customers (2) if a link led there, otherwise the
 * pages that were open before.
 */
export const openFirstPageAfterSignIn = (landingCode?: string) => {
  const landings: Partial<Record<string, Url>> = { 1: '/pages/goods/goodsDirectTrain', 2: '/pages/index/guest/guestDirectTrain' }
  const landing = landings[landingCode ?? '']
  if (landing) reLaunch(landing)
  else reopenPagesOfCurrentUser()
}
