import { watch } from 'vue'
import { closeCover, isCovered } from '#src/runtime/covers.ts'
import { browserHistory } from '#src/runtime/history.ts'
import { currentPage, openPage, runHooks, stack, titleOf, type SavedPage } from '#src/runtime/pages.ts'
import { firstPage } from '#src/runtime/routes.ts'
import { isNewDay, turnDay } from '#src/runtime/today.ts'
import { build } from '#src/runtime/updates.ts'

/** The person went back on the first page: what covers it closes; if nothing does, the app is left. */
const steppedOffGuard = () => {
  if (!closeCover()) return history.back()
  const page = currentPage()
  if (page && isCovered()) browserHistory.guard(page.url)
}

const personMoved = (depth: number | undefined, guard: boolean) => {
  if (depth === undefined) {
    const page = openPage(location.hash.slice(1))
    stack.push(page)
    browserHistory.replace(stack.length - 1, page.url)
    return
  }
  const by = depth - (stack.length - 1)
  if (by === 0) {
    if (!guard) steppedOffGuard()
  } else if (by < 0 && isCovered()) {
    browserHistory.step(-by)
    closeCover()
  } else if (by < 0) {
    stack.splice(by, -by)
  } else {
    // Forward leads to pages that are closed.
    browserHistory.step(-by)
  }
}

const sessionKey = 'vantrel.pages'

/** Leaves out the pictures that were taken but not stored yet: they are by far the largest that people enter. */
const withoutPictures = (_key: string, value: unknown) =>
  Array.isArray(value) ? value.filter(entry => typeof entry !== 'string' || !entry.startsWith('data:')) : value

const remember = (store: number) => {
  const saved: SavedPage[] = stack.map(page => ({
    url: page.url,
    title: page.title,
    saved: page.kept.size ? Object.fromEntries(page.kept) : page.saved,
  }))
  const text = (pages: SavedPage[], replacer?: typeof withoutPictures) => JSON.stringify({ build, store, pages }, replacer)
  // When it is more than the browser keeps, a reload starts with what was typed, at worst from the addresses alone.
  const attempts = [() => text(saved), () => text(saved, withoutPictures), () => text(saved.map(page => ({ ...page, saved: {} })))]
  attempts.some(attempt => {
    try {
      sessionStorage.setItem(sessionKey, attempt())
      return true
    } catch {
      return false
    }
  })
}

const remembered = (): { build?: string, store?: number, pages: SavedPage[] } => {
  try {
    return JSON.parse(sessionStorage.getItem(sessionKey) ?? '')
  } catch {
    return { pages: [] }
  }
}

/** Reads anew what the person sees. */
const freshen = () => {
  turnDay()
  const page = currentPage()
  if (page) void runHooks(page, 'read')
}

/** Days begin on a whole minute, wherever the shop is. */
const awaitNewDay = () => {
  if (!document.hidden && isNewDay()) freshen()
  setTimeout(awaitNewDay, 60_000 - Date.now() % 60_000)
}

/**
 * Opens the pages that stood open before a reload, else the one that the address names, else the first page.
 * `shownStore` tells for which store they are.
 */
export const startPages = (shownStore: () => number) => {
  turnDay()
  const url = location.hash.slice(1)
  const { build: lastBuild, store, pages: before } = remembered()
  const depth = history.state?.depth
  if (before.length && depth === before.length - 1 && before.at(-1)?.url === url) {
    // Another build keeps other records, and what was typed for another store isn't meant for this one: pages begin anew.
    const goOn = lastBuild === build && store === shownStore()
    for (const page of before) stack.push(openPage(page.url, goOn ? page : undefined))
  } else {
    stack.push(openPage(url || firstPage))
    browserHistory.replace(0, stack[0]?.url ?? '')
  }
  browserHistory.listen(personMoved)
  addEventListener('pagehide', () => remember(shownStore()))
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) remember(shownStore())
    else freshen()
  })
  addEventListener('online', freshen)
  awaitNewDay()
  watch(currentPage, (now, last) => {
    if (last && stack.includes(last)) void runHooks(last, 'hide')
    if (!now) return
    if (now.opened) {
      void runHooks(now, 'show')
      freshen()
    }
    now.opened = true
  }, { immediate: true, flush: 'post' })
  watch(() => {
    const page = currentPage()
    return page && titleOf(page).trim()
  }, title => { document.title = title || 'Vantrel' }, { immediate: true })
}
