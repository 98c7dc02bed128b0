import { z } from 'zod'
import type { StockTransfer, StockTransferInfo, StockTransferItem } from '#model/stock.ts'
import { requireProductFieldsOfLine, joinProductNames, specSql } from '#server/goods/goodsFields.ts'
import { accountMovement, stockMovement, type Movement } from '#server/ledger/movements.ts'
import { requireSettleAccountID, resolveOperatorID, requireWarehouseID } from '#server/ledger/documentReferences.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'
import { bookGoodsDocument, checkWarehouseHasNotConfirmed, unbookGoodsDocument } from '#server/ledger/twoStepStock.ts'
import { checkMayEnterFee, everyone } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { documentDate, int, dateTime, money, quantity, paging, withDefault, documentNumberFilter, stamp, text } from '#server/requests/fields.ts'
import { get, post, put, type Call } from '#server/requests/http.ts'
import { pageReply, betweenDates } from '#server/requests/listQuery.ts'
import { checkAvailableStock, checkEnoughStock } from '#server/stock/shortage.ts'
import { checkMayManageOneWarehouse } from '#server/stock/warehouses.ts'

/** `Status` 0 is a voided transfer. */
export const transferTables = `
  create table if not exists stocktransfer (
    StoreID integer not null,
    OrderID integer not null,
    OutWarehouseID integer not null,
    InWarehouseID integer not null,
    OrderDate text not null,
    OperatorID integer not null,
    Cost real not null,
    SettleAccountID integer not null,
    Desc text not null,
    ProductNames text not null,
    Status integer not null default 1,
    Created text not null,
    primary key (StoreID, OrderID)
  ) without rowid;

  create table if not exists stocktransferitem (
    StoreID integer not null,
    OrderID integer not null,
    ItemID integer not null,
    ProductID integer not null,
    ProductName text not null,
    UnitID integer not null,
    Amount real not null,
    primary key (StoreID, OrderID, ItemID)
  ) without rowid;`

const sent = z.object({
  StockTransfer: z.object({
    OutWarehouseID: int, InWarehouseID: int, OrderDate: dateTime, OperatorID: int, Cost: money, SettleAccountID: int, Desc: text,
  }),
  StockTransferItems: z.array(z.object({ ProductID: int, ProductName: text, UnitID: int, Amount: quantity })),
  RequestID: text,
})

type Transfer = Pick<StockTransfer, 'OutWarehouseID' | 'InWarehouseID' | 'Cost' | 'SettleAccountID'>

const createTransferMovements = (
  { OutWarehouseID, InWarehouseID, Cost, SettleAccountID }: Transfer,
  items: readonly Pick<StockTransferItem, 'ProductID' | 'Amount'>[],
): Movement[] => [
  ...items.flatMap(
    ({ ProductID, Amount }) => [stockMovement(ProductID, OutWarehouseID, -Amount), stockMovement(ProductID, InWarehouseID, Amount)],
  ),
  accountMovement(SettleAccountID, -Cost),
]

const saveTransfer = (call: Call, { StockTransfer: transfer, StockTransferItems, RequestID }: z.infer<typeof sent>): number => {
  const { db, StoreID } = call
  checkMayEnterFee(call, transfer.Cost)
  const OutWarehouseID = requireWarehouseID(call, transfer.OutWarehouseID)
  const InWarehouseID = requireWarehouseID(call, transfer.InWarehouseID)
  if (OutWarehouseID === InWarehouseID) refuse('调出仓库和调入仓库不能相同')
  if (transfer.Cost < 0) refuse('金额不能小于零')
  if (!StockTransferItems.length) refuse('请先选择货品')
  if (StockTransferItems.some(({ Amount }) => Amount <= 0)) refuse('货品数量不能为0')
  const items = StockTransferItems.map((item, ItemID) => {
    const { ProductName, UnitID } = requireProductFieldsOfLine(call, item)
    return { ...item, ItemID, ProductName, UnitID }
  })
  const row = {
    ...transfer, OutWarehouseID, InWarehouseID,
    OrderDate: documentDate(transfer.OrderDate, call.now),
    OperatorID: resolveOperatorID(call, transfer.OperatorID),
    SettleAccountID: requireSettleAccountID(call, transfer.SettleAccountID, transfer.Cost),
    ProductNames: joinProductNames(items),
  }
  const OrderID = assignNumber(call, 'DBD', RequestID, mayCorrect(call))
  for (const table of ['stocktransfer', 'stocktransferitem']) {
    db.run(`delete from ${table} where StoreID = ? and OrderID = ?`, StoreID, OrderID)
  }
  db.insert('stocktransfer', { ...row, StoreID, OrderID, Created: stamp(call.now) })
  for (const item of items) db.insert('stocktransferitem', { ...item, StoreID, OrderID })
  checkAvailableStock(call, bookGoodsDocument(
    call,
    { Kind: 'DBD', OrderID, OrderDate: row.OrderDate, OperatorID: row.OperatorID, RequestID },
    createTransferMovements(row, items),
  ))
  return OrderID
}

/** How much of a transfer is confirmed: 0 = all, 2 = a part, 3 = nothing. Without two-step stock it is 0 immediately. */
const confirmationStatusSql = (confirmedUnits: string, allUnits: string) => `(
  select case ${confirmedUnits} when ${allUnits} then 0 when 0 then 3 else 2 end from waitinggoods
  where waitinggoods.StoreID = stocktransfer.StoreID and Source = 'DBD' and ROrderID = stocktransfer.OrderID)`
const unitsToLeaveSql = 'total(iif(Units < 0, -Units, 0))'

/** The app gets dates as Unix seconds. */
const columns = `*, OrderID as ID, instant(OrderDate) as OrderDate, instant(Created) as Created,
  ${confirmationStatusSql('total(iif(Units < 0, Rest - Units, 0))', unitsToLeaveSql)} as OutStatus,
  ${confirmationStatusSql('total(iif(Units > 0, Units - Rest, 0))', unitsToLeaveSql)} as InStatus`

const query = z.object({
  ...paging, OrderID: documentNumberFilter, OperatorID: int, OutWarehouseID: withDefault(-1, int), InWarehouseID: withDefault(-1, int),
  Status: withDefault(-1, int),
  StartDate: dateTime, EndDate: dateTime, CreatedStartDate: dateTime, CreatedEndDate: dateTime,
})

export const transferRoutes = [
  post('/stocktransfer', sent, (call, transfer) => created(saveTransfer(call, transfer)), everyone),

  post('/stocktransfers', query, (call, asked) => pageReply<StockTransfer>(call, {
    columns,
    from: 'stocktransfer',
    where: [
      ['StoreID = ?', call.StoreID],
      betweenDates(asked.StartDate, asked.EndDate, 'stocktransfer.OrderDate'),
      betweenDates(asked.CreatedStartDate, asked.CreatedEndDate, 'stocktransfer.Created'),
      asked.OrderID !== 0 && ['OrderID = ?', asked.OrderID],
      asked.OperatorID !== 0 && ['OperatorID = ?', asked.OperatorID],
      asked.OutWarehouseID > 0 && ['OutWarehouseID = ?', asked.OutWarehouseID],
      asked.InWarehouseID > 0 && ['InWarehouseID = ?', asked.InWarehouseID],
      asked.Status !== -1 && ['Status = ?', asked.Status],
    ],
  }, asked), everyone),

  get('/stocktransfer/orderid/:orderNumber', ({ db, StoreID, params }) => {
    const OrderID = Number(params.orderNumber)
    const StockTransfer = db.get<StockTransfer>(`select ${columns} from stocktransfer where StoreID = ? and OrderID = ?`, StoreID, OrderID)
      ?? refuse('单据不存在或已被删除')
    const StockTransferItems = db.all<StockTransferItem>(`
      select *, Amount as OldAmount, ${specSql('stocktransferitem')} from stocktransferitem
      where StoreID = ? and OrderID = ? order by ItemID`, StoreID, OrderID)
    return done<StockTransferInfo>({ StockTransfer, StockTransferItems })
  }, everyone),

  /** Voids a transfer. Reply 203 = it was voided before, 205 = a warehouse has confirmed a part of it. */
  put('/stocktransfer/status/:transfer', z.unknown(), call => {
    const key = { StoreID: call.StoreID, OrderID: Number(call.params.transfer) }
    const { Status, OutWarehouseID, InWarehouseID, Cost } = call.db.get<StockTransfer>(
      'select * from stocktransfer where StoreID = ? and OrderID = ?',
      key.StoreID, key.OrderID,
    ) ?? refuse('单据不存在或已被删除')
    if (!Status) return { ret: 203 }
    checkMayManageOneWarehouse(call, OutWarehouseID, InWarehouseID)
    checkMayEnterFee(call, Cost)
    checkWarehouseHasNotConfirmed(call, 'DBD', key.OrderID, () => refuse('该调拨单已存在出入库单，请先作废对应的出入库单再作废', 205))
    call.db.update('stocktransfer', { Status: 0 }, key)
    checkEnoughStock(call, unbookGoodsDocument(call, 'DBD', key.OrderID))
    return done()
  }, everyone),
]
