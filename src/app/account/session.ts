import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { User } from '#model/user.ts'
import { fillTxt, translateTxt } from '#src/app/language.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { noAnswer } from '#src/datas/http.ts'
import { httpUser } from '#src/datas/user.ts'
import { device } from '#src/device/device.ts'
import { showModal, showToast, whileSaving } from '#src/runtime/dialogs.ts'
import { possibleLossInOtherStores, dropOwnPages } from '#src/runtime/savedPages.ts'
import { confirmDropEntries } from '#src/runtime/leaveGuard.ts'
import { reLaunch } from '#src/runtime/pages.ts'
import { request } from '#src/runtime/request.ts'
import { settings } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'
import { userKeys, phoneKeys, storeKeys } from '#src/runtime/storageKeys.ts'
import maintain from '#src/static/pictures/maintain.svg'
import stop from '#src/static/pictures/stop.svg'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The user agreement and the privacy policy were accepted at the first start. */
    consented: boolean
    loginCheckAgree: boolean
  }
}

export const setToken = (token: string) => {
  DataConfig.Token = token
  storage.set('token', token)
}

/** Drops what belonged to the person or store before, when `user` signs in. */
export const clearStorage = (user: User) => {
  const samePerson = withoutCountryCode(user.Mobile) === withoutCountryCode(storage.get('Mobile') ?? '')
  const sameStore = samePerson && user.StoreID === storage.get('loginInfo')?.StoreID
  storage.keepOnly([...phoneKeys, ...samePerson ? userKeys : [], ...sameStore ? storeKeys : []])
  if (!sameStore || user.StoreID !== DataConfig.StoreID) Object.assign(DataConfig, { SettleAccountList: {}, MemberSetting: undefined })
}

/** The password that this phone remembers has ended. */
export const forgetPassword = async () => {
  storage.set('autoLogin', false)
  await device.secrets.forget('isRecordPassword')
}

/** Customers, goods and balances of the shop go at once, not only at the next sign-in: somebody else may hold the phone till then. */
export const logout = (StoreID?: number) => {
  storage.keepOnly([...phoneKeys, ...userKeys])
  storage.remove('token', 'loginCheckAgree')
  storage.set('autoLogin', false)
  dropOwnPages(StoreID)
  Object.assign(DataConfig, { UserID: 0, StoreID: 0, Book: '' })
}

/** The account is gone, or a store or its data: nothing of that stays on the phone. What was begun in other stores waits there. */
export const forgetSignIn = (StoreID?: number) => {
  logout(StoreID)
  storage.keepOnly(phoneKeys)
}

export const logoutConfirm = async () => {
  const begun = possibleLossInOtherStores()
  if (!await (begun
    ? confirmDropEntries(undefined, { isUnanswered: begun === 'sent' })
    : showModal({ content: translateTxt('是否退出当前登录账号') })
  )) return
  const { ret } = await whileSaving(httpUser.unlogin, translateTxt('退出中'))
  if (ret === 0) return showToast(translateTxt(noAnswer))
  logout()
  reLaunch('/pages/login/login')
}

/** What is said when the server can't be reached, with the number to call. */
export const serverUnreachableText = () => fillTxt('无法连接服务器，请稍后再试或拨打{}反馈', settings.SupportPhone)

/** Asks whether the server is in service, and tells the person when it is not. Every sign-in begins with it. */
export const checkServiceState = async (showUnreachable = () => showToast(serverUnreachableText(), { duration: 4000, picture: stop })) => {
  const answer = await request({ method: 'GET', url: `${settings.API_URL}server.html` })
  const state = typeof answer === 'object' && answer !== null && 'ret' in answer ? String(answer.ret) : ''
  if (state === '0') return true
  if (state === '1') showToast(translateTxt('系统维护中'), { duration: 4000, picture: maintain })
  else showUnreachable()
  return false
}

/** What WeChat vouches for: a sign-in code that is good once, and the profile if the person shows it. */
export const getUserInfo = async () => {
  const code = await device.wechat.signInCode()
  return code ? { code, profile: await device.wechat.profile() } : undefined
}
