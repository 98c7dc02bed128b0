import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CustomerOffer } from '#model/customer.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

beforeEach(() => { vi.useFakeTimers({ toFake: ['Date'] }) })
afterEach(() => { vi.useRealTimers() })

/** Other fields of a document. `IsTyped` says whether its price was typed; phones with release 9 don't send it. */
interface More {
  IsTyped?: boolean
  [field: string]: unknown
}

/** A store that saves typed prices as quotes. The product costs 10 on the price list. Each request comes a minute after the one before. */
const shop = async () => {
  const { api, customer, goods } = await startFilledTestStore()
  await api('GET', '/storesetting/autoupoffer/1')
  const other = Number((await api('POST', '/customer', { Name: '李四' })).Data)
  const send = async (method: 'POST' | 'PUT' | 'DELETE', path: string, body?: object) => {
    vi.setSystemTime(Date.now() + 60_000)
    const { ret, Data } = await api(method, path, body)
    expect([200, 201, 204], JSON.stringify(Data)).toContain(ret)
    return Number(Data)
  }
  const sale = (Price: number, { IsTyped, ...more }: More = {}) => ({
    SalesOrder: { CustomerID: customer, TotalPriceFinal: Price, ...more },
    SaleOrderProducts: [createLine(goods, 1, Price, { IsTyped })],
  })
  const order = (Price: number, { IsTyped, ...more }: More = {}) => ({
    ReserveOrder: { CustomerID: customer, ...more },
    ReserveOrderProducts: [createLine(goods, 1, Price, { IsTyped, OrderProductID: 0 })],
  })
  return {
    quote: (WholesalePrice: number) => send('POST', '/customer/offer', { ProductID: goods, TargetID: customer, WholesalePrice }),
    list: (RetailPrice: number, AgentPrice = 0) =>
      send('PUT', '/product', { ProductID: goods, ProductName: '茶杯', RetailPrice, AgentPrice, Status: 1 }),
    makeAgent: () => send('PUT', '/customer', { CustomerID: customer, CustomerType: 2, Before: { CustomerType: 0 } }),
    sell: (Price: number, more?: More) => send('POST', '/salesorderinfo', sale(Price, more)),
    correct: (OrderID: number, Price: number, more?: More) => send('PUT', '/salesorderinfo', sale(Price, { OrderID, ...more })),
    remove: (OrderID: number) => send('DELETE', '/salesorder', { SalesOrder: { OrderID } }),
    reserve: (Price: number, OrderID = 0, more?: More) =>
      send('POST', '/sales/reserveorder/v2', order(Price, { ...OrderID && { OrderID, IsUpdate: 1 }, ...more })),
    other,
    quoted: async (ID = customer) => (await api<CustomerOffer[]>('GET', `/customer/offersgetbycustomerid/${ID}`)).Data?.[0]?.WholesalePrice,
  }
}

type Shop = Awaited<ReturnType<typeof shop>>

test.each<[string, (shop: Shop) => Promise<unknown>, number | undefined]>([
  ['a slip goes with its correction', async ({ sell, correct }) => correct(await sell(80), 10), undefined],
  ['the right price is tracked in its place', async ({ sell, correct }) => correct(await sell(80), 8), 8],
  ['the price before a slip counts again', async ({ quote, sell, correct }) => {
    await quote(9); await correct(await sell(80), 9)
  }, 9],
  ['the price before a deleted sale counts again', async ({ quote, sell, remove }) => {
    await quote(9); await remove(await sell(80))
  }, 9],
  ['also where the sale was at the list price', async ({ quote, sell, remove }) => {
    await quote(9); await remove(await sell(10, { IsTyped: true }))
  }, 9],
  ['and where it was another customer\'s', async ({ quote, sell, correct, other }) => {
    await quote(9); await correct(await sell(80), 80, { CustomerID: other })
  }, 9],
  ['a remark changes nothing', async ({ sell, correct, list }) => {
    const order = await sell(8); await list(8); await correct(order, 8, { Desc: '已送货' })
  }, 8],
  ['what was quoted since the sale stays', async ({ quote, sell, correct }) => {
    const order = await sell(80); await quote(9); await correct(order, 7)
  }, 9],
  ['what was billed since the sale stays', async ({ sell, correct }) => {
    const order = await sell(8); await sell(8); await correct(order, 7)
  }, 8],
  ['a quote outlives the day on which the list equals it', async ({ quote, list, sell }) => {
    await quote(8); await list(8); await sell(8, { IsTyped: true }); await list(12)
  }, 8],
  ['the list price is no promise', async ({ quote, sell }) => {
    await quote(8); await sell(10, { IsTyped: true })
  }, undefined],
  ['nor is that of agents, on an order', async ({ quote, list, makeAgent, reserve }) => {
    await quote(9); await list(10, 8); await makeAgent(); await reserve(8, 0, { IsTyped: true })
  }, undefined],
  ['the wholesale price on an agent\'s order is one', async ({ quote, list, makeAgent, reserve }) => {
    await quote(9); await list(10, 8); await makeAgent(); await reserve(10, 0, { IsTyped: true })
  }, 10],
  ['unless a phone of release 9 may have asked for it by itself', async ({ quote, list, makeAgent, reserve }) => {
    await quote(9); await list(10, 8); await makeAgent(); await reserve(10)
  }, 9],
  ['as it may have for the list price', async ({ quote, sell }) => {
    await quote(8); await sell(10)
  }, 8],
  ['what nobody typed is no price of his: the list has changed while the bill was open', async ({ list, sell }) => {
    await list(11); await sell(10, { IsTyped: false })
  }, undefined],
  ['nor does it end a quote that he was given meanwhile', async ({ quote, sell }) => {
    await quote(8); await sell(10, { IsTyped: false })
  }, 8],
  ['a delivery brings no price of yesterday: the list has changed', async ({ reserve, list, sell }) => {
    const ReserveOrderID = await reserve(10); await list(11); await sell(10, { ReserveOrderID })
  }, undefined],
  ['nor does it undo what was quoted since', async ({ quote, reserve, sell }) => {
    await quote(8); const ReserveOrderID = await reserve(8); await quote(9); await sell(8, { ReserveOrderID })
  }, 9],
  ['a price that is changed on the delivery counts', async ({ reserve, sell }) => sell(7, { ReserveOrderID: await reserve(10) }), 7],
  ['so does one that is typed on the reservation', async ({ reserve }) => reserve(7), 7],
  ['but not each time that this is saved', async ({ quote, reserve }) => {
    const order = await reserve(7); await quote(9); await reserve(7, order)
  }, 9],
  ['an order that he takes over from somebody else ends no quote', async ({ quote, reserve, other }) => {
    await quote(8); await reserve(10, await reserve(10, 0, { CustomerID: other }), { IsTyped: false })
  }, 8],
  ['only when it changes', async ({ quote, reserve }) => {
    const order = await reserve(7); await quote(9); await reserve(6, order)
  }, 6],
])('%s', async (_, act, quoted) => {
  const store = await shop()
  await act(store)
  expect(await store.quoted()).toBe(quoted)
})

test('a sale that gets another customer brings its price along', async () => {
  const { sell, correct, quoted, other } = await shop()
  await correct(await sell(8), 8, { CustomerID: other })
  expect([await quoted(), await quoted(other)]).toEqual([undefined, 8])
})
