import { effect, shallowRef, watch } from 'vue'
import { isRestoredDataSet } from '#model/dataSet.ts'
import { hasEntries } from '#src/runtime/backButton.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { adoptLostRepliesOfClosedTabs, forgetLostReplies, lostReplies, isSameUserAndStore, hasLostReply, isDataReplaced, keepUsersWithoutReplyStored, saveUsersWithoutReply, type UserInStore } from '#src/runtime/lostReplies.ts'
import { isPicture, parseWithStoredPictures, storePicturesAndStringify } from '#src/runtime/pictureStorage.ts'
import { afterPaint, createPage, reLaunch, replaceAllPages, stack, type Page, type SavedPage } from '#src/runtime/pages.ts'
import { firstPage, type Url } from '#src/runtime/routes.ts'
import { hasUncertainSubmission, type Submission } from '#src/runtime/submission.ts'
import { storage } from '#src/runtime/storage.ts'
import { balanceKeys, userKeys, phoneKeys } from '#src/runtime/storageKeys.ts'
import { translate } from '#src/runtime/translate.ts'
import { copy } from '#src/utils/lists.ts'
import { newID } from '#src/utils/newID.ts'
import { txt } from '#src/utils/txt.ts'

/*
 * Input is stored in this tab. It survives a reload, an update of the server, a new sign-in and a switch to another store.
 * Only the user who typed it gets it back. It is deleted when they sign out, when another user signs in here, and with the
 * tab. If another user signs in in another tab, it stays here until its owner comes back.
 */

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The next user has to be told that the store's data was restored from a backup. */
    isRestored: boolean
  }
}

/** The signed-in user of this tab, with their store and their rights there. */
export interface TabOwner extends UserInStore { rights: string }

/** Kinds of lost input, for which `lossTexts` has the messages. */
type Loss = 'sent' | 'typed' | 'pictures' | 'deleted' | 'restored'

/** All pages that one user had open in one store, the current one last. */
interface KeptPages extends TabOwner {
  pages: SavedPage[]
  /** Data that these pages have passed to each other through the phone's storage. */
  handed: Record<string, string>
  lost?: Loss
}

/**
 * Version of the stored state. Raise it if a page can't use the state that an older release has stored. After the update all
 * pages then open without their state, and users who had unsaved input are told.
 */
const formatVersion = 3

interface TabState {
  shape: number
  /** The id by which other tabs know this one. */
  tab?: string
  open: KeptPages
  waiting: KeptPages[]
  gone?: UserInStore[]
}

const sessionKey = 'vantrel.pages'

/** A page's state as stored before version 3, with its only form, its delivery, or the documents of the billing page. */
interface OlderPage {
  entry?: Submission & { name?: string }
  state?: { form?: Submission, forms?: Record<string, Submission & { sent?: object, totalAmount?: number }> }
}

/**
 * Returns the submissions that may be saved, of a page that was sending something. On the billing page, `sent` was only
 * stored a second after a form was sent. If it is missing, each form with an amount may be the one.
 */
const findMaybeSavedSubmissions = ({ entry, state }: OlderPage) => {
  if (!state?.forms) return [state?.form ?? entry]
  const bills = Object.values(state.forms)
  return bills.some(bill => bill.sent) ? bills.filter(bill => bill.sent) : bills.filter(bill => bill.totalAmount)
}

/** Before version 3 the id of a submission was in `name`, and only the page stored that something was being sent. */
const upgradeFromVersion2 = (kept: KeptPages) => {
  for (const { begun, saved } of kept.pages) {
    const page: OlderPage = saved
    if (page.entry?.name) page.entry.RequestID = page.entry.name
    if (begun === 'sent') for (const each of findMaybeSavedSubmissions(page)) if (each) each.isOnItsWay = !each.isUnanswered
  }
  return kept
}

const readTabState = (): TabState | undefined => {
  try {
    const kept: TabState = parseWithStoredPictures(sessionStorage.getItem(sessionKey) ?? '')
    if (!kept.open || kept.shape === formatVersion) return kept.open && kept
    const upgrade = kept.shape === 2 ? upgradeFromVersion2 : withUrlsOnly
    return { ...kept, shape: formatVersion, open: upgrade(kept.open), waiting: kept.waiting.map(upgrade) }
  } catch {
    return undefined
  }
}

/** `sent` if something on these pages may be saved already, otherwise `typed` if there is input. */
const findUnsavedInputStateOfAll = ({ pages }: KeptPages) => (['sent', 'typed'] as const).find(begun => pages.some(page => page.begun === begun))

/** Drops the state of all pages, and notes whether input is lost. */
const withUrlsOnly = (kept: KeptPages): KeptPages => ({
  ...kept, pages: kept.pages.map(({ url }) => ({ url, title: '', saved: {} })), handed: {}, lost: findUnsavedInputStateOfAll(kept) ?? kept.lost,
})

/** Drops the pictures that are not on the server yet, and notes their loss. */
const withoutPictures = (kept: KeptPages): KeptPages => {
  let { lost } = kept
  const pages: SavedPage[] = JSON.parse(JSON.stringify(kept.pages, (_key, value) => {
    if (isPicture(value) || Array.isArray(value) && value.some(isPicture)) lost ??= 'pictures'
    return isPicture(value) ? '' : Array.isArray(value) ? value.filter(entry => !isPicture(entry)) : value
  }))
  return { ...kept, pages, lost }
}

const storedTab = readTabState()
const tabID = storedTab?.tab ?? newID()
const waitingPages = shallowRef(storedTab?.waiting ?? [])
lostReplies.value = storedTab?.gone ?? []
const nobody: TabOwner = { UserID: 0, StoreID: 0, Book: '', rights: '' }
let tabOwner = () => nobody

/** Input that would be lost with the page. Until the page is drawn after a reload, its stored value counts. */
const findUnsavedInputState = (page: Page) => {
  if (!page.kept.size) return page.begun
  return hasUncertainSubmission(page) ? 'sent' : hasEntries(page) ? 'typed' : undefined
}

/**
 * False if another tab has signed in someone else or switched to another store. Then the data in the phone's storage isn't
 * this tab's, and must not be stored with its pages.
 */
const isTabOwnerSignedIn = () => {
  const now = storage.get('loginInfo')
  return now !== undefined && isSameUserAndStore(now, tabOwner())
}

/**
 * The open pages with their state. A finished page is stored without its state: everything is saved already, and users would
 * save it again.
 */
const collectOpenPages = (): KeptPages => ({
  ...tabOwner(),
  handed: isTabOwnerSignedIn() ? storage.allExcept([...phoneKeys, ...userKeys, ...balanceKeys]) : {},
  pages: stack.map(page => ({
    url: page.url,
    title: page.title,
    saved: page.isFinished ? {} : { ...page.saved, ...Object.fromEntries(page.kept) },
    begun: findUnsavedInputState(page),
  })),
})

/**
 * Stores the pages for a reload. If the browser has too little space, they are stored without pictures, or at worst only
 * with their URLs.
 */
export const savePages = (open = collectOpenPages()) => {
  const attempts = [(kept: KeptPages) => kept, withoutPictures, withUrlsOnly]
  attempts.some(reduce => {
    try {
      sessionStorage.setItem(sessionKey, storePicturesAndStringify({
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

const recreatePages = ({ pages, handed }: KeptPages) => {
  storage.putBack(handed)
  return pages.map(page => createPage(page.url, Object.keys(page.saved).length ? page : undefined))
}

const lossTexts: Record<Loss, string> = txt({
  sent: '上次录入的内容没有保留下来，但可能已保存，重新录入前请先核对',
  typed: '上次录入的内容没有保留下来，请重新录入',
  pictures: '上次添加的图片没有保留下来，请重新添加',
  deleted: '店铺的数据已被删除，之前录入的内容没有保留',
  restored: '数据已从备份恢复，备份之后保存和录入的内容需要重新录入',
})

const showLostInputMessage = async (lost?: Loss) => {
  const person = tabOwner()
  const isNews = storage.take('isRestored')
  // If the app is just starting, its page has to appear before the message.
  await afterPaint()
  const loss = isNews ? 'restored' : await hasLostReply(person) ? 'sent' : lost
  if (!loss) return
  await showModal({ content: translate(lossTexts[loss]), cancel: false })
  forgetLostReplies(person)
}

/** For a page that can't be drawn with its stored state. */
export const reopenWithoutState = (page: Page) => {
  stack.splice(stack.indexOf(page), 1, createPage(page.url))
  void showLostInputMessage(page.begun)
}

/** The store that this tab showed before the reload. Another tab may have switched to another store since. */
export const findStoreBeforeReload = (UserID: number): UserInStore | undefined =>
  storedTab?.open.UserID === UserID ? storedTab.open : undefined

/** When a user signs in, this deletes what others have entered in this tab. They are told if they come back. */
export const dropPagesOfOtherUsers = () => {
  const { UserID } = tabOwner()
  waitingPages.value = waitingPages.value.map(kept => kept.UserID === UserID ? kept : { ...withUrlsOnly(kept), pages: [] })
  savePages()
}

/**
 * Tells whether the signed-in user has left input behind in another store, in this tab: `sent` if it may be saved already,
 * `typed` if it was not sent, `undefined` if there is none.
 */
export const findUnsavedInputInOtherStores = () =>
  waitingPages.value.filter(kept => kept.UserID === tabOwner().UserID).map(findUnsavedInputStateOfAll).find(Boolean)

/** When a user signs out, this deletes what they have entered in this tab, in all stores or only in one. */
export const dropPagesOfCurrentUser = (StoreID?: number) => {
  const { UserID } = tabOwner()
  waitingPages.value = waitingPages.value.filter(kept => kept.UserID !== UserID || StoreID !== undefined && kept.StoreID !== StoreID)
  savePages({ ...nobody, pages: [], handed: {} })
}

/** Opens the pages that were open before a reload. Returns false if the browser's history or URL doesn't fit them. */
export const reopenPagesAfterReload = (getOwner: () => TabOwner): boolean => {
  tabOwner = getOwner
  // Older releases stored no `Book` (the id of the store's data set), so use that of the last sign-in.
  const open = storedTab && { Book: getOwner().Book, ...storedTab.open }
  if (!open || history.state?.depth !== open.pages.length - 1 || open.pages.at(-1)?.url !== location.hash.slice(1)) {
    if (open?.UserID && findUnsavedInputStateOfAll(open)) waitingPages.value = [...waitingPages.value, open]
    return false
  }
  const { UserID } = getOwner()
  const isReplaced = isDataReplaced(open, getOwner())
  if (!isReplaced && (!open.UserID || open.UserID === UserID)) {
    stack.push(...recreatePages(open))
    void showLostInputMessage(open.lost)
  } else {
    // Another user has signed in in another tab, or this user has signed out or has found the store's data deleted. So
    // the pages are put aside, and the sign-in page opens.
    stack.push(...open.pages.map(({ url }) => createPage(url)))
    storeAndReplaceAllPages(firstPage, open)
    if (isReplaced) reopenPagesOfCurrentUser()
  }
  return true
}

/**
 * Replaces all pages by `url`, because they can't be used with the current sign-in. They are stored until the user who had
 * opened them comes back.
 */
export const storeAndReplaceAllPages = (url: Url, pagesToStore?: KeptPages) => {
  const closedPages = pagesToStore ?? copy(collectOpenPages())
  const others = waitingPages.value.filter(each => !isSameUserAndStore(each, closedPages))
  if (closedPages.UserID && (findUnsavedInputStateOfAll(closedPages) || others.length === waitingPages.value.length)) {
    waitingPages.value = [...others, closedPages]
  }
  reLaunch(url)
}

/** After the store's data was deleted or restored, stored pages may name records that no longer exist. So they are not opened again. */
const withoutPagesOfReplacedData = (kept: KeptPages, { Book }: TabOwner): KeptPages => ({
  ...kept,
  pages: [],
  handed: {},
  lost: withUrlsOnly(kept).lost && (isRestoredDataSet(Book) ? 'restored' : 'deleted'),
})

/**
 * Opens the pages that were stored for this user in this store, otherwise the home screen. If the user's rights have changed,
 * or they asked for another page, only pages with unsaved input come back.
 */
export const reopenPagesOfCurrentUser = (requestedPage?: Page) => {
  const now = tabOwner()
  const found = waitingPages.value.find(each => isSameUserAndStore(each, now))
  waitingPages.value = waitingPages.value.filter(each => each !== found)
  const kept = found && isDataReplaced(found, now) ? withoutPagesOfReplacedData(found, now) : found
  // After a reload that found no network, the browser doesn't report the next reload as one. Then the user only seems to
  // ask for the page that was on top. So if that page is requested, all pages come back.
  const otherPage = requestedPage?.url === found?.pages.at(-1)?.url ? undefined : requestedPage
  const hasRole = !otherPage && kept?.rights === now.rights
  const pages = kept ? recreatePages({ ...kept, pages: kept.pages.filter(({ begun }) => begun || hasRole) }) : []
  replaceAllPages(hasRole && pages.length ? pages : [otherPage ?? createPage('/pages/index/index'), ...pages])
  void showLostInputMessage(kept?.lost)
}

/** Users and stores with submissions that got no reply, as long as this tab has not told the user. */
const findUsersWithoutReply = (): UserInStore[] => [
  ...stack.some(page => findUnsavedInputState(page) === 'sent') ? [tabOwner()] : [],
  ...waitingPages.value.filter(kept => findUnsavedInputStateOfAll(kept) === 'sent' || kept.lost === 'sent'),
  ...lostReplies.value,
].filter(({ UserID }) => UserID).map(({ UserID, StoreID, Book }) => ({ UserID, StoreID, Book }))

/** Stores all pages one second after the last change, and immediately when something is being sent: a phone may end the app at any time. */
export const startSavingPages = () => {
  if (!storedTab) adoptLostRepliesOfClosedTabs(tabID)
  watch(findUsersWithoutReply, held => saveUsersWithoutReply(tabID, held), { immediate: true })
  keepUsersWithoutReplyStored(tabID, findUsersWithoutReply)
  let timer: ReturnType<typeof setTimeout>
  const keep = effect(() => savePages(), { scheduler: () => {
    clearTimeout(timer)
    timer = setTimeout(keep, 1000)
  } })
  watch(
    () => stack.some(({ sent }) => sent?.().some(({ isOnItsWay }) => isOnItsWay)),
    isSending => { if (isSending) savePages() },
    { flush: 'sync' },
  )
  addEventListener('pagehide', () => savePages())
  document.addEventListener('visibilitychange', () => { if (document.hidden) savePages() })
}
