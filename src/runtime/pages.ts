import { computed, inject, onMounted, onUnmounted, reactive, shallowReactive, type InjectionKey, type Ref } from 'vue'
import { parseUrl } from '#src/runtime/address.ts'
import { browserHistory } from '#src/runtime/history.ts'
import { defaultTitle, firstPage, routes, type Url } from '#src/runtime/routes.ts'
import type { Submission } from '#src/runtime/submission.ts'
import { translate } from '#src/runtime/translate.ts'

export interface ToastRecord {
  /** Name of the icon; empty for a notice without one. */
  type: string
  cls: string
  text: string
  visible: boolean
}

export interface Page {
  readonly id: number
  /** The route, without a leading slash. */
  readonly path: string
  readonly url: string
  /** The decoded query of the URL. */
  readonly options: Readonly<Partial<Record<string, string>>>
  /** Title in the title bar, not yet translated. The page may change it. */
  title: string
  /** Whether a reload has brought the page back with its stored state. */
  readonly restored: boolean
  /**
   * Whether the page has been on top since the app started. After a reload, pages below the top one are only drawn when the
   * user goes back.
   */
  opened: boolean
  /** Whether the page's file has arrived. Until then a placeholder is shown. */
  isLoaded: boolean
  readonly hooks: Record<Hook, Set<() => unknown>>
  /** The page's current state, by name: the records of `usePageState`. They are stored for a reload. */
  readonly kept: Map<string, object>
  /** The state that was stored before the last reload, by name. */
  readonly saved: Record<string, object>
  /** Input that would be lost with the page, as stored before the last reload. It counts until the page is drawn again. */
  readonly begun?: SavedPage['begun']
  toast?: ToastRecord
  /** Everything is saved, and the page shows its success notice before it moves on. */
  isFinished?: boolean
  /** The submissions of the page's forms. */
  sent?: () => readonly Submission[]
  /** The date of the page's document. If it is far ahead, the user is asked before the form is sent. */
  getDocumentDate?: () => string
}

type Hook = 'show' | 'hide' | 'read' | 'wake'

/** An open page as it is stored for a reload. */
export interface SavedPage {
  url: string
  title: string
  saved: Record<string, object>
  /** Input that would be lost with the page. `typed`: not sent yet. `sent`: sent without a reply, so it may be saved already. */
  begun?: 'typed' | 'sent'
}

/** The open pages, the current one last. Only `src/runtime` may change this list; others read `pages`. */
export const stack = shallowReactive<Page[]>([])
const top = computed(() => stack.at(-1))
let lastID = 0

export const pages: readonly Page[] = stack
export const currentPage = () => top.value
/** After a notice, check this before the next step, such as opening a page: the user may have left the page meanwhile. */
export const isOnTop = (page: Page) => top.value?.id === page.id

export const createPage = (url: string, stored?: SavedPage): Page => {
  let { path, options } = parseUrl(url)
  const redirect = routes[path]?.redirect
  if (redirect) ({ path, options } = { path: redirect, options: {} })
  const query = url.includes('?') && !redirect ? url.slice(url.indexOf('?')) : ''
  return reactive<Page>({
    id: ++lastID,
    path,
    url: `/${path}${query}`,
    options,
    title: stored?.title ?? routes[path]?.title ?? defaultTitle,
    restored: stored !== undefined,
    opened: false,
    isLoaded: false,
    hooks: { show: new Set(), hide: new Set(), read: new Set(), wake: new Set() },
    kept: new Map(),
    saved: stored?.saved ?? {},
    begun: stored?.begun,
  })
}

export const markLoaded = (page: Page) => { page.isLoaded = true }

export const navigateTo = (url: Url) => {
  const page = createPage(url)
  stack.push(page)
  browserHistory.add(stack.length - 1, page.url)
}

/** Replaces the current page. */
export const redirectTo = (url: Url) => {
  const page = createPage(url)
  stack.splice(-1, 1, page)
  browserHistory.replace(stack.length - 1, page.url)
}

export const replaceAllPages = (opened: Page[]) => {
  browserHistory.step(1 - stack.length)
  stack.splice(0, stack.length, ...opened)
  opened.forEach(({ url }, depth) => depth ? browserHistory.add(depth, url) : browserHistory.replace(0, url))
}

/** Closes all pages and opens one. */
export const reLaunch = (url: Url) => replaceAllPages([createPage(url)])

export const navigateBack = (delta = 1) => {
  const steps = Math.min(delta, stack.length - 1)
  if (steps < 1) {
    // A page that was opened by a link has no page below it, so "back" opens the first page.
    if (top.value && !routes[top.value.path]?.isQuit) reLaunch(firstPage)
    return
  }
  stack.splice(-steps, steps)
  browserHistory.step(-steps)
}

export const pageKey: InjectionKey<Page> = Symbol('page')
/** The element that holds the page. What lies over the page's body belongs here, since the body moves when the user pulls it down. */
export const frameKey: InjectionKey<Readonly<Ref<Element | null>>> = Symbol('frame')

export const usePage = () => {
  const page = inject(pageKey)
  if (!page) throw new Error('usePage is called in the setup of a page or of its components')
  return page
}

export const runHooks = (page: Page, hook: Hook) => Promise.all([...page.hooks[hook]].map(run => run()))

/** Translated, unless the title is a name. */
export const translatePageTitle = ({ path, title }: Page) => routes[path]?.isTitleName ? title : translate(title)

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

/** Resolves once the screen shows the latest changes. If requests to the server wait for it, the page appears sooner. */
export const afterPaint = () => new Promise<void>(done => requestAnimationFrame(() => setTimeout(done)))

/** Runs when another page covers this one. */
export const onHide = (run: () => unknown) => addHook('hide', run)

/**
 * Calls `read` when the page opens, and again whenever its data may be outdated: the user comes back to the page, the
 * phone wakes up, a new day begins, or the page is pulled down. With `isPulled: false` it can't be pulled down, as for a
 * balance beside a form.
 */
export const useAutoRefresh = (read: () => unknown, { isPulled = true } = {}) => {
  onMounted(read)
  addHook(isPulled ? 'read' : 'wake', read)
}

/** The page's state, which survives a reload. Long lists that can be read again don't belong in it. */
export const usePageState = <T extends object>(initial: T, name = 'state') => {
  const page = usePage()
  const state = reactive(Object.assign({}, initial, page.saved[name]))
  // The placeholder that is shown until the page's file arrives must not store its own state as the page's.
  if (page.isLoaded) page.kept.set(name, state)
  return state
}
