import { inject, onUnmounted, shallowReactive, toRaw, watch, type Ref } from 'vue'
import { browserHistory } from '#src/runtime/history.ts'
import { currentPage, navigateBack, pageKey, pages, reLaunch, type Page } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'

/**
 * A `question` holds back what is scanned until it is closed; beside it and what else stands `open` there are `work` that nobody is to
 * leave, a way to another page, and entries that would be lost.
 */
type CoverKind = 'question' | 'open' | 'work' | 'way' | 'entries'

interface Cover {
  close: () => void
  kind: CoverKind
  /** Without one it stands over every page. */
  page?: Page
  /** Where the keyboard and screen readers go on meanwhile. */
  panel?: () => HTMLElement | null
}

/** What stands over a page, such as a dialog or a sheet: the back button closes it first. */
const covers = shallowReactive(new Set<Cover>())

/** Lets the back button call `close` instead of leaving the page, until the returned function is called. */
export const interceptBack = (close: () => void, kind: CoverKind, page?: Page, panel?: Cover['panel']) => {
  const cover = { page, close, kind, panel }
  covers.add(cover)
  const [first, ...others] = pages
  if (first && !others.length) browserHistory.guard(first.url)
  return () => { covers.delete(cover) }
}

/** Lets the back button go on to another page where it would leave the app. */
export const useBackTo = (url: Url) => {
  if (pages.length === 1) onUnmounted(interceptBack(() => reLaunch(url), 'way', currentPage()))
}

/** Keeps the back button from leaving the page, until the returned function is called. */
export const blockBackButton = () => {
  let release = () => {}
  const hold = () => { release = interceptBack(hold, 'work', currentPage()) }
  hold()
  return () => release()
}

/** `interceptBack` for a panel that is shown while `open` is true. */
export const useBackToClose = (open: Ref<boolean>, kind: CoverKind = 'open', panel?: Cover['panel']) => {
  const page = inject(pageKey, undefined)
  let uncover: (() => void) | undefined
  const release = () => { uncover?.(); uncover = undefined }
  watch(open, isOpen => {
    release()
    if (isOpen) uncover = interceptBack(() => { open.value = false }, kind, page, panel)
  }, { immediate: true })
  onUnmounted(release)
}

/** What the person sees: what pages below have left open is out of sight. */
const coversInSight = () => [...covers].filter(({ page }) => !page || page === currentPage())

const topCover = () => coversInSight().at(-1)

export const isCovered = () => topCover() !== undefined

/** What takes the person's taps: the page, or what has opened over it. */
export const topLayer = () => coversInSight().findLast(({ kind }) => kind === 'question' || kind === 'open') ?? currentPage()

const openDialogs = () => coversInSight().filter(({ kind }) => kind === 'question')

/** Whether a dialog or a sheet waits for the person. */
export const isDialogOpen = () => openDialogs().length > 0

/**
 * What a dialog or a sheet covers takes no keys: the cursor comes back from there.
 * Tab leads to it, and so does the key of phones for the next field.
 */
export const keepFocusInDialog = () => {
  addEventListener('focusin', ({ target }) => {
    const panel = openDialogs().at(-1)?.panel?.()
    const isBelow = panel && target instanceof Element && target.closest('#app') && !panel.closest('.van-popup')?.contains(target)
    if (isBelow) panel.focus({ preventScroll: true })
  })
}

/** Whether something stands open, or is being saved: a reload would break it off. */
export const isAnythingOpen = () => coversInSight().some(({ kind }) => kind !== 'way' && kind !== 'entries')

/** Whether a page holds entries that would be lost with it. */
export const hasEntries = (page: Page) => [...toRaw(covers)].some(cover => cover.kind === 'entries' && cover.page === page)

/** Closes what covers the page; answers whether something did. */
export const closeCover = () => {
  const cover = topCover()
  if (!cover) return false
  covers.delete(cover)
  cover.close()
  return true
}

/** A page's own back button does what the phone's does. */
export const leavePage = () => { if (!closeCover()) navigateBack() }
