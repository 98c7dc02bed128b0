import { expect, test } from 'vitest'
import { calculateOrderedQuantityAndTotal } from './reserve.ts'

test.each([
  ['without changes keeps the ordered quantity, although the phone sends only the quantity still to be delivered', { Amount: 10, SendedAmount: 4 }, 6, 10],
  ['that was already fully delivered keeps the ordered quantity', { Amount: 5, SendedAmount: 5 }, 5, 5],
  ['whose quantity to be delivered is raised by 2 has an ordered quantity that is higher by 2', { Amount: 10, SendedAmount: 4 }, 8, 12],
  ['that is deleted after a partial delivery keeps only the delivered quantity', { Amount: 10, SendedAmount: 4 }, 0, 4],
  ['that is deleted before any delivery has an ordered quantity of 0', { Amount: 10, SendedAmount: 0 }, 0, 0],
])('an edited reservation line %s', (_name, stored, sent, Amount) => {
  const line = { ...stored, Price: 2, TotalPrice: stored.Amount * 2 }
  // A deleted line is sent with quantity 0, but with its old total.
  expect(
    calculateOrderedQuantityAndTotal({ ...line, Amount: sent, TotalPrice: sent * 2 || line.TotalPrice }, line),
  ).toEqual({ Amount, TotalPrice: Amount * 2 })
})

test.each([
  ['weighed products', 10, 9.865, 31, 310],
  ['products whose total price was typed as a round number', 300, 150, 0.3333, 100],
])('%s keep their total price if their reservation is saved without changes after a partial delivery', (_, Amount, SendedAmount, Price, TotalPrice) => {
  const rest = Number((Amount - SendedAmount).toFixed(4))
  expect(calculateOrderedQuantityAndTotal(
    { Amount: rest, SendedAmount, Price, TotalPrice: Number((rest * Price).toFixed(2)) },
    { Amount, SendedAmount, Price, TotalPrice },
  )).toEqual({ Amount, TotalPrice })
})
