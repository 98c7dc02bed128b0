import { ref, watch } from 'vue'
import { onShow } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Sub pages draw a floating return button. */
    isShowReturn: boolean
    /** The home screen shows its amounts. */
    openEye: boolean
    hiddenPicture: boolean
    /** Goods lists leave out what is not in stock, and what keeps no stock. */
    hideStock: boolean
    zeroStock: boolean
    /** Goods lists hold what is no longer sold. */
    showProductStatus: boolean
    /** The goods list opens with its categories. */
    defaultSelectedType: boolean
    /** A new sale starts unpaid. */
    defaultReceive: boolean
    /** Which customers the picker showed last: 0 all, 1 the recent ones. */
    guestHover: 0 | 1
    /** The list of customers leaves out those who owe nothing. */
    guestDebt: boolean
    /** The same for the list that a link opens. */
    guestSetting: boolean
    /** The list of suppliers leaves out those who are owed nothing. */
    supplierSetting: boolean
  }
}

type BooleanKey = { [Key in keyof StorageKeys]: StorageKeys[Key] extends boolean ? Key : never }[keyof StorageKeys]

/** A choice of yes or no that the phone remembers under a key; other pages may change it meanwhile. */
export const usePreference = (key: BooleanKey) => {
  const on = ref(storage.get(key) === true)
  onShow(() => { on.value = storage.get(key) === true })
  watch(on, chosen => storage.set(key, chosen), { flush: 'sync' })
  return on
}
