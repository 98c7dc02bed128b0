import { expect, test } from 'vitest'
import type { ProductPage } from '#model/goods.ts'
import type { ProductCheckStock, ProductLossStat } from '#model/stock.ts'
import { stamp } from '#server/requests/fields.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

test('stock checks, losses, transfers and assemblies change the stock; all but losses can be undone', async () => {
  const { api, db, readBalances, goods, service, cash } = await startFilledTestStore()
  const shelf = Number((await api('POST', '/warehouse', { WarehouseName: '分仓', Status: 1 })).Data)
  const set = Number((await api('POST', '/product', { ProductName: '茶具', UnitCost: 10 })).Data)
  const costOf = (ProductID: number) =>
    db.get<{ UnitCost: number }>('select UnitCost from product where ProductID = ?', ProductID)?.UnitCost
  const readStock = async (ProductID: number, WarehouseID: number) => {
    const { Data } = await api<{ Products: { ProductID: number, Amount: number }[] }>('POST', '/product/warehouse/list/page', {
      WarehouseID, ProductTypeID: -1, ProductStatus: -1, Page: 1, PageSize: 20,
    })
    return Data?.Products.find(product => product.ProductID === ProductID)?.Amount
  }

  // The phone still shows a stock of 90, which the server ignores. The entered cost of 5 counts only for this stock check.
  const count = {
    ProductCheckStock: { WarehouseID: 0, OrderDate: '2024-05-01 08:30:00' },
    ProductCheckStockDetails: [{ ProductID: goods, OldStockAmount: 90, NewStockAmount: '97.5', CostPrice: 5 }],
  }
  expect(await api('POST', '/productcheckstockpost', count)).toMatchObject({ ret: 201, Data: 1 })
  expect([readBalances().stock, costOf(goods)]).toEqual([97.5, 4])
  expect(await api('POST', '/productcheckstockpagelist', { Page: 1, PageSize: 20 }))
    .toMatchObject({ Amount: 1, Sum: -12.5, Data: [{ ID: 1, TotalProfitAndLossAmount: -2.5 }] })
  expect(await api('POST', '/product/warehouse/list/page', { ProductTypeID: -1, ProductStatus: -1, Name: '茶杯' }))
    .toMatchObject({ Data: { Products: [{ CheckInventoryDate: new Date('2024-05-01T08:30:00').getTime() / 1000 }] } })
  expect(await api('DELETE', '/productcheckstockdel/1')).toMatchObject({ ret: 200 })
  expect(readBalances().stock).toBe(100)

  const loss = { ProductID: goods, ScrapCount: '2.50', ScrapTypeID: '1', OptionalDate: '2024-05-01' }
  expect(await api('POST', '/scraporder', { ...loss, ScrapCount: '100.5' })).toMatchObject({ ret: -1, Data: '报损数量不能大于库存数量' })
  expect(await api('POST', '/scraporder', loss)).toMatchObject({ ret: 201 })
  expect(await api('POST', '/scraporder/list', { Start: '20240501', End: '20240501', Page: 1, PageSize: 20 })).toMatchObject({
    Amount: 1,
    Data: {
      ScrapOrderStatList: [{ StoreCountAfter: 97.5, LossMoney: 10 }],
      ScrapStatScrapTypeList: [{ ScrapTypeID: 1, LossMoney: 10 }],
    },
  })

  const transfer = {
    StockTransfer: { OutWarehouseID: 0, InWarehouseID: shelf, OrderDate: 1714557600, Cost: 3, SettleAccountID: cash },
    StockTransferItems: [{ ProductID: goods, Amount: 40 }],
  }
  expect(await api('POST', '/stocktransfer', { ...transfer, StockTransferItems: [{ ProductID: goods, Amount: 98 }] }))
    .toMatchObject({ ret: -1, Data: '【茶杯】库存数量不足，当前库存为:97.5' })
  expect(await api('POST', '/stocktransfer', transfer)).toMatchObject({ ret: 201, Data: 1 })
  expect([await readStock(goods, 0), await readStock(goods, shelf), readBalances().cash]).toEqual([97.5, 40, -3])
  expect(await api('GET', '/stocktransfer/orderid/1')).toMatchObject({ Data: { StockTransfer: { OrderDate: 1714557600, Status: 1 } } })

  // Four cups at 4 each and 8 for the packing make two sets at 12 each.
  const assembly = {
    data: { FromWarehouseID: shelf, TargetWarehouseID: 0, SettleAccountID: cash, Expend: 8 },
    items: [
      { ProductID: goods, Amount: 4, Price: 4, Type: 0 },
      { ProductID: service, Amount: 1, Price: 0, Type: 0 },
      { ProductID: set, Amount: 2, Price: 30, Type: 1 },
    ],
  }
  expect(await api('POST', '/productassemble', assembly)).toMatchObject({ ret: 201, Data: 1 })
  expect([await readStock(goods, shelf), await readStock(set, 0), costOf(set), costOf(goods), readBalances().cash])
    .toEqual([36, 2, 12, 4, -11])
  await api('DELETE', '/productassemblelog/1')
  expect([await readStock(goods, shelf), await readStock(set, 0), costOf(set)]).toEqual([40, 0, 10])

  expect([await api('PUT', '/stocktransfer/status/1', ''), await api('PUT', '/stocktransfer/status/1', '{}')])
    .toMatchObject([{ ret: 200 }, { ret: 203 }])
  expect([await readStock(goods, 0), readBalances().cash]).toEqual([97.5, 0])
})

test('a stock check keeps the sales made between counting and saving', async () => {
  const { api, readBalances, goods } = await startFilledTestStore()
  const sell = (minutesAgo: number) => api('POST', '/salesorderinfo', {
    SalesOrder: { OrderDate: stamp(new Date(Date.now() - minutesAgo * 60_000)).replace('T', ' ') },
    SaleOrderProducts: [{ ProductID: goods, Amount: 3 }],
  })
  await sell(20)
  await sell(5)
  // The stock ten minutes ago was 97.
  const check = { ProductCheckStock: {}, ProductCheckStockDetails: [{ ProductID: goods, NewStockAmount: 95, SecondsAgo: 600 }] }
  await api('POST', '/productcheckstockpost', check)
  expect(await api('GET', '/productcheckstockdetailsbyorderid/1'))
    .toMatchObject({ Data: [{ OldStockAmount: 97, NewStockAmount: 95, ProfitAndLossAmount: -2 }] })
  expect(readBalances().stock).toBe(92)
  // A colleague has counted the same shelf with the same result.
  await api('POST', '/productcheckstockpost', check)
  expect(readBalances().stock).toBe(92)
})

test('a loss doesn\'t change the average cost of products bought earlier on the same day', async () => {
  const { api, db, goods, supplier, cash } = await startFilledTestStore()
  const today = stamp(new Date()).slice(0, 10)
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { OrderDate: `${today} 00:00:01`, SupplierID: supplier, TotalPriceFinal: 600, SettleAccountID: cash },
    PurchaseOrderProducts: [{ ProductID: goods, Amount: 100, Price: 6, TotalPriceFinal: 600 }],
  })
  expect(await api('POST', '/scraporder', { ProductID: goods, ScrapCount: 50, ScrapTypeID: 1, OptionalDate: today }))
    .toMatchObject({ ret: 201 })
  expect(db.get('select UnitCost from product where ProductID = ?', goods)).toEqual({ UnitCost: 5 })
})

test('correcting a purchase price corrects the cost of losses, but not that of stock checks', async () => {
  const { api, supplier } = await startFilledTestStore()
  const rice = Number((await api('POST', '/product', { ProductName: '大米' })).Data)
  const purchase = (Price: number, OrderID = 0) => ({
    PurchaseOrder: { OrderID, OrderDate: '2024-05-01', SupplierID: supplier, TotalPriceFinal: Price * 10 },
    PurchaseOrderProducts: [{ ProductID: rice, Amount: 10, Price, TotalPriceFinal: Price * 10 }],
  })
  await api('POST', '/purchaseorder', purchase(190))
  await api('POST', '/scraporder', { ProductID: rice, ScrapCount: 0.5, ScrapTypeID: 1, OptionalDate: '2024-05-02' })
  await api('POST', '/productcheckstockpost', { ProductCheckStock: {}, ProductCheckStockDetails: [{ ProductID: rice, NewStockAmount: 9 }] })
  const figures = async () => [
    (await api<ProductLossStat[]>('POST', '/scraporder/search/list', { Start: '20240502', End: '20240502' })).Data
      ?.map(({ ScrapCount, LossMoney }) => [ScrapCount, LossMoney]),
    (await api<ProductCheckStock[]>('POST', '/productcheckstockpagelist', { Page: 1 })).Data
      ?.map(check => [check.TotalProfitAndLossAmount, check.TotalProfitAndLossMoney]),
  ]
  expect(await figures()).toEqual([[[0.5, 95]], [[-0.5, -95]]])
  await api('PUT', '/purchaseorder', purchase(19, 1))
  expect(await figures()).toEqual([[[0.5, 9.5]], [[-0.5, -95]]])
})

test('a cost entered in a stock check counts only there, and is ignored if the user may not see costs', async () => {
  const { api, db, goods, addEmployee } = await startFilledTestStore()
  const { api: own } = addEmployee(5, '老周')
  const count = { ProductCheckStock: {}, ProductCheckStockDetails: [{ ProductID: goods, NewStockAmount: 98, CostPrice: 2.5 }] }
  await api('POST', '/productcheckstockpost', count)
  await own('POST', '/productcheckstockpost', {
    ...count, ProductCheckStockDetails: [{ ProductID: goods, NewStockAmount: 97, CostPrice: 0 }],
  })
  const { Data } = await api<ProductCheckStock[]>('POST', '/productcheckstockpagelist', { Page: 1 })
  expect(Data?.map(check => check.TotalProfitAndLossMoney).sort()).toEqual([-4, -5])
  expect(db.get('select UnitCost from product where ProductID = ?', goods)).toEqual({ UnitCost: 4 })
})

test('with two-step stock, the stock changes only when the warehouse confirms a document', async () => {
  const { api, readBalances, goods, service, cash, supplier, db } = await startFilledTestStore()
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  const sale = (OrderID: number, ...lines: object[]) => ({
    SalesOrder: { OrderID, TotalPriceFinal: 100, Pay: 100, SettleAccountID: cash },
    SaleOrderProducts: lines,
  })
  await api('POST', '/salesorderinfo', sale(0, createLine(goods, 6, 10), createLine(goods, 4, 10), createLine(service, 1, 0)))
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID: supplier, TotalPriceFinal: 90, SettleAccountID: cash },
    PurchaseOrderProducts: [createLine(goods, 10, 9)],
  })
  expect(readBalances()).toMatchObject({ stock: 100, cash: 100, supplier: 90 })

  const waiting = async (path: string) =>
    (await api<{ Source: string, ROrderID: number, Status: number }[]>('POST', path, { Page: 1, PageSize: 20, Status: 3 })).Data
      ?.map(({ Source, ROrderID, Status }) => [Source, ROrderID, Status])
  expect([await waiting('/stockouts'), await waiting('/stockins')]).toEqual([[['XSD', 1, 3]], [['JHD', 1, 3]]])

  const confirm = (way: 'out' | 'in', Source: string, Amount: number) => api(`POST`, `/stockinout/${way}`, {
    StockInOut: { ROrderID: 1, Source },
    StockInOuItems: [{ ProductID: goods, Amount }],
  })
  expect(await confirm('out', 'XSD', 11)).toMatchObject({ ret: -1, Data: '出库数量不能大于待出库数量' })
  expect(await confirm('out', 'XSD', 7)).toMatchObject({ ret: 201, Data: 1 })
  expect(await confirm('in', 'JHD', 10)).toMatchObject({ ret: 201, Data: [1] })
  expect([readBalances().stock, await waiting('/stockouts'), await waiting('/stockins')]).toEqual([103, [['XSD', 1, 2]], []])
  expect(db.get('select UnitCost from product where ProductID = ?', goods)).toEqual({ UnitCost: (93 * 4 + 90) / 103 })

  // A corrected purchase price also changes the cost of products that have already entered the warehouse.
  expect(await api('PUT', '/purchaseorder', {
    PurchaseOrder: { OrderID: 1, SupplierID: supplier, TotalPriceFinal: 40 },
    PurchaseOrderProducts: [createLine(goods, 10, 4)],
  })).toMatchObject({ ret: 204 })
  expect(db.get('select UnitCost from product where ProductID = ?', goods)).toEqual({ UnitCost: 4 })

  // A document can't be deleted after the warehouse has confirmed a part. Two-step stock can't be switched off while products wait.
  expect(await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })).toMatchObject({ ret: -1 })
  expect(await api('PUT', '/salesorderinfo', sale(1, createLine(goods, 9, 10)))).toMatchObject({ ret: -1 })
  expect(await api('PUT', '/salesorderinfo', sale(1, createLine(goods, 10, 11)))).toMatchObject({ ret: 204 })
  expect(await api('GET', '/checkclosestockinout')).toMatchObject({ Data: 0 })
  expect(await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 0 })).toMatchObject({ ret: -1 })

  expect(await api('GET', '/stockin/out/1'))
    .toMatchObject({ Data: { StockInOut: { Source: 'XSD', ROrderID: 1 }, StockInOuItems: [{ ProductID: goods, Amount: 7 }] } })
  await api('PUT', '/stockout/cancel/out/1', '')
  expect([readBalances().stock, await waiting('/stockouts')]).toEqual([110, [['XSD', 1, 3]]])
  expect(await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })).toMatchObject({ ret: 200 })
  expect([readBalances().stock, await waiting('/stockouts')]).toEqual([110, []])
  expect(await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 0 })).toMatchObject({ ret: 200 })
})

test('with two-step stock, a document with more products than the server can count is refused, since nobody could delete it', async () => {
  const { api, goods } = await startFilledTestStore()
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  const SaleOrderProducts = Array<object>(100).fill(createLine(goods, 9.9e9, 0))
  expect(await api('POST', '/salesreturnorderinfo', { SalesOrder: {}, SaleOrderProducts })).toMatchObject({ ret: -400 })
})

test('products that wait to leave a warehouse aren\'t available for other documents, but can be reported as lost', async () => {
  const { api, readBalances, goods, supplier, customer, db } = await startFilledTestStore()
  const other = Number((await api('POST', '/product', { ProductName: '茶壶', Amount: 5, Status: 1 })).Data)
  const { Data: branch } = await api('POST', '/warehouse', { WarehouseName: '东郊仓', Status: 1 })
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  const sell = (Amount: number, OrderID = 0) => api(OrderID ? 'PUT' : 'POST', '/salesorderinfo', {
    SalesOrder: { OrderID, CustomerID: customer },
    SaleOrderProducts: [{ ProductID: goods, Amount }],
  })
  const stockOf = async (Free: number) => {
    const { Data } = await api<ProductPage>('POST', '/product/warehouse/list/page', {
      ProductIDs: String(goods), ProductTypeID: -1, ProductStatus: -1, Free,
    })
    return Data?.Products[0]?.Amount
  }

  expect((await sell(90)).ret).toBe(201)
  expect([await stockOf(0), await stockOf(1)]).toEqual([100, 10])
  const tooMuch: [string, object][] = [
    ['/salesorderinfo', { SalesOrder: { CustomerID: customer }, SaleOrderProducts: [{ ProductID: goods, Amount: 11 }] }],
    ['/purchasereturnorder', { PurchaseOrder: { SupplierID: supplier }, PurchaseOrderProducts: [{ ProductID: goods, Amount: 11 }] }],
    ['/stocktransfer', { StockTransfer: { InWarehouseID: branch }, StockTransferItems: [{ ProductID: goods, Amount: 11 }] }],
    ['/productassemble', { data: {}, items: [{ ProductID: goods, Amount: 11, Type: 0 }, { ProductID: other, Amount: 1, Type: 1 }] }],
  ]
  for (const [path, body] of tooMuch) expect(await api('POST', path, body), path).toMatchObject({ ret: -1, Data: '【茶杯】库存数量不足，当前库存为:10' })

  // A corrected sale may take its own quantity and the available stock, but no more.
  expect([(await sell(95, 1)).ret, (await sell(101, 1)).ret, (await sell(100, 1)).ret]).toEqual([204, -1, 204])
  // A loss may take promised products. The warehouse then hands out what is left.
  expect((await api('POST', '/scraporder', { ProductID: goods, ScrapCount: 1, ScrapTypeID: 1 })).ret).toBe(201)
  expect((await sell(99, 1)).ret).toBe(204)
  expect((await api('POST', '/stockinout/out', {
    StockInOut: { ROrderID: 1, Source: 'XSD' },
    StockInOuItems: [{ ProductID: goods, Amount: 99 }],
  })).ret).toBe(201)
  expect([readBalances().stock, await stockOf(1), db.get('select total(Rest) as Rest from waitinggoods')]).toEqual([0, 0, { Rest: 0 }])
})

test('a purchase that has arrived in part is listed as partly confirmed', async () => {
  const { api, goods, supplier } = await startFilledTestStore()
  const other = Number((await api('POST', '/product', { ProductName: '茶壶', Amount: 5, Status: 1 })).Data)
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID: supplier, TotalPriceFinal: 0 },
    PurchaseOrderProducts: [{ ProductID: goods, Amount: 2 }, { ProductID: other, Amount: 3 }],
  })
  await api('POST', '/stockinout/in', { StockInOut: { ROrderID: 1, Source: 'JHD' }, StockInOuItems: [{ ProductID: other, Amount: 3 }] })
  expect(await api('POST', '/stockins', {})).toMatchObject({ Data: [{ Status: 2, StockInOuItems: [{ ProductID: goods, Amount: 2 }] }] })
})

test('the warehouse sees the sizes that were entered in the lines of a sale', async () => {
  const { api, goods } = await startFilledTestStore()
  const other = Number((await api('POST', '/product', { ProductName: '茶壶', Amount: 5, Spec: 'M', Status: 1 })).Data)
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  const sold = (ProductID: number, Spec: string, Amount: number) => ({ ProductID, Spec, Amount })
  await api('POST', '/salesorderinfo', {
    SalesOrder: {},
    SaleOrderProducts: [sold(goods, 'L', 3), sold(goods, 'XL', 4), sold(goods, 'XL', 1), sold(other, 'S', 1)],
  })
  const StockInOuItems = [
    { ProductID: goods, Amount: 8, Sizes: [{ Spec: 'L', Amount: 3 }, { Spec: 'XL', Amount: 5 }] },
    { ProductID: other, Spec: 'S' },
  ]
  expect(await api('POST', '/stockouts', {})).toMatchObject({ Data: [{ StockInOuItems }] })
  await api('POST', '/stockinout/out', {
    StockInOut: { ROrderID: 1, Source: 'XSD' },
    StockInOuItems: [{ ProductID: goods, Amount: 8 }, { ProductID: other, Amount: 1 }],
  })
  expect(await api('GET', '/stockin/out/1')).toMatchObject({ Data: { StockInOuItems } })
})

test('a stock-out can be voided after its product has lost its stock tracking', async () => {
  const { api, db, goods } = await startFilledTestStore()
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  await api('POST', '/salesorderinfo', { SalesOrder: {}, SaleOrderProducts: [{ ProductID: goods, Amount: 4 }] })
  const confirmOne = () => api('POST', '/stockinout/out', {
    StockInOut: { ROrderID: 1, Source: 'XSD' },
    StockInOuItems: [{ ProductID: goods, Amount: 1 }],
  })
  await confirmOne()
  await api('PUT', '/product', { ProductID: goods, ProductName: '茶杯', IsZeroStock: 1, Before: { IsZeroStock: 0 } })
  await confirmOne()
  expect(await api('GET', '/stockin/out/2')).toMatchObject({ Data: { StockInOuItems: [{ ProductID: goods, Amount: 1 }] } })
  for (const confirmation of [1, 2]) expect((await api('PUT', `/stockout/cancel/out/${confirmation}`, '')).ret).toBe(200)
  expect(db.get('select Rest / 10000 as Rest from waitinggoods')).toEqual({ Rest: -4 })
  expect((await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })).ret).toBe(200)
})
