import { customRef } from 'vue'
import type { Reply } from '#model/reply.ts'
import { rolejudge } from '#model/rights.ts'
import type { StoreAuth } from '#model/user.ts'
import { translateTxt } from '#src/app/language.ts'
import { createSameSessionCheck } from '#src/datas/cache.ts'
import { httpStore } from '#src/datas/store.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import { formatTime } from '#src/utils/dates.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    storeRoleID: number
    isMaster: boolean
    /** The numbers of the user's rights, joined by ",". */
    roleStr: string
    lastLoginTime: string
  }
}

const storedRights = () => ({
  storeRoleID: storage.get('storeRoleID') ?? 0,
  isMaster: storage.get('isMaster') === true,
  roleStr: storage.get('roleStr') ?? '',
})

/** The user's role and rights in the current store. The owner may change them at any time: components that use them then update. */
export const storeRights = customRef<ReturnType<typeof storedRights>>((track, trigger) => ({
  get() {
    track()
    return storedRights()
  },
  set(rights) {
    const before = storedRights()
    storage.set('storeRoleID', rights.storeRoleID)
    storage.set('isMaster', rights.isMaster)
    storage.set('roleStr', rights.roleStr)
    if (rights.storeRoleID !== before.storeRoleID || rights.roleStr !== before.roleStr) trigger()
  },
}))

/** Whether the user has a right in the current store. Without `right`: whether they are the owner or a manager. */
export const may = (right?: number) => {
  const { isMaster, roleStr } = storeRights.value
  return rolejudge(storage.get('loginInfo')?.Role, isMaster, roleStr, right)
}

/** Stores the user's rights in the store that they have entered. After a refusal they have none. */
export const saveRights = ({ ret, Data = [] }: Reply<StoreAuth[]>) => {
  const rows = ret === 200 ? Data : []
  const storeRoleID = rows[0]?.StoreRoleID ?? 0
  storeRights.value = { storeRoleID, isMaster: storeRoleID === 1, roleStr: rows.map(({ StoreBaseAuthID }) => StoreBaseAuthID).join(',') }
  storage.set('lastLoginTime', formatTime())
}

/** Reads the user's rights in the current store from the server. Returns false if no reply came; then the stored rights stay. */
export const updataRolejudge = async () => {
  const isSameSession = createSameSessionCheck()
  const reply = await httpStore.getStoreAuthList()
  if (reply.ret === 0) return false
  // If the user has switched stores or someone else has signed in since the request, the reply no longer applies.
  if (isSameSession()) saveRights(reply)
  return true
}

/** Says that the user lacks a right, and reads the rights again: if the owner has given it in the meantime, the next tap works. */
export const showNoPermission = () => {
  void updataRolejudge()
  showToast(translateTxt('没有相关权限'), { duration: 2000 })
}
