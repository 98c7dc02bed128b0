import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PurchaseOrder, PurchaseOrderInfo } from '#model/purchase.ts'
import type { ReserveOrderInfo } from '#model/reserve.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { createProof } from '#server/accounts/verificationCodes.ts'
import { digestOf } from '#server/accounts/passwords.ts'
import { addUser } from '#server/accounts/users.ts'
import { linkSuppliersToUserByPhone } from '#server/parties/suppliers.ts'
import { stamp } from '#server/requests/fields.ts'
import { createStore } from '#server/stores/createStore.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

beforeEach(() => { vi.useFakeTimers({ toFake: ['Date'], now: new Date('2024-05-06T10:00:00') }) })
afterEach(() => { vi.useRealTimers() })

const nextMinute = () => vi.setSystemTime(Date.now() + 60_000)

const openLinkedStores = async () => {
  const { api, call, db, signIn, StoreID: seller, goods, cash } = await startFilledTestStore()
  const buyerOwner = addUser(db, { UserName: '赵老板', Mobile: '13900000001' })
  const buyer = createStore(db, buyerOwner, { ShopName: '街角茶馆' })
  const buy = signIn(buyerOwner, buyer)
  const customer = (await api('POST', '/customer', { Name: '街角茶馆', CustomerStoreID: buyer })).Data
  const reserve = async (ProductID: number | undefined, Amount: number, Price: number, EarnestMoney = 0, Spec?: string) =>
    (await api<number>('POST', '/sales/reserveorder', {
      ReserveOrder: {
        CustomerID: customer, EarnestMoney, SettleAccountID: cash, TotalPriceFinal: Amount * Price,
        OrderDate: '2024-05-01 10:00:00', DeliveryDate: '2024-05-03 10:00:00',
      },
      ReserveOrderProducts: [{ ProductID, Amount, Price, TotalPrice: Amount * Price, Spec }],
    })).Data ?? 0
  /** Delivers a part of a reservation. With a `rate` of 0.9, the customer pays 90%. */
  const deliver = async (ReserveOrderID: number, Amount: number, Price: number, Pay: number, rate = 1, more = {}) =>
    (await api<number>('POST', '/salesorderinfo', {
      SalesOrder: {
        CustomerID: customer, ReserveOrderID, SettleAccountID: cash, Pay, OrderDate: '2024-05-06 09:00:00',
        TotalPrice: Amount * Price, TotalPriceFinal: Amount * Price * rate, ...more,
      },
      SaleOrderProducts: [{ ProductID: goods, Amount, Price, TotalPrice: Amount * Price, TotalPriceFinal: Amount * Price * rate }],
      SalesOtherIncomeExpend: null,
    })).Data ?? 0
  const listed = async (asked = {}) => (await buy<PurchaseOrder[]>('POST', '/purchaseordersbypagedate/0', {
    IsArrival: -1, Page: 1, PageSize: 20, ...asked,
  })).Data?.map(({ OrderID, StoreID, SupplierName, TotalPriceFinal, IsReserveOrder }) => ({
    OrderID, StoreID, SupplierName, TotalPriceFinal, IsReserveOrder,
  }))
  const takeIn = (OrderID: number, Version = 0) => buy<number>('POST', '/salesreserveordertopurchaseorder', {
    ReserveOrder: { OrderID, StoreID: seller, Version },
  })
  const balances = () => db.all(
    'select Account, ItemID, Units / 10000 as Amount from balance where StoreID = ? and Units <> 0 order by Account, ItemID',
    buyer,
  )
  const sellerOwner = db.get<{ Creator: number }>('select Creator from store where StoreID = ?', seller)?.Creator ?? 0
  return { api, buy, call, signIn, db, seller, sellerOwner, buyer, customer, goods, reserve, deliver, listed, takeIn, balances }
}

test('the purchase list of a customer\'s store shows a reservation made by the supplier\'s store until it is copied into a purchase', async () => {
  const { api, buy, db, seller, sellerOwner, buyer, goods, reserve, listed, takeIn, balances } = await openLinkedStores()
  // This supplier has the name of the other store, but another phone number. So that store's reservation isn't listed as a purchase.
  const supplier = (await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000009' })).Data
  await reserve(goods, 10, 10, 30)
  expect(await listed()).toEqual([])
  nextMinute()
  await buy('PUT', '/supplier', { SupplierID: supplier, SupplierName: '晨光百货', Mobile: '13800000001' })
  expect(await listed()).toEqual([])
  const order = await reserve(goods, 10, 10, 30)
  expect(await listed()).toEqual([{ OrderID: order, StoreID: seller, SupplierName: '晨光百货', TotalPriceFinal: 100, IsReserveOrder: 1 }])
  expect(await listed({ IsArrival: 1 })).toEqual([])
  // A delivery that is planned for a later day is listed under today.
  const today = stamp(new Date()).slice(0, 10)
  expect(await listed({ StartDate: today, EndDate: today })).toEqual([])
  db.update('reserveorder', { DeliveryDate: '2999-05-03T10:00:00' }, { StoreID: seller })
  expect(await listed({ StartDate: today, EndDate: today })).toMatchObject([{ OrderID: order, StoreID: seller }])
  db.update('store', { Status: 0 }, { StoreID: seller })
  expect([
    await listed(),
    (await takeIn(order)).ret,
    (await buy('DELETE', `/sales/reserveorder/${order}/${seller}`)).ret,
  ]).toEqual([[], -1, -1])
  db.update('store', { Status: 1 }, { StoreID: seller })

  expect(await takeIn(order)).toMatchObject({ ret: -1, Text: '本店还没有货品“{}”（规格：{}，单位：{}），请先新建', Values: ['茶杯', '-', '-'] })
  const own = (await buy('POST', '/product', { ProductName: '茶杯' })).Data
  expect(await buy('DELETE', `/sales/reserveorder/${order}/${seller}`)).toMatchObject({ ret: -1, Data: '该订单已付订金，请联系供应商取消' })
  expect([await takeIn(order), await takeIn(order)]).toMatchObject([{ ret: 201, Data: 1 }, { ret: -1 }])
  expect(await listed()).toEqual([{ OrderID: 1, StoreID: buyer, SupplierName: '晨光百货', TotalPriceFinal: 100, IsReserveOrder: 0 }])
  expect(balances()).toMatchObject([
    { Account: 'account', Amount: -30 },
    { Account: 'stock', ItemID: own, Amount: 10 },
    { Account: 'supplier', ItemID: supplier, Amount: 70 },
  ])

  // The supplier's own store is still recognised after its owner's phone number has changed.
  linkSuppliersToUserByPhone({ db, UserID: sellerOwner })
  db.update('user', { Mobile: '13800000088' }, { UserID: sellerOwner })

  // The customer has booked the whole order as a purchase, so the supplier can neither change nor delete it.
  const stored = (await api<ReserveOrderInfo>('GET', `/sales/reserveorder/${order}`)).Data
  expect(await api('POST', '/sales/reserveorder/v2', {
    ...stored, ReserveOrder: { ...stored?.ReserveOrder, EarnestMoney: 0, IsUpdate: 1 },
  })).toMatchObject({ ret: -1, Data: taken })
  expect(await api('DELETE', `/sales/reserveorder/${order}`)).toMatchObject({ ret: -1, Data: taken })

  // After the purchase is deleted, the reservation is listed again.
  expect(await buy('DELETE', '/purchaseorder', { PurchaseOrder: { OrderID: 1 } })).toMatchObject({ ret: 200 })
  expect(await listed()).toMatchObject([{ StoreID: seller, IsReserveOrder: 1 }])
  expect((await takeIn(order)).ret).toBe(201)

  // After the customer has erased their store's data, the supplier can delete the order.
  createProof({ db }, '13900000001', 'account')
  expect((await buy('DELETE', `/store/data/clear/${buyer}`)).ret).toBe(200)
  expect((await api('DELETE', `/sales/reserveorder/${order}`)).ret).toBe(200)
})

test(
  'reservations from before the stores were linked, or before the customer erased their data, can\'t be copied into a purchase',
  async () => {
    const { api, buy, db, buyer, customer, goods, reserve, deliver, listed, takeIn } = await openLinkedStores()
    const addSupplier = () => buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })
    const link = async (CustomerStoreID: number) => api('PUT', '/customer', { CustomerID: customer, Name: '街角茶馆', CustomerStoreID })
    const offered = async () => (await listed())?.map(({ OrderID }) => OrderID)
    const early = await reserve(goods, 10, 5)
    nextMinute()
    await addSupplier()
    await deliver(early, 10, 5, 0)
    expect([await offered(), (await takeIn(early)).ret]).toEqual([[], -1])

    const first = await reserve(goods, 10, 5)
    // Removing the store from the customer's record and adding it again changes nothing, even for what was reserved in between.
    await link(0)
    nextMinute()
    const between = await reserve(goods, 10, 5)
    expect(await offered()).toEqual([])
    nextMinute()
    await link(buyer)
    expect(await offered()).toEqual([between, first])

    createProof({ db }, '13900000001', 'account')
    nextMinute()
    expect((await buy('DELETE', `/store/data/clear/${buyer}`)).ret).toBe(200)
    await addSupplier()
    expect(await offered()).toEqual([])
    const next = await reserve(goods, 10, 5)
    expect(await offered()).toEqual([next])
  },
)

test('a delivery can be deleted only after the customer\'s store has deleted its purchase, not when another store has', async () => {
  const { api, buy, signIn, db, customer, goods, reserve, deliver, takeIn } = await openLinkedStores()
  await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })
  await buy('POST', '/product', { ProductName: '茶杯' })
  const sale = await deliver(await reserve(goods, 10, 5), 10, 5, 0)
  expect((await takeIn(1)).ret).toBe(201)
  const remove = async () => (await api('DELETE', '/salesorder', { SalesOrder: { OrderID: sale } })).ret
  // The customer's record is linked to another store, which then deletes a purchase with the same number. The delivery still
  // can't be deleted, since the first store has it in a purchase.
  const other = addUser(db, { UserName: '钱老板', Mobile: '13900000002' })
  const stranger = createStore(db, other, { ShopName: '别家' })
  const elsewhere = signIn(other, stranger)
  await api('PUT', '/customer', { CustomerID: customer, Name: '街角茶馆', CustomerStoreID: stranger })
  const own = (await elsewhere<number>('POST', '/product', { ProductName: '茶杯' })).Data
  await elsewhere('POST', '/purchaseorder', { PurchaseOrder: { SupplierID: 1 }, PurchaseOrderProducts: [createLine(own ?? 0, 1, 0)] })
  expect(await elsewhere('DELETE', '/purchaseorder', { PurchaseOrder: { OrderID: 1 } })).toMatchObject({ ret: 200 })
  expect(await remove()).toBe(-1)
  expect(await buy('DELETE', '/purchaseorder', { PurchaseOrder: { OrderID: 1 } })).toMatchObject({ ret: 200 })
  expect(await remove()).toBe(200)
})

test('a reservation that a supplier saves for another store is listed there only if the supplier\'s phone number was proved before', async () => {
  const { api, buy, call, db, seller, goods, reserve, listed, signIn } = await openLinkedStores()
  await buy('POST', '/supplier', { SupplierName: '瓷厂', Mobile: '13900000005' })
  // The phone number belongs to an invited employee, who hasn't proved it, and becomes the owner of the supplier's store.
  await api('POST', '/v1/storeuser/invitev1', { Status: 1, Password: 'abc123', RoleID: 4, UserName: '瓷厂', Mobile: '13900000005' })
  const { UserID = 0 } = db.get<{ UserID: number }>("select UserID from user where Mobile = '13900000005'") ?? {}
  db.update('store', { Creator: UserID }, { StoreID: seller })
  await reserve(goods, 10, 900)
  expect(await listed()).toEqual([])
  // Changing to another number and proving that one doesn't prove the first number, which the customer's store has for this supplier.
  const own = signIn(UserID, seller)
  const change = async (NewMobile: string) => (await own('PUT', '/user/mobile', {
    Guid: createProof({ db }, NewMobile, 'changeNumber'), NewMobile, Password: digestOf('abc123'),
  })).ret
  expect([await change('13900000006'), await listed()]).toEqual([204, []])

  db.update('user', { Mobile: '13900000005', IsProved: 0 }, { UserID })
  const reset = { GUID: createProof({ db }, '13900000005', 'account'), Mobile: '13900000005', Password: digestOf('own123') }
  // What was reserved before the phone number was proved may come from a stranger.
  db.update('reserveorder', { Created: '2024-05-06T09:00:00' }, { StoreID: seller })
  expect([(await call('', 'PUT', '/user/password/reset', reset)).ret, await listed()]).toEqual([204, []])
  await reserve(goods, 10, 800)
  expect(await listed()).toMatchObject([{ SupplierName: '瓷厂', TotalPriceFinal: 8000 }])
})

const taken = '客户已将该订单转为采购单，不能修改或删除'

test('each delivery of a supplier\'s store is copied into a purchase once, with its products, discount rate and payment', async () => {
  const { api, buy, seller, goods, reserve, deliver, listed, takeIn, balances } = await openLinkedStores()
  const supplier = (await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })).Data
  const own = (await buy('POST', '/product', { ProductName: '茶杯' })).Data
  const order = await reserve(goods, 10, 40, 100)
  const shown = async () => (await buy<ReserveOrderInfo>('GET', `/sales/reserveorder/${order}/${seller}`)).Data
  const before = await shown()
  const sale = await deliver(order, 8, 40, 150, 0.9)
  expect((await takeIn(order, before?.ReserveOrder.Version)).ret).toBe(-409)
  expect(await shown()).toMatchObject({
    ReserveOrder: { TotalPriceFinal: 288, EarnestMoney: 250, OrderDate: '2024-05-06T09:00:00' },
    ReserveOrderProducts: [{ Amount: 8, Price: 40 }],
  })
  expect(await listed()).toMatchObject([{ TotalPriceFinal: 288, IsReserveOrder: 1 }])
  const { ret, Data: purchase } = await takeIn(order)
  expect(ret).toBe(201)
  expect(balances()).toMatchObject([
    { Account: 'account', Amount: -250 },
    { Account: 'stock', ItemID: own, Amount: 8 },
    { Account: 'supplier', ItemID: supplier, Amount: 38 },
  ])

  // The other two pieces stay in the list until they are delivered.
  expect(await listed()).toMatchObject([{ IsReserveOrder: 0 }, { TotalPriceFinal: 80, IsReserveOrder: 1 }])
  expect(await takeIn(order)).toMatchObject({ ret: -1, Data: '供应商还没有发货，发货后才能入库' })
  const remove = () => api('DELETE', '/salesorder', { SalesOrder: { OrderID: sale } })
  expect(await remove()).toMatchObject({ ret: -1, Data: '客户已将该单据转为采购单，不能删除' })

  // The supplier can't change what the customer has copied into a purchase, but can correct everything else.
  const saved = (await api<SalesOrderInfo>('GET', `/salesorderinfo/${sale}`)).Data
  const [line] = saved?.SaleOrderProducts ?? []
  const correct = (changes: object, lineChanges = {}) => api('PUT', '/salesorderinfo', {
    ...saved, SalesOrder: { ...saved?.SalesOrder, Version: 0, ...changes }, SaleOrderProducts: [{ ...line, ...lineChanges }],
  })
  const kept = { ret: -1, Data: '客户已将该单据转为采购单，客户、货品和付款不能再修改，货品退回请开退货单' }
  expect(await correct({}, { Amount: 7 })).toMatchObject(kept)
  expect(await correct({}, { Price: 39 })).toMatchObject(kept)
  expect(await correct({ CustomerID: 1 })).toMatchObject(kept)
  expect(await correct({ TotalPriceFinal: 280 })).toMatchObject(kept)
  expect(await correct({ Pay: 188 })).toMatchObject(kept)
  expect(await correct({ Desc: '放门口', OrderDate: '2024-05-05 09:00:00' }, { Desc: '蓝色' })).toMatchObject({ ret: 204 })

  await deliver(order, 2, 40, 80)
  expect((await takeIn(order)).ret).toBe(201)
  expect(await listed()).toMatchObject([{ TotalPriceFinal: 80, IsReserveOrder: 0 }, { TotalPriceFinal: 288, IsReserveOrder: 0 }])

  expect((await buy('DELETE', '/purchaseorder', { PurchaseOrder: { OrderID: purchase } })).ret).toBe(200)
  expect(await listed()).toMatchObject([{ IsReserveOrder: 0 }, { TotalPriceFinal: 288, IsReserveOrder: 1 }])
  expect((await correct({}, { Amount: 7 })).ret).toBe(204)
  expect((await remove()).ret).toBe(200)
})

test('a delivery is copied into a purchase without its returned products, and their return can\'t be changed afterwards', async () => {
  const { api, buy, seller, customer, goods, reserve, deliver, listed, takeIn, balances } = await openLinkedStores()
  const supplier = (await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })).Data
  const own = (await buy('POST', '/product', { ProductName: '茶杯' })).Data
  const order = await reserve(goods, 10, 5)
  const sale = await deliver(order, 10, 5, 20)
  const version = async () => (await buy<ReserveOrderInfo>('GET', `/sales/reserveorder/${order}/${seller}`)).Data?.ReserveOrder.Version
  const seen = await version()
  const giveBack = (Amount: number, more = {}) => ({
    SalesOrder: { CustomerID: customer, SalesOrderID: sale, TotalPriceFinal: Amount * 5, ...more },
    SaleOrderProducts: [createLine(goods, Amount, 5)],
  })
  const returned = (await api('POST', '/salesreturnorderinfo', giveBack(3))).Data
  expect((await takeIn(order, seen)).ret).toBe(-409)
  expect((await takeIn(order, await version())).ret).toBe(201)
  expect(balances()).toMatchObject([
    { Account: 'account', Amount: -20 },
    { Account: 'stock', ItemID: own, Amount: 7 },
    { Account: 'supplier', ItemID: supplier, Amount: 15 },
  ])

  const refused = { ret: -1, Data: '客户的采购单已扣除该退货，客户、货品和金额不能再修改，也不能删除' }
  const remove = () => api('DELETE', '/salesreturnorderdelete', { SalesOrder: { OrderID: returned } })
  expect([await remove(), await api('PUT', '/salesreturnorderinfo', giveBack(2, { OrderID: returned }))]).toMatchObject([refused, refused])
  expect(await api('PUT', '/salesreturnorderinfo', giveBack(3, { OrderID: returned, Desc: '碎了' }))).toMatchObject({ ret: 204 })
  expect((await buy('DELETE', '/purchaseorder', { PurchaseOrder: { OrderID: 1 } })).ret).toBe(200)
  expect((await remove()).ret).toBe(200)
  expect(await listed()).toMatchObject([{ TotalPriceFinal: 50 }])
  // After all products are returned, there is nothing left to copy into a purchase.
  await api('POST', '/salesreturnorderinfo', giveBack(10))
  expect(await listed()).toEqual([])
})

test('freight from a supplier\'s store adds to the debt, but not to the cost of the products', async () => {
  const { buy, goods, reserve, deliver, takeIn, balances } = await openLinkedStores()
  const supplier = (await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })).Data
  const own = (await buy<number>('POST', '/product', { ProductName: '茶杯' })).Data ?? 0
  const order = await reserve(goods, 10, 6)
  await deliver(order, 10, 6, 0, 1, { SalesOtherIncome: 12 })
  const purchases = async () => (await buy<PurchaseOrder[]>('POST', '/purchaseordersbypagedate/0', { IsArrival: -1 }))
  const figures = { Data: [{ TotalPriceFinal: 60, SalesOtherIncome: 12, Pay: 0 }], Sum: 72 }
  expect(await purchases()).toMatchObject(figures)
  expect((await takeIn(order)).ret).toBe(201)
  expect(await purchases()).toMatchObject(figures)
  expect(await buy('GET', `/product/${own}`)).toMatchObject({ Data: { UnitCost: 6 } })

  // An older release of the app doesn't send the freight. Its edit keeps the freight.
  const edit = (Amount: number) => buy('PUT', '/purchaseorder', {
    PurchaseOrder: { OrderID: 1, SupplierID: supplier, TotalPriceFinal: Amount * 6 },
    PurchaseOrderProducts: [createLine(own, Amount, 6)],
  })
  expect((await edit(9)).ret).toBe(204)
  expect(balances()).toMatchObject([{ Account: 'stock' }, { Account: 'supplier', Amount: 66 }])
  expect(await buy('POST', '/purchasereturnorder', {
    PurchaseOrder: { SupplierID: supplier, PurchaseOrderID: 1, TotalPriceFinal: 7.2 },
    PurchaseOrderProducts: [createLine(own, 1, 6)],
  })).toMatchObject({ ret: -1 })
  expect(await buy('POST', '/purchasereturnorder', {
    PurchaseOrder: { SupplierID: supplier, PurchaseOrderID: 1, TotalPriceFinal: 6 },
    PurchaseOrderProducts: [createLine(own, 1, 6)],
  })).toMatchObject({ ret: 201 })
  const unpaid = (await buy<PurchaseOrder[]>('POST', '/purchaseorder/supplierdebt/orderlist', { ID: supplier })).Data
  expect(unpaid).toMatchObject([{ TotalPriceFinal: 66, Pay: 6 }])
  const { Data: accounts } = await buy<{ SettleAccountID: number }[]>('GET', '/settleaccounts')
  expect(await buy('POST', '/paymentorder', {
    SupplierID: supplier, Pay: 60, SettleAccountID: accounts?.[0]?.SettleAccountID, PurchaseOrderIDs: '1',
  })).toMatchObject({ ret: 201 })
})

test.each([
  ['an older release, the freight stays paid', 72, { Pay: 54 }, 66],
  ['an older release, a partial payment stays the same', 30, { Pay: 30 }, 30],
  ['the current release, the payment is saved as it was sent', 72, { Pay: 54, SalesOtherIncome: 12 }, 54],
])('if a purchase with freight is edited to fewer products on a phone with %s', async (_, paid, sent, Pay) => {
  const { buy, goods, reserve, deliver, takeIn } = await openLinkedStores()
  const SupplierID = (await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })).Data
  const own = (await buy<number>('POST', '/product', { ProductName: '茶杯' })).Data ?? 0
  await deliver(await reserve(goods, 10, 6), 10, 6, paid, 1, { SalesOtherIncome: 12 })
  await takeIn(1)
  const { SettleAccountID } = (await buy<PurchaseOrderInfo>('GET', '/purchaseorderinfo/1')).Data?.PurchaseOrder ?? {}
  expect((await buy('PUT', '/purchaseorder', {
    PurchaseOrder: { OrderID: 1, SupplierID, SettleAccountID, TotalPriceFinal: 54, ...sent },
    PurchaseOrderProducts: [createLine(own, 9, 6)],
  })).ret).toBe(204)
  expect((await buy<PurchaseOrderInfo>('GET', '/purchaseorderinfo/1')).Data?.PurchaseOrder).toMatchObject({ SalesOtherIncome: 12, Pay })
})

test('a supplier\'s delivery is copied into one purchase even if the form is sent twice; products delivered later get another one', async () => {
  const { buy, seller, goods, reserve, deliver, takeIn, balances } = await openLinkedStores()
  await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })
  await buy('POST', '/product', { ProductName: '茶杯' })
  const order = await reserve(goods, 10, 5)
  const take = async () => {
    const { Version } = (await buy<ReserveOrderInfo>('GET', `/sales/reserveorder/${order}/${seller}`)).Data?.ReserveOrder ?? {}
    const send = () => buy<number>('POST', '/salesreserveordertopurchaseorder', {
      RequestID: 'one form', ReserveOrder: { OrderID: order, StoreID: seller, Version },
    })
    return [(await send()).Data, (await send()).Data]
  }
  await deliver(order, 2, 5, 0)
  expect(await take()).toEqual([1, 1])
  await deliver(order, 3, 5, 0)
  expect(await take()).toEqual([2, 2])
  expect(balances()).toMatchObject([{ Account: 'stock', Amount: 5 }, { Account: 'supplier', Amount: 25 }])
  expect((await takeIn(order)).ret).toBe(-1)
})

test.each([
  ['of the last delivery', ['2024-05-04', '2024-04-30'], '2024-05-04'],
  ['of today if the delivery has a later date', ['2024-05-09'], '2024-05-06'],
  ['of today if nothing was delivered yet', [], '2024-05-06'],
])('a purchase from a supplier\'s reservation has the date %s', async (_, days, day) => {
  const { buy, seller, goods, reserve, deliver, takeIn } = await openLinkedStores()
  await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })
  await buy('POST', '/product', { ProductName: '茶杯' })
  const order = await reserve(goods, 10, 5)
  for (const OrderDate of days) await deliver(order, 1, 5, 0, 1, { OrderDate })
  expect((await buy<ReserveOrderInfo>('GET', `/sales/reserveorder/${order}/${seller}`)).Data?.ReserveOrder.OrderDate.slice(0, 10)).toBe(day)
  await takeIn(order)
  expect((await buy<PurchaseOrderInfo>('GET', '/purchaseorderinfo/1')).Data?.PurchaseOrder.OrderDate).toBe(`${day}T10:00:00`)
})

test('products of two deliveries with different discounts can each be returned at their own price', async () => {
  const { buy, goods, reserve, deliver, takeIn } = await openLinkedStores()
  const SupplierID = (await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })).Data
  const own = (await buy<number>('POST', '/product', { ProductName: '茶杯' })).Data ?? 0
  const order = await reserve(goods, 10, 6.2)
  await deliver(order, 4, 6.2, 0, 0.95)
  await deliver(order, 4, 6.2, 0)
  await takeIn(order)
  expect((await buy<PurchaseOrderInfo>('GET', '/purchaseorderinfo/1')).Data).toMatchObject({
    PurchaseOrder: { TotalPriceFinal: 48.36 },
    PurchaseOrderProducts: [{ Price: 5.89 }, { Price: 6.2 }],
  })
  expect(await buy('POST', '/purchasereturnorder', {
    PurchaseOrder: { SupplierID, PurchaseOrderID: 1, TotalPriceFinal: 6.2 },
    PurchaseOrderProducts: [createLine(own, 1, 6.2)],
  })).toMatchObject({ ret: 201 })
})

test('a supplier\'s product matches this store\'s copy of it, or one with the same bar code or name, if size and unit are equal', async () => {
  const { api, buy, db, buyer, reserve, takeIn } = await openLinkedStores()
  await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000001' })
  const add = async (as: typeof api, goods: object) =>
    (await as<number>('POST', '/product', { ProductName: '花生油', Status: 1, ...goods })).Data ?? 0
  const small = await add(api, { Spec: '1.8L', BarCode: '6901', UnitID: 1 })
  const unit = db.get<{ UnitID: number }>("select UnitID from unit where StoreID = ? and UnitName = '个'", buyer)?.UnitID
  const box = db.get<{ UnitID: number }>("select UnitID from unit where StoreID = ? and UnitName = '箱'", buyer)?.UnitID
  await add(buy, { Spec: '5L', UnitID: unit })
  const boxed = await add(buy, { ProductName: '鲁花', Spec: '1.8L', BarCode: '6901', UnitID: box })
  const first = await reserve(small, 10, 38)
  // The bar code fits, but the unit differs. The refusal doesn't suggest adding the product, which would then exist twice.
  const differs = { ret: -1, Text: expect.stringContaining('规格或单位不同'), Values: ['花生油', '1.8L', '个'] }
  expect(await takeIn(first)).toMatchObject({ ...differs, Goods: [{ ProductID: boxed, UnitName: '箱' }] })
  await buy('DELETE', `/product/${boxed}`)
  await add(buy, { Spec: '2L', UnitID: unit })
  // If only the name fits, it may be another product, so the refusal suggests adding it.
  expect(await takeIn(first)).toMatchObject({
    ...differs, Text: expect.stringContaining('不是同一种货品请新增'), Goods: [{ Spec: '5L' }, { Spec: '2L' }],
  })
  const [named, alike] = [await add(buy, { Spec: '1.8L', UnitID: unit }), await add(buy, { ProductName: '花生油', UnitID: unit })]
  expect(await takeIn(first)).toMatchObject({
    ret: -1,
    Text: '本店有多个货品符合“{}”（规格：{}，单位：{}），请先修改',
    Goods: [{ ProductID: named }, { ProductID: alike }],
  })
  await buy('DELETE', `/product/${alike}`)
  const got = async (goods = small, Spec?: string) => {
    const { Data: OrderID } = await takeIn(await reserve(goods, 1, 38, 0, Spec))
    return db.get<{ ProductID: number }>(
      'select ProductID from purchaseorderproduct where StoreID = ? and OrderID = ?',
      buyer, OrderID ?? 0,
    )?.ProductID
  }
  expect(await got()).toBe(named)
  const copy = await add(buy, { ProductName: '鲁花花生油', Spec: '1.8L', UnitID: unit })
  db.update('product', { CopiedFrom: small }, { ProductID: copy })
  expect(await got()).toBe(copy)

  // A copied product stands for all sizes of the supplier's product, except for sizes that have a product of their own.
  const coat = await add(api, { ProductName: '外套', Spec: 'M/L/XL', UnitID: 1 })
  const copied = await add(buy, { ProductName: '外套', Spec: 'M/L/XL', UnitID: unit })
  db.update('product', { CopiedFrom: coat }, { ProductID: copied })
  const large = await add(buy, { ProductName: '外套', Spec: 'L', UnitID: unit })
  expect([await got(coat, 'L'), await got(coat, 'XL')]).toEqual([large, copied])
  db.update('product', { Spec: '' }, { ProductID: copied })
  expect([await got(coat, 'L'), await got(coat, 'XL')]).toEqual([large, copied])
})
