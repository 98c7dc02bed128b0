import { computed, shallowReactive } from 'vue'
import { pagedList, type PagedList } from '#src/app/pagedList.ts'
import { pageState } from '#src/runtime/pages.ts'
import { onNewDay } from '#src/runtime/today.ts'
import { inputTimer } from '#src/utils/inputs.ts'
import type { DocumentList, Label, Listed } from './documentList.ts'
import { families } from './families.ts'
import { anyDay, firstRange, rangeToday, type Range } from './ranges.ts'

interface Sought {
  text: string
  /** A record has led here: its name stands for this customer or supplier alone. */
  isParty?: boolean
  /** The place of the field in which it is looked for. */
  field: number
  labels: number[]
}

/** The list that the tab shows, with what it is asked for; all others keep their rows meanwhile. */
export const useShownLists = (firstFamily: number) => {
  const state = pageState({
    family: firstFamily,
    /** The place of the list among those of its family. */
    tab: 0,
    range: firstRange(),
    /** The same for lists that begin with documents of any day: what is chosen for the others hides none of theirs. */
    openRange: { ...anyDay.days(), kind: anyDay.value } as Range,
    /** By the key of the search. */
    sought: {} as Record<string, Sought>,
  })
  onNewDay(() => {
    state.range = rangeToday(state.range)
    state.openRange = rangeToday(state.openRange)
  })
  const family = computed(() => families[state.family] ?? families[0])
  const list = computed(() => family.value.lists[state.tab] ?? family.value.lists[0])

  const rangeOf = ({ isOpen }: DocumentList) => isOpen ? 'openRange' : 'range'
  const range = computed(() => state[rangeOf(list.value)])
  /** The days that a list is asked for: any, while it looks for one document. */
  const daysIn = (list: DocumentList) => {
    const { text, field } = soughtIn(list)
    return list.search.fields[field]?.isDocument?.(text.trim()) ? anyDay.days() : state[rangeOf(list)]
  }

  const soughtIn = ({ search: { key } }: DocumentList) => state.sought[key] ??= { text: '', field: 0, labels: [] }
  const sought = computed(() => soughtIn(list.value))

  const read = new Map<DocumentList, PagedList<Listed>>()
  const rowsOf = (list: DocumentList) => {
    const known = read.get(list)
    if (known) return known
    const rows = pagedList(page => {
      const { startDate, endDate } = daysIn(list)
      const { text, ...sought } = soughtIn(list)
      return list.read({ ...page, ...sought, text: text.trim(), startDate, endDate })
    }, (row: Listed) => row.id)
    read.set(list, rows)
    return rows
  }
  const rows = computed(() => rowsOf(list.value))

  const known = shallowReactive(new Map<string, Label[]>())
  const labels = computed(() => known.get(list.value.search.key) ?? [])
  const readLabels = async () => {
    const { search: { key }, labels } = list.value
    if (labels && !known.get(key)?.length) known.set(key, await labels.read())
  }

  /** Asks anew, from the first page on. */
  const ask = () => Promise.all([rows.value.restart(), readLabels()])

  return {
    state, family, list, range, days: computed(() => daysIn(list.value)), rows, labels, sought, ask,
    /** Comes back to the list as it stands. */
    refresh: () => Promise.all([rows.value.refresh(), readLabels()]),
    open: (family: number, tab = 0) => {
      Object.assign(state, { family, tab })
      return ask()
    },
    search: (text: string) => {
      Object.assign(sought.value, { text, isParty: false })
      const { restart } = rows.value
      if (text) inputTimer(restart)
      else void restart()
    },
    searchIn: (field: number) => {
      Object.assign(sought.value, { field, text: '' })
      return ask()
    },
    narrow: (range: Range, labels: number[]) => {
      state[rangeOf(list.value)] = range
      sought.value.labels = labels
      return ask()
    },
    /** This month, and nothing that is looked for among sales and purchases, but for the sales to a customer. */
    beginAnew: (customer = '') => {
      state.range = firstRange()
      for (const list of [...families[0].lists, ...families[1]?.lists ?? []]) soughtIn(list).text = ''
      if (customer) Object.assign(soughtIn(families[0].lists[0]), { text: customer, isParty: true, field: 0 })
    },
  }
}
