import { shallowRef } from 'vue'
import { bookName } from '#model/book.ts'
import { storage } from '#src/runtime/storage.ts'

/*
 * What people type goes with its tab, as when an app on the home screen is swiped away. That some of it may be saved, since no answer
 * came, the phone keeps in mind: the next start tells whoever had entered it.
 */

/** Whose it is, and in which store, with the mark of the data that it had then. */
export interface Workplace { UserID: number, StoreID: number, Book?: string }

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Where something may be saved that got no answer, by the name of the tab that holds it. */
    unanswered: Record<string, Workplace[]>
  }
}

/** Time enough for another tab to speak up on a slow phone. */
const patience = 2000

const marks = () => storage.get('unanswered') ?? {}

/** Phones put tabs to sleep, which can't speak up any more but keep their locks. Plain http has none. */
const { locks }: Partial<Navigator> = navigator
let isLocked = false
const lock = (tab: string) => {
  if (isLocked) return
  isLocked = true
  void locks?.request(tab, () => new Promise(() => {}))
}

/** Keeps in mind what this tab holds. */
export const mark = (tab: string, held: Workplace[]) => {
  if (held.length) lock(tab)
  const { [tab]: before = [], ...others } = marks()
  if (JSON.stringify(before) !== JSON.stringify(held)) storage.set('unanswered', held.length ? { ...others, [tab]: held } : others)
}

/** Two tabs may write at once, and a new one takes what nobody seems to hold: whoever still holds something says so again. */
export const keepMarked = (tab: string, held: () => Workplace[]) => {
  const speakUp = () => { if (held().length && !marks()[tab]) mark(tab, held()) }
  addEventListener('storage', speakUp)
  document.addEventListener('visibilitychange', speakUp)
}

/** What tabs held that are gone by now. Until the others have spoken up, it is all that any tab holds. */
export const gone = shallowRef<Workplace[]>([])
let known = Promise.resolve()

/** A tab begins without anything kept: it answers from now on for those that are gone. */
export const answerForGone = (tab: string) => {
  const before = Object.entries(marks())
  if (!before.length) return
  gone.value = before.flatMap(([, held]) => held)
  storage.set('unanswered', { [tab]: gone.value })
  known = new Promise<void>(done => setTimeout(done, patience)).then(async () => {
    const locked = (await locks?.query())?.held?.map(({ name }) => name) ?? []
    const there = { ...Object.fromEntries(before.filter(([name]) => locked.includes(name))), ...marks() }
    storage.set('unanswered', there)
    gone.value = before.filter(([name]) => !there[name]).flatMap(([, held]) => held)
  })
}

export const isAt = (place: Workplace, { UserID, StoreID }: Workplace) => place.UserID === UserID && place.StoreID === StoreID

/** Whether the store's data were deleted or restored between two looks at it. */
export const isRenewed = (place: Workplace, now: Workplace) => isAt(place, now) && bookName(place.Book) !== bookName(now.Book)

/** Whether something is gone that this person may have saved in this store. */
export const isGone = async (place: Workplace) => {
  await known
  gone.value = gone.value.filter(each => !isRenewed(each, place))
  return gone.value.some(each => isAt(each, place))
}

/** He has read it. */
export const forgetGone = (place: Workplace) => { gone.value = gone.value.filter(each => !isAt(each, place)) }
