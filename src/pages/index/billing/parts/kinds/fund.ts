import type { OtherFundOrder } from '#model/finance.ts'
import type { Reply, SavedID } from '#model/reply.ts'
import { fundRefusal } from '#src/app/document/checks.ts'
import { otherFundOrder } from '#src/app/document/fundRecords.ts'
import { itemID, itemLists } from '#src/app/document/itemTypes.ts'
import { isDone } from '#src/app/entry.ts'
import { troubleOf } from '#src/datas/http.ts'
import { storage } from '#src/runtime/storage.ts'
import FundBill from './FundBill.vue'
import type { FundEntry } from './kind.ts'

interface Differences extends Pick<FundEntry, 'form' | 'type' | 'saved'> {
  create: (order: OtherFundOrder, typeID: number) => Promise<Reply<SavedID>>
}

/** Other incomes and other expenses are entered alike. */
export const fundEntry = ({ create, ...entry }: Differences): FundEntry => ({
  ...entry,
  screen: FundBill,
  refusal: ({ forms }) => fundRefusal(forms[entry.form]),
  prepare: ({ forms }, choices) => {
    const form = forms[entry.form]
    const order = otherFundOrder(form, choices)
    const typeID = form.currentOption ? itemID(form.currentOption) : 0
    return {
      send: async () => {
        const reply = await create(order, typeID)
        if (isDone(reply)) storage.set(itemLists[entry.type].last, typeID)
        return reply
      },
    }
  },
  troubleOf,
})
