import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import { createProof } from '#server/accounts/verificationCodes.ts'
import { digestOf } from '#server/accounts/passwords.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { deleteOldReplies } from '#server/requests/idempotency.ts'
import { apiRoot } from '#server/serving/app.ts'
import { joinStore } from '#server/stores/staff.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const { app, db, owner, StoreID, api } = startTestStore()
const token = openSession(db, owner, StoreID)

const send = async (id: string, method: 'GET' | 'POST' | 'PUT' | 'DELETE', path: string, body: unknown, as = token) =>
  (await app.inject({
    method,
    url: `${apiRoot}${path}/${as}`,
    payload: JSON.stringify(body),
    headers: { 'request-id': id, 'content-type': 'application/json' },
  })).json()

const names = async () => (await api<{ ProductName: string }[]>('GET', '/products')).Data?.map(({ ProductName }) => ProductName)

test('a request that is sent again with the same ID runs once, and gets the same reply', async () => {
  const first = await send('a', 'POST', '/product', { ProductName: '大米' })
  expect(first.ret).toBe(201)
  expect(await send('a', 'POST', '/product', { ProductName: '大米' })).toEqual(first)
  await send('b', 'POST', '/product', { ProductName: '面粉' })
  await send('c', 'POST', '/product', { ProductName: '大米' })
  expect(await names()).toEqual(['大米', '面粉', '大米'])

  // Refusals aren't stored, since the next try may succeed. Neither are replies to requests that only read.
  expect((await send('d', 'POST', '/product', { ProductName: '' })).ret).toBe(202)
  expect((await send('d', 'POST', '/notices/1/1', {})).ret).toBe(200)
  expect(db.get('select count(*) as kept from answer')).toEqual({ kept: 3 })
})

test('a form that is sent again with the same `RequestID` creates no second document, unless the first one was deleted', async () => {
  const income = { RequestID: 'entry', Pay: 5, SettleAccountID: 1 }
  const { Data } = await send('d', 'POST', '/otherincome', income)
  expect((await send('e', 'POST', '/otherincome', income)).Data).toBe(Data)
  const owing = () => send('owing', 'POST', '/customer', { Name: '张三', Receivables: 100 })
  const customer = await owing()
  expect((await send('f', 'DELETE', `/otherincome/${Data}`, {})).ret).toBeGreaterThan(0)
  expect(await owing()).toEqual(customer)
  expect((await send('g', 'POST', '/otherincome', income)).Data).not.toBe(Data)
})

const employ = (UserName: string, RoleID: number) => {
  const UserID = addUser(db, { UserName })
  joinStore(db, StoreID, UserID, RoleID, new Date())
  return openSession(db, UserID, StoreID)
}

/** Makes all stored replies two days old. */
const ageStoredReplies = () => {
  db.run('update answer set At = ?', steadyTime(db, 2 * minutesPerDay))
  deleteOldReplies(db)
}

test.each([['a text', 'sale'], ['a number', 5]])('a seller without the right to edit can correct their own sale for five minutes, and nobody else\'s (with %s as `RequestID`)', async (_, RequestID) => {
  const { Data: ProductID } = await api<number>('POST', '/product', { ProductName: '茶叶', Amount: 9 })
  const [mine, other] = [employ('小李', 4), employ('小王', 4)]
  const sell = (Pay: number, as: string, name: string | number = RequestID, time = '10:00:00', line = {}) =>
    send('', 'POST', '/salesorderinfo', {
      RequestID: name,
      SalesOrder: { CustomerID: 1, OrderDate: `2024-05-01 ${time}`, TotalPriceFinal: Pay, Pay, SettleAccountID: 1 },
      SaleOrderProducts: [{ ProductID, Amount: 1, TotalPriceFinal: Pay, ...line }],
    }, as)
  const first = await sell(1000, mine)
  expect(first).toMatchObject({ ret: 201 })
  expect(await sell(900, mine)).toEqual(first)
  expect((await sell(10, other)).ret).toBe(-1)
  ageStoredReplies()
  // This request has the same id but another endpoint. It succeeds, and doesn't make the old sale correctable again.
  expect((await send(String(RequestID), 'PUT', '/user/usrename', { UserName: '小李' }, mine)).ret).toBe(204)
  expect([(await sell(10, mine)).ret, (await sell(10, mine, String(RequestID))).ret]).toEqual([-1, -1])
  // Only the time of day differs, which the phone adds, and `IsTyped`, which only newer releases of the app send.
  expect(await sell(900, mine, RequestID, '10:20:00', { IsTyped: true })).toEqual(first)
  expect(db.all('select Pay from salesorder where OrderID = ?', first.Data)).toEqual([{ Pay: 900 }])
})

test('a new product can be corrected for five minutes by the user who added it, unless somebody else has changed it', async () => {
  const keeper = employ('老周', 5)
  const enter = async (ProductName: string, Amount: number) =>
    (await send(ProductName, 'POST', '/product', { ProductName, Amount, RetailPrice: 100 }, keeper)).ret
  const stored = async (name: string) => {
    const goods = (await api<Product[]>('GET', '/products')).Data?.find(({ ProductName }) => ProductName === name)
    return { ProductID: goods?.ProductID, now: [goods?.Amount, goods?.RetailPrice] }
  }
  expect([await enter('白酒', 100), await enter('白酒', 90), (await stored('白酒')).now]).toEqual([201, 201, [90, 100]])
  ageStoredReplies()
  expect([await enter('白酒', 90), await enter('白酒', 60), (await stored('白酒')).now]).toEqual([201, -1, [90, 100]])

  await enter('黄酒', 10)
  await api('PUT', '/product', {
    ProductID: (await stored('黄酒')).ProductID, ProductName: '黄酒', RetailPrice: 150, Before: { RetailPrice: 100 },
  })
  expect([await enter('黄酒', 6), (await stored('黄酒')).now]).toEqual([-1, [10, 150]])
})

test('fields that an endpoint doesn\'t read take no space in the table of stored replies, however long they are', async () => {
  const { Data: CustomerID } = await send('guest', 'POST', '/customer', { Name: '钱七' })
  const size = () => JSON.stringify(db.all('select * from answer')).length
  const more = { more: '1'.repeat(9000), Version: '1'.repeat(9000), versions: Array.from({ length: 500 }, () => ({ Version: 1 })) }
  const kept = async (id: string, path: string, body: object) => {
    expect((await send(id, 'PUT', path, { ...body, ...more })).ret).toBe(204)
    return size()
  }
  const before = size()
  expect(await kept('long name', '/user/usrename', { UserName: '王店长', Before: 1 }) - before).toBeLessThan(1500)
  const edit = { CustomerID, Name: '钱七七', Before: { Name: '钱七', ...more } }
  expect(await kept('long edit', '/customer', edit) - before).toBeLessThan(3000)
})

test('an edit that is sent again is refused if somebody else has changed the document, but not because of its own first try', async () => {
  const { Data: OrderID } = await send('n', 'POST', '/otherincome', { Pay: 5, SettleAccountID: 1 })
  const edit = async (Pay: number, Version: number, id = 'edit') =>
    (await send(id, 'PUT', '/otherincome', { OrderID, Version, Pay, SettleAccountID: 1 })).ret
  expect([await edit(6, 1), await edit(7, 1), await edit(8, 3)]).toEqual([204, 204, 204])
  expect([await edit(9, 4, 'other'), await edit(10, 4), await edit(11, 3)]).toEqual([204, -409, -409])
})

test('a new document that is sent again with a correction is refused if somebody else has changed it', async () => {
  const enter = async (Pay: number) => (await send('lost', 'POST', '/otherincome', { Pay, SettleAccountID: 1 })).ret
  expect([await enter(5), await enter(6)]).toEqual([201, 201])
  const [{ OrderID }] = db.all<{ OrderID: number }>("select OrderID from posting where RequestID = 'lost'") as [{ OrderID: number }]
  expect((await send('colleague', 'PUT', '/otherincome', { OrderID, Version: 2, Pay: 70, SettleAccountID: 1 })).ret).toBe(204)
  expect(await enter(8)).toBe(-1)
  expect(db.get('select Pay from otherincome where OrderID = ?', OrderID)).toEqual({ Pay: 70 })
})

test('if the owner corrects the form of a saved transfer between accounts and sends it again two days later, the transfer changes', async () => {
  const bank = (await api<{ SettleAccountID: number }[]>('GET', '/settleaccounts')).Data?.[1]?.SettleAccountID
  const transfer = (Amount: number) => send('transfer', 'POST', '/accounttransfer', { FromAccountID: 1, TargetAccountID: bank, Amount })
  const first = await transfer(100)
  expect(first.ret).toBe(201)
  ageStoredReplies()
  expect(await transfer(50)).toEqual(first)
  expect(db.all('select Amount from accounttransfer')).toEqual([{ Amount: 50 }])
})

test('deleting a record again succeeds for the user who has deleted it, even from another page', async () => {
  const created = {
    customer: await send('1', 'POST', '/customer', { Name: '李四' }),
    product: await send('2', 'POST', '/product', { ProductName: '茶壶' }),
    unit: await send('3', 'POST', '/unit', { UnitName: '桶' }),
    otherincome: await send('4', 'POST', '/otherincome', { Pay: 5, SettleAccountID: 1 }),
  }
  for (const [path, { Data }] of Object.entries(created)) {
    const remove = async (id: string, as = token) => (await send(id, 'DELETE', `/${path}/${Data}`, {}, as)).ret
    expect([path, await remove('page'), await remove('page'), await remove('another'), await remove('other', employ('小林', 1)) === 200])
      .toEqual([path, 200, 200, 200, false])
  }
})

test('a form that was refused can succeed when it is sent again', async () => {
  const person = addUser(db, { UserName: '小陈', Mobile: '13900000078' })
  joinStore(db, StoreID, person, 4, new Date())
  const invite = async () => (await send('staff', 'POST', '/v1/storeuser/invitev1', {
    UserName: '小陈', Mobile: '13900000078', Password: 'abc123', RoleID: 4,
  })).ret
  expect(await invite()).toBe(-2011)
  db.run('delete from storeuser where UserID = ?', person)
  db.run('delete from user where UserID = ?', person)
  expect(await invite()).toBe(201)
})

test('a registration that is sent twice at the same time runs once, and no stored reply contains a sign-in token', async () => {
  const person = { Mobile: '13900000077', Password: digestOf('abc123') }
  const GUID = createProof({ db }, person.Mobile, 'newNumber')
  const register = () => send('h', 'POST', '/user/regsiter', { ...person, GUID }, '')
  expect(await Promise.all([register(), register()])).toEqual([{ ret: 201 }, { ret: 201 }])
  expect(await register()).toEqual({ ret: 201 })

  const { Data } = await send('i', 'POST', `/user/applet/login/${'0'.repeat(32)}`, person, '')
  expect(Data.Token).toBeTruthy()
  expect(JSON.stringify(db.all('select * from answer'))).not.toContain(Data.Token)
})
