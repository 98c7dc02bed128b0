import type { Call } from '#server/http.ts'

/** The columns by which records name goods, parties, accounts and the like. */
type Naming = 'ProductID' | 'UnitID' | 'CustomerID' | 'SupplierID' | 'SettleAccountID' | 'WarehouseID'

/** The tables with records that name an item, and so keep it from being deleted. A new table needs no line here. */
export const holders = ({ db, StoreID }: Call, column: Naming, ID: number, except: readonly string[]) =>
  db.all<{ name: string }>(`
    select tables.name from pragma_table_list as tables
    join pragma_table_info(tables.name) as columns
    where tables.schema = 'main' and tables.type = 'table' and columns.name in ('StoreID', ?)
    group by tables.name having count(*) = 2`, column)
    .map(({ name }) => name)
    .filter(name => !except.includes(name) && db.get(`select 1 from "${name}" where StoreID = ? and "${column}" = ? limit 1`, StoreID, ID))
