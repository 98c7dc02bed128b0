import { customRef } from 'vue'
import type { Reply } from '#model/reply.ts'
import { rolejudge } from '#model/rights.ts'
import type { StoreAuth } from '#model/user.ts'
import { translateTxt } from '#src/app/language.ts'
import { createSessionCheck } from '#src/datas/cache.ts'
import { httpStore } from '#src/datas/store.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import { formatTime } from '#src/utils/dates.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    storeRoleID: number
    isMaster: boolean
    /** Permission numbers joined by ",". */
    roleStr: string
    lastLoginTime: string
  }
}

const storedRights = () => ({
  storeRoleID: storage.get('storeRoleID') ?? 0,
  isMaster: storage.get('isMaster') === true,
  roleStr: storage.get('roleStr') ?? '',
})

/**
 * What the person is in the current store, and may do there.
 * The owner gives other roles at any time: whatever a page shows by them follows.
 */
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

/** Whether the person may do something in the current store; without a number, whether as its owner or master. */
export const may = (right?: number) => {
  const { isMaster, roleStr } = storeRights.value
  return rolejudge(storage.get('loginInfo')?.Role, isMaster, roleStr, right)
}

/** What a person may do in the store that he entered. A refusal leaves nothing. */
export const saveRights = ({ ret, Data = [] }: Reply<StoreAuth[]>) => {
  const rows = ret === 200 ? Data : []
  const storeRoleID = rows[0]?.StoreRoleID ?? 0
  storeRights.value = { storeRoleID, isMaster: storeRoleID === 1, roleStr: rows.map(({ StoreBaseAuthID }) => StoreBaseAuthID).join(',') }
  storage.set('lastLoginTime', formatTime())
}

/** Reads the person's rights in the current store. Without an answer they stay, and the result is false. */
export const updataRolejudge = async () => {
  const isSameSession = createSessionCheck()
  const reply = await httpStore.getStoreAuthList()
  if (reply.ret === 0) return false
  // Whoever has signed in since, or gone on to another store, has the rights that he was given there.
  if (isSameSession()) saveRights(reply)
  return true
}

/** The owner may have given the right by now: the next tap finds it. */
export const showNoPermission = () => {
  void updataRolejudge()
  showToast(translateTxt('没有相关权限'), { duration: 2000 })
}
