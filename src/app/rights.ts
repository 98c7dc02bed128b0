import { rolejudge } from '#model/rights.ts'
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

/** Reads the person's rights in the current store. A refusal leaves none; without an answer they stay, and the result is false. */
export const updataRolejudge = async () => {
  const { ret, Data } = await httpStore.getStoreAuthList()
  if (ret === 0) return false
  const rows = ret === 200 ? Data ?? [] : []
  const storeRoleID = rows[0]?.StoreRoleID ?? 0
  storage.set('storeRoleID', storeRoleID)
  storage.set('isMaster', storeRoleID === 1)
  storage.set('roleStr', rows.map(({ StoreBaseAuthID }) => StoreBaseAuthID).join(','))
  storage.set('lastLoginTime', formatTime())
  return true
}

export const showNoPermission = () => showToast(translateTxt('没有相关权限'), { duration: 2000 })
