import { expect, test } from 'vitest'
import type { SalesOrderInfo } from '#model/sales.ts'
import type { SalesIndexRow } from '#model/stat.ts'
import { addUser } from '#server/accounts/users.ts'
import { stamp } from '#server/fields.ts'
import { openTestBooks } from '#server/ledger/testing.ts'
import { homePeriods } from '#server/stat/home.ts'
import { joinStore } from '#server/stores/staff.ts'

test.each([
  ['2024-03-01', ['2024-03-01', '2024-03-01'], ['2024-02-29', '2024-02-29'], ['2024-03-01', '2024-03-31'], ['2024-02-01', '2024-02-29']],
  ['2024-01-31', ['2024-01-31', '2024-01-31'], ['2024-01-30', '2024-01-30'], ['2024-01-01', '2024-01-31'], ['2023-12-01', '2023-12-31']],
])('the home screen\'s periods on %s', (day, ...periods) => {
  expect(homePeriods(new Date(`${day}T12:00:00`)).map(([, first, last]) => [first, last])).toEqual(periods)
})

test('home cards, reports and profits show the same sales, less what came back', async () => {
  const { api, signIn, db, StoreID, owner, customer, supplier, goods, service, cash } = await openTestBooks()
  const seller = addUser(db, { UserName: '小李' })
  joinStore(db, StoreID, seller, 4, new Date())

  const day = stamp(new Date()).slice(0, 10).replaceAll('-', '')
  const line = (ProductID: number, Amount: number, Price: number) => ({ ProductID, Amount, Price, TotalPrice: Amount * Price, TotalPriceFinal: Amount * Price })
  const order = (fields: object, ...lines: ReturnType<typeof line>[]) => ({ SalesOrder: { OrderDate: day, SettleAccountID: cash, TotalPrice: 200, ...fields }, SaleOrderProducts: lines })
  // Sold at 10 % off with a delivery fee; the goods cost 4 each.
  await api('POST', '/salesorderinfo', order({ CustomerID: customer, TotalPriceFinal: 180, Pay: 80, SalesOtherIncome: 9 }, line(goods, 10, 10), line(service, 1, 100)))
  await api('POST', '/salesorderinfo', order({ TotalPriceFinal: 30, Pay: 30, TotalPrice: 30, OperatorID: seller }, line(goods, 3, 10)))
  await api('POST', '/salesreturnorderinfo', order({ CustomerID: customer, TotalPriceFinal: 18, Pay: 18, TotalPrice: 20 }, line(goods, 2, 10)))
  await api('POST', '/purchaseorder', { PurchaseOrder: { SupplierID: supplier, TotalPriceFinal: 50, Pay: 20, SettleAccountID: cash }, PurchaseOrderProducts: [line(goods, 10, 5)] })

  const month = day.slice(0, 6)
  const read = async (path: string) => (await api<object[]>('GET', path)).Data
  const total = { TotalPrice: 192, Cost: 44, Profit: 148 }

  const cards = await api<SalesIndexRow[]>('GET', '/stat/salesindex/0')
  expect(cards.Data?.map(({ Date, TotalPrice, Profit, Count }) => [Date, TotalPrice, Profit, Count])).toEqual([['today', 192, 148, 2], ['yesterday', 0, 0, 0], ['month', 192, 148, 2], ['premonth', 0, 0, 0]])
  expect(await signIn(seller, StoreID)('GET', '/stat/salesindex/0')).toMatchObject({ Data: [{ TotalPrice: 30, Profit: 0, Count: 1 }, {}, {}, {}] })

  expect(await read(`/stat/sales/${day}/${day}`)).toEqual([{ Date: Number(day), Count: 2, Price: 192 }])
  expect(await read(`/stat/sales/${month}/${month}`)).toEqual([{ Date: Number(month), Count: 2, Price: 192 }])
  expect(await read(`/stat/sales/product/${day}/${day}`)).toMatchObject([{ ProductID: goods, SalesCount: 11, TotalPrice: 102 }, { ProductID: service, SalesCount: 1, TotalPrice: 90 }])
  expect(await read(`/stat/sales/product/flow/${goods}/${day}/${day}`)).toHaveLength(3)
  expect(await read(`/stat/sales/product/rank/${month}/${month}/1`)).toMatchObject([{ ProductID: goods, Price: 102, LastPrice: 0, Amount: 11, LastAmount: 0 }, { ProductID: service }])
  expect(await read(`/stat/sales/customer/rank/${month}/${month}/2`)).toMatchObject([{ CustomerID: customer, Amount: 9 }, { CustomerID: 1, Amount: 3 }])
  expect(await read(`/stat/user/sales/${day}/${day}`)).toMatchObject([{ UserID: owner, UserName: '王店长', TotalPrice: 180, TotalPriceFinal: 162, Count: 1 }, { UserID: seller, TotalPriceFinal: 30 }])
  expect(await read(`/stat/profit/${day}/${day}`)).toMatchObject([{ CustomerID: customer, TotalPrice: 162, Cost: 32, Profit: 130 }, { CustomerID: 1, TotalPrice: 30, Cost: 12, Profit: 18 }])
  expect(await read(`/stat/profit/customer/flow/${customer}/${day}/${day}`)).toHaveLength(2)
  expect(await api('POST', '/v1/stat/profit/customer/detail', { StartDate: day, EndDate: day })).toMatchObject({ Data: { TotalPrice: total.TotalPrice, TotalCost: total.Cost, TotalProfit: total.Profit } })
  expect(await api('POST', '/stat/product/sales/orderbypage', { StartDate: day, EndDate: day, ProductTypeID: -1, Page: 1, PageSize: 1 })).toMatchObject({ ret: 200, Amount: 2, Data: [{ ProductID: goods, Amount: 11, TotalPriceFinal: 102 }] })
  expect(await read(`/stat/purchases/product/${day}/${day}`)).toMatchObject([{ ProductID: goods, ProductCount: 10, PriceCount: 50 }])

  // Incomes and expenses are the money that really moved.
  expect(await read(`/stat/incomemonth/${day}/${day}`)).toMatchObject([{ IncomeTypeID: 1, TotalPrice: 80 + 30 - 18 }])
  expect(await read(`/stat/expenditure/${day}/${day}`)).toMatchObject([{ ExpenditureTypeID: 1, TotalPrice: 20 }])
  expect(await api('GET', `/customer/expend/stat/${day}/${day}/10/1`)).toMatchObject({ Amount: 1, Data: [{ CustomerID: customer, UserName: '张三', TotalPrice: 180, TotalPriceFinal: 162, CardBalance: 200 }] })
})

test('a purchase price that is corrected later corrects the profit of the sales between, wherever it shows', async () => {
  const { api, customer, supplier, cash } = await openTestBooks()
  const teapot = Number((await api('POST', '/product', { ProductName: '茶壶', RetailPrice: 25 })).Data)
  const day = stamp(new Date()).slice(0, 10).replaceAll('-', '')
  const purchase = (Price: number, OrderID = 0) => ({
    PurchaseOrder: { OrderID, OrderDate: day, SupplierID: supplier, TotalPriceFinal: Price * 10 }, PurchaseOrderProducts: [{ ProductID: teapot, Amount: 10, Price, TotalPriceFinal: Price * 10 }],
  })
  await api('POST', '/purchaseorder', purchase(190))
  await api('POST', '/salesorderinfo', { SalesOrder: { CustomerID: customer, TotalPriceFinal: 25, Pay: 25, SettleAccountID: cash }, SaleOrderProducts: [{ ProductID: teapot, Amount: 1, Price: 25, TotalPriceFinal: 25 }] })

  const period = { StartDate: day, EndDate: day, Page: 1, PageSize: 10 }
  const answers = async () => {
    const [today] = (await api<SalesIndexRow[]>('GET', '/stat/salesindex/0')).Data ?? []
    const rows = await Promise.all([
      `/stat/profit/${day}/${day}`, `/stat/profit/customer/flow/${customer}/${day}/${day}`, `/stat/profit/product/detail/${day}/${day}`,
      `/stat/profit/product/flow/${teapot}/${day}/${day}`, `/stat/user/sales/${day}/${day}`,
    ].map(async path => (await api<{ Profit: number }[]>('GET', path)).Data?.[0]))
    const total = await api<{ TotalProfit: number }>('POST', '/v1/stat/profit/customer/detail', period)
    const goods = await api<{ Profit: number }[]>('POST', '/stat/product/sales/orderbypage', { ...period, ProductTypeID: -1 })
    const document = await api<SalesOrderInfo>('GET', '/salesorderinfo/1')
    return [today, ...rows, { Profit: total.Data?.TotalProfit }, goods.Data?.[0], document.Data?.SalesOrder, document.Data?.SaleOrderProducts[0]].map(row => row?.Profit)
  }
  expect(await answers()).toEqual(Array(10).fill(-165))
  expect(await api('PUT', '/purchaseorder', purchase(19, 1))).toEqual({ ret: 204 })
  expect(await answers()).toEqual(Array(10).fill(6))
})

test('money is income on the day on which it came in, and goods paid with it later add nothing', async () => {
  const { api, customer, goods, cash } = await openTestBooks()
  const line = { ProductID: goods, Amount: 5, Price: 10, TotalPrice: 50, TotalPriceFinal: 50 }
  const day = stamp(new Date()).slice(0, 10).replaceAll('-', '')
  await api('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: 300, GrantMoney: 30 })
  await api('POST', '/sales/reserveorder', { ReserveOrder: { CustomerID: customer, EarnestMoney: 20, SettleAccountID: cash }, ReserveOrderProducts: [line] })
  await api('POST', '/salesorderinfo', { SalesOrder: { CustomerID: customer, ReserveOrderID: 1, TotalPriceFinal: 50, CardPay: 30, Pay: 0 }, SaleOrderProducts: [line] })
  expect((await api('GET', `/stat/incomemonth/${day}/${day}`)).Data).toEqual([{ IncomeTypeID: 2, IncomeTypeName: '收款', TotalPrice: 320 }])
})
