import { effect, shallowRef, watch } from 'vue'
import { isRestoredDataSet } from '#model/dataSet.ts'
import { hasEntries } from '#src/runtime/backButton.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { adoptClosedTabs, forgetLostReplies, lostReplies, isSameUserAndStore, hasLostReply, isDataReplaced, keepUnansweredSaved, saveUnanswered, type UserInStore } from '#src/runtime/lostReplies.ts'
import { isPicture, parseWithPictures, stringifyWithoutPictures } from '#src/runtime/pictureStorage.ts'
import { afterPaint, openPage, reLaunch, replaceAllPages, stack, type Page, type SavedPage } from '#src/runtime/pages.ts'
import { firstPage, type Url } from '#src/runtime/routes.ts'
import { hasUncertainSubmission, type Submission } from '#src/runtime/submission.ts'
import { storage } from '#src/runtime/storage.ts'
import { balanceKeys, userKeys, phoneKeys } from '#src/runtime/storageKeys.ts'
import { translate } from '#src/runtime/translate.ts'
import { copy } from '#src/utils/lists.ts'
import { newID } from '#src/utils/newID.ts'
import { txt } from '#src/utils/txt.ts'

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
export interface TabOwner extends UserInStore { rights: string }

/** What couldn't be kept. */
type Loss = 'sent' | 'typed' | 'pictures' | 'deleted' | 'restored'

/** All pages that stood open, the one on top last. */
interface KeptPages extends TabOwner {
  pages: SavedPage[]
  /** What they had handed to one another through the phone's storage. */
  handed: Record<string, string>
  lost?: Loss
}

/**
 * Counts the changes of what pages keep: raise it where a page can't go on with what an earlier build has kept. All pages then
 * begin anew after the update, and whoever had typed something hears of it.
 */
const formatVersion = 3

interface StoredTab {
  shape: number
  /** The name by which other tabs know this one. */
  tab?: string
  open: KeptPages
  waiting: KeptPages[]
  gone?: UserInStore[]
}

const sessionKey = 'vantrel.pages'

/** A page as it was kept until shape 3: its only entry, its delivery, or its bills. */
interface OlderPage {
  entry?: Submission & { name?: string }
  state?: { form?: Submission, forms?: Record<string, Submission & { sent?: object, totalAmount?: number }> }
}

/**
 * What may be saved of it, if something was on its way. A bill had `sent` from a second later on:
 * until then it is one that holds something.
 */
const submissionsIn = ({ entry, state }: OlderPage) => {
  if (!state?.forms) return [state?.form ?? entry]
  const bills = Object.values(state.forms)
  return bills.some(bill => bill.sent) ? bills.filter(bill => bill.sent) : bills.filter(bill => bill.totalAmount)
}

/** What was sent had its name in `name` until shape 3, and only the page knew that something was on its way. */
const upgradeFromShape2 = (kept: KeptPages) => {
  for (const { begun, saved } of kept.pages) {
    const page: OlderPage = saved
    if (page.entry?.name) page.entry.RequestID = page.entry.name
    if (begun === 'sent') for (const each of submissionsIn(page)) if (each) each.isOnItsWay = !each.isUnanswered
  }
  return kept
}

const readStoredTab = (): StoredTab | undefined => {
  try {
    const kept: StoredTab = parseWithPictures(sessionStorage.getItem(sessionKey) ?? '')
    if (!kept.open || kept.shape === formatVersion) return kept.open && kept
    const bring = kept.shape === 2 ? upgradeFromShape2 : withUrlsOnly
    return { ...kept, shape: formatVersion, open: bring(kept.open), waiting: kept.waiting.map(bring) }
  } catch {
    return undefined
  }
}

/** What would be lost with all of them. */
const possibleLossOfAll = ({ pages }: KeptPages) => (['sent', 'typed'] as const).find(begun => pages.some(page => page.begun === begun))

/** Only the addresses. */
const withUrlsOnly = (kept: KeptPages): KeptPages => ({
  ...kept, pages: kept.pages.map(({ url }) => ({ url, title: '', saved: {} })), handed: {}, lost: possibleLossOfAll(kept) ?? kept.lost,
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

const storedTab = readStoredTab()
const tabID = storedTab?.tab ?? newID()
const waitingPages = shallowRef(storedTab?.waiting ?? [])
lostReplies.value = storedTab?.gone ?? []
const nobody: TabOwner = { UserID: 0, StoreID: 0, Book: '', rights: '' }
let tabOwner = () => nobody

/** What would be lost with a page. Until it is drawn, that is what was kept of it. */
const possibleLoss = (page: Page) => {
  if (!page.kept.size) return page.begun
  return hasUncertainSubmission(page) ? 'sent' : hasEntries(page) ? 'typed' : undefined
}

/** In another tab somebody else may have signed in, or gone on to another store: what lies in the phone's storage by now is his. */
const ownsPhoneStorage = () => {
  const now = storage.get('loginInfo')
  return now !== undefined && isSameUserAndStore(now, tabOwner())
}

/** What stands open. What is finished is saved already: it would be entered twice. */
const openPages = (): KeptPages => ({
  ...tabOwner(),
  handed: ownsPhoneStorage() ? storage.allExcept([...phoneKeys, ...userKeys, ...balanceKeys]) : {},
  pages: stack.map(page => ({
    url: page.url,
    title: page.title,
    saved: page.isFinished ? {} : { ...page.saved, ...Object.fromEntries(page.kept) },
    begun: possibleLoss(page),
  })),
})

/**
 * Keeps all of it for a reload. When it is more than the browser takes, that starts without pictures,
 * at worst from the addresses alone.
 */
export const savePages = (open = openPages()) => {
  const attempts = [(kept: KeptPages) => kept, withoutPictures, withUrlsOnly]
  attempts.some(reduce => {
    try {
      sessionStorage.setItem(sessionKey, stringifyWithoutPictures({
        shape: formatVersion,
        tab: tabID,
        open: reduce(open),
        waiting: waitingPages.value.map(reduce),
        gone: lostReplies.value,
      }))
      return true
    } catch {
      return false
    }
  })
}

const restorePages = ({ pages, handed }: KeptPages) => {
  storage.putBack(handed)
  return pages.map(page => openPage(page.url, Object.keys(page.saved).length ? page : undefined))
}

const lossTexts: Record<Loss, string> = txt({
  sent: '上次录入的内容没有保留下来，但可能已保存，重新录入前请先核对',
  typed: '上次录入的内容没有保留下来，请重新录入',
  pictures: '上次添加的图片没有保留下来，请重新添加',
  deleted: '店铺的数据已被删除，之前录入的内容没有保留',
  restored: '数据已从备份恢复，备份之后保存和录入的内容需要重新录入',
})

const tellLoss = async (lost?: Loss) => {
  const person = tabOwner()
  const isNews = storage.take('isRestored')
  // The app may only just be starting.
  await afterPaint()
  const loss = isNews ? 'restored' : await hasLostReply(person) ? 'sent' : lost
  if (!loss) return
  await showModal({ content: translate(lossTexts[loss]), cancel: false })
  forgetLostReplies(person)
}

/** A page can't be drawn with what it kept. */
export const reopenWithoutState = (page: Page) => {
  stack.splice(stack.indexOf(page), 1, openPage(page.url))
  void tellLoss(page.begun)
}

/** Where this tab was before a reload: another tab may have gone on to another store meanwhile. */
export const storeBeforeReload = (UserID: number): UserInStore | undefined => storedTab?.open.UserID === UserID ? storedTab.open : undefined

/** Somebody signs in here: what others had typed goes. They hear of it if they come back. */
export const dropPagesOfOthers = () => {
  const { UserID } = tabOwner()
  waitingPages.value = waitingPages.value.map(kept => kept.UserID === UserID ? kept : { ...withUrlsOnly(kept), pages: [] })
  savePages()
}

/** What whoever works here has begun in a store that he left in this tab. */
export const possibleLossInOtherStores = () =>
  waitingPages.value.filter(kept => kept.UserID === tabOwner().UserID).map(possibleLossOfAll).find(Boolean)

/** Somebody signs out: nothing stays of what he had typed, or nothing of what he had typed in one store. */
export const dropOwnPages = (StoreID?: number) => {
  const { UserID } = tabOwner()
  waitingPages.value = waitingPages.value.filter(kept => kept.UserID !== UserID || StoreID !== undefined && kept.StoreID !== StoreID)
  savePages({ ...nobody, pages: [], handed: {} })
}

/** Opens the pages that stood open before a reload, if it led back to them. */
export const reopenPages = (who: () => TabOwner) => {
  tabOwner = who
  // Builds that kept no mark have shown the data of the last sign-in.
  const open = storedTab && { Book: who().Book, ...storedTab.open }
  if (!open || history.state?.depth !== open.pages.length - 1 || open.pages.at(-1)?.url !== location.hash.slice(1)) {
    if (open?.UserID && possibleLossOfAll(open)) waitingPages.value = [...waitingPages.value, open]
    return false
  }
  const { UserID } = who()
  const isOver = isDataReplaced(open, who())
  if (!isOver && (!open.UserID || open.UserID === UserID)) {
    stack.push(...restorePages(open))
    void tellLoss(open.lost)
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
  const others = waitingPages.value.filter(each => !isSameUserAndStore(each, left))
  if (left.UserID && (possibleLossOfAll(left) || others.length === waitingPages.value.length)) waitingPages.value = [...others, left]
  reLaunch(url)
}

/** What names records that are gone can't go on. */
const withoutReplacedData = (kept: KeptPages, { Book }: TabOwner): KeptPages => ({
  ...kept,
  pages: [],
  handed: {},
  lost: withUrlsOnly(kept).lost && (isRestoredDataSet(Book) ? 'restored' : 'deleted'),
})

/**
 * Opens the pages that wait for whoever goes on in this store, else the home screen. Whose role has changed meanwhile, or who asked
 * for another page, gets back only what he had begun.
 */
export const returnToPages = (asked?: Page) => {
  const now = tabOwner()
  const found = waitingPages.value.find(each => isSameUserAndStore(each, now))
  waitingPages.value = waitingPages.value.filter(each => each !== found)
  const kept = found && isDataReplaced(found, now) ? withoutReplacedData(found, now) : found
  // The page that stood on top is asked for by a reload of which the browser doesn't tell: one before it had found no network.
  const other = asked?.url === found?.pages.at(-1)?.url ? undefined : asked
  const hasRole = !other && kept?.rights === now.rights
  const pages = kept ? restorePages({ ...kept, pages: kept.pages.filter(({ begun }) => begun || hasRole) }) : []
  replaceAllPages(hasRole && pages.length ? pages : [other ?? openPage('/pages/index/index'), ...pages])
  void tellLoss(kept?.lost)
}

/** Where something may be saved that this tab still has to tell of. */
const unansweredHere = (): UserInStore[] => [
  ...stack.some(page => possibleLoss(page) === 'sent') ? [tabOwner()] : [],
  ...waitingPages.value.filter(kept => possibleLossOfAll(kept) === 'sent' || kept.lost === 'sent'),
  ...lostReplies.value,
].filter(({ UserID }) => UserID).map(({ UserID, StoreID, Book }) => ({ UserID, StoreID, Book }))

/** A phone may end the app at any time: a second after the last change all of it is kept, and at once that something is on its way. */
export const startSavingPages = () => {
  if (!storedTab) adoptClosedTabs(tabID)
  watch(unansweredHere, held => saveUnanswered(tabID, held), { immediate: true })
  keepUnansweredSaved(tabID, unansweredHere)
  let due: ReturnType<typeof setTimeout>
  const keep = effect(() => savePages(), { scheduler: () => {
    clearTimeout(due)
    due = setTimeout(keep, 1000)
  } })
  watch(
    () => stack.some(({ sent }) => sent?.().some(({ isOnItsWay }) => isOnItsWay)),
    isSending => { if (isSending) savePages() },
    { flush: 'sync' },
  )
  addEventListener('pagehide', () => savePages())
  document.addEventListener('visibilitychange', () => { if (document.hidden) savePages() })
}
