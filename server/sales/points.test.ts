/*
 * Checks through the API how many points a sale may use and earn, and how many a return may give
 * back. The first tests share one store, whose point terms are set below. The last test starts its
 * own, because the shared one ends with a point value of 0.
 */
import { expect, test } from 'vitest'
import type { SalesOrderInfo } from '#model/sales.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, customer, goods, cash } = await startFilledTestStore()
// Two points pay 1 and a sale takes at most 100, so the limit is worth 50.
await api('PUT', '/customer/member/setting', { ISPoint: 1, Point: 1, PointPay: 2, PointMax: 100 })

test('a sale doesn\'t earn points if its customer is changed to one who isn\'t a member', async () => {
  const other = (await api('POST', '/customer', { Name: '李四' })).Data
  // Both requests ask for 60 points, so the 0 read back must come from the server's own
  // calculation.
  const sale = (CustomerID: unknown) => ({
    SalesOrder: { OrderID: 1, CustomerID, TotalPriceFinal: 60, Pay: 60, SettleAccountID: cash, Point: 60 },
    SaleOrderProducts: [{ ProductID: goods, Amount: 6, Price: 10, TotalPrice: 60, TotalPriceFinal: 60 }],
  })
  await api('POST', '/salesorderinfo', sale(customer))
  await api('PUT', '/salesorderinfo', sale(other))
  expect((await api<SalesOrderInfo>('GET', '/salesorderinfo/1')).Data?.SalesOrder.Point).toBe(0)
})

// The numbers are the points used, the amount they pay and the expected `ret`. The case that sets
// `PointPay` to 0 must stay last, since it changes the shared store.
test.each([
  ['a sale accepts the largest number of points that the store allows', '/salesorderinfo', 100, 50, 201],
  ['a sale with more points than the store allows is refused', '/salesorderinfo', 101, 50, -1],
  ['a sale is refused if its points pay more than they are worth', '/salesorderinfo', 100, 50.01, -1],
  ['a return without its sale gives back points at their current value', '/salesreturnorderinfo', 100, 50, 201],
  ['a return without its sale is refused if it gives back too many points for their value', '/salesreturnorderinfo', 101, 50, -1],
  ['a sale with points is refused if the store has set their value to 0', '/salesorderinfo', 1, 50, -1, { PointPay: 0 }],
])('%s', async (_name, path, PointPay, PointTransPrice, ret, terms?: object) => {
  if (terms) await api('PUT', '/customer/member/setting', { ...terms, Before: { PointPay: 2 } })
  // Money and points together make 60, so a refusal isn't caused by an overpayment.
  expect(await api('POST', path, {
    SalesOrder: { CustomerID: customer, TotalPriceFinal: 60, Pay: 60 - PointTransPrice, SettleAccountID: cash, PointPay, PointTransPrice },
    SaleOrderProducts: [{ ProductID: goods, Amount: 6, Price: 10, TotalPrice: 60, TotalPriceFinal: 60 }],
  })).toMatchObject({ ret })
})

test('editing a former member\'s sale uses points at their old value, and changes earned points in proportion', async () => {
  const { api, db, customer, goods, readBalances } = await startFilledTestStore()
  const before = readBalances().points
  const sale = (TotalPriceFinal: number, fields: object) => ({
    SalesOrder: { CustomerID: customer, TotalPriceFinal, ...fields },
    SaleOrderProducts: [{ ProductID: goods, Amount: 6, Price: 10, TotalPrice: 60, TotalPriceFinal }],
  })
  expect(await api('POST', '/salesorderinfo', sale(60, { PointPay: 100, PointTransPrice: 50 }))).toMatchObject({ ret: 201 })
  expect(await api('POST', '/salesorderinfo', sale(60, { Point: 60 }))).toMatchObject({ ret: 201 })
  db.update('customer', { MemberLevel: 0 }, { CustomerID: customer })
  // The old value was 100 points for 50, so 20 takes 40 points, and 30 are refused.
  expect(await api('PUT', '/salesorderinfo', sale(20, { OrderID: 1, PointPay: 30, PointTransPrice: 20 }))).toMatchObject({ ret: -1 })
  expect(await api('PUT', '/salesorderinfo', sale(20, { OrderID: 1, PointPay: 40, PointTransPrice: 20 }))).toEqual({ ret: 204 })
  // The total grows from 60 to 90, so the 60 earned points grow to 90, and the 99 asked for are
  // cut to that.
  expect(await api('PUT', '/salesorderinfo', sale(90, { OrderID: 2, Point: 99 }))).toEqual({ ret: 204 })
  expect(readBalances().points).toBe(before - 40 + 90)
})
