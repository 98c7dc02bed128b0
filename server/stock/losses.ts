import { z } from 'zod'
import { foldForSearch } from '#model/textNormalization.ts'
import { Right } from '#model/rights.ts'
import { cents, round } from '#model/rounding.ts'
import type { ProductLossStat, ReasonLossStat, ScrapOrder, ScrapOrderPage, ScrapType } from '#model/stock.ts'
import { containsSql } from '#server/data/search.ts'
import { requireProductFieldsOfLine, specSql } from '#server/goods/goodsFields.ts'
import { findUnitCost } from '#server/ledger/documentCosts.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { stockMovement } from '#server/ledger/movements.ts'
import { requireWarehouseID } from '#server/ledger/documentReferences.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'
import { balanceOf } from '#server/ledger/typedBalances.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { dayWithCurrentTime, int, dateTime, quantity, paging, dateRange, documentNumberFilter, stamp, text } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'
import { selectAll, pageReply, betweenDates, type Condition } from '#server/requests/listQuery.ts'

export const lossTables = `
  create table if not exists scraptype (
    ScrapTypeID integer primary key autoincrement,
    StoreID integer not null,
    ScrapTypeName text not null
  );
  create index if not exists scraptypeStore on scraptype (StoreID);

  create table if not exists scraporder (
    StoreID integer not null,
    ScrapOrderID integer not null,
    ProductID integer not null,
    ProductName text not null,
    Status integer not null default 0,
    UnitID integer not null,
    StoreCountBefore real not null,
    StoreCountAfter real not null,
    ScrapCount real not null,
    LossMoney real not null,
    ScrapTypeID integer not null,
    Operator integer not null,
    OptionalDate text not null,
    Created text not null,
    WarehouseID integer not null,
    primary key (StoreID, ScrapOrderID)
  ) without rowid;
  create index if not exists scraporderDate on scraporder (StoreID, OptionalDate);
  create index if not exists scraporderProduct on scraporder (StoreID, ProductID, OptionalDate);`

const sent = z.object({
  ProductID: int, ProductName: text, UnitID: int, ScrapCount: quantity, ScrapTypeID: int,
  OptionalDate: dateTime, WarehouseID: int, RequestID: text,
})

const saveLoss = (call: Call, { RequestID, ...loss }: z.infer<typeof sent>): number => {
  const { db, StoreID, UserID: Operator, now } = call
  const { ProductID, ScrapCount } = loss
  if (ScrapCount <= 0) refuse('报损数量不能为0')
  const { ProductName, UnitID } = requireProductFieldsOfLine(call, loss)
  const ScrapOrderID = assignNumber(call, 'BS', RequestID, mayCorrect(call))
  db.run('delete from scraporder where StoreID = ? and ScrapOrderID = ?', StoreID, ScrapOrderID)
  unbook(call, 'BS', ScrapOrderID)
  const WarehouseID = requireWarehouseID(call, loss.WarehouseID)
  const StoreCountBefore = balanceOf(call, 'stock', ProductID, WarehouseID)
  if (ScrapCount > StoreCountBefore) refuse('报损数量不能大于库存数量')
  // A loss gets the time of saving, so that it comes after purchases of the same day, and doesn't change their average cost.
  const OptionalDate = dayWithCurrentTime(loss.OptionalDate, now)
  db.insert('scraporder', {
    ...loss, ProductName, UnitID, StoreID, ScrapOrderID, WarehouseID, OptionalDate, Operator, Created: stamp(now),
    StoreCountBefore, StoreCountAfter: round(StoreCountBefore - ScrapCount, 4),
    LossMoney: cents(ScrapCount * findUnitCost(call, ProductID, OptionalDate)),
  })
  book(call, { Kind: 'BS', OrderID: ScrapOrderID, OrderDate: OptionalDate, OperatorID: Operator, RequestID },
    [stockMovement(ProductID, WarehouseID, -ScrapCount)])
  return ScrapOrderID
}

const figures = 'round(total(ScrapCount), 4) as ScrapCount, round(total(LossMoney), 2) as LossMoney'

const query = z.object({
  ...paging, Start: dateTime, End: dateTime, OperaterID: int, OrderID: documentNumberFilter,
  ProductID: int, ProductName: text, ScrapTypeID: int, OrderTypeID: int,
})

export const lossRoutes = [
  get('/scraptype/list', ({ db, StoreID }) =>
    done(db.all<ScrapType>('select ScrapTypeID, ScrapTypeName from scraptype where StoreID = ? order by ScrapTypeID', StoreID)), everyone),

  post('/scraporder', sent, (call, loss) => created(saveLoss(call, loss)), { right: Right.reportLoss }),

  post('/scraporder/list', query, (call, asked) => {
    const from = 'scraporder'
    const where: (Condition | false)[] = [
      ['StoreID = ?', call.StoreID],
      betweenDates(asked.Start, asked.End, 'OptionalDate'),
      asked.OrderID !== 0 && ['ScrapOrderID = ?', asked.OrderID],
      asked.OperaterID !== 0 && ['Operator = ?', asked.OperaterID],
      asked.ScrapTypeID !== 0 && ['ScrapTypeID = ?', asked.ScrapTypeID],
      asked.ProductName !== '' && [containsSql('ProductName'), foldForSearch(asked.ProductName)],
    ]
    const { Data: rows, Amount } = pageReply<ScrapOrder>(call, {
      columns: `*, ${specSql('scraporder')}, instant(Created) as Created,
        (select UserName from user where UserID = Operator) as OperatorName`,
      from, where, order: 'OptionalDate desc, ScrapOrderID desc',
    }, asked)
    const sumBy = <Row>(group: string, columns: string) =>
      selectAll<Row>(call, { from, where, group, columns: `${columns}, ${figures}`, order: 'LossMoney desc' })
    return {
      ...done<ScrapOrderPage>({
        ScrapOrderStatList: rows,
        ScrapStatScrapTypeList: sumBy('ScrapTypeID', 'ScrapTypeID, count(*) as Count'),
        ScrapStatProductList: sumBy('ProductID', 'ProductID, ProductName'),
      }),
      Amount,
    }
  }, { right: Right.seeStockChecks }),

  /** Losses by product: one page if `OrderTypeID` is 2, otherwise all. */
  post('/scraporder/search/list', query, (call, asked) => {
    const source = {
      from: 'scraporder join product using (StoreID, ProductID)',
      where: [['StoreID = ?', call.StoreID], betweenDates(asked.Start, asked.End, 'OptionalDate')] satisfies Condition[],
      columns: `ProductID, product.ProductName, Spec, ${figures}`,
      group: 'ProductID',
      order: 'LossMoney desc, ProductID',
    }
    return asked.OrderTypeID === 2 ? pageReply<ProductLossStat>(call, source, asked) : done(selectAll<ProductLossStat>(call, source))
  }, { right: [Right.lossStatistics, Right.reportLoss] }),

  /** A product's losses, grouped by reason. */
  post('/scraporder/search/detail/list', query, ({ db, StoreID }, asked) => {
    const { from, to } = dateRange(asked.Start, asked.End)
    return done(db.all<ReasonLossStat>(`
      select ScrapTypeID, ${figures} from scraporder
      where StoreID = ? and ProductID = ? and OptionalDate between ? and ?
      group by ScrapTypeID`, StoreID, asked.ProductID, from, to))
  }, { right: [Right.lossStatistics, Right.reportLoss] }),
]
