/*
 * Checks the choice of the two warehouses for a stock transfer, and the reasons for which a
 * transfer is refused.
 */
import { expect, test } from 'vitest'
import { transferRefusal, withChosenWarehouse, type TransferForm } from './transfer.ts'

const main = { WarehouseID: 1 }
const branch = { WarehouseID: 2 }
const shelf = { WarehouseID: 3 }

// Each case gives the source and target before, the field that is changed, the chosen warehouse,
// the available ones, and the pair expected after. In the swap, 2 is chosen as the source of [1,
// 2], so the old source 1 becomes the target.
test.for([
  ['leaves the other warehouse open if there are three', [0, 0], 'OutWarehouseID', 1, [main, branch, shelf], [1, 0]],
  ['also selects the other one if there are only two', [0, 0], 'InWarehouseID', 1, [main, branch], [2, 1]],
  ['swaps both warehouses if it was already the other one', [1, 2], 'OutWarehouseID', 2, [main, branch, shelf], [2, 1]],
  ['keeps the other warehouse if it is a different one', [1, 2], 'OutWarehouseID', 3, [main, branch, shelf], [3, 2]],
] as const)('selecting a warehouse for a transfer %s', ([, [OutWarehouseID, InWarehouseID], end, chosen, warehouses, [out, into]]) => {
  expect(
    withChosenWarehouse({ OutWarehouseID, InWarehouseID }, end, chosen, warehouses),
  ).toEqual({ OutWarehouseID: out, InWarehouseID: into })
})

/**
 * The stock is 12 and the quantity 5, so the unchanged form is accepted; 13 is the smallest whole
 * quantity beyond the stock.
 */
const line = { ProductID: 7, ProductName: '茶杯', ProductPic: '', BarCode: '', Spec: '', UnitID: 0, price: 0, Amount: 12, count: 5 }
const form: TransferForm = {
  date: '2026-12-25', OutWarehouseID: 1, InWarehouseID: 2, OperatorID: 1, lines: [line], Cost: 0, SettleAccountID: 0, Desc: '',
}

// A case without a refusal expects undefined. Two cases have two faults at once and so fix the
// order of the checks: source before target, and target before products.
test.for<[description: string, change: Partial<TransferForm>, refusal?: object]>([
  ['between two warehouses is accepted', {}],
  ['without a source warehouse is refused', { OutWarehouseID: 0, InWarehouseID: 0 }, { text: '请选择调出仓库' }],
  ['without a target warehouse is refused', { InWarehouseID: 0, lines: [] }, { text: '请选择仓库' }],
  ['without products is refused', { lines: [] }, { text: '请至少添加一件货品' }],
  ['with quantity 0 is refused', { lines: [line, { ...line, ProductID: 8, count: 0 }] }, { text: '货品数量不能为0' }],
  ['beyond the stock is refused', { lines: [{ ...line, count: 13 }] }, { text: '库存不足！', goods: '【茶杯】', mayBeOutdated: true }],
])('a stock transfer %s', ([, change, refusal]) => {
  expect(transferRefusal({ ...form, ...change })).toEqual(refusal)
})
