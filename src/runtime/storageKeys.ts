/**
 * All keys of the phone's storage, with the types of their values. Each key is declared in the module that it belongs to:
 *
 *     declare module '#src/runtime/storageKeys.ts' {
 *       interface StorageKeys { guestInfo: ChosenCustomer }
 *     }
 *
 * A value is deleted at the next sign-in or switch to another store, and comes back with the pages that are restored then.
 * Keys whose values last longer are in one of the lists below.
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface StorageKeys {}

type Key = keyof StorageKeys

/**
 * Copies of all products, customers and suppliers. No page reads them yet. The app deletes them when it changes such a
 * record, so that they are never outdated.
 */
export const wholeListKeys: Key[] = ['productList', 'customersList', 'supplierList']

/**
 * Copies of balances and sales. They don't come back with restored pages: the user may no longer be allowed to see them.
 * The pages read them again.
 */
export const balanceKeys: Key[] = [...wholeListKeys, 'settleAccountList', 'periodFigures']

/** Kept on the phone, whoever signs in. */
export const phoneKeys: Key[] = [
  'areabaseList', 'autoLogin', 'books', 'buleToothItem', 'clock', 'consented', 'defaultReceive', 'defaultSelectedType', 'filterDateData',
  'generalizeItem', 'guestDebt', 'guestHover', 'hiddenPicture', 'hidePrice', 'hideStock', 'isRestored', 'isShowReturn', 'Language',
  'loginCheckAgree', 'Mobile', 'pageSizeType', 'permission', 'phone', 'platform',
  'referrerId', 'referrerStoreId', 'settingData', 'showProductStatus', 'source', 'startTime',
  'supplierSetting', 'token', 'unanswered', 'zeroStock',
]

/** Choices that are suggested again, such as the last customers. They name records, so they are deleted with the store's data. */
export const lastChoiceKeys: Key[] = ['oftenGoods', 'oftenGuestInfo', 'lastIncomeTypeID', 'lastExpenditureTypeID']

/** Kept until another user signs in. */
export const userKeys: Key[] = [...lastChoiceKeys, 'guestSetting', 'openEye', 'currentTemplateType']

/** Kept until another user signs in or this one switches to another store. */
export const storeKeys: Key[] = ['storeInfo', 'storeSetting', 'storeConfig', 'warehouseList', 'periodFigures']
