import { beforeEach, expect, test, vi } from 'vitest'
import type { LoginResult, User } from '#model/user.ts'
import { keepLoginInfo } from '#src/app/account/loginInfo.ts'
import { logout } from '#src/app/account/session.ts'
import { findRememberedSignIn, signInWithPassword, signInDestination } from '#src/app/account/signIn.ts'
import { httpUser } from '#src/datas/user.ts'
import { device } from '#src/device/device.ts'
import { fakeStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({}))
const kept = fakeStorage()

const user: User = {
  UserID: 4, UserName: 'Li', Mobile: '13900000001', Role: 1, StoreID: 5, ShopName: '', IsDefault: 0, DefaultHome: 1, HomePage: '',
  UserPic: '', WxNickName: '', WxAppOpenID: '',
}
const answer = (ret: number, Data?: LoginResult, Msg?: string) => vi.spyOn(httpUser, 'login').mockResolvedValue({ ret, Data, Msg })

beforeEach(() => {
  kept.clear()
  storage.set('Mobile', user.Mobile)
  storage.set('roleStr', '16')
  storage.set('guestSetting', true)
  storage.set('oftenGoods', { sales_sale_1: [61] })
  storage.set('warehouseList', [])
})

test('a sign-in drops what belonged to the person before; what the same person uses every day stays', async () => {
  answer(200, { Token: 'T', User: user })
  await signInWithPassword(user.Mobile, 'D')
  expect(storage.get('loginInfo')).toEqual(user)
  expect(storage.get('roleStr')).toBeUndefined()
  expect(storage.get('guestSetting')).toBe(true)
  expect(storage.get('warehouseList')).toBeUndefined()

  storage.set('warehouseList', [])
  await signInWithPassword(user.Mobile, 'D')
  expect([storage.get('oftenGoods'), storage.get('warehouseList')]).toEqual([{ sales_sale_1: [61] }, []])

  // The same number, as older builds stored it.
  storage.set('Mobile', '8613900000001')
  await signInWithPassword(user.Mobile, 'D')
  expect(storage.get('oftenGoods')).toEqual({ sales_sale_1: [61] })

  answer(200, { Token: 'T', User: { ...user, Mobile: '13900000002' } })
  await signInWithPassword('13900000002', 'D')
  expect([storage.get('guestSetting'), storage.get('oftenGoods')]).toEqual([undefined, undefined])
})

test('a sign-out leaves nothing of the shop on the phone, and to the person what he is used to', () => {
  const shop = [
    'token', 'loginInfo', 'userId', 'storeRoleID', 'roleStr', 'settleAccountList', 'periodFigures', 'guestInfo',
    'customersList', 'productList', 'supplierList', 'shoppingArr',
  ] as const
  for (const key of shop) kept.set(`vantrel.${key}`, '1')
  storage.set('autoLogin', true)
  logout()
  expect(shop.filter(key => storage.get(key) !== undefined)).toEqual([])
  expect([storage.get('autoLogin'), storage.get('Mobile'), storage.get('oftenGoods')]).toEqual([false, user.Mobile, { sales_sale_1: [61] }])
})

test.each([
  ['a stopped account', 200, { Token: '', User: null }, '该账号已停用，请联系门店管理员！'],
  ['a wrong password', 203, undefined, '用户名或密码错误'],
  ['no answer', 0, undefined, '网络异常，请稍后再试'],
  ['a refusal with a reason', -1, undefined, '请10分钟后再试'],
])('%s changes nothing on the phone and is told', async (_name, ret, Data, told) => {
  answer(ret, Data, '请10分钟后再试')
  expect(await signInWithPassword(user.Mobile, 'D')).toBe(told)
  expect(storage.get('token')).toBeUndefined()
  expect(storage.get('roleStr')).toBe('16')
})

test.each([
  ['the password that it remembers', 'D', '0912345678', '0987654321'],
  ['the session that it has', undefined, '0912345678', ''],
])('%s signs in on a phone only who worked there last, in whatever form his number is typed', async (_name, digest, Mobile, other) => {
  vi.spyOn(device.secrets, 'read').mockResolvedValue(digest)
  vi.spyOn(device.secrets, 'keep').mockResolvedValue()
  vi.spyOn(device.secrets, 'canKeep', 'get').mockReturnValue(digest !== undefined)
  const signedIn = { Token: 'T', User: { ...user, Mobile } }
  answer(200, signedIn)
  vi.spyOn(httpUser, 'goOn').mockResolvedValue({ ret: 200, Data: signedIn })
  storage.set('loginInfo', signedIn.User)
  storage.set('autoLogin', true)
  storage.set('token', 'T')
  const again = await findRememberedSignIn()
  expect(await again?.(other)).toBe('请输入密码')
  for (const own of [Mobile, '84912345678', '0084912345678']) expect(await again?.(own)).toEqual(signedIn.User)
})

test('a phone that signs in by itself names whose password it remembers, and forgets it once that is refused', async () => {
  vi.spyOn(device.secrets, 'read').mockResolvedValue('D')
  const forget = vi.spyOn(device.secrets, 'forget').mockResolvedValue()
  storage.set('loginInfo', user)
  const login = answer(203)
  await signInWithPassword(user.Mobile, 'typed')
  expect(forget).not.toHaveBeenCalled()
  expect(await (await findRememberedSignIn())?.(user.Mobile, 5)).toBe('用户名或密码错误')
  expect(login.mock.calls.slice(-2).map(([{ UserID }]) => UserID)).toEqual([undefined, user.UserID])
  expect(forget).toHaveBeenCalledWith('isRecordPassword')
})

const open = { StoreID: 7, Status: 1 }
const closed = { StoreID: 8, Status: 0 }

test.each([
  ['the store chosen for every sign-in, even when it is closed', 1, [closed], 'home'],
  ['the one that they come back to, without being asked', 0, [open, { StoreID: 5, Status: 1 }], 'home', 5],
  ['the only store', 0, [open], 7],
  ['the one they choose, where one of several is open', 0, [closed, open], 'choose'],
  ['none, where all are closed', 0, [closed, closed], 'closed'],
  ['their own, where the list is missing', 0, [], 5],
] as const)('people enter %s', (_name, IsDefault, stores, way, back?: number) => {
  expect(signInDestination({ ...user, IsDefault }, [...stores], back)).toBe(way)
})

test('that data were restored is read by each person who knew them before, once for all his stores', () => {
  const isToRead = (UserID: number, StoreID: number, Book: string) => {
    keepLoginInfo({ ...user, UserID, StoreID, Book })
    return storage.take('isRestored') ?? false
  }
  expect([isToRead(4, 5, ''), isToRead(4, 6, ''), isToRead(8, 5, '')]).toEqual([false, false, false])
  expect([isToRead(8, 5, 'restored-1'), isToRead(4, 5, 'restored-1'), isToRead(4, 6, 'restored-1')]).toEqual([true, true, false])
  expect([isToRead(9, 5, 'restored-1'), isToRead(4, 6, 'restored-2')]).toEqual([false, true])
})
