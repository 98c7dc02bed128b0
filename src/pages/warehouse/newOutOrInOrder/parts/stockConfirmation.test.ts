import { expect, test } from 'vitest'
import { toConfirmLines } from './stockConfirmation.ts'

const waits = (Amount: number) => ({ ItemID: 0, GroupID: 0, ProductID: 7, ProductName: '茶杯', UnitID: 0, Amount })

test.for([
  ['untouched goods follow what waits', 10, 10, 6, 6],
  ['a quantity that was typed stays', 10, 4, 6, 4],
  ['no more than what a colleague has left', 10, 8, 6, 6],
] as const)('%s', ([, before, count, now, expected]) => {
  expect(toConfirmLines([waits(now)], [{ ...waits(before), isChosen: false, count }]))
    .toMatchObject([{ Amount: now, isChosen: false, count: expected }])
})
