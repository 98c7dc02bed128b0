import { expect, test } from 'vitest'
import { toConfirmLines } from './stockConfirmation.ts'

const waits = (Amount: number) => ({ ItemID: 0, GroupID: 0, ProductID: 7, ProductName: '茶杯', UnitID: 0, Amount })

test.for([
  ['an unchanged quantity becomes 6 too', 10, 10, 6, 6],
  ['an entered quantity of 4 stays', 10, 4, 6, 4],
  ['an entered quantity of 8 is lowered to 6', 10, 8, 6, 6],
] as const)('if the quantity that waits for confirmation drops from 10 to 6, %s', ([, before, count, now, expected]) => {
  expect(toConfirmLines([waits(now)], [{ ...waits(before), isChosen: false, count }]))
    .toMatchObject([{ Amount: now, isChosen: false, count: expected }])
})
