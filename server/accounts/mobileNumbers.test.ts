import { expect, test } from 'vitest'
import type { StoreUser } from '#model/store.ts'
import type { UserSalesStat } from '#model/stat.ts'
import type { ImageCode, LoginResult, User } from '#model/user.ts'
import { createProof } from '#server/accounts/verificationCodes.ts'
import { digestOf, hashPassword } from '#server/accounts/passwords.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { findAccountByWeChat, addUser } from '#server/accounts/users.ts'
import { dayOf } from '#server/requests/fields.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const mobile = '13900000001'
const ownPassword = digestOf('own123')

/** A store whose employee 小钱 has sold for 35.00. In the tests, the employee's phone number goes to other people. */
const openShop = async () => {
  const books = await startFilledTestStore()
  const { db, api, call, sms, owner, goods } = books
  db.update('user', { PasswordHash: await hashPassword(ownPassword) }, { UserID: owner })
  const enter = (UserName: string, Password = 'abc123', ask = api) =>
    ask('POST', '/v1/storeuser/invitev1', { Status: 1, Password, RoleID: 4, UserName, Mobile: mobile })
  /** A phone that signs in automatically also sends the `UserID` for which it has stored the password. */
  const signIn = async (Password = digestOf('abc123'), UserID?: number) =>
    (await call<LoginResult>('', 'POST', `/user/applet/login/${'0'.repeat(32)}`, { Mobile: mobile, Password, UserID })).Data
  const member = async () => (await api<StoreUser[]>('GET', '/storeuser/info/list')).Data?.find(({ Mobile }) => Mobile === mobile)
  /** The sales of each employee. */
  const sold = async () => (await api<UserSalesStat[]>('GET', `/stat/user/sales/2000-01-01/${dayOf(new Date())}`)).Data
    ?.map(({ UserID, UserName, TotalPrice }) => ({ UserID, UserName, TotalPrice }))
  const sell = async (sum: number, password = 'abc123') => {
    const token = (await signIn(digestOf(password)))?.Token ?? ''
    return (await call(token, 'POST', '/salesorderinfo', {
      SalesOrder: { CustomerID: 1, TotalPrice: sum, TotalPriceFinal: sum, Pay: sum, SettleAccountID: books.cash },
      SaleOrderProducts: [createLine(goods, 1, sum)],
    })).ret
  }

  const code = () => /验证码是(\d+)/.exec(sms.at(-1)?.Text ?? '')?.[1] ?? ''
  /** A number gets only one code a minute. */
  const waitAMinute = () => db.run("delete from attempt where Subject like 'code to %'")
  /**
   * Proves the number with a code, for a new account (1) or for an existing one (2). Returns the proof, or the reason why no
   * code was sent.
   */
  const prove = async (purpose: 1 | 2) => {
    waitAMinute()
    const { Data: picture } = await call<ImageCode>('', 'GET', '/verifycode/image/0')
    const ImageCode = db.get<{ Code: string }>('select Code from imagecode where Guid = ?', picture?.Guid)?.Code
    await call('', 'POST', '/verifycode/image/check', { Guid: picture?.Guid, ImageCode })
    const { Data: sent } = await call<number>('', 'GET', `/verifycode/sms/${picture?.Guid}/${mobile}/${purpose}`)
    return sent !== 1
      ? sent
      : (await call<string>('', 'POST', '/verifycode/sms/checknew', { Guid: picture?.Guid, Mobile: mobile, VerifyCode: code() })).Data
  }
  const register = async () => call('', 'POST', '/user/regsiter', { GUID: await prove(1), Mobile: mobile, Password: ownPassword })
  const reset = async (Password = ownPassword) => call('', 'PUT', '/user/password/reset', { GUID: await prove(2), Mobile: mobile, Password })
  const visit = async () => call('', 'POST', '/generalize/store/creat', { ID: 1, Mobile: mobile, Guid: await prove(1), PassWord: ownPassword })
  const changeOwn = async () => {
    await call('', 'POST', '/verifycode/sms', mobile)
    const { Data: Guid } = await call('', 'POST', '/verifycode/sms/check', { Mobile: mobile, VerifyCode: code() })
    return api('PUT', '/user/mobile', { Guid, NewMobile: mobile, Password: ownPassword })
  }
  const accept = async (inviter: number) => {
    waitAMinute()
    await call('', 'GET', `/storeuser/acceptinvite/${inviter}/${mobile}`)
    return call('', 'GET', `/storeuser/checkacceptinvitecodev1/${inviter}/${mobile}/${code()}`)
  }
  const rival = addUser(db, { UserName: '别人' })
  const rivals = books.signIn(rival, createStore(db, rival, { ShopName: '对门' }))

  await enter('小钱')
  await sell(35)
  const qian = (await member())?.UserID
  const remove = async () => api('DELETE', `/storeuser/${(await member())?.StoreUserID}`)
  const mark = async (IsValid: boolean) => api('PUT', '/storeuser/info', { ...await member(), IsValid })
  const ownShop = () => createStore(db, qian ?? 0, { ShopName: '水果摊' })
  return {
    ...books, rival, rivals, ownShop,
    enter, signIn, member, sold, sell, prove, register, reset, visit, changeOwn, accept, remove, mark, qian,
  }
}

type Shop = Awaited<ReturnType<typeof openShop>>

test.each([
  ['added as an employee', ({ enter }) => enter('小孙', 'sun456')],
  ['registered', ({ register }) => register()],
  ['the owner, who changes to this number', ({ changeOwn }) => changeOwn()],
  ['invited by another owner', ({ accept, rival }) => accept(rival)],
  ['came through an offer', ({ visit }) => visit()],
] satisfies [string, (shop: Shop) => Promise<{ ret: number }>][])(
  'a new person with a removed employee\'s phone number gets neither the employee\'s sales nor the account (%s)',
  async (_name, take) => {
    const all = await openShop()
    const { db, call, remove, signIn, sold, qian } = all
    const before = (await signIn())?.Token ?? ''
    await remove()
    const { Token = '' } = await signIn() ?? {}
    expect(await take(all)).toMatchObject({ ret: expect.toSatisfy(ret => [201, 204].includes(ret)) })
    expect(await sold()).toEqual([{ UserID: qian, UserName: '小钱', TotalPrice: 35 }])
    expect(db.all('select UserID from user where Mobile = ?', mobile)).toEqual([{ UserID: expect.toSatisfy(id => id !== qian) }])
    expect([(await call(before, 'GET', '/user/info')).ret, (await call(Token, 'GET', '/user/info')).ret]).toEqual([401, 401])
  },
)

test('a removed employee\'s phone number that was stored with the country code 84 can be registered without it, once', async () => {
  const { db, call, owner } = startTestStore()
  addUser(db, { UserName: '阿明', Mobile: '84912345678', Maker: owner })
  const register = () => call('', 'POST', '/user/regsiter', {
    GUID: createProof({ db }, '0912345678', 'newNumber'), Mobile: '0912345678', Password: ownPassword,
  })
  expect([(await register()).ret, (await register()).ret, db.all("select Mobile from user where Mobile like '%912345678'")])
    .toEqual([201, 202, [{ Mobile: '0912345678' }]])
})

test('when an owner adds a removed employee\'s phone number again, the same name gets the old account, another name a new one', async () => {
  const { enter, remove, sell, sold, qian, member } = await openShop()
  await remove()
  expect(await enter(' 小钱 ')).toMatchObject({ ret: 201 })
  await sell(5)
  expect(await sold()).toEqual([{ UserID: qian, UserName: '小钱', TotalPrice: 40 }])

  await remove()
  expect(await enter('小孙', 'sun456')).toMatchObject({ ret: 201 })
  expect((await sold())?.map(({ UserName }) => UserName)).toEqual(['小钱'])
  await sell(8, 'sun456')
  expect(await sold()).toEqual([
    { UserID: qian, UserName: '小钱', TotalPrice: 40 },
    { UserID: (await member())?.UserID, UserName: '小孙', TotalPrice: 8 },
  ])
})

test(
  'a removed employee\'s phone number can\'t be added by another owner, nor used to reset the password',
  async () => {
    const { enter, rivals, remove, prove, signIn, qian } = await openShop()
    await remove()
    expect(await enter('小孙', 'sun456', rivals)).toMatchObject({ ret: -1, Msg: '该手机号已有账号，请发送邀请，由本人确认加入' })
    expect(await prove(2)).toBe(-204)
    expect((await signIn())?.User).toMatchObject({ UserID: qian, StoreID: 0 })
  },
)

test.each([
  ['refused while the person still works there', () => {}],
  ['refused if the person was removed from the staff', ({ remove }) => remove()],
  ['refused if the person proved the mobile number only before leaving', async ({ reset, mark }) => {
    await reset()
    await mark(false)
  }],
  ['allowed if the person has proved the mobile number after leaving', async ({ reset, mark }) => {
    await mark(false)
    await reset()
  }, 201],
  ['refused if the person left, proved the mobile number and was then removed', async ({ reset, mark, remove }) => {
    await mark(false)
    await reset()
    await remove()
  }],
  ['refused if the person left, proved the mobile number, came back and left again', async ({ reset, mark }) => {
    await mark(false)
    await reset()
    await mark(true)
    await mark(false)
  }],
  ['refused if, after leaving, only another owner\'s invitation proved the mobile number', async ({ db, mark, accept, rival, rivals, member, qian }) => {
    await mark(false)
    await accept(rival)
    const { StoreUserID } = db.get<{ StoreUserID: number }>(
      'select StoreUserID from storeuser where UserID = ? and IsValid = 1',
      qian,
    ) ?? {}
    await rivals('DELETE', `/storeuser/${StoreUserID}`)
    expect(await member()).toMatchObject({ IsValid: '0' })
  }],
  ['allowed if the person had registered before the owner added them', async ({ db, remove, qian }) => {
    db.update('user', { Maker: 0 }, { UserID: qian })
    await remove()
  }, 201],
] satisfies [string, (shop: Shop) => unknown, number?][])(
  'creating a store in an employee\'s account is %s',
  async (_name, leave, ret = -1) => {
    const all = await openShop()
    const { db, call, StoreID, qian = 0 } = all
    await leave(all)
    const token = openSession(db, qian, 0)
    const HasLeft = db.get<{ works: number | null }>('select max(IsValid) as works from storeuser where UserID = ?', qian)?.works === 0
      ? 1
      : 0
    // If creating the store is refused, an employee marked as having left is told to reset the password: this proves the
    // number, and then they can create a store. All others are told to register with a number of their own.
    const Msg = ret < 0 ? expect.stringContaining(HasLeft ? '用“忘记密码”重设密码' : '用您自己的手机号免费注册') : undefined
    expect((await call<User>(token, 'GET', '/user/info')).Data).toMatchObject({ MayOpenStore: ret < 0 ? 0 : 1, HasLeft })
    expect(await call(token, 'POST', '/store', { ShopName: '水果摊' })).toMatchObject({ ret, ...Msg && { Msg } })
    expect(db.all('select ShopName from store where Creator = ? and StoreID <> ?', qian, StoreID)).toHaveLength(ret < 0 ? 0 : 1)
  },
)

test.each([
  ['removed from the staff', ({ remove }) => remove(), -1],
  ['marked as having left', ({ mark }) => mark(false), -2013],
] satisfies [string, (shop: Shop) => Promise<unknown>, number][])(
  'a former employee keeps their own store and their phone number (%s)',
  async (_name, leave, refusal) => {
    const all = await openShop()
    const { enter, prove, signIn, ownShop, qian } = all
    await leave(all)
    ownShop()
    expect([(await enter('小孙', 'sun456')).ret, await prove(1)]).toEqual([refusal, -201])
    expect((await signIn())?.User).toMatchObject({ UserID: qian, ShopName: '水果摊' })
  },
)

test('a first store whose reply got lost is not created twice when its form is sent again', async () => {
  const { app, db, mark, reset, qian = 0 } = await openShop()
  await mark(false)
  await reset()
  const token = openSession(db, qian, 0)
  const open = async (ShopName: string) =>
    (await app.inject({
      method: 'POST', url: `${apiRoot}/store/${token}`, headers: { 'request-id': 'first' }, payload: { ShopName },
    })).json().ret
  expect([await open('水果'), await open('水果摊')]).toEqual([201, 201])
  expect(db.all('select ShopName from store where Creator = ?', qian)).toEqual([{ ShopName: '水果摊' }])
})

test.each([
  ['can\'t be given the former one\'s password', () => {}, '小孙', 'abc123', true],
  ['can\'t be given a password that the former one has chosen', ({ reset }) => reset(), '小孙', 'own123', true],
  ['can be given any other password', () => {}, '小孙', 'sun456', false],
  ['can be given the former one\'s password if nobody ever signed in with it', ({ db, qian }) => { db.update('user', { LastStoreID: 0 }, { UserID: qian }) }, '小孙', 'abc123', false],
  ['can be given the former one\'s password if both have the same name', () => {}, '小钱', 'abc123', false],
] satisfies [string, (shop: Shop) => unknown, string, string, boolean][])(
  'a new employee with the phone number of a former one %s',
  async (_name, before, name, password, isRefused) => {
    const all = await openShop()
    const { db, enter, remove, signIn, member, qian } = all
    await before(all)
    await remove()
    expect(await enter(name, password)).toMatchObject(isRefused ? { ret: 203, Msg: '以前的员工知道这个密码，请换一个' } : { ret: 201 })
    // If the password is refused, nobody is added, and the number still belongs to the former employee's account.
    if (isRefused) {
      expect([await member(), db.all('select UserID from user where Mobile = ?', mobile)]).toEqual([undefined, [{ UserID: qian }]])
    } else {
      expect((await signIn(digestOf(password)))?.User).toMatchObject({ UserName: name })
    }
  },
)

test('a phone that remembers a former employee\'s password can\'t sign in as a later one with the same number and password', async () => {
  const { enter, remove, signIn, qian, member } = await openShop()
  expect((await signIn(undefined, qian))?.User).toMatchObject({ UserName: '小钱' })
  for (const [name, password] of [['小孙', 'sun456'], ['小李', 'abc123']] as const) {
    await remove()
    await enter(name, password)
    await signIn(digestOf(password))
  }
  expect(await signIn(undefined, qian)).toBe('用户名或密码错误')
  expect((await signIn(undefined, (await member())?.UserID))?.User).toMatchObject({ UserName: '小李' })
  // Older releases of the app send no `UserID`.
  expect((await signIn())?.User).toMatchObject({ UserName: '小李' })
})

test('an employee marked as having left can sign in again after proving the number, but enters the store only after the owner takes them back', async () => {
  const { call, enter, mark, remove, reset, signIn, sold, qian, StoreID } = await openShop()
  await mark(false)
  expect(await signIn()).toEqual({ Token: '', User: null })
  const Msg = '该号码属于门店“晨光百货”的离职员工“小钱”：他回来上班，请在员工管理中把“是否在职”改为“是”；号码换了人，请先删除他'
  expect(await enter('小孙')).toMatchObject({ ret: -2013, Msg })

  expect(await reset()).toMatchObject({ ret: 204 })
  const { Token = '', User } = await signIn(ownPassword) ?? {}
  expect(User).toMatchObject({ UserID: qian, StoreID: 0 })
  expect([(await call(Token, 'GET', '/customers')).ret, (await call(Token, 'POST', '/store/login', StoreID)).ret]).toEqual([-403, -1])

  await mark(true)
  expect((await signIn(ownPassword))?.User).toMatchObject({ UserID: qian, StoreID })
  await mark(false)
  await remove()
  expect([(await enter('小孙', 'sun456')).ret, await sold()]).toEqual([201, [{ UserID: qian, UserName: '小钱', TotalPrice: 35 }]])
})

test.each([
  ['by resetting the password', ({ reset }) => reset(digestOf('sun456'))],
  ['by accepting another owner\'s invitation', ({ accept, rival }) => accept(rival)],
] satisfies [string, (shop: Shop) => Promise<{ ret: number }>][])(
  'a former employee can\'t sign in with the old password or WeChat after a new person has proved the phone number (%s)',
  async (_name, prove) => {
    const all = await openShop()
    const { db, mark, reset, signIn, qian } = all
    await reset()
    db.update('user', { WxAppOpenID: 'wx-qian' }, { UserID: qian })
    await mark(false)
    expect(await prove(all)).toMatchObject({ ret: expect.toSatisfy(ret => [201, 204].includes(ret)) })
    expect([await signIn(ownPassword), findAccountByWeChat(db, 'wx-qian')]).toEqual(['用户名或密码错误', undefined])
  },
)

test('a former employee who joined another store can\'t be set back to "employed"', async () => {
  const { accept, mark, member, rival } = await openShop()
  await mark(false)
  expect(await accept(rival)).toMatchObject({ ret: 201 })
  expect(await mark(true)).toMatchObject({ ret: -1, Msg: '该员工已加入其他门店，离开那里后才能恢复在职' })
  expect(await member()).toMatchObject({ IsValid: '0' })
})

test('an accepted invitation to a removed employee gives the account a new password', async () => {
  const { accept, owner, remove, reset, signIn, qian, sms } = await openShop()
  await reset()
  await remove()
  expect(await accept(owner)).toMatchObject({ ret: 201, Data: { ReturnResult: 1 } })
  expect(await signIn(ownPassword)).toBe('用户名或密码错误')
  expect((await signIn(digestOf(/密码是(\w+)/.exec(sms.at(-1)?.Text ?? '')?.[1] ?? '')))?.User).toMatchObject({ UserID: qian })
})

test.each([
  ['gives a new password and ends all sign-ins if nobody had proved the phone number', async ({ remove, ownShop }) => {
    await remove()
    ownShop()
  }, 'abc123', true],
  ['keeps password and sign-ins if the person had proved the number and owns a store', async ({ reset, remove, ownShop }) => {
    await reset()
    await remove()
    ownShop()
  }, 'own123', false],
  ['keeps password and sign-ins if the person works in another store of the same owner', async ({ db, owner, remove, qian = 0 }) => {
    joinStore(db, createStore(db, owner, { ShopName: '分店' }), qian, 4, new Date())
    await remove()
  }, 'abc123', false],
] satisfies [string, (shop: Shop) => Promise<void>, string, boolean][])(
  'accepting an invitation %s',
  async (_name, before, password, isNew) => {
    const all = await openShop()
    const { db, call, accept, owner, signIn, sms, qian } = all
    db.update('user', { Created: '2024-05-06T09:00:00' }, { UserID: qian })
    await before(all)
    const { Token = '' } = await signIn(digestOf(password)) ?? {}
    expect(await accept(owner)).toMatchObject({ ret: 201, Data: { ReturnResult: isNew ? 1 : 0 } })
    expect((await call(Token, 'GET', '/user/info')).ret).toBe(isNew ? 401 : 200)
    const sent = /密码是(\w+)/.exec(sms.at(-1)?.Text ?? '')?.[1] ?? ''
    expect(Boolean(sent)).toBe(isNew)
    if (isNew) expect(await signIn(digestOf(password))).toBe('用户名或密码错误')
    expect((await signIn(digestOf(sent || password)))?.User).toMatchObject({ UserID: qian })
  },
)
