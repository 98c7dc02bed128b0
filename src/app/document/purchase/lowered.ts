import { changeOf } from '#src/app/document/lines.ts'
import { placeOf } from '#src/app/document/storeLists.ts'
import { readGoodsToday } from '#src/app/goods/goodsToday.ts'
import { translateTxt } from '#src/app/language.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { sum } from '#src/utils/compute.ts'
import { figureOf } from '#src/utils/numbers.ts'
import type { PurchaseView } from './purchaseView.ts'

/** Whether the person goes on although a corrected purchase brings less than has left its warehouse since. Without an answer about the stock he isn't asked. */
export const mayLower = async ({ isReturn, stored: { PurchaseOrder: order, PurchaseOrderProducts: lines }, saleShipment: { items } }: PurchaseView) => {
  if (isReturn || order.IsArrival === 0) return true
  const moreOf = changeOf(items, lines)
  const { Data: today } = await readGoodsToday(lines.filter(({ ProductID }) => moreOf(ProductID) < 0), placeOf(order.WarehouseID))
  const short = [...today?.values() ?? []]
    .map(({ ProductID, ProductName, Amount, IsZeroStock }) => ({ ProductName, Amount: IsZeroStock ? 0 : sum([Amount, moreOf(ProductID)]) }))
    .filter(({ Amount }) => Amount < 0)
  if (!short.length) return true
  return showModal({ content: [...short.map(({ ProductName, Amount }) => `【${ProductName}】${figureOf(Amount)}`), translateTxt('更正后库存为负数，是否确认保存？')].join('\n') })
}
