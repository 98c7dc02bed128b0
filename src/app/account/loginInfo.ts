import { shallowRef } from 'vue'
import type { User } from '#model/user.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { httpUser } from '#src/datas/user.ts'
import { dropOthers, leavePages, storeBefore } from '#src/runtime/keptPages.ts'
import { currentPage, keepFresh, onShow } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'

/**
 * This tab begins with whoever has signed in on the phone, in the store that it showed before, else in the one that the phone was
 * in last. Once somebody else signs in in another tab, it begins anew: what stands open isn't his. A sign-out counts in all tabs.
 */
export const showStoredStore = () => {
  const { UserID = 0, StoreID = 0 } = storage.get('loginInfo') ?? {}
  Object.assign(DataConfig, { UserID, StoreID: storeBefore(UserID) ?? StoreID })
  addEventListener('storage', () => {
    if (!DataConfig.UserID) return
    const now = storage.get('loginInfo')?.UserID
    if (now && now !== DataConfig.UserID) location.reload()
    // While somebody signs in, a token stands there alone.
    if (now || storage.get('token') || currentPage()?.path === 'pages/login/login') return
    DataConfig.Token = ''
    leavePages('/pages/login/login')
  })
}

/** Who works here from now on, and in which store. */
export const keepLoginInfo = (user: User) => {
  storage.set('loginInfo', user)
  DataConfig.UserID = user.UserID
  DataConfig.StoreID = user.StoreID
  dropOthers()
}

/** Writes down what has changed of the person who is signed in. */
export const patchLoginInfo = (changes: Partial<User>) => {
  const user = storage.get('loginInfo')
  if (user) storage.set('loginInfo', { ...user, ...changes })
  return storage.get('loginInfo')
}

/** Who is signed in; other pages may change it meanwhile. */
export const useLoginInfo = () => {
  const user = shallowRef(storage.get('loginInfo'))
  onShow(() => { user.value = storage.get('loginInfo') })
  return user
}

/** The same for pages about the account itself: the shop's owner, or another phone, may have changed it. */
export const useOwnAccount = () => {
  const user = useLoginInfo()
  keepFresh(async () => {
    const { ret, Data } = await httpUser.getUserInfoList()
    if (ret !== 200 || Data?.UserID !== storage.get('loginInfo')?.UserID) return
    user.value = patchLoginInfo({ UserName: Data?.UserName, Mobile: Data?.Mobile, UserPic: Data?.UserPic })
  })
  return user
}
