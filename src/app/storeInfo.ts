import { shallowRef } from 'vue'
import type { Reply } from '#model/reply.ts'
import type { Store, StoreConfig } from '#model/store.ts'
import { getLanguage } from '#src/app/language.ts'
import { createSameSessionCheck } from '#src/datas/cache.ts'
import { httpStore } from '#src/datas/store.ts'
import { afterPaint, useAutoRefresh } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'

export const currentStoreID = () => storage.get('loginInfo')?.StoreID

/**
 * The record from a reply, or `valueIfMissing` if the store has none. Undefined if someone else has signed in since the
 * request, or the user has switched stores.
 */
export const fetchForCurrentStore = async <T>(call: Promise<Reply<T>>, valueIfMissing?: T) => {
  const isSameSession = createSameSessionCheck()
  const { ret, Data } = await call
  if (!isSameSession()) return undefined
  return ret === 404 ? valueIfMissing : ret === 200 ? Data : undefined
}

/** Reads the store's settings, such as two-step stock, and stores them on the phone, where pages find them. */
export const readStoreConfig = async (): Promise<StoreConfig | undefined> => {
  const config = await fetchForCurrentStore<StoreConfig>(httpStore.getStoreConfig(), { StockInOut: 0 })
  if (config) storage.set('storeConfig', config)
  return config
}

const cachedStoreInfo = () => {
  const store = storage.get('storeInfo')
  return store?.StoreID === currentStoreID() ? store : undefined
}

/** The delivery address as one text. Its parts are stored with commas between them, which Chinese leaves out. */
export const deliveryAddressTxt = ({ DeliveryAddress = '' }: Store) => DeliveryAddress
  .split(',')
  .filter(part => part.trim())
  .join(getLanguage().hasWordSpaces ? ',' : '')

/** The current store's record: first as the phone has stored it, then the latest one. Other pages find it in the phone's storage. */
export const useStoreInfo = () => {
  const store = shallowRef(cachedStoreInfo())
  useAutoRefresh(async () => {
    store.value = cachedStoreInfo()
    await afterPaint()
    const StoreID = currentStoreID()
    if (!StoreID) return
    const { ret, Data } = await httpStore.getStoreInfo(StoreID)
    if (ret !== 200 || !Data) return
    storage.set('storeInfo', Data)
    store.value = Data
  })
  return store
}
