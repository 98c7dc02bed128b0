import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { User } from '#model/user.ts'
import { fillTxt, translateTxt } from '#src/app/language.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { noReplyText } from '#src/datas/http.ts'
import { httpUser } from '#src/datas/user.ts'
import { device } from '#src/device/device.ts'
import { showModal, showToast, whileSaving } from '#src/runtime/dialogs.ts'
import { findUnsavedInputInOtherStores, dropPagesOfCurrentUser } from '#src/runtime/savedPages.ts'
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

/** Before `nextUser` signs in, removes what the phone has stored for another user or another store. */
export const clearStorage = (nextUser: User) => {
  const samePerson = withoutCountryCode(nextUser.Mobile) === withoutCountryCode(storage.get('Mobile') ?? '')
  const sameStore = samePerson && nextUser.StoreID === storage.get('loginInfo')?.StoreID
  storage.keepOnly([...phoneKeys, ...samePerson ? userKeys : [], ...sameStore ? storeKeys : []])
  if (!sameStore || nextUser.StoreID !== DataConfig.StoreID) Object.assign(DataConfig, { SettleAccountList: {}, MemberSetting: undefined })
}

/** Deletes the stored password, which is no longer valid. */
export const deleteStoredPassword = async () => {
  storage.set('autoLogin', false)
  await device.secrets.forget('isRecordPassword')
}

/**
 * Removes the shop's customers, products and balances from the phone immediately, not only at the next sign-in, since
 * someone else may use the phone until then. With `dropFormsOnlyOfStoreID`, unsaved forms are removed only in this store.
 */
export const logout = (dropFormsOnlyOfStoreID?: number) => {
  storage.keepOnly([...phoneKeys, ...userKeys])
  storage.remove('token', 'loginCheckAgree')
  storage.set('autoLogin', false)
  dropPagesOfCurrentUser(dropFormsOnlyOfStoreID)
  Object.assign(DataConfig, { UserID: 0, StoreID: 0, Book: '' })
}

/**
 * For a deleted account, or a store that was deleted or emptied: also removes the user's own settings from the phone.
 * With `dropFormsOnlyOfStoreID`, unsaved forms in other stores stay.
 */
export const logoutAndForgetSettings = (dropFormsOnlyOfStoreID?: number) => {
  logout(dropFormsOnlyOfStoreID)
  storage.keepOnly(phoneKeys)
}

export const logoutConfirm = async () => {
  const begun = findUnsavedInputInOtherStores()
  if (!await (begun
    ? confirmDropEntries(undefined, { isUnanswered: begun === 'sent' })
    : showModal({ content: translateTxt('是否退出当前登录账号') })
  )) return
  const { ret } = await whileSaving(httpUser.unlogin, translateTxt('退出中'))
  if (ret === 0) return showToast(translateTxt(noReplyText))
  logout()
  reLaunch('/pages/login/login')
}

/** Includes the support phone number. */
export const serverUnreachableText = () => fillTxt('无法连接服务器，请稍后再试或拨打{}反馈', settings.SupportPhone)

/** Returns whether the server is in service; otherwise shows a notice. Called before each sign-in. */
export const checkServiceState = async (showUnreachable = () => showToast(serverUnreachableText(), { duration: 4000, picture: stop })) => {
  const answer = await request({ method: 'GET', url: `${settings.API_URL}server.html` })
  const state = typeof answer === 'object' && answer !== null && 'ret' in answer ? String(answer.ret) : ''
  if (state === '0') return true
  if (state === '1') showToast(translateTxt('系统维护中'), { duration: 4000, picture: maintain })
  else showUnreachable()
  return false
}

/** A code from WeChat that is valid for one sign-in, and the user's profile if they share it. */
export const getUserInfo = async () => {
  const code = await device.wechat.signInCode()
  return code ? { code, profile: await device.wechat.profile() } : undefined
}
