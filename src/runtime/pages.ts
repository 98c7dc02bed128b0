import { computed, inject, onMounted, onUnmounted, reactive, shallowReactive, type InjectionKey, type Ref } from 'vue'
import { parseUrl } from '#src/runtime/address.ts'
import { browserHistory } from '#src/runtime/history.ts'
import { defaultTitle, firstPage, routes, type Url } from '#src/runtime/routes.ts'
import type { Submission } from '#src/runtime/submission.ts'
import { translate } from '#src/runtime/translate.ts'

/** A short notice of one page. */
export interface ToastRecord {
  /** The icon to draw; empty for a text toast. */
  type: string
  cls: string
  text: string
  visible: boolean
}

/** An open page. */
export interface Page {
  readonly id: number
  /** The route, without a leading slash. */
  readonly path: string
  readonly url: string
  /** The query, decoded. */
  readonly options: Readonly<Partial<Record<string, string>>>
  /** What the title bar shows, before it is translated; a page may change it. */
  title: string
  /** Whether the page was brought back by a reload, with its state as it was. */
  readonly restored: boolean
  /** Whether the page has been on top since the app started: pages below a restored one wait for it. */
  opened: boolean
  /** Whether its file has come: until then another page stands in for it. */
  isLoaded: boolean
  readonly hooks: Record<Hook, Set<() => unknown>>
  /** The page's records, by name: a reload keeps them. */
  readonly kept: Map<string, object>
  /** The same records as the last reload left them. */
  readonly saved: Record<string, object>
  /** What a page that was not opened since would lose. */
  readonly begun?: SavedPage['begun']
  toast?: ToastRecord
  /** What was entered is saved, and the page tells of it before it goes on. */
  isFinished?: boolean
  /** What is sent from it. */
  sent?: () => readonly Submission[]
  /** The day on which that is booked. */
  bookedOn?: () => string
}

type Hook = 'show' | 'hide' | 'read' | 'wake'

/** What is kept of an open page. */
export interface SavedPage {
  url: string
  title: string
  saved: Record<string, object>
  /** What would be lost with it: something typed, or even something that may be saved, since no answer came. */
  begun?: 'typed' | 'sent'
}

/** The open pages, the one on top last. Only the modules beside this one change it. */
export const stack = shallowReactive<Page[]>([])
const top = computed(() => stack.at(-1))
let lastID = 0

export const pages: readonly Page[] = stack
export const currentPage = () => top.value
/** Whether a page is the one that the person sees: what follows a notice is only for those who waited for it. */
export const isOnTop = (page: Page) => top.value?.id === page.id

export const openPage = (url: string, from?: SavedPage): Page => {
  let { path, options } = parseUrl(url)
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
    isLoaded: false,
    hooks: { show: new Set(), hide: new Set(), read: new Set(), wake: new Set() },
    kept: new Map(),
    saved: from?.saved ?? {},
    begun: from?.begun,
  })
}

export const markLoaded = (page: Page) => { page.isLoaded = true }

export const navigateTo = (url: Url) => {
  const page = openPage(url)
  stack.push(page)
  browserHistory.add(stack.length - 1, page.url)
}

/** Puts a page in the place of the one on top. */
export const redirectTo = (url: Url) => {
  const page = openPage(url)
  stack.splice(-1, 1, page)
  browserHistory.replace(stack.length - 1, page.url)
}

/** Closes all pages and opens others. */
export const replaceAllPages = (opened: Page[]) => {
  browserHistory.step(1 - stack.length)
  stack.splice(0, stack.length, ...opened)
  opened.forEach(({ url }, depth) => depth ? browserHistory.add(depth, url) : browserHistory.replace(0, url))
}

/** Closes all pages and opens one. */
export const reLaunch = (url: Url) => replaceAllPages([openPage(url)])

export const navigateBack = (delta = 1) => {
  const steps = Math.min(delta, stack.length - 1)
  if (steps < 1) {
    // A page opened by a link has none below it: the way on leads through the first page.
    if (top.value && !routes[top.value.path]?.isQuit) reLaunch(firstPage)
    return
  }
  stack.splice(-steps, steps)
  browserHistory.step(-steps)
}

export const pageKey: InjectionKey<Page> = Symbol('page')
/** Where a page is drawn. What stands over its body belongs there: the body itself moves when it is pulled down. */
export const frameKey: InjectionKey<Readonly<Ref<Element | null>>> = Symbol('frame')

/** The page that a component belongs to. */
export const usePage = () => {
  const page = inject(pageKey)
  if (!page) throw new Error('usePage is called in the setup of a page or of its components')
  return page
}

export const runHooks = (page: Page, hook: Hook) => Promise.all([...page.hooks[hook]].map(run => run()))

/** The page's title in the language that the app speaks. */
export const titleOf = ({ path, title }: Page) => routes[path]?.isTitleName ? title : translate(title)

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
export const afterPaint = () => new Promise<void>(done => requestAnimationFrame(() => setTimeout(done)))

/** Runs when another page covers this one. */
export const onHide = (run: () => unknown) => addHook('hide', run)

/**
 * Reads what the page shows: when it opens, and anew whenever something else may hold by now. That is when the page comes back
 * to the top, the phone wakes up, a new day begins, or the person pulls the page down. What only stands beside a form, such as a balance,
 * lets nobody pull it.
 */
export const useAutoRefresh = (read: () => unknown, { isPulled = true } = {}) => {
  onMounted(read)
  addHook(isPulled ? 'read' : 'wake', read)
}

/**
 * The page's state: one reactive record that comes back as it was after a reload.
 * Long lists that can be read again stay outside it.
 */
export const usePageState = <T extends object>(initial: T, name = 'state') => {
  const page = usePage()
  const state = reactive(Object.assign({}, initial, page.saved[name]))
  // What stands in for a page that is still to come has nothing of it.
  if (page.isLoaded) page.kept.set(name, state)
  return state
}
