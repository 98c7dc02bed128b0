import type { Warehouse } from '#model/stock.ts'
import type { Db } from '#server/data/db.ts'
import { may } from '#server/requests/access.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'

/** Documents name the main warehouse as 0, but its stock is stored under this id. */
export const findMainWarehouseID = (db: Db, StoreID: number) =>
  db.get<{ WarehouseID: number }>('select WarehouseID from warehouse where StoreID = ? and IsMain = 1', StoreID)?.WarehouseID ?? 0

/**
 * 0 is the main warehouse. A warehouse that was switched off is refused, unless the document already had it when it was last
 * saved (`previousID`).
 */
export const requireWarehouseID = ({ db, StoreID }: Pick<Call, 'db' | 'StoreID'>, WarehouseID: number, previousID?: number) => {
  if (!WarehouseID) return findMainWarehouseID(db, StoreID)
  const { WarehouseName, Status } = db.get<Pick<Warehouse, 'WarehouseName' | 'Status'>>(
    'select WarehouseName, Status from warehouse where StoreID = ? and WarehouseID = ?',
    StoreID, WarehouseID,
  ) ?? refuse('该仓库不存在或已被删除')
  return Status || WarehouseID === previousID ? WarehouseID : refuse('仓库“{}”已停用，请选择其他仓库', -1, WarehouseName)
}

/** Accepts employees of the store, and former ones who have documents there. 0 means the caller. */
export const requireOperatorID = ({ db, StoreID, UserID }: Call, OperatorID: number) => {
  if (!OperatorID || OperatorID === UserID) return UserID
  const known = db.get('select 1 from storeuser where StoreID = ? and UserID = ?', StoreID, OperatorID)
    ?? db.get('select 1 from posting where StoreID = ? and OperatorID = ? limit 1', StoreID, OperatorID)
  return known ? OperatorID : refuse('所选员工已不在本店，请重新选择')
}

/**
 * Only the owner and managers can choose the operator of a document. Otherwise a new document gets the caller, and a saved
 * one keeps its operator.
 */
export const resolveOperatorID = (call: Call, OperatorID: number, currentOperatorID = call.UserID) =>
  requireOperatorID(call, may(call) && OperatorID || currentOperatorID)

export const accountNameSql = (column: string) => `(select SettleAccountName from settleaccount where SettleAccountID = ${column})`

/** Only a document without money may leave out the account. */
export const requireSettleAccountID = ({ db, StoreID }: Call, SettleAccountID: number, amount: number) => {
  if (db.get('select 1 from settleaccount where SettleAccountID = ? and StoreID = ?', SettleAccountID, StoreID)) return SettleAccountID
  return amount === 0 ? 0 : refuse('结算账户不存在，请重新选择')
}
