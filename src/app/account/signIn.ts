import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { StoreListRow } from '#model/store.ts'
import type { LoginResult, User } from '#model/user.ts'
import { setHomePreload } from '#src/app/account/homePreload.ts'
import { keepLoginInfo } from '#src/app/account/loginInfo.ts'
import { clearStorage, forgetPassword, getUserInfo, setToken } from '#src/app/account/session.ts'
import { translateTxt } from '#src/app/language.ts'
import { saveRights, updataRolejudge } from '#src/app/rights.ts'
import { noAnswer, refusalReason, errorText } from '#src/datas/http.ts'
import { httpStore } from '#src/datas/store.ts'
import { httpUser } from '#src/datas/user.ts'
import { device } from '#src/device/device.ts'
import { openAfterLoading } from '#src/runtime/dialogs.ts'
import { returnToPages } from '#src/runtime/savedPages.ts'
import { currentPage, reLaunch, redirectTo } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import { formatTime } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

/*
 * Every way in has two steps: somebody signs in, by password or through WeChat, and `goToStore` leads on.
 * A text in place of the user, or of nothing, tells the person why it went no further.
 */

/** Who works here, in the store that the record names. Whoever came through WeChat has a name there. */
const keepUser = (user: User) => {
  keepLoginInfo({ ...user, WxNickName: user.WxNickName || (user.WxAppOpenID && user.UserName) })
  storage.set('userId', user.UserID)
  storage.set('Mobile', user.Mobile)
}

/** `digest` is kept for the next automatic sign-in; without it WeChat vouches again. */
export const keepSignIn = async (token: string, user: User, digest = '') => {
  await device.secrets.keep('isRecordPassword', digest)
  setToken(token)
  clearStorage(user)
  keepUser(user)
  storage.set('autoLogin', true)
  storage.set('lastLoginTime', formatTime())
}

const acceptLoginResult = async ({ Token, User }: LoginResult, digest?: string) => {
  if (!Token || !User) return translateTxt('siml_stop账号停用')
  await keepSignIn(Token, User, digest)
  // Goods that were read before count as old.
  storage.set('getProductListTime', formatTime(new Date(2015, 9, 21)))
  return User
}

interface PasswordOptions {
  refused?: string
  /** The store that the phone had open last, to go back to. */
  previousStoreID?: number
  /** Whose password it is, where the phone remembers it. */
  UserID?: number
}

/** Signs in with a mobile number and its password's digest. */
export const signInWithPassword = async (
  Mobile: string,
  Password: string,
  { refused = txt('用户名或密码错误'), previousStoreID, UserID }: PasswordOptions = {},
) => {
  const reply = await httpUser.login({ Mobile, Password, StoreID: previousStoreID, UserID })
  const { ret, Data } = reply
  if (ret !== 200 || !Data) {
    // Changed on another phone, or the number is another person's: the next start asks for one.
    if (ret === 203 && Mobile === storage.get('Mobile') && Password === await device.secrets.read('isRecordPassword')) {
      await forgetPassword()
    }
    return translateTxt(errorText(reply, refused))
  }
  return acceptLoginResult(Data, Password)
}

/** Signs in the account of a number, if possible in the store `back`. */
export type SignIn = (Mobile: string, previousStoreID?: number) => Promise<User | string>

/** Whether a number, in whatever form it is typed, is that of whoever signed in last on this phone. */
export const isLastNumber = (Mobile: string) => withoutCountryCode(Mobile) === withoutCountryCode(storage.get('loginInfo')?.Mobile ?? '')

/** What a phone remembers opens nothing to another number: whoever has stolen it may know the one that its owner has now. */
const requireLastNumber = (signIn: SignIn): SignIn => async (Mobile, previousStoreID) => isLastNumber(Mobile) ? signIn(Mobile, previousStoreID) : translateTxt('请输入密码')

const resumeSession: SignIn = async () => {
  const reply = await httpUser.goOn()
  if (reply.ret === 200 && reply.Data) return acceptLoginResult(reply.Data)
  if (reply.ret === 203) storage.set('autoLogin', false)
  return translateTxt(errorText(reply, txt('登录已过期，请重新登录')))
}

/**
 * How whoever worked on this phone last signs in without typing: with the password that it remembers. A browser that keeps none goes on
 * with the session that it has, unless that was left.
 */
export const findRememberedSignIn = async (): Promise<SignIn | undefined> => {
  const last = storage.get('loginInfo')
  if (!last) return undefined
  const digest = await device.secrets.read('isRecordPassword')
  if (digest) return requireLastNumber(
    (Mobile, previousStoreID) => signInWithPassword(Mobile, digest, { previousStoreID, UserID: last.UserID }),
  )
  return !device.secrets.canKeep && storage.get('autoLogin') && storage.get('token') ? requireLastNumber(resumeSession) : undefined
}

/** Enters a store on the server; the answer tells what the person is there. A refusal leaves everything as it was. */
const enterStore = async (user: User, StoreID: number) => {
  const { ret, Data } = await httpStore.postStoreLogin(StoreID)
  if (ret === 0) return translateTxt(noAnswer)
  if (!Data?.User) return user
  keepUser(Data.User)
  return Data.User
}

/** Goes on in another store, which a sign-in with a password enters from now on. Answers why it did not: then the phone stays as it was. */
export const switchStore = async (StoreID: number) => {
  const reply = await httpStore.postStoreLogin(StoreID)
  const user = reply.Data?.User
  if (!user) return reply.ret === 0 ? translateTxt(noAnswer) : refusalReason(reply) || translateTxt('该门店已停用')
  const rights = await httpStore.getStoreAuthList()
  if (rights.ret === 0) return translateTxt(noAnswer)
  clearStorage(user)
  keepUser(user)
  saveRights(rights)
  void httpStore.putStoreDefault(StoreID)
  // No page of the store that was left stays below.
  returnToPages()
}

interface WeChatOptions {
  /** Only this number's account may sign in. */
  only?: string
  /** The store to go back to, where nobody asked for the sign-in; otherwise the one listed first is entered. */
  previousStoreID?: number
  /** WeChat knows the person, but no mobile number is bound yet. */
  onUnbound: () => void
  /** Whether the person still waits: WeChat may answer late. */
  isStillWaiting: () => boolean
}

/** Signs in through WeChat and enters a store. Answers nothing when the person stays and knows why. */
export const signInWithWeChat = async (
  { only, previousStoreID, onUnbound, isStillWaiting }: WeChatOptions,
): Promise<User | string | undefined> => {
  const identity = await getUserInfo()
  if (!isStillWaiting()) return undefined
  if (!identity) return only === undefined ? translateTxt('取消授权') : undefined
  const { ret, Data } = await httpUser.wxAppLogin(identity.code, previousStoreID)
  if (ret === 0) return translateTxt(noAnswer)
  if (ret !== 200 || !Data) return translateTxt('微信登录失败，请使用手机号登录')
  const { Token, User } = Data
  if (!Token) return translateTxt('siml_stop账号停用')
  if (!User?.Mobile) {
    onUnbound()
    return undefined
  }
  if (only !== undefined && withoutCountryCode(User.Mobile) !== withoutCountryCode(only)) return undefined
  await keepSignIn(Token, User)
  if (User.StoreID && User.StoreID === previousStoreID) return User
  const { Data: stores } = await httpStore.getStoreList()
  return stores?.[0] ? enterStore(User, stores[0].StoreID) : User
}

/**
 * Where a person goes who has a store: to the chosen home, or the one that he comes back to,
 * to the list of stores, or into the one store with that id.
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
  /** Pages that don't ask for a number leave it out. */
  noMobile?: () => void
  home: () => void
  /** The store that the phone had open last: whoever comes back there isn't asked for one. */
  previousStoreID?: number
}

/** Loads the user's rights and opens the page that fits the user's stores. */
export const goToStore = async (user: User, { noStore, noMobile, home, previousStoreID }: DestinationHandlers): Promise<string | void> => {
  if (!user.StoreID) return noStore()
  const [hasRights, stores, setting] = await Promise.all([updataRolejudge(), httpStore.getStoreList(), httpStore.getStoreSetting()])
  if (!hasRights || stores.ret === 0) return translateTxt(noAnswer)
  if (setting.ret !== 200) return translateTxt(errorText(setting))
  if (noMobile && !user.Mobile) return noMobile()
  const destination = signInDestination(user, stores.Data ?? [], previousStoreID)
  if (destination === 'closed') return translateTxt('该门店已被禁用，请联系管理员')
  if (destination === 'choose') return redirectTo('/pages/personal/pages/personal/storeList/storeList?pageTag=1')
  if (destination !== 'home') {
    const entered = await enterStore(user, destination)
    if (typeof entered === 'string') return entered
  }
  openAfterLoading(home)
  // Whoever goes on with what he had begun saves that first: the home screen counts it.
  if (currentPage()?.path === 'pages/index/index' && setting.Data && stores.Data) {
    setHomePreload({ setting: setting.Data, storeCount: stores.Data.length })
  }
}

/** The page on which somebody starts to work, or goes on: links to goods or customers come back there. */
export const openLanding = (toUrl?: string) => {
  const landings: Partial<Record<string, Url>> = { 1: '/pages/goods/goodsDirectTrain', 2: '/pages/index/guest/guestDirectTrain' }
  const landing = landings[toUrl ?? '']
  if (landing) reLaunch(landing)
  else returnToPages()
}
