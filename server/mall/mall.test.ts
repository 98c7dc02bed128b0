/*
 * Ships one of the demo orders through the API and follows it from the list of status 1 to that of
 * status 2.
 */
import { expect, test } from 'vitest'
import type { ShopOrderInfo } from '#model/mall.ts'
import { addDemoMallOrders } from '#server/seed/mall.ts'
import { startTestStore } from '#server/testing/testStore.ts'

test('an order of the online mall moves to the shipped ones, and can\'t be shipped twice', async () => {
  const { db, api, StoreID } = startTestStore()
  addDemoMallOrders(db, StoreID, new Date())
  const list = async (Status: number) =>
    (await api<ShopOrderInfo[]>('POST', '/shopping/server/shoporder/list', { Status, Page: 1, PageSize: 10 })).Data ?? []
  const [order, ...others] = await list(1)
  const shipment = { OrderID: order?.ShopOrder.OrderID, Express: '顺丰速运', ExpressPrice: 8, ExpressOrderNum: ' SF 1234 ' }
  const ship = async (more = {}) => (await api('POST', '/shopping/sendproduct', { ...shipment, ...more })).ret
  // The three requests run in this order: a blank number is refused and leaves the order
  // unshipped, the next one ships it, and the last fails because its status is no longer 1.
  expect([await ship({ ExpressOrderNum: ' ' }), await ship(), await ship({ ExpressOrderNum: '9' })]).toEqual([-1, 204, -1])
  // The other orders must remain, in the same sequence.
  expect(await list(1)).toEqual(others)
  const sent = (await list(2)).find(({ ShopOrder }) => ShopOrder.OrderID === shipment.OrderID)
  expect(sent).toMatchObject({
    ShopOrder: { Express: '顺丰速运', ExpressOrderNum: 'SF1234' },
    ShopOrderProductList: order?.ShopOrderProductList,
  })
})
