import { Right } from '#model/rights.ts'
import { belowCostGoodsNames } from '#src/app/document/refusals.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { may } from '#src/app/rights.ts'
import { httpProduct } from '#src/datas/product.ts'
import { whileSaving } from '#src/runtime/dialogs.ts'

/** Names of products that are reserved below their cost. For users who may not see costs, the server compares. */
export const fetchNamesOfGoodsBelowCost = async (form: GoodsForm) => {
  if (may(Right.seePurchasePrice) && may(Right.seeStockCost)) return belowCostGoodsNames(form)
  const { Data = [] } = await whileSaving(() =>
    httpProduct.postReservedBelowCost(form.items.map(({ ProductID, price }) => ({ ProductID, Price: price }))))
  return form.items.filter((_, index) => Data.includes(index)).map(goodsName)
}
