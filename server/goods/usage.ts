import { tablesReferencing } from '#server/ledger/usage.ts'
import type { Call } from '#server/requests/http.ts'

/** The kinds of business that may hold goods, in the order in which a person is told; the number is the answer's `Amount`. */
const usageCodes: readonly (readonly [Amount: number, tables: readonly string[]])[] = [
  [-1, ['saleorderproduct']],
  [-2, ['purchaseorderproduct']],
  [-3, ['purchasereturnorderproduct']],
  [-4, ['salesreturnorderproduct']],
  [-5, ['productcheckstockdetail']],
  [-6, ['scraporder']],
  [-7, ['offermodelproduct']],
  [-8, ['salesmodelproduct']],
  [-9, ['offerproduct']],
  [-10, ['offerorderproduct']],
  [-11, ['reserveorderproduct']],
  [-12, ['stocktransferitem', 'stockinoutitem']],
  [-13, ['ordermodelproduct']],
]

const otherUsage = -99

/** What keeps goods from being deleted; nothing when no record names them. */
export const findUsageCode = (call: Call, ProductID: number) => {
  const held = tablesReferencing(call, 'ProductID', ProductID, ['product', 'customeroffer', 'generalize', 'stocktransferitem'])
  // Voided transfers stand in no list, where they could be taken out of the way.
  if (call.db.get(`
    select 1 from stocktransferitem join stocktransfer using (StoreID, OrderID)
    where StoreID = ? and ProductID = ? and Status <> 0 limit 1`, call.StoreID, ProductID)) held.push('stocktransferitem')
  if (!held.length && !call.db.get('select 1 from productcomponent where ChildProductID = ?', ProductID)) return undefined
  return usageCodes.find(([, tables]) => tables.some(table => held.includes(table)))?.[0] ?? otherUsage
}
