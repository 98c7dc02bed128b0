import { shallowRef } from 'vue'
import { dataSetID } from '#model/dataSet.ts'
import { storage } from '#src/runtime/storage.ts'

/*
 * What people type goes with its tab, as when an app on the home screen is swiped away. That some of it may be saved, since no answer
 * came, the phone keeps in mind: the next start tells whoever had entered it.
 */

/** Whose it is, and in which store, with the mark of the data that it had then. */
export interface UserInStore { UserID: number, StoreID: number, Book?: string }

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Where something may be saved that got no answer, by the name of the tab that holds it. */
    unanswered: Record<string, UserInStore[]>
  }
}

/** Time enough for another tab to speak up on a slow phone. */
const otherTabsTimeout = 2000

const unansweredByTab = () => storage.get('unanswered') ?? {}

/** Phones put tabs to sleep, which can't speak up any more but keep their locks. Plain http has none. */
const { locks }: Partial<Navigator> = navigator
let isLocked = false
const lock = (tab: string) => {
  if (isLocked) return
  isLocked = true
  void locks?.request(tab, () => new Promise(() => {}))
}

/** Keeps in mind what this tab holds. */
export const saveUnanswered = (tab: string, held: UserInStore[]) => {
  if (held.length) lock(tab)
  const { [tab]: before = [], ...others } = unansweredByTab()
  if (JSON.stringify(before) !== JSON.stringify(held)) storage.set('unanswered', held.length ? { ...others, [tab]: held } : others)
}

/** Two tabs may write at once, and a new one takes what nobody seems to hold: whoever still holds something says so again. */
export const keepUnansweredSaved = (tab: string, held: () => UserInStore[]) => {
  const speakUp = () => { if (held().length && !unansweredByTab()[tab]) saveUnanswered(tab, held()) }
  addEventListener('storage', speakUp)
  document.addEventListener('visibilitychange', speakUp)
}

/** What tabs held that are gone by now. Until the others have spoken up, it is all that any tab holds. */
export const lostReplies = shallowRef<UserInStore[]>([])
let closedTabsKnown = Promise.resolve()

/** A tab begins without anything kept: it answers from now on for those that are gone. */
export const adoptClosedTabs = (tab: string) => {
  const before = Object.entries(unansweredByTab())
  if (!before.length) return
  lostReplies.value = before.flatMap(([, held]) => held)
  storage.set('unanswered', { [tab]: lostReplies.value })
  closedTabsKnown = new Promise<void>(done => setTimeout(done, otherTabsTimeout)).then(async () => {
    const locked = (await locks?.query())?.held?.map(({ name }) => name) ?? []
    const there = { ...Object.fromEntries(before.filter(([name]) => locked.includes(name))), ...unansweredByTab() }
    storage.set('unanswered', there)
    lostReplies.value = before.filter(([name]) => !there[name]).flatMap(([, held]) => held)
  })
}

export const isSameUserAndStore = (place: UserInStore, { UserID, StoreID }: UserInStore) =>
  place.UserID === UserID && place.StoreID === StoreID

/** Whether the store's data were deleted or restored between two looks at it. */
export const isDataReplaced = (place: UserInStore, now: UserInStore) =>
  isSameUserAndStore(place, now) && dataSetID(place.Book) !== dataSetID(now.Book)

/** Whether something is gone that this person may have saved in this store. */
export const hasLostReply = async (place: UserInStore) => {
  await closedTabsKnown
  lostReplies.value = lostReplies.value.filter(each => !isDataReplaced(each, place))
  return lostReplies.value.some(each => isSameUserAndStore(each, place))
}

/** He has read it. */
export const forgetLostReplies = (place: UserInStore) => {
  lostReplies.value = lostReplies.value.filter(each => !isSameUserAndStore(each, place))
}
