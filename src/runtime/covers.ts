import { onUnmounted, watch, type Ref } from 'vue'
import { browserHistory } from '#src/runtime/history.ts'
import { currentPage, navigateBack, pages, reLaunch, type Page } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'

/** Beside what stands open there are a way to another page, and entries that would be lost. */
type CoverKind = 'open' | 'way' | 'entries'

/** What stands over a page, such as a dialog or a sheet: the back button closes it first. */
const covers = new Set<{ page: Page | undefined, close: () => void, kind: CoverKind }>()

/** Lets the back button call `close` instead of leaving the page, until the returned function is called. */
export const coverPage = (close: () => void, kind: CoverKind = 'open', page = currentPage()) => {
  const cover = { page, close, kind }
  covers.add(cover)
  if (page && pages.length === 1) browserHistory.guard(page.url)
  return () => { covers.delete(cover) }
}

/** Lets the back button go on to another page where it would leave the app. */
export const backLeadsTo = (url: Url) => {
  if (pages.length === 1) onUnmounted(coverPage(() => reLaunch(url), 'way'))
}

/** Keeps the back button from leaving the page, until the returned function is called. */
export const holdPage = () => {
  let release = () => {}
  const hold = () => { release = coverPage(hold) }
  hold()
  return () => release()
}

/** `coverPage` for a panel that a page opens and closes by a flag. */
export const backCloses = (open: Ref<boolean>) => {
  let uncover: (() => void) | undefined
  const release = () => { uncover?.(); uncover = undefined }
  watch(open, isOpen => {
    release()
    if (isOpen) uncover = coverPage(() => { open.value = false })
  }, { immediate: true })
  onUnmounted(release)
}

const topCover = () => [...covers].findLast(({ page }) => page === currentPage())

export const isCovered = () => topCover() !== undefined

/** Whether something stands open, or is being saved, on the page that the person sees: a reload would break it off. What pages below have left open holds nothing typed. */
export const isAnythingOpen = () => [...covers].some(({ page, kind }) => kind === 'open' && (!page || page === currentPage()))

/** Whether a page holds entries that would be lost with it. */
export const hasEntries = (page: Page) => [...covers].some(cover => cover.kind === 'entries' && cover.page === page)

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
