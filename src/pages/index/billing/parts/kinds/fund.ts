import type { OtherFundOrder } from '#model/finance.ts'
import { isDone, type Reply, type SavedID } from '#model/reply.ts'
import { fundRefusal } from '#src/app/document/checks.ts'
import { otherFundOrder } from '#src/app/document/funds/fundRecords.ts'
import { itemID, itemLists } from '#src/app/document/funds/itemTypes.ts'
import { troubleOf } from '#src/datas/http.ts'
import { storage } from '#src/runtime/storage.ts'
import FundBill from './FundBill.vue'
import type { FundKind } from './kind.ts'

interface Differences extends Omit<FundKind, 'screen' | 'refusal' | 'prepare' | 'troubleOf'> {
  create: (order: OtherFundOrder, typeID: number) => Promise<Reply<SavedID>>
}

/** Other incomes and other expenses are entered alike. */
export const fundKind = ({ create, ...kind }: Differences): FundKind => ({
  ...kind,
  screen: FundBill,
  refusal: ({ forms }) => fundRefusal(forms[kind.form]),
  prepare: ({ forms }, choices) => {
    const form = forms[kind.form]
    const order = otherFundOrder(form, choices)
    const typeID = form.currentOption ? itemID(form.currentOption) : 0
    return {
      send: async () => {
        const reply = await create(order, typeID)
        if (isDone(reply)) storage.set(itemLists[kind.type].last, typeID)
        return reply
      },
    }
  },
  troubleOf,
})
