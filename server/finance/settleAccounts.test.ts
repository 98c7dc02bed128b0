import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import { book } from '#server/ledger/ledger.ts'
import { accountMovement } from '#server/ledger/movements.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const blank = {
  SettleAccountID: 0, GroupID: 0, StoreID: 0, SettleAccountName: '', AccountTypeID: 2,
  Balance: 0, AccountName: '', Account: 0, QRCode: '', UseQRCode: false, IsDefault: false,
}

const shop = () => {
  const store = startTestStore()
  const list = async () => (await store.api<SettleAccount[]>('GET', '/settleaccounts')).Data ?? []
  const named = async (name: string) => (await list()).find(({ SettleAccountName }) => SettleAccountName === name)
  return { ...store, list, named }
}

test('entering a new account balance adds only its difference from the one shown, so money received since then is kept', async () => {
  const { api, db, StoreID, named } = shop()
  const loaded = await named('微信')
  book({ db, StoreID }, { Kind: 'XSD', OrderID: 1, OrderDate: '2024-05-01' }, [accountMovement(loaded?.SettleAccountID ?? 0, 10)])
  await api('PUT', '/settleaccount', { ...loaded, SettleAccountName: '微信支付', Before: { SettleAccountName: '微信' } })
  expect((await named('微信支付'))?.Balance).toBe(10)
  await api('PUT', '/settleaccount', { ...loaded, Balance: '100.50', Before: { Balance: 0 } })
  expect((await named('微信支付'))?.Balance).toBe(110.5)
  // Without `Before`, the server doesn't know which balance the caller saw, so it changes nothing.
  await api('PUT', '/settleaccount', { ...loaded, Balance: 7 })
  expect((await named('微信'))?.Balance).toBe(110.5)
})

test('an account with a huge balance can be renamed, but entering a balance that is too large is refused', async () => {
  const { api, db, StoreID, named } = shop()
  const full = (await named('微信'))?.SettleAccountID ?? 0
  for (let OrderID = 1; OrderID <= 20; OrderID++) book({ db, StoreID }, { Kind: 'XSD', OrderID, OrderDate: '2024-05-01' }, [accountMovement(full, 9e9)])
  const loaded = await named('微信')
  expect((await api('PUT', '/settleaccount', { ...loaded, SettleAccountName: '微信支付', Before: { SettleAccountName: '微信' } })).ret).toBe(204)
  expect((await api('PUT', '/settleaccount', { ...loaded, Balance: 180e9 - 50, Before: { Balance: 180e9 } })).ret).toBe(204)
  expect((await named('微信支付'))?.Balance).toBe(180e9 - 50)

  expect(await api('PUT', '/settleaccount', { ...loaded, Balance: 6901234567892 }))
    .toMatchObject({ ret: -400, Msg: '“当前余额”的数字太大，无法保存', Field: '当前余额' })
  expect(await api('PUT', '/settleaccount', { ...loaded, Balance: 'abc' })).toMatchObject({ ret: -400, Msg: '提交的内容有误，请检查后重试' })
})

test('account balances are sent only to people who may see funds', async () => {
  const { addEmployee } = shop()
  const isTold = async (RoleID: number) => {
    const { api: own } = addEmployee(RoleID, '小杨')
    const accounts = [
      ...(await own<SettleAccount[]>('GET', '/settleaccounts')).Data ?? [],
      (await own<SettleAccount>('GET', '/settleaccount/1')).Data,
    ]
    expect(accounts).toHaveLength(5)
    return accounts.map(each => each && 'Balance' in each)
  }
  const [accountant, seller] = [2, 4]
  expect([await isTold(accountant), await isTold(seller)]).toEqual([Array(5).fill(true), Array(5).fill(false)])
})

test('a store can\'t delete its cash account, its default account or a used one', async () => {
  const { api, db, StoreID, list, named } = shop()
  const add = async (SettleAccountName: string, fields = {}) =>
    api<number>('POST', '/settleaccount', { ...blank, SettleAccountName, ...fields })
  const { Data: bank = 0 } = await add('建行', { IsDefault: true, Balance: '5' })
  expect((await list()).filter(({ IsDefault }) => IsDefault).map(({ SettleAccountName, Balance }) => [SettleAccountName, Balance]))
    .toEqual([['建行', 5]])
  expect((await add(' 建行')).ret).toBe(202)

  const remove = async (name: string) => (await api('DELETE', `/settleaccount/${(await named(name))?.SettleAccountID}`)).ret
  const used = (await named('支付宝'))?.SettleAccountID ?? 0
  book({ db, StoreID }, { Kind: 'XSD', OrderID: 1, OrderDate: '2024-05-01' }, [accountMovement(used, 10)])
  expect([await remove('现金'), await remove('建行'), await remove('支付宝'), await remove('微信')]).toEqual([205, 205, 205, 200])

  // Another account can become the default one, but the default can't just be switched off.
  await api('PUT', '/settleaccount', { ...blank, SettleAccountID: bank, SettleAccountName: '建行', Balance: 5 })
  expect((await named('建行'))?.IsDefault).toBe(1)
})
