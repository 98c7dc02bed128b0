import { expect, test } from 'vitest'
import { orderedAfterEdit } from './reserve.ts'

test.each([
  ['untouched', { Amount: 10, SendedAmount: 4 }, 6, 10],
  ['untouched, nothing pending', { Amount: 5, SendedAmount: 5 }, 5, 5],
  ['raised by 2', { Amount: 10, SendedAmount: 4 }, 8, 12],
  ['removed', { Amount: 10, SendedAmount: 4 }, 0, 4],
  ['removed before any delivery', { Amount: 10, SendedAmount: 0 }, 0, 0],
])('an edited line %s', (_name, stored, sent, Amount) => {
  const line = { ...stored, Price: 2, TotalPrice: stored.Amount * 2 }
  // A deleted line is sent with quantity 0, but with its old total.
  expect(
    orderedAfterEdit({ ...line, Amount: sent, TotalPrice: sent * 2 || line.TotalPrice }, line),
  ).toEqual({ Amount, TotalPrice: Amount * 2 })
})

test.each([
  ['weighed goods', 10, 9.865, 31, 310],
  ['goods for which a round sum was typed', 300, 150, 0.3333, 100],
])('%s still cost the same after a part of them was delivered', (_, Amount, SendedAmount, Price, TotalPrice) => {
  const rest = Number((Amount - SendedAmount).toFixed(4))
  expect(orderedAfterEdit(
    { Amount: rest, SendedAmount, Price, TotalPrice: Number((rest * Price).toFixed(2)) },
    { Amount, SendedAmount, Price, TotalPrice },
  )).toEqual({ Amount, TotalPrice })
})
