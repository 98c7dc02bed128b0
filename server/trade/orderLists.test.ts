/*
 * Checks that lists and sums of documents respect the right to see those of colleagues. The
 * documents are posted once, when the module loads, and all tests share them, so the expected
 * numbers depend on that setup and a test that stored more would disturb the others. Most tests go
 * through `ask`, which runs a route directly with a made-up call, so that each can choose the
 * caller's rights freely.
 */
import { expect, test } from 'vitest'
import type { DaySum, Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type { Call } from '#server/requests/http.ts'
import { domains } from '#server/serving/domains.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, db, services, owner, StoreID, customer, supplier, goods, cash, addEmployee } = await startFilledTestStore()
const { UserID: colleague } = addEmployee(4)

/**
 * With a quantity of 1, price and totals are the same number, so the line agrees with its
 * document's final amount.
 */
const line = (TotalPriceFinal: number) =>
  [{ ProductID: goods, Amount: 1, Price: TotalPriceFinal, TotalPrice: TotalPriceFinal, TotalPriceFinal }]
// On each of two days, the owner has two documents of 10.00 of each kind, and the colleague has one of 1.00.
for (const [OperatorID, worth] of [[owner, 10], [owner, 10], [colleague, 1]] as const) {
  // Three passes over two days make six documents of each kind, worth 4 × 10 + 2 × 1 = 42.00.
  for (const OrderDate of ['2024-05-02 09:00:00', '2024-05-03 09:00:00']) {
    // The owner's `api` sends them all, and `OperatorID` says whose document it is. One object
    // serves all six paths, so it names both a customer and a supplier.
    const own = {
      OperatorID, OrderDate, SettleAccountID: cash,
      CustomerID: customer, SupplierID: supplier, TotalPriceFinal: worth, Pay: worth,
    }
    for (const path of ['/salesorderinfo', '/salesreturnorderinfo']) {
      await api('POST', path, { SalesOrder: own, SaleOrderProducts: line(worth) })
    }
    for (const path of ['/purchaseorder', '/purchasereturnorder']) {
      await api('POST', path, { PurchaseOrder: own, PurchaseOrderProducts: line(worth) })
    }
    for (const path of ['/collectionorder', '/paymentorder']) {
      await api('POST', path, own)
    }
  }
}

const routes = domains.flatMap(domain => domain.routes)
const ask = async (path: string, roleStr: string, body: object = {}, params: Record<string, string> = {}) => {
  // The caller is always the colleague. What they may see depends on `roleStr`, a list of rights
  // separated by commas.
  const call: Call = {
    db, services, StoreID, params, now: new Date(), UserID: colleague, Role: 2, isMaster: false, roleStr,
    whenSaved: () => {}, token: '', callerIP: '', phoneSecret: '', language: 'zh-CN',
  }
  // The period is sent under both pairs of names, since the routes don't all read the same one.
  // `body` comes last and can replace it. For an unknown path the result is undefined, so a test
  // that reads a field of it fails.
  const route = routes.find(each => each.method === 'POST' && each.path === path)
  return await route?.run(call, {
    StartDate: '20240501', EndDate: '20240531', Start: '20240501', End: '20240531', ...body,
  }) as Reply<Record<string, number>>
}

/** Without the right to see all documents, callers who ask for the owner's get their own. */
test.each([
  ['/salesorder/statis/list/check', Right.seeSales, Right.seeAllSales],
  ['/salesreturnorderspagelist', Right.seeSales, Right.seeAllSales],
  ['/collectionordersgetbydate', Right.seeSales, Right.seeAllSales],
  ['/purchaseordersbypagedate/0', Right.seePurchases, Right.seeAllPurchases],
  ['/purchasereturnorderspagelist', Right.seePurchases, Right.seeAllPurchases],
  ['/paymentordersgetbydate', Right.seePurchases, Right.seeAllPurchases],
])('the list %s contains documents of colleagues only for callers who may see all documents', async (path, see, seeAll) => {
  // An operator of 0 asks for everybody's documents. Without the right, both questions find the
  // colleague's 2. With it, they find the owner's 4 and then all 6.
  const count = async (rights: string, OperatorID: number) => (await ask(path, rights, { OperatorID })).Amount
  expect([
    await count(`${see}`, owner), await count(`${see}`, 0),
    await count(`${see},${seeAll}`, owner), await count(`${see},${seeAll}`, 0),
  ]).toEqual([2, 2, 4, 6])
})

test.each([
  ['/sales/returnorder/datasum', Right.seeSales],
  ['/sales/collectionorder/datasum', Right.seeSales],
  ['/PurchaseOrderDataSummarizingGet', Right.seePurchases],
  ['/purchase/returnorder/datasum', Right.seePurchases],
  ['/purchase/paymentorder/datasum', Right.seePurchases],
])('for callers who may not see all documents, the total %s contains only their own', async (path, see) => {
  // Names the owner in both fields, as a sum may take the operator from either.
  const { Data } = await ask(path, `${see}`, { OperatorID: owner, UserID: owner })
  // The colleague's two documents of 1.00 make 2, while the owner's would make 40. Some sums come
  // as `Pay`, others as `TotalPriceFinal`.
  expect(Data?.Pay ?? Data?.TotalPriceFinal).toBe(2)
})

test('for callers who may not see all documents, the lists of incomes and expenses add up only their own', async () => {
  const sumOf = async (type: string, rights: string) =>
    (await ask('/incomeandexpenses/orders/statis/search/:type', rights, { OperatorID: 0 }, { type })).Data?.StatisMoney
  // With both rights, the three kinds add up to 3 × 42 = 126. With the first alone, they give 3 ×
  // 2 = 6.
  const all = `${Right.seeFunds},${Right.seeAllFunds}`
  // Sales, purchase returns and receipts bring in money; three other kinds of documents spend it. The colleague has 2.00 of each kind.
  expect(await Promise.all([sumOf('1', `${Right.seeFunds}`), sumOf('2', `${Right.seeFunds}`), sumOf('1', all)])).toEqual([6, 6, 126])
})

test('a page of sales has the total of each of its days, including sales on other pages', async () => {
  const sale = await api('POST', '/salesorder/statis/list/check', { Page: 1, PageSize: 2, StartDate: '20240501', EndDate: '20240531' })
  // The page holds two of the three sales of May 3, but the day counts all of them: 10 + 10 + 1 =
  // 21. May 2 is missing because none of its sales is on this page.
  expect(sale.Days).toEqual([{ Day: '2024-05-03', Count: 3, Sum: 21 }] satisfies DaySum[])
  expect(sale).toMatchObject({ Amount: 6, Data: { TotalPriceFinal: 42 } })
})
