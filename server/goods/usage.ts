import { findTablesReferencing } from '#server/ledger/usage.ts'
import type { Call } from '#server/requests/http.ts'

/**
 * Documents and templates that may contain a product, in the order in which they are checked. The number of the first match
 * is the reply's `Amount`, which tells the app the reason.
 */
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

/** Why a product can't be deleted. Undefined if no record contains it. */
export const findDeletionObstacleCode = (call: Call, ProductID: number) => {
  const tablesWithProduct = findTablesReferencing(call, 'ProductID', ProductID, ['product', 'customeroffer', 'generalize', 'stocktransferitem'])
  // Voided transfers don't count: no list shows them, so nobody could delete them first.
  if (call.db.get(`
    select 1 from stocktransferitem join stocktransfer using (StoreID, OrderID)
    where StoreID = ? and ProductID = ? and Status <> 0 limit 1`, call.StoreID, ProductID)) tablesWithProduct.push('stocktransferitem')
  if (!tablesWithProduct.length && !call.db.get('select 1 from productcomponent where ChildProductID = ?', ProductID)) return undefined
  return usageCodes.find(([, tables]) => tables.some(table => tablesWithProduct.includes(table)))?.[0] ?? otherUsage
}
