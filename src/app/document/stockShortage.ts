import type { OrderLine } from '#model/document.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { fetchLatestProducts } from '#src/app/goods/latestGoods.ts'
import { translateTxt } from '#src/app/language.ts'
import { showModal, whileSaving } from '#src/runtime/dialogs.ts'
import { sum } from '#src/utils/compute.ts'
import { formatNumber } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import type { SourceLine } from './cart.ts'
import { createCountChangeLookup } from './lines.ts'
import { warehouseIDOrMainIfZero } from './storeLists.ts'

/** The products that a saved document has put into its warehouse. */
export interface ReceivedGoods { WarehouseID: number, lines: readonly Pick<OrderLine, 'ProductID' | 'Amount'>[] }

/**
 * Names the products whose stock would fall below 0 if the document were changed to these `items`, and adds the `question`.
 * Undefined if there is enough stock, or no reply.
 */
const findShortageQuestion = async (question: string, { WarehouseID, lines }: ReceivedGoods, items: readonly SourceLine[]) => {
  const countChangeOf = createCountChangeLookup(items, lines)
  const { Data: latest } = await fetchLatestProducts(
    lines.filter(({ ProductID }) => countChangeOf(ProductID) < 0), warehouseIDOrMainIfZero(WarehouseID),
  )
  const short = [...latest?.values() ?? []]
    .map(goods => ({ name: goodsName(goods), Amount: goods.IsZeroStock ? 0 : sum([goods.Amount, countChangeOf(goods.ProductID)]) }))
    .filter(({ Amount }) => Amount < 0)
  return short.length ? [...short.map(({ name, Amount }) => `【${name}】${formatNumber(Amount)}`), translateTxt(question)].join('\n') : undefined
}

/**
 * Asks before a corrected document takes the stock below 0, and resolves to whether to continue. The page is blocked while
 * the stock is read: if there is nothing to ask, the document is sent right away.
 */
export const confirmNegativeStock = async (received: ReceivedGoods | undefined, items: readonly SourceLine[]) => {
  const content = received && await whileSaving(() => findShortageQuestion(txt('更正后库存为负数，是否确认保存？'), received, items))
  return !content || showModal({ content })
}

/** The question before a deletion that takes the stock below 0; undefined if the usual question is enough. */
export const deletionShortageQuestion = (received: ReceivedGoods) => findShortageQuestion(txt('删除后库存为负数，是否确认删除？'), received, [])
