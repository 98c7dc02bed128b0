import { shallowRef } from 'vue'
import { dataSetID } from '#model/dataSet.ts'
import { storage } from '#src/runtime/storage.ts'

/*
 * What people type is lost with its tab, for example if they swipe the app away. If it was sent but got no reply, it may be
 * saved all the same. The phone remembers that, and the next start tells the person.
 */

/** `Book` is the store's data set that the person was working with. */
export interface UserInStore { UserID: number, StoreID: number, Book?: string }

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Users and stores whose submissions got no reply, by the tab that sent them. */
    unanswered: Record<string, UserInStore[]>
  }
}

/** In milliseconds. How long another tab may take to report, on a slow phone. */
const otherTabsTimeout = 2000

const unansweredByTab = () => storage.get('unanswered') ?? {}

/** A tab that the phone has put to sleep can't report, but keeps its lock. Over plain http there are no locks. */
const { locks }: Partial<Navigator> = navigator
let isLocked = false
const lock = (tab: string) => {
  if (isLocked) return
  isLocked = true
  void locks?.request(tab, () => new Promise(() => {}))
}

/** Stores for which users and stores this tab has submissions without a reply. */
export const saveUnanswered = (tab: string, held: UserInStore[]) => {
  if (held.length) lock(tab)
  const { [tab]: before = [], ...others } = unansweredByTab()
  if (JSON.stringify(before) !== JSON.stringify(held)) storage.set('unanswered', held.length ? { ...others, [tab]: held } : others)
}

/**
 * Stores this tab's entry again if it has vanished: two tabs may write at once, and a new tab removes the entries of all
 * that seem closed.
 */
export const keepUnansweredSaved = (tab: string, held: () => UserInStore[]) => {
  const speakUp = () => { if (held().length && !unansweredByTab()[tab]) saveUnanswered(tab, held()) }
  addEventListener('storage', speakUp)
  document.addEventListener('visibilitychange', speakUp)
}

/** Users and stores whose submissions got no reply before their tab was closed. Until all open tabs have reported, theirs are included. */
export const lostReplies = shallowRef<UserInStore[]>([])
let closedTabsKnown = Promise.resolve()

/** Takes over what closed tabs have left in `unanswered`. Only for a new tab, which has sent nothing yet. */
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

/** Whether the store's data were deleted or restored in the meantime. */
export const isDataReplaced = (place: UserInStore, now: UserInStore) =>
  isSameUserAndStore(place, now) && dataSetID(place.Book) !== dataSetID(now.Book)

/** Whether this person has sent something in this store that may be saved, although its tab was closed without a reply. */
export const hasLostReply = async (place: UserInStore) => {
  await closedTabsKnown
  lostReplies.value = lostReplies.value.filter(each => !isDataReplaced(each, place))
  return lostReplies.value.some(each => isSameUserAndStore(each, place))
}

/** Call this once the person has been told. */
export const forgetLostReplies = (place: UserInStore) => {
  lostReplies.value = lostReplies.value.filter(each => !isSameUserAndStore(each, place))
}
