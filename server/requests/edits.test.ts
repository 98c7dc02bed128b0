import { expect, test } from 'vitest'
import type { Versioned } from '#model/reply.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, readBalances, customer, supplier, goods, cash } = await startFilledTestStore()

const amounts = { TotalPriceFinal: 10, Pay: 10, SettleAccountID: cash }
const line = { ProductID: goods, Amount: 1, Price: 10, TotalPrice: 10, TotalPriceFinal: 10 }
const sale = (order: object) => ({ SalesOrder: { ...amounts, CustomerID: customer, ...order }, SaleOrderProducts: [line] })
const purchase = (order: object) => ({ PurchaseOrder: { ...amounts, SupplierID: supplier, ...order }, PurchaseOrderProducts: [line] })
const reservation = (order: object) => ({
  ReserveOrder: { CustomerID: customer, EarnestMoney: 1, SettleAccountID: cash, ...order },
  ReserveOrderProducts: [line],
})
const money = (party: object) => (order: object) => ({ ...party, Pay: 5, SettleAccountID: cash, ...order })

test.each([
  ['sales', '/salesorderinfo', sale, '/salesorderinfo/1'],
  ['sales returns', '/salesreturnorderinfo', sale, '/salesreturnorderinfo/1'],
  ['purchases', '/purchaseorder', purchase, '/purchaseorderinfo/1'],
  ['purchase returns', '/purchasereturnorder', purchase, '/purchasereturnorderinfo/1'],
  ['receipts', '/collectionorder', money({ CustomerID: customer }), '/collectionorder/1'],
  ['payments', '/paymentorder', money({ SupplierID: supplier }), '/paymentorder/1'],
  ['other incomes', '/otherincome', money({}), '/otherincomegetbyorderid/1'],
  ['other expenses', '/otherexpenditure', money({}), '/otherexpendituregetbyorderid/1'],
  ['reservations', '/sales/reserveorder/v2', reservation, '/sales/reserveorder/1'],
])('when two people edit the same document, the second edit is refused (%s)', async (_name, path, body, address) => {
  await api('POST', path, body({}))
  const read = async () => {
    const { Data } = await api<Record<string, Versioned> & Versioned>('GET', address)
    return (Data?.SalesOrder ?? Data?.PurchaseOrder ?? Data?.ReserveOrder ?? Data)?.Version
  }
  const Version = await read()
  // The endpoint that creates reservations also changes them.
  const change = async (Pay: number) =>
    (await api(path.includes('reserve') ? 'POST' : 'PUT', path, body({ OrderID: 1, IsUpdate: 1, Version, Pay, EarnestMoney: Pay }))).ret
  expect(await change(3)).toBe(204)
  const saved = readBalances()
  expect(await change(4)).toBe(-409)
  expect(readBalances()).toEqual(saved)
  expect(await read()).toBe(Number(Version) + 1)
})
