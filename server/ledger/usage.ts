import { tablesWithColumn } from '#server/data/db.ts'
import type { Account } from '#server/ledger/movements.ts'
import type { Call } from '#server/requests/http.ts'

/** The columns by which records name goods, parties, accounts and the like. */
type ReferenceColumn = 'ProductID' | 'UnitID' | 'CustomerID' | 'SupplierID' | 'SettleAccountID' | 'WarehouseID'

/**
 * The tables with records that name an item, and so keep it from being deleted.
 * Compared as a pair, the columns are looked for in the table itself where no index has both.
 */
export const tablesReferencing = ({ db, StoreID }: Call, column: ReferenceColumn, ID: number, except: readonly string[]) =>
  tablesWithColumn(db, column).filter(table =>
    !except.includes(table)
    && db.get(`select 1 from "${table}" where (StoreID, "${column}") = (?, ?) limit 1`, StoreID, ID))

/** Whether a document moved one of an item's balances. What a person typed as its opening balance doesn't count. */
export const hasDocumentMovements = ({ db, StoreID }: Call, accounts: readonly Account[], ID: number) =>
  accounts.some(account => db.get(
    `select 1 from movement where StoreID = ? and Account = ? and ItemID = ? and Kind <> 'QC' limit 1`,
    StoreID, account, ID,
  ))

/** Whether goods ever lay in a warehouse. Balances are few: they tell of which goods to look. */
export const hasHeldStock = ({ db, StoreID }: Call, WarehouseID: number) => db.get(`
  select 1 from balance cross join movement using (StoreID, Account, ItemID, PlaceID)
  where StoreID = ? and Account = 'stock' and PlaceID = ? limit 1`, StoreID, WarehouseID) !== undefined
