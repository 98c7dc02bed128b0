/*
 * Checks the reasons for refusing a loss, and the warehouse with which its form starts.
 */
import { expect, test } from 'vitest'
import { findLikelyWarehouseID, lossRefusal } from './loss.ts'

test.each([
  ['without a quantity is refused', undefined, 1, '请输入报损数量'],
  ['of 0 pieces is refused', 0, 1, '报损数量不能为0'],
  ['without a reason is refused', 20, 0, '请选择报损理由'],
  ['of more than the stock is refused', 13.01, 1, '报损数量不能大于库存数量'],
  ['of the whole stock is accepted', 13, 1, undefined],
])('a loss %s', (_, count, ScrapTypeID, refusal) => {
  // The stock is 13, so 13 passes and 13.01 doesn't. A missing quantity and 0 have different
  // messages.
  expect(lossRefusal({ count, ScrapTypeID, OptionalDate: '', WarehouseID: 0 }, { Amount: 13 })?.text).toBe(refusal)
})

test.each([
  ['the default warehouse if it has stock', { 1: 5, 2: 8 }, 1],
  ['another warehouse with stock if the default one is empty', { 1: 0, 2: 8 }, 2],
  ['the default warehouse if all are empty', { 1: 0, 2: 0 }, 1],
  ['the only warehouse with stock', { 3: 8 }, 3],
  ['the warehouse that the user looks after if it has stock', { 1: 5, 2: 8, 7: 3 }, 7],
  ['the default warehouse if the one that the user looks after is empty', { 1: 5, 2: 8, 7: 0 }, 1],
])('the form for a loss starts with %s', (_, stocks, expected) => {
  // Each warehouse has its own id as `UserID`, so user 7 matches warehouse 7 by id.
  const warehouses = Object.entries(stocks).map(([id, Amount]) => ({
    WarehouseID: Number(id), Amount, UserID: Number(id), KeeperName: id === '7' ? '李库' : '王库',
  }))
  // The default warehouse is 1. With `{ 3: 8 }` it isn't even in the list, so the first one with
  // stock is taken.
  expect(findLikelyWarehouseID(warehouses, 1, 7)).toBe(expected)
})
