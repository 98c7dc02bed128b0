import { z } from 'zod'
import type { StockInOut, StockInOutInfo, StockInOutItem, WaitingStock } from '#model/stock.ts'
import { joinProductNames } from '#server/goods/goodsFields.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { stockMovement, toUnits } from '#server/ledger/movements.ts'
import { resolveOperatorID } from '#server/ledger/documentReferences.ts'
import { findNextNumber, assignNumber } from '#server/ledger/documentNumbers.ts'
import { adjustWaitingUnits, hasTwoStepStock, hasWaitingGoods, adjustGoodsInTransit } from '#server/ledger/twoStepStock.ts'
import { everyone, may } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { int, dateTime, quantity, paging, withDefault, documentNumberFilter, stamp, text } from '#server/requests/fields.ts'
import { get, post, put, type Call } from '#server/requests/http.ts'
import { pageReply, betweenDates, type Condition } from '#server/requests/listQuery.ts'
import { checkEnoughStock } from '#server/stock/shortage.ts'
import { checkMayManageOneWarehouse } from '#server/stock/warehouses.ts'
import { purchase, purchaseReturn, sale, salesReturn } from '#server/trade/orders.ts'

export const confirmationTables = `
  create table if not exists stockinout (
    StoreID integer not null,
    Kind text not null,
    OrderID integer not null,
    Source text not null,
    ROrderID integer not null,
    WarehouseID integer not null,
    ProductNames text not null,
    OperatorID integer not null,
    OrderDate text not null,
    Created text not null,
    primary key (StoreID, Kind, OrderID)
  ) without rowid;

  create table if not exists stockinoutitem (
    StoreID integer not null,
    Kind text not null,
    OrderID integer not null,
    ProductID integer not null,
    Units integer not null,
    primary key (StoreID, Kind, OrderID, ProductID)
  ) without rowid;`

/** Confirming that products leave a warehouse (stock-out) or enter it (stock-in) differs only in these points. */
interface Direction {
  Kind: 'CKD' | 'RKD'
  sign: -1 | 1
  warehouseColumn: 'OutWarehouseID' | 'InWarehouseID'
  refuseTooMany: () => never
  paths: { number: string, waiting: string, done: string, save: string, read: string, cancel: string }
}

const leaving: Direction = {
  Kind: 'CKD', sign: -1, warehouseColumn: 'OutWarehouseID',
  refuseTooMany: () => refuse('出库数量不能大于待出库数量'),
  paths: {
    number: '/stockout/orderid', waiting: '/stockouts', done: '/stockouts/list',
    save: '/stockinout/out', read: '/stockin/out', cancel: '/stockout/cancel/out',
  },
}
const entering: Direction = {
  Kind: 'RKD', sign: 1, warehouseColumn: 'InWarehouseID',
  refuseTooMany: () => refuse('入库数量不能大于待入库数量'),
  paths: {
    number: '/stockin/orderid', waiting: '/stockins', done: '/stockins/list',
    save: '/stockinout/in', read: '/stockin/in', cancel: '/stockout/cancel/in',
  },
}

const sent = z.object({
  StockInOut: z.object({ ROrderID: int, Source: text, OperatorID: int }),
  StockInOuItems: z.array(z.object({ ProductID: int, Amount: quantity })),
  RequestID: text,
})

interface WaitingProduct {
  ProductID: number
  ProductName: string
  WarehouseID: number
  Rest: number
  Price: number | null
}

/**
 * Whether the warehouse has confirmed a part of the document. Also counts products that have moved completely, which are no
 * longer listed.
 */
const isPartlyMovedSql = `exists (
  select 1 from waitinggoods as other
  where other.StoreID = goods.StoreID and other.Source = goods.Source and other.ROrderID = goods.ROrderID
    and other.WarehouseID = goods.WarehouseID and other.Rest <> other.Units)`

const waitingGoodsSql = '(select waitinggoods.*, ProductName from waitinggoods join product using (StoreID, ProductID)) as goods'

/** The warehouse confirms what really left or entered: everything in a document that still waits, or a part of it. */
const saveConfirmation = (
  call: Call,
  direction: Direction,
  { StockInOut: { Source, ROrderID, OperatorID }, StockInOuItems, RequestID }: z.infer<typeof sent>,
) => {
  const { db, StoreID, now } = call
  const { Kind, sign } = direction
  const OrderID = assignNumber(call, Kind, RequestID, mayCorrect(call))
  undoConfirmation(call, direction, OrderID)
  const moved = StockInOuItems.filter(({ Amount }) => Amount > 0).map(({ ProductID, Amount }) => {
    const goods = db.get<WaitingProduct>(`
      select ProductID, ProductName, WarehouseID, Rest, Price from ${waitingGoodsSql}
      where StoreID = ? and Source = ? and ROrderID = ? and ProductID = ? and Rest * ? > 0`, StoreID, Source, ROrderID, ProductID, sign)
    if (!goods || goods.Rest * sign < toUnits(Amount)) return direction.refuseTooMany()
    adjustWaitingUnits(call, Source, ROrderID, goods, -sign * toUnits(Amount))
    if (Source === 'DBD' && sign < 0) adjustGoodsInTransit(call, ROrderID, ProductID, toUnits(Amount))
    return { ...goods, Amount }
  })
  const { WarehouseID } = moved[0] ?? refuse('请先选择货品')
  checkMayManageOneWarehouse(call, WarehouseID)
  const row = { OrderDate: stamp(now), OperatorID: resolveOperatorID(call, OperatorID) }
  db.insert('stockinout', {
    ...row, StoreID, Kind, OrderID, Source, ROrderID, WarehouseID,
    ProductNames: joinProductNames(moved), Created: row.OrderDate,
  })
  // The confirmation stores its quantities itself, since the ledger has no movements of products that lost their stock
  // tracking in the meantime.
  for (const { ProductID, Amount } of moved) {
    db.run(`
      insert into stockinoutitem (StoreID, Kind, OrderID, ProductID, Units) values (?, ?, ?, ?, ?)
      on conflict do update set Units = Units + excluded.Units`, StoreID, Kind, OrderID, ProductID, sign * toUnits(Amount))
  }
  checkEnoughStock(call, book(call, { ...row, Kind, OrderID, RequestID },
    moved.map(({ ProductID, WarehouseID, Amount, Price }) => stockMovement(ProductID, WarehouseID, sign * Amount, Price ?? undefined))))
  return OrderID
}

/** Voids a confirmation, so that its products wait again. Returns the changes of stock, or undefined if there is no such confirmation. */
const undoConfirmation = (call: Call, { Kind }: Direction, OrderID: number) => {
  const { db, StoreID } = call
  const document = db.get<{ Source: string, ROrderID: number, WarehouseID: number }>(
    'select * from stockinout where StoreID = ? and Kind = ? and OrderID = ?',
    StoreID, Kind, OrderID,
  )
  if (!document) return undefined
  const { Source, ROrderID, WarehouseID } = document
  checkMayManageOneWarehouse(call, WarehouseID)
  const confirmed = db.all<{ ProductID: number, Units: number }>(
    'delete from stockinoutitem where StoreID = ? and Kind = ? and OrderID = ? returning ProductID, Units',
    StoreID, Kind, OrderID,
  )
  for (const { ProductID, Units } of confirmed) {
    adjustWaitingUnits(call, Source, ROrderID, { ProductID, WarehouseID }, Units)
    const canUndo = Source !== 'DBD' || Kind !== 'CKD' || adjustGoodsInTransit(call, ROrderID, ProductID, Units)
    if (!canUndo) refuse('该出库单已存在入库单，请先删除对应的入库单再作废', 205)
  }
  db.run('delete from stockinout where StoreID = ? and Kind = ? and OrderID = ?', StoreID, Kind, OrderID)
  return unbook(call, Kind, OrderID)
}

interface WaitingRow extends StockInOut {
  WarehouseID: number
  CounterpartyName?: string
}

/** Undefined for transfers, which have neither a party nor sizes. */
const findDocumentKind = (Source: string) => [sale, salesReturn, purchase, purchaseReturn].find(({ Kind }) => Kind === Source)

/** Adds the sizes from the document's lines, so that the warehouse knows which ones to hand out. */
const addSizesToStockInOutItems = (
  { db, StoreID }: Call,
  { Source, ROrderID }: Pick<StockInOut, 'Source' | 'ROrderID'>,
  items: readonly StockInOutItem[],
): StockInOutItem[] => {
  const trade = findDocumentKind(Source)
  if (!trade) return [...items]
  // Without the `+`, SQLite may read all lines of the store.
  const lines = db.all<{ ProductID: number, Spec: string, Amount: number }>(`
    select ProductID, Spec, round(sum(Amount), 4) as Amount from ${trade.lines}
    where StoreID = ? and OrderID = ?
    group by +ProductID, Spec order by min(OrderProductID)`, StoreID, ROrderID)
  const linesByProduct = Map.groupBy(lines, ({ ProductID }) => ProductID)
  return items.map(item => {
    const sizes = linesByProduct.get(item.ProductID) ?? []
    return sizes.length > 1
      ? { ...item, Spec: '', Sizes: sizes.map(({ Spec, Amount }) => ({ Spec, Amount })) }
      : { ...item, Spec: sizes[0]?.Spec || item.Spec }
  })
}

/** Callers see the customer or supplier only if they may open the document itself. */
const maySeeParty = (call: Call, { Source, OperatorID }: WaitingRow) => {
  const trade = findDocumentKind(Source)
  return trade?.read.some(right => may(call, right)) && (OperatorID === call.UserID || may(call, trade.seeAll))
}

const toWaitingStock = (call: Call, sign: number, { WarehouseID, CounterpartyName, ...row }: WaitingRow): WaitingStock => ({
  ...row,
  CounterpartyName: maySeeParty(call, { ...row, WarehouseID }) ? CounterpartyName : undefined,
  StockInOuItems: addSizesToStockInOutItems(call, row, call.db.all<StockInOutItem>(`
    select row_number() over (order by ProductID) - 1 as ItemID, 0 as GroupID,
      ProductID, ProductName, UnitID, ProductPic, Spec, abs(Rest) / 10000.0 as Amount
    from waitinggoods join product using (StoreID, ProductID)
    where StoreID = ? and Source = ? and ROrderID = ? and waitinggoods.WarehouseID = ? and Rest * ? > 0
    order by ProductID`, call.StoreID, row.Source, row.ROrderID, WarehouseID, sign)),
})

const query = z.object({
  ...paging, OrderID: documentNumberFilter, WarehouseID: withDefault(-1, int), Source: text, OperatorID: int,
  StartDate: dateTime, EndDate: dateTime,
})

const createListConditions = (call: Call, asked: z.infer<typeof query>, table: string, numberColumns: string): (Condition | false)[] => [
  [`${table}.StoreID = ?`, call.StoreID],
  betweenDates(asked.StartDate, asked.EndDate, `${table}.OrderDate`),
  asked.OrderID !== 0 && [`? in (${numberColumns})`, asked.OrderID],
  asked.WarehouseID > 0 && ['WarehouseID = ?', asked.WarehouseID],
  asked.Source !== '' && ['Source = ?', asked.Source],
  asked.OperatorID !== 0 && ['OperatorID = ?', asked.OperatorID],
]

const createConfirmationRoutes = (direction: Direction) => {
  const { Kind, sign, warehouseColumn, paths } = direction
  const columns = `*, WarehouseID as ${warehouseColumn}, 0 as GroupID, 0 as Status, instant(OrderDate) as OrderDate, instant(Created) as Created`
  return [
    get(paths.number, call => done(findNextNumber(call, Kind)), everyone),

    /** Documents with products that still wait for the warehouse. `Status` 3 = nothing is confirmed yet, 2 = a part is. */
    post(paths.waiting, query, (call, asked) => {
      const { Data, ...page } = pageReply<WaitingRow>(call, {
        columns: `ROrderID as OrderID, ROrderID, Source, WarehouseID, WarehouseID as ${warehouseColumn}, 0 as GroupID,
          group_concat(ProductName) as ProductNames, OperatorID, CounterpartyName,
          instant(posting.OrderDate) as OrderDate, iif(${isPartlyMovedSql}, 2, 3) as Status`,
        from: `${waitingGoodsSql} join posting on posting.StoreID = goods.StoreID and Kind = Source and posting.OrderID = ROrderID`,
        where: [['Rest <> 0 and Rest * ? > 0', sign], ...createListConditions(call, asked, 'posting', 'ROrderID')],
        group: 'Source, ROrderID, WarehouseID',
        order: 'posting.OrderDate desc, ROrderID desc',
      }, asked)
      return { ...page, Data: Data.map(row => toWaitingStock(call, sign, row)) }
    }, everyone),

    post(paths.done, query, (call, asked) => pageReply<StockInOut>(call, {
      columns,
      from: 'stockinout',
      where: [['Kind = ?', Kind], ...createListConditions(call, asked, 'stockinout', 'OrderID, ROrderID')],
      order: 'stockinout.OrderDate desc, OrderID desc',
    }, asked), everyone),

    // The app expects the id of a stock-in in a list, but that of a stock-out by itself.
    post(paths.save, sent, (call, confirmation) => {
      const OrderID = saveConfirmation(call, direction, confirmation)
      return created(sign > 0 ? [OrderID] : OrderID)
    }, everyone),

    get(`${paths.read}/:orderNumber`, call => {
      const { db, StoreID, params } = call
      const OrderID = Number(params.orderNumber)
      const StockInOut = db.get<StockInOut>(`
        select ${columns} from stockinout where StoreID = ? and Kind = ? and OrderID = ?`,
      StoreID, Kind, OrderID) ?? refuse('单据不存在或已被删除')
      const StockInOuItems = db.all<StockInOutItem>(`
        select row_number() over (order by ProductID) - 1 as ItemID, 0 as GroupID,
          ProductID, ProductName, Spec, UnitID, abs(Units) / 10000.0 as Amount
        from stockinoutitem join product using (StoreID, ProductID)
        where StoreID = ? and Kind = ? and OrderID = ? order by ProductID`, StoreID, Kind, OrderID)
      return done<StockInOutInfo>({ StockInOut, StockInOuItems: addSizesToStockInOutItems(call, StockInOut, StockInOuItems) })
    }, everyone),

    /** Voids a confirmation. Reply 203 = it was voided before, 205 = its products have arrived in the other warehouse. */
    put(`${paths.cancel}/:orderNumber`, z.unknown(), call => {
      // The products would wait again, but no page shows this while two-step stock is off.
      if (!hasTwoStepStock(call)) refuse('出入库管理已关闭，出入库单不能再作废')
      const changes = undoConfirmation(call, direction, Number(call.params.orderNumber))
      if (!changes) return { ret: 203 }
      checkEnoughStock(call, changes)
      return done()
    }, everyone),
  ]
}

export const confirmationRoutes = [
  ...createConfirmationRoutes(leaving),
  ...createConfirmationRoutes(entering),
  get('/checkclosestockinout', call => done(hasWaitingGoods(call) ? 0 : 1), everyone),
]
