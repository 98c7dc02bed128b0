import { expect, test } from 'vitest'
import type { LoginResult } from '#model/user.ts'
import { digestOf, hashPassword } from '#server/accounts/passwords.ts'
import { addUser } from '#server/accounts/users.ts'
import { createStore } from '#server/stores/createStore.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

test('nobody can work in a disabled store or open what it has shared; its employees can use other stores', async () => {
  const { api, call, db, StoreID, owner, signIn, goods, addEmployee } = await startFilledTestStore()
  const second = createStore(db, owner, { ShopName: '二店' })
  const guest = addUser(db, { UserName: '茶馆' })
  const customer = signIn(guest, createStore(db, guest, { ShopName: '街角茶馆' }))
  const { UserID: seller, api: own } = addEmployee(4, '小杨')
  const sale = {
    SalesOrder: { TotalPriceFinal: 5, Pay: 5, SettleAccountID: 1 },
    SaleOrderProducts: [{ ProductID: goods, Amount: 1, TotalPriceFinal: 5 }],
  }
  const sell = () => own('POST', '/salesorderinfo', sale)
  const { Data: OrderID } = await sell()
  const { Data: LinkKey } = await api('POST', '/ordertransmitpost', { OrderID })
  const line = { ProductID: goods, ProductName: '茶杯', OfferPrice: 9, Count: 6 }
  const offer = (await api<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '新春报价', IsCopy: true }, OfferProducts: [line],
  })).Data?.ID
  const promotion = (await api<{ ID: number }>('POST', '/generalize', { ...line, OfferCount: 1 })).Data?.ID
  await api('POST', '/store/login', StoreID)

  const tryEverything = async () => [
    await sell(), await api('GET', '/customers'), await api('GET', `/store/${StoreID}`),
    await call('', 'POST', '/ordertransmit/view', { LinkKey }),
    await customer('POST', `/generalize/offer/receive/${offer}`, {}), await customer('GET', `/generalize/offer/${offer}`),
    await customer('GET', `/generalize/${promotion}`),
    await call('', 'GET', `/storeuser/acceptinvite/${owner}/13900000009`),
  ]
  const readIntroduction = async () => (await customer('GET', `/product/${goods}`)).ret
  expect((await tryEverything()).map(({ ret }) => ret)).toEqual([201, 200, 200, 200, 200, 200, 200, 201])
  expect(await readIntroduction()).toBe(200)
  db.update('store', { Status: 0 }, { StoreID })
  expect(await readIntroduction()).toBe(404)
  expect((await tryEverything()).map(({ Msg }) => Msg)).toEqual(Array(8).fill('该门店已被禁用，请联系管理员'))

  // People whose default store is disabled enter another of their stores, if they have one.
  db.update('user', { DefaultStoreID: StoreID, LastStoreID: StoreID }, { UserID: owner })
  const findEnteredStore = async (UserID: number) => {
    db.update('user', { Mobile: `139000000${UserID}`, PasswordHash: await hashPassword(digestOf('abc123')) }, { UserID })
    const { Data } = await call<LoginResult>('', 'POST', `/user/applet/login/${'0'.repeat(32)}`, {
      Mobile: `139000000${UserID}`, Password: digestOf('abc123'),
    })
    return Data?.User?.StoreID
  }
  expect([await findEnteredStore(owner), await findEnteredStore(seller)]).toEqual([second, StoreID])

  expect((await own('PUT', '/user/usrename', { UserName: '杨' })).ret).toBe(204)
  expect([
    (await api('GET', '/store/list')).ret,
    (await api('POST', '/store/login', second)).ret,
    (await api('GET', '/customers')).ret,
  ]).toEqual([200, 200, 200])
})
