import { effect, shallowRef, watch } from 'vue'
import { isRestored } from '#model/book.ts'
import { hasEntries } from '#src/runtime/covers.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { answerForGone, forgetGone, gone, isAt, isGone, isRenewed, keepMarked, mark, type Workplace } from '#src/runtime/goneTabs.ts'
import { isPicture, withPictures, withPlaces } from '#src/runtime/keptPictures.ts'
import { drawn, openPage, reLaunch, showPages, stack, type Page, type SavedPage } from '#src/runtime/pages.ts'
import { firstPage, type Url } from '#src/runtime/routes.ts'
import { mayHaveSaved, type Sent } from '#src/runtime/sent.ts'
import { storage } from '#src/runtime/storage.ts'
import { figures, ofPerson, ofPhone } from '#src/runtime/storageKeys.ts'
import { say } from '#src/runtime/translate.ts'
import { copy } from '#src/utils/lists.ts'
import { newID } from '#src/utils/newID.ts'
import { txt } from '#src/utils/written.ts'

/*
 * What people type waits for them in this tab: over a reload, an update of the server, a new sign-in and a change of the store.
 * Nobody else sees it: it goes when somebody else signs in here, when they sign out, and with the tab. Whoever signs in in another tab
 * leaves it waiting for them.
 */

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Whoever works here next has yet to read that the store's data were restored from a backup. */
    isRestored: boolean
  }
}

/** Who works in this tab, in which store, and what he may do there. */
export interface Worker extends Workplace { rights: string }

/** What couldn't be kept. */
type Loss = 'sent' | 'typed' | 'pictures' | 'deleted' | 'restored'

/** All pages that stood open, the one on top last. */
interface KeptPages extends Worker {
  pages: SavedPage[]
  /** What they had handed to one another through the phone's storage. */
  handed: Record<string, string>
  lost?: Loss
}

/**
 * Counts the changes of what pages keep: raise it where a page can't go on with what an earlier build has kept. All pages then
 * begin anew after the update, and whoever had typed something hears of it.
 */
const shape = 3

interface Kept {
  shape: number
  /** The name by which other tabs know this one. */
  tab?: string
  open: KeptPages
  waiting: KeptPages[]
  gone?: Workplace[]
}

const sessionKey = 'vantrel.pages'

/** A page as it was kept until shape 3: its only entry, its delivery, or its bills. */
interface OlderPage {
  entry?: Sent & { name?: string }
  state?: { form?: Sent, forms?: Record<string, Sent & { sent?: object, totalAmount?: number }> }
}

/**
 * What may be saved of it, if something was on its way. A bill had `sent` from a second later on:
 * until then it is one that holds something.
 */
const sentFrom = ({ entry, state }: OlderPage) => {
  if (!state?.forms) return [state?.form ?? entry]
  const bills = Object.values(state.forms)
  return bills.some(bill => bill.sent) ? bills.filter(bill => bill.sent) : bills.filter(bill => bill.totalAmount)
}

/** What was sent had its name in `name` until shape 3, and only the page knew that something was on its way. */
const renamed = (kept: KeptPages) => {
  for (const { begun, saved } of kept.pages) {
    const page: OlderPage = saved
    if (page.entry?.name) page.entry.RequestID = page.entry.name
    if (begun === 'sent') for (const each of sentFrom(page)) if (each) each.isOnItsWay = !each.isUnanswered
  }
  return kept
}

const read = (): Kept | undefined => {
  try {
    const kept: Kept = withPictures(sessionStorage.getItem(sessionKey) ?? '')
    if (!kept.open || kept.shape === shape) return kept.open && kept
    const bring = kept.shape === 2 ? renamed : emptied
    return { ...kept, shape, open: bring(kept.open), waiting: kept.waiting.map(bring) }
  } catch {
    return undefined
  }
}

/** What would be lost with all of them. */
const begunOn = ({ pages }: KeptPages) => (['sent', 'typed'] as const).find(begun => pages.some(page => page.begun === begun))

/** Only the addresses. */
const emptied = (kept: KeptPages): KeptPages => ({
  ...kept, pages: kept.pages.map(({ url }) => ({ url, title: '', saved: {} })), handed: {}, lost: begunOn(kept) ?? kept.lost,
})

/** Without the pictures that were taken but not stored yet. */
const withoutPictures = (kept: KeptPages): KeptPages => {
  let { lost } = kept
  const pages: SavedPage[] = JSON.parse(JSON.stringify(kept.pages, (_key, value) => {
    if (isPicture(value) || Array.isArray(value) && value.some(isPicture)) lost ??= 'pictures'
    return isPicture(value) ? '' : Array.isArray(value) ? value.filter(entry => !isPicture(entry)) : value
  }))
  return { ...kept, pages, lost }
}

const before = read()
const tab = before?.tab ?? newID()
const waiting = shallowRef(before?.waiting ?? [])
gone.value = before?.gone ?? []
const nobody: Worker = { UserID: 0, StoreID: 0, Book: '', rights: '' }
let worker = () => nobody

/** What would be lost with a page. Until it is drawn, that is what was kept of it. */
const begunOf = (page: Page) => {
  if (!page.kept.size) return page.begun
  return mayHaveSaved(page) ? 'sent' : hasEntries(page) ? 'typed' : undefined
}

/** In another tab somebody else may have signed in, or gone on to another store: what lies in the phone's storage by now is his. */
const isPhoneHere = () => {
  const now = storage.get('loginInfo')
  return now !== undefined && isAt(now, worker())
}

/** What stands open. What is finished is saved already: it would be entered twice. */
const openPages = (): KeptPages => ({
  ...worker(),
  handed: isPhoneHere() ? storage.others([...ofPhone, ...ofPerson, ...figures]) : {},
  pages: stack.map(page => ({
    url: page.url,
    title: page.title,
    saved: page.isFinished ? {} : { ...page.saved, ...Object.fromEntries(page.kept) },
    begun: begunOf(page),
  })),
})

/**
 * Keeps all of it for a reload. When it is more than the browser takes, that starts without pictures,
 * at worst from the addresses alone.
 */
export const rememberPages = (open = openPages()) => {
  const attempts = [(kept: KeptPages) => kept, withoutPictures, emptied]
  attempts.some(reduce => {
    try {
      sessionStorage.setItem(sessionKey, withPlaces({
        shape,
        tab,
        open: reduce(open),
        waiting: waiting.value.map(reduce),
        gone: gone.value,
      }))
      return true
    } catch {
      return false
    }
  })
}

const reopened = ({ pages, handed }: KeptPages) => {
  storage.putBack(handed)
  return pages.map(page => openPage(page.url, Object.keys(page.saved).length ? page : undefined))
}

const losses: Record<Loss, string> = txt({
  sent: '上次录入的内容没有保留下来，但可能已保存，重新录入前请先核对',
  typed: '上次录入的内容没有保留下来，请重新录入',
  pictures: '上次添加的图片没有保留下来，请重新添加',
  deleted: '店铺的数据已被删除，之前录入的内容没有保留',
  restored: '数据已从备份恢复，备份之后保存和录入的内容需要重新录入',
})

const tell = async (lost?: Loss) => {
  const person = worker()
  const isNews = storage.take('isRestored')
  // The app may only just be starting.
  await drawn()
  const loss = isNews ? 'restored' : await isGone(person) ? 'sent' : lost
  if (!loss) return
  await showModal({ content: say(losses[loss]), cancel: false })
  forgetGone(person)
}

/** A page can't be drawn with what it kept. */
export const beginAnew = (page: Page) => {
  stack.splice(stack.indexOf(page), 1, openPage(page.url))
  void tell(page.begun)
}

/** Where this tab was before a reload: another tab may have gone on to another store meanwhile. */
export const placeBefore = (UserID: number): Workplace | undefined => before?.open.UserID === UserID ? before.open : undefined

/** Somebody signs in here: what others had typed goes. They hear of it if they come back. */
export const dropOthers = () => {
  const { UserID } = worker()
  waiting.value = waiting.value.map(kept => kept.UserID === UserID ? kept : { ...emptied(kept), pages: [] })
  rememberPages()
}

/** What whoever works here has begun in a store that he left in this tab. */
export const begunElsewhere = () => waiting.value.filter(kept => kept.UserID === worker().UserID).map(begunOn).find(Boolean)

/** Somebody signs out: nothing stays of what he had typed, or nothing of what he had typed in one store. */
export const dropOwn = (StoreID?: number) => {
  const { UserID } = worker()
  waiting.value = waiting.value.filter(kept => kept.UserID !== UserID || StoreID !== undefined && kept.StoreID !== StoreID)
  rememberPages({ ...nobody, pages: [], handed: {} })
}

/** Opens the pages that stood open before a reload, if it led back to them. */
export const reopenPages = (who: () => Worker) => {
  worker = who
  // Builds that kept no mark have shown the data of the last sign-in.
  const open = before && { Book: who().Book, ...before.open }
  if (!open || history.state?.depth !== open.pages.length - 1 || open.pages.at(-1)?.url !== location.hash.slice(1)) {
    if (open?.UserID && begunOn(open)) waiting.value = [...waiting.value, open]
    return false
  }
  const { UserID } = who()
  const isOver = isRenewed(open, who())
  if (!isOver && (!open.UserID || open.UserID === UserID)) {
    stack.push(...reopened(open))
    void tell(open.lost)
  } else {
    // In another tab somebody else has signed in meanwhile, or this person has signed out, or found the store's data deleted.
    stack.push(...open.pages.map(({ url }) => openPage(url)))
    leavePages(firstPage, open)
    if (isOver) returnToPages()
  }
  return true
}

/** Leads away from pages on which nobody can go on as he is: they wait for whoever had opened them. */
export const leavePages = (url: Url, kept?: KeptPages) => {
  const left = kept ?? copy(openPages())
  const others = waiting.value.filter(each => !isAt(each, left))
  if (left.UserID && (begunOn(left) || others.length === waiting.value.length)) waiting.value = [...others, left]
  reLaunch(url)
}

/** What names records that are gone can't go on. */
const ended = (kept: KeptPages, { Book }: Worker): KeptPages => ({
  ...kept,
  pages: [],
  handed: {},
  lost: emptied(kept).lost && (isRestored(Book) ? 'restored' : 'deleted'),
})

/**
 * Opens the pages that wait for whoever goes on in this store, else the home screen. Whose role has changed meanwhile, or who asked
 * for another page, gets back only what he had begun.
 */
export const returnToPages = (asked?: Page) => {
  const now = worker()
  const found = waiting.value.find(each => isAt(each, now))
  waiting.value = waiting.value.filter(each => each !== found)
  const kept = found && isRenewed(found, now) ? ended(found, now) : found
  // The page that stood on top is asked for by a reload of which the browser doesn't tell: one before it had found no network.
  const other = asked?.url === found?.pages.at(-1)?.url ? undefined : asked
  const hasRole = !other && kept?.rights === now.rights
  const pages = kept ? reopened({ ...kept, pages: kept.pages.filter(({ begun }) => begun || hasRole) }) : []
  showPages(hasRole && pages.length ? pages : [other ?? openPage('/pages/index/index'), ...pages])
  void tell(kept?.lost)
}

/** Where something may be saved that this tab still has to tell of. */
const heldHere = (): Workplace[] => [
  ...stack.some(page => begunOf(page) === 'sent') ? [worker()] : [],
  ...waiting.value.filter(kept => begunOn(kept) === 'sent' || kept.lost === 'sent'),
  ...gone.value,
].filter(({ UserID }) => UserID).map(({ UserID, StoreID, Book }) => ({ UserID, StoreID, Book }))

/** A phone may end the app at any time: a second after the last change all of it is kept, and at once that something is on its way. */
export const keepPages = () => {
  if (!before) answerForGone(tab)
  watch(heldHere, held => mark(tab, held), { immediate: true })
  keepMarked(tab, heldHere)
  let due: ReturnType<typeof setTimeout>
  const keep = effect(() => rememberPages(), { scheduler: () => {
    clearTimeout(due)
    due = setTimeout(keep, 1000)
  } })
  watch(
    () => stack.some(({ sent }) => sent?.().some(({ isOnItsWay }) => isOnItsWay)),
    isSending => { if (isSending) rememberPages() },
    { flush: 'sync' },
  )
  addEventListener('pagehide', () => rememberPages())
  document.addEventListener('visibilitychange', () => { if (document.hidden) rememberPages() })
}
