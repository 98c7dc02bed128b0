import { expect, test } from 'vitest'
import type { PurchaseOrderInfo } from '#model/purchase.ts'
import { calculateRefund } from '#model/returns.ts'
import type { SalesOrder, SalesOrderInfo } from '#model/sales.ts'
import { findMainWarehouseID } from '#server/ledger/documentReferences.ts'
import { balanceOf } from '#server/ledger/typedBalances.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const store = await startFilledTestStore()
const { api, db, StoreID, customer, supplier, goods, service, cash, readBalances } = store
const other = Number((await api('POST', '/customer', { Name: '李四' })).Data)
const yard = Number((await api('POST', '/warehouse', { WarehouseName: '后院仓', Status: 1 })).Data)

const line = (Amount: number, Price: number, more = {}) =>
  ({ ProductID: goods, Amount, Price, TotalPrice: Amount * Price, TotalPriceFinal: Amount * Price, ...more })
type Lines = ReturnType<typeof line>[]
const sumOf = (lines: Lines) => lines.reduce((sum, { TotalPrice }) => sum + TotalPrice, 0)

const sales = (SaleOrderProducts: Lines, fields: object) => ({
  SalesOrder: { CustomerID: customer, SettleAccountID: cash, TotalPriceFinal: sumOf(SaleOrderProducts), ...fields },
  SaleOrderProducts,
})
const purchases = (PurchaseOrderProducts: Lines, fields: object) => ({
  PurchaseOrder: { SupplierID: supplier, SettleAccountID: cash, TotalPriceFinal: sumOf(PurchaseOrderProducts), ...fields },
  PurchaseOrderProducts,
})

const sell = async (lines: Lines, fields = {}) => Number((await api('POST', '/salesorderinfo', sales(lines, fields))).Data)
const giveBack = (SalesOrderID: number, lines: Lines, fields = {}) =>
  api('POST', '/salesreturnorderinfo', sales(lines, { SalesOrderID, ...fields }))
const saleOf = async (OrderID: number) => (await api<SalesOrderInfo>('GET', `/salesorderinfo/${OrderID}`)).Data
const unpaid = async () =>
  (await api<SalesOrder[]>('POST', '/salesorder/list/customerarrearage', { CustomerID: customer }))
    .Data?.map(({ OrderID, TotalPriceFinal, Pay }) => [OrderID, TotalPriceFinal - Pay])

test('returns of a sale can\'t exceed what it sold, and reduce what a receipt asks for', async () => {
  const sale = await sell([line(5, 50), line(13, 10)], { Pay: 100 })
  const first = Number((await giveBack(sale, [line(1, 50)])).Data)
  expect([readBalances().customer, await unpaid()]).toEqual([230, [[sale, 230]]])
  expect((await saleOf(sale))?.Returnable).toMatchObject({
    Lines: [{ Price: 50, Amount: 4 }, { Price: 10, Amount: 13 }], TotalPriceFinal: 330, Pay: 100,
  })

  expect(await giveBack(sale, [line(18, 10)])).toMatchObject({ ret: -1, Data: '【茶杯】最多还能退:17' })
  expect(await giveBack(sale, [line(1, 10)], { CustomerID: other })).toMatchObject({ ret: -1, Data: '退货单属于原单据的客户或供应商，不能更换' })
  expect(await giveBack(99, [line(1, 10)])).toMatchObject({ ret: -1 })
  const edit = (lines: Lines, fields = {}) => api('PUT', '/salesreturnorderinfo', sales(lines, { OrderID: first, ...fields }))
  expect(await edit([line(19, 10)])).toMatchObject({ ret: -1, Data: '【茶杯】最多还能退:18' })

  const shrink = (Amount: number, fields = {}) => api('PUT', '/salesorderinfo', sales([line(Amount, 10)], { OrderID: sale, ...fields }))
  expect(await api('DELETE', '/salesorder', { SalesOrder: { OrderID: sale } })).toMatchObject({ ret: -1, Data: '该单据已有退货，请先删除退货单' })
  expect(await shrink(0.5)).toMatchObject({ ret: -1, Data: '【茶杯】已退货，数量不能少于:1' })
  expect(await shrink(13, { TotalPriceFinal: 49.99 })).toMatchObject({ ret: -1, Data: '该单据已有退货，请先删除退货单' })
  expect(await shrink(5, { CustomerID: other })).toMatchObject({ ret: -1, Data: '该单据已有退货，不能更换客户或供应商' })

  // The receipt settles the 230.00 that the first return has left unpaid. Another return follows, so 200.00 are unpaid after
  // the receipt is deleted.
  const receipt = await api('POST', '/collectionorder', { CustomerID: customer, Pay: 230, SettleAccountID: cash, SalesOrderIDs: `${sale}` })
  expect(receipt).toMatchObject({ ret: 201 })
  expect((await saleOf(sale))?.Returnable).toMatchObject({ TotalPriceFinal: 330, Pay: 330 })
  const paid = { ret: -1, Data: '原单据已结清，请先删除关联的收款单或付款单' }
  expect(await api('DELETE', '/salesreturnorderdelete', { SalesOrder: { OrderID: first } })).toMatchObject(paid)
  expect(await edit([line(1, 50)], { Pay: 1 })).toMatchObject(paid)
  const second = Number((await giveBack(sale, [line(3, 10)])).Data)
  await api('DELETE', `/collectionorder/${Number(receipt.Data)}`)
  expect([readBalances().customer, await unpaid()]).toEqual([200, [[sale, 200]]])
  for (const OrderID of [first, second]) {
    expect(await api('DELETE', '/salesreturnorderdelete', { SalesOrder: { OrderID } })).toEqual({ ret: 200 })
  }
  expect([readBalances().customer, await unpaid()]).toEqual([280, [[sale, 280]]])
  expect(await api('DELETE', '/salesorder', { SalesOrder: { OrderID: sale } })).toEqual({ ret: 200 })
})

test('an old sale whose price was reduced by the store\'s expense refunds only the reduced price', async () => {
  const before = readBalances()
  const lines = [line(10, 10)]
  const sale = await sell(lines, { SalesOtherExpend: 30 })
  db.run('update salesorder set ExpendTakenOff = 30 where OrderID = ?', sale)
  await api('PUT', '/salesorderinfo', sales(lines, { OrderID: sale, SalesOtherExpend: 30, Pay: 70 }))
  expect(readBalances()).toMatchObject({ customer: before.customer, cash: before.cash + 70 })
  expect(await giveBack(sale, lines, { Pay: 70 })).toMatchObject({ ret: -1, Data: '退货金额不能大于这些货品原来的成交金额' })
  expect((await giveBack(sale, [line(5, 10)], { Pay: 50 })).ret).toBe(201)
  expect((await giveBack(sale, [line(5, 10)], { TotalPriceFinal: 20, Pay: 20 })).ret).toBe(201)
  expect(readBalances()).toEqual(before)
})

test('a return that gave the customer credit can be edited and deleted even if the sale had been settled before the return', async () => {
  const before = readBalances().customer
  const sale = await sell([line(10, 10)], { Pay: 90 })
  const receipt = await api('POST', '/collectionorder', { CustomerID: customer, Pay: 10, SettleAccountID: cash, SalesOrderIDs: `${sale}` })
  const { Data: OrderID } = await giveBack(sale, [line(5, 10)])
  expect(readBalances().customer).toBe(before - 50)
  for (const [Amount, Pay, debt] of [[5, 50, 0], [3, 0, -30]] as const) {
    expect(await api('PUT', '/salesreturnorderinfo', sales([line(Amount, 10)], { OrderID, SalesOrderID: sale, Pay }))).toEqual({ ret: 204 })
    expect(readBalances().customer).toBe(before + debt)
  }
  expect(await api('DELETE', '/salesreturnorderdelete', { SalesOrder: { OrderID } })).toEqual({ ret: 200 })
  await api('DELETE', `/collectionorder/${Number(receipt.Data)}`)
  await api('DELETE', '/salesorder', { SalesOrder: { OrderID: sale } })
})

test('a return gives back to card and points at most what they paid, and takes back earned points', async () => {
  const before = readBalances()
  await api('PUT', '/customer/member/setting', {
    ISPoint: true, ISDiscount: true, Point: 1, PointPay: 2, PointMax: 5000,
    DiscountLevel1: 10, DiscountLevel2: 10, DiscountLevel3: 10,
  })
  const sale = await sell([line(10, 10)], { CardPay: 30, PointPay: 40, PointTransPrice: 20, Pay: 50, Point: 60 })
  await api('PUT', '/customer/member/setting', { ISPoint: false, PointPay: 9 })
  const { Point } = (await saleOf(sale))?.SalesOrder ?? { Point: 0 }
  const paid = { CardPay: 30, PointPay: 40, PointTransPrice: 20, Pay: 50, Point }
  for (const more of [{ CardPay: 30.01 }, { PointPay: 41 }, { PointTransPrice: 10, PointPay: 21 }]) {
    expect(await giveBack(sale, [line(10, 10)], { ...paid, ...more })).toMatchObject({ ret: -1, Data: '退回会员卡和积分的金额不能大于其支付的金额' })
  }
  expect(await giveBack(sale, [line(10, 10)], { ...paid, Point: Point + 1 })).toMatchObject({ ret: -1, Data: '扣回积分不能大于该单获得的积分' })
  expect(await giveBack(sale, [line(10, 10)], paid)).toMatchObject({ ret: 201 })
  expect(readBalances()).toEqual(before)
})

test('after all points used for a sale were given back, its other products are refunded in money', async () => {
  await api('PUT', '/customer/member/setting', { ISPoint: true, PointPay: 1, PointMax: 5000 })
  const before = readBalances()
  const lines = [line(1, 9.55), line(1, 10.45, { ProductID: service })]
  const sale = await sell(lines, { PointPay: 10, PointTransPrice: 10, Pay: 10 })
  const paidBack = []
  for (const each of lines) {
    const { Returnable } = await saleOf(sale) ?? {}
    const back = Returnable && calculateRefund(Returnable, each.TotalPriceFinal)
    paidBack.push([back?.PointPay, back?.Pay])
    expect(await giveBack(sale, [each], back)).toMatchObject({ ret: 201 })
  }
  expect(paidBack).toEqual([[10, 0], [0, 10]])
  expect(readBalances()).toEqual(before)
})

test('a return can\'t be worth more than its products were sold for, nor refund more than it is worth', async () => {
  const [hammer, saw] = [line(1, 10), line(1, 100, { ProductID: service })]
  const sale = await sell([hammer, saw], { TotalPriceFinal: 99, Pay: 99 })
  const tooMuch = { ret: -1, Data: '退货金额不能大于这些货品原来的成交金额' }
  const tooMuchPaid = { ret: -1, Data: '退回的金额不能大于退货金额' }
  expect(await giveBack(sale, [hammer], { TotalPriceFinal: 9.01 })).toMatchObject(tooMuch)
  expect(await giveBack(sale, [hammer], { TotalPriceFinal: 9, Pay: 9.01 })).toMatchObject(tooMuchPaid)
  const returned = await giveBack(sale, [saw], { TotalPriceFinal: 90, Pay: 90 })
  expect(returned).toMatchObject({ ret: 201 })
  const edit = (fields: object, lines = [saw]) => api('PUT', '/salesreturnorderinfo', sales(lines, { OrderID: returned.Data, ...fields }))
  expect(await edit({ TotalPriceFinal: 90, Pay: 90 }, [hammer])).toMatchObject(tooMuch)

  // An old return with amounts above the limit keeps them when it is edited, but they can't be raised.
  db.update('salesreturnorder', { TotalPriceFinal: 500, Pay: 510 }, { StoreID, OrderID: Number(returned.Data) })
  expect(await edit({ TotalPriceFinal: 500, Pay: 510, Desc: '退' })).toEqual({ ret: 204 })
  expect(await edit({ TotalPriceFinal: 500, Pay: 511 })).toMatchObject(tooMuchPaid)
  expect(await edit({ TotalPriceFinal: 400, Pay: 400 })).toEqual({ ret: 204 })
  expect(await edit({ TotalPriceFinal: 401, Pay: 400 })).toMatchObject(tooMuch)
  expect(await edit({ TotalPriceFinal: 90, Pay: 90 })).toEqual({ ret: 204 })
  expect(await giveBack(sale, [hammer], { TotalPriceFinal: 9, Pay: 9 })).toMatchObject({ ret: 201 })
})

test('a return by a walk-in customer can\'t refund more than it is worth', async () => {
  const back = (Pay: number, fields = {}) => [sales([line(1, 10)], { CustomerID: 1, Pay, ...fields })] as const
  expect(await api('POST', '/salesreturnorderinfo', ...back(10.01))).toMatchObject({ ret: -1, Data: '零售客户/批发客户不能欠款' })
  const { Data: OrderID } = await api('POST', '/salesreturnorderinfo', ...back(4))
  expect(await api('PUT', '/salesreturnorderinfo', ...back(11, { OrderID }))).toMatchObject({ ret: -1 })
  expect(await api('PUT', '/salesreturnorderinfo', ...back(5, { OrderID }))).toEqual({ ret: 204 })
})

test('returned products go back to the warehouse of their sale, and to a supplier only as many as are in stock', async () => {
  const stockIn = (WarehouseID: number) => balanceOf({ db, StoreID }, 'stock', goods, WarehouseID)
  const main = stockIn(findMainWarehouseID(db, StoreID))
  const purchase = Number((await api('POST', '/purchaseorder', purchases([line(30, 2)], { WarehouseID: yard, Pay: 10 }))).Data)
  const sale = await sell([line(28, 10)], { WarehouseID: yard, Pay: 280 })
  expect(await giveBack(sale, [line(1, 10)], { Pay: 10 })).toMatchObject({ ret: 201 })
  expect([stockIn(yard), stockIn(findMainWarehouseID(db, StoreID))]).toEqual([3, main])

  const send = (Amount: number, fields = {}) => purchases([line(Amount, 2)], { PurchaseOrderID: purchase, ...fields })
  expect(await api('POST', '/purchasereturnorder', send(4))).toMatchObject({ ret: -1, Data: '【茶杯】库存数量不足，当前库存为:3' })
  expect(await api('POST', '/purchasereturnorder', send(3, { Pay: 6.01 }))).toMatchObject({ ret: -1, Data: '退回的金额不能大于退货金额' })
  const { Data: OrderID } = await api('POST', '/purchasereturnorder', send(3))
  await sell([line(1, 10)], { Pay: 10 })
  expect(await api('PUT', '/purchasereturnorder', send(2, { OrderID, WarehouseID: yard }))).toEqual({ ret: 204 })
  expect(stockIn(yard)).toBe(1)
  expect((await api<PurchaseOrderInfo>('GET', `/purchasereturnorderinfo/${Number(OrderID)}`)).Data).toMatchObject({
    PurchaseOrder: { PurchaseOrderID: purchase, WarehouseID: yard },
    Returnable: { Lines: [{ Amount: 30 }] },
  })
  // Bought for 60.00, paid 10.00, returned for 4.00: `Pay` includes the return.
  expect(await api('POST', '/purchaseorder/supplierdebt/orderlist', { ID: supplier }))
    .toMatchObject({ Data: [{ TotalPriceFinal: 60, Pay: 14 }] })
})

test('a purchase on its way can\'t be returned, and a purchase with returns can\'t be set back to "on its way"', async () => {
  const before = readBalances().stock
  const { Data: OrderID } = await api('POST', '/purchaseorder', purchases([line(3, 2)], { IsArrival: 0 }))
  const giveBack = () => api('POST', '/purchasereturnorder', purchases([line(2, 2)], { PurchaseOrderID: OrderID }))
  const arrive = (IsArrival: 0 | 1) => api('PUT', '/purchaseorder', purchases([line(3, 2)], { OrderID, IsArrival }))
  expect(await giveBack()).toMatchObject({ ret: -1, Data: '货品还没有到货，不能退货，请修改或删除该采购单' })
  expect(await arrive(1)).toEqual({ ret: 204 })
  expect(await arrive(0)).toEqual({ ret: 204 })
  expect(await arrive(1)).toEqual({ ret: 204 })
  expect(await giveBack()).toMatchObject({ ret: 201 })
  expect(await arrive(0)).toMatchObject({ ret: -1, Data: '该单据已有退货，请先删除退货单' })
  expect(readBalances().stock).toBe(before + 1)
})
