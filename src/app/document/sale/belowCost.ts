import { Right } from '#model/rights.ts'
import { hasLineBelowCost, linesAtDiscountedPrices } from '#src/app/document/refusals.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import { may } from '#src/app/rights.ts'
import { httpProduct } from '#src/datas/product.ts'
import { whileSaving } from '#src/runtime/dialogs.ts'

/** For users who may not see costs, the server compares prices and costs. */
export const sellsBelowCost = async (form: GoodsForm) => {
  if (hasLineBelowCost(form) || may(Right.seePurchasePrice)) return hasLineBelowCost(form)
  const { Data } = await whileSaving(() =>
    httpProduct.postBelowCost(linesAtDiscountedPrices(form).map(({ ProductID, price }) => ({ ProductID, Price: price }))))
  return Data === 1
}
