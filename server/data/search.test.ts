import { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { ProductPage } from '#model/goods.ts'
import type { SalesOrderPage } from '#model/sales.ts'
import { anyContainsSql } from '#server/data/search.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'
import { startTestStore } from '#server/testing/testStore.ts'

test('a search for products and customers ignores capitals, accents and spaces, and products are sorted by name', async () => {
  const { api } = startTestStore()
  for (const ProductName of ['Yến sào', 'Đường trắng', 'Âm trà', 'Bún 100%', '可口可乐 330ml']) {
    await api('POST', '/product', { ProductName, Status: true })
  }
  await api('POST', '/customer', { Name: 'Đặng Thị Hoa' })
  const goods = async (Name: string) =>
    (await api<ProductPage>('POST', '/product/list/page/v2', { Name, OrderBy: 4, ProductTypeID: -1, Page: 1, PageSize: 20 })).Data
      ?.Products.map(({ ProductName }) => ProductName)
  expect(await goods('')).toEqual(['Âm trà', 'Bún 100%', 'Đường trắng', '可口可乐 330ml', 'Yến sào'])
  for (const search of ['đường', 'duong trang', 'ĐƯỜNG'.normalize('NFD'), '\u2068Đường\u2060\u2069']) {
    expect(await goods(search)).toEqual(['Đường trắng'])
  }
  expect(await goods('kkkl330')).toEqual(['可口可乐 330ml'])
  expect(await goods('%')).toEqual(['Bún 100%'])
  for (const CustomerName of ['đặng', 'dang thi']) {
    expect((await api<Customer[]>('POST', '/customer/search/list', { CustomerName, Page: 1, PageSize: 20 })).Data).toHaveLength(1)
  }
})

test('a search for a Uyghur word finds it in the spelling of every keyboard, even without the letter ئ', async () => {
  const { api } = startTestStore()
  for (const ProductName of ['كىتاب', 'قەھۋە', 'مۇئەللىم چېيى']) await api('POST', '/product', { ProductName, Status: true })
  const find = async (Name: string) =>
    (await api<ProductPage>('POST', '/product/list/page/v2', { Name, ProductTypeID: -1, Page: 1, PageSize: 20 })).Data
      ?.Products.map(({ ProductName }) => ProductName)
  for (const search of ['كىتاب', 'کیتاب', 'كيتاب', 'ﻛﯩﺘﺎﺏ']) expect(await find(search), search).toEqual(['كىتاب'])
  for (const search of ['قەھۋە', 'قههۋه']) expect(await find(search), search).toEqual(['قەھۋە'])
  for (const search of ['مۇئەللىم', 'مۇەللیم']) expect(await find(search), search).toEqual(['مۇئەللىم چېيى'])
})

test('the documents of a customer or supplier are found by the present name and by the earlier one', async () => {
  const { api, customer: CustomerID, supplier: SupplierID, goods: ProductID, cash } = await startFilledTestStore()
  await api('PUT', '/customer', { CustomerID, Name: 'Tân Phú' })
  const lines = [{ ProductID, Amount: 1, Price: 5, TotalPrice: 5, TotalPriceFinal: 5 }]
  const order = { TotalPrice: 5, TotalPriceFinal: 5, Pay: 5, SettleAccountID: cash }
  await api('POST', '/purchaseorder', { PurchaseOrder: { ...order, SupplierID }, PurchaseOrderProducts: lines })
  await api('POST', '/salesorderinfo', { SalesOrder: { ...order, CustomerID }, SaleOrderProducts: lines })
  await api('POST', '/sales/reserveorder', { ReserveOrder: { CustomerID }, ReserveOrderProducts: lines })
  await api('PUT', '/customer', { CustomerID, Name: 'Đại Phát' })
  await api('PUT', '/supplier', { SupplierID, SupplierName: '田园商行' })

  const page = { Page: 1, PageSize: 20 }
  for (const Name of ['tan phu', 'dai phat']) {
    for (const selectTypeID of [0, 1]) {
      expect((await api<SalesOrderPage>('POST', '/salesorder/statis/list/check', { ...page, Name, selectTypeID })).Data?.SalesOrders)
        .toHaveLength(1)
    }
  }
  for (const SupplierName of ['景德镇', '田园']) {
    expect((await api('POST', '/purchaseordersbypagedate/0', { ...page, SupplierName })).Data).toHaveLength(1)
  }
  expect((await api('POST', '/sales/reserveorder/list', { Status: -1 })).Data).toMatchObject([{ CustomerName: 'Đại Phát' }])
})

test('a search calls the slow function `folded` only for names with accents', () => {
  const db = new DatabaseSync(':memory:')
  const called: unknown[] = []
  db.function('folded', text => called.push(text))
  db.prepare(`
    select * from (select '茶杯 Cup' as Name, '6901' as Code union all select 'Trà', '6902')
    where ${anyContainsSql(['Name', 'Code'], "'cup'")}`).all()
  expect(called).toEqual(['Trà\n6902'])
})
