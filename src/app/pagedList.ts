import { shallowReactive } from 'vue'
import type { PageQuery, Reply } from '#model/reply.ts'
import { refusalReason } from '#src/datas/http.ts'
import { useAutoRefresh } from '#src/runtime/pages.ts'
import { MaxPageSize, PageSize } from '#src/runtime/settings.ts'
import { waitUntilComposed } from '#src/utils/composing.ts'

/**
 * What a list shows below its rows. `first`: the first rows are loading; `loading`: rows are shown while a request runs;
 * `more`: there are further rows; `refusal`: the server's reason for sending none.
 */
export type ListState = 'first' | 'loading' | 'more' | 'end' | 'failed' | { refusal: string }

/** The state of a list after a reply without rows. */
export const failedState = (reply: Reply): ListState => reply.ret < 0 ? { refusal: refusalReason(reply) } : 'failed'

export interface PagedList<Row> {
  rows: readonly Row[]
  /** The number of rows on the server, not only of those loaded. */
  total: number
  /** The reply to the last request without its rows, such as their totals. */
  replyDetails: Omit<Reply, 'Data'>
  /** Grows with each `restart`, and again when this brings other rows. Pages then scroll to the top. */
  restartCount: number
  state: ListState
  id: (row: Row) => string | number
  /** Loads the next rows; after a failure, tries again. */
  next: () => Promise<void>
  /** Loads the list from the beginning, for example for another search. */
  restart: () => Promise<void>
  /** Loads all shown rows again, so the list keeps its position. */
  refresh: () => Promise<void>
  replace: (row: Row) => void
  remove: (row: Row) => void
}

/** Like `usePagedList`, but without automatic refresh: for pages that show one of several lists, and refresh only that one. */
export const createPagedList = <Row>(
  read: (query: PageQuery) => Promise<Reply<Row[]>>,
  id: (row: Row) => string | number,
  size = PageSize,
): PagedList<Row> => {
  /** How many pages are loaded. */
  let loadedPages = 0
  /** How many pages a refresh reads. Unlike `loadedPages`, it stays when a row is removed. */
  let shownPages = 0
  /** Which page is loading; 0 = none. */
  let pendingPage = 0
  let latestRequest = 0
  /** Whether the shown rows belong to an earlier search. */
  let isOutdated = false
  /** Repeats the request that failed last. */
  let retry: (() => Promise<void>) | undefined

  /** Loads rows. The reply is ignored if a newer request was sent in the meantime. */
  const request = async (query: PageQuery, onRows: (rows: Row[]) => void) => {
    const thisRequest = ++latestRequest
    pendingPage = query.Page
    retry = undefined
    // When the state changes, `ListEnd` checks again whether the end is visible. So if the user reaches the end while this
    // request runs, the change from `loading` to `more` loads the next rows. A complete list stays in state `end`, so that its
    // end doesn't flicker.
    if (isOutdated || list.state !== 'end') list.state = list.rows.length ? 'loading' : 'first'
    const { Data = [], ...answer } = await read(query)
    if (!Data.length && list.rows.length) await waitUntilComposed()
    if (thisRequest !== latestRequest) return
    const { ret, Amount = 0 } = answer
    pendingPage = 0
    if (ret !== 200) {
      if (isOutdated) list.rows = []
      retry = () => request(query, onRows)
      list.state = failedState(answer)
      return
    }
    const [first] = list.rows
    // While other rows were loading, the user may have scrolled the old ones.
    if (isOutdated && first && !Data.some(row => id(row) === id(first))) list.restartCount += 1
    isOutdated = false
    onRows(Data)
    shownPages = loadedPages
    const isShorter = Amount < list.total
    list.total = Amount
    list.replyDetails = query.Page === 1 ? answer : { ...list.replyDetails, ...answer }
    list.state = Data.length && loadedPages * size < Amount ? 'more' : 'end'
    // Rows were deleted in the meantime. Others have moved up on to pages that are already loaded, so load these again.
    if (query.Page > 1 && isShorter) await list.refresh()
  }

  const next = async () => {
    if (retry) return retry()
    if (pendingPage || list.state === 'end') return
    await request({ Page: loadedPages + 1, PageSize: size }, rows => {
      loadedPages += 1
      // Rows that were added in the meantime push others on to this page that are already loaded: keep each row only once.
      list.rows = [...new Map([...list.rows, ...rows].map(row => [id(row), row])).values()]
    })
  }

  const readFirst = (count: number) => request({ Page: 1, PageSize: count * size }, rows => {
    loadedPages = count
    list.rows = rows
  })

  const list: PagedList<Row> = shallowReactive({
    rows: [],
    total: 0,
    replyDetails: { ret: 0 },
    restartCount: 0,
    state: 'first',
    id,
    next,
    restart: () => {
      list.restartCount += 1
      isOutdated = true
      loadedPages = shownPages = 0
      return readFirst(1)
    },
    refresh: () => readFirst(Math.max(Math.min(Math.max(shownPages, pendingPage), MaxPageSize / size), 1)),
    replace: row => { list.rows = list.rows.map(old => id(old) === id(row) ? row : old) },
    remove: row => {
      list.rows = list.rows.filter(old => id(old) !== id(row))
      list.total -= 1
      // The following rows have moved up by one. Load the last page again, or one of them would be missing.
      loadedPages = Math.min(loadedPages, Math.floor(list.rows.length / size))
      // A page that is loading now may miss a row because of the removed one, so load everything again.
      if (pendingPage) void list.refresh()
    },
  })
  return list
}

/**
 * A list that the server sends page by page, and that refreshes itself. `ListEnd` loads the next rows when the user
 * scrolls near the end. `read` sends the list's own query together with the page's. `size` is the number of rows in a page.
 */
export const usePagedList: typeof createPagedList = (...asked) => {
  const list = createPagedList(...asked)
  useAutoRefresh(list.refresh)
  return list
}
