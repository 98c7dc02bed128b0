import { computed, shallowReactive } from 'vue'
import { createPagedList, type PagedList } from '#src/app/pagedList.ts'
import { usePageState } from '#src/runtime/pages.ts'
import { onNewDay } from '#src/runtime/today.ts'
import { inputTimer } from '#src/utils/inputs.ts'
import type { DocumentList, Label, DocumentListRow } from './documentList.ts'
import { families } from './documentFamilies.ts'
import { anyDay, defaultRange, updateQuickRange, type ListRange } from './dateRanges.ts'

interface ListSearch {
  text: string
  /** A record has led here: its name stands for this customer or supplier alone. */
  isParty?: boolean
  /** The place of the field in which it is looked for. */
  field: number
  labels: number[]
}

/** The list that the tab shows, with what it is asked for; all others keep their rows meanwhile. */
export const useDocumentLists = (firstFamily: number) => {
  const state = usePageState({
    family: firstFamily,
    /** The place of the list among those of its family. */
    tab: 0,
    range: defaultRange(),
    /** The same for lists that begin with documents of any day: what is chosen for the others hides none of theirs. */
    openRange: { ...anyDay.days(), kind: anyDay.value } as ListRange,
    /** By the key of the search. */
    sought: {} as Record<string, ListSearch>,
  })
  onNewDay(() => {
    state.range = updateQuickRange(state.range)
    state.openRange = updateQuickRange(state.openRange)
  })
  const family = computed(() => families[state.family] ?? families[0])
  const list = computed(() => family.value.lists[state.tab] ?? family.value.lists[0])

  const rangeKeyOf = ({ isAnyDayDefault }: DocumentList) => isAnyDayDefault ? 'openRange' : 'range'
  const range = computed(() => state[rangeKeyOf(list.value)])
  /** The days that a list is asked for: any, while it looks for one document. */
  const requestedDays = (list: DocumentList) => {
    const { text, field } = searchOf(list)
    return list.search.fields[field]?.isDocument?.(text.trim()) ? anyDay.days() : state[rangeKeyOf(list)]
  }

  const searchOf = ({ search: { key } }: DocumentList) => state.sought[key] ??= { text: '', field: 0, labels: [] }
  const sought = computed(() => searchOf(list.value))

  const rowsByList = new Map<DocumentList, PagedList<DocumentListRow>>()
  const rowsOf = (list: DocumentList) => {
    const known = rowsByList.get(list)
    if (known) return known
    const rows = createPagedList(page => {
      const { startDate, endDate } = requestedDays(list)
      const { text, ...sought } = searchOf(list)
      return list.read({ ...page, ...sought, text: text.trim(), startDate, endDate })
    }, (row: DocumentListRow) => row.id)
    rowsByList.set(list, rows)
    return rows
  }
  const rows = computed(() => rowsOf(list.value))

  const labelsBySearch = shallowReactive(new Map<string, Label[]>())
  const labels = computed(() => labelsBySearch.get(list.value.search.key) ?? [])
  const readLabels = async () => {
    const { search: { key }, labels } = list.value
    if (labels && !labelsBySearch.get(key)?.length) labelsBySearch.set(key, await labels.read())
  }

  /** Asks anew, from the first page on. */
  const reloadList = () => Promise.all([rows.value.restart(), readLabels()])

  return {
    state, family, list, range, days: computed(() => requestedDays(list.value)), rows, labels, sought, reload: reloadList,
    /** Comes back to the list as it stands. */
    refresh: () => Promise.all([rows.value.refresh(), readLabels()]),
    open: (family: number, tab = 0) => {
      Object.assign(state, { family, tab })
      return reloadList()
    },
    search: (text: string) => {
      Object.assign(sought.value, { text, isParty: false })
      const { restart } = rows.value
      if (text) inputTimer(restart)
      else void restart()
    },
    chooseSearchField: (field: number) => {
      Object.assign(sought.value, { field, text: '' })
      return reloadList()
    },
    applyFilter: (range: ListRange, labels: number[]) => {
      state[rangeKeyOf(list.value)] = range
      sought.value.labels = labels
      return reloadList()
    },
    /** This month, and nothing that is looked for among sales and purchases, but for the sales to a customer. */
    resetFilters: (customer = '') => {
      state.range = defaultRange()
      for (const list of [...families[0].lists, ...families[1]?.lists ?? []]) searchOf(list).text = ''
      if (customer) Object.assign(searchOf(families[0].lists[0]), { text: customer, isParty: true, field: 0 })
    },
  }
}
