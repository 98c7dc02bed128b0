import { computed, ref, shallowRef } from 'vue'
import type { Reply } from '#model/reply.ts'
import type { DebtRow } from '#src/app/document/settle/debts.ts'
import { failedState, type ListState } from '#src/app/pagedList.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateBack, navigateTo, onShow, usePageState } from '#src/runtime/pages.ts'
import type { Path } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'

export interface DebtsPageOptions {
  /** What the page was opened with, and the marks on it. */
  linked: DebtRow[]
  /** What a saved payment has settled is not unpaid any more: where its own documents stand among the others. */
  own?: 'first' | 'last'
  read: () => Promise<Reply<DebtRow[]>>
  /** What the party owed when a payment was first sent that may have lowered it since. */
  owed?: number
  /** Hands all rows, marked or not, to the page that asked for them, with what the party owes in all. */
  answer: (rows: DebtRow[], owed?: number) => void
  /** Where the answer stands. */
  key: 'relevanceOrderArr' | 'relevancePurchasePayArr'
  /** Shows one of the documents. */
  detail: Path
}

/** The unpaid documents of a party, with marks on those that a payment is to settle. */
export const useDebts = ({ linked, own, read, owed: owedThen, answer, key, detail }: DebtsPageOptions) => {
  const state = usePageState({ linked, chosen: linked.filter(({ selected }) => selected).map(({ OrderID }) => OrderID) })
  /** Until they were read, those that were offered before: the answer goes by them too. */
  const unpaid = shallowRef(state.linked)
  const owed = ref(owedThen)
  /** There are some, but the party has as much to its credit. */
  const isCovered = ref(false)
  const listState = ref<ListState>('first')

  const load = async () => {
    const reply = await read()
    listState.value = reply.ret === 200 ? 'end' : failedState(reply)
    if (reply.ret !== 200 || !reply.Data) return
    unpaid.value = reply.Data
    isCovered.value = !reply.Data.length && Boolean(reply.Amount)
    owed.value = owedThen ?? reply.Sum
  }
  void load()

  const rows = computed(() => {
    const settled = own ? state.linked.filter(row => !unpaid.value.some(({ OrderID }) => OrderID === row.OrderID)) : []
    return (own === 'first' ? [...settled, ...unpaid.value] : [...unpaid.value, ...settled])
      .map(row => ({ ...row, selected: state.chosen.includes(row.OrderID) }))
  })

  onShow(() => storage.remove(key))

  return {
    state,
    rows,
    owed,
    isCovered,
    listState,
    load,
    /** The marks go along to the document's own page, which may answer in this one's place; coming back from it takes them off again. */
    open: (orderID: number) => {
      answer(rows.value, owed.value)
      navigateTo(pageUrl(detail, { orderID }))
    },
    save: () => {
      answer(rows.value, owed.value)
      navigateBack()
    },
  }
}
