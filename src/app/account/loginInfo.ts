import { shallowRef } from 'vue'
import type { User } from '#model/user.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { onShow } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'

/** This tab begins in the store that the phone was in last. */
export const showStoredStore = () => { DataConfig.StoreID = storage.get('loginInfo')?.StoreID ?? 0 }

/** Who works here from now on, and in which store. */
export const keepLoginInfo = (user: User) => {
  storage.set('loginInfo', user)
  DataConfig.StoreID = user.StoreID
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
