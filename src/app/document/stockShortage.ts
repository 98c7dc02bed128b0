import type { OrderLine } from '#model/document.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { fetchLatestGoods } from '#src/app/goods/latestGoods.ts'
import { translateTxt } from '#src/app/language.ts'
import { showModal, whileSaving } from '#src/runtime/dialogs.ts'
import { sum } from '#src/utils/compute.ts'
import { formatNumber } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import type { SourceLine } from './cart.ts'
import { countChanges } from './lines.ts'
import { resolveWarehouseID } from './storeLists.ts'

/** What a saved document has brought into its warehouse. */
export interface ReceivedGoods { WarehouseID: number, lines: readonly Pick<OrderLine, 'ProductID' | 'Amount'>[] }

/**
 * Names the goods of which more has left since than the document brings with these `items`, and asks;
 * nothing where enough is there, or no answer comes.
 */
const shortageQuestion = async (question: string, { WarehouseID, lines }: ReceivedGoods, items: readonly SourceLine[]) => {
  const countChangeOf = countChanges(items, lines)
  const { Data: latest } = await fetchLatestGoods(
    lines.filter(({ ProductID }) => countChangeOf(ProductID) < 0), resolveWarehouseID(WarehouseID),
  )
  const short = [...latest?.values() ?? []]
    .map(goods => ({ name: goodsName(goods), Amount: goods.IsZeroStock ? 0 : sum([goods.Amount, countChangeOf(goods.ProductID)]) }))
    .filter(({ Amount }) => Amount < 0)
  return short.length ? [...short.map(({ name, Amount }) => `【${name}】${formatNumber(Amount)}`), translateTxt(question)].join('\n') : undefined
}

/**
 * Whether the person goes on although a corrected document takes the stock below zero.
 * Else it is sent at once: nobody leaves it any more.
 */
export const confirmNegativeStock = async (brought: ReceivedGoods | undefined, items: readonly SourceLine[]) => {
  const content = brought && await whileSaving(() => shortageQuestion(txt('更正后库存为负数，是否确认保存？'), brought, items))
  return !content || showModal({ content })
}

/** What is asked in place of the usual question when a deletion takes the stock below zero. */
export const deletionShortageQuestion = (brought: ReceivedGoods) => shortageQuestion(txt('删除后库存为负数，是否确认删除？'), brought, [])
