import type { StoreSetting } from '#model/store.ts'

/** What a sign-in has read on the way to the home screen, beside the person's rights. */
interface Arrival {
  setting: StoreSetting
  storeCount: number
}

let arrival: Arrival | undefined

/** The home screen that opens now doesn't ask for it again. */
export const arriveWith = (read: Arrival) => {
  arrival = read
  setTimeout(() => { arrival = undefined }, 5000)
}

export const takeArrival = (StoreID?: number) => {
  const read = arrival?.setting.StoreID === StoreID ? arrival : undefined
  arrival = undefined
  return read
}
