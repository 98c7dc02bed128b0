import { onScopeDispose, shallowReactive, watch } from 'vue'
import { folded } from '#model/folding.ts'
import type { Changes, Reply, WholeQuery } from '#model/reply.ts'
import { stateWithout, type ListState } from '#src/app/pagedList.ts'
import { MaxPageSize } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'

/**
 * Finds records by all that they are looked for by, whatever the letter case, the marks and the blanks.
 * `alike` names the texts that a search stands for.
 */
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

/** Reads what a text finds on the server, or all that the phone holds where there is none; an empty text finds all that is shown. */
type Read<Row> = (page: WholeQuery, search?: string) => Promise<Reply<Row[]> & Changes>

const firstRows = 50

/** What the phone holds of one selection, for all pages that show it. */
interface Held<Row> {
  readonly query: string
  readonly list: { rows: readonly Row[], state: ListState }
  /** What this reading has brought, and the last row to which it came. */
  read: readonly Row[]
  last: number
  isWhole: boolean
  /** What an earlier reading or a search has brought: it stands there until this one is through. */
  seen: readonly Row[]
  /** What it is as old as, where the server names that. */
  version?: number
  /** How many open pages show it. */
  pages: number
  /** Who asked last goes on reading. */
  run: number
}

/** Selections that a phone has room for: each may be all goods of a large shop. */
const mostHeld = 3

/**
 * Lists that the phone holds whole, the newest records first: searching and scrolling in them wait for nobody.
 * Called once for each kind of record; what it gives is called by the pages that show them. `query` tells one selection from
 * another. What one page has read is there for the next, which only asks for the changes where the server can name them.
 */
export const wholeList = <Row extends object>(id: (row: Row) => number, ...indexes: { learn: (rows: readonly Row[]) => void }[]) => {
  let held: readonly Held<Row>[] = []

  const hold = (query: string) => {
    const own: Held<Row> = held.find(each => each.query === query) ?? {
      query, list: shallowReactive({ rows: [], state: 'first' }), read: [], last: 0, isWhole: false, seen: [], pages: 0, run: 0,
    }
    held = [own, ...held.filter(each => each !== own)].slice(0, mostHeld)
    return own
  }

  return (query: string, read: Read<Row>, search: () => string) => {
    const { StoreID, Book, UserID } = storage.get('loginInfo') ?? {}
    const own = hold(`${StoreID} ${Book} ${UserID} ${storage.get('roleStr')} ${query}`)
    const { list } = own
    // Until it is known what has changed since the last page closed, a search asks the server too.
    if (list.state === 'end') list.state = 'more'
    own.pages++
    onScopeDispose(() => { own.pages-- })

    const ask: Read<Row> = async (page, text) => {
      const { Data, ...reply } = await read(page, text)
      if (reply.ret !== 200 || !Data) return reply
      for (const index of indexes) index.learn(Data)
      return { ...reply, Data }
    }

    const show = () => {
      list.rows = [...new Map([...own.seen, ...own.read].map(row => [id(row), row])).values()].sort((a, b) => id(b) - id(a))
    }

    const isThere = () => list.state === 'end'

    /** Until everything is here, the server finds what the phone doesn't know yet. An answer after a failure lets the reading go on. */
    const look = async (text: string) => {
      if (isThere()) return
      const { Data } = await ask({ Page: 1, PageSize: firstRows }, text)
      if (!Data || isThere()) return
      const hadFailed = list.state !== 'first' && list.state !== 'more'
      own.seen = [...own.seen, ...Data]
      show()
      list.state = 'more'
      if (hadFailed) void refresh()
    }
    watch(search, look)

    /** Takes over what has changed, or the next rows of all. */
    const take = (rows: readonly Row[], isFirst: boolean, Changed?: readonly number[]) => {
      if (Changed) {
        const changed = new Set(Changed)
        const others = (known: readonly Row[]) => known.filter(row => !changed.has(id(row)))
        own.seen = others(own.seen)
        own.read = [...others(own.read), ...rows]
      } else {
        if (isFirst) own.seen = list.rows
        own.read = isFirst ? rows : [...own.read, ...rows]
        own.last = Math.min(...rows.map(id))
        own.isWhole = rows.length < MaxPageSize
      }
      if (own.isWhole) own.seen = []
      if (own.isWhole || isFirst) show()
    }

    /**
     * Brings the list up to date, while the rows that are known stay: asks what has changed, and then for what is missing, as long as
     * a page shows it.
     */
    const refresh = async () => {
      const run = ++own.run
      if (!isThere()) {
        list.state = list.rows.length ? 'more' : 'first'
        if (!list.rows.length) void look(search())
      }
      for (let isFirst = true; own.pages && (isFirst || !own.isWhole); isFirst = false) {
        const { Data, Version, Changed, ...reply } = await ask({
          Page: 1,
          PageSize: MaxPageSize,
          ...isFirst ? { Since: own.version ?? 0 } : { After: own.last },
        })
        if (run !== own.run) return
        if (!Data) {
          list.state = stateWithout(reply)
          return
        }
        if (isFirst) own.version = Version
        if (Changed?.length !== 0) take(Data, isFirst, Changed)
        if (own.isWhole) list.state = 'end'
        else if (!isThere()) list.state = 'more'
      }
    }

    return { get rows() { return list.rows }, get state() { return list.state }, look, refresh }
  }
}
