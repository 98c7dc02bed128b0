import { expect, test } from 'vitest'
import { likelyWarehouseID, lossRefusal } from './loss.ts'

test.each([
  [undefined, 1, '请输入报损数量'],
  [0, 1, '报损数量不能为0'],
  [20, 0, '请选择报损理由'],
  [13.01, 1, '报损数量不能大于库存数量'],
  [13, 1, undefined],
])('of 13 pieces, %s are lost for reason %i', (count, ScrapTypeID, refusal) => {
  expect(lossRefusal({ count, ScrapTypeID, OptionalDate: '', WarehouseID: 0 }, { Amount: 13 })?.text).toBe(refusal)
})

test.each([
  [{ 1: 5, 2: 8 }, 1],
  [{ 1: 0, 2: 8 }, 2],
  [{ 1: 0, 2: 0 }, 1],
  [{ 3: 8 }, 3],
  [{ 1: 5, 2: 8, 7: 3 }, 7],
  [{ 1: 5, 2: 8, 7: 0 }, 1],
])('of stocks %j the loss begins in warehouse %i; who reports it keeps the seventh', (stocks, begins) => {
  const places = Object.entries(stocks).map(([id, Amount]) => ({
    WarehouseID: Number(id), Amount, UserID: Number(id), KeeperName: id === '7' ? '李库' : '王库',
  }))
  expect(likelyWarehouseID(places, 1, 7)).toBe(begins)
})
