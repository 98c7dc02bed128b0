import { expect, test, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import type { ImageCode, LoginResult } from '#model/user.ts'
import { hashPassword, verifyPassword } from '#server/accounts/passwords.ts'
import { accountsByMobile, addUser } from '#server/accounts/users.ts'
import { refuse } from '#server/requests/replies.ts'
import { createStore } from '#server/stores/createStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const digest = (sign: string) => sign.repeat(32)
const key = '0'.repeat(32)

/** A test store, with everything that a user can do on the sign-in page. */
const openSignInPage = () => {
  const store = startTestStore({ weChatIdentity: async code => code === 'bad' ? undefined : { OpenID: `wx-${code}`, NickName: '小明' } })
  const ask = <T = unknown>(method: 'GET' | 'POST' | 'PUT' | 'DELETE', path: string, body?: unknown) =>
    store.call<T>('', method, path, body)
  const signIn = (Mobile: string, Password: string, UserID?: number) =>
    ask<LoginResult>('POST', `/user/applet/login/${key}`, { Mobile, Password, UserID })

  /** Solves the image code, and asks for a verification code. Returns the id of the image code. */
  const askForSms = async (mobile: string, purpose: 1 | 2, known = '00000000-0000-0000-0000-000000000000') => {
    const { Data } = await ask<ImageCode>('GET', `/verifycode/image/${known}`)
    const ImageCode = store.db.get<{ Code: string }>('select Code from imagecode where Guid = ?', Data?.Guid)?.Code
    await ask('POST', '/verifycode/image/check', { Guid: Data?.Guid, ImageCode })
    return { Guid: Data?.Guid ?? '', reply: await ask('GET', `/verifycode/sms/${Data?.Guid}/${mobile}/${purpose}`) }
  }
  const smsCode = () => /验证码是(\d+)/.exec(store.sms.at(-1)?.Text ?? '')?.[1] ?? ''
  const prove = async (Mobile: string, purpose: 1 | 2) => {
    const { Guid } = await askForSms(Mobile, purpose)
    return (await ask<string>('POST', '/verifycode/sms/checknew', { Guid, Mobile, VerifyCode: smsCode() })).Data ?? ''
  }
  const register = async (Mobile: string, Password: string) =>
    ask('POST', '/user/regsiter', {
      Mobile, Password, UserName: Mobile, GUID: await prove(Mobile, 1), From: '百度', Referrer: '', ReferrerStoreID: 0, AppletKey: 0,
    })
  return { ...store, ask, signIn, askForSms, smsCode, prove, register }
}

test('a new user who registers, signs in and opens a first store is in that store immediately', async () => {
  const { register, signIn, call } = openSignInPage()
  expect(await register('13900000001', digest('A'))).toMatchObject({ ret: 201 })
  const { Data } = await signIn('13900000001', digest('a'))
  expect(Data?.User).toMatchObject({ StoreID: 0, Mobile: '13900000001' })
  const token = Data?.Token ?? ''
  expect((await call(token, 'GET', '/storesetting')).ret).toBe(-403)
  const { Data: made } = await call<{ ReturnResult: number }>(token, 'POST', '/store', { ShopName: '小店', IndustryID: 1, Referrer: '' })
  expect(await call(token, 'GET', '/user/info')).toMatchObject({ Data: { StoreID: made?.ReturnResult, Role: 1, ShopName: '小店' } })
  expect(await call(token, 'GET', '/storesetting')).toMatchObject({ ret: 200, Data: { StoreID: made?.ReturnResult } })
  expect((await call<{ StoreRoleID: number }[]>(token, 'GET', '/store/user/storeauth/list')).Data?.[0]).toMatchObject({ StoreRoleID: 1 })
  expect((await call(token, 'POST', '/store', { ShopName: '小店' })).ret).not.toBe(201)
})

test.each([
  ['is told to reset the password if an owner had created the account', true],
  ['is only told that the number is taken if they had registered themselves', false],
])('an employee marked as having left who tries to register again %s', async (
  _name, isMade,
) => {
  const { db, owner, StoreID, askForSms } = openSignInPage()
  const UserID = addUser(db, { UserName: '小钱', Mobile: '13900000001', Maker: isMade ? owner : 0 })
  joinStore(db, StoreID, UserID, 4, new Date())
  db.update('storeuser', { IsValid: 0 }, { UserID })
  const { reply } = await askForSms('13900000001', 1)
  expect(reply).toEqual({ ret: 200, Data: -201, ...isMade && { Msg: '账号已注册，请用“忘记密码”重设密码后登录' } })
})

test('a user who registered with the country code 84 can sign in without it, but can\'t register a second account', async () => {
  const { register, signIn } = openSignInPage()
  await register('84912345678', digest('A'))
  expect((await signIn('0912345678', digest('A'))).Data?.User).toMatchObject({ Mobile: '84912345678' })
  expect(await register('0912345678', digest('B'))).toMatchObject({ ret: -1 })
})

test('if a phone number has two accounts, one of them stored with the country code 84, each opens with its own password', async () => {
  const { db, signIn } = openSignInPage()
  for (const [UserName, Mobile, sign] of [['阿明', '84912345678', 'A'], ['阿兰', '0912345678', 'B']] as const) {
    addUser(db, { UserName, Mobile, PasswordHash: await hashPassword(digest(sign)) })
  }
  const entered = async (Mobile: string, sign: string) => (await signIn(Mobile, digest(sign))).Data?.User?.UserName
  expect([
    await entered('0912345678', 'A'),
    await entered('0912345678', 'B'),
    await entered('84912345678', 'B'),
    await entered('0912345678', 'C'),
  ]).toEqual(['阿明', '阿兰', '阿兰', undefined])
})

test('if two accounts of one phone number have the same password, a phone signs in to the account that it remembers', async () => {
  const { db, signIn } = openSignInPage()
  const PasswordHash = await hashPassword(digest('A'))
  const accounts = ['84912345678', '0912345678'].map(Mobile => addUser(db, { UserName: '阿明', Mobile, PasswordHash }))
  for (const UserID of accounts) expect((await signIn('0912345678', digest('A'), UserID)).Data?.User).toMatchObject({ UserID })
})

test('a proof of a phone number is refused for another number and for another purpose', async () => {
  const { ask, prove, register, signIn } = openSignInPage()
  await register('13900000001', digest('A'))
  const reset = (GUID: string, Mobile: string) => ask('PUT', '/user/password/reset', { GUID, Mobile, Password: digest('B') })
  const proofOfStranger = await prove('13900000002', 1)
  const unproven = { ret: -1, Msg: '验证已失效，请重新获取' }
  expect(await reset(proofOfStranger, '13900000001')).toMatchObject(unproven)
  expect(await reset(proofOfStranger, '13900000002')).toMatchObject(unproven)
  expect((await signIn('13900000001', digest('A'))).ret).toBe(200)
})

test('an outdated app is told to refresh, not that the password is wrong', async () => {
  const { register, ask } = openSignInPage()
  await register('13900000001', digest('A'))
  expect(await ask('POST', `/user/applet/login/${'1'.repeat(32)}`, { Mobile: '13900000001', Password: digest('A') }))
    .toMatchObject({ ret: -1, Msg: '应用已更新，请刷新后再登录' })
})

test('only one text message a minute and for each image code, five wrong codes and ten wrong passwords are allowed', async () => {
  const { ask, askForSms, smsCode, register, signIn, sms, db } = openSignInPage()
  const { Guid, reply } = await askForSms('13900000001', 1)
  expect(reply).toMatchObject({ ret: 200 })
  expect(await ask('GET', `/verifycode/sms/${Guid}/13900000002/1`)).toMatchObject({ Data: -100 })
  expect((await askForSms('13900000001', 1)).reply).toMatchObject({ Data: -1 })
  expect((await askForSms('13900000001', 2)).reply).toMatchObject({ ret: 200, Data: -204 })
  expect(sms).toHaveLength(1)

  const check = (VerifyCode: string) => ask('POST', '/verifycode/sms/checknew', { Guid, Mobile: '13900000001', VerifyCode })
  for (let miss = 0; miss < 5; miss++) expect((await check('x')).ret).toBe(203)
  expect((await check(smsCode())).ret).toBe(203)

  db.run('delete from attempt')
  await register('13900000001', digest('A'))
  for (let miss = 0; miss < 10; miss++) expect((await signIn('13900000001', digest('B'))).Msg).toBe('用户名或密码错误')
  expect((await signIn('13900000001', digest('A'))).Msg).toContain('10分钟后')
})

test('the code of the first text message stays valid if a second one was requested but couldn\'t be sent', async () => {
  let isDown = false
  const { ask, askForSms, smsCode, services, db } = openSignInPage()
  const { sendSms } = services
  services.sendSms = (message, kind) => isDown ? refuse('短信没有发出去，请稍后再试', -100) : sendSms(message, kind)
  const { Guid } = await askForSms('13900000001', 1)
  db.run('delete from attempt')
  isDown = true
  expect((await askForSms('13900000001', 1, Guid)).reply.ret).toBe(-100)
  expect((await ask('POST', '/verifycode/sms/checknew', { Guid, Mobile: '13900000001', VerifyCode: smsCode() })).ret).toBe(200)
})

test('a solved image code can be checked again until a text message was sent for it', async () => {
  const { ask, db } = openSignInPage()
  const { Data } = await ask<ImageCode>('GET', '/verifycode/image/0')
  const { Code: ImageCode } = db.get<{ Code: string }>('select Code from imagecode') ?? {}
  const check = async () => (await ask('POST', '/verifycode/image/check', { Guid: Data?.Guid, ImageCode })).ret
  expect([await check(), await check()]).toEqual([200, 200])
  await ask('GET', `/verifycode/sms/${Data?.Guid}/13900000001/1`)
  expect(await check()).toBe(203)
})

test('ten thousand wrong passwords from strangers don\'t lock the owner out', async () => {
  const { app, db, register, prove, ask } = openSignInPage()
  await register('13900000001', digest('A'))
  const enter = async (Password: string, remoteAddress: string, phone = '') => (await app.inject({
    method: 'POST', url: `/salesapi/api/user/applet/login/${key}`,
    payload: JSON.stringify({ Mobile: '13900000001', Password }),
    remoteAddress, headers: { phone },
  })).json<Reply<LoginResult>>()
  expect((await enter(digest('A'), '10.0.0.1', 'the owner\'s phone')).ret).toBe(200)

  const [account] = accountsByMobile(db, '13900000001')
  const guess = (address: string) =>
    verifyPassword({ db, UserID: 0, phoneSecret: '', callerIP: address }, '13900000001', digest('B'), account).catch(() => false)
  const guesses = Array.from({ length: 10_000 }, (_, index) => guess(`10.1.${Math.floor(index / 100)}.${index % 100}`))
  expect((await Promise.all(guesses)).some(Boolean)).toBe(false)
  expect((await enter(digest('A'), '10.1.200.1')).ret).toBe(-1)
  expect((await enter(digest('A'), '10.0.0.2', 'the owner\'s phone')).ret).toBe(200)

  // On a new phone, the owner gets in with a verification code. The number gets only one a minute.
  db.run("delete from attempt where Subject like 'code to %'")
  expect((await ask('PUT', '/user/password/reset', {
    GUID: await prove('13900000001', 2), Mobile: '13900000001', Password: digest('C'),
  })).ret).toBe(204)
  expect((await enter(digest('C'), '10.0.0.3')).ret).toBe(200)
})

test.each(['phone', '127.0.0.1'])('wrong passwords for "13900000001 %s" don\'t lock out the owner of 13900000001', async more => {
  const { app, register, signIn } = openSignInPage()
  await register('13900000001', digest('A'))
  const onOwnPhone = async () => (await app.inject({
    method: 'POST', url: `/salesapi/api/user/applet/login/${key}`,
    payload: JSON.stringify({ Mobile: '13900000001', Password: digest('A') }),
    headers: { phone: 'own' },
  })).json<Reply>().ret
  expect(await onOwnPhone()).toBe(200)
  for (let guess = 0; guess < 10; guess++) await signIn(`13900000001 ${more}`, digest('B'))
  expect([await onOwnPhone(), (await signIn('13900000001', digest('A'))).ret]).toEqual([200, 200])
})

test('fifteen phones can sign in to one account at the same time, but of fifteen wrong passwords only ten are checked', async () => {
  const { register, signIn } = openSignInPage()
  await register('13900000001', digest('A'))
  const atOnce = async (Password: string) =>
    (await Promise.all(Array.from({ length: 15 }, () => signIn('13900000001', Password)))).map(({ ret }) => ret)
  expect(await atOnce(digest('A'))).toEqual(Array(15).fill(200))
  expect(await atOnce(digest('B'))).toEqual([...Array(10).fill(203), ...Array(5).fill(-1)])
})

test('signing in with the old password fails if the password changes during the check', async () => {
  const { db, register } = openSignInPage()
  await register('13900000001', digest('A'))
  const [account] = accountsByMobile(db, '13900000001')
  const signingIn = verifyPassword({ db, UserID: 0, phoneSecret: '', callerIP: '10.0.0.1' }, '13900000001', digest('A'), account)
  db.update('user', { PasswordHash: 'another' }, { UserID: account?.UserID })
  expect(await signingIn).toBe(false)
})

test('a sign-in stays valid if the server\'s clock jumps ahead by years', async () => {
  const { register, signIn, call } = openSignInPage()
  await register('13900000001', digest('A'))
  const { Token = '' } = (await signIn('13900000001', digest('A'))).Data ?? {}
  vi.setSystemTime(new Date('2046-01-01'))
  await signIn('13900000001', digest('A'))
  vi.useRealTimers()
  expect((await call(Token, 'GET', '/user/info')).ret).toBe(200)
})

test('a new password ends the sessions on other phones', async () => {
  const { register, signIn, call } = openSignInPage()
  await register('13900000001', digest('A'))
  const [here = '', elsewhere = ''] = [
    (await signIn('13900000001', digest('A'))).Data?.Token,
    (await signIn('13900000001', digest('A'))).Data?.Token,
  ]
  const change = (OldPassword: string) => call(here, 'PUT', '/user/password', { OldPassword, NewPassword: digest('C') })
  expect(await change(digest('B'))).toMatchObject({ ret: 203, Msg: '密码错误' })
  expect((await change(digest('A'))).ret).toBe(204)
  expect((await call(here, 'GET', '/user/info')).ret).toBe(200)
  expect((await call(elsewhere, 'GET', '/user/info')).ret).toBe(401)
})

test('a password change doesn\'t undo a reset that is saved while the new password is being hashed', async () => {
  const { db, register, signIn, call } = openSignInPage()
  await register('13900000001', digest('A'))
  const { Token = '', User } = (await signIn('13900000001', digest('A'))).Data ?? {}
  const { transaction } = db
  let transactions = 0
  // The first transaction counts the attempt with the old password, the second one saves the new password.
  db.transaction = run => {
    if (++transactions === 2) db.update('user', { PasswordHash: 'reset' }, { UserID: User?.UserID })
    return transaction(run)
  }
  expect((await call(Token, 'PUT', '/user/password', { OldPassword: digest('A'), NewPassword: digest('C') })).ret).toBe(203)
  expect(db.get('select PasswordHash from user where UserID = ?', User?.UserID)).toEqual({ PasswordHash: 'reset' })
})

test.each([
  ['enters the store that it had open last', () => {}, true],
  ['enters the default store if the last one is disabled', ({ db }, StoreID) => {
    db.update('store', { Status: 0 }, { StoreID })
  }, false],
  ['enters the default store if the person has no role in the last one', ({ db }, StoreID) => {
    db.update('storeuser', { RoleID: 0 }, { StoreID })
  }, false],
] satisfies [string, (shop: ReturnType<typeof openSignInPage>, StoreID: number) => void, boolean][])(
  'a phone that signs in automatically returns to its last store if it can: it %s',
  async (_name, change, goesBack) => {
    const shop = openSignInPage()
    const { db, ask, call, signIn, owner, StoreID: usual } = shop
    const other = createStore(db, owner, { ShopName: '二店' })
    db.update('user', { DefaultStoreID: usual, PasswordHash: await hashPassword(digest('A')) }, { UserID: owner })
    const { Token = '', User } = (await signIn('13800000001', digest('A'))).Data ?? {}
    expect(User?.StoreID).toBe(usual)
    await call(Token, 'POST', '/store/login', other)
    change(shop, other)

    const entered = goesBack ? other : usual
    const again = await ask<LoginResult>('POST', `/user/applet/login/${key}`, {
      Mobile: '13800000001', Password: digest('A'), StoreID: other,
    })
    expect(again.Data?.User?.StoreID).toBe(entered)
    expect(await call(Token, 'POST', '/user/goon')).toMatchObject({ ret: 200, Data: { Token, User: { StoreID: entered } } })
    expect((await call(Token, 'GET', '/user/info')).Data).toMatchObject({ StoreID: entered })
    expect((await signIn('13800000001', digest('A'))).Data?.User?.StoreID).toBe(usual)
  },
)

test('a session can\'t be resumed after signing out, nor while the account is blocked', async () => {
  const { db, call, register, signIn } = openSignInPage()
  await register('13900000001', digest('A'))
  const { Token = '' } = (await signIn('13900000001', digest('A'))).Data ?? {}
  db.run('update user set Status = 0')
  expect(await call(Token, 'POST', '/user/goon')).toMatchObject({ Data: { Token: '', User: null } })
  await call(Token, 'POST', '/user/unlogin')
  expect(await call(Token, 'POST', '/user/goon')).toMatchObject({ ret: 203, Msg: '登录已过期，请重新登录' })
})

test('a WeChat identity can be bound to an account with a phone number, but then can\'t move to a second one', async () => {
  const { ask, register, signIn, call } = openSignInPage()
  const weChat = (Code: string) => ask<LoginResult>('POST', '/user/wxapp/login', { Code, AppKey: key })
  expect((await weChat('bad')).ret).toBe(203)
  expect((await weChat('ming')).Data?.User).toMatchObject({ Mobile: '', WxNickName: '小明' })

  await register('13900000001', digest('A'))
  await register('13900000002', digest('A'))
  const bind = async (mobile: string) =>
    call((await signIn(mobile, digest('A'))).Data?.Token ?? '', 'POST', '/user/wxapp/banding', { Code: 'ming', AppKey: key })
  expect((await bind('13900000001')).ret).toBe(200)
  expect((await bind('13900000001')).ret).toBe(200)
  expect((await bind('13900000002')).ret).toBe(203)
  expect((await weChat('ming')).Data?.User?.Mobile).toBe('13900000001')
})

test('a sign-in through WeChat stores the whole name, even a long one', async () => {
  const WxName = 'Nguyễn Thị Phương Thảo'
  expect(await openSignInPage().ask('POST', '/user/applet/regsiter/login', { Code: 'thao', AppKey: key, WxName }))
    .toMatchObject({ Data: { User: { UserName: WxName } } })
})

test(
  'a thief with a stolen sign-in token can\'t bind WeChat or a phone number to the account, nor lock its owner out',
  async () => {
    const { app, register, prove } = openSignInPage()
    await register('13900000001', digest('A'))
    const from = async (phone: string, path: string, payload: object, method: 'POST' | 'PUT' = 'POST') =>
      (await app.inject({
        method, url: `/salesapi/api${path}`, payload: JSON.stringify(payload), headers: { phone },
      })).json<Reply<LoginResult>>()
    const signIn = () => from('own', `/user/applet/login/${key}`, { Mobile: '13900000001', Password: digest('A') })
    const token = (await signIn()).Data?.Token
    const bind = (phone: string) => from(phone, `/user/wxapp/banding/${token}`, { Code: 'thief', AppKey: key })
    expect((await bind('')).ret).toBe(203)
    expect((await bind('another')).ret).toBe(203)
    expect((await bind('own')).ret).toBe(200)

    // An account that was created through WeChat has no phone number yet. A thief with its token must not add one.
    const { Data: known } = await from('own', '/user/applet/regsiter/login', { Code: 'ming', AppKey: key, WxName: '小明' })
    const Guid = await prove('13900000002', 1)
    const giveNumber = (phone: string) => from(phone, `/generalize/store/creat/${known?.Token}`, {
      ID: 1, Mobile: '13900000002', Guid, PassWord: digest('A'),
    })
    expect((await giveNumber('')).ret).toBe(203)
    expect((await giveNumber('own')).ret).toBe(204)

    for (let guess = 0; guess < 11; guess++) {
      await from('', `/user/password/${token}`, { OldPassword: digest('B'), NewPassword: digest('B') }, 'PUT')
    }
    expect((await signIn()).ret).toBe(200)
  },
)

test('closing an account deletes its store, and signing out still succeeds', async () => {
  const { register, signIn, call, db } = openSignInPage()
  await register('13900000001', digest('A'))
  const token = (await signIn('13900000001', digest('A'))).Data?.Token ?? ''
  const { Data: made } = await call<{ ReturnResult: number }>(token, 'POST', '/store', { ShopName: '小店' })
  expect((await call(token, 'DELETE', `/user/account/cancellation/${digest('B')}`)).ret).toBe(203)
  expect((await call(token, 'DELETE', `/user/account/cancellation/${digest('A')}`)).ret).toBe(200)
  expect((await call(token, 'POST', '/user/unlogin', {})).ret).toBe(200)
  expect((await signIn('13900000001', digest('A'))).ret).toBe(203)
  expect(db.all('select 1 from warehouse where StoreID = ?', made?.ReturnResult)).toEqual([])
})

test('a visitor who proves a phone number gets an account with a store, and the proof works only once', async () => {
  const { ask, call, prove, signIn, db } = openSignInPage()
  const visit = (Mobile: string, Guid: string, token = '') => call<{ StoreID: number }>(token, 'POST', '/generalize/store/creat', {
    Type: 2, ID: 1, Mobile, Guid, Smscode: '1', PassWord: digest('A'),
  })
  const proof = await prove('13900000001', 1)
  const accounts = () => db.get<{ n: number }>('select count(*) as n from user')?.n
  const before = accounts()
  expect([(await visit('13900000002', proof)).ret, (await visit('13900000001', '')).ret, accounts()]).toEqual([-1, -1, before])
  const { ret, Data } = await visit('13900000001', proof)
  expect([ret, (await signIn('13900000001', digest('A'))).Data?.User])
    .toMatchObject([204, { StoreID: Data?.StoreID, Role: 1, ShopName: '13900000001' }])
  expect((await visit('13900000001', proof)).ret).toBe(-1)

  // If the visitor has already signed in through WeChat, that account gets the number and the new store, and the visitor is
  // in the store immediately.
  const { Data: known } = await ask<LoginResult>('POST', '/user/applet/regsiter/login', { Code: 'ming', AppKey: key, WxName: '小明' })
  const token = known?.Token ?? ''
  expect((await visit('13900000003', await prove('13900000003', 1), token)).ret).toBe(204)
  expect((await call(token, 'GET', '/user/info')).Data)
    .toMatchObject({ UserID: known?.User?.UserID, Mobile: '13900000003', WxNickName: '小明', Role: 1 })
})

test('another user\'s wrong guesses don\'t invalidate a code', async () => {
  const { app, smsCode } = openSignInPage()
  const from = async (remoteAddress: string, path: string, payload: string) =>
    (await app.inject({ method: 'POST', url: `/salesapi/api${path}`, payload, remoteAddress })).json<Reply>().ret
  const check = (address: string, VerifyCode: string) =>
    from(address, '/verifycode/sms/check', JSON.stringify({ Mobile: '13900000001', VerifyCode }))
  await from('10.0.0.1', '/verifycode/sms', '13900000001')
  for (let guess = 0; guess < 9; guess++) expect(await check('10.0.0.2', 'x')).toBe(203)
  expect([await check('10.0.0.2', smsCode()), await check('10.0.0.1', smsCode())]).toEqual([203, 200])
})

test('IPv6 networks with the same first 48 bits share a limit of 120 codes a day', async () => {
  const { app, owner, sms } = openSignInPage()
  for (let index = 0; index < 150; index++) {
    await app.inject({
      url: `/salesapi/api/storeuser/acceptinvite/${owner}/${13900001000 + index}`,
      remoteAddress: `2001:db8:7:${index % 5}::1`,
    })
  }
  expect(sms.length).toBe(120)
})

test('codes that don\'t need an image code have limits of their own, so people with the same IP address can still register', async () => {
  const { ask, api, owner, register, sms } = openSignInPage()
  const numbers = Array.from({ length: 60 }, (_, index) => String(13900000001 + index))
  await register('13900000001', digest('A'))
  const before = sms.length
  /**
   * Requests a code for each number, and returns how many requests were within the limit. A reply that says that the number
   * already has an account counts too.
   */
  const answered = async (asking: (mobile: string) => Promise<Reply>) => {
    let answers = 0
    for (const mobile of numbers) if ((await asking(mobile)).Data !== '-1') answers++
    return answers
  }
  expect(await answered(mobile => ask('POST', '/verifycode/sms', mobile))).toBe(5)
  expect(await answered(mobile => api('POST', '/verifycode/sms', mobile))).toBe(10)
  expect(sms.length - before).toBe(13)
  for (const mobile of numbers) await ask('GET', `/storeuser/acceptinvite/${owner}/${mobile}`)
  expect(sms.length - before).toBe(63)
  expect((await register('13900000099', digest('A'))).ret).toBe(201)
})

test('a phone number gets at most 30 codes a day, however many accounts ask for them', async () => {
  const { db, sms, signIn: signedIn } = startTestStore()
  for (let count = 0; count < 35; count++) await signedIn(addUser(db, { UserName: '小李' }), 0)('POST', '/verifycode/sms', '13900000001')
  expect(sms).toHaveLength(30)
})

test('refused requests for codes and repeated checks of one code store nothing more in the database', async () => {
  const { ask, sms, smsCode, db } = openSignInPage()
  const rows = () => db.get('select (select count(*) from attempt) as attempts, (select count(*) from proof) as proofs')
  const askFor = (Mobile: number) => ask('POST', '/verifycode/sms', String(Mobile))
  const check = () => ask('POST', '/verifycode/sms/check', { Mobile: '13900000000', VerifyCode: smsCode() })
  await askFor(13900000000)
  expect((await check()).ret).toBe(200)
  for (let more = 1; more < 5; more++) await askFor(13900000000 + more)
  const before = rows()
  for (let more = 5; more < 15; more++) expect((await askFor(13900000000 + more)).ret).toBe(203)
  sms.length = 1
  for (let more = 0; more < 3; more++) expect((await check()).ret).toBe(200)
  expect(rows()).toEqual(before)
})
