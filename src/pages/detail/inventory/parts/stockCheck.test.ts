/*
 * Checks how `stockCheckToSend` turns the time of counting into an age.
 */
import { expect, test } from 'vitest'
import { stockCheckToSend } from './stockCheck.ts'

test('a stock check sends how many seconds ago each product was counted', () => {
  const line = {
    ProductID: 1, ProductName: '茶', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count: 0, price: 0,
    depositCount: 5, realCount: 4, cost: 1, profitLossCount: '-1', profitLossPrice: '', countedAt: Date.now() - 90_000,
  }
  const check = stockCheckToSend({ date: '2026-01-01', WarehouseID: 0, OperatorID: 0, Remark: '', lines: [line] })
  // 90,000 ms divided by 1000 gives 90; the rounding absorbs the few milliseconds that pass during
  // the test.
  expect(check.ProductCheckStockDetails).toMatchObject([{ SecondsAgo: 90 }])
})
