import { beforeEach, expect, test, vi } from 'vitest'
import type { LoginResult, User } from '#model/user.ts'
import { keepLoginInfo } from '#src/app/account/loginInfo.ts'
import { logout } from '#src/app/account/session.ts'
import { findRememberedSignIn, signInWithPassword, signInDestination } from '#src/app/account/signIn.ts'
import { httpUser } from '#src/datas/user.ts'
import { device } from '#src/device/device.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({}))
const kept = stubLocalStorage()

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

test('a sign-in removes only the data of another user or store', async () => {
  answer(200, { Token: 'T', User: user })
  await signInWithPassword(user.Mobile, 'D')
  expect(storage.get('loginInfo')).toEqual(user)
  expect(storage.get('roleStr')).toBeUndefined()
  expect(storage.get('guestSetting')).toBe(true)
  expect(storage.get('warehouseList')).toBeUndefined()

  storage.set('warehouseList', [])
  await signInWithPassword(user.Mobile, 'D')
  expect([storage.get('oftenGoods'), storage.get('warehouseList')]).toEqual([{ sales_sale_1: [61] }, []])

  // The same number with its country code, as older builds stored it.
  storage.set('Mobile', '8613900000001')
  await signInWithPassword(user.Mobile, 'D')
  expect(storage.get('oftenGoods')).toEqual({ sales_sale_1: [61] })

  answer(200, { Token: 'T', User: { ...user, Mobile: '13900000002' } })
  await signInWithPassword('13900000002', 'D')
  expect([storage.get('guestSetting'), storage.get('oftenGoods')]).toEqual([undefined, undefined])
})

test('a sign-out removes the shop\'s data from the phone, but not the user\'s settings', () => {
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
  ['a missing reply', 0, undefined, '网络异常，请稍后再试'],
  ['a refusal with a reason', -1, undefined, '请10分钟后再试'],
])('a sign-in that fails because of %s changes nothing on the phone, and returns the reason', async (_name, ret, Data, told) => {
  answer(ret, Data, '请10分钟后再试')
  expect(await signInWithPassword(user.Mobile, 'D')).toBe(told)
  expect(storage.get('token')).toBeUndefined()
  expect(storage.get('roleStr')).toBe('16')
})

test.each([
  ['the stored password', 'D', '0912345678', '0987654321'],
  ['the last session', undefined, '0912345678', ''],
])('%s signs in only the user who used the phone last, with or without the country code', async (_name, digest, Mobile, other) => {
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

test('a sign-in with the stored password sends the id of the user who stored it; if refused, the password is deleted', async () => {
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
  ['the default store, even if it is closed', 1, [closed], 'home'],
  ['the last store, if the user returns to it', 0, [open, { StoreID: 5, Status: 1 }], 'home', 5],
  ['the only store, if there is one', 0, [open], 7],
  ['the choice of a store, if there are several and one is open', 0, [closed, open], 'choose'],
  ['a refusal, if all stores are closed', 0, [closed, closed], 'closed'],
  ['the user\'s own store, if the list of stores is missing', 0, [], 5],
] as const)('a sign-in leads to %s', (_name, IsDefault, stores, way, back?: number) => {
  expect(signInDestination({ ...user, IsDefault }, [...stores], back)).toBe(way)
})

test('after a restore, each user who has worked with the old data is told once, not once for each store', () => {
  const isToRead = (UserID: number, StoreID: number, Book: string) => {
    keepLoginInfo({ ...user, UserID, StoreID, Book })
    return storage.take('isRestored') ?? false
  }
  expect([isToRead(4, 5, ''), isToRead(4, 6, ''), isToRead(8, 5, '')]).toEqual([false, false, false])
  expect([isToRead(8, 5, 'restored-1'), isToRead(4, 5, 'restored-1'), isToRead(4, 6, 'restored-1')]).toEqual([true, true, false])
  expect([isToRead(9, 5, 'restored-1'), isToRead(4, 6, 'restored-2')]).toEqual([false, true])
})
