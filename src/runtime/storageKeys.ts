/**
 * Every key of the phone's storage with what it holds. Each is declared by the module that it belongs to:
 *
 *     declare module '#src/runtime/storageKeys.ts' {
 *       interface StorageKeys { guestInfo: ChosenCustomer }
 *     }
 *
 * A key lasts until the next sign-in or change of store. What lasts longer stands in one of the lists below.
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface StorageKeys {}

type Key = keyof StorageKeys

/** Belongs to the phone, whoever signs in. */
export const ofPhone: Key[] = [
  'phone', 'token', 'autoLogin', 'Mobile', 'consented', 'loginCheckAgree', 'source', 'referrerId', 'referrerStoreId', 'platform', 'startTime', 'Language', 'permission',
  'pageSizeType', 'buleToothItem', 'settingData', 'isShowReturn', 'openEye', 'hiddenPicture', 'hideStock', 'zeroStock', 'hidePrice', 'showProductStatus', 'defaultSelectedType', 'defaultReceive', 'guestHover', 'guestDebt', 'supplierSetting', 'areabaseList',
]

/** Lasts until somebody else signs in. */
export const ofPerson: Key[] = ['guestSetting', 'oftenGoods', 'oftenGuestInfo']

/** Lasts until somebody else signs in, or enters another store. */
export const ofStore: Key[] = ['storeInfo', 'storeSetting', 'storeConfig', 'warehouseList', 'periodFigures']
