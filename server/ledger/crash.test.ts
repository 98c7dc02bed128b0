import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { openDb } from '#server/data/db.ts'
import { apiRoot } from '#server/serving/app.ts'
import { upgradeDatabase } from '#server/serving/upgrade.ts'
import { createStore } from '#server/stores/createStore.ts'
import { startServerProcess, createTestFolder } from '#server/testing/testServer.ts'

test('after the server is killed, every confirmed sale is complete, and no sale is stored in part', async () => {
  const folder = createTestFolder()
  const file = join(folder, 'store.db')
  const before = openDb(file)
  upgradeDatabase(before)
  const owner = addUser(before, { UserName: '王店长', Mobile: '13800000001' })
  const StoreID = createStore(before, owner, { ShopName: '晨光百货' })
  const token = openSession(before, owner, StoreID)
  const ProductID = before.insert('product', { StoreID, ProductName: '茶杯', Created: '' })
  before.insert('balance', { StoreID, Account: 'stock', ItemID: ProductID, PlaceID: 1, Units: 10 ** 9 })
  before.close()

  const server = await startServerProcess(folder, { DEMO: 'off' })

  const line = { ProductID, Amount: 1, Price: 1, TotalPrice: 1, TotalPriceFinal: 1 }
  const body = JSON.stringify({ SalesOrder: { TotalPriceFinal: 5, Pay: 5, SettleAccountID: 1 }, SaleOrderProducts: Array(5).fill(line) })
  const answered: number[] = []
  const phone = async () => {
    for (;;) {
      const answer = await fetch(`${server.url}${apiRoot}/salesorderinfo/${token}`, { method: 'POST', body })
      answered.push(Number((await answer.json()).Data))
      if (answered.length === 60) server.kill()
    }
  }
  await Promise.allSettled(Array.from({ length: 8 }, phone))
  expect(answered.length).toBeGreaterThanOrEqual(60)

  const after = openDb(file)
  const sales = after.all<{ OrderID: number, Lines: number, Movements: number }>(`
    select OrderID,
      (select count(*) from saleorderproduct as line where line.OrderID = sale.OrderID) as Lines,
      (select count(*) from movement where Kind = 'XSD' and movement.OrderID = sale.OrderID) as Movements
    from salesorder as sale`)
  expect(sales.map(({ OrderID }) => OrderID)).toEqual(expect.arrayContaining(answered))
  expect(sales.filter(({ Lines, Movements }) => Lines !== 5 || Movements !== 6)).toEqual([])
  expect(after.all('select ItemID from balance where Account = ? and Units = ?', 'account', sales.length * 50_000)).toHaveLength(1)
  expect(after.all('select distinct OrderID from movement union select distinct OrderID from saleorderproduct')).toHaveLength(sales.length)
  expect(after.all('pragma integrity_check')).toEqual([{ integrity_check: 'ok' }])
  after.close()
})
