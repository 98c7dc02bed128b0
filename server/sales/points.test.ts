import { expect, test } from 'vitest'
import type { SalesOrderInfo } from '#model/sales.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, customer, goods, cash } = await startFilledTestStore()
await api('PUT', '/customer/member/setting', { ISPoint: 1, Point: 1, PointPay: 2, PointMax: 100 })

test('points stay with whom they were earned by', async () => {
  const other = (await api('POST', '/customer', { Name: '李四' })).Data
  const sale = (CustomerID: unknown) => ({
    SalesOrder: { OrderID: 1, CustomerID, TotalPriceFinal: 60, Pay: 60, SettleAccountID: cash, Point: 60 },
    SaleOrderProducts: [{ ProductID: goods, Amount: 6, Price: 10, TotalPrice: 60, TotalPriceFinal: 60 }],
  })
  await api('POST', '/salesorderinfo', sale(customer))
  await api('PUT', '/salesorderinfo', sale(other))
  expect((await api<SalesOrderInfo>('GET', '/salesorderinfo/1')).Data?.SalesOrder.Point).toBe(0)
})

test.each([
  ['a sale takes as many points as the store allows, at what they are worth', '/salesorderinfo', 100, 50, 201],
  ['a sale takes no point more', '/salesorderinfo', 101, 50, -1],
  ['points pay no cent more than they are worth', '/salesorderinfo', 100, 50.01, -1],
  ['a return gives back the points that paid', '/salesreturnorderinfo', 100, 50, 201],
  ['a return gives back no point more', '/salesreturnorderinfo', 101, 50, -1],
  ['points that are worth nothing pay nothing', '/salesorderinfo', 1, 50, -1, { PointPay: 0 }],
])('%s', async (_name, path, PointPay, PointTransPrice, ret, terms?: object) => {
  if (terms) await api('PUT', '/customer/member/setting', { ...terms, Before: { PointPay: 2 } })
  expect(await api('POST', path, {
    SalesOrder: { CustomerID: customer, TotalPriceFinal: 60, Pay: 60 - PointTransPrice, SettleAccountID: cash, PointPay, PointTransPrice },
    SaleOrderProducts: [{ ProductID: goods, Amount: 6, Price: 10, TotalPrice: 60, TotalPriceFinal: 60 }],
  })).toMatchObject({ ret })
})

test('a corrected sale uses fewer points at their worth of then and earns in proportion, though its customer gets none any more', async () => {
  const { api, db, customer, goods, readBalances } = await startFilledTestStore()
  const before = readBalances().points
  const sale = (TotalPriceFinal: number, fields: object) => ({
    SalesOrder: { CustomerID: customer, TotalPriceFinal, ...fields },
    SaleOrderProducts: [{ ProductID: goods, Amount: 6, Price: 10, TotalPrice: 60, TotalPriceFinal }],
  })
  expect(await api('POST', '/salesorderinfo', sale(60, { PointPay: 100, PointTransPrice: 50 }))).toMatchObject({ ret: 201 })
  expect(await api('POST', '/salesorderinfo', sale(60, { Point: 60 }))).toMatchObject({ ret: 201 })
  db.update('customer', { MemberLevel: 0 }, { CustomerID: customer })
  expect(await api('PUT', '/salesorderinfo', sale(20, { OrderID: 1, PointPay: 30, PointTransPrice: 20 }))).toMatchObject({ ret: -1 })
  expect(await api('PUT', '/salesorderinfo', sale(20, { OrderID: 1, PointPay: 40, PointTransPrice: 20 }))).toEqual({ ret: 204 })
  expect(await api('PUT', '/salesorderinfo', sale(90, { OrderID: 2, Point: 99 }))).toEqual({ ret: 204 })
  expect(readBalances().points).toBe(before - 40 + 90)
})
