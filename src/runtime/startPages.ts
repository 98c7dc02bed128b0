import { watch } from 'vue'
import { closeCover, isBackIntercepted } from '#src/runtime/backButton.ts'
import { browserHistory } from '#src/runtime/history.ts'
import { startSavingPages, reopenPagesAfterReload, reopenPagesOfCurrentUser, type TabOwner } from '#src/runtime/savedPages.ts'
import { currentPage, createPage, runHooks, stack, translatePageTitle } from '#src/runtime/pages.ts'
import { firstPage } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import { isNewDay, updateToday } from '#src/runtime/today.ts'
import { initClock, serverNow } from '#src/utils/clock.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** By how many milliseconds the server's clock is ahead of this phone's. */
    clock: number
  }
}

/** The user went back on the first page. This closes the dialog or sheet over it; if there is none, it leaves the app. */
const handleBackOnFirstPage = () => {
  // The history entry below the guard may still have the URL of an earlier first page, which a reload would open.
  const [first] = stack
  if (first) browserHistory.replace(0, first.url)
  if (!closeCover()) return history.back()
  const page = currentPage()
  if (page && isBackIntercepted()) browserHistory.guard(page.url)
}

const handleBrowserNavigation = (depth: number | undefined, isGuardEntry: boolean) => {
  if (depth === undefined) {
    const page = createPage(location.hash.slice(1))
    stack.push(page)
    browserHistory.replace(stack.length - 1, page.url)
    return
  }
  const steps = depth - (stack.length - 1)
  if (steps === 0) {
    // Only the first page has a guard entry. On other pages this is the late event of a step that the app itself has taken.
    if (depth === 0 && !isGuardEntry) handleBackOnFirstPage()
  } else if (steps < 0 && isBackIntercepted()) {
    browserHistory.step(-steps)
    closeCover()
  } else if (steps < 0) {
    stack.splice(steps, -steps)
  } else {
    // The user went forward to a page that is already closed: undo the step.
    browserHistory.step(-steps)
  }
}

const refreshCurrentPage = () => {
  updateToday()
  const page = currentPage()
  if (page) for (const hook of ['read', 'wake'] as const) void runHooks(page, hook)
}

const refreshOnNewDay = () => { if (!document.hidden && isNewDay()) refreshCurrentPage() }

/** Checks at the beginning of each minute, since days begin on a whole minute in every time zone. */
const watchForNewDay = () => {
  refreshOnNewDay()
  setTimeout(watchForNewDay, 60_000 - serverNow() % 60_000)
}

/** Opens the pages from before a reload, otherwise the page in the URL, otherwise the first page. */
export const startPages = (getOwner: () => TabOwner) => {
  initClock(storage.get('clock'), ahead => {
    storage.set('clock', ahead)
    refreshOnNewDay()
  })
  updateToday()
  if (!reopenPagesAfterReload(getOwner)) {
    const requestedPage = createPage(location.hash.slice(1) || firstPage)
    stack.push(requestedPage)
    browserHistory.replace(0, requestedPage.url)
    if (!requestedPage.path.startsWith('pages/login/')) reopenPagesOfCurrentUser(requestedPage)
  }
  startSavingPages()
  browserHistory.listen(handleBrowserNavigation)
  document.addEventListener('visibilitychange', () => { if (!document.hidden) refreshCurrentPage() })
  addEventListener('online', refreshCurrentPage)
  watchForNewDay()
  watch(currentPage, (now, last) => {
    if (last && stack.includes(last)) void runHooks(last, 'hide')
    if (!now) return
    if (now.opened) {
      void runHooks(now, 'show')
      refreshCurrentPage()
    }
    now.opened = true
  }, { immediate: true, flush: 'post' })
  watch(() => {
    const page = currentPage()
    return page && translatePageTitle(page).trim()
  }, title => { document.title = title || 'Vantrel' }, { immediate: true })
}
