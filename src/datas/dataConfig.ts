import { reactive } from 'vue'
import type { MemberSetting } from '#model/member.ts'

interface RunTimeState {
  /** The sign-in token in memory; the stored one serves until it is set. */
  Token: string
  /** Who works in this tab: on the same phone somebody else may have signed in since, in another one. */
  UserID: number
  /** The store that this tab shows. Another tab shares its storage, and may have gone on to another store. */
  StoreID: number
  /** The mark of the store's data that this tab shows. */
  Book: string
  /** Account id to name. */
  SettleAccountList: Partial<Record<number, string>>
  MemberSetting?: MemberSetting
  /** The printer in use; empty until one was connected or looked for. */
  ConnectedBlueDeviceID: string
}

/** What all pages share while the app runs; a restart begins anew. */
export const DataConfig: RunTimeState = reactive({
  Token: '', UserID: 0, StoreID: 0, Book: '', SettleAccountList: {}, ConnectedBlueDeviceID: '',
})

/** The name of a settle account, once the accounts were read. */
export const settleAccountName = (accountID?: number) => accountID ? DataConfig.SettleAccountList[accountID] : ''
