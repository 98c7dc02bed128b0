import { z } from 'zod'
import { isInChargeOfWarehouse, joinKeeperNames } from '#model/warehouseKeepers.ts'
import { Right } from '#model/rights.ts'
import type { Warehouse } from '#model/stock.ts'
import { findMainWarehouseID } from '#server/ledger/documentReferences.ts'
import { findTablesReferencing, hasEverHeldStock } from '#server/ledger/usage.ts'
import { everyone, forbid, may } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { mergeEdit, oldValues } from '#server/requests/edits.ts'
import { checkNameIsUnique, upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { flag, int, text } from '#server/requests/fields.ts'
import { del, get, post, type Call } from '#server/requests/http.ts'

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

const columns = `*, coalesce((
  select UserName from storeuser join user using (UserID)
  where storeuser.StoreID = warehouse.StoreID and UserID = warehouse.UserID and IsValid = 1), '') as KeeperName`

/**
 * Only the owner, managers and the keeper of a warehouse may confirm or void what moves there. If it has no keeper, all who
 * may check stock can. For a transfer between two warehouses, being in charge of one of them is enough.
 */
export const checkMayManageOneWarehouse = (call: Call, ...WarehouseIDs: number[]) => {
  if (may(call)) return
  const affectedWarehouses = call.db.all<Warehouse>(
    `select ${columns} from warehouse where StoreID = ? and WarehouseID in (select value from json_each(?))`,
    call.StoreID, JSON.stringify(WarehouseIDs),
  )
  if (affectedWarehouses.some(warehouse => isInChargeOfWarehouse(warehouse, call.UserID, may(call, Right.checkStock)))) return
  const names = joinKeeperNames(affectedWarehouses)
  if (names) refuse('权限不足，需要仓库管理员或老板权限：{}', -403, names)
  forbid()
}

const record = z.object({ WarehouseID: int, WarehouseName: text, UserID: int, Status: flag, Rank: int, Desc: text, Before: oldValues })

export const warehouses: Domain = {
  tables,
  routes: [
    get('/warehouses', ({ db, StoreID }) =>
      done(db.all<Warehouse>(`select ${columns} from warehouse where StoreID = ? order by Rank, WarehouseID`, StoreID)), everyone),

    // Creates a warehouse or changes an existing one.
    post('/warehouse', record, (call, { WarehouseID: sentID, Before, ...sent }) => {
      const { db, StoreID } = call
      const WarehouseID = sentID || earlierRecordID(call, 'warehouse')
      const stored = WarehouseID
        ? db.get<Warehouse>(
          'select * from warehouse where StoreID = ? and WarehouseID = ?',
          StoreID, WarehouseID,
        ) ?? refuse('该仓库不存在或已被删除')
        : undefined
      const warehouse = stored ? mergeEdit(sent, stored, Before) : sent
      const WarehouseName = warehouse.WarehouseName.trim() || refuse('请输入仓库名称')
      checkNameIsUnique(call, 'warehouse', 'WarehouseName', WarehouseName, WarehouseID, () => refuse('仓库名称已存在', 202))
      // The main warehouse can't be disabled, since documents without a warehouse use it.
      return created(upsertRecord(call, 'warehouse', { WarehouseID }, {
        ...warehouse, WarehouseName, Status: stored?.IsMain || warehouse.Status,
      }))
    }, { only: 'owner' }),

    del('/warehouse/:warehouse', call => {
      const { db, StoreID, params } = call
      const WarehouseID = Number(params.warehouse)
      if (WarehouseID === findMainWarehouseID(db, StoreID)) refuse('主仓库不能删除', 205)
      // Products of a transfer may be on their way, and then aren't in any warehouse's stock. So the transfer itself counts.
      const hasOpenTransfer = db.get(
        'select 1 from stocktransfer where StoreID = ? and Status <> 0 and ? in (OutWarehouseID, InWarehouseID) limit 1',
        StoreID, WarehouseID,
      ) !== undefined
      if (
        hasOpenTransfer
        || hasEverHeldStock(call, WarehouseID)
        || findTablesReferencing(call, 'WarehouseID', WarehouseID, ['warehouse', 'product']).length
      ) refuse('仓库已有业务数据，不能删除；不再使用时请关闭“状态”', 205)
      return db.run('delete from warehouse where StoreID = ? and WarehouseID = ?', StoreID, WarehouseID) ? done() : refuse('该仓库不存在或已被删除')
    }, { only: 'owner' }),
  ],
}
