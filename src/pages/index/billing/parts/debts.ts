import { computed, ref, shallowRef } from 'vue'
import type { Reply } from '#model/reply.ts'
import type { DebtRow } from '#src/app/document/settle/debts.ts'
import { stateWithout, type ListState } from '#src/app/pagedList.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateBack, navigateTo, onShow, pageState } from '#src/runtime/pages.ts'
import type { Path } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'

export interface Debts {
  /** What the page was opened with, and the marks on it. */
  linked: DebtRow[]
  /** What a saved payment has settled is not unpaid any more: where its own documents stand among the others. */
  own?: 'first' | 'last'
  read: () => Promise<Reply<DebtRow[]>>
  /** Hands all rows, marked or not, to the page that asked for them. */
  answer: (rows: DebtRow[]) => void
  /** Where the answer stands. */
  key: 'relevanceOrderArr' | 'relevancePurchasePayArr'
  /** Shows one of the documents. */
  detail: Path
}

/** The unpaid documents of a party, with marks on those that a payment is to settle. */
export const useDebts = ({ linked, own, read, answer, key, detail }: Debts) => {
  const state = pageState({ linked, chosen: linked.filter(({ selected }) => selected).map(({ OrderID }) => OrderID) })
  const unpaid = shallowRef<DebtRow[]>([])
  const listState = ref<ListState>('first')

  const load = async () => {
    const reply = await read()
    listState.value = reply.ret === 200 ? 'end' : stateWithout(reply)
    if (reply.ret === 200 && reply.Data) unpaid.value = reply.Data
  }
  void load()

  const rows = computed(() => {
    const settled = own ? state.linked.filter(row => !unpaid.value.some(({ OrderID }) => OrderID === row.OrderID)) : []
    return (own === 'first' ? [...settled, ...unpaid.value] : [...unpaid.value, ...settled]).map(row => ({ ...row, selected: state.chosen.includes(row.OrderID) }))
  })

  onShow(() => storage.remove(key))

  return {
    state,
    rows,
    listState,
    load,
    /** The marks go along to the document's own page, which may answer in this one's place; coming back from it takes them off again. */
    open: (orderID: number) => {
      answer(rows.value)
      navigateTo(pageUrl(detail, { orderID }))
    },
    save: () => {
      answer(rows.value)
      navigateBack()
    },
  }
}
