import { z } from 'zod'
import { foldForSearch } from '#model/textNormalization.ts'
import type { Reply } from '#model/reply.ts'
import type { AssembleInfo, AssembleItem, AssembleOrder } from '#model/stock.ts'
import { containsSql } from '#server/data/search.ts'
import { requireProductFieldsOfLine, joinProductNames, specSql } from '#server/goods/goodsFields.ts'
import { calculateUnitCostsOfAssembly } from '#server/ledger/averageCosts.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { accountMovement, stockMovement } from '#server/ledger/movements.ts'
import { requireSettleAccountID, resolveOperatorID, requireWarehouseID } from '#server/ledger/documentReferences.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'
import { checkMayEnterFee, everyone } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { documentDate, int, dateTime, money, num, quantity, paging, stamp, text } from '#server/requests/fields.ts'
import { del, get, post, type Call } from '#server/requests/http.ts'
import { pageReply, betweenDates } from '#server/requests/listQuery.ts'
import { checkAvailableStock, checkEnoughStock } from '#server/stock/shortage.ts'

/** An assembly makes products from others, or takes them apart. */
export const assemblyTables = `
  create table if not exists productassemble (
    StoreID integer not null,
    AssembleID integer not null,
    OrderDate text not null,
    OperatorID integer not null,
    Creator integer not null,
    FromWarehouseID integer not null,
    TargetWarehouseID integer not null,
    OldTotalPrice real not null,
    NewTotalPrice real not null,
    FromProductNames text not null,
    TargetProductNames text not null,
    Desc text not null,
    SettleAccountID integer not null,
    Expend real not null,
    Status integer not null default 0,
    Created text not null,
    primary key (StoreID, AssembleID)
  ) without rowid;

  create table if not exists productassembleitem (
    StoreID integer not null,
    AssembleID integer not null,
    ItemID integer not null,
    ProductID integer not null,
    ProductName text not null,
    UnitID integer not null,
    Amount real not null,
    Price real not null,
    Type integer not null,
    primary key (StoreID, AssembleID, ItemID)
  ) without rowid;
  create index if not exists productassembleitemUsed on productassembleitem (StoreID, ProductID) where Type = 0;`

const sent = z.object({
  data: z.object({
    OrderDate: dateTime, OperatorID: int, FromWarehouseID: int, TargetWarehouseID: int,
    OldTotalPrice: money, NewTotalPrice: money, Desc: text, SettleAccountID: int, Expend: money,
  }),
  items: z.array(z.object({ ProductID: int, ProductName: text, UnitID: int, Amount: quantity, Price: num, Type: int })),
  RequestID: text,
})

const saveAssembly = (call: Call, { data, items: sentItems, RequestID }: z.infer<typeof sent>): number => {
  const { db, StoreID, UserID, now } = call
  checkMayEnterFee(call, data.Expend)
  const items = sentItems.map((item, ItemID) => {
    const { ProductName, UnitID } = requireProductFieldsOfLine(call, item)
    return { ...item, ItemID, ProductName, UnitID }
  })
  const used = items.filter(({ Type }) => Type === 0)
  const made = items.filter(({ Type }) => Type === 1)
  if (!used.length || !made.length) refuse('请先选择货品')
  if (used.some(({ ProductID }) => made.some(other => other.ProductID === ProductID))) refuse('原货品与新货品不能是相同的货品')
  if (items.some(({ Amount }) => Amount <= 0)) refuse('货品数量不能为0')
  if (data.Expend < 0 || items.some(({ Price }) => Price < 0)) refuse('金额不能小于零')
  const row = {
    ...data,
    OrderDate: documentDate(data.OrderDate, now),
    OperatorID: resolveOperatorID(call, data.OperatorID),
    Creator: UserID,
    FromWarehouseID: requireWarehouseID(call, data.FromWarehouseID),
    TargetWarehouseID: requireWarehouseID(call, data.TargetWarehouseID),
    SettleAccountID: requireSettleAccountID(call, data.SettleAccountID, data.Expend),
    FromProductNames: joinProductNames(used),
    TargetProductNames: joinProductNames(made),
  }
  const AssembleID = assignNumber(call, 'ZC', RequestID, mayCorrect(call))
  deleteAssemblyRows(call, AssembleID)
  db.insert('productassemble', { ...row, StoreID, AssembleID, Created: stamp(now) })
  for (const item of items) db.insert('productassembleitem', { ...item, StoreID, AssembleID })

  const prices = calculateUnitCostsOfAssembly(call, { OrderDate: row.OrderDate, AssembleID })
  checkAvailableStock(call, book(
    call,
    { Kind: 'ZC', OrderID: AssembleID, OrderDate: row.OrderDate, OperatorID: row.OperatorID, RequestID },
    [
      ...used.map(({ ProductID, Amount }) => stockMovement(ProductID, row.FromWarehouseID, -Amount)),
      ...made.map(({ ProductID, Amount }) => stockMovement(ProductID, row.TargetWarehouseID, Amount, prices.get(ProductID))),
      accountMovement(row.SettleAccountID, -row.Expend),
    ],
  ))
  return AssembleID
}

const deleteAssemblyRows = ({ db, StoreID }: Call, AssembleID: number) => {
  db.run('delete from productassembleitem where StoreID = ? and AssembleID = ?', StoreID, AssembleID)
  return db.get<Pick<AssembleOrder, 'Expend'>>(
    'delete from productassemble where StoreID = ? and AssembleID = ? returning Expend',
    StoreID, AssembleID,
  )
}

/** Deletes an assembly and undoes its changes. The products that it made must still be in stock. Reply 203 = it was deleted before. */
const removeAssembly = (call: Call, AssembleID: number): Reply => {
  const deleted = deleteAssemblyRows(call, AssembleID)
  if (!deleted) return { ret: 203 }
  checkMayEnterFee(call, deleted.Expend)
  checkEnoughStock(call, unbook(call, 'ZC', AssembleID))
  return done()
}

/** The app gets dates as Unix seconds. */
const columns = `*, instant(OrderDate) as OrderDate, instant(Created) as Created`

export const assemblyRoutes = [
  post('/productassemble', sent, (call, assembly) => created(saveAssembly(call, assembly)), everyone),

  post('/productassemblelogs', z.object({ ...paging, ID: int, Name: text, Start: dateTime, End: dateTime }), (call, asked) =>
    pageReply<AssembleOrder>(call, {
      columns,
      from: 'productassemble',
      where: [
        ['StoreID = ?', call.StoreID],
        betweenDates(asked.Start, asked.End, 'productassemble.OrderDate'),
        asked.ID !== 0 && ['AssembleID = ?', asked.ID],
        // People may also type a document's number with its letters, such as ZC12.
        asked.Name !== '' && [
          `${containsSql(`concat_ws(',', FromProductNames, TargetProductNames)`)} or 'ZC' || AssembleID = ?`,
          foldForSearch(asked.Name),
          asked.Name.trim().toUpperCase(),
        ],
      ],
      order: 'productassemble.OrderDate desc, AssembleID desc',
    }, asked), everyone),

  get('/productassembleinfo/:assemble', ({ db, StoreID, params }) => {
    const AssembleID = Number(params.assemble)
    const data = db.get<AssembleOrder>(`select ${columns} from productassemble where StoreID = ? and AssembleID = ?`, StoreID, AssembleID)
      ?? refuse('单据不存在或已被删除')
    const items = db.all<AssembleItem>(`
      select *, ${specSql('productassembleitem')} from productassembleitem
      where StoreID = ? and AssembleID = ? order by ItemID`, StoreID, AssembleID)
    return done<AssembleInfo>({ data, items })
  }, everyone),

  del('/productassemblelog/:assemble', call => removeAssembly(call, Number(call.params.assemble)), everyone),
]
