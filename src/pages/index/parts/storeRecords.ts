import { reactive } from 'vue'
import type { Store, StoreConfig, StoreSetting } from '#model/store.ts'
import { takeHomePreload } from '#src/app/account/homePreload.ts'
import { fetchWarehouses } from '#src/app/document/warehouses.ts'
import { updataRolejudge } from '#src/app/rights.ts'
import { fetchForCurrentStore, currentStoreID, readStoreConfig } from '#src/app/storeInfo.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { httpStore } from '#src/datas/store.ts'
import { httpSystem } from '#src/datas/system.ts'
import { afterPaint, useAutoRefresh } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'

/** Reads the lists that other pages take from the storage. */
const preloadLists = async () => {
  void httpStore.getSettleacCounts(true)
  void httpSystem.expressCompanys()
  await fetchWarehouses()
}

interface StoreRecords {
  /** How many stores the user can open. 0 = not read yet. */
  storeCount: number
  storeInfo?: Store
  storeSetting?: StoreSetting
  storeConfig?: StoreConfig
}

/** The records of the store itself. The home screen reads them and keeps them in the storage for all pages. */
export const useStoreInfoAndSettings = () => {
  /** What the sign-in has already read of these records. Only the first refresh uses it. */
  let homePreload = takeHomePreload(currentStoreID())
  const kept = homePreload?.setting ?? storage.get('storeSetting')
  const records = reactive<StoreRecords>({
    storeCount: homePreload?.storeCount ?? 0,
    storeSetting: kept?.StoreID === currentStoreID() ? kept : undefined,
    storeConfig: storage.get('storeConfig'),
  })

  const readStore = async (givenSetting?: StoreSetting) => {
    const setting = givenSetting ?? await fetchForCurrentStore(httpStore.getStoreSetting())
    if (!setting || setting.StoreID !== currentStoreID()) return
    storage.set('storeSetting', setting)
    records.storeSetting = setting
    const info = await fetchForCurrentStore(httpStore.getStoreInfo(setting.StoreID))
    if (!info) return
    storage.set('storeInfo', info)
    records.storeInfo = info
  }

  const readConfig = async () => { records.storeConfig = await readStoreConfig() ?? records.storeConfig }

  const readMemberSetting = async () => {
    DataConfig.MemberSetting = await fetchForCurrentStore(httpCustomer.memberSettingList()) ?? DataConfig.MemberSetting
  }

  const readStoreCount = async () => {
    records.storeCount = (await httpStore.getStoreList()).Data?.length ?? 0
  }

  // Preload the lists and count the stores only once, not with every refresh.
  void afterPaint().then(() => {
    void preloadLists()
    if (!records.storeCount) void readStoreCount()
  })
  useAutoRefresh(async () => {
    const preloadedSetting = homePreload?.setting
    homePreload = undefined
    await afterPaint()
    if (!preloadedSetting) void updataRolejudge()
    void readStore(preloadedSetting)
    void readConfig()
    void readMemberSetting()
  })
  return records
}
