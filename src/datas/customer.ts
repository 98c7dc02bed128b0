/*
 * Sends the requests about customers, their labels, follow-up notes, member accounts and promised
 * prices. The full customer list is the only thing kept on the phone: `getCustomers` reads it
 * through the cache, and the functions that change a customer or recharge a member account delete
 * that copy once the server has replied. The other functions go straight to the server. A new
 * function that changes what the stored list holds must drop the copy too, or pages may show the
 * old list for up to ten minutes.
 */
import type {
  Customer, CustomerLabel, CustomerOffer, CustomerOfferLog, CustomerOfferQuery, CustomerPageQuery, CustomerStatement, FollowUpLog,
  FollowUpQuery, StatementQuery,
} from '#model/customer.ts'
import type { MemberLog, MemberLogQuery, MemberRecharge, MemberSetting } from '#model/member.ts'
import type { Edited, IDOrRefusal } from '#model/reply.ts'
import type { MemberExpendStat, MemberRechargeStat, MemberSaleRow, RechargeStatQuery } from '#model/stat.ts'
import { createCachedRead, sendAndDropCache } from '#src/datas/cache.ts'
import { del, get, post, put } from '#src/datas/http.ts'

/**
 * Adds this module's entries to the shared storage types, so that the cache accepts their names.
 * `customersList` can be a cached list because its type is an array of objects; the time is a text
 * and only serves as its stamp.
 */
declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    customersList: Customer[]
    /** When the list was read, as YYYY-MM-DD hh:mm:ss. */
    getCustomerListTime: string
  }
}

export const httpCustomer = {
  getCustomerPageList: (query: CustomerPageQuery) => post<Customer[]>('/customer/search/list', query),
  getCustomers: createCachedRead('customersList', '/customers', 'getCustomerListTime'),
  getCustomerById: (customerID: number) => get<Customer>(`/customer/${customerID}`),
  /** 202 = the customer number already exists. */
  postCustomer: (customer: Customer) => sendAndDropCache('customersList', post<IDOrRefusal>('/customer', customer)),
  // The copy is deleted whatever `ret` the reply has, which at worst costs one more read. If the
  // request itself throws, the copy stays.
  putCustomer: (customer: Edited<Customer>) => sendAndDropCache('customersList', put('/customer', customer)),
  delCustomer: (customerID: number) => sendAndDropCache('customersList', del(`/customer/${customerID}`)),
  /** The debts of all customers together. */
  getCustomerReceivablesAll: () => get<number>('/store/customer/receivables/sum'),
  // `Data` can be null here, so check it before reading the statement.
  getCustomerStatisandlist: (query: StatementQuery) => post<CustomerStatement | null>('/customer/checkorder/statisandlist', query),

  getCustomerTagList: () => get<CustomerLabel[]>('/customer/customerlabelget'),
  creatCustomerLabel: (label: CustomerLabel) => post<number>('/customer/customerlabelpost', label),

  createFollowRecord: (note: FollowUpLog) => post('/customer/followuplogpost', note),
  // Uses the same path as creating a note; only PUT instead of POST tells the server that the note
  // exists already.
  updateFollowRecord: (note: FollowUpLog) => put('/customer/followuplogpost', note),
  delFollowRecord: (noteID: number, storeID: number) => del(`/customer/followuplogdel/${noteID}/${storeID}`),
  getRecordByCustomerIdList: (query: FollowUpQuery) => post<FollowUpLog[]>('/customer/followuplogbycustomeridget', query),
  /** The customers with follow-up notes. */
  getCustomerFollowList: (query: CustomerPageQuery) => post<Customer[]>('/customer/havecustomerfollowuplogget', query),

  memberSettingList: () => get<MemberSetting>('/customer/membersetting/detail'),
  memberSetting: (setting: Edited<MemberSetting>) => put('/customer/member/setting', setting),
  // A recharge goes to the member paths, yet it drops the stored customers as well, so that the
  // next read fetches them anew.
  memberRecharge: (recharge: MemberRecharge) => sendAndDropCache('customersList', put('/customer/member/recharge', recharge)),
  postMemberLogList: (query: MemberLogQuery) => post<MemberLog[]>('/customer/member/logs', query),
  // The dates become parts of the path here, so they mustn't contain slashes: 2024/05/01 would
  // turn one part into three. The variant by page sends its query in the body.
  cutomerRechargeStat: (start: string, end: string) => get<MemberRechargeStat[]>(`/customer/recharge/stat/${start}/${end}`),
  cutomerRechargeStatByPage: (query: RechargeStatQuery) => post<MemberRechargeStat[]>('/customer/recharge/stat', query),
  cutomerRechargeDetailInfo: (customerID: number, start: string, end: string) =>
    get<MemberLog[]>(`/customer/recharge/detail/list/${customerID}/${start}/${end}/1000/1`),
  // The same request as `cutomerExpendStatByPage` for page 1: a count of 20 ends the path in
  // /20/1.
  cutomerExpendStat: (start: string, end: string, count: number) =>
    get<MemberExpendStat[]>(`/customer/expend/stat/${start}/${end}/${count}/1`),
  cutomerExpendStatByPage: (start: string, end: string, pageSize: number, page: number) =>
    get<MemberExpendStat[]>(`/customer/expend/stat/${start}/${end}/${pageSize}/${page}`),
  // The customer's ID comes before the dates, and this additional part sets the path apart from
  // the statistics of all customers. The page is fixed at 1, so `pageSize` limits how many rows
  // can be had.
  cutomerExpendInfo: (customerID: number, start: string, end: string, pageSize: number) =>
    get<MemberSaleRow[]>(`/customer/expend/stat/${customerID}/${start}/${end}/${pageSize}/1`),

  // Prices that customers were promised for products.
  getOffersCustomer: (customerID: number) => get<CustomerOffer[]>(`/customer/offersgetbycustomerid/${customerID}`),
  // Shares its path with `getOffersCustomer`; the POST with a query in its body makes the
  // difference.
  getOffersCustomerByPage: (customerID: number, query: CustomerOfferQuery) =>
    post<CustomerOffer[]>(`/customer/offersgetbycustomerid/${customerID}`, query),
  getOffersProduct: (productID: number) => get<CustomerOffer[]>(`/customer/offer/products/${productID}`),
  creatOffer: (offer: CustomerOffer) => post('/customer/offer', offer),
  // Sends all quotes in one request, to another path than a single one.
  creatMultiOffer: (offers: readonly CustomerOffer[]) => post('/customer/customerofferpost', offers),
  delOffer: (offerID: number) => del(`/customer/offer/${offerID}`),
  getOfferlogs: (customerID: number, productID: number) => get<CustomerOfferLog[]>(`/customer/offerlogs/${customerID}/${productID}`),
  delOfferlog: (offerID: number) => del(`/customer/offerlog/${offerID}`),
  /** Sets whether manual prices in sales and reservations are saved as quotes. The setting was saved if `Data` is 1. */
  setAutoUpCustomerOffer: (on: boolean) => get<number>(`/storesetting/autoupoffer/${on ? 1 : 0}`),
}
