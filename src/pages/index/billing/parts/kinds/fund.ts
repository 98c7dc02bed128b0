/*
 * Builds the kinds for other income and other expenses, which differ in their options and in the
 * call that saves them. `prepare` fixes the order and its item id, and `send` posts them later.
 */
import type { OtherFundOrder } from '#model/finance.ts'
import { isDone, type Reply, type IDOrRefusal } from '#model/reply.ts'
import { fundRefusal } from '#src/app/document/refusals.ts'
import { otherFundOrder } from '#src/app/document/funds/fundRecords.ts'
import { itemID, itemLists } from '#src/app/document/funds/itemTypes.ts'
import { errorText } from '#src/datas/http.ts'
import { storage } from '#src/runtime/storage.ts'
import FundBill from './FundBill.vue'
import type { FundKind } from './kind.ts'

interface FundKindOptions extends Omit<FundKind, 'screen' | 'refusal' | 'prepare' | 'failureText'> {
  create: (order: OtherFundOrder, typeID: number) => Promise<Reply<IDOrRefusal>>
}

export const createFundKind = ({ create, ...kind }: FundKindOptions): FundKind => ({
  ...kind,
  screen: FundBill,
  refusal: ({ forms }) => fundRefusal(forms[kind.form]),
  prepare: ({ forms }, choices) => {
    const form = forms[kind.form]
    const order = otherFundOrder(form, choices)
    // 0 if no item is chosen.
    const typeID = form.currentOption ? itemID(form.currentOption) : 0
    return {
      send: async () => {
        const reply = await create(order, typeID)
        // Remembers the item under the key of its own list, income or expenses. After a failed
        // reply the earlier one stays.
        if (isDone(reply)) storage.set(itemLists[kind.type].last, typeID)
        return reply
      },
    }
  },
  failureText: errorText,
})
