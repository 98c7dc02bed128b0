import { expect, test } from 'vitest'
import type { SaleSlip } from '#model/sales.ts'
import { digestOf } from '#server/accounts/passwords.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const { app, api, customer, goods, cash } = await startFilledTestStore()

const sell = async (path = '/salesorderinfo') => Number((await api('POST', path, {
  SalesOrder: { CustomerID: customer, TotalPrice: 20, TotalPriceFinal: 18, Desc: '内部备注' },
  SaleOrderProducts: [{ ProductID: goods, Amount: 2, Price: 10, TotalPrice: 20, TotalPriceFinal: 18 }],
})).Data)

const share = async (OrderID: number, ViewPassword = '', IsReturn = 0) => {
  const { ret, Data } = await api<string>('POST', '/ordertransmitpost', { OrderID, ViewPassword, IsReturn })
  return { ret, LinkKey: Data ?? '' }
}

/** Opens a link as the customer does, without signing in. */
const openLink = async (LinkKey: string, ViewPassword = '') =>
  (await app.inject({ method: 'POST', url: '/salesapi/api/ordertransmit/view', payload: { LinkKey, ViewPassword } })).json()

test('the link to a sale shows only what the printed receipt has, and ends when the sale is deleted', async () => {
  const [first, second] = [await sell(), await sell()]
  const { ret, LinkKey } = await share(first)
  expect([ret, (await share(first)).ret, (await share(first)).LinkKey]).toEqual([201, 203, LinkKey])
  expect(LinkKey).toMatch(/^[\w-]{22}$/)
  expect((await share(second)).LinkKey).not.toBe(LinkKey)
  const slip: SaleSlip = (await openLink(LinkKey)).Data
  expect(slip).toMatchObject({ ShopName: '晨光百货', OrderID: first, TotalPriceFinal: 18, SaleOrderProducts: [{ Amount: 2, TotalPrice: 20 }] })
  expect(JSON.stringify(slip)).not.toMatch(/Cost|Profit|备注|ID"(?<!OrderID")/)
  await api('DELETE', '/salesorder', { SalesOrder: { OrderID: first } })
  expect([await openLink(LinkKey), await openLink('')].map(reply => reply.ret)).toEqual([404, 404])
})

test('the link to a sale shows the receipt that settled it later', async () => {
  const OrderID = await sell()
  const { LinkKey } = await share(OrderID)
  expect((await openLink(LinkKey)).Data).toMatchObject({ Pay: 0, Receipt: 0, ReceiptPay: 0 })
  const { Data: receipt } = await api('POST', '/collectionorder', {
    CustomerID: customer, Pay: 18, SettleAccountID: cash, SalesOrderIDs: String(OrderID),
  })
  expect((await openLink(LinkKey)).Data).toMatchObject({ Pay: 0, Receipt: receipt, ReceiptPay: 18 })
})

test('the link to a sale shows no receipt amount if credit paid a part of it', async () => {
  const OrderID = await sell()
  const { Data: customer } = await api('POST', '/customer', { Name: '李四' })
  await api('PUT', '/salesorderinfo', {
    SalesOrder: { OrderID, CustomerID: customer, TotalPriceFinal: 18 },
    SaleOrderProducts: [{ ProductID: goods, Amount: 2, Price: 9, TotalPrice: 18 }],
  })
  await api('POST', '/salesreturnorderinfo', {
    SalesOrder: { CustomerID: customer, TotalPriceFinal: 9 },
    SaleOrderProducts: [{ ProductID: goods, Amount: 1, Price: 9, TotalPrice: 9 }],
  })
  const { Data: receipt } = await api('POST', '/collectionorder', {
    CustomerID: customer, Pay: 9, SettleAccountID: cash, SalesOrderIDs: String(OrderID),
  })
  expect((await openLink((await share(OrderID)).LinkKey)).Data).toMatchObject({ Receipt: receipt, ReceiptPay: 0 })
})

test('a link with a password is locked after five wrong attempts, until the sale is shared with a new password', async () => {
  const OrderID = await sell()
  const { LinkKey } = await share(OrderID)
  await share(OrderID, 'A1')
  // Sharing the sale again with an empty password field keeps the password.
  await share(OrderID)
  expect(await openLink(LinkKey)).toEqual({ ret: 203, Data: { ShopName: '晨光百货' } })
  expect((await openLink(LinkKey, 'A1')).Data).toMatchObject({ OrderID })
  const tries = []
  for (const typed of ['1', '2', '3', '4', '5', '6', 'A1']) tries.push(await openLink(LinkKey, typed))
  expect(tries.map(({ ret }) => ret)).toEqual([203, 203, 203, 203, 203, -1, -1])
  await share(OrderID, 'B2')
  expect((await openLink(LinkKey, 'B2')).Data).toMatchObject({ OrderID })
})

test('seven phones can open a link at the same time with the right password, but only five wrong attempts are checked', async () => {
  const { LinkKey } = await share(await sell(), 'A1')
  const atOnce = async (typed: string) =>
    (await Promise.all(Array.from({ length: 7 }, () => openLink(LinkKey, typed)))).map(({ ret }) => ret)
  expect([await atOnce('A1'), await atOnce('1')]).toEqual([Array(7).fill(200), [203, 203, 203, 203, 203, -1, -1]])
})

test.each([
  ['plain text, and the customer sends its digest', 'A1', digestOf('A1')],
  ['a digest, and the customer sends the plain text', digestOf('A1'), 'A1'],
])('a link opens with its password if the shop has sent %s', async (_, sent, typed) => {
  const OrderID = await sell()
  const { LinkKey } = await share(OrderID, sent)
  expect((await openLink(LinkKey, typed)).Data).toMatchObject({ OrderID })
})

test.each([['sale', 0], ['sales return', 1]])('the shared link to a %s stops working when the document\'s customer is changed', async (_, IsReturn) => {
  const path = IsReturn ? '/salesreturnorderinfo' : '/salesorderinfo'
  const OrderID = await sell(path)
  const { LinkKey } = await share(OrderID, '', IsReturn)
  const correct = (CustomerID: number | undefined) => api('PUT', path, {
    SalesOrder: { OrderID, CustomerID, TotalPriceFinal: 16 },
    SaleOrderProducts: [{ ProductID: goods, Amount: 2, Price: 8, TotalPrice: 16 }],
  })
  await correct(customer)
  expect((await openLink(LinkKey)).Data).toMatchObject({ TotalPriceFinal: 16 })
  await correct((await api<number>('POST', '/customer', { Name: `王五${IsReturn}` })).Data)
  expect((await openLink(LinkKey)).ret).toBe(404)
  const next = await share(OrderID, '', IsReturn)
  expect([next.ret, (await openLink(next.LinkKey)).Data]).toEqual([201, expect.objectContaining({ CustomerName: `王五${IsReturn}` })])
  // If the document goes back to the first customer, neither of the two links works again.
  await correct(customer)
  expect([(await openLink(LinkKey)).ret, (await openLink(next.LinkKey)).ret]).toEqual([404, 404])
})

test('sharing a sale is refused if its customer was changed since the page was loaded', async () => {
  const OrderID = await sell()
  const shareWith = async (CustomerID?: number) => (await api('POST', '/ordertransmitpost', { OrderID, CustomerID, IsReturn: 0 })).ret
  expect([await shareWith(customer + 1), await shareWith(customer), await shareWith()]).toEqual([-1, 201, 203])
})

test('a link still opens if a chat app has added a character to its end', async () => {
  const OrderID = await sell()
  const { LinkKey } = await share(OrderID)
  for (const stuck of ['%E3%80%82', ')', '_']) expect((await openLink(LinkKey + stuck)).Data).toMatchObject({ OrderID })
})

test('the shared link to a sale still works after a walk-in customer is replaced by a stored one, but not after the reverse change', async () => {
  const save = (method: 'POST' | 'PUT', CustomerID: number, OrderID?: number) => api<number>(method, '/salesorderinfo', {
    SalesOrder: { OrderID, CustomerID, TotalPriceFinal: 8, Pay: 8, SettleAccountID: cash },
    SaleOrderProducts: [{ ProductID: goods, Amount: 1, Price: 8, TotalPrice: 8 }],
  })
  const OrderID = Number((await save('POST', 1)).Data)
  const { LinkKey } = await share(OrderID)
  const answers = []
  for (const CustomerID of [2, customer, 1]) {
    await save('PUT', CustomerID, OrderID)
    answers.push((await openLink(LinkKey)).ret)
  }
  expect(answers).toEqual([200, 200, 404])
})

test('a sales return can also be shared with a link', async () => {
  const OrderID = await sell('/salesreturnorderinfo')
  expect((await openLink((await share(OrderID, '', 1)).LinkKey)).Data).toMatchObject({ IsReturn: 1, OrderID })
})
