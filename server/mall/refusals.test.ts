/*
 * Checks that a shipment with a negative delivery fee is refused, using a demo order that still
 * waits to be shipped.
 */
import { test } from 'vitest'
import { addDemoMallOrders } from '#server/seed/mall.ts'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const { api, db, StoreID } = startTestStore()
addDemoMallOrders(db, StoreID, new Date())
const paid = db.get<{ OrderID: number }>('select OrderID from shoporder where Status = 1')
/**
 * Returns a function, so that no request is sent while the table of cases is built.
 */
const ship = (ExpressPrice: number) => () =>
  api('POST', '/shopping/sendproduct', { ...paid, Express: '顺丰速运', ExpressOrderNum: 'SF1234', ExpressPrice })

test.each<Refusal>([
  ['a delivery fee below 0', ship(-8), -1, '金额不能小于零', ship(8)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
