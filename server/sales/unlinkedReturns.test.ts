import { expect, test } from 'vitest'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, addEmployee, db, StoreID, customer, goods, service, cash, readBalances } = await startFilledTestStore()
const seller = addEmployee(4).api
const add = async (path: string, record: object) => Number((await api('POST', path, record)).Data)

const createDocument = (lines: ReturnType<typeof createLine>[], fields: object) => ({
  SalesOrder: {
    CustomerID: customer, SettleAccountID: cash,
    TotalPriceFinal: lines.reduce((sum, { TotalPrice }) => sum + TotalPrice, 0), ...fields,
  },
  SaleOrderProducts: lines,
})
const sell = (price: number, fields: object) => add('/salesorderinfo', createDocument([createLine(goods, 1, price)], fields))
const giveBack = (price: number, fields = {}, ProductID = goods, by = seller) =>
  by('POST', '/salesreturnorderinfo', createDocument([createLine(ProductID, 1, price)], { Pay: price, ...fields }))

const aboveLimit = { ret: -1, Data: '退货金额超过了货品标价和客户报价，请从原销售单退货' }
const tooMuch = { ret: -1, Data: '退回的金额不能大于退货金额' }
const saved = { ret: 201 }

test('a salesperson can\'t refund more than the list price for products returned without their sale', async () => {
  const CustomerID = await add('/customer', { Name: '阿猫', Receivables: -500 })
  const unpriced = await add('/product', { ProductName: '样品', Amount: 5, Status: 1 })
  const forAgents = await add('/product', { ProductName: '茶盘', Amount: 5, AgentPrice: 30, Status: 1 })
  expect(await giveBack(500, { CustomerID: 1 })).toMatchObject(aboveLimit)
  expect(await giveBack(500, { CustomerID })).toMatchObject(aboveLimit)
  expect(await giveBack(500, { CustomerID }, unpriced)).toMatchObject(aboveLimit)
  expect(await giveBack(10, { CustomerID, Pay: 505.4 })).toMatchObject(tooMuch)
  expect(await giveBack(10, { CustomerID, CardPay: 10 })).toMatchObject(tooMuch)

  expect(await giveBack(10, { CustomerID: 1 })).toMatchObject(saved)
  expect(await giveBack(30, { CustomerID }, forAgents)).toMatchObject(saved)
  expect(await giveBack(500, { CustomerID }, unpriced, api)).toMatchObject(saved)
})

test('without its sale, a product can be refunded up to the customer\'s highest quote, except for the salesperson\'s own quotes', async () => {
  const CustomerID = await add('/customer', { Name: '老顾客' })
  const quote = (by: typeof api, WholesalePrice: number) =>
    by('POST', '/customer/offer', { ProductID: goods, TargetID: CustomerID, WholesalePrice })
  expect(await quote(seller, 500)).toMatchObject(saved)
  expect(await giveBack(500, { CustomerID })).toMatchObject(aboveLimit)
  expect(await quote(api, 12)).toMatchObject(saved)
  db.update('customeroffer', { EndedBy: 'XSD1' }, { StoreID, TargetID: CustomerID })
  expect(await giveBack(12, { CustomerID })).toMatchObject(saved)
  expect(await giveBack(12.01, { CustomerID })).toMatchObject(aboveLimit)
})

test('a salesperson can refund money for a product without stock tracking only if the return names its sale', async () => {
  const unseen = { ret: -1, Data: '含零库存货品，不能直接退款，请从原销售单退货' }
  const both = createDocument([createLine(goods, 1, 10), createLine(service, 1, 20)], { CustomerID: 1, Pay: 30 })
  expect(await seller('POST', '/salesreturnorderinfo', both)).toMatchObject(unseen)
  expect(await giveBack(20, {}, service)).toMatchObject(unseen)
  expect(await giveBack(20, { Pay: 0 }, service)).toMatchObject(saved)
  expect(await giveBack(20, { CustomerID: 1 }, service, api)).toMatchObject(saved)
  const SalesOrderID = await add('/salesorderinfo', createDocument([createLine(service, 1, 20)], { CustomerID: 1, Pay: 20 }))
  expect(await giveBack(20, { CustomerID: 1, SalesOrderID }, service)).toMatchObject(saved)
})

test('a return above the limit can be edited by a supervisor to a lower price, not to a higher one', async () => {
  const { Data: OrderID } = await giveBack(50, { CustomerID: 1 }, goods, api)
  const supervisor = addEmployee(6).api
  const edit = (price: number, fields = {}) =>
    supervisor('PUT', '/salesreturnorderinfo', createDocument([createLine(goods, 1, price)], { OrderID, CustomerID: 1, Pay: price, ...fields }))
  expect(await edit(50, { Desc: '杯口有缺' })).toEqual({ ret: 204 })
  expect(await edit(51)).toMatchObject(aboveLimit)
  expect(await edit(40)).toEqual({ ret: 204 })
  expect(await edit(50)).toMatchObject(aboveLimit)
})

test('the part of a sale that was paid by card can\'t be refunded in money', async () => {
  const before = readBalances()
  const SalesOrderID = await sell(100, { CardPay: 60 })
  const byCard = { ret: -1, Data: '会员卡和积分支付的部分不能退现金' }
  const receipt = await api('POST', '/collectionorder', {
    CustomerID: customer, Pay: 40, SettleAccountID: cash, SalesOrderIDs: `${SalesOrderID}`,
  })
  expect(receipt).toMatchObject(saved)
  expect(await giveBack(100, { SalesOrderID }, goods, api)).toMatchObject(byCard)
  expect(await giveBack(10)).toMatchObject({ ret: -1, Data: '客户用会员卡或积分买过这些货品，请从原销售单退货' })

  const half = (Pay: number, CardPay: number) =>
    api('POST', '/salesreturnorderinfo', createDocument([createLine(goods, 0.5, 100)], { SalesOrderID, Pay, CardPay }))
  const first = await half(40, 10)
  expect(first).toMatchObject(saved)
  expect(await half(0.01, 49.99)).toMatchObject(byCard)
  expect(await half(0, 50)).toMatchObject(saved)
  expect(await api(
    'PUT', '/salesreturnorderinfo', createDocument([createLine(goods, 0.5, 100)], { OrderID: first.Data, Pay: 40.01, CardPay: 9.99 }),
  )).toMatchObject(byCard)
  expect(readBalances()).toEqual(before)
  // All that the card paid has been returned, so a return without its sale is accepted again.
  expect(await giveBack(10)).toMatchObject(saved)
})

test('after a sale was refunded in money, it can\'t be changed to a payment by card', async () => {
  const SalesOrderID = await sell(100, {})
  await add('/collectionorder', { CustomerID: customer, Pay: 100, SettleAccountID: cash })
  expect(await giveBack(100, { SalesOrderID })).toMatchObject(saved)
  const pay = (fields: object) => api('PUT', '/salesorderinfo', createDocument([createLine(goods, 1, 100)], { OrderID: SalesOrderID, ...fields }))
  expect(await pay({ CardPay: 100 })).toMatchObject({ ret: -1, Data: '该单据已有退货，请先删除退货单' })
  expect(await pay({ Desc: '自提' })).toEqual({ ret: 204 })
})
