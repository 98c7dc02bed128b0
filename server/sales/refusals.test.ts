/*
 * Sends an express note with a negative fee and hands the expected refusal to `expectRefusal`,
 * along with the same request at a fee of 8.
 */
import { test } from 'vitest'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, db, customer, goods, cash } = await startFilledTestStore()
const { Data: OrderID } = await api('POST', '/salesorderinfo', {
  SalesOrder: { CustomerID: customer, TotalPriceFinal: 50 }, SaleOrderProducts: [createLine(goods, 5, 10)],
})
/**
 * Returns a function, so the request isn't sent until that is called.
 */
const express = (Pay: number) => () => api('POST', '/expressorder', { OrderID, ExpressID: 'SF1234', SettleAccountID: cash, Pay })

test.each<Refusal>([
  ['an express fee below 0', express(-8), -1, '金额不能小于零', express(8)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
