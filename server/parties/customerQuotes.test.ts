import { expect, test, vi } from 'vitest'
import type { CustomerOffer, CustomerOfferLog, QuotedProduct } from '#model/customer.ts'
import { ownRecordsRole } from '#server/testing/testRoles.ts'
import { startTestStore } from '#server/testing/testStore.ts'

vi.mock(import('#server/requests/roles.ts'), async original => (await import('#server/testing/testRoles.ts')).withOwnRecordsRole(original))

const shop = async () => {
  const { api, db, addEmployee } = startTestStore()
  const idOf = async (path: string, body: object) => Number((await api('POST', path, body)).Data)
  const customer = await idOf('/customer', { Name: '张三' })
  const [cup, pot] = [
    await idOf('/product', { ProductName: '茶杯', Status: true, RetailPrice: 9, Amount: 99 }),
    await idOf('/product', { ProductName: '茶壶', Status: true, Amount: 99 }),
  ]
  const quote = async (ProductID: number, price: number | string, Desc = '') => (await api('POST', '/customer/offer', {
    OfferID: 0, StoreID: 0, ProductID, TargetID: customer, RetailPrice: price, WholesalePrice: price,
    LastDate: '2017-07-20T02:08:05.802Z', Desc,
  })).ret
  const quotes = async () => (await api<CustomerOffer[]>('GET', `/customer/offersgetbycustomerid/${customer}`)).Data ?? []
  const prices = async () => Object.fromEntries(
    (await quotes()).map(({ ProductID, WholesalePrice }) => [ProductID === cup ? 'cup' : 'pot', WholesalePrice]),
  )
  const sell = async (Price: number) => {
    const line = { ProductID: cup, ProductName: '茶杯', Amount: 1, Price, IsTyped: true, TotalPrice: Price, TotalPriceFinal: Price }
    const account = { SettleAccountID: 1, Pay: Price, OrderDate: '2024-05-01 10:00:00', TotalPrice: Price, TotalPriceFinal: Price }
    return api('POST', '/salesorderinfo', {
      SalesOrder: { CustomerID: customer, ...account },
      SaleOrderProducts: [line],
      SalesOtherIncomeExpend: null,
    })
  }
  return { api, db, staff: addEmployee, customer, cup, pot, quote, quotes, prices, sell }
}

test('the current quote is the latest one in its history, and the one before counts after it is deleted', async () => {
  const { api, customer, cup, pot, quote, quotes, prices } = await shop()
  expect([await quote(cup, '8.00', '老客户'), await quote(cup, 7), await quote(cup, 0)]).toEqual([201, 201, -1])
  const listed = [{ ProductID: cup, WholesalePrice: 0 }, { ProductID: pot, WholesalePrice: '30.5' }]
    .map(offer => ({ ...offer, TargetID: customer }))
  expect((await api('POST', '/customer/customerofferpost', listed)).ret).toBe(201)
  expect(await prices()).toEqual({ cup: 7, pot: 30.5 })
  expect((await api<QuotedProduct[]>('POST', '/product/offer/list/page', {
    CustomerID: customer, PageSize: 20, Page: 1, ProductTypeID: 0, ProductName: 'cb',
  }))).toMatchObject({ Amount: 1, Data: [{ ProductID: cup, RetailPrice: 7, Price: 9 }] })

  const history = async () => (await api<CustomerOfferLog[]>('GET', `/customer/offerlogs/${customer}/${cup}`)).Data ?? []
  const [newest, oldest] = await history()
  expect(oldest).toMatchObject({ WholesalePrice: 8, Desc: '老客户', CustomerName: '张三', ProductName: '茶杯' })
  await api('DELETE', `/customer/offerlog/${newest?.OfferID}`)
  expect(await prices()).toEqual({ cup: 8, pot: 30.5 })

  // The phone's list is older than the latest quote. Its outdated id still deletes the quote with all its history.
  const shown = (await quotes()).find(({ ProductID }) => ProductID === cup)
  await quote(cup, 6)
  expect((await api('DELETE', `/customer/offer/${shown?.OfferID}`)).ret).toBe(200)
  expect([await prices(), await history()]).toEqual([{ pot: 30.5 }, []])
  const page = (Page: number) => api('POST', `/customer/offersgetbycustomerid/${customer}`, { PageSize: 20, Page })
  expect([await page(1), await page(2)]).toMatchObject([{ Data: { length: 1 }, Amount: 1 }, { Data: [], Amount: 1 }])
})

test('employees who see only their own customers can read and add quotes only for these', async () => {
  const { api, customer, cup, quote, staff } = await shop()
  await quote(cup, 8)
  const { UserID, api: seller } = staff(ownRecordsRole)
  const own = Number((await api('POST', '/customer', { Name: '李四', OperatorID: UserID })).Data)
  const add = async (TargetID: number) => (await seller('POST', '/customer/offer', { ProductID: cup, TargetID, WholesalePrice: 7 })).ret
  expect([await add(customer), await add(own)]).toEqual([-403, 201])
  expect((await seller('GET', `/customer/offer/products/${cup}`)).Data).toMatchObject([{ Name: '李四', WholesalePrice: 7 }])
  const reads = async (TargetID: number) => [
    (await seller('GET', `/customer/offersgetbycustomerid/${TargetID}`)).ret,
    (await seller('POST', `/customer/offersgetbycustomerid/${TargetID}`, { PageSize: 20, Page: 1 })).ret,
    (await seller('GET', `/customer/offerlogs/${TargetID}/${cup}`)).ret,
    (await seller('POST', '/product/offer/list/page', { CustomerID: TargetID, PageSize: 20, Page: 1 })).ret,
  ]
  expect([await reads(customer), await reads(own)]).toEqual([[-403, -403, -403, -403], [200, 200, 200, 200]])
  const [entry] = (await api<CustomerOfferLog[]>('GET', `/customer/offerlogs/${own}/${cup}`)).Data ?? []
  for (const path of ['offer', 'offerlog']) expect((await seller('DELETE', `/customer/${path}/${entry?.OfferID}`)).ret).toBe(-403)
})

test('prices of sales become quotes only while the store has this switched on', async () => {
  const { api, quote, quotes, prices, cup, sell } = await shop()
  await quote(cup, 8)
  expect((await sell(7.5)).ret).toBe(201)
  expect(await quotes()).toMatchObject([{
    WholesalePrice: 8, LastOrderPrice: 7.5, LastOrderDate: new Date('2024-05-01T10:00:00').getTime() / 1000,
  }])
  expect(await api('GET', '/storesetting/autoupoffer/1')).toEqual({ ret: 204, Data: 1 })
  await sell(7)
  expect(await prices()).toEqual({ cup: 7 })
  // A sale at the list price ends the quote: from now on the customer pays the current list price.
  await sell(9)
  expect(await prices()).toEqual({})
  await sell(7)
  await api('GET', '/storesetting/autoupoffer/0')
  await sell(6)
  expect(await prices()).toEqual({ cup: 7 })
})
