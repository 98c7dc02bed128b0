import { tablesWithColumn } from '#server/data/db.ts'
import type { Account } from '#server/ledger/movements.ts'
import type { Call } from '#server/requests/http.ts'

type ReferenceColumn = 'ProductID' | 'UnitID' | 'CustomerID' | 'SupplierID' | 'SettleAccountID' | 'WarehouseID'

/**
 * The tables with records that refer to an item, and so keep it from being deleted. The columns are compared as a pair: if
 * no index has both, SQLite then reads the table itself. That is faster than to look up each of the store's rows through an index.
 */
export const findTablesReferencing = ({ db, StoreID }: Call, column: ReferenceColumn, ID: number, except: readonly string[]) =>
  tablesWithColumn(db, column).filter(table =>
    !except.includes(table)
    && db.get(`select 1 from "${table}" where (StoreID, "${column}") = (?, ?) limit 1`, StoreID, ID))

/** Manually entered balances don't count. */
export const hasDocumentMovements = ({ db, StoreID }: Call, accounts: readonly Account[], ID: number) =>
  accounts.some(account => db.get(
    `select 1 from movement where StoreID = ? and Account = ? and ItemID = ? and Kind <> 'QC' limit 1`,
    StoreID, account, ID,
  ))

/** Whether a warehouse ever had stock. The query begins with `balance`, which is short, and looks up movements only for products in it. */
export const hasEverHeldStock = ({ db, StoreID }: Call, WarehouseID: number) => db.get(`
  select 1 from balance cross join movement using (StoreID, Account, ItemID, PlaceID)
  where StoreID = ? and Account = 'stock' and PlaceID = ? limit 1`, StoreID, WarehouseID) !== undefined
