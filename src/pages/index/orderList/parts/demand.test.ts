/*
 * Checks how groupDemandByDay computes missing quantities and hands stock from one delivery day to
 * the next.
 */
import { expect, test } from 'vitest'
import { groupDemandByDay } from './demand.ts'

const row = (ProductID: number, Amount: number, SendAmount: number, StoreAmount: number, DeliveryDate = '') =>
  ({ ProductID, ProductName: '', Amount, SendAmount, StoreAmount, DeliveryDate })

test.each([
  ['negative if the stock is sufficient', row(1, 4, 1, 10), 10, -7],
  ['positive if the stock is too small', row(1, 15, 0, 10), 10, 5],
  ['the ordered quantity less the stock if everything was already delivered', row(1, 4, 4, 3), 3, 1],
])('the missing quantity of a product is %s', (_name, report, remain, need) => {
  expect([...groupDemandByDay([report], false).values()]).toMatchObject([[{ remain, need }]])
})

test('in the list of products missing for deliveries, the earlier delivery gets the stock first, even if its row is hidden', () => {
  // The report has the latest day first. The sooner row needs 18 - 12 = 6 of 10, so its `need` is
  // -4 and it is hidden, yet it leaves 4. The later row then lacks 8 - 4 = 4.
  const [later, sooner] = [row(1, 8, 0, 10, '2024-05-12 00:00:00'), row(1, 18, 12, 10, '2024-05-10 00:00:00')]
  expect([...groupDemandByDay([later, row(2, 1, 0, 5, later.DeliveryDate), sooner], true)])
    .toMatchObject([[later.DeliveryDate, [{ ProductID: 1, remain: 4, need: 4 }]]])
})
