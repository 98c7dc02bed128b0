import { expect, test } from 'vitest'
import type { Product, ProductPage, ProductType } from '#model/goods.ts'
import { book } from '#server/ledger/ledger.ts'
import { stockMovement } from '#server/ledger/movements.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const usual = { Status: true, IsZeroStock: 0, ProductTypeID: 0, UnitID: 0, WarehouseID: 0, Amount: 0 }

const shop = () => {
  const store = startTestStore()
  const { api } = store
  const add = async (ProductName: string, fields: object = {}) =>
    Number((await api('POST', '/product', { ...usual, ProductName, ...fields })).Data)
  const read = async (ProductID: number) => (await api<Product>('GET', `/product/${ProductID}`)).Data
  const addCategory = async (ProductTypeName: string, ParentID = 0) =>
    Number((await api('POST', '/producttype', { ProductTypeID: 0, ProductTypeName, ParentID, Path: '' })).Data)
  return { ...store, add, read, addCategory }
}

test('the product list filters by text, category, stock and warehouse, sorts, and has totals', async () => {
  const { api, add, addCategory } = shop()
  const drinks = await addCategory('饮料')
  const beer = await addCategory('啤酒', drinks)
  const second = (await api('POST', '/warehouse', { WarehouseName: '二库', Status: 1, Rank: 2 })).Data
  const cola = await add('可乐', { ProductTypeID: drinks, Amount: 10, UnitCost: 2, BarCode: '6901', ProductNumber: '9' })
  await add('青岛啤酒', { ProductTypeID: beer, Amount: 3, UnitCost: 5, WarehouseID: second, ProductNumber: '10' })
  await add('50%毛巾', { Spec: '大', ProductNumber: '8' })
  await add('送货费', { IsZeroStock: 1 })
  await add('旧茶杯', { Status: false, Amount: 1 })

  const query = { WarehouseID: 0, Name: '', OrderBy: 4, Warning: 0, Zero: 0, ProductTypeID: -1, ProductStatus: 1, PageSize: 20, Page: 1 }
  const names = async (fields: object, path = '/product/list/page/v2') => {
    const { Data, Amount } = await api<ProductPage>('POST', path, { ...query, ...fields })
    expect(Amount).toBe(Data?.Products.length)
    return Data?.Products.map(({ ProductName }) => ProductName).join()
  }
  const cases: [fields: object, found: string, path?: string][] = [
    [{}, '50%毛巾,可乐,青岛啤酒,送货费'],
    [{ ProductStatus: -1, OrderBy: 5 }, '旧茶杯,送货费,50%毛巾,青岛啤酒,可乐'],
    [{ Name: 'qdp' }, '青岛啤酒'],
    [{ Name: '690' }, '可乐'],
    [{ Name: '0%' }, '50%毛巾'],
    [{ Name: '%' }, '50%毛巾'],
    [{ ProductTypeID: drinks }, '可乐,青岛啤酒'],
    [{ ProductIDs: String(cola) }, '可乐'],
    [{ ProductTypeID: 0 }, '50%毛巾,送货费'],
    [{ Zero: 1 }, '50%毛巾,可乐,青岛啤酒'],
    [{ Zero: 2 }, '可乐,青岛啤酒,送货费'],
    [{ Zero: 3 }, '可乐,青岛啤酒'],
    [{ Zero: 1, ProductStatus: '' }, '可乐,青岛啤酒,送货费'],
    [{ OrderBy: 1, Zero: 3 }, '可乐,青岛啤酒'],
    [{ OrderBy: 13, Zero: 1 }, '50%毛巾,可乐,青岛啤酒'],
    [{ WarehouseID: String(second), ProductStatus: '1', Zero: 3 }, '青岛啤酒', '/product/warehouse/list/page'],
  ]
  for (const [fields, found, path] of cases) expect([fields, await names(fields, path)]).toEqual([fields, found])

  // Each page has the totals of all pages, since some phones show those of the page that arrives last.
  for (const Page of [1, 2]) expect(await api<ProductPage>('POST', '/product/list/page/v2', { ...query, PageSize: 1, Page }))
    .toMatchObject({ Amount: 4, Data: { Products: { length: 1 }, Stat: { TotalCost: 35, StockAmount: 13 } } })
  expect((await api<ProductPage>('POST', '/product/list/page/v2', { ...query, Page: 9 })).Data?.Products).toEqual([])
})

test('a search for a product number lists the exact match before products whose bar code contains it', async () => {
  const { api, add } = shop()
  await add('阿胶', { BarCode: '6901028' })
  await add('枣', { ProductNumber: 'A6901' })
  await add('芝麻', { ProductNumber: '6901' })
  for (const [Name, first] of [['6901', '芝麻'], ['a6901', '枣'], [' ', '阿胶']]) {
    const { Data } = await api<ProductPage>('POST', '/product/list/page/v2', { Name, OrderBy: 4, ProductTypeID: -1 })
    expect([Name, Data?.Products[0]?.ProductName]).toEqual([Name, first])
  }
})

test('product lists show the last price paid for products without a purchase price', async () => {
  const { api, add } = shop()
  const [priced, bare] = [await add('茶杯', { PurchaseCost: 2 }), await add('茶壶', { BarCode: '6901' })]
  const SupplierID = Number((await api('POST', '/supplier', { SupplierName: '瓷厂' })).Data)
  const buy = (OrderDate: string, Price: number) => api('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID, OrderDate, TotalPrice: 2 * Price, TotalPriceFinal: 2 * Price },
    PurchaseOrderProducts: [priced, bare].map(ProductID => ({ ProductID, Amount: 1, Price, TotalPrice: Price, TotalPriceFinal: Price })),
  })
  for (const [day, price] of [['2024-05-02', 17], ['2024-05-01', 16], ['2024-05-03', 0]] as const) await buy(day, price)
  expect(await api('POST', '/product/warehouse/list/page', { ProductTypeID: -1, ProductStatus: 1, OrderBy: 5, Page: 1, PageSize: 9 }))
    .toMatchObject({ Data: { Products: [{ ProductID: bare, PurchaseCost: 0, LastPaid: 17 }, { ProductID: priced, LastPaid: 0 }] } })
  expect(await api('POST', '/productbybarcode', '6901')).toMatchObject({ Data: { LastPaid: 17 } })
})

test('saving an old copy of a product changes only the edited fields, and adds the change of the unit cost to the latest cost', async () => {
  const { db, StoreID, add, read, api } = shop()
  const id = await add('茶杯', { Amount: 10, PurchaseCost: 2 })
  const loaded = await read(id)
  expect(loaded).toMatchObject({ Amount: 10, UnitCost: 2, Status: true })
  book({ db, StoreID }, { Kind: 'JHD', OrderID: 1, OrderDate: '2999-01-01' }, [stockMovement(id, 0, 10, 4)])

  const picture = `uploadfile/202405/${'a'.repeat(32)}.png`
  db.update('product', { ImageList: picture }, { ProductID: await add('茶盘') })
  await api('PUT', '/product', { ...loaded, RetailPrice: 12, Before: { RetailPrice: 0 } })
  expect((await api('PUT', '/product', {
    ...loaded, ProductName: '大茶杯', Before: { ProductName: '茶杯', ImageList: '' },
    ImageList: `http://shop:80/http://shop:80/${picture};/tmp/a.png`,
  })).ret).toBe(204)
  expect(await read(id))
    .toMatchObject({ ProductName: '大茶杯', Initials: 'DCB', RetailPrice: 12, Amount: 20, UnitCost: 3, ImageList: picture })

  await api('PUT', '/product/detail', { ProductID: id, Introduce: '细瓷', ImageList: '', Before: { Introduce: '' } })
  expect(await read(id)).toMatchObject({ Introduce: '细瓷', ImageList: picture })

  // Two people change the same cost from 2, one to 3, the other to 2.5. Both differences count, so it becomes 3.5.
  const pot = await read(await add('茶壶', { Amount: 10, PurchaseCost: 2 }))
  for (const UnitCost of [3, 2.5]) await api('PUT', '/product', { ...pot, UnitCost, Before: { UnitCost: 2 } })
  expect((await read(pot?.ProductID ?? 0))?.UnitCost).toBe(3.5)
})

test.each([
  ['a price in the product\'s record is ignored', { PurchaseCost: 20 }, 19, 19],
  ['opening stock with a cost counts in the average', { Amount: 10, UnitCost: 4 }, 6, 5],
  ['opening stock without a cost gets the purchase\'s price', { Amount: 10 }, 6, 6],
])('the unit cost after a purchase dated before the product was created: %s', async (_name, fields, Price, UnitCost) => {
  const { add, read, api } = shop()
  const id = await add('茶杯', fields)
  const line = { ProductID: id, Amount: 10, Price, TotalPrice: Price * 10, TotalPriceFinal: Price * 10 }
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { TotalPriceFinal: Price * 10, OrderDate: '2024-05-01' },
    PurchaseOrderProducts: [line],
  })
  expect((await read(id))?.UnitCost).toBe(UnitCost)
})

test('the value of the stock is the amount paid, even if the cost of one piece has fractions of a cent', async () => {
  const { add, api } = shop()
  const line = { ProductID: await add('茶叶'), Amount: 20_000, Price: 0.24, TotalPrice: 4800, TotalPriceFinal: 4799 }
  await api('POST', '/purchaseorder', { PurchaseOrder: { TotalPriceFinal: 4799 }, PurchaseOrderProducts: [line] })
  expect(await api('GET', '/storesetting')).toMatchObject({ Data: { TotalCost: 4799 } })
  expect(await api('POST', '/product/list/page/v2', { Page: 1, PageSize: 20 })).toMatchObject({ Data: { Stat: { TotalCost: 4799 } } })
})

test('deleting an old sale doesn\'t return stock to a product that has lost its stock tracking', async () => {
  const { add, read, api } = shop()
  const id = await add('茶杯', { Amount: 10 })
  const line = { ProductID: id, Amount: 3, Price: 1, TotalPrice: 3, TotalPriceFinal: 3 }
  await api('POST', '/salesorderinfo', { SalesOrder: { TotalPriceFinal: 3, Pay: 3, SettleAccountID: 1 }, SaleOrderProducts: [line] })
  const keepStock = async (keeps: boolean) => api('PUT', '/product', { ...await read(id), IsZeroStock: keeps ? 0 : 1 })
  await keepStock(false)
  expect((await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })).ret).toBe(200)
  await keepStock(true)
  expect((await read(id))?.Amount).toBe(0)
})

test('categories refuse duplicate names, loops and too many levels, and are deleted only when empty', async () => {
  const { api, add, addCategory } = shop()
  const a = await addCategory('甲')
  const other = await addCategory('乙')
  const child = await addCategory('子', a)
  const grandchild = await addCategory('孙', child)
  expect((await api('POST', '/producttype', { ProductTypeName: ' 甲 ', ParentID: 0 })).ret).toBe(-201)
  expect((await api('POST', '/producttype', { ProductTypeName: '甲', ParentID: other })).ret).toBe(201)

  const move = (ProductTypeID: number, ProductTypeName: string, ParentID: number) =>
    api('PUT', '/producttype', { ProductTypeID, ProductTypeName, ParentID, Path: 'x' })
  expect((await move(a, '甲', grandchild)).ret).toBe(-1)
  expect((await move(child, '子', other)).ret).toBe(204)
  const { Data } = await api<ProductType[]>('GET', '/producttypes')
  expect(Data?.find(({ ProductTypeID }) => ProductTypeID === grandchild)?.Path).toBe(`,${other},${child},`)
  const deepest = await addCategory('曾孙', grandchild)
  expect((await api('POST', '/producttype', { ProductTypeName: '第五级', ParentID: deepest })).ret).toBe(-1)

  await add('货品', { ProductTypeID: deepest })
  expect((await api('DELETE', `/producttype/${grandchild}`)).ret).toBe(205)
  expect((await api('DELETE', `/producttype/${deepest}`)).ret).toBe(205)
  expect((await api('DELETE', `/producttype/${a}`)).ret).toBe(200)
})

test('a bar code or product number belongs to one product only, and a sold product can\'t be deleted', async () => {
  const { api, db, add, read } = shop()
  const sold = await add('茶杯', { BarCode: ' 6901\n', ProductNumber: 'A1', Amount: 5, UnitID: 1 })
  for (const fields of [{ BarCode: '6901' }, { ProductNumber: 'A1' }]) {
    expect(await api('POST', '/product', { ...usual, ProductName: '茶壶', ...fields }))
      .toMatchObject({ ret: 202, Msg: expect.stringContaining('茶杯') })
  }
  expect((await api('POST', '/productbybarcode', '"6901"')).Data).toMatchObject({ ProductID: sold, Amount: 5 })
  expect((await api('POST', '/productbybarcode', '""')).ret).toBe(404)

  // The same American bar code in three forms: as printed, with the digit that the app's input field adds at the end, and
  // with the 0 that some scanners put first.
  const writings = ['036000291452', '0360002914522', '0036000291452']
  for (const stored of writings) {
    const mustard = await add('Mustard', { BarCode: stored })
    for (const code of writings) {
      expect([stored, (await api('POST', '/productbybarcode', JSON.stringify(`${code} `))).Data])
        .toMatchObject([stored, { ProductID: mustard }])
      expect((await api<ProductPage>('POST', '/product/list/page/v2', { Name: code, ProductTypeID: -1, ProductStatus: 1 })).Data?.Products)
        .toMatchObject([{ ProductID: mustard }])
      expect(await api('POST', '/product', { ...usual, ProductName: 'Relish', BarCode: code }))
        .toMatchObject({ ret: 202, Msg: expect.stringContaining('Mustard') })
    }
    await api('DELETE', `/product/${mustard}`)
  }
  // Older data may contain two products with the same bar code. Both can still be changed.
  const relish = await add('Relish')
  db.update('product', { BarCode: '6901' }, { ProductID: relish })
  expect((await api('PUT', '/product', { ...await read(relish), RetailPrice: 3 })).ret).toBe(204)
  await api('DELETE', `/product/${relish}`)

  const line = { ProductID: sold, ProductName: '茶杯', Amount: 1, Price: 3, TotalPrice: 3, TotalPriceFinal: 3 }
  await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: 1, SettleAccountID: 1, Pay: 3, TotalPrice: 3, TotalPriceFinal: 3 },
    SaleOrderProducts: [line],
  })
  expect(await api('DELETE', `/product/${sold}`)).toMatchObject({ ret: 205, Amount: -1 })
  expect([
    (await api('DELETE', '/unit/1')).ret,
    (await api('DELETE', '/unit/2')).ret,
    (await api('POST', '/unit', { UnitName: ' 个' })).Data,
  ]).toEqual([205, 200, 1])

  const idle = await add('茶壶', { Amount: 3 })
  expect((await api('PUT', '/product', { ...await read(idle), IsZeroStock: 1 })).ret).toBe(204)
  expect((await read(idle))?.Amount).toBe(0)
  expect((await api('DELETE', `/product/${idle}`)).ret).toBe(200)
})
