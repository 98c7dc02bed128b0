import type { StoreSetting } from '#model/store.ts'

/** What a sign-in has read on the way to the home screen, beside the person's rights. */
interface HomePreload {
  setting: StoreSetting
  storeCount: number
}

let homePreload: HomePreload | undefined

/** The home screen that opens now doesn't ask for it again. */
export const setHomePreload = (read: HomePreload) => {
  homePreload = read
  setTimeout(() => { homePreload = undefined }, 5000)
}

export const takeHomePreload = (StoreID?: number) => {
  const read = homePreload?.setting.StoreID === StoreID ? homePreload : undefined
  homePreload = undefined
  return read
}
