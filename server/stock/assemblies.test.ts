import { expect, test } from 'vitest'
import { round } from '#model/rounding.ts'
import { balanceOf } from '#server/ledger/typedBalances.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const openWorkshop = async () => {
  const { api, db, storeContext, cash, readBalances } = await startFilledTestStore()
  const add = async (ProductName: string, Amount: number, UnitCost: number, RetailPrice: number) =>
    Number((await api('POST', '/product', { ProductName, Amount, UnitCost, RetailPrice, Status: 1 })).Data)
  const costOf = (ProductID: number) =>
    round(db.get<{ UnitCost: number }>('select UnitCost from product where ProductID = ?', ProductID)?.UnitCost ?? 0, 4)
  /** Stock and unit cost of each product. */
  const readStockAndCost = (...IDs: number[]) => IDs.map(ID => [balanceOf(storeContext, 'stock', ID, 1), costOf(ID)])
  type Line = [ProductID: number, Amount: number, Price: number]
  const assemble = (used: Line[], made: Line[], Expend = 0) => api('POST', '/productassemble', {
    data: { SettleAccountID: cash, Expend },
    items: [used, made].flatMap((lines, Type) => lines.map(([ProductID, Amount, Price]) => ({ ProductID, Amount, Price, Type }))),
  })
  const sell = (ProductID: number, Amount: number) => api('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 1, Pay: 1, SettleAccountID: cash },
    SaleOrderProducts: [{ ProductID, Amount, Price: 1, TotalPrice: 1, TotalPriceFinal: 1 }],
  })
  return { api, add, readStockAndCost, assemble, sell, readBalances }
}

test('an assembled product costs its parts and the fee; taken apart, its cost is shared among the parts by their prices', async () => {
  const { add, readStockAndCost, assemble, readBalances } = await openWorkshop()
  const tin = await add('明前龙井', 20, 38, 68)
  const box = await add('茶叶礼盒', 5, 6, 12)
  const set = await add('龙井双罐礼盒', 0, 0, 168)
  expect(await assemble([[tin, 10, 68], [box, 5, 12]], [[set, 5, 168]], 20)).toMatchObject({ ret: 201 })
  expect([readStockAndCost(tin, box, set), readBalances().cash]).toEqual([[[10, 38], [0, 6], [5, 86]], -20])

  expect(await assemble([[set, 2, 168]], [[tin, 4, 68], [box, 2, 12]])).toMatchObject({ ret: 201 })
  // The cost of 172.00 is shared by the prices of the parts: 158.05 for the tins, 13.95 for the boxes.
  expect(readStockAndCost(tin, box, set)).toEqual([[14, 38.4321], [2, 6.975], [3, 86]])
})

test('an assembly can be voided until the assembled products are sold', async () => {
  const { api, add, readStockAndCost, assemble, sell, readBalances } = await openWorkshop()
  const tea = await add('茶叶', 10, 20, 40)
  const cup = await add('瓷杯', 10, 5, 10)
  const gift = await add('礼盒', 0, 0, 90)
  const { Data: first } = await assemble([[tea, 3, 40], [cup, 6, 10]], [[gift, 3, 90]], 6)
  expect(readStockAndCost(tea, cup, gift)).toEqual([[7, 20], [4, 5], [3, 32]])
  expect(await api('DELETE', `/productassemblelog/${first}`)).toMatchObject({ ret: 200 })
  expect([readStockAndCost(tea, cup, gift).map(([stock]) => stock), readBalances().cash]).toEqual([[10, 10, 0], 0])
  expect(await api('DELETE', `/productassemblelog/${first}`)).toMatchObject({ ret: 203 })

  const { Data: second } = await assemble([[tea, 3, 40], [cup, 6, 10]], [[gift, 3, 90]])
  expect(await api('POST', '/productassemblelogs', { Name: `zc${second}`, PageSize: 20, Page: 1 }))
    .toMatchObject({ Data: [{ AssembleID: second }] })
  await sell(gift, 2)
  expect(await api('DELETE', `/productassemblelog/${second}`)).toMatchObject({ ret: -1, Data: '【礼盒】库存数量不足，当前库存为:1' })
  expect([readStockAndCost(tea, cup, gift), await api('GET', `/productassembleinfo/${second}`)])
    .toMatchObject([[[7, 20], [4, 5], [1, 30]], { Data: { items: [{}, {}, {}] } }])
})

test('an assembly without products, with quantity 0 or a negative fee, of itself, or beyond the stock is refused', async () => {
  const { add, readStockAndCost, assemble, readBalances } = await openWorkshop()
  const tea = await add('茶叶', 2, 20, 40)
  const gift = await add('礼盒', 0, 30, 90)
  const answers = [
    await assemble([[tea, 1, 40]], [[gift, 1, 90]], -50),
    await assemble([[tea, 1, 40]], [[tea, 2, 40]]),
    await assemble([[tea, 3, 40]], [[gift, 1, 90]]),
    await assemble([[tea, 1, 40]], [[gift, 0, 90]]),
    // Divided by so little, the price of a piece would be infinite.
    await assemble([[tea, 1, 40]], [[gift, 1e-320, 90]]),
    await assemble([[tea, 1, 40]], []),
  ]
  expect(answers.map(({ ret, Data }) => [ret, Data])).toEqual([
    [-1, '金额不能小于零'], [-1, '原货品与新货品不能是相同的货品'], [-1, '【茶叶】库存数量不足，当前库存为:2'], [-1, '货品数量不能为0'], [-1, '货品数量不能为0'],
    [-1, '请先选择货品'],
  ])
  expect([readStockAndCost(tea, gift), readBalances().cash]).toEqual([[[2, 20], [0, 30]], 0])
})

test('sales get their right cost again after assemblies that had multiplied it are deleted', async () => {
  const { api, add, assemble, sell } = await openWorkshop()
  const cup = await add('瓷杯', 10, 5, 10)
  // Services have no stock, so any quantity of them can be used.
  const addService = async (ProductName: string) => Number((await api('POST', '/product', { ProductName, IsZeroStock: 1, Status: 1 })).Data)
  const [delivery, repair] = [await addService('送货'), await addService('修理')]
  const steps = [[cup, delivery], ...Array.from({ length: 12 }, () => [[delivery, repair], [repair, delivery]]).flat(), [delivery, cup]]
  const assemblies: unknown[] = []
  for (const [from = 0, to = 0] of steps) assemblies.push((await assemble([[from, from === cup ? 1 : 9e9, 1]], [[to, 0.0001, 1]])).Data)
  const { Data: sale } = await sell(cup, 2)
  const readCost = async () => (await api<{ SalesOrder: { Cost: number } }>('GET', `/salesorderinfo/${sale}`)).Data?.SalesOrder.Cost
  expect(await readCost()).toBeGreaterThan(1e6)
  const { Data } = await api<object>('GET', `/product/${cup}`)
  expect((await api('PUT', '/product', { ...Data, ProductName: '大瓷杯' })).ret).toBe(204)
  for (const assembly of assemblies.toReversed()) await api('DELETE', `/productassemblelog/${assembly}`)
  expect(await readCost()).toBe(10)
})
