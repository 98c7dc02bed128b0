/*
 * Checks how SQLite would run the app's queries in a large store, without filling one. Each test
 * records the SQL that reaches `prepare` while requests run, and has SQLite explain the plans of
 * the statements it is interested in. Invented statistics take the place of the real ones, because
 * with the few rows of a test store the planner might choose differently.
 */
import { DatabaseSync } from 'node:sqlite'
import { expect, test, vi } from 'vitest'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

/** Tables that get new rows every day, so no request may read all of a store's rows. */
const grown = [
  'salesorder', 'saleorderproduct', 'salesreturnorder', 'salesreturnorderproduct',
  'purchaseorder', 'purchaseorderproduct', 'purchasereturnorder', 'purchasereturnorderproduct',
  'posting', 'movement', 'waitinggoods',
]

test('no query of common requests reads all documents of a store, or all products or customers of the server', async () => {
  // Spies before the store is filled, so the statements of the setup are checked too.
  const prepared = vi.spyOn(DatabaseSync.prototype, 'prepare')
  const { api, db, customer, supplier, goods, cash } = await startFilledTestStore()
  const lines = [createLine(goods, 1, 10)]
  const sale = { CustomerID: customer, TotalPriceFinal: 10 }
  // The order matters: later requests refer by the number 1 to documents that earlier ones have
  // stored, and a document is deleted only after the requests that need it.
  const requests: Parameters<typeof api>[] = [
    ['POST', '/sales/reserveorder', { ReserveOrder: { CustomerID: customer }, ReserveOrderProducts: lines }],
    ['POST', '/salesorderinfo', { SalesOrder: { ...sale, ReserveOrderID: 1 }, SaleOrderProducts: lines }],
    ['PUT', '/salesorderinfo', { SalesOrder: { ...sale, OrderID: 1 }, SaleOrderProducts: lines }],
    ['GET', '/salesorder/list/reserveorderid/1'],
    ['POST', '/collectionorder', { CustomerID: customer, Pay: 10, SettleAccountID: cash, SalesOrderIDs: '1' }],
    ['GET', '/salesorderbyrepaymentorder/1'],
    ['DELETE', '/collectionorder/1'],
    ['POST', '/salesreturnorderinfo', { SalesOrder: { ...sale, SalesOrderID: 1 }, SaleOrderProducts: lines }],
    ['POST', '/purchaseorder', { PurchaseOrder: { SupplierID: supplier, TotalPriceFinal: 10 }, PurchaseOrderProducts: lines }],
    ['POST', '/purchaseordersbypagedate/0', {}],
    ['GET', '/purchaseorder/paymentorder/1'],
    ['DELETE', '/purchaseorder', { PurchaseOrder: { OrderID: 1 } }],
    ['POST', '/product/warehouse/list/page', { Free: 1 }],
    ['POST', '/unit', { UnitName: '桶' }],
  ]
  // The request stands on both sides of the comparison, so that a failure shows which one was
  // refused.
  for (const request of requests) {
    expect([request, (await api(...request)).ret]).toEqual([request, expect.toSatisfy(ret => ret >= 200 && ret < 300)])
  }

  // Make SQLite plan as in a store after years: it then expects 100,000 rows for one `StoreID`.
  db.exec('analyze; delete from sqlite_stat1')
  // The first number is the table's row count, the second how many rows share one value of the
  // index's first column. As they are equal, a search by that column alone excludes nothing.
  for (const table of grown) db.run(`insert into sqlite_stat1 values (?1, ?1, '100000 100000')`, table)
  // Loads the statistics written above. Without this, the open connection would go on planning
  // with the earlier ones.
  db.exec('analyze sqlite_schema')
  const plans = prepared.mock.calls.flatMap(([sql]) => /^\s*(select|insert|update|delete)/.test(sql)
    ? db.all<{ detail: string }>(`explain query plan ${sql}`).map(({ detail }) => `${detail}\n${sql}`)
    : [])
  // All rows of the index `waitinggoodsLeaving` may be read: few products wait to leave at a time.
  const isWhole = new RegExp(`^SCAN (product|customer|${grown.join('|')})\\b|^SEARCH (?!.* waitinggoodsLeaving )(${grown.join('|')}) .*\\(StoreID=\\?\\)\n`)
  // A plan that ends in `(StoreID=?)` fails, as it reads all of the store's rows, but one with
  // `(StoreID=? AND OrderID=?)` passes. The SQL after the line break shows which query is to
  // blame.
  expect(plans.filter(plan => isWhole.test(plan))).toEqual([])
})

test('before a unit or a warehouse is deleted, SQLite searches for its use by reading whole tables, not by looking up each line in an index', async () => {
  const { api, db } = await startFilledTestStore()
  // Make SQLite plan as in a store with a million sold lines.
  db.exec(`
    analyze; delete from sqlite_stat1;
    insert into sqlite_stat1 values
      ('saleorderproduct', 'saleorderproductCost', '1000000 1000000 286 2 2 2 2 2'),
      ('saleorderproduct', 'saleorderproduct', '1000000 1000000 20 1'),
      ('salesorder', 'salesorderParty', '50000 50000 50 1'),
      ('salesorder', 'salesorderDate', '50000 50000 1 1 1 1'),
      ('salesorder', 'salesorder', '50000 50000 1');
    analyze sqlite_schema`)
  // Spies only now, so that just the queries of the requests below are recorded.
  const prepared = vi.spyOn(DatabaseSync.prototype, 'prepare')
  // Nothing uses the new unit or warehouse, so the deletion must succeed.
  for (const [path, body] of [['/unit', { UnitName: '桶' }], ['/warehouse', { WarehouseName: '分仓', Status: 1 }]] as const) {
    expect(await api('DELETE', `${path}/${(await api('POST', path, body)).Data}`)).toMatchObject({ ret: 200 })
  }
  const plans = prepared.mock.calls.flatMap(([sql]) => /^select 1 from "sale/.test(sql)
    ? db.all<{ detail: string }>(`explain query plan ${sql}`).map(({ detail }) => detail)
    : [])
  // Makes sure that there are plans to judge. With an empty list, the next check would pass
  // without having tested anything.
  expect(plans.filter(plan => /^SEARCH sale(orderproduct|sorder) /.test(plan)).length).toBeGreaterThan(1)
  // Matches an index that is searched by the store alone and then needs a lookup in the table for
  // each row. Plans with `USING PRIMARY KEY` or `USING COVERING INDEX` don't match, as they need
  // no such second lookup.
  expect(plans.filter(plan => /USING INDEX \w+ \(StoreID=\?\)/.test(plan))).toEqual([])
})
