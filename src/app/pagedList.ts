import { shallowReactive } from 'vue'
import type { PageQuery, Reply } from '#model/reply.ts'
import { refusalReason } from '#src/datas/http.ts'
import { useAutoRefresh } from '#src/runtime/pages.ts'
import { MaxPageSize, PageSize } from '#src/runtime/settings.ts'
import { waitUntilComposed } from '#src/utils/composing.ts'

/** What a list says at its end; a refusal is the server's own reason. */
export type ListState = 'first' | 'more' | 'end' | 'failed' | { refusal: string }

/** How a list stands that got no rows. */
export const failedState = (reply: Reply): ListState => reply.ret < 0 ? { refusal: refusalReason(reply) } : 'failed'

export interface PagedList<Row> {
  rows: readonly Row[]
  /** How many rows there are in all. */
  total: number
  /** What the server said besides the rows, such as their sum. */
  answer: Omit<Reply, 'Data'>
  /** Grows with every new question: its answer is read from the beginning. */
  asked: number
  state: ListState
  id: (row: Row) => string | number
  /** Reads on, also after a failure. */
  next: () => Promise<void>
  /** Asks something else: the list begins anew. */
  restart: () => Promise<void>
  /** Asks the same again, for all rows that are shown: the list stays where it was. */
  refresh: () => Promise<void>
  /** Puts a changed row in the place of the old one. */
  replace: (row: Row) => void
  remove: (row: Row) => void
}

/** The rows of a `usePagedList`, for whoever shows only one of several lists and keeps that one fresh. */
export const createPagedList = <Row>(
  read: (query: PageQuery) => Promise<Reply<Row[]>>,
  id: (row: Row) => string | number,
  size = PageSize,
): PagedList<Row> => {
  /** How many pages are here, and which one is on its way; 0 = none. */
  let pages = 0
  let pendingPage = 0
  let latestRequest = 0
  /** Whether the rows that are shown answer an older question. */
  let isOutdated = false
  /** What to ask again after a failure. */
  let retry: (() => Promise<void>) | undefined

  /** Reads rows; an answer that a newer question has overtaken is of no use any more. */
  const ask = async (query: PageQuery, take: (rows: Row[]) => void) => {
    const thisRequest = ++latestRequest
    pendingPage = query.Page
    retry = undefined
    // What was read to its end says so until it is known better: a list that only looks again doesn't flicker.
    if (isOutdated || list.state !== 'end') list.state = list.rows.length ? 'more' : 'first'
    const { Data = [], ...answer } = await read(query)
    if (!Data.length && list.rows.length) await waitUntilComposed()
    if (thisRequest !== latestRequest) return
    const { ret, Amount = 0 } = answer
    pendingPage = 0
    if (ret !== 200) {
      if (isOutdated) list.rows = []
      retry = () => ask(query, take)
      list.state = failedState(answer)
      return
    }
    isOutdated = false
    take(Data)
    const isShorter = Amount < list.total
    list.total = Amount
    list.answer = query.Page === 1 ? answer : { ...list.answer, ...answer }
    list.state = Data.length && pages * size < Amount ? 'more' : 'end'
    // What was deleted meanwhile has moved rows on to the pages that were read before.
    if (query.Page > 1 && isShorter) await list.refresh()
  }

  const next = async () => {
    if (retry) return retry()
    if (pendingPage || list.state === 'end') return
    await ask({ Page: pages + 1, PageSize: size }, rows => {
      pages += 1
      // What was added meanwhile has moved rows on to this page that are here already.
      list.rows = [...new Map([...list.rows, ...rows].map(row => [id(row), row])).values()]
    })
  }

  const readFirst = (count: number) => ask({ Page: 1, PageSize: count * size }, rows => {
    pages = count
    list.rows = rows
  })

  const list: PagedList<Row> = shallowReactive({
    rows: [],
    total: 0,
    answer: { ret: 0 },
    asked: 0,
    state: 'first',
    id,
    next,
    restart: () => {
      list.asked += 1
      isOutdated = true
      pages = 0
      return readFirst(1)
    },
    refresh: () => readFirst(Math.max(Math.min(Math.max(pages, pendingPage), MaxPageSize / size), 1)),
    replace: row => { list.rows = list.rows.map(old => id(old) === id(row) ? row : old) },
    remove: row => {
      list.rows = list.rows.filter(old => id(old) !== id(row))
      list.total -= 1
      // The rows behind have moved up by one: the last page is read again, to miss none.
      pages = Math.min(pages, Math.floor(list.rows.length / size))
      // So has the page that is on its way.
      if (pendingPage) void list.refresh()
    },
  })
  return list
}

/**
 * A list that the server gives page by page, kept fresh from the moment when its page opens; `ListEnd` asks for the next rows when the
 * person comes near them. `read` sends the page's query together with the list's own; `id` tells one row from another. Lists that stay
 * short come `size` rows at a time.
 */
export const usePagedList: typeof createPagedList = (...asked) => {
  const list = createPagedList(...asked)
  useAutoRefresh(list.refresh)
  return list
}
