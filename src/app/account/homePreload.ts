import type { StoreSetting } from '#model/store.ts'

/** Data for the home screen that the sign-in has loaded already. */
interface HomePreload {
  setting: StoreSetting
  storeCount: number
}

let homePreload: HomePreload | undefined

/** For the home screen that opens right after the sign-in, so that it doesn't load this data again. It expires after 5 seconds. */
export const setHomePreload = (loaded: HomePreload) => {
  homePreload = loaded
  setTimeout(() => { homePreload = undefined }, 5000)
}

export const takeHomePreload = (StoreID?: number) => {
  const read = homePreload?.setting.StoreID === StoreID ? homePreload : undefined
  homePreload = undefined
  return read
}
