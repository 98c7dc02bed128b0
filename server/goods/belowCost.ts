import type { Call } from '#server/http.ts'

/** Whether goods go for nothing or for less than their purchase price. */
export const isBelowCost = ({ db, StoreID }: Call, lines: readonly { ProductID: number, Price: number }[]) => lines.some(({ ProductID, Price }) =>
  db.get('select 1 from product where StoreID = ?1 and ProductID = ?2 and IsZeroStock <> 1 and (PurchaseCost > ?3 or ?3 = 0)', StoreID, ProductID, Price))
