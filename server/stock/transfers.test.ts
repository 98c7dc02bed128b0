import { expect, test } from 'vitest'
import { balanceOf } from '#server/ledger/opening.ts'
import { openTestBooks } from '#server/ledger/testing.ts'

const openTwoWarehouses = async () => {
  const store = await openTestBooks()
  const { api, books, db, goods, cash, balances } = store
  const branch = Number((await api('POST', '/warehouse', { WarehouseName: '分店', Status: 1 })).Data)
  return {
    ...store,
    /** What lies in the main warehouse and in the branch, and the money in the cash box. */
    state: () => [balances().stock, balanceOf(books, 'stock', goods, branch), balances().cash],
    cost: () => db.get<{ UnitCost: number }>('select UnitCost from product where ProductID = ?', goods)?.UnitCost,
    transfer: (Amount: number, more = {}) => api('POST', '/stocktransfer', {
      StockTransfer: { OutWarehouseID: 0, InWarehouseID: branch, SettleAccountID: cash, ...more }, StockTransferItems: [{ ProductID: goods, Amount }],
    }),
    branch,
  }
}

test('a transfer moves goods and pays its fee; it is voided as long as the goods are there', async () => {
  const { api, goods, cash, branch, state, cost, transfer } = await openTwoWarehouses()
  for (const [refused, reason] of [
    [transfer(40, { InWarehouseID: 0 }), '调出仓库和调入仓库不能相同'], [transfer(40, { Cost: -50 }), '金额不能小于零'],
    [transfer(0), '货品数量不能为0'], [transfer(101), '【茶杯】库存数量不足，当前库存为:100'],
  ] as const) expect(await refused).toMatchObject({ ret: -1, Data: reason })

  await transfer(40, { Cost: 30 })
  expect([...state(), cost()]).toEqual([60, 40, -30, 4])

  const sale = { SalesOrder: { WarehouseID: branch, TotalPriceFinal: 100, Pay: 100, SettleAccountID: cash }, SaleOrderProducts: [{ ProductID: goods, Amount: 10, Price: 10, TotalPrice: 100, TotalPriceFinal: 100 }] }
  expect(await api('POST', '/salesorderinfo', sale)).toMatchObject({ ret: 201 })
  expect(await api('PUT', '/stocktransfer/status/1')).toMatchObject({ ret: -1, Data: '【茶杯】库存数量不足，当前库存为:30' })
  expect(state()).toEqual([60, 30, 70])

  await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })
  expect([await api('PUT', '/stocktransfer/status/1'), await api('PUT', '/stocktransfer/status/1')]).toMatchObject([{ ret: 200 }, { ret: 203 }])
  expect(state()).toEqual([100, 0, 0])
})

test('in two steps goods enter a warehouse once they have left the other, and no more of them', async () => {
  const { api, goods, state, transfer } = await openTwoWarehouses()
  await api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue: 1 })
  await transfer(40)

  const confirm = (way: 'out' | 'in', Amount: number) => api('POST', `/stockinout/${way}`, { StockInOut: { ROrderID: 1, Source: 'DBD' }, StockInOuItems: [{ ProductID: goods, Amount }] })
  const waiting = async (path: string) => (await api<{ StockInOuItems: { Amount: number }[] }[]>('POST', path, {})).Data?.flatMap(row => row.StockInOuItems.map(({ Amount }) => Amount))
  const progress = async () => {
    const { Data } = await api<{ StockTransfer: { OutStatus: number, InStatus: number } }>('GET', '/stocktransfer/orderid/1')
    return [Data?.StockTransfer.OutStatus, Data?.StockTransfer.InStatus]
  }
  const all = async () => ({ stock: state(), leave: await waiting('/stockouts'), enter: await waiting('/stockins'), progress: await progress() })

  expect(await all()).toEqual({ stock: [100, 0, 0], leave: [40], enter: [], progress: [3, 3] })
  expect(await confirm('in', 1)).toMatchObject({ ret: -1, Data: '入库数量不能大于待入库数量' })

  await confirm('out', 25)
  expect(await all()).toEqual({ stock: [75, 0, 0], leave: [15], enter: [25], progress: [2, 3] })
  expect(await confirm('in', 26)).toMatchObject({ ret: -1 })

  await confirm('in', 20)
  expect(await all()).toEqual({ stock: [75, 20, 0], leave: [15], enter: [5], progress: [2, 2] })
  // What has arrived holds all that came before it.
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
