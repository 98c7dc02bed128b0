import type { OrderLine } from '#model/document.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { readGoodsToday } from '#src/app/goods/goodsToday.ts'
import { translateTxt } from '#src/app/language.ts'
import { showModal, whileSaving } from '#src/runtime/dialogs.ts'
import { sum } from '#src/utils/compute.ts'
import { figureOf } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/written.ts'
import type { SourceLine } from './cart.ts'
import { changeOf } from './lines.ts'
import { placeOf } from './storeLists.ts'

/** What a saved document has brought into its warehouse. */
export interface Brought { WarehouseID: number, lines: readonly Pick<OrderLine, 'ProductID' | 'Amount'>[] }

/**
 * Names the goods of which more has left since than the document brings with these `items`, and asks;
 * nothing where enough is there, or no answer comes.
 */
const shortageQuestion = async (question: string, { WarehouseID, lines }: Brought, items: readonly SourceLine[]) => {
  const moreOf = changeOf(items, lines)
  const { Data: today } = await readGoodsToday(lines.filter(({ ProductID }) => moreOf(ProductID) < 0), placeOf(WarehouseID))
  const short = [...today?.values() ?? []]
    .map(goods => ({ name: goodsName(goods), Amount: goods.IsZeroStock ? 0 : sum([goods.Amount, moreOf(goods.ProductID)]) }))
    .filter(({ Amount }) => Amount < 0)
  return short.length ? [...short.map(({ name, Amount }) => `【${name}】${figureOf(Amount)}`), translateTxt(question)].join('\n') : undefined
}

/**
 * Whether the person goes on although a corrected document takes the stock below zero.
 * Else it is sent at once: nobody leaves it any more.
 */
export const mayLower = async (brought: Brought | undefined, items: readonly SourceLine[]) => {
  const content = brought && await whileSaving(() => shortageQuestion(txt('更正后库存为负数，是否确认保存？'), brought, items))
  return !content || showModal({ content })
}

/** What is asked in place of the usual question when a deletion takes the stock below zero. */
export const shortAfterDeletion = (brought: Brought) => shortageQuestion(txt('删除后库存为负数，是否确认删除？'), brought, [])
