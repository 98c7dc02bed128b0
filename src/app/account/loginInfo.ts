import { shallowRef } from 'vue'
import { dataSetID, isRestoredDataSet } from '#model/dataSet.ts'
import type { User } from '#model/user.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { httpUser } from '#src/datas/user.ts'
import { dropPagesOfOtherUsers, storeAndReplaceAllPages, findStoreBeforeReload } from '#src/runtime/savedPages.ts'
import { currentPage, useAutoRefresh, onShow } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { lastChoiceKeys, storeKeys } from '#src/runtime/storageKeys.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The data set that each user found when they last entered a store. The key is the user's id and the store's, separated by a space. */
    books: Partial<Record<string, string>>
  }
}

/**
 * Begins this tab with the user who has signed in on the phone: in the store that the tab showed before a reload,
 * otherwise in the phone's last one. Then reacts to sign-ins in other tabs.
 */
export const restoreAndSyncTabSignIn = () => {
  const { UserID = 0, StoreID = 0, Book = '' } = storage.get('loginInfo') ?? {}
  const shown = findStoreBeforeReload(UserID)
  Object.assign(DataConfig, {
    UserID,
    ...shown && shown.StoreID !== StoreID
      ? { StoreID: shown.StoreID, Book: shown.Book ?? '' }
      : { StoreID, Book },
  })
  addEventListener('storage', () => {
    if (!DataConfig.UserID) return
    const { UserID: storedUserID, StoreID, Book } = storage.get('loginInfo') ?? {}
    const isDataReplaced = StoreID === DataConfig.StoreID && dataSetID(Book) !== dataSetID(DataConfig.Book)
    // Another user has signed in, or the store's data was deleted or restored: the open pages are no longer valid.
    if (storedUserID && (storedUserID !== DataConfig.UserID || isDataReplaced)) location.reload()
    // Another tab has switched to another store. Without a token of its own, this tab sends the stored one, which is for that
    // store. The server refuses it for this store, so the user has to choose a store.
    else if (storedUserID && StoreID !== DataConfig.StoreID) DataConfig.Token = ''
    // A sign-out in one tab applies to all. During a sign-in the token is stored first, and `loginInfo` is still missing.
    if (storedUserID || storage.get('token') || currentPage()?.path === 'pages/login/login') return
    DataConfig.Token = ''
    storeAndReplaceAllPages('/pages/login/login')
  })
}

/**
 * Removes what the phone has stored of data that was deleted or restored since. After a restore, users who worked with the
 * old data are told once (`isRestored`), even if they have several stores.
 */
const dropDataOfOldDataSet = ({ UserID, StoreID, Book = '' }: User) => {
  // Older builds used only the store's id as key.
  const { [StoreID]: olderDataSet, ...books } = storage.get('books') ?? {}
  const key = `${UserID} ${StoreID}`
  const last = books[key] ?? olderDataSet
  if (dataSetID(last) !== dataSetID(Book)) storage.remove(...lastChoiceKeys, ...storeKeys)
  const hasRead = Object.entries(books).some(([place, book]) => place.startsWith(`${UserID} `) && book === Book)
  if (last !== undefined && isRestoredDataSet(Book) && !hasRead) storage.set('isRestored', true)
  storage.set('books', { ...books, [key]: Book })
}

/** Stores who is signed in, and in which store. */
export const keepLoginInfo = (user: User) => {
  const { UserID, StoreID, Book = '' } = user
  dropDataOfOldDataSet(user)
  // The stored token has to belong to the same store as `loginInfo`, but another tab may have stored its own. So this tab's
  // token replaces it.
  if (DataConfig.Token) storage.set('token', DataConfig.Token)
  storage.set('loginInfo', user)
  // False if this user has already signed in here or in another tab.
  const isNew = UserID !== DataConfig.UserID
  Object.assign(DataConfig, { UserID, StoreID, Book })
  if (isNew) dropPagesOfOtherUsers()
}

/** Updates the stored record of the signed-in user, and returns it. */
export const patchLoginInfo = (changes: Partial<User>) => {
  const user = storage.get('loginInfo')
  if (user) storage.set('loginInfo', { ...user, ...changes })
  return storage.get('loginInfo')
}

/** The signed-in user. Read again when the page comes back, since other pages may change the record. */
export const useLoginInfo = () => {
  const user = shallowRef(storage.get('loginInfo'))
  onShow(() => { user.value = storage.get('loginInfo') })
  return user
}

/** Also reads the signed-in user from the server, for pages about the account: the store's owner or another phone may have changed it. */
export const useFreshLoginInfo = () => {
  const user = useLoginInfo()
  useAutoRefresh(async () => {
    const { ret, Data } = await httpUser.getUserInfoList()
    if (ret !== 200 || Data?.UserID !== storage.get('loginInfo')?.UserID) return
    user.value = patchLoginInfo({ UserName: Data?.UserName, Mobile: Data?.Mobile, UserPic: Data?.UserPic })
  })
  return user
}
