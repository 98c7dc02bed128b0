/*
 * Lists the orders of a store's online mall and records their shipping. An order is a row of
 * `shoporder` with its lines in `shoporderproduct`; shipping changes the order's row and leaves
 * its lines alone. The first route shows the orders of one status, and the second moves an order
 * from status 1 to 2, so it then appears in the other list. A resubmitted form may correct a
 * shipment that its earlier try recorded.
 */
import { z } from 'zod'
import type { ShopOrder, ShopOrderInfo, ShopOrderProduct } from '#model/mall.ts'
import { everyone } from '#server/requests/access.ts'
import { refuse, saved } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { earlierRecordID, trackCreatedRecord } from '#server/requests/submission.ts'
import { int, dateTime, money, paging, unixSeconds, text } from '#server/requests/fields.ts'
import { post } from '#server/requests/http.ts'
import { pageReply, betweenDates } from '#server/requests/listQuery.ts'

/**
 * `Place` numbers the lines within an order, and the primary key keeps two lines from having the
 * same one. The index begins with the store and the status, by which the list filters.
 */
const tables = `
  create table if not exists shoporder (
    OrderID integer primary key autoincrement,
    StoreID integer not null,
    Status integer not null,
    CustomerName text not null,
    OrderDate text not null,
    PayTime text not null default '',
    SendTime integer not null default 0,
    TransactionID text not null default '',
    Receiver text not null,
    ReceiverPhone text not null,
    ReceivesAddress text not null,
    Express text not null default '',
    ExpressOrderNum text not null default '',
    ExpressPrice real not null default 0,
    TotalPrice real not null,
    TotalPriceFinal real not null,
    IntegralTrans real not null default 0,
    Discounts real not null default 0,
    ExemptionPrice real not null default 0
  );
  create index if not exists shoporderStatus on shoporder (StoreID, Status, OrderDate);
  create table if not exists shoporderproduct (
    StoreID integer not null,
    OrderID integer not null,
    Place integer not null,
    ProductName text not null,
    ProductClassItemName1 text not null default '',
    ProductClassItemName2 text not null default '',
    Image text not null default '',
    Price real not null,
    Amount real not null,
    TotalPriceFinal real not null,
    primary key (StoreID, OrderID, Place)
  ) without rowid;`

/**
 * These numbers are stored in `Status` and sent by clients that ask for a list, so they can't
 * change without both.
 */
const [toShip, shipped] = [1, 2]

/** What customers ordered in the store's online mall. */
export const mall: Domain = {
  tables,
  routes: [
    post(
      '/shopping/server/shoporder/list',
      z.object({ ...paging, Status: int, StartDate: dateTime, EndDate: dateTime }),
      (call, { Status, StartDate, EndDate, ...page }) => {
        const { Data: orders, ...reply } = pageReply<ShopOrder & { CustomerName: string }>(call, {
          from: 'shoporder', where: [['StoreID = ?', call.StoreID], ['Status = ?', Status], betweenDates(StartDate, EndDate)],
        }, page)
        // One query fetches the lines for the whole page. The ids are bound as a single JSON
        // array, such as `[7,9]`, as their number varies; an empty page binds `[]` and finds no
        // lines.
        const lines = call.db.all<ShopOrderProduct & { OrderID: number }>(
          'select * from shoporderproduct where StoreID = ? and OrderID in (select value from json_each(?)) order by Place',
          call.StoreID, JSON.stringify(orders.map(({ OrderID }) => OrderID)),
        )
        // `filter` keeps the order by `Place` that the query gave.
        const Data = orders.map(({ CustomerName, ...ShopOrder }): ShopOrderInfo =>
          ({ ShopOrder, ShopOrderProductList: lines.filter(({ OrderID }) => OrderID === ShopOrder.OrderID), CustomerName }))
        return { ...reply, Data }
      },
      everyone,
    ),

    post(
      '/shopping/sendproduct',
      z.object({ OrderID: int, Express: text, ExpressPrice: money, ExpressOrderNum: text }),
      ({ db, StoreID, now, submission }, { OrderID, ...sent }) => {
        // Removes white space inside the number too: ` SF 1234 ` becomes `SF1234`. A number of
        // nothing but spaces ends up empty and is refused.
        const ExpressOrderNum = sent.ExpressOrderNum.replace(/\s/g, '')
        if (!ExpressOrderNum) refuse('快递单号不能为空')
        if (sent.ExpressPrice < 0) refuse('金额不能小于零')
        // True if an earlier try of this form has already shipped this order. Its status is then
        // 2, so the check below would refuse the correction.
        const isCorrected = earlierRecordID({ submission }, 'shoporder') === OrderID
        if (
          !isCorrected
          && !db.get('select 1 from shoporder where StoreID = ? and OrderID = ? and Status = ?', StoreID, OrderID, toShip)
        ) refuse('这个订单已经发货，或已不存在')
        // `ExpressOrderNum` must come after `...sent`, or the number as typed would replace the
        // one without spaces.
        db.update('shoporder', { ...sent, ExpressOrderNum, Status: shipped, SendTime: unixSeconds(now) }, { StoreID, OrderID })
        // The order wasn't created here, but it is noted as if it were, so that a later try of the
        // form finds it through `earlierRecordID`.
        trackCreatedRecord(submission, 'shoporder', 'OrderID', OrderID)
        return saved()
      },
      everyone,
    ),
  ],
}
