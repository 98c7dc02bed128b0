/*
 * Checks that the server refuses three requests about reservations with the expected code and
 * message. Every row holds a refused request and a twin that differs in one point, such as a
 * deposit of 20 in place of -20, so the refusal can be traced to that point. The rows share one
 * store and the two reservations made before the table.
 */
import { test, vi } from 'vitest'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'
import { ownRecordsRole } from '#server/testing/testRoles.ts'

vi.mock(import('#server/requests/roles.ts'), async original => (await import('#server/testing/testRoles.ts')).withOwnRecordsRole(original))

const { api, db, addEmployee, customer, goods, cash } = await startFilledTestStore()
const { api: salesperson } = addEmployee(ownRecordsRole)
const { Data: otherCustomer } = await api('POST', '/customer', { Name: '李四' })

/**
 * Returns a function and not a promise, so building the table sends nothing, and a request goes
 * out only when that function is called.
 */
const reserve = (change = {}, by = api) => () => by('POST', '/sales/reserveorder/v2', {
  ReserveOrder: { CustomerID: customer, EarnestMoney: 20, SettleAccountID: cash, ...change },
  ReserveOrderProducts: [createLine(goods, 5, 10)],
})
const { Data: ofOwner } = await reserve()()
const { Data: ofSalesperson } = await reserve({}, salesperson)()
const edit = (OrderID: unknown) => reserve({ OrderID, IsUpdate: 1, EarnestMoney: 0 }, salesperson)
const deliver = (CustomerID: unknown) => () => api('POST', '/salesorderinfo', {
  SalesOrder: { CustomerID, ReserveOrderID: ofOwner, TotalPriceFinal: 50 }, SaleOrderProducts: [createLine(goods, 5, 10)],
})

test.each<Refusal>([
  ['a reservation with a deposit below 0', reserve({ EarnestMoney: -20 }), -1, '金额不能小于零', reserve()],
  ['an edit of a colleague\'s reservation without the right to see it', edit(ofOwner), -403, '没有相关权限', edit(ofSalesperson)],
  ['delivering a reservation to another customer', deliver(otherCustomer), -1, '该订单属于其他客户', deliver(customer)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
