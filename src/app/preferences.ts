import { ref, watch } from 'vue'
import { onShow } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Pages above the main ones have a floating return button. */
    isShowReturn: boolean
    /** The home screen shows amounts. */
    openEye: boolean
    hiddenPicture: boolean
    /** Lists of products leave out those with a stock of 0. */
    hideStock: boolean
    /** Lists of products leave out those without stock tracking. */
    zeroStock: boolean
    /** Lists of products include those that are no longer sold. */
    showProductStatus: boolean
    /** The list of products opens with its categories. */
    defaultSelectedType: boolean
    /** New sales start as unpaid. */
    defaultReceive: boolean
    /** The customer picker's last tab: 0 = all customers, 1 = recent ones. */
    guestHover: 0 | 1
    /** The list of customers shows only those with a debt. */
    guestDebt: boolean
    /** The list of customers that a link opens shows only those with a debt. */
    guestSetting: boolean
    /** The list of suppliers shows only those to whom the store owes money. */
    supplierSetting: boolean
  }
}

type BooleanKey = { [Key in keyof StorageKeys]: StorageKeys[Key] extends boolean ? Key : never }[keyof StorageKeys]

/** A yes-or-no setting that the phone stores. Read again when the page comes back, since other pages may have changed it. */
export const usePreference = (key: BooleanKey) => {
  const on = ref(storage.get(key) === true)
  onShow(() => { on.value = storage.get(key) === true })
  watch(on, chosen => storage.set(key, chosen), { flush: 'sync' })
  return on
}
