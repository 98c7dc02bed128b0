import { shallowRef } from 'vue'
import type { Store } from '#model/store.ts'
import { getLanguage } from '#src/app/language.ts'
import { httpStore } from '#src/datas/store.ts'
import { drawn, keepFresh } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'

const stored = () => {
  const store = storage.get('storeInfo')
  return store?.StoreID === storage.get('loginInfo')?.StoreID ? store : undefined
}

/** A store's address for deliveries in one text: the record joins its parts by commas, and so do languages with letters. */
export const deliveryTxt = ({ DeliveryAddress = '' }: Store) => DeliveryAddress.split(',').filter(part => part.trim()).join(getLanguage().spaced ? ',' : '')

/** The record of the current store: at once as the phone knows it, then as the server has it. Other pages find it in the phone's storage. */
export const useStoreInfo = () => {
  const store = shallowRef(stored())
  keepFresh(async () => {
    store.value = stored()
    await drawn()
    const StoreID = storage.get('loginInfo')?.StoreID
    if (!StoreID) return
    const { ret, Data } = await httpStore.getStoreInfo(StoreID)
    if (ret !== 200 || !Data) return
    storage.set('storeInfo', Data)
    store.value = Data
  })
  return store
}
