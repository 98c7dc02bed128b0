import { reactive } from 'vue'
import type { MemberSetting } from '#model/member.ts'

interface RunTimeState {
  /** The sign-in token. While it is empty, the stored one is used. */
  Token: string
  /** The user of this tab: in another tab of the same phone, another user may have signed in since. */
  UserID: number
  /** The store that this tab shows. Other tabs share the phone's storage, but may show another store. */
  StoreID: number
  /** The id of the store's data set that this tab shows. */
  Book: string
  /** The accounts' names by their ids. */
  SettleAccountList: Partial<Record<number, string>>
  MemberSetting?: MemberSetting
  /** The connected printer; empty until the app has connected to one or searched for it. */
  ConnectedBlueDeviceID: string
}

/** State that all pages share. It is lost when the app restarts. */
export const DataConfig: RunTimeState = reactive({
  Token: '', UserID: 0, StoreID: 0, Book: '', SettleAccountList: {}, ConnectedBlueDeviceID: '',
})

/** Undefined until the accounts have been read. */
export const settleAccountName = (accountID?: number) => accountID ? DataConfig.SettleAccountList[accountID] : ''
