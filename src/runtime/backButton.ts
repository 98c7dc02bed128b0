import { inject, onUnmounted, shallowReactive, toRaw, watch, type Ref } from 'vue'
import { browserHistory } from '#src/runtime/history.ts'
import { currentPage, navigateBack, pageKey, pages, reLaunch, type Page } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'

/**
 * Things that get the back button before the page does:
 * - `question`: a dialog or sheet. Scanned codes wait until it is closed.
 * - `open`: something else that lies over the page.
 * - `work`: something is being saved, so the page can't be left.
 * - `way`: "back" leads to another page instead of out of the app.
 * - `entries`: the page holds input that would be lost, so "back" first opens a question.
 */
type CoverKind = 'question' | 'open' | 'work' | 'way' | 'entries'

interface Cover {
  close: () => void
  kind: CoverKind
  /** The page over which it lies. Without this it lies over all pages. */
  page?: Page
  /** The element that keeps the focus while the cover is open. */
  panel?: () => HTMLElement | null
}

/** All that gets the back button before the page does, such as open dialogs and sheets. The last one gets it first. */
const covers = shallowReactive(new Set<Cover>())

/** Lets the back button call `close` instead of leaving the page, until the returned function is called. */
export const interceptBack = (close: () => void, kind: CoverKind, page?: Page, panel?: Cover['panel']) => {
  const cover = { page, close, kind, panel }
  covers.add(cover)
  const [first, ...others] = pages
  if (first && !others.length) browserHistory.guard(first.url)
  return () => { covers.delete(cover) }
}

/** If no other page is open, the back button opens `url` instead of leaving the app. */
export const useBackButtonFallback = (url: Url) => {
  if (pages.length === 1) onUnmounted(interceptBack(() => reLaunch(url), 'way', currentPage()))
}

/** Keeps the back button from leaving the page, until the returned function is called. */
export const blockBackButton = () => {
  let release = () => {}
  const hold = () => { release = interceptBack(hold, 'work', currentPage()) }
  hold()
  return () => release()
}

/** While `open` is true, the back button sets it to false instead of leaving the page. */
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

/** Leaves out covers of other pages, which can't be seen. */
const findVisibleCovers = () => [...covers].filter(({ page }) => !page || page === currentPage())

const findTopCover = () => findVisibleCovers().at(-1)

export const isBackIntercepted = () => findTopCover() !== undefined

/** The dialog, sheet or page that gets the next tap. */
export const topLayer = () => findVisibleCovers().findLast(({ kind }) => kind === 'question' || kind === 'open') ?? currentPage()

const findOpenDialogs = () => findVisibleCovers().filter(({ kind }) => kind === 'question')

/** Open sheets count as dialogs. */
export const isDialogOpen = () => findOpenDialogs().length > 0

/**
 * If the focus moves to something behind an open dialog or sheet, it is moved back. This happens with the Tab key, and with
 * the key for the next field on a phone's keyboard.
 */
export const keepFocusInDialog = () => {
  addEventListener('focusin', ({ target }) => {
    const panel = findOpenDialogs().at(-1)?.panel?.()
    const isBelow = panel && target instanceof Element && target.closest('#app') && !panel.closest('.van-popup')?.contains(target)
    if (isBelow) panel.focus({ preventScroll: true })
  })
}

/** Whether a dialog or sheet is open, or something is being saved: a reload would interrupt it. */
export const isDialogOpenOrSaving = () => findVisibleCovers().some(({ kind }) => kind !== 'way' && kind !== 'entries')

/** Whether the page holds input that would be lost with it. */
export const hasEntries = (page: Page) => [...toRaw(covers)].some(cover => cover.kind === 'entries' && cover.page === page)

/** Closes the topmost dialog, sheet or other cover. Returns false if there is none. */
export const closeCover = () => {
  const cover = findTopCover()
  if (!cover) return false
  covers.delete(cover)
  cover.close()
  return true
}

/** For the back button in the title bar. Like the phone's back button, it first closes an open dialog or sheet. */
export const closeCoverOrGoBack = () => { if (!closeCover()) navigateBack() }
