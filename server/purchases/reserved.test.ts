import { expect, test } from 'vitest'
import type { PurchaseOrder } from '#model/purchase.ts'
import { addUser } from '#server/accounts/users.ts'
import { storeSeeds } from '#server/domains.ts'
import { openTestBooks } from '#server/ledger/testing.ts'
import { createStore } from '#server/stores/newStore.ts'

test('what a supplier\'s own store reserves for this one stands among the purchases until it has arrived', async () => {
  const { api, db, signIn, StoreID: seller, goods, cash } = await openTestBooks()
  const buyerOwner = addUser(db, { UserName: '赵老板' })
  const buyer = createStore(db, buyerOwner, { ShopName: '街角茶馆' }, storeSeeds)
  const buy = signIn(buyerOwner, buyer)
  const customer = (await api('POST', '/customer', { Name: '街角茶馆', CustomerStoreID: buyer })).Data
  await api('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID: customer, EarnestMoney: 30, SettleAccountID: cash, TotalPriceFinal: 100, OrderDate: '2024-05-01 10:00:00' },
    ReserveOrderProducts: [{ ProductID: goods, Amount: 10, Price: 10, TotalPrice: 100 }],
  })
  const listed = async (asked = {}) => (await buy<PurchaseOrder[]>('POST', '/purchaseordersbypagedate/0', { IsArrival: -1, Page: 1, PageSize: 20, ...asked })).Data
    ?.map(({ OrderID, StoreID, SupplierName, TotalPriceFinal, IsReserveOrder }) => ({ OrderID, StoreID, SupplierName, TotalPriceFinal, IsReserveOrder }))
  // Whoever has taken a supplier's name is still a stranger: his reservation is nobody's purchase.
  const supplier = (await buy('POST', '/supplier', { SupplierName: '晨光百货', Mobile: '13800000009' })).Data
  expect(await listed()).toEqual([])
  await buy('PUT', '/supplier', { SupplierID: supplier, SupplierName: '晨光百货', Mobile: '13800000001' })
  expect(await listed()).toEqual([{ OrderID: 1, StoreID: seller, SupplierName: '晨光百货', TotalPriceFinal: 100, IsReserveOrder: 1 }])
  expect(await listed({ IsArrival: 1 })).toEqual([])

  const arrive = () => buy('POST', '/salesreserveordertopurchaseorder', { ReserveOrder: { OrderID: 1, StoreID: seller } })
  expect(await arrive()).toMatchObject({ ret: -1, Data: '本店还没有货品“茶杯”，请先新建' })
  const own = (await buy('POST', '/product', { ProductName: '茶杯' })).Data
  expect(await buy('DELETE', `/sales/reserveorder/1/${seller}`)).toMatchObject({ ret: 205 })
  expect([await arrive(), await arrive()]).toMatchObject([{ ret: 201, Data: 1 }, { ret: -1 }])
  expect(await listed()).toEqual([{ OrderID: 1, StoreID: buyer, SupplierName: '晨光百货', TotalPriceFinal: 100, IsReserveOrder: 0 }])
  expect(db.all('select Account, ItemID, Units / 10000 as Amount from balance where StoreID = ? and Units <> 0 order by Account', buyer))
    .toMatchObject([{ Account: 'account', Amount: -30 }, { Account: 'stock', ItemID: own, Amount: 10 }, { Account: 'supplier', ItemID: supplier, Amount: 70 }])

  // Once the purchase is deleted, the reservation waits again.
  expect(await buy('DELETE', '/purchaseorder', { PurchaseOrder: { OrderID: 1 } })).toMatchObject({ ret: 200 })
  expect(await listed()).toMatchObject([{ StoreID: seller, IsReserveOrder: 1 }])
  expect((await arrive()).ret).toBe(201)
})
