import { expect, test } from 'vitest'
import type { Product, ProductPage } from '#model/goods.ts'
import { addUser } from '#server/accounts/users.ts'
import { createStore } from '#server/stores/createStore.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

test('a phone that has all products receives only those that have changed, after any kind of change', async () => {
  const { api, db, signIn, goods, supplier } = await startFilledTestStore()
  const branch = Number((await api('POST', '/warehouse', { WarehouseName: '分仓', Status: 1 })).Data)
  const pot = Number((await api('POST', '/product', { ProductName: '茶壶', Amount: 9, Status: 1 })).Data)
  const other = addUser(db, { UserName: '李四' })
  const neighbours = signIn(other, createStore(db, other, { ShopName: '街角' }))

  const selections = [{ WarehouseID: 0 }, { WarehouseID: branch }, { WarehouseID: 0, Free: 1 }]
  const ask = async (selection: object, Since: number) => {
    const { Data } = await api<ProductPage>('POST', '/product/warehouse/list/page', {
      ...selection, ProductTypeID: -1, ProductStatus: -1, OrderBy: 5, RowsOnly: 1, Page: 1, PageSize: 1000, Since,
    })
    if (!Data) throw new Error('no answer')
    return Data
  }
  const phoneLists: { rows: Product[], Version?: number }[] = selections.map(() => ({ rows: [] }))
  const update = async () => {
    const changedIDs = new Set<number | undefined>()
    for (const [index, selection] of selections.entries()) {
      const { rows = [], Version: known = 0 } = phoneLists[index] ?? {}
      const { Products, Version, Changed } = await ask(selection, known)
      phoneLists[index] = {
        Version,
        rows: [...Products, ...Changed ? rows.filter(({ ProductID }) => !Changed.includes(ProductID)) : []]
          .sort((a, b) => b.ProductID - a.ProductID),
      }
      for (const id of Changed ?? [undefined]) changedIDs.add(id)
      expect(phoneLists[index]?.rows).toEqual((await ask(selection, 0)).Products)
    }
    return [...changedIDs]
  }
  expect(await update()).toEqual([undefined])

  const purchase = { SupplierID: supplier, TotalPriceFinal: 30, IsArrival: 0 }
  const acts: [what: string, method: 'POST' | 'PUT' | 'DELETE', path: string, body?: object][] = [
    ['a sale', 'POST', '/salesorderinfo', {
      SalesOrder: { TotalPriceFinal: 10, Pay: 10, SettleAccountID: 1 },
      SaleOrderProducts: [createLine(pot, 1, 10)],
    }],
    ['a sale is deleted', 'DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } }],
    ['another price', 'PUT', '/product', { ProductID: pot, ProductName: '茶壶', RetailPrice: 12, Before: { RetailPrice: 0 } }],
    ['a purchase on its way', 'POST', '/purchaseorder', {
      PurchaseOrder: purchase,
      PurchaseOrderProducts: [createLine(pot, 3, 10)],
    }],
    ['it arrives', 'PUT', '/purchaseorder', {
      PurchaseOrder: { ...purchase, OrderID: 1, IsArrival: 1 },
      PurchaseOrderProducts: [createLine(pot, 3, 10)],
    }],
    ['a check that finds as many', 'POST', '/productcheckstockpost', {
      ProductCheckStock: {},
      ProductCheckStockDetails: [{ ProductID: pot, NewStockAmount: 12 }],
    }],
    ['a transfer', 'POST', '/stocktransfer', {
      StockTransfer: { OutWarehouseID: 0, InWarehouseID: branch },
      StockTransferItems: [{ ProductID: pot, Amount: 2 }],
    }],
  ]
  for (const [what, method, path, body] of acts) {
    expect([200, 201, 204], what).toContain((await api(method, path, body)).ret)
    expect(await update(), what).toEqual([pot])
  }

  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  await api('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 10, Pay: 10, SettleAccountID: 1 },
    SaleOrderProducts: [createLine(pot, 1, 10)],
  })
  expect(await update(), 'a sale that waits to leave').toEqual([pot])
  const cup = Number((await api('POST', '/product', { ProductName: '茶碗' })).Data)
  expect(await update(), 'new goods').toEqual([cup])
  await api('DELETE', `/product/${cup}`)
  expect(await update(), 'they are deleted').toEqual([cup])
  await neighbours('POST', '/product', { ProductName: '茶叶' })
  expect(await update(), 'the goods of another store').toEqual([])
  expect(phoneLists[0]?.rows.map(({ ProductID }) => ProductID)).toContain(goods)
})
