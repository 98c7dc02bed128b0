import { expect, test } from 'vitest'
import { transferRefusal, withChosenWarehouse, type TransferForm } from './transfer.ts'

const main = { WarehouseID: 1 }
const branch = { WarehouseID: 2 }
const shelf = { WarehouseID: 3 }

test.for([
  ['the first of three leaves the other end open', [0, 0], 'OutWarehouseID', 1, [main, branch, shelf], [1, 0]],
  ['the first of two fills the other end', [0, 0], 'InWarehouseID', 1, [main, branch], [2, 1]],
  ['the other end\'s warehouse turns the way round', [1, 2], 'OutWarehouseID', 2, [main, branch, shelf], [2, 1]],
  ['another one leaves the other end alone', [1, 2], 'OutWarehouseID', 3, [main, branch, shelf], [3, 2]],
] as const)('%s', ([, [OutWarehouseID, InWarehouseID], end, chosen, warehouses, [out, into]]) => {
  expect(
    withChosenWarehouse({ OutWarehouseID, InWarehouseID }, end, chosen, warehouses),
  ).toEqual({ OutWarehouseID: out, InWarehouseID: into })
})

const line = { ProductID: 7, ProductName: '茶杯', ProductPic: '', BarCode: '', Spec: '', UnitID: 0, price: 0, Amount: 12, count: 5 }
const form: TransferForm = {
  date: '2026-12-25', OutWarehouseID: 1, InWarehouseID: 2, OperatorID: 1, lines: [line], Cost: 0, SettleAccountID: 0, Desc: '',
}

test.for<[Partial<TransferForm>, object?]>([
  [{}],
  [{ OutWarehouseID: 0, InWarehouseID: 0 }, { text: '请选择调出仓库' }],
  [{ InWarehouseID: 0, lines: [] }, { text: '请选择仓库' }],
  [{ lines: [] }, { text: '请至少添加一件货品' }],
  [{ lines: [line, { ...line, ProductID: 8, count: 0 }] }, { text: '货品数量不能为0' }],
  [{ lines: [{ ...line, count: 13 }] }, { text: '库存不足！', goods: '【茶杯】', mayBeOutdated: true }],
])('a transfer with %o is refused with %o', ([change, refusal]) => {
  expect(transferRefusal({ ...form, ...change })).toEqual(refusal)
})
