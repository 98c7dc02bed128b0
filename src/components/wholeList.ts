import { shallowReactive, watch } from 'vue'
import type { PageQuery, Reply } from '#model/reply.ts'
import type { ListState } from '#src/components/pagedRows.ts'
import { MaxPageSize } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'

/** Reads one page of what a text finds on the server; an empty text finds everything. */
type Read<Row> = (page: PageQuery, search: string) => Promise<Reply<Row[]>>

const firstRows = 50

/**
 * A list that the phone holds whole, the newest records first: searching and scrolling in it wait for nobody.
 * Called once for each kind of record; what it gives is called by the pages that show them. `query` tells
 * one selection from another: the one that was read last shows at once when a page opens again.
 */
export const wholeList = <Row extends object>(id: (row: Row) => number) => {
  let kept: { query: string, rows: readonly Row[] } = { query: '', rows: [] }

  const merged = (...lists: (readonly Row[])[]) =>
    [...new Map(lists.flat().map(row => [id(row), row])).values()].sort((a, b) => id(b) - id(a))

  return (query: string, read: Read<Row>, search: () => string) => {
    const { StoreID, UserID } = storage.get('loginInfo') ?? {}
    const own = `${StoreID} ${UserID} ${query}`
    const list: { rows: readonly Row[], state: ListState } = shallowReactive({ rows: kept.query === own ? kept.rows : [], state: 'first' })
    let run = 0
    let isWhole = false

    const show = (rows: readonly Row[]) => {
      kept = { query: own, rows }
      list.rows = rows
      list.state = isWhole ? 'end' : 'more'
    }

    /** Until everything is here, the server finds what the phone doesn't know yet. */
    const look = async () => {
      if (isWhole) return
      const { ret, Data = [] } = await read({ Page: 1, PageSize: firstRows }, search())
      if (ret === 200 && !isWhole) show(merged(list.rows, Data))
    }
    watch(search, look)

    /** Reads everything anew, while the rows that are known stay. */
    const refresh = async () => {
      const mine = ++run
      isWhole = false
      list.state = list.rows.length ? 'more' : 'first'
      if (!list.rows.length) void look()
      let fresh: readonly Row[] = []
      for (let Page = 1; !isWhole; Page++) {
        const { ret, Data } = await read({ Page, PageSize: MaxPageSize }, '')
        if (mine !== run) return
        if (ret !== 200 || !Data) {
          list.state = 'failed'
          return
        }
        fresh = merged(fresh, Data)
        isWhole = Data.length < MaxPageSize
        show(isWhole ? fresh : merged(list.rows, fresh))
      }
    }

    return Object.assign(list, { refresh })
  }
}

/** Finds records by a text that says all they are looked for by, whatever its letter case. */
export const finder = <Row extends object>(textOf: (row: Row) => string) => {
  const texts = new WeakMap<Row, string>()
  const holds = (row: Row, wanted: string) => {
    let text = texts.get(row)
    if (text === undefined) texts.set(row, text = textOf(row).toLowerCase())
    return text.includes(wanted)
  }
  return (rows: readonly Row[], search: string) => {
    const wanted = search.trim().toLowerCase()
    return wanted ? rows.filter(row => holds(row, wanted)) : rows
  }
}
