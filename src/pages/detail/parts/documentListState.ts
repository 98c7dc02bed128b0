import { computed, shallowReactive } from 'vue'
import { createPagedList, type PagedList } from '#src/app/pagedList.ts'
import { usePageState } from '#src/runtime/pages.ts'
import { onNewDay } from '#src/runtime/today.ts'
import { inputTimer } from '#src/utils/inputs.ts'
import type { DocumentList, Label, DocumentListRow } from './documentList.ts'
import { families } from './documentFamilies.ts'
import { anyDay, defaultRange, withCurrentDays, type ListRange } from './dateRanges.ts'

interface ListSearch {
  text: string
  /** `text` is the name of a customer or supplier whose record opened the list, so walk-in parties don't match. */
  isParty?: boolean
  /** Index of the chosen search field. */
  field: number
  labels: number[]
}

/** The list that the documents tab shows, with its filters and rows. The rows of all other lists are kept for later. */
export const useDocumentLists = (firstFamily: number) => {
  const state = usePageState({
    family: firstFamily,
    /** Index of the list within its family. */
    tab: 0,
    range: defaultRange(),
    /** The range of lists with `isAnyDayDefault`. It is kept apart, so that a month chosen in another list doesn't filter them. */
    openRange: { ...anyDay.days(), kind: anyDay.value } as ListRange,
    /** By the `key` of the list's search. */
    sought: {} as Record<string, ListSearch>,
  })
  onNewDay(() => {
    state.range = withCurrentDays(state.range)
    state.openRange = withCurrentDays(state.openRange)
  })
  const family = computed(() => families[state.family] ?? families[0])
  const list = computed(() => family.value.lists[state.tab] ?? family.value.lists[0])

  const rangeKeyOf = ({ isAnyDayDefault }: DocumentList) => isAnyDayDefault ? 'openRange' : 'range'
  const range = computed(() => state[rangeKeyOf(list.value)])
  /** The chosen dates, or any day if the user searches for the number of a document. */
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

  /** Starts again at the first page of rows. */
  const reloadList = () => Promise.all([rows.value.restart(), readLabels()])

  return {
    state, family, list, range, days: computed(() => requestedDays(list.value)), rows, labels, sought, reload: reloadList,
    /** Reads all rows that are shown again, and keeps the scroll position. */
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
    /**
     * Sets the range to this month and clears the search in the lists of sales and purchases. A `customer` is then searched
     * among the sales.
     */
    resetFilters: (customer = '') => {
      state.range = defaultRange()
      for (const list of [...families[0].lists, ...families[1]?.lists ?? []]) searchOf(list).text = ''
      if (customer) Object.assign(searchOf(families[0].lists[0]), { text: customer, isParty: true, field: 0 })
    },
  }
}
