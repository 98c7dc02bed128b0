import { computed, inject, onMounted, onUnmounted, reactive, shallowReactive, watch, type InjectionKey, type Ref } from 'vue'
import { parseUrl } from '#src/runtime/address.ts'
import { browserHistory } from '#src/runtime/history.ts'
import type { ToastRecord } from '#src/runtime/toast.ts'
import { defaultTitle, entryPagePath, routes } from '#src/runtime/routes.ts'

/** An open page. */
export interface Page {
  readonly id: number
  /** The route, without a leading slash. */
  readonly path: string
  readonly url: string
  /** The query, decoded. */
  readonly options: Readonly<Partial<Record<string, string>>>
  /** The title bar's text; a page may change it. */
  title: string
  /** Whether the page was brought back by a reload, with its state as it was. */
  readonly restored: boolean
  /** Whether the page has been on top since the app started: pages below a restored one wait for it. */
  opened: boolean
  readonly hooks: Record<Hook, Set<() => unknown>>
  /** Gives the records to be kept over a reload. */
  readonly kept: Map<string, object>
  readonly saved: Record<string, object>
  toast?: ToastRecord
}

type Hook = 'show' | 'hide' | 'pullDownRefresh' | 'reachBottom'

interface SavedPage { url: string, title: string, saved: Record<string, object> }

const stack = shallowReactive<Page[]>([])
const top = computed(() => stack.at(-1))
let lastID = 0

/** The open pages, the one on top last. */
export const pages: readonly Page[] = stack
export const currentPage = () => top.value

const openPage = (url: string, from?: SavedPage): Page => {
  let { path, options } = parseUrl(url, top.value?.path)
  const redirect = routes[path]?.redirect
  if (redirect) ({ path, options } = { path: redirect, options: {} })
  const query = url.includes('?') && !redirect ? url.slice(url.indexOf('?')) : ''
  return reactive<Page>({
    id: ++lastID,
    path,
    url: `/${path}${query}`,
    options,
    title: from?.title ?? routes[path]?.title ?? defaultTitle,
    restored: from !== undefined,
    opened: false,
    hooks: { show: new Set(), hide: new Set(), pullDownRefresh: new Set(), reachBottom: new Set() },
    kept: new Map(),
    saved: from?.saved ?? {},
  })
}

export const navigateTo = (url: string) => {
  const page = openPage(url)
  stack.push(page)
  browserHistory.add(stack.length - 1, page.url)
}

/** Puts a page in the place of the one on top. */
export const redirectTo = (url: string) => {
  const page = openPage(url)
  stack.splice(-1, 1, page)
  browserHistory.replace(stack.length - 1, page.url)
}

/** Closes all pages and opens one. */
export const reLaunch = (url: string) => {
  const page = openPage(url)
  browserHistory.step(1 - stack.length)
  stack.splice(0, stack.length, page)
  browserHistory.replace(0, page.url)
}

export const navigateBack = (delta = 1) => {
  const steps = Math.min(delta, stack.length - 1)
  if (steps < 1) {
    // A page opened by a link has none below it: the way on leads through the entry page.
    if (top.value && !routes[top.value.path]?.isQuit) reLaunch(entryPagePath)
    return
  }
  stack.splice(-steps, steps)
  browserHistory.step(-steps)
}

/** What stands over a page, such as a dialog or a sheet: the back button closes it first. */
const covers = new Set<{ page: Page | undefined, close: () => void }>()

/** Lets the back button call `close` instead of leaving the page, until the returned function is called. */
export const coverPage = (close: () => void) => {
  const cover = { page: top.value, close }
  covers.add(cover)
  if (stack.length === 1 && top.value) browserHistory.guard(top.value.url)
  return () => { covers.delete(cover) }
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

const topCover = () => [...covers].findLast(({ page }) => page === top.value)

/** Closes what covers the page; answers whether something did. */
const closeCover = () => {
  const cover = topCover()
  if (!cover) return false
  covers.delete(cover)
  cover.close()
  return true
}

/** A page's own back button does what the phone's does. */
export const leavePage = () => { if (!closeCover()) navigateBack() }

/** Back from the first page's guard: what covers the page closes; with nothing there, the person leaves the app. */
const steppedOffGuard = () => {
  if (!closeCover()) return history.back()
  if (topCover() && top.value) browserHistory.guard(top.value.url)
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
  } else if (by < 0 && topCover()) {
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

const remember = () => {
  const saved: SavedPage[] = stack.map(page => ({
    url: page.url,
    title: page.title,
    saved: page.kept.size ? Object.fromEntries(page.kept) : page.saved,
  }))
  // When it is more than the browser keeps, a reload starts with what was typed, at worst from the addresses alone.
  const attempts = [() => JSON.stringify(saved), () => JSON.stringify(saved, withoutPictures), () => JSON.stringify(saved.map(page => ({ ...page, saved: {} })))]
  attempts.some(text => {
    try {
      sessionStorage.setItem(sessionKey, text())
      return true
    } catch {
      return false
    }
  })
}

const remembered = (): SavedPage[] => {
  try {
    return JSON.parse(sessionStorage.getItem(sessionKey) ?? '[]')
  } catch {
    return []
  }
}

/** Opens the pages that stood open before a reload, else the one that the address names, else the entry page. */
export const startPages = () => {
  const url = location.hash.slice(1)
  const before = remembered()
  const depth = history.state?.depth
  if (before.length && depth === before.length - 1 && before.at(-1)?.url === url) {
    for (const page of before) stack.push(openPage(page.url, page))
  } else {
    stack.push(openPage(url || entryPagePath))
    browserHistory.replace(0, stack[0]?.url ?? '')
  }
  browserHistory.listen(personMoved)
  addEventListener('pagehide', remember)
  document.addEventListener('visibilitychange', () => { if (document.hidden) remember() })
  watch(top, (now, last) => {
    if (last && stack.includes(last)) runHooks(last, 'hide')
    if (!now) return
    if (now.opened) runHooks(now, 'show')
    now.opened = true
  }, { immediate: true, flush: 'post' })
  watch(() => top.value?.title, title => { document.title = title?.trim() || 'Vantrel' }, { immediate: true })
}

export const pageKey: InjectionKey<Page> = Symbol('page')

/** The page that a component belongs to. */
export const usePage = () => {
  const page = inject(pageKey)
  if (!page) throw new Error('usePage is called in the setup of a page or of its components')
  return page
}

export const runHooks = (page: Page, hook: Hook) => Promise.all([...page.hooks[hook]].map(run => run()))

const addHook = (hook: Hook, run: () => unknown) => {
  const { hooks } = usePage()
  hooks[hook].add(run)
  onUnmounted(() => hooks[hook].delete(run))
}

/** Runs when the page opens and each time it comes back to the top. */
export const onShow = (run: () => unknown) => {
  onMounted(run)
  addHook('show', run)
}

/** Resolves once the screen shows what changed. What a page asks the server can wait for it: the page appears sooner. */
export const drawn = () => new Promise<void>(done => requestAnimationFrame(() => setTimeout(done)))

/** Runs when another page covers this one. */
export const onHide = (run: () => unknown) => addHook('hide', run)

/** Runs when the list is pulled down; the mark stands until the returned promise ends. */
export const onPullDownRefresh = (run: () => Promise<unknown>) => addHook('pullDownRefresh', run)

/** Runs when the end of the page comes near. */
export const onReachBottom = (run: () => unknown) => addHook('reachBottom', run)

/**
 * The page's state: one reactive record that comes back as it was after a reload.
 * Long lists that can be read again stay outside it.
 */
export const pageState = <T extends object>(initial: T, name = 'state') => {
  const page = usePage()
  const state = reactive(Object.assign({}, initial, page.saved[name]))
  page.kept.set(name, state)
  return state
}
