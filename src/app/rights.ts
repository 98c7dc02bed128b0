import type { Reply } from '#model/reply.ts'
import { rolejudge } from '#model/rights.ts'
import type { StoreAuth } from '#model/user.ts'
import { translateTxt } from '#src/app/language.ts'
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

/** Whether the person may do something in the current store; without a number, whether as its owner or master. */
export const may = (right?: number) => rolejudge(storage.get('loginInfo')?.Role, storage.get('isMaster'), storage.get('roleStr'), right)

/** What a person may do in the store that he entered. A refusal leaves nothing. */
export const keepRights = ({ ret, Data = [] }: Reply<StoreAuth[]>) => {
  const rows = ret === 200 ? Data : []
  const storeRoleID = rows[0]?.StoreRoleID ?? 0
  storage.set('storeRoleID', storeRoleID)
  storage.set('isMaster', storeRoleID === 1)
  storage.set('roleStr', rows.map(({ StoreBaseAuthID }) => StoreBaseAuthID).join(','))
  storage.set('lastLoginTime', formatTime())
}

const currentStore = () => storage.get('loginInfo')?.StoreID

/** Reads the person's rights in the current store. Without an answer they stay, and the result is false. */
export const updataRolejudge = async () => {
  const store = currentStore()
  const reply = await httpStore.getStoreAuthList()
  if (reply.ret === 0) return false
  // Whoever has gone on to another store has the rights that he was given there.
  if (store === currentStore()) keepRights(reply)
  return true
}

export const showNoPermission = () => showToast(translateTxt('没有相关权限'), { duration: 2000 })
