import { Right } from '#model/rights.ts'
import { goodsBelowCost } from '#src/app/document/refusals.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { may } from '#src/app/rights.ts'
import { httpProduct } from '#src/datas/product.ts'
import { whileSaving } from '#src/runtime/dialogs.ts'

/** The goods that are promised for less than they cost. Whoever isn't shown the cost has the store server compare. */
export const fetchGoodsBelowCost = async (form: GoodsForm) => {
  if (may(Right.seePurchasePrice) && may(Right.seeStockCost)) return goodsBelowCost(form)
  const { Data = [] } = await whileSaving(() =>
    httpProduct.postReservedBelowCost(form.items.map(({ ProductID, price }) => ({ ProductID, Price: price }))))
  return form.items.filter((_, index) => Data.includes(index)).map(goodsName)
}
