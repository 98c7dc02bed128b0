import type { Warehouse } from '#model/stock.ts'
import type { Db } from '#server/db.ts'
import type { Domain } from '#server/domain.ts'
import { done, get, refuse, type Call } from '#server/http.ts'

const tables = `
  create table if not exists warehouse (
    WarehouseID integer primary key autoincrement,
    StoreID integer not null,
    WarehouseName text not null,
    UserID integer not null default 0,
    Status integer not null default 1,
    Rank integer not null default 0,
    Desc text not null default '',
    IsMain integer not null default 0
  );
  create index if not exists warehouseStore on warehouse (StoreID, IsMain);`

const seed = (db: Db, StoreID: number) => {
  db.insert('warehouse', { StoreID, WarehouseName: '主仓库', Rank: 1, IsMain: 1 })
}

/** Documents name it by 0; its stock stands under its own number. */
export const mainWarehouse = (db: Db, StoreID: number) =>
  db.get<{ WarehouseID: number }>('select WarehouseID from warehouse where StoreID = ? and IsMain = 1', StoreID)?.WarehouseID ?? 0

/** The warehouse that a document names, where 0 is the main one. */
export const warehouseOf = ({ db, StoreID }: Pick<Call, 'db' | 'StoreID'>, WarehouseID: number) => {
  if (!WarehouseID) return mainWarehouse(db, StoreID)
  return db.get('select 1 from warehouse where StoreID = ? and WarehouseID = ?', StoreID, WarehouseID) ? WarehouseID : refuse('没有找到该仓库')
}

export const warehouses: Domain = {
  tables,
  seed,
  routes: [
    get('/warehouses', ({ db, StoreID }) => done(db.all<Warehouse>('select * from warehouse where StoreID = ? order by Rank, WarehouseID', StoreID))),
  ],
}
