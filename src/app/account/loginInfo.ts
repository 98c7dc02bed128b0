import { shallowRef } from 'vue'
import { dataSetID, isRestoredDataSet } from '#model/dataSet.ts'
import type { User } from '#model/user.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { httpUser } from '#src/datas/user.ts'
import { dropPagesOfOthers, leavePages, storeBeforeReload } from '#src/runtime/savedPages.ts'
import { currentPage, useAutoRefresh, onShow } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { lastChoiceKeys, storeKeys } from '#src/runtime/storageKeys.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The mark of the data that each person found when he entered a store last, by both their numbers. */
    books: Partial<Record<string, string>>
  }
}

/**
 * This tab begins with whoever has signed in on the phone, in the store that it showed before, else in the one that the phone was
 * in last. Once somebody else signs in in another tab, or finds the store's data deleted, it begins anew: what stands open isn't his, or
 * is gone. Once another tab has gone on to another store, this one goes by that sign-in: the server refuses what it asks for, and leads it
 * to the choice of the store. A sign-out counts in all tabs.
 */
export const initTabSession = () => {
  const { UserID = 0, StoreID = 0, Book = '' } = storage.get('loginInfo') ?? {}
  const shown = storeBeforeReload(UserID)
  Object.assign(DataConfig, {
    UserID,
    ...shown && shown.StoreID !== StoreID
      ? { StoreID: shown.StoreID, Book: shown.Book ?? '' }
      : { StoreID, Book },
  })
  addEventListener('storage', () => {
    if (!DataConfig.UserID) return
    const { UserID: now, StoreID, Book } = storage.get('loginInfo') ?? {}
    const isDataReplaced = StoreID === DataConfig.StoreID && dataSetID(Book) !== dataSetID(DataConfig.Book)
    if (now && (now !== DataConfig.UserID || isDataReplaced)) location.reload()
    else if (now && StoreID !== DataConfig.StoreID) DataConfig.Token = ''
    // While somebody signs in, a token stands there alone.
    if (now || storage.get('token') || currentPage()?.path === 'pages/login/login') return
    DataConfig.Token = ''
    leavePages('/pages/login/login')
  })
}

/**
 * What the phone knows of data that were deleted or restored goes. Who worked with restored ones before has yet to read of it, once for all
 * stores of the server.
 */
const dropReplacedData = ({ UserID, StoreID, Book = '' }: User) => {
  // Earlier builds kept only the store's number.
  const { [StoreID]: older, ...books } = storage.get('books') ?? {}
  const own = `${UserID} ${StoreID}`
  const last = books[own] ?? older
  if (dataSetID(last) !== dataSetID(Book)) storage.remove(...lastChoiceKeys, ...storeKeys)
  const hasRead = Object.entries(books).some(([place, book]) => place.startsWith(`${UserID} `) && book === Book)
  if (last !== undefined && isRestoredDataSet(Book) && !hasRead) storage.set('isRestored', true)
  storage.set('books', { ...books, [own]: Book })
}

/** Who works here from now on, and in which store. */
export const keepLoginInfo = (user: User) => {
  const { UserID, StoreID, Book = '' } = user
  dropReplacedData(user)
  // Each tab may have a sign-in of its own: the phone keeps the one that is in this store.
  if (DataConfig.Token) storage.set('token', DataConfig.Token)
  storage.set('loginInfo', user)
  // Whoever has signed in in another tab only goes on here.
  const isNew = UserID !== DataConfig.UserID
  Object.assign(DataConfig, { UserID, StoreID, Book })
  if (isNew) dropPagesOfOthers()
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
export const useFreshLoginInfo = () => {
  const user = useLoginInfo()
  useAutoRefresh(async () => {
    const { ret, Data } = await httpUser.getUserInfoList()
    if (ret !== 200 || Data?.UserID !== storage.get('loginInfo')?.UserID) return
    user.value = patchLoginInfo({ UserName: Data?.UserName, Mobile: Data?.Mobile, UserPic: Data?.UserPic })
  })
  return user
}
