import { shallowReactive, watch } from 'vue'
import { folded } from '#model/folding.ts'
import type { PageQuery, Reply } from '#model/reply.ts'
import { stateWithout, type ListState } from '#src/app/pagedList.ts'
import { MaxPageSize } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'

/** Finds records by all that they are looked for by, whatever the letter case, the marks and the blanks. `alike` names the texts that a search stands for. */
export const textIndex = <Row extends object>(namesOf: (row: Row) => (string | undefined)[], alike = (search: string) => [search]) => {
  const texts = new WeakMap<Row, string>()
  const textOf = (row: Row) => {
    const known = texts.get(row)
    if (known !== undefined) return known
    const text = folded(namesOf(row).join('\n'))
    texts.set(row, text)
    return text
  }
  const matching = (search: string) => {
    const wanted = alike(folded(search))
    return (row: Row) => wanted.some(text => textOf(row).includes(text))
  }
  return {
    /** Reads records beforehand, so that no search has to. */
    learn: (rows: readonly Row[]) => rows.forEach(textOf),
    /** Whether a record is among what a text finds. */
    matching,
    find: <Found extends Row>(rows: readonly Found[], search: string) => folded(search) ? rows.filter(matching(search)) : rows,
  }
}

/** Reads one page of what a text finds on the server; an empty text finds everything. */
type Read<Row> = (page: PageQuery, search: string) => Promise<Reply<Row[]>>

const firstRows = 50

/**
 * A list that the phone holds whole, the newest records first: searching and scrolling in it wait for nobody.
 * Called once for each kind of record; what it gives is called by the pages that show them. `query` tells
 * one selection from another: the one that was read last shows at once when a page opens again.
 */
export const wholeList = <Row extends object>(id: (row: Row) => number, ...indexes: { learn: (rows: readonly Row[]) => void }[]) => {
  let kept: { query: string, rows: readonly Row[] } = { query: '', rows: [] }

  const merged = (rows: readonly Row[]) => [...new Map(rows.map(row => [id(row), row])).values()].sort((a, b) => id(b) - id(a))

  return (query: string, read: Read<Row>, search: () => string) => {
    const { StoreID, UserID } = storage.get('loginInfo') ?? {}
    const own = `${StoreID} ${UserID} ${query}`
    const list: { rows: readonly Row[], state: ListState } = shallowReactive({ rows: kept.query === own ? kept.rows : [], state: 'first' })
    let run = 0
    let failure: ListState = 'failed'
    let isWhole = false

    const ask = async (page: PageQuery, text: string) => {
      const { Data, ...reply } = await read(page, text)
      if (reply.ret !== 200 || !Data) {
        failure = stateWithout(reply)
        return undefined
      }
      for (const index of indexes) index.learn(Data)
      return Data
    }

    const show = (rows: readonly Row[]) => {
      list.rows = merged(rows)
      list.state = isWhole ? 'end' : 'more'
      kept = { query: own, rows: list.rows }
    }

    /** Until everything is here, the server finds what the phone doesn't know yet. An answer after a failure lets the reading go on. */
    const look = async () => {
      if (isWhole) return
      const found = await ask({ Page: 1, PageSize: firstRows }, search())
      if (!found || isWhole) return
      const hadFailed = list.state === failure
      show([...list.rows, ...found])
      if (hadFailed) void refresh()
    }
    watch(search, look)

    /** Reads everything anew, while the rows that are known stay. */
    const refresh = async () => {
      const mine = ++run
      const fresh: Row[] = []
      if (!isWhole) {
        list.state = list.rows.length ? 'more' : 'first'
        if (!list.rows.length) void look()
      }
      for (let Page = 1, isLast = false; !isLast; Page++) {
        const rows = await ask({ Page, PageSize: MaxPageSize }, '')
        if (mine !== run) return
        if (!rows) {
          isWhole = false
          list.state = failure
          return
        }
        fresh.push(...rows)
        isLast = rows.length < MaxPageSize
        isWhole ||= isLast
        if (isLast) show(fresh)
        else if (Page === 1) show([...list.rows, ...fresh])
      }
    }

    return Object.assign(list, { refresh })
  }
}
