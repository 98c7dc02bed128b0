import { test } from 'vitest'
import { addUser } from '#server/accounts/users.ts'
import { createStore } from '#server/stores/createStore.ts'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, db, signIn, StoreID, supplier, goods, cash } = await startFilledTestStore()

const order = { SupplierID: supplier, SettleAccountID: cash, TotalPrice: 40, TotalPriceFinal: 40, Pay: 40 }
const PurchaseOrderProducts = [createLine(goods, 10, 4)]
const purchase = (change = {}, lines = PurchaseOrderProducts) => () =>
  api('POST', '/purchaseorder', { PurchaseOrder: { ...order, ...change }, PurchaseOrderProducts: lines })
const returnToWalkIn = (Pay: number) => () =>
  api('POST', '/purchasereturnorder', { PurchaseOrder: { ...order, SupplierID: 1, Pay }, PurchaseOrderProducts })
const freight = (Pay: number) => () => api('POST', '/purchaseexpressfeepost', { SupplierID: supplier, SettleAccountID: cash, Pay })

/** A customer with its own store: there it sees the orders that this store reserves for it. */
const buyerOwner = addUser(db, { UserName: '赵老板' })
const buyerStoreID = createStore(db, buyerOwner, { ShopName: '街角茶馆' })
const buyer = signIn(buyerOwner, buyerStoreID)
await buyer('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })
const CustomerID = (await api('POST', '/customer', { Name: '街角茶馆', CustomerStoreID: buyerStoreID })).Data
const reserve = async (EarnestMoney: number) => (await api('POST', '/sales/reserveorder', {
  ReserveOrder: { CustomerID, EarnestMoney, SettleAccountID: cash }, ReserveOrderProducts: [createLine(goods, 10, 10)],
})).Data
const [delivered, waiting] = [await reserve(30), await reserve(0)]
await api('POST', '/salesorderinfo', {
  SalesOrder: { CustomerID, ReserveOrderID: delivered, TotalPriceFinal: 50 }, SaleOrderProducts: [createLine(goods, 5, 10)],
})
const callOff = (OrderID: unknown) => () => buyer('DELETE', `/sales/reserveorder/${OrderID}/${StoreID}`)

test.each<Refusal>([
  ['a purchase with a payment below 0', purchase({ Pay: -40 }), -1, '金额不能小于零', purchase()],
  ['a purchase of less than a ten-thousandth of a piece', purchase({}, [createLine(goods, 0.00001, 4)]), -1, '请先选择货品', purchase()],
  ['a return to the walk-in supplier for more money than it is worth', returnToWalkIn(50), -1, '零散供应商不能欠款', returnToWalkIn(40)],
  ['freight below 0', freight(-8), -1, '金额不能小于零', freight(8)],
  ['deleting an order that the supplier has delivered', callOff(delivered), -1, '该订单已发货，不能删除', callOff(waiting)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
