import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CustomerOffer } from '#model/customer.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

beforeEach(() => { vi.useFakeTimers({ toFake: ['Date'] }) })
afterEach(() => { vi.useRealTimers() })

/** Other fields of a document. `IsTyped` says whether its price was entered manually; release 9 of the app doesn't send it. */
interface More {
  IsTyped?: boolean
  [field: string]: unknown
}

/**
 * A store that saves manually entered prices as quotes. The product costs 10 on the price list. Each request comes a minute
 * after the one before.
 */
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
  ['a mistyped price leaves no quote after its sale is corrected to the list price', async ({ sell, correct }) => correct(await sell(80), 10), undefined],
  ['the corrected price of a sale replaces the mistyped one as the quote', async ({ sell, correct }) => correct(await sell(80), 8), 8],
  ['a sale that is corrected to the price of the earlier quote restores that quote', async ({ quote, sell, correct }) => {
    await quote(9); await correct(await sell(80), 9)
  }, 9],
  ['deleting a sale restores the quote from before it', async ({ quote, sell, remove }) => {
    await quote(9); await remove(await sell(80))
  }, 9],
  ['deleting a sale at the list price restores the quote that it had ended', async ({ quote, sell, remove }) => {
    await quote(9); await remove(await sell(10, { IsTyped: true }))
  }, 9],
  ['a sale that gets another customer restores the first customer\'s earlier quote', async ({ quote, sell, correct, other }) => {
    await quote(9); await correct(await sell(80), 80, { CustomerID: other })
  }, 9],
  ['editing the remark of a sale keeps its quote, even if the list price is the same by now', async ({ sell, correct, list }) => {
    const order = await sell(8); await list(8); await correct(order, 8, { Desc: '已送货' })
  }, 8],
  ['editing a sale keeps a quote that was entered after it', async ({ quote, sell, correct }) => {
    const order = await sell(80); await quote(9); await correct(order, 7)
  }, 9],
  ['editing a sale keeps the price of a later sale as the quote', async ({ sell, correct }) => {
    const order = await sell(8); await sell(8); await correct(order, 7)
  }, 8],
  ['a quote stays after a sale on a day when the list price is the same', async ({ quote, list, sell }) => {
    await quote(8); await list(8); await sell(8, { IsTyped: true }); await list(12)
  }, 8],
  ['a sale at the typed list price ends the quote', async ({ quote, sell }) => {
    await quote(8); await sell(10, { IsTyped: true })
  }, undefined],
  ['a reservation at the typed agent price ends an agent\'s quote', async ({ quote, list, makeAgent, reserve }) => {
    await quote(9); await list(10, 8); await makeAgent(); await reserve(8, 0, { IsTyped: true })
  }, undefined],
  ['a typed retail price on an agent\'s reservation becomes the quote', async ({ quote, list, makeAgent, reserve }) => {
    await quote(9); await list(10, 8); await makeAgent(); await reserve(10, 0, { IsTyped: true })
  }, 10],
  ['a retail price on an agent\'s reservation from a phone with release 9 keeps the quote, since it may not be typed', async ({ quote, list, makeAgent, reserve }) => {
    await quote(9); await list(10, 8); await makeAgent(); await reserve(10)
  }, 9],
  ['a sale at the list price from a phone with release 9 keeps the quote, since the price may not be typed', async ({ quote, sell }) => {
    await quote(8); await sell(10)
  }, 8],
  ['a price that wasn\'t typed becomes no quote, even if the list price has changed in the meantime', async ({ list, sell }) => {
    await list(11); await sell(10, { IsTyped: false })
  }, undefined],
  ['a list price that wasn\'t typed doesn\'t end the quote', async ({ quote, sell }) => {
    await quote(8); await sell(10, { IsTyped: false })
  }, 8],
  ['a delivery at the reserved price adds no quote, even if the list price has changed since', async ({ reserve, list, sell }) => {
    const ReserveOrderID = await reserve(10); await list(11); await sell(10, { ReserveOrderID })
  }, undefined],
  ['a delivery at the reserved price keeps a quote that was entered after the reservation', async ({ quote, reserve, sell }) => {
    await quote(8); const ReserveOrderID = await reserve(8); await quote(9); await sell(8, { ReserveOrderID })
  }, 9],
  ['a price that is changed on the delivery becomes the quote', async ({ reserve, sell }) => sell(7, { ReserveOrderID: await reserve(10) }), 7],
  ['a price that is typed on a reservation becomes the quote', async ({ reserve }) => reserve(7), 7],
  ['saving a reservation again at the same price keeps a newer quote', async ({ quote, reserve }) => {
    const order = await reserve(7); await quote(9); await reserve(7, order)
  }, 9],
  ['a reservation that comes from another customer doesn\'t end the quote', async ({ quote, reserve, other }) => {
    await quote(8); await reserve(10, await reserve(10, 0, { CustomerID: other }), { IsTyped: false })
  }, 8],
  ['a new price on an edited reservation replaces a newer quote', async ({ quote, reserve }) => {
    const order = await reserve(7); await quote(9); await reserve(6, order)
  }, 6],
])('%s', async (_, act, quoted) => {
  const store = await shop()
  await act(store)
  expect(await store.quoted()).toBe(quoted)
})

test('if the customer of a sale is changed, its quote moves to the new customer', async () => {
  const { sell, correct, quoted, other } = await shop()
  await correct(await sell(8), 8, { CustomerID: other })
  expect([await quoted(), await quoted(other)]).toEqual([undefined, 8])
})
