import { expect, test } from 'vitest'
import type { ProductPage } from '#model/goods.ts'
import { round } from '#model/rounding.ts'
import { balanceOf } from '#server/ledger/typedBalances.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const openTwoWarehouses = async () => {
  const store = await startFilledTestStore()
  const { api, storeContext, db, goods, cash, readBalances } = store
  const branch = Number((await api('POST', '/warehouse', { WarehouseName: '分店', Status: 1 })).Data)
  return {
    ...store,
    /** The stock in the main warehouse and in the branch, and the money in the cash account. */
    readStockAndCash: () => [readBalances().stock, balanceOf(storeContext, 'stock', goods, branch), readBalances().cash],
    cost: () => db.get<{ UnitCost: number }>('select UnitCost from product where ProductID = ?', goods)?.UnitCost,
    transfer: (Amount: number, more = {}) => api('POST', '/stocktransfer', {
      StockTransfer: { OutWarehouseID: 0, InWarehouseID: branch, SettleAccountID: cash, ...more },
      StockTransferItems: [{ ProductID: goods, Amount }],
    }),
    branch,
  }
}

test('a transfer moves products and pays its fee, and can be voided until the products are sold', async () => {
  const { api, goods, cash, branch, readStockAndCash, cost, transfer } = await openTwoWarehouses()
  for (const [refused, reason] of [
    [transfer(40, { InWarehouseID: 0 }), '调出仓库和调入仓库不能相同'], [transfer(40, { Cost: -50 }), '金额不能小于零'],
    [transfer(0), '货品数量不能为0'], [transfer(101), '【茶杯】库存数量不足，当前库存为:100'],
  ] as const) expect(await refused).toMatchObject({ ret: -1, Data: reason })

  await transfer(40, { Cost: 30 })
  expect([...readStockAndCash(), cost()]).toEqual([60, 40, -30, 4])

  const sale = {
    SalesOrder: { WarehouseID: branch, TotalPriceFinal: 100, Pay: 100, SettleAccountID: cash },
    SaleOrderProducts: [{ ProductID: goods, Amount: 10, Price: 10, TotalPrice: 100, TotalPriceFinal: 100 }],
  }
  expect(await api('POST', '/salesorderinfo', sale)).toMatchObject({ ret: 201 })
  expect(await api('PUT', '/stocktransfer/status/1')).toMatchObject({ ret: -1, Data: '【茶杯】库存数量不足，当前库存为:30' })
  expect(readStockAndCash()).toEqual([60, 30, 70])

  await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })
  expect([await api('PUT', '/stocktransfer/status/1'), await api('PUT', '/stocktransfer/status/1')])
    .toMatchObject([{ ret: 200 }, { ret: 203 }])
  expect(readStockAndCash()).toEqual([100, 0, 0])
})

test('a product can\'t be deleted while a transfer contains it, unless the transfer is voided', async () => {
  const { api, branch } = await openTwoWarehouses()
  const ProductID = Number((await api('POST', '/product', { ProductName: '茶壶', Amount: 4, Status: true })).Data)
  await api('POST', '/stocktransfer', {
    StockTransfer: { OutWarehouseID: 0, InWarehouseID: branch },
    StockTransferItems: [{ ProductID, Amount: 4 }],
  })
  expect(await api('DELETE', `/product/${ProductID}`)).toMatchObject({ ret: 205, Amount: -12 })
  await api('PUT', '/stocktransfer/status/1')
  expect(await api('DELETE', `/product/${ProductID}`)).toMatchObject({ ret: 200 })
})

test('with two-step stock, a warehouse can only confirm as many products as have left the other one', async () => {
  const { api, goods, readStockAndCash, transfer } = await openTwoWarehouses()
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  await transfer(40)

  const confirm = (way: 'out' | 'in', Amount: number) => api('POST', `/stockinout/${way}`, {
    StockInOut: { ROrderID: 1, Source: 'DBD' },
    StockInOuItems: [{ ProductID: goods, Amount }],
  })
  const waiting = async (path: string) =>
    (await api<{ StockInOuItems: { Amount: number }[] }[]>('POST', path, {})).Data
      ?.flatMap(row => row.StockInOuItems.map(({ Amount }) => Amount))
  const progress = async () => {
    const { Data } = await api<{ StockTransfer: { OutStatus: number, InStatus: number } }>('GET', '/stocktransfer/orderid/1')
    return [Data?.StockTransfer.OutStatus, Data?.StockTransfer.InStatus]
  }
  const all = async () => ({
    stock: readStockAndCash(),
    leave: await waiting('/stockouts'),
    enter: await waiting('/stockins'),
    progress: await progress(),
  })

  expect(await all()).toEqual({ stock: [100, 0, 0], leave: [40], enter: [], progress: [3, 3] })
  expect(await confirm('in', 1)).toMatchObject({ ret: -1, Data: '入库数量不能大于待入库数量' })

  await confirm('out', 25)
  expect(await all()).toEqual({ stock: [75, 0, 0], leave: [15], enter: [25], progress: [2, 3] })
  expect(await confirm('in', 26)).toMatchObject({ ret: -1 })

  await confirm('in', 20)
  expect(await all()).toEqual({ stock: [75, 20, 0], leave: [15], enter: [5], progress: [2, 2] })
  // Products that have arrived keep both the stock-out and the transfer from being voided.
  expect(await api('PUT', '/stockout/cancel/out/1')).toMatchObject({ ret: 205 })
  expect(await api('PUT', '/stocktransfer/status/1')).toMatchObject({ ret: 205 })

  await confirm('out', 15)
  await confirm('in', 20)
  expect(await all()).toEqual({ stock: [60, 40, 0], leave: [], enter: [], progress: [0, 0] })

  for (const path of ['in/2', 'in/1', 'out/2', 'out/1']) expect(await api('PUT', `/stockout/cancel/${path}`)).toMatchObject({ ret: 200 })
  expect(await api('PUT', '/stockout/cancel/out/1')).toMatchObject({ ret: 203 })
  expect(await all()).toEqual({ stock: [100, 0, 0], leave: [40], enter: [], progress: [3, 3] })
  expect(await api('PUT', '/stocktransfer/status/1')).toMatchObject({ ret: 200 })
  expect(await waiting('/stockouts')).toEqual([])
})

test('products on their way between two warehouses count in the average cost and the value of all stock', async () => {
  const { api, branch, supplier } = await openTwoWarehouses()
  const cement = Number((await api('POST', '/product', { ProductName: '水泥', Amount: 680, UnitCost: 21.3576, Status: 1 })).Data)
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  const confirm = (way: 'out' | 'in', Source: string, Amount: number) => api('POST', `/stockinout/${way}`, {
    StockInOut: { ROrderID: 1, Source },
    StockInOuItems: [{ ProductID: cement, Amount }],
  })
  /**
   * Unit cost, quantity and value of the cement in all warehouses, then in the branch; last, the value of all stock on the
   * home screen and in the product list, less 400 for the cups.
   */
  const figures = async () => {
    const listed = async (WarehouseID: number) => {
      const { Data } = await api<ProductPage>('POST', '/product/warehouse/list/page', {
        Name: '水泥', ProductTypeID: -1, ProductStatus: -1, WarehouseID,
      })
      return [round(Data?.Products[0]?.UnitCost ?? 0, 4), Data?.Stat?.StockAmount, Math.round(Data?.Stat?.TotalCost ?? 0)]
    }
    const totals = [
      await api<{ TotalCost: number }>('GET', '/storesetting'),
      await api<{ TotalCost: number }>('POST', '/ProductDataSummarizingGet', { Name: '' }),
    ]
    return [await listed(0), await listed(branch), totals.map(({ Data }) => Math.round((Data?.TotalCost ?? 0) - 400))]
  }

  await api('POST', '/stocktransfer', {
    StockTransfer: { OutWarehouseID: 0, InWarehouseID: branch },
    StockTransferItems: [{ ProductID: cement, Amount: 200 }],
  })
  await confirm('out', 'DBD', 200)
  expect(await figures()).toEqual([[21.3576, 480, 14523], [21.3576, 0, 0], [14523, 14523]])
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID: supplier, TotalPriceFinal: 9600 },
    PurchaseOrderProducts: [{ ProductID: cement, Amount: 400, Price: 24, TotalPriceFinal: 9600 }],
  })
  await confirm('in', 'JHD', 400)
  expect(await figures()).toEqual([[22.3363, 880, 24123], [22.3363, 0, 0], [24123, 24123]])
  await confirm('in', 'DBD', 200)
  expect(await figures()).toEqual([[22.3363, 1080, 24123], [22.3363, 200, 4467], [24123, 24123]])
})

test('a warehouse can\'t be deleted until the transfer to it is voided', async () => {
  const { api, branch, transfer } = await openTwoWarehouses()
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  await transfer(40)
  expect((await api('DELETE', `/warehouse/${branch}`)).ret).toBe(205)
  await api('PUT', '/stocktransfer/status/1')
  expect((await api('DELETE', `/warehouse/${branch}`)).ret).toBe(200)
})

test('after two-step stock is switched off, a confirmed sale can no longer be changed, only returned', async () => {
  const { api, goods, cash, readStockAndCash } = await openTwoWarehouses()
  const setTwoStepStock = (ConfigItemValue: 0 | 1) => api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue })
  const order = (OrderID: number, Amount: number) => ({
    SalesOrder: { OrderID, TotalPriceFinal: 10 * Amount, Pay: 10 * Amount, SettleAccountID: cash },
    SaleOrderProducts: [{ ProductID: goods, Amount, Price: 10, TotalPrice: 10 * Amount, TotalPriceFinal: 10 * Amount }],
  })
  await setTwoStepStock(1)
  for (const Amount of [1, 10]) await api('POST', '/salesorderinfo', order(0, Amount))
  // The second sale is confirmed first, so that sales and their confirmations have different numbers.
  for (const [ROrderID, Amount] of [[2, 10], [1, 1]]) {
    await api('POST', '/stockinout/out', { StockInOut: { ROrderID, Source: 'XSD' }, StockInOuItems: [{ ProductID: goods, Amount }] })
  }
  const found = async (OrderID: number) =>
    (await api<{ ROrderID: number }[]>('POST', '/stockouts/list', { OrderID, PageSize: 20, Page: 1 })).Data
      ?.map(({ ROrderID }) => ROrderID)
  expect(await found(2)).toContain(2)

  await setTwoStepStock(0)
  expect((await api('PUT', '/stockout/cancel/out/1')).ret).toBe(-1)
  expect(await api('PUT', '/salesorderinfo', order(2, 8))).toMatchObject({ ret: -1, Data: '货品已出入库，多了请退货，少了请另开单据' })
  expect(await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 2 } })).toMatchObject({ ret: -1, Data: '货品已出入库，多了请退货，少了请另开单据' })
  const back = order(0, 2)
  expect((await api('POST', '/salesreturnorderinfo', { ...back, SalesOrder: { ...back.SalesOrder, SalesOrderID: 2 } })).ret).toBe(201)
  expect(readStockAndCash()).toEqual([91, 0, 90])
})

test('an employee who may check stock can void a transfer only after the warehouse\'s keeper has left', async () => {
  const { db, transfer, addEmployee } = await openTwoWarehouses()
  const [person, storekeeper] = [addEmployee(5, '老周'), addEmployee(5, '老仓')]
  db.run('update warehouse set UserID = ?', person.UserID)
  await transfer(1)
  const voidTransfer = () => storekeeper.api('PUT', '/stocktransfer/status/1')
  expect(await voidTransfer()).toMatchObject({ ret: -403, Values: ['老周'] })
  db.run('update storeuser set IsValid = 0 where UserID = ?', person.UserID)
  expect((await voidTransfer()).ret).toBe(200)
})

test('a disabled warehouse refuses new documents; existing ones can be corrected, returned and voided', async () => {
  const { api, goods, cash, branch, readStockAndCash, transfer } = await openTwoWarehouses()
  const line = { ProductID: goods, Amount: 1, Price: 10, TotalPrice: 10, TotalPriceFinal: 10 }
  const order = { WarehouseID: branch, TotalPriceFinal: 10, Pay: 10, SettleAccountID: cash }
  const sale = (more = {}) => ({ SalesOrder: { ...order, ...more }, SaleOrderProducts: [line] })
  const purchase = { PurchaseOrder: order, PurchaseOrderProducts: [line] }
  const assembly = (places: object) => ({
    data: { SettleAccountID: cash, ...places },
    items: [{ ProductID: goods, Amount: 1, Type: 0 }, { ProductID: box, Amount: 1, Type: 1 }],
  })
  const { Data: box } = await api('POST', '/product', { ProductName: '礼盒' })
  const documents: [path: string, body: object][] = [
    ['/purchaseorder', purchase], ['/salesorderinfo', sale()], ['/salesreturnorderinfo', sale()], ['/purchasereturnorder', purchase],
    ['/stocktransfer', { StockTransfer: { OutWarehouseID: branch }, StockTransferItems: [line] }],
    ['/stocktransfer', { StockTransfer: { InWarehouseID: branch }, StockTransferItems: [line] }],
    ['/productassemble', assembly({ FromWarehouseID: branch })], ['/productassemble', assembly({ TargetWarehouseID: branch })],
    ['/scraporder', { ProductID: goods, ScrapCount: 1, WarehouseID: branch }],
    ['/productcheckstockpost', {
      ProductCheckStock: { WarehouseID: branch }, ProductCheckStockDetails: [{ ProductID: goods, NewStockAmount: 30 }],
    }],
  ]
  const enterAll = async () => {
    const replies = []
    for (const [path, body] of documents) replies.push(await api('POST', path, body))
    return replies
  }
  await transfer(30)
  expect((await enterAll()).map(({ ret }) => ret)).toEqual(documents.map(() => 201))
  await api('POST', '/salesorderinfo', sale({ WarehouseID: 0 }))

  await api('POST', '/warehouse', { WarehouseID: branch, WarehouseName: '分店', Status: 0 })
  const before = readStockAndCash()
  const [main = 0, left, money = 0] = before
  expect(await enterAll()).toMatchObject(documents.map(() => ({ ret: -1, Data: '仓库“分店”已停用，请选择其他仓库' })))
  // Moving a sale to the disabled warehouse is refused like a new sale there.
  expect(await api('PUT', '/salesorderinfo', sale({ OrderID: 2 }))).toMatchObject({ ret: -1 })
  expect(readStockAndCash()).toEqual(before)

  expect((await api('PUT', '/salesorderinfo', sale({ OrderID: 1, Desc: '急' }))).ret).toBe(204)
  // The return of a sale from the disabled warehouse goes to the main warehouse.
  expect((await api('POST', '/salesreturnorderinfo', sale({ SalesOrderID: 1 }))).ret).toBe(201)
  expect(readStockAndCash()).toEqual([main + 1, left, money - 10])
  expect((await api('PUT', '/stocktransfer/status/1')).ret).toBe(200)
})
