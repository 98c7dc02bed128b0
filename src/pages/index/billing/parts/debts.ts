import { computed, ref, shallowRef } from 'vue'
import type { Reply } from '#model/reply.ts'
import type { DebtRow } from '#src/app/document/settle/debts.ts'
import { failedState, type ListState } from '#src/app/pagedList.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateBack, navigateTo, onShow, usePageState } from '#src/runtime/pages.ts'
import type { Path } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'

export interface DebtsPageOptions {
  /** The documents that were offered when the page was opened; `selected` marks the linked ones. */
  linked: DebtRow[]
  /**
   * For a saved receipt or payment: whether the documents that it has settled come first or last in the list. They are no
   * longer among the unpaid ones.
   */
  settledPosition?: 'first' | 'last'
  readUnpaid: () => Promise<Reply<DebtRow[]>>
  /**
   * The party's debt when this receipt or payment was first sent. It is set while the reply is missing, since the server may
   * already have lowered the debt.
   */
  owed?: number
  /** Passes all rows, selected or not, and the party's whole debt to the previous page. */
  passBack: (rows: DebtRow[], owed?: number) => void
  /** The storage key under which `passBack` leaves the rows. */
  storageKey: 'relevanceOrderArr' | 'relevancePurchasePayArr'
  /** The page that shows one document. */
  detailPage: Path
}

/** State of a page that lists a party's unpaid documents, to select those that a receipt or payment settles. */
export const useDebtSelection = (
  { linked, settledPosition, readUnpaid, owed: earlierDebt, passBack, storageKey, detailPage }: DebtsPageOptions,
) => {
  const state = usePageState({ linked, chosen: linked.filter(({ selected }) => selected).map(({ OrderID }) => OrderID) })
  /** Until the latest unpaid documents are read, the list shows those that were offered before. They can already be selected and saved. */
  const unpaid = shallowRef(state.linked)
  const owed = ref(earlierDebt)
  /** The party has unpaid documents, but also a credit that covers them. */
  const isCoveredByCredit = ref(false)
  const listState = ref<ListState>('first')

  const load = async () => {
    const reply = await readUnpaid()
    listState.value = reply.ret === 200 ? 'end' : failedState(reply)
    if (reply.ret !== 200 || !reply.Data) return
    unpaid.value = reply.Data
    isCoveredByCredit.value = !reply.Data.length && Boolean(reply.Amount)
    owed.value = earlierDebt ?? reply.Sum
  }
  void load()

  const rows = computed(() => {
    const settled = settledPosition ? state.linked.filter(row => !unpaid.value.some(({ OrderID }) => OrderID === row.OrderID)) : []
    return (settledPosition === 'first' ? [...settled, ...unpaid.value] : [...unpaid.value, ...settled])
      .map(row => ({ ...row, selected: state.chosen.includes(row.OrderID) }))
  })

  onShow(() => storage.remove(storageKey))

  return {
    state,
    rows,
    owed,
    isCoveredByCredit,
    listState,
    load,
    /**
     * Opens one document. It can be selected there too, which leads straight back to the receipt or payment. So that page
     * needs the selection made here. `onShow` removes this selection if the user comes back here.
     */
    open: (orderID: number) => {
      passBack(rows.value, owed.value)
      navigateTo(pageUrl(detailPage, { orderID }))
    },
    save: () => {
      passBack(rows.value, owed.value)
      navigateBack()
    },
  }
}
