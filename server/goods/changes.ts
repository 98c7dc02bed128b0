import type { Domain } from '#server/requests/domain.ts'
import type { Call } from '#server/requests/http.ts'

/** For all stores together. The oldest changes are forgotten first. */
const maxRememberedChanges = 100_000

/** The tables from which product lists are read. `goods` is the column with the product's id. */
const trackedTables = [
  { table: 'product', goods: 'ProductID' },
  { table: 'balance', goods: 'ItemID', which: `Account = 'stock'` },
  { table: 'waitinggoods', goods: 'ProductID' },
  { table: 'purchaseorderproduct', goods: 'ProductID' },
  { table: 'productcheckstockdetail', goods: 'ProductID' },
]

const triggers = trackedTables.flatMap(({ table, goods, which }) =>
  [['insert', 'new'], ['update', 'new'], ['delete', 'old']].map(([act, row]) => `
  create temp trigger if not exists ${table}_${act} after ${act} on ${table} ${which ? `when ${row}.${which}` : ''} begin
    insert into changedgoods (StoreID, ProductID) values (${row}.StoreID, ${row}.${goods});
  end;`))

/**
 * Records which products changed since the server was started, in a temporary table. Versions begin with the current time,
 * so they are higher than those of earlier starts.
 */
export const goodsChanges: Domain = {
  tables: `
  create temp table if not exists changedgoods (Version integer primary key, StoreID integer not null, ProductID integer not null);
  insert into changedgoods select cast(unixepoch('subsec') * 1000 as integer) * 1000, 0, 0 where not exists (select 1 from changedgoods);
  create temp trigger if not exists changedgoods_insert after insert on changedgoods begin
    delete from changedgoods where Version <= new.Version - ${maxRememberedChanges};
  end;${triggers.join('')}`,
  routes: [],
}

/**
 * Returns the latest `Version` and the ids of the store's products that changed since `sinceVersion`. `Changed` is
 * missing if the server no longer knows them, or if there are more than `maxChanges`.
 */
export const findVersionAndChangedProductIDs = ({ db, StoreID }: Call, sinceVersion: number, maxChanges: number) => {
  const { Version = 0, isKnown = 0 } = db.get<{ Version: number, isKnown: number }>(`
    select max(Version) as Version, ? between (select min(Version) from changedgoods) and max(Version) as isKnown
    from changedgoods`, sinceVersion) ?? {}
  if (!isKnown) return { Version }
  const changed = db.all<{ ProductID: number }>(
    'select distinct ProductID from changedgoods where Version > ? and StoreID = ? limit ?',
    sinceVersion, StoreID, maxChanges + 1,
  )
  return { Version, Changed: changed.length > maxChanges ? undefined : changed.map(({ ProductID }) => ProductID) }
}
