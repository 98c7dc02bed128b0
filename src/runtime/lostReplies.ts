import { shallowRef } from 'vue'
import { dataSetID } from '#model/dataSet.ts'
import { storage } from '#src/runtime/storage.ts'

/*
 * Input is lost with its tab, for example if the user swipes the app away. If it was sent but got no reply, it may still
 * have been saved. The phone remembers that, and the next start tells the user.
 */

/** `Book` is the store's data set that the user was working with. */
export interface UserInStore { UserID: number, StoreID: number, Book?: string }

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Users and stores whose submissions got no reply, by the tab that sent them. */
    unanswered: Record<string, UserInStore[]>
  }
}

/** In milliseconds. How long another tab may take to report, on a slow phone. */
const otherTabsTimeout = 2000

const readUsersWithoutReplyByTab = () => storage.get('unanswered') ?? {}

/** A tab that the phone has put to sleep can't report, but keeps its lock. Over plain http there are no locks. */
const { locks }: Partial<Navigator> = navigator
let isLocked = false
const holdLock = (tab: string) => {
  if (isLocked) return
  isLocked = true
  void locks?.request(tab, () => new Promise(() => {}))
}

/** Remembers on the phone which users, in which stores, are still waiting for a reply to this tab's submissions. */
export const saveUsersWithoutReply = (tab: string, users: UserInStore[]) => {
  if (users.length) holdLock(tab)
  const { [tab]: before = [], ...others } = readUsersWithoutReplyByTab()
  if (JSON.stringify(before) !== JSON.stringify(users)) storage.set('unanswered', users.length ? { ...others, [tab]: users } : others)
}

/**
 * Stores this tab's entry again if it has vanished: two tabs may write at the same time, and a new tab removes the entries
 * of all that seem closed.
 */
export const keepUsersWithoutReplyStored = (tab: string, findUsers: () => UserInStore[]) => {
  const restoreEntry = () => { if (findUsers().length && !readUsersWithoutReplyByTab()[tab]) saveUsersWithoutReply(tab, findUsers()) }
  addEventListener('storage', restoreEntry)
  document.addEventListener('visibilitychange', restoreEntry)
}

/**
 * Users and stores whose submissions got no reply before their tab was closed. At first this includes submissions of open
 * tabs, until these tabs have reported.
 */
export const lostReplies = shallowRef<UserInStore[]>([])
let closedTabsKnown = Promise.resolve()

/** Takes over what closed tabs have left in `unanswered`. Only for a new tab, which has sent nothing yet. */
export const adoptLostRepliesOfClosedTabs = (newTab: string) => {
  const earlierEntries = Object.entries(readUsersWithoutReplyByTab())
  if (!earlierEntries.length) return
  lostReplies.value = earlierEntries.flatMap(([, held]) => held)
  storage.set('unanswered', { [newTab]: lostReplies.value })
  closedTabsKnown = new Promise<void>(done => setTimeout(done, otherTabsTimeout)).then(async () => {
    const locked = (await locks?.query())?.held?.map(({ name }) => name) ?? []
    const openTabs = { ...Object.fromEntries(earlierEntries.filter(([name]) => locked.includes(name))), ...readUsersWithoutReplyByTab() }
    storage.set('unanswered', openTabs)
    lostReplies.value = earlierEntries.filter(([name]) => !openTabs[name]).flatMap(([, held]) => held)
  })
}

export const isSameUserAndStore = (user: UserInStore, { UserID, StoreID }: UserInStore) =>
  user.UserID === UserID && user.StoreID === StoreID

/** Whether the store's data was deleted or restored in the meantime. */
export const isDataReplaced = (before: UserInStore, now: UserInStore) =>
  isSameUserAndStore(before, now) && dataSetID(before.Book) !== dataSetID(now.Book)

/** Whether this user has sent something in this store that may be saved, although its tab was closed without a reply. */
export const hasLostReply = async (user: UserInStore) => {
  await closedTabsKnown
  lostReplies.value = lostReplies.value.filter(each => !isDataReplaced(each, user))
  return lostReplies.value.some(each => isSameUserAndStore(each, user))
}

/** Call this once the user has been told. */
export const forgetLostReplies = (user: UserInStore) => {
  lostReplies.value = lostReplies.value.filter(each => !isSameUserAndStore(each, user))
}
