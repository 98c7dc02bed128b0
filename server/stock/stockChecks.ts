import { z } from 'zod'
import { Right } from '#model/rights.ts'
import { cents, round } from '#model/rounding.ts'
import type { ProductCheckStock, ProductCheckStockDetail } from '#model/stock.ts'
import { sumOf } from '#server/data/amounts.ts'
import { requireProductFieldsOfLine, joinProductNames, specSql } from '#server/goods/goodsFields.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { stockMovement, toAmount } from '#server/ledger/movements.ts'
import { requireWarehouseID, resolveOperatorID } from '#server/ledger/documentReferences.ts'
import { findNextNumber, assignNumber } from '#server/ledger/documentNumbers.ts'
import { balanceOf } from '#server/ledger/typedBalances.ts'
import { everyone, may } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { documentDate, int, dateTime, num, quantity, paging, documentNumberFilter, stamp, text } from '#server/requests/fields.ts'
import { del, get, post, type Call } from '#server/requests/http.ts'
import { pageReply, selectTotals, betweenDates, type Condition } from '#server/requests/listQuery.ts'

export const stockCheckTables = `
  create table if not exists productcheckstock (
    StoreID integer not null,
    OrderID integer not null,
    OrderDate text not null,
    OperatorID integer not null,
    WarehouseID integer not null,
    Remark text not null,
    ProductNames text not null,
    TotalOldStockAmount real not null,
    TotalNewStockAmount real not null,
    TotalProfitAndLossAmount real not null,
    TotalProfitAndLossMoney real not null,
    Created text not null,
    primary key (StoreID, OrderID)
  ) without rowid;
  create index if not exists productcheckstockDate on productcheckstock (StoreID, OrderDate);

  create table if not exists productcheckstockdetail (
    StoreID integer not null,
    OrderID integer not null,
    ID integer not null,
    ProductID integer not null,
    ProductName text not null,
    ProductPic text not null,
    BarCode text not null,
    UnitName text not null,
    OldStockAmount real not null,
    NewStockAmount real not null,
    CostPrice real not null,
    ProfitAndLossAmount real not null,
    Remark text not null,
    primary key (StoreID, OrderID, ID)
  ) without rowid;
  create index if not exists productcheckstockdetailProduct on productcheckstockdetail (StoreID, ProductID);`

const line = z.object({
  ProductID: int, ProductName: text, ProductPic: text, BarCode: text, UnitName: text,
  NewStockAmount: quantity, CostPrice: num.optional(), Remark: text,
  // The clock of a phone may be wrong, so it sends how many seconds ago the product was counted.
  SecondsAgo: num.transform(seconds => stamp(new Date(Date.now() - seconds * 1000))),
})

const sent = z.object({
  ProductCheckStock: z.object({ OperatorID: int, WarehouseID: int, OrderDate: dateTime, Remark: text }),
  ProductCheckStockDetails: z.array(line),
  RequestID: text,
})

/**
 * The stock in the ledger when the product was counted: the current stock without later sales, purchases and the like. Later
 * stock checks and manually entered balances are kept, because they corrected the stock.
 */
const calculateStockWhenCounted = (call: Call, ProductID: number, WarehouseID: number, countedAt: string) => {
  const since = call.db.get<{ Units: number }>(`
    select total(Units) as Units from movement
    where StoreID = ? and Account = 'stock' and ItemID = ? and PlaceID = ?
      and OrderDate > ? and OrderDate <= ? and Kind not in ('PDD', 'QC')`,
  call.StoreID, ProductID, WarehouseID, countedAt, stamp(call.now))
  return round(balanceOf(call, 'stock', ProductID, WarehouseID) - toAmount(since?.Units ?? 0), 4)
}

/**
 * Changes the stock by the difference between the counted quantity and the ledger's stock at the time of counting. The old
 * stock that the app sends is ignored.
 */
const saveStockCheck = (call: Call, { ProductCheckStock: check, ProductCheckStockDetails, RequestID }: z.infer<typeof sent>): number => {
  const { db, StoreID } = call
  const OrderID = assignNumber(call, 'PDD', RequestID, mayCorrect(call))
  deleteStockCheck(call, OrderID)
  const WarehouseID = requireWarehouseID(call, check.WarehouseID)
  const countedByProduct = new Map<number, number>()
  const lines = ProductCheckStockDetails.map(({ SecondsAgo: at, ...sentLine }, index) => {
    const { ProductID, NewStockAmount } = sentLine
    if (NewStockAmount < 0) refuse('实际数量不能小于0')
    const OldStockAmount = countedByProduct.get(ProductID) ?? calculateStockWhenCounted(call, ProductID, WarehouseID, at)
    countedByProduct.set(ProductID, NewStockAmount)
    const ProfitAndLossAmount = round(NewStockAmount - OldStockAmount, 4)
    const { ProductName, ProductPic, BarCode, UnitCost } = requireProductFieldsOfLine(call, sentLine)
    // Only callers who may see costs can type one.
    const CostPrice = may(call, Right.seeStockCost) ? sentLine.CostPrice ?? UnitCost : UnitCost
    return { ...sentLine, ProductName, ProductPic, BarCode, CostPrice, ID: index + 1, OldStockAmount, ProfitAndLossAmount }
  })
  const order = {
    ...check,
    WarehouseID,
    OrderDate: documentDate(check.OrderDate, call.now),
    OperatorID: resolveOperatorID(call, check.OperatorID),
    ProductNames: joinProductNames(lines),
    TotalOldStockAmount: sumOf(lines, ({ OldStockAmount }) => OldStockAmount),
    TotalNewStockAmount: sumOf(lines, ({ NewStockAmount }) => NewStockAmount),
    TotalProfitAndLossAmount: round(sumOf(lines, ({ ProfitAndLossAmount }) => ProfitAndLossAmount), 4),
    TotalProfitAndLossMoney: cents(sumOf(lines, ({ ProfitAndLossAmount, CostPrice }) => ProfitAndLossAmount * CostPrice)),
  }
  db.insert('productcheckstock', { ...order, StoreID, OrderID, Created: stamp(call.now) })
  for (const row of lines) db.insert('productcheckstockdetail', { ...row, StoreID, OrderID })
  book(call, { Kind: 'PDD', OrderID, OrderDate: order.OrderDate, OperatorID: order.OperatorID, RequestID },
    lines.map(({ ProductID, ProfitAndLossAmount }) => stockMovement(ProductID, WarehouseID, ProfitAndLossAmount)))
  return OrderID
}

const deleteStockCheck = (call: Call, OrderID: number) => {
  const removed = call.db.run('delete from productcheckstock where StoreID = ? and OrderID = ?', call.StoreID, OrderID)
  call.db.run('delete from productcheckstockdetail where StoreID = ? and OrderID = ?', call.StoreID, OrderID)
  unbook(call, 'PDD', OrderID)
  return removed
}

const query = z.object({ ...paging, OperatorID: int, OrderID: documentNumberFilter, StartDate: dateTime, EndDate: dateTime })

export const stockCheckRoutes = [
  get('/productcheckstockid', call => done(findNextNumber(call, 'PDD')), everyone),

  post('/productcheckstockpost', sent, (call, body) => created(saveStockCheck(call, body)), { right: Right.checkStock }),

  get('/productcheckstockdetailsbyorderid/:order', ({ db, StoreID, params }) => done(db.all<ProductCheckStockDetail>(`
    select *, '' as ListRemark, ${specSql('productcheckstockdetail')} from productcheckstockdetail
    where StoreID = ? and OrderID = ? order by ID`, StoreID, Number(params.order))), { right: [Right.seeStockChecks, Right.checkStock] }),

  del('/productcheckstockdel/:document', call =>
    deleteStockCheck(call, Number(call.params.document)) ? done() : refuse('单据不存在或已被删除'), { right: Right.checkStock }),

  post('/productcheckstockpagelist', query, (call, asked) => {
    const where: (Condition | false)[] = [
      ['StoreID = ?', call.StoreID],
      betweenDates(asked.StartDate, asked.EndDate),
      asked.OperatorID !== 0 && ['OperatorID = ?', asked.OperatorID],
      asked.OrderID !== 0 && ['OrderID = ?', asked.OrderID],
    ]
    const page = pageReply<ProductCheckStock>(call, { columns: '*, OrderID as ID', from: 'productcheckstock', where }, asked)
    if (!may(call, Right.seeStockCost)) return page
    const { Sum = 0 } = selectTotals<{ Sum: number }>(call, {
      columns: 'round(total(TotalProfitAndLossMoney), 2) as Sum',
      from: 'productcheckstock',
      where,
    }) ?? {}
    return { ...page, Sum }
  }, { right: Right.seeStockChecks }),
]
