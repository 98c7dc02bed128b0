/*
 * Posts whole trades through the API of a test store and checks that the reports, their detail
 * lists and the home screen all tell the same story about them. Each test that needs a store
 * starts its own, so document numbers begin at 1 and can be written into the paths and bodies.
 * Requests that write are awaited one by one, because later documents refer to earlier ones by
 * number and costs depend on earlier purchases. The expected figures are worked out by hand from
 * the trades, with returns counted as negative.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import { cents } from '#model/rounding.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import type { ExpenseStat, IncomeStat, SalesIndexRow } from '#model/stat.ts'
import { book } from '#server/ledger/ledger.ts'
import { accountMovement } from '#server/ledger/movements.ts'
import { stamp } from '#server/requests/fields.ts'
import { homePeriods } from '#server/stat/home.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'
import { ownRecordsRole } from '#server/testing/testRoles.ts'

// Vitest moves this call above the imports, so the factory loads testRoles.ts itself instead of
// using an import from the top. The wrapped module keeps the original roles and adds the one that
// `ownRecordsRole` names.
vi.mock(import('#server/requests/roles.ts'), async original => (await import('#server/testing/testRoles.ts')).withOwnRecordsRole(original))

// The first day follows the 29th of February of a leap year, which is both yesterday and the end
// of last month. The second is the 31st of January, where last month lies in the year before.
test.each([
  ['2024-03-01', ['2024-03-01', '2024-03-01'], ['2024-02-29', '2024-02-29'], ['2024-03-01', '2024-03-31'], ['2024-02-01', '2024-02-29']],
  ['2024-01-31', ['2024-01-31', '2024-01-31'], ['2024-01-30', '2024-01-30'], ['2024-01-01', '2024-01-31'], ['2023-12-01', '2023-12-31']],
])('on %s the home screen has the right first and last days of today, yesterday, this month and last month', (day, ...periods) => {
  // A time without a zone is read as local time, and noon keeps the date well away from midnight.
  // The name of each period is skipped and only its first and last day are compared.
  expect(homePeriods(new Date(`${day}T12:00:00`)).map(([, first, last]) => [first, last])).toEqual(periods)
})

test('the home screen, reports and profits all show the same sales less returns', async () => {
  // The cup is `goods` and has a cost, while `service` has none, so only cups lower the profit
  // below.
  const { api, owner, customer, supplier, goods, service, cash, addEmployee } = await startFilledTestStore()
  // The seller gets an `api` of their own, which answers with the seller's rights rather than the
  // owner's.
  const { UserID: seller, api: own } = addEmployee(4)

  // The home screen goes by the real clock here, so the documents have to be dated today. The
  // paths take the day as eight digits, such as 20261203.
  const day = stamp(new Date()).slice(0, 10).replaceAll('-', '')
  // `fields` is spread last, so a document can replace the TotalPrice of 200, which fits only the
  // first sale.
  const order = (fields: object, ...lines: ReturnType<typeof createLine>[]) => ({
    SalesOrder: { OrderDate: day, SettleAccountID: cash, TotalPrice: 200, ...fields },
    SaleOrderProducts: lines,
  })
  // A sale with a 10% discount and a delivery fee. The cup costs the shop 4.
  await api('POST', '/salesorderinfo', order(
    { CustomerID: customer, TotalPriceFinal: 180, Pay: 80, SalesOtherIncome: 9 },
    createLine(goods, 10, 10), createLine(service, 1, 100),
  ))
  // Without a CustomerID the sale is listed under customer 1. Its cups have another Spec, yet the
  // totals by product add them to the other cups.
  await api('POST', '/salesorderinfo', order(
    { TotalPriceFinal: 30, Pay: 30, TotalPrice: 30, OperatorID: seller },
    createLine(goods, 3, 10, { Spec: 'XL' }),
  ))
  // A return is posted with positive amounts, and the reports turn them negative. Two cups at 10
  // less 10% make 18.
  await api('POST', '/salesreturnorderinfo', order(
    { CustomerID: customer, TotalPriceFinal: 18, Pay: 18, TotalPrice: 20 },
    createLine(goods, 2, 10),
  ))
  // The purchase is worth 50 but only 20 is paid, which tells the purchase report (50) from the
  // expenses (20). It costs 5 a cup and comes after the sales, whose cost stays at 4.
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID: supplier, TotalPriceFinal: 50, Pay: 20, SettleAccountID: cash },
    PurchaseOrderProducts: [createLine(goods, 10, 5)],
  })

  const month = day.slice(0, 6)
  const read = async (path: string) => (await api<object[]>('GET', path)).Data
  // Money is 180 + 30 - 18 = 192, without the delivery fee. Cost is 10 + 3 - 2 = 11 cups at 4, so
  // 44, and 192 - 44 leaves 148.
  const total = { TotalPrice: 192, Cost: 44, Profit: 148 }

  const cards = await api<SalesIndexRow[]>('GET', '/stat/salesindex/0')
  // All documents are from today, so the month shows the same as the day. Count is 2 because the
  // return isn't counted as a sale.
  expect(cards.Data?.map(({ Date, TotalPrice, Profit, Count }) => [Date, TotalPrice, Profit, Count]))
    .toEqual([['today', 192, 148, 2], ['yesterday', 0, 0, 0], ['month', 192, 148, 2], ['premonth', 0, 0, 0]])
  // The seller's sale made 30 - 12 = 18, but this role gets 0 in place of the profit. The empty
  // objects match whatever the other three cards hold.
  expect(await own('GET', '/stat/salesindex/0')).toMatchObject({ Data: [{ TotalPrice: 30, Profit: 0, Count: 1 }, {}, {}, {}] })

  // The same path gives days or months, depending on whether the period has eight or six digits.
  expect(await read(`/stat/sales/${day}/${day}`)).toEqual([{ Date: Number(day), Count: 2, Price: 192 }])
  expect(await read(`/stat/sales/${month}/${month}`)).toEqual([{ Date: Number(month), Count: 2, Price: 192 }])
  // The discount of the first sale is spread over its lines, 90 for the cups and 90 for the
  // service. Cups come to 90 + 30 - 18 = 102 and so stand first.
  expect(await read(`/stat/sales/product/${day}/${day}`)).toMatchObject([
    { ProductID: goods, SalesCount: 11, TotalPrice: 102 },
    { ProductID: service, SalesCount: 1, TotalPrice: 90 },
  ])
  // The return comes before the XL sale, though it was posted later. The dates are equal, so
  // OrderID decides, and returns have their own numbers: the first return is 1 and the XL sale is
  // 2.
  expect(await read(`/stat/sales/product/flow/${goods}/${day}/${day}`)).toMatchObject([{ Spec: '' }, { Spec: '' }, { Spec: 'XL' }])
  expect(await read(`/stat/sales/product/rank/${month}/${month}/1`)).toMatchObject([
    { ProductID: goods, Price: 102, LastPrice: 0, Amount: 11, LastAmount: 0 },
    { ProductID: service },
  ])
  // Ranked by quantity: 10 cups and 1 service less 2 returned cups make 9, against the 3 cups of
  // the sale without a customer.
  expect(await read(`/stat/sales/customer/rank/${month}/${month}/2`)).toMatchObject([
    { CustomerID: customer, Amount: 9 },
    { CustomerID: 1, Amount: 3 },
  ])
  // Documents posted without an OperatorID belong to the owner, who posted them: 180 - 18 = 162.
  // Before the discount it is 200 - 20 = 180.
  expect(await read(`/stat/user/sales/${day}/${day}`)).toMatchObject([
    { UserID: owner, UserName: '王店长', TotalPrice: 180, TotalPriceFinal: 162, Count: 1, HasLeft: 0 },
    { UserID: seller, TotalPriceFinal: 30, HasLeft: 0 },
  ])
  // The cost of the customer's 8 remaining cups is 32, and the other 3 cost 12. Both rows together
  // give the 192, 44 and 148 of `total`.
  expect(await read(`/stat/profit/${day}/${day}`)).toMatchObject([
    { CustomerID: customer, TotalPrice: 162, Cost: 32, Profit: 130 },
    { CustomerID: 1, TotalPrice: 30, Cost: 12, Profit: 18 },
  ])
  expect(await read(`/stat/profit/customer/flow/${customer}/${day}/${day}`)).toHaveLength(2)
  expect(await api('POST', '/v1/stat/profit/customer/detail', { StartDate: day, EndDate: day }))
    .toMatchObject({ Data: { TotalPrice: total.TotalPrice, TotalCost: total.Cost, TotalProfit: total.Profit } })
  // A page of one product still reports an Amount of 2, the number of products sold.
  expect(await api('POST', '/stat/product/sales/orderbypage', { StartDate: day, EndDate: day, ProductTypeID: -1, Page: 1, PageSize: 1 }))
    .toMatchObject({ ret: 200, Amount: 2, Data: [{ ProductID: goods, Amount: 11, TotalPriceFinal: 102 }] })
  expect(await read(`/stat/purchases/product/${day}/${day}`)).toMatchObject([{ ProductID: goods, ProductCount: 10, PriceCount: 50 }])

  // Income and expenses count the money that was really paid.
  expect(await read(`/stat/incomemonth/${day}/${day}`)).toMatchObject([{ IncomeTypeID: 1, TotalPrice: 80 + 30 - 18 }])
  expect(await read(`/stat/expenditure/${day}/${day}`)).toMatchObject([{ ExpenditureTypeID: 1, TotalPrice: 20 }])
  // The sale without a customer is missing here, so there is one row. The card still holds the 200
  // it starts with, since nothing was paid by card.
  expect(await api('GET', `/customer/expend/stat/${day}/${day}/10/1`)).toMatchObject({
    Amount: 1,
    Data: [{ CustomerID: customer, UserName: '张三', TotalPrice: 180, TotalPriceFinal: 162, CardBalance: 200 }],
  })
})

// The teapot is first entered at 190 instead of 19, sold for 25, and then the purchase is changed.
// The sale itself isn't touched, so a new profit can only come from the new cost.
test('correcting a purchase price corrects the profit of later sales in every report', async () => {
  const { api, customer, supplier, cash } = await startFilledTestStore()
  // A new product has no earlier stock, so its cost is exactly the price of this one purchase.
  const teapot = Number((await api('POST', '/product', { ProductName: '茶壶', RetailPrice: 25 })).Data)
  const day = stamp(new Date()).slice(0, 10).replaceAll('-', '')
  // With an OrderID of 0 the body creates a purchase, and with 1 it changes the first one. The
  // totals follow from the price, so both versions agree in themselves.
  const purchase = (Price: number, OrderID = 0) => ({
    PurchaseOrder: { OrderID, OrderDate: day, SupplierID: supplier, TotalPriceFinal: Price * 10 },
    PurchaseOrderProducts: [{ ProductID: teapot, Amount: 10, Price, TotalPriceFinal: Price * 10 }],
  })
  await api('POST', '/purchaseorder', purchase(190))
  await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, TotalPriceFinal: 25, Pay: 25, SettleAccountID: cash },
    SaleOrderProducts: [{ ProductID: teapot, Amount: 1, Price: 25, TotalPriceFinal: 25 }],
  })

  const period = { StartDate: day, EndDate: day, Page: 1, PageSize: 10 }
  // Collects the profit of the same sale from ten places: the card of today, five lists, the
  // totals for the period, the totals by product, and the sales order with its line. TotalProfit
  // is renamed so that all ten can be read alike, and a missing row gives undefined, which fails
  // the comparison.
  const readProfits = async () => {
    const [today] = (await api<SalesIndexRow[]>('GET', '/stat/salesindex/0')).Data ?? []
    const rows = await Promise.all([
      `/stat/profit/${day}/${day}`, `/stat/profit/customer/flow/${customer}/${day}/${day}`, `/stat/profit/product/detail/${day}/${day}`,
      `/stat/profit/product/flow/${teapot}/${day}/${day}`, `/stat/user/sales/${day}/${day}`,
    ].map(async path => (await api<{ Profit: number }[]>('GET', path)).Data?.[0]))
    const total = await api<{ TotalProfit: number }>('POST', '/v1/stat/profit/customer/detail', period)
    const goods = await api<{ Profit: number }[]>('POST', '/stat/product/sales/orderbypage', { ...period, ProductTypeID: -1 })
    const document = await api<SalesOrderInfo>('GET', '/salesorderinfo/1')
    return [
      today, ...rows, { Profit: total.Data?.TotalProfit }, goods.Data?.[0],
      document.Data?.SalesOrder, document.Data?.SaleOrderProducts[0],
    ].map(row => row?.Profit)
  }
  // Sold for 25 at a cost of 190, which is a loss of 165 in all ten places.
  expect(await readProfits()).toEqual(Array(10).fill(-165))
  expect(await api('PUT', '/purchaseorder', purchase(19, 1))).toEqual({ ret: 204 })
  // The cost is now 19, so the profit becomes 25 - 19 = 6.
  expect(await readProfits()).toEqual(Array(10).fill(6))
})

/** A month of a small shop: a purchase, a card recharge, a sale paid in cash, by card and with a later receipt, and a return. */
const startDecemberStore = async () => {
  const store = await startFilledTestStore()
  const { api, db, StoreID, customer, supplier, cash } = store
  // Rice is bought at 30 and sold at 50, less 5%. After the return 8 units stay sold, so the cost
  // is 8 × 30 = 240.
  const rice = Number((await api('POST', '/product', { ProductName: '大米', RetailPrice: 50 })).Data)
  const paid = { CustomerID: customer, SettleAccountID: cash }
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { OrderDate: '20261201', SupplierID: supplier, TotalPriceFinal: 600, Pay: 400, SettleAccountID: cash },
    PurchaseOrderProducts: [createLine(rice, 20, 30)],
  })
  // The customer pays 300 and the card gains 330, as 30 are a gift. Only the 300 are income.
  await api('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: 300, GrantMoney: 30 })
  // A recharge always gets the current day, so set its date afterwards.
  for (const [table, more] of [['memberrecharge', ''], ['posting', `and Kind = 'CZD'`], ['movement', `and Kind = 'CZD'`]]) {
    // The date is kept in three tables, and all of them must agree or the reports would place the
    // recharge in different months. `memberrecharge` holds recharges alone, while the other two
    // hold more kinds of documents and need the condition on Kind.
    db.run(`update ${table} set OrderDate = '2026-12-02T10:00:00' where StoreID = ? ${more}`, StoreID)
  }
  // Of the 475, 100 are paid in cash and 200 by card. The remaining 175 stay open until the
  // receipt two days later.
  await api('POST', '/salesorderinfo', {
    SalesOrder: { ...paid, OrderDate: '20261203', TotalPrice: 500, TotalPriceFinal: 475, Pay: 100, CardPay: 200 },
    SaleOrderProducts: [createLine(rice, 10, 50, { TotalPriceFinal: 475 })],
  })
  await api('POST', '/collectionorder', { ...paid, OrderDate: '20261205', Pay: 175, SalesOrderIDs: '1' })
  // Two of the ten units come back at the discounted price: 475 / 10 × 2 = 95.
  await api('POST', '/salesreturnorderinfo', {
    SalesOrder: { ...paid, OrderDate: '20261208', SalesOrderID: 1, TotalPrice: 100, TotalPriceFinal: 95, Pay: 95 },
    SaleOrderProducts: [createLine(rice, 2, 50, { TotalPriceFinal: 95 })],
  })
  return { ...store, rice }
}

// The trades lie on both sides of two month ends and a year end, so a report that cuts its period
// one day too early or too late gets another total.
test('in any period, all reports, their details and the home screen have the same totals', async () => {
  // Only Date is replaced, so real timers keep running for code that waits. The second of January
  // makes today and yesterday fall into one month, and last month into the year before.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-02T12:00:00') })
  // Registered at once, so that the real clock also comes back when a later expectation fails.
  onTestFinished(() => { vi.useRealTimers() })
  const { api, StoreID, owner, supplier, customer, addEmployee } = await startFilledTestStore()
  const { UserID: seller } = addEmployee(4)
  const cup = Number((await api('POST', '/product', { ProductName: '茶碗', RetailPrice: 10 })).Data)
  const tea = Number((await api('POST', '/product', { ProductName: '散茶', RetailPrice: 12.9 })).Data)
  // One helper creates and changes the purchase. 100 cups at Price and 50 kilos of tea at twice
  // the Price make Price × 200.
  const buy = (Price: number, OrderID = 0) => api(OrderID ? 'PUT' : 'POST', '/purchaseorder', {
    PurchaseOrder: { OrderID, OrderDate: '2026-11-01', SupplierID: supplier, TotalPriceFinal: Price * 200 },
    PurchaseOrderProducts: [createLine(cup, 100, Price), createLine(tea, 50, Price * 2)],
  })
  // The wrong price has to be there before the sales, so that the change at the end must reach the
  // costs of all of them.
  await buy(40)
  const trade = async (
    path: 'salesorderinfo' | 'salesreturnorderinfo',
    OrderDate: string,
    lines: ReturnType<typeof createLine>[],
    TotalPriceFinal: number,
    more: object = { OperatorID: owner },
  ) => {
    // Half past eleven at night shows that the last day of a period counts to its end. `more`
    // replaces the default owner entirely, and such documents still belong to the owner who posts
    // them. The check for 201 stops the test at a refused document instead of at a wrong total
    // later.
    expect(await api('POST', `/${path}`, {
      SalesOrder: { OrderDate: `${OrderDate} 23:30:00`, TotalPriceFinal, Pay: TotalPriceFinal, SettleAccountID: 1, ...more },
      SaleOrderProducts: lines,
    })).toMatchObject({ ret: 201 })
  }
  await trade('salesorderinfo', '2026-11-30', [createLine(cup, 10, 10)], 90)
  // A member also buys half a kilo of tea, and doesn't pay the 0.45.
  await trade('salesorderinfo', '2026-12-01', [createLine(cup, 5, 10), createLine(tea, 0.5, 12.9)], 56, { CustomerID: customer })
  // The seller's sale comes back at its price before the discount, so the return is higher than the sale.
  await trade('salesorderinfo', '2026-12-28', [createLine(cup, 10, 10)], 90, { OperatorID: seller })
  // With the sale of 90 on the 28th, this return of 100 leaves -10 for the last days of December,
  // but no profit lost on cost, as the same ten cups come back.
  await trade('salesreturnorderinfo', '2026-12-31', [createLine(cup, 10, 10)], 100, { OperatorID: seller })
  await trade('salesorderinfo', '2027-01-01', [createLine(cup, 2, 10)], 20)
  await trade('salesorderinfo', '2027-01-02', [createLine(cup, 1, 10)], 10)
  // SalesOrderID 2 is the member's purchase of the first of December. Its price of 56 instead of
  // 56.45 applies to the return too: 0.35 × 12.9 × 56 / 56.45 = 4.48.
  await trade('salesreturnorderinfo', '2027-01-02', [createLine(tea, 0.35, 12.9)], 4.48, { CustomerID: customer, SalesOrderID: 2 })
  // The purchase is corrected: cups cost 4 instead of 40, tea 8 instead of 80.
  await buy(4, 1)

  // Adds up each named column and rounds to cents, because sums of decimals carry small binary
  // errors. Missing rows count as 0, but a misspelt column gives NaN and can't pass unnoticed.
  const sumColumns = (rows: readonly object[] | undefined, ...names: string[]) =>
    names.map(name => cents((rows ?? []).reduce((sum, row) => sum + Number(Reflect.get(row, name)), 0)))
  // A body turns the request into a POST with one page of 100 rows, more than these few trades
  // fill, so the sums cover every row.
  const rows = async (path: string, body?: object) =>
    (await api<object[]>(body ? 'POST' : 'GET', path, body && { ...body, Page: 1, PageSize: 100 })).Data ?? []
  const read = async (path: string, ...names: string[]) => sumColumns(await rows(path), ...names)
  /** Adds up the detail rows of all products, customers or salespeople in `IDs`. */
  const sumDetails = async (IDs: number[], path: (ID: number) => [path: string, body?: object], ...names: string[]) =>
    sumColumns((await Promise.all(IDs.map(ID => rows(...path(ID))))).flat(), ...names)

  // The columns are the start, the end, money, number of sales, profit, and money from members.
  // For December: 56 + 90 - 100 = 46 from two sales. The cost is 5 cups at 4 and half a kilo at 8,
  // so 24, as the ten returned cups cancel out, and 46 - 24 = 22. A period with only the return,
  // such as from the 31st of December to the first of January, goes below zero: 20 - 100 = -80.
  for (const [start, end, sold, count, profit, toMembers] of [
    ['20261130', '20261201', 146, 2, 82, 56],
    ['20261115', '20261228', 236, 3, 132, 56],
    ['20261202', '20261227', 0, 0, 0, 0],
    ['20261201', '20261231', 46, 2, 22, 56],
    ['20261228', '20261231', -10, 1, -10, 0],
    ['20261228', '20270102', 15.52, 3, 6.32, -4.48],
    ['20261231', '20270101', -80, 1, -48, 0],
    ['20270101', '20270131', 25.52, 2, 16.32, -4.48],
  ] as const) {
    const days = `${start}/${end}`
    const range = { StartDate: start, EndDate: end }
    // All reports are compared in one object, so a failure shows at once which of them disagree,
    // and `days` names the period. Customer 1 stands for the sales without a customer and must be
    // included for the sums to match.
    expect({
      sales: await read(`/stat/sales/${days}`, 'Price', 'Count'),
      goods: await read(`/stat/sales/product/${days}`, 'TotalPrice'),
      goodsLines: await sumDetails([cup, tea], ID => [`/stat/sales/product/flow/${ID}/${days}`], 'TotalPriceFinal'),
      sellers: await read(`/stat/user/sales/${days}`, 'TotalPriceFinal', 'Count', 'Profit'),
      sellersLines: await sumDetails(
        [owner, seller],
        ID => [`/saleorderproduct/detaillist/${StoreID}`, { ID, Start: start, End: end }],
        'TotalPriceFinal',
      ),
      bestGoods: sumColumns(await rows('/stat/product/sales/orderbypage', { ...range, ProductTypeID: -1 }), 'TotalPriceFinal', 'Profit'),
      profit: sumColumns(
        [(await api<object>('POST', '/v1/stat/profit/customer/detail', { ...range, Page: 1, PageSize: 20 })).Data ?? {}],
        'TotalPrice', 'TotalProfit',
      ),
      customers: sumColumns(await rows('/stat/profit/customer/detail', range), 'TotalPrice', 'Profit'),
      customersDocuments: await sumDetails([1, customer], ID => [`/stat/profit/customer/flow/${ID}/${days}`], 'TotalPrice', 'Profit'),
      goodsProfit: await read(`/stat/profit/product/detail/${days}`, 'TotalPrice', 'Profit'),
      goodsDocuments: await sumDetails([cup, tea], ID => [`/stat/profit/product/flow/${ID}/${days}`], 'TotalPrice', 'Profit'),
      members: await read(`/customer/expend/stat/${days}/100/1`, 'TotalPriceFinal'),
    }, days).toEqual({
      sales: [sold, count], goods: [sold], goodsLines: [sold],
      sellers: [sold, count, profit], sellersLines: [sold],
      bestGoods: [sold, profit], profit: [sold, profit],
      customers: [sold, profit], customersDocuments: [sold, profit],
      goodsProfit: [sold, profit], goodsDocuments: [sold, profit],
      members: [toMembers],
    })
  }
  for (const ranked of ['product', 'customer']) {
    // December has 46 and November the 90 of the sale on the 30th. Both rankings must add up to
    // the same, whether grouped by product or by customer.
    expect(await read(`/stat/sales/${ranked}/rank/202612/202612/1`, 'Price', 'LastPrice'), ranked).toEqual([46, 90])
    // January is compared with the December of another year, where the month number can't just be
    // lowered by one.
    expect(await read(`/stat/sales/${ranked}/rank/202701/202701/1`, 'Price', 'LastPrice'), ranked).toEqual([25.52, 46])
  }
  // Today is 10 - 4.48 = 5.52. One cup costs 4 and the returned tea takes back 0.35 × 8 = 2.8, so
  // the profit is 5.52 - 1.2 = 4.32.
  const cards = await api<SalesIndexRow[]>('GET', '/stat/salesindex/0')
  expect(cards.Data?.map(({ TotalPrice, Profit, Count }) => [TotalPrice, Count, Profit]))
    .toEqual([[5.52, 1, 4.32], [20, 1, 12], [25.52, 2, 16.32], [46, 2, 22]])
})

test('every report has the same totals for a month, and income less expense is the change of the accounts', async () => {
  const { api, customer, rice, cash, readBalances } = await startDecemberStore()
  const days = '20261201/20261231'
  const period = { StartDate: '20261201', EndDate: '20261231', Page: 1, PageSize: 20 }
  // Sold for 475 less 95 returned. The cost of the 8 units that stay sold is 240.
  const sold = { TotalPrice: 380, Cost: 240, Profit: 140 }

  // Sales bring 100 - 95 = 5, and the recharge and the receipt 300 + 175 = 475. The 200 paid by
  // card are missing on the third, since that money came in with the recharge. Here the days run
  // from the oldest to the latest.
  expect(await api('GET', `/stat/incomemonth/${days}`)).toEqual({
    ret: 200, Data: [{ IncomeTypeID: 1, IncomeTypeName: '销售', TotalPrice: 5 }, { IncomeTypeID: 2, IncomeTypeName: '收款', TotalPrice: 475 }],
    Trend: [{ Date: 20261202, Price: 300 }, { Date: 20261203, Price: 100 }, { Date: 20261205, Price: 175 }, { Date: 20261208, Price: -95 }],
  })
  // The purchase was for 600, but only the 400 that were paid are an expense.
  expect(await api('GET', `/stat/expenditure/${days}`)).toEqual({
    ret: 200, Data: [{ ExpenditureTypeID: 1, ExpenditureTypeName: '采购', TotalPrice: 400 }], Trend: [{ Date: 20261201, Price: 400 }],
  })
  // Income of 480 less the 400 paid is just what the cash account holds at the end.
  expect(readBalances().cash).toBe(480 - 400)

  // Rows name the kind of their document, as the lists of money movements do.
  expect(await api('POST', '/stat/sales/incomedetail', period)).toMatchObject({
    Amount: 2, Sum: 5,
    Data: [{ OrderType: 'XSD', IsReturn: 1, Pay: -95 }, { OrderType: 'XSD', IsReturn: 0, Pay: 100 }],
  })
  // The gift of 30 is shown in its own column and stays out of the Sum of 475.
  expect(await api('POST', '/stat/payables/detail', period)).toMatchObject({
    Amount: 2, Sum: 475,
    Data: [{ OrderType: 'SKD', Pay: 175 }, { OrderType: 'CZD', Pay: 300, name: '张三', GrantMoney: 30, Counterparty: cash }],
  })
  expect(await api('GET', `/stat/purchase/detail/${days}`)).toMatchObject({
    Amount: 1, Sum: 400,
    Data: [{ OrderType: 'JHD', OrderID: 1, Pay: 400 }],
  })

  // The Price in this trend is the profit of the day: 475 - 300 = 175 for the sale, and -(95 - 60)
  // = -35 for the return.
  expect(await api('POST', '/v1/stat/profit/customer/detail', period)).toMatchObject({
    Data: { TotalPrice: 380, TotalCost: 240, TotalProfit: 140 },
    Trend: [{ Date: 20261203, Price: 175 }, { Date: 20261208, Price: -35 }],
  })
  // Sum is the profit in the profit reports, not the money as in the lists above.
  expect(await api('POST', '/stat/profit/customer/detail', period))
    .toMatchObject({ Amount: 1, Sum: 140, Data: [{ CustomerID: customer, ...sold }] })
  expect(await api('GET', `/stat/profit/product/detail/${days}`))
    .toMatchObject({ Amount: 1, Sum: 140, Data: [{ ProductID: rice, ...sold }] })
  // One customer bought one product, so both paths lead to the same two documents, the latest
  // first.
  for (const [path, ID] of [['customer', customer], ['product', rice]]) {
    const lines = [{ IsReturn: 1, CustomerName: '张三', Profit: -35 }, { IsReturn: 0, Profit: 175 }]
    expect(await api('GET', `/stat/profit/${path}/flow/${ID}/${days}`)).toMatchObject({ Data: lines })
    // The path ends with the page size and then the page. Page 2 of size 1 holds only the sale,
    // while Amount and Total still cover both documents.
    expect(await api('GET', `/stat/profit/${path}/flow/${ID}/${days}/1/2`)).toMatchObject({ Amount: 2, Total: sold, Data: lines.slice(1) })
  }
  expect(await api('GET', `/stat/user/sales/${days}`)).toMatchObject({ Data: [{ TotalPriceFinal: 380, Profit: 140, Count: 1 }] })

  // The test store begins with 200 on the card.
  expect(await api('GET', `/customer/expend/stat/${days}/10/1`))
    .toMatchObject({ Amount: 1, Sum: 380, Data: [{ CustomerID: customer, TotalPriceFinal: 380, CardBalance: 200 + 130 }] })
  // For a single customer the rows are documents rather than customers, so Amount is 2 with the
  // same Sum of 380.
  expect(await api('GET', `/customer/expend/stat/${customer}/${days}/1000/1`))
    .toMatchObject({ Amount: 2, Sum: 380, Data: [{ IsReturn: 1, TotalPriceFinal: -95 }, { TotalPriceFinal: 475 }] })
  expect(await api('GET', `/customer/recharge/stat/${days}`))
    .toMatchObject({ Amount: 1, Sum: 300, Data: [{ CustomerID: customer, Pay: 300 }] })
  expect(await api('GET', `/customer/recharge/detail/list/${customer}/${days}/1000/1`))
    .toMatchObject({ Amount: 1, Sum: 300, Data: [{ Pay: 300, GrantMoney: 30 }] })
})

// The documents are made under the old names and the renaming comes last, so a report that shows a
// name stored with a document would fail.
test('every report shows the new names of renamed customers and products', async () => {
  const { api, customer, goods, cash } = await startFilledTestStore()
  await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, TotalPriceFinal: 10, Pay: 10, SettleAccountID: cash },
    SaleOrderProducts: [createLine(goods, 1, 10)],
  })
  // The reservation, the recharge and the scrap order below each fill a report that the sale alone
  // would leave empty.
  await api('POST', '/sales/reserveorder', { ReserveOrder: { CustomerID: customer }, ReserveOrderProducts: [createLine(goods, 1, 10)] })
  await api('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: 10 })
  await api('POST', '/scraporder', { ProductID: goods, ScrapCount: 1, ScrapTypeID: 1 })
  await api('PUT', '/customer', { CustomerID: customer, Name: '张三丰', Before: { Name: '张三' } })
  await api('PUT', '/product', { ProductID: goods, ProductName: '青瓷杯', Before: { ProductName: '茶杯' } })

  const day = stamp(new Date()).slice(0, 10).replaceAll('-', '')
  // Some lists read StartDate and EndDate, others Start and End, so the body carries both pairs.
  const period = { StartDate: day, EndDate: day, Start: day, End: day }
  // The name has a different column from report to report, so the first one present is taken.
  const readNames = async (path: string, body?: object) =>
    (await api<Record<string, string>[]>(body ? 'POST' : 'GET', path, body)).Data
      ?.map(row => row.CustomerName ?? row.UserName ?? row.ProductName)
  for (const path of [
    `/stat/profit/${day}/${day}`, `/stat/sales/customer/rank/${day}/${day}/1`,
    `/customer/recharge/stat/${day}/${day}`, `/customer/expend/stat/${day}/${day}/9/1`,
  ]) {
    // The comparison with a list of one name also requires exactly one row. The ranking accepts
    // full days and takes the month from them.
    expect(await readNames(path), path).toEqual(['张三丰'])
  }
  for (const [path, body] of [
    [`/stat/profit/product/detail/${day}/${day}`], ['/scraporder/search/list', period],
    ['/sales/reserveorder/report/1/list'], ['/sales/reserveorder/stat/status', {}],
  ] as const) {
    expect(await readNames(path, body), path).toEqual(['青瓷杯'])
  }
})

// Each document moves a different amount, so a wrong total shows which one was left out or counted
// twice.
test('all money from documents counts as income or expense, except transfers between accounts', async () => {
  const { api, StoreID, db, goods, service, customer, cash, bank, readBalances, supplier } = await startFilledTestStore()
  const day = stamp(new Date()).slice(0, 10).replaceAll('-', '')
  const account = { SettleAccountID: cash }
  // Takes the lowest ID of the store's own income or expenditure types, so the test needn't know
  // how they are numbered.
  const itemOf = (table: string, ID: string) =>
    db.get<{ ID: number }>(`select min(${ID}) as ID from ${table} where StoreID = ?`, StoreID)?.ID
  await api('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: 300, GrantMoney: 30 })
  // The deposit of 20 is income on the day it is paid, although the goods are sold later.
  await api('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID: customer, EarnestMoney: 20, ...account },
    ReserveOrderProducts: [createLine(goods, 5, 10)],
  })
  // Products that are paid with a deposit or a card bring no new money.
  await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, ReserveOrderID: 1, TotalPriceFinal: 50, CardPay: 30, Pay: 0 },
    SaleOrderProducts: [createLine(goods, 5, 10)],
  })
  await api('POST', '/otherincome', { IncomeTypeID: itemOf('incometype', 'IncomeTypeID'), Pay: 7, ...account })
  await api('POST', '/otherexpenditure', { ExpenditureTypeID: itemOf('expendituretype', 'ExpenditureTypeID'), Pay: 11, ...account })
  // The supplier pays 10 back, so this is money coming in on the side of purchases.
  await api('POST', '/purchasereturnorder', {
    PurchaseOrder: { SupplierID: supplier, TotalPriceFinal: 10, Pay: 10, ...account },
    PurchaseOrderProducts: [{ ...createLine(goods, 5, 10), Amount: 1 }],
  })
  await api('POST', '/productassemble', {
    data: { Expend: 3, ...account },
    items: [{ ProductID: goods, Amount: 1, Type: 0 }, { ProductID: service, Amount: 1, Type: 1 }],
  })
  // The money only changes accounts. Counted as income or expense, it would break the comparison
  // with the balances below.
  await api('POST', '/accounttransfer', { FromAccountID: cash, TargetAccountID: bank, Amount: 50 })

  const income = await api<IncomeStat[]>('GET', `/stat/incomemonth/${day}/${day}`)
  const expense = await api<ExpenseStat[]>('GET', `/stat/expenditure/${day}/${day}`)
  // The recharge of 300 and the deposit of 20 make 320. The sale itself adds nothing, since 30
  // came from the card and 20 from the deposit.
  expect(income.Data).toMatchObject([{ IncomeTypeName: '收款', TotalPrice: 320 }, { IncomeTypeName: '服务费', TotalPrice: 7 }])
  // The refund appears as a negative expense of -10 and not as income. The 3 are the cost of
  // assembling.
  expect(expense.Data).toMatchObject([
    { ExpenditureTypeName: '费用', TotalPrice: 3 },
    { ExpenditureTypeName: '采购', TotalPrice: -10 },
    { ExpenditureTypeName: '房租', TotalPrice: 11 },
  ])
  const total = ({ Trend = [] }: Reply) => Trend.reduce((sum, { Price }) => sum + Price, 0)
  // Income is 327 and expense 3 - 10 + 11 = 4, so 323 must lie in the two accounts together.
  // Either account alone would be off by the transfer of 50.
  expect(total(income) - total(expense)).toBe(readBalances().cash + readBalances().bank)
  expect(await api('GET', `/stat/other/expendituredetail/${day}/${day}/0`)).toMatchObject({ Sum: 3, Data: [{ OrderType: 'ZC', Pay: 3 }] })
  // The row shows the 10 as a positive payment, and the kind `returnsupplier` makes it count as
  // -10 in the Sum.
  expect(await api('GET', `/stat/purchase/detail/${day}/${day}`))
    .toMatchObject({ Sum: -10, Data: [{ TypeName: 'returnsupplier', Pay: 10 }] })
})

test('an employee who may see only their own sales gets only these in a customer\'s totals, and can\'t read the store\'s profit, income or expenses', async () => {
  const { api, customer, goods, cash, addEmployee } = await startFilledTestStore()
  const { UserID: seller, api: own } = addEmployee(ownRecordsRole)
  const day = stamp(new Date()).slice(0, 10).replaceAll('-', '')
  const sale = (Amount: number, OperatorID = 0) => api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, TotalPriceFinal: Amount * 10, Pay: Amount * 10, SettleAccountID: cash, OperatorID },
    SaleOrderProducts: [{ ProductID: goods, Amount, Price: 10, TotalPriceFinal: Amount * 10 }],
  })
  // The sale that isn't the seller's goes first and gets OrderID 1, so the seller's own is number
  // 2. That is the only one the flow below may show.
  await sale(7)
  await sale(2, seller)
  const asked = `${day}/${day}`
  // The seller sees 20 of the customer's 90. Profit and Cost are replaced by 0 rather than left
  // out, so the rows keep their shape.
  expect(await own('GET', `/stat/profit/customer/detail/${asked}`)).toMatchObject({ Data: [{ TotalPrice: 20, Profit: 0, Cost: 0 }] })
  expect(await own('GET', `/stat/profit/customer/flow/${customer}/${asked}`)).toMatchObject({ Data: [{ OrderID: 2, Profit: 0 }] })
  // The totals over the pages are limited in the same way as the rows, or they would give away the
  // other sale.
  expect(await own('GET', `/stat/profit/customer/flow/${customer}/${asked}/20/1`))
    .toMatchObject({ Amount: 1, Total: { TotalPrice: 20, Cost: 0, Profit: 0 } })
  // These reports are refused as a whole, even where the seller has sales of their own in them.
  for (const path of [
    `stat/profit/${asked}`, `stat/profit/product/flow/${goods}/${asked}`,
    `stat/incomemonth/${asked}`, `stat/expenditure/${asked}`, `stat/user/sales/${asked}`,
    `customer/expend/stat/${asked}/10/1`, `customer/recharge/stat/${asked}`,
  ]) {
    expect(await own('GET', `/${path}`), path).toMatchObject({ ret: -403 })
  }
})

test('the income of a day can be read even if it is too large for a whole number of ten-thousandths', async () => {
  const { api, db, StoreID, cash, bank } = await startFilledTestStore()
  for (const account of [cash, bank]) {
    // Booked straight into the ledger, without a sales order. The account serves as OrderID too,
    // which gives two separate documents. Each amount is 6e15 ten-thousandths and still below
    // 2^53, about 9.007e15, but the sum of 1.2e16 is above it.
    book({ db, StoreID }, { Kind: 'XSD', OrderID: account, OrderDate: '2024-05-01' }, [accountMovement(account, 6e11)])
  }
  expect(await api('GET', '/stat/incomemonth/20240501/20240501')).toMatchObject({ ret: 200, Data: [{ TotalPrice: 12e11 }] })
})
