import type { SettleAccount, SettleAccountOrder, SettleAccountOrderQuery } from '#model/finance.ts'
import type { PrintTemplate, PrintType } from '#model/print.ts'
import type { Edited } from '#model/reply.ts'
import type {
  FurtherStore, NewStore, StaffInvitation, Store, StoreConfig, StoreConfigItem, StoreGroup, StoreListRow, StoreNotice, StoreNoticeQuery,
  StoreRole, StoreSetting, StoreUser,
} from '#model/store.ts'
import type { StoreAuth, User } from '#model/user.ts'
import { createCachedRead, sendAndDropCache, fetchAndStore } from '#src/datas/cache.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { anonymous, del, get, post, put, encodePathSegment } from '#src/datas/http.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    storeList: StoreListRow[]
    storeInfo: Store
    storeSetting: StoreSetting
    storeConfig: StoreConfig
    settleAccountList: SettleAccount[]
  }
}

const readSettleAccounts = createCachedRead('settleAccountList', '/settleaccounts')

const isEmployed = ({ IsValid }: StoreUser) => Number(IsValid) === 1

export const httpStore = {
  getStoreList: () => fetchAndStore('storeList', get('/store/list')),
  getStoreInfo: (storeID: number) => get<Store>(`/store/${storeID}`),
  createStore: (store: NewStore) => post<{ ReturnResult: number }>('/store', store),
  creatNewStore: (store: FurtherStore) => post('/store/new/', store),
  upStore: (store: Edited<Store>) => put('/store', store),
  postStoreLogin: (storeID: number) => post<{ User: User }>('/store/login', storeID),
  putStoreDefault: (storeID: number) => sendAndDropCache('storeList', put('/store/default/set', storeID)),
  delStore: (storeID: number) => del(`/store/${storeID}`),
  /** Erases all business records of the store. */
  clearStore: (storeID: number) => del(`/store/data/clear/${storeID}`),
  creatBrand: (group: StoreGroup) => post('/group', group),
  getStoreNameByNo: (customerID: number, storeNo: string) =>
    get<Pick<Store, 'StoreID' | 'ShopName'>>(`/customer/${customerID}/${encodePathSegment(storeNo.trim() || '0')}`),

  getStoreAuthList: () => get<StoreAuth[]>('/store/user/storeauth/list'),
  getStoreRoleList: () => get<StoreRole[]>('/store/role/list'),
  /** Employees who still work in the store; with `all` also former ones. */
  getStoreUsers: async (all = false) => {
    const reply = await get<StoreUser[]>('/storeuser/info/list')
    return all ? reply : { ...reply, Data: reply.Data?.filter(isEmployed) }
  },
  updateStoreUserInfo: (user: Edited<StoreUser>) => put('/storeuser/info', user),
  delStoreUser: (storeUserID: number) => del(`/storeuser/${storeUserID}`),
  /** An employee who already works in another store of the same owner keeps their password. */
  postMobileInviteV1: (invitation: StaffInvitation) => post<{ keepsPassword: boolean }>('/v1/storeuser/invitev1', invitation),
  // Older invitations name no store (`storeID` 0): they lead to the store that the owner has open.
  getAcceptInvite: (inviterID: number, mobile: string, storeID: number) =>
    anonymous.get<number>(`/storeuser/acceptinvite/${inviterID}/${encodePathSegment(mobile)}/${storeID}`),
  checkAcceptInviteCode: (inviterID: number, mobile: string, code: string, storeID: number) =>
    anonymous.get<{ ReturnResult: number }>(`/storeuser/checkacceptinvitecodev1/${inviterID}/${encodePathSegment(mobile)}/${encodePathSegment(code)}/${storeID}`),
  regainGetCode: (inviterID: number, mobile: string, storeID: number) =>
    anonymous.get(`/storeuser/acceptinvite/resendsms/${inviterID}/${encodePathSegment(mobile)}/${storeID}`),

  getStoreSetting: () => get<StoreSetting>('/storesetting'),
  /** 404 = the store hasn't changed any setting yet. */
  getStoreConfig: () => get<StoreConfig>('/store/config'),
  setStoreConfigItem: (item: StoreConfigItem) => post('/store/configitem', item),
  getNoticPageList: (query: StoreNoticeQuery) => post<StoreNotice[]>('/store/notice/page', query),
  postNoticeRead: (noticeIDs: readonly number[]) => post('/store/notice/reading', { Noticeids: noticeIDs.join(',') }),

  /** Also stores the accounts' names for `settleAccountName`. */
  getSettleacCounts: async (force = false) => {
    const reply = await readSettleAccounts(force)
    if (reply.ret === 200 && reply.Data) {
      DataConfig.SettleAccountList = Object.fromEntries(reply.Data.map(account => [account.SettleAccountID, account.SettleAccountName]))
    }
    return reply
  },
  getSettleAccountDetail: (accountID: number) => get<SettleAccount>(`/settleaccount/${accountID}`),
  creatSettleAccount: (account: SettleAccount) => sendAndDropCache('settleAccountList', post('/settleaccount', account)),
  updateSettleAccount: (account: Edited<SettleAccount>) => sendAndDropCache('settleAccountList', put('/settleaccount', account)),
  delSettleAccount: (accountID: number) => sendAndDropCache('settleAccountList', del(`/settleaccount/${accountID}`)),
  postSettleAccountOrdersByPage: (query: SettleAccountOrderQuery) => post<SettleAccountOrder[]>('/settleaccountorders', query),

  getPrintTemplate: (printType: PrintType) => get<PrintTemplate>(`/print/template/${printType}`),
  postPrintTemplate: (template: Edited<PrintTemplate>) => post('/print/template', template),
  checkPrinter: () => get<number>('/print/warn'),
}
