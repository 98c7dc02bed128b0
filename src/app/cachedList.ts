import { onScopeDispose, shallowReactive, watch } from 'vue'
import { foldForSearch } from '#model/textNormalization.ts'
import type { ListChanges, Reply, WholeListQuery } from '#model/reply.ts'
import { failedState, type ListState } from '#src/app/pagedList.ts'
import { MaxPageSize } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'

/**
 * Finds records by the texts of `namesOf`, ignoring letter case, accents and spaces. `spellingsOf` returns all texts that a
 * search stands for, such as the ways to write one bar code.
 */
export const createSearchIndex = <Row extends object>(
  namesOf: (row: Row) => (string | undefined)[], spellingsOf = (search: string) => [search],
) => {
  const texts = new WeakMap<Row, string>()
  const textOf = (row: Row) => {
    const known = texts.get(row)
    if (known !== undefined) return known
    const text = foldForSearch(namesOf(row).join('\n'))
    texts.set(row, text)
    return text
  }
  const matching = (search: string) => {
    const wanted = spellingsOf(foldForSearch(search))
    return (row: Row) => wanted.some(text => textOf(row).includes(text))
  }
  return {
    /** Prepares records as soon as they arrive, so that the first search is fast. */
    learn: (rows: readonly Row[]) => rows.forEach(textOf),
    /** Returns a filter for the records that the search finds. */
    matching,
    find: <Found extends Row>(rows: readonly Found[], search: string) => foldForSearch(search) ? rows.filter(matching(search)) : rows,
  }
}

/**
 * Reads a page of records from the server. With a `search`, even an empty one, it returns only what the selection shows;
 * without `search`, everything that the phone caches.
 */
type Read<Row> = (page: WholeListQuery, search?: string) => Promise<Reply<Row[]> & ListChanges>

const firstRows = 50

/** The cached rows of one selection, such as a warehouse, for all pages that show it. */
interface CachedSelection<Row> {
  readonly query: string
  readonly list: { rows: readonly Row[], state: ListState }
  /** Rows that the current pass through the whole list has loaded so far. */
  loadedRows: readonly Row[]
  /** The smallest id among `loadedRows`: the next request asks for the rows after it. */
  lastID: number
  isComplete: boolean
  /** Rows of an earlier pass or of a search. They stay visible until the current pass is complete. */
  earlierRows: readonly Row[]
  /** The data's version, if the server names one. The next refresh asks for changes since then. */
  version?: number
  /** How many open pages show the selection. Loading stops when none is left. */
  openPages: number
  /** The number of the latest `refresh`; older ones stop. */
  latestRefresh: number
}

/** Kept low, since each selection may hold all products of a large shop. */
const maxSelections = 3

/**
 * Lists that the phone caches completely, the newest records first, so that searching and scrolling don't wait for the
 * server. Call it once for each kind of record; pages call the function that it returns. `query` names the selection, such
 * as a warehouse. If another page has loaded the selection before, only changes are loaded, provided that the server can
 * name them.
 */
export const defineCachedList = <Row extends object>(id: (row: Row) => number, ...indexes: { learn: (rows: readonly Row[]) => void }[]) => {
  let selections: readonly CachedSelection<Row>[] = []

  const openSelection = (query: string) => {
    const selection: CachedSelection<Row> = selections.find(each => each.query === query) ?? {
      query, list: shallowReactive({ rows: [], state: 'first' }), loadedRows: [], lastID: 0, isComplete: false, earlierRows: [], openPages: 0, latestRefresh: 0,
    }
    selections = [selection, ...selections.filter(each => each !== selection)].slice(0, maxSelections)
    return selection
  }

  return (query: string, read: Read<Row>, search: () => string) => {
    const { StoreID, Book, UserID } = storage.get('loginInfo') ?? {}
    const selection = openSelection(`${StoreID} ${Book} ${UserID} ${storage.get('roleStr')} ${query}`)
    const { list } = selection
    // Records may have changed since the last page closed. Until `refresh` has checked this, a search asks the server too.
    if (list.state === 'end') list.state = 'more'
    selection.openPages++
    onScopeDispose(() => { selection.openPages-- })

    const request: Read<Row> = async (page, text) => {
      const { Data, ...reply } = await read(page, text)
      if (reply.ret !== 200 || !Data) return reply
      for (const index of indexes) index.learn(Data)
      return { ...reply, Data }
    }

    const updateShownRows = () => {
      list.rows = [
        ...new Map([...selection.earlierRows, ...selection.loadedRows].map(row => [id(row), row])).values(),
      ].sort((a, b) => id(b) - id(a))
    }

    const isUpToDate = () => list.state === 'end'

    /** Searches on the server while the phone doesn't have the complete list. A reply after a failure also restarts `refresh`. */
    const searchServer = async (text: string) => {
      if (isUpToDate()) return
      const { Data } = await request({ Page: 1, PageSize: firstRows }, text)
      if (!Data || isUpToDate()) return
      const hadFailed = list.state !== 'first' && list.state !== 'more'
      selection.earlierRows = [...selection.earlierRows, ...Data]
      updateShownRows()
      list.state = 'more'
      if (hadFailed) void refresh()
    }
    watch(search, searchServer)

    /**
     * Adds a reply to the cached rows. With `Changed`, the reply has only the records that have changed; without, the next
     * ones of the whole list.
     */
    const mergeRows = (rows: readonly Row[], isFirst: boolean, Changed?: readonly number[]) => {
      if (Changed) {
        const changed = new Set(Changed)
        const others = (known: readonly Row[]) => known.filter(row => !changed.has(id(row)))
        selection.earlierRows = others(selection.earlierRows)
        selection.loadedRows = [...others(selection.loadedRows), ...rows]
      } else {
        if (isFirst) selection.earlierRows = list.rows
        selection.loadedRows = isFirst ? rows : [...selection.loadedRows, ...rows]
        selection.lastID = Math.min(...rows.map(id))
        selection.isComplete = rows.length < MaxPageSize
      }
      if (selection.isComplete) selection.earlierRows = []
      if (selection.isComplete || isFirst) updateShownRows()
    }

    /**
     * Brings the list up to date, while the known rows stay visible: loads the changes, then the missing rows, as long as a
     * page shows the list.
     */
    const refresh = async () => {
      const run = ++selection.latestRefresh
      if (!isUpToDate()) {
        list.state = list.rows.length ? 'more' : 'first'
        if (!list.rows.length) void searchServer(search())
      }
      for (let isFirst = true; selection.openPages && (isFirst || !selection.isComplete); isFirst = false) {
        const { Data, Version, Changed, ...reply } = await request({
          Page: 1,
          PageSize: MaxPageSize,
          ...isFirst ? { Since: selection.version ?? 0 } : { After: selection.lastID },
        })
        if (run !== selection.latestRefresh) return
        if (!Data) {
          list.state = failedState(reply)
          return
        }
        if (isFirst) selection.version = Version
        if (Changed?.length !== 0) mergeRows(Data, isFirst, Changed)
        if (selection.isComplete) list.state = 'end'
        else if (!isUpToDate()) list.state = 'more'
      }
    }

    return { get rows() { return list.rows }, get state() { return list.state }, searchServer, refresh }
  }
}
