/**
 * Every key of the phone's storage with what it holds. Each is declared by the module that it belongs to:
 *
 *     declare module '#src/runtime/storageKeys.ts' {
 *       interface StorageKeys { guestInfo: ChosenCustomer }
 *     }
 *
 * A key lasts until the next sign-in or change of store, and comes back with the pages that go on after it. What lasts longer stands in
 * one of the lists below.
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface StorageKeys {}

type Key = keyof StorageKeys

/**
 * All goods, customers and suppliers, as the phone read them last. No page reads these copies so far:
 * those to come find them true, since whatever changes such a record drops them.
 */
export const wholeListKeys: Key[] = ['productList', 'customersList', 'supplierList']

/** Balances and sales, as they were read last: whoever may still see them reads them anew. */
export const balanceKeys: Key[] = [...wholeListKeys, 'settleAccountList', 'periodFigures']

/** Belongs to the phone, whoever signs in. */
export const phoneKeys: Key[] = [
  'areabaseList', 'autoLogin', 'books', 'buleToothItem', 'clock', 'consented', 'defaultReceive', 'defaultSelectedType', 'filterDateData',
  'generalizeItem', 'guestDebt', 'guestHover', 'hiddenPicture', 'hidePrice', 'hideStock', 'isRestored', 'isShowReturn', 'Language',
  'loginCheckAgree', 'Mobile', 'pageSizeType', 'permission', 'phone', 'platform',
  'referrerId', 'referrerStoreId', 'settingData', 'showProductStatus', 'source', 'startTime',
  'supplierSetting', 'token', 'unanswered', 'zeroStock',
]

/** What was chosen last. It names records, and goes once the data of a store are deleted. */
export const lastChoiceKeys: Key[] = ['oftenGoods', 'oftenGuestInfo', 'lastIncomeTypeID', 'lastExpenditureTypeID']

/** Lasts until somebody else signs in. */
export const userKeys: Key[] = [...lastChoiceKeys, 'guestSetting', 'openEye', 'currentTemplateType']

/** Lasts until somebody else signs in, or enters another store. */
export const storeKeys: Key[] = ['storeInfo', 'storeSetting', 'storeConfig', 'warehouseList', 'periodFigures']
