import { Right } from '#model/rights.ts'
import { may, type Caller } from '#server/requests/access.ts'

/** What goods cost the store, what it earns with them and what it owes for them travels only to those who are shown it. */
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

/** The names of these figures, and those that a caller is not shown. */
export const costFields = Object.keys(rightByField)
export const hiddenFields = (caller: Caller) => costFields.filter(name => !may(caller, rightByField[name]))

/** Empties figures wherever they stand in an answer. */
export const zeroFields = (value: unknown, names: readonly string[]) => {
  if (typeof value !== 'object' || value === null || !names.length) return
  // The fee of a transfer is a `Cost` too: what goods cost stands beside the profit.
  for (const name of names) if (name in value && (name !== 'Cost' || 'Profit' in value)) Reflect.set(value, name, 0)
  for (const each of Object.values(value)) zeroFields(each, names)
}
