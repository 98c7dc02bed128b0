import { Right } from '#model/rights.ts'
import { may, type Caller } from '#server/requests/access.ts'

/** Costs, profits and debts to suppliers, with the right that a caller needs to see them. For others these fields are 0. */
const rightByField: Readonly<Record<string, number>> = {
  UnitCost: Right.seeStockCost,
  CostPrice: Right.seeStockCost,
  TotalProfitAndLossMoney: Right.seeStockCost,
  LossMoney: Right.seeStockCost,
  PurchaseCost: Right.seePurchasePrice,
  LastPaid: Right.seePurchasePrice,
  Cost: Right.profitStatistics,
  Profit: Right.profitStatistics,
  TotalCost: Right.profitStatistics,
  TotalProfit: Right.profitStatistics,
  Payables: Right.seeSuppliers,
  InitalPayables: Right.seeSuppliers,
}

export const costFields = Object.keys(rightByField)
export const hiddenCostFields = (caller: Caller) => costFields.filter(name => !may(caller, rightByField[name]))

/** Sets these fields to 0 wherever they are in a reply. */
export const setFieldsToZero = (value: unknown, names: readonly string[]) => {
  if (typeof value !== 'object' || value === null || !names.length) return
  // A `Cost` without a `Profit` is the fee of a transfer, which isn't hidden. The cost of products always comes with a `Profit`.
  for (const name of names) if (name in value && (name !== 'Cost' || 'Profit' in value)) Reflect.set(value, name, 0)
  for (const each of Object.values(value)) setFieldsToZero(each, names)
}
