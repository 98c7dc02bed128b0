/*
 * Checks that the delivery date of a new reservation doesn't follow its order date.
 */
import { expect, test } from 'vitest'
import { reserveOrderInfo } from '#src/app/document/reserve/reserveRecords.ts'
import { transDate } from '#src/utils/dates.ts'
import { newForms } from './billingForms.ts'

test('a new reservation whose order date is set back keeps today as its delivery date', () => {
  // Replaces the order date alone; `DeliveryDate` keeps the day that `newForms` set, which the
  // order must then carry.
  const form = { ...newForms().pageItem, date: '2024-05-01' }
  expect(reserveOrderInfo(
    form,
    { CustomerID: 3, Name: '周建华', CustomerType: 0 },
    { OperatorID: 1, WarehouseID: 0, SettleAccountID: 1 },
  ).ReserveOrder).toMatchObject({
    OrderDate: expect.stringContaining('2024-05-01'), DeliveryDate: expect.stringContaining(transDate()),
  })
})
