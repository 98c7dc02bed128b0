import { shallowRef } from 'vue'
import type { Reply } from '#model/reply.ts'
import type { Store, StoreConfig } from '#model/store.ts'
import { getLanguage } from '#src/app/language.ts'
import { createSessionCheck } from '#src/datas/cache.ts'
import { httpStore } from '#src/datas/store.ts'
import { afterPaint, useAutoRefresh } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'

export const currentStoreID = () => storage.get('loginInfo')?.StoreID

/** The record that a call answers, `missing` when the store has none; nothing when somebody else works here by now, or in another store. */
export const fetchForCurrentStore = async <T>(call: Promise<Reply<T>>, missing?: T) => {
  const isSameSession = createSessionCheck()
  const { ret, Data } = await call
  if (!isSameSession()) return undefined
  return ret === 404 ? missing : ret === 200 ? Data : undefined
}

/** Reads how the store works, such as whether its goods move in two steps. Pages find it in the phone's storage. */
export const readStoreConfig = async () => {
  const config = await fetchForCurrentStore<StoreConfig>(httpStore.getStoreConfig(), { StockInOut: 0 })
  if (config) storage.set('storeConfig', config)
  return config
}

const cachedStoreInfo = () => {
  const store = storage.get('storeInfo')
  return store?.StoreID === currentStoreID() ? store : undefined
}

/** A store's address for deliveries in one text: the record joins its parts by commas, and so do languages with letters. */
export const deliveryAddressTxt = ({ DeliveryAddress = '' }: Store) => DeliveryAddress
  .split(',')
  .filter(part => part.trim())
  .join(getLanguage().hasWordSpaces ? ',' : '')

/**
 * The record of the current store: at once as the phone knows it, then as the server has it. Other pages find it in the phone's storage.
 */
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
