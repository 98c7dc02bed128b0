/*
 * Checks when a list comes from the phone and when from the server, and what is left in the
 * phone's storage afterwards. `get` and `post` are mocked, while the caching between them and the
 * simulated local storage really runs. A test changes the mocked reply between two reads, so the
 * data that comes back shows which side answered.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { httpCustomer } from '#src/datas/customer.ts'
import { settleAccountName } from '#src/datas/dataConfig.ts'
import { httpOtherIncome } from '#src/datas/finance.ts'
import { get, post } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpStore } from '#src/datas/store.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'

vi.mock('#src/datas/http.ts', () => ({ get: vi.fn(), post: vi.fn() }))

const kept = stubLocalStorage()

/**
 * The reply stands for later calls of `get` until it is replaced. A read that still gives older
 * data must therefore have been answered by the phone.
 */
const mockServerReply = (Data: unknown, ret = 200) => vi.mocked(get).mockResolvedValue({ ret, Data })
const setTime = (time: string) => vi.setSystemTime(new Date(`2024-05-03T${time}`))

beforeEach(() => {
  kept.clear()
  vi.useFakeTimers()
})

test.each([['getProducts', httpProduct.getProducts], ['getCustomers', httpCustomer.getCustomers]])(
  'for ten minutes %s returns the list stored on the phone, then it asks the server again', async (_, read) => {
    setTime('08:00:00')
    mockServerReply([{ Name: 'old' }])
    await read()
    mockServerReply([{ Name: 'new' }])
    setTime('08:09:59')
    expect(await read()).toEqual({ ret: 200, Data: [{ Name: 'old' }] })
    // Exactly ten minutes already count as too old, because the age must be below the limit:
    // 08:09:59 still gets the stored list, 08:10:00 doesn't.
    setTime('08:10:00')
    expect(await read()).toEqual({ ret: 200, Data: [{ Name: 'new' }] })
    mockServerReply([{ Name: 'forced' }])
    expect(await read(true)).toEqual({ ret: 200, Data: [{ Name: 'forced' }] })
  })

test('the phone\'s copy of a list is deleted when a record is added, but stays if the list is read again and the server fails or returns an empty one', async () => {
  mockServerReply([{ IncomeTypeID: 1 }])
  await httpOtherIncome.getIncomeTypes()
  // The empty reply reaches the caller but isn't stored, and neither is the failed one after it.
  // That is why the last unforced read still finds type 1.
  mockServerReply([])
  expect(await httpOtherIncome.getIncomeTypes(true)).toEqual({ ret: 200, Data: [] })
  mockServerReply(undefined, 500)
  expect(await httpOtherIncome.getIncomeTypes(true)).toEqual({ ret: 500, Data: undefined })
  expect(await httpOtherIncome.getIncomeTypes()).toEqual({ ret: 200, Data: [{ IncomeTypeID: 1 }] })

  // The stored list is dropped whatever `ret` the change brings, here 201, so the next read needs
  // no `force` to reach the server.
  vi.mocked(post).mockResolvedValue({ ret: 201, Data: 2 })
  await httpOtherIncome.createIncomeType({ IncomeTypeID: 0, IncomeTypeName: '箱', Icon: '', GroupID: 0, StoreID: 0 })
  mockServerReply([{ IncomeTypeID: 2 }])
  expect(await httpOtherIncome.getIncomeTypes()).toEqual({ ret: 200, Data: [{ IncomeTypeID: 2 }] })
})

test('a list from the server is returned, but not stored on the phone if its storage is full or the user has switched to another store', async () => {
  kept.set('vantrel.productList', '[{"ProductID":1}]')
  mockServerReply([{ ProductID: 2 }])
  const full = vi.spyOn(localStorage, 'setItem').mockImplementation(() => { throw new DOMException('full', 'QuotaExceededError') })
  expect(await httpProduct.getProducts(true)).toEqual({ ret: 200, Data: [{ ProductID: 2 }] })
  full.mockRestore()
  // Product 1 was stored before, so this also expects that no older copy stays behind when the new
  // list doesn't fit.
  expect(storage.get('productList')).toBeUndefined()

  // The read is started but not awaited, so that the store changes while the reply is still on its
  // way.
  const read = httpProduct.getUnits()
  kept.set('vantrel.loginInfo', '{"StoreID":2}')
  await read
  expect(storage.get('unitList')).toBeUndefined()
})

test('a list from the server isn\'t stored on the phone if another user has signed in before it arrives', async () => {
  kept.set('vantrel.loginInfo', '{"UserID":1,"StoreID":1}')
  mockServerReply([{ SettleAccountID: 4, Balance: 900 }])
  const read = httpStore.getSettleacCounts()
  kept.set('vantrel.loginInfo', '{"UserID":2,"StoreID":1}')
  await read
  expect(storage.get('settleAccountList')).toBeUndefined()
})

test('settleAccountName returns the name of a payment account after the list of accounts has been read', async () => {
  mockServerReply([{ SettleAccountID: 4, SettleAccountName: 'Cash' }])
  await httpStore.getSettleacCounts()
  // Account 4 is known, 0 means that no account is given and yields an empty text, and 5 isn't
  // among the accounts that were read.
  expect([4, 0, 5].map(settleAccountName)).toEqual(['Cash', '', undefined])
})

test('getStoreUsers returns only current employees, or also former ones if all are requested', async () => {
  // `IsValid` is a text, and '0' counts as true in a plain condition, so the second employee is
  // only left out if the value itself is compared.
  const staff = [{ UserID: 1, IsValid: '1' }, { UserID: 2, IsValid: '0' }]
  mockServerReply(staff)
  expect((await httpStore.getStoreUsers()).Data).toEqual([staff[0]])
  expect((await httpStore.getStoreUsers(true)).Data).toEqual(staff)
})
