/*
 * Runs a table of requests that the server must refuse, handing each row to expectRefusal together
 * with the database. A row holds a title, the refused request, the expected code and message, and
 * a closely related request to set beside it. The requests are closures, so building the table
 * sends none of them. The setup above the table must run first, since the rows share its store,
 * its owner and its employee.
 */
import { test } from 'vitest'
import type { StoreUser } from '#model/store.ts'
import { digestOf, hashPassword } from '#server/accounts/passwords.ts'
import { addUser } from '#server/accounts/users.ts'
import { createProof } from '#server/accounts/verificationCodes.ts'
import { createStore } from '#server/stores/createStore.ts'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const { api, db, signIn, owner } = startTestStore()
const Password = digestOf('abc123')
const PasswordHash = await hashPassword(Password)
// The owner needs a known password, because moving the number and closing the account both send
// its digest.
db.update('user', { PasswordHash }, { UserID: owner })
const taken = '13900000001'
addUser(db, { UserName: '小孙', Mobile: taken })

await api('POST', '/v1/storeuser/invitev1', { Status: 1, Password: 'abc123', RoleID: 4, UserName: '小李', Mobile: '13900000002' })
/**
 * This relies on the list's order by StoreUserID: the owner's row comes before that of the
 * employee just invited.
 */
const [ownerRecord, employee] = (await api<StoreUser[]>('GET', '/storeuser/info/list')).Data ?? []
/**
 * `Before` carries the record as it was listed, so that the server can tell the changed field from
 * the others.
 */
const edit = (member: StoreUser | undefined, change: Partial<StoreUser>) => () =>
  api('PUT', '/storeuser/info', { ...member, ...change, Before: member })

const moveTo = (NewMobile: string) => {
  const Guid = createProof({ db }, NewMobile, 'changeNumber')
  return () => api('PUT', '/user/mobile', { Guid, NewMobile, Password })
}

const closeAccount = (by: typeof api) => () => by('DELETE', `/user/account/cancellation/${Password}`)
/**
 * Each call makes a new owner without employees, so the employee invited above doesn't stand in
 * the way of closing that account.
 */
const openStore = (IsDemo = 0) => {
  const UserID = addUser(db, { UserName: '赵老板', PasswordHash, IsDemo })
  return signIn(UserID, createStore(db, UserID, { ShopName: '街角茶馆' }))
}

test.each<Refusal>([
  [
    'changing the owner\'s mobile number in the list of staff',
    edit(ownerRecord, { Mobile: '13900000003' }), -1, '请在“账户与安全”中更换手机号', edit(ownerRecord, { UserName: '老王' }),
  ],
  [
    'giving an employee the mobile number of another account',
    edit(employee, { Mobile: taken }), 202, '该号码已经注册过', edit(employee, { Mobile: '13900000003' }),
  ],
  ['moving an account to the mobile number of another one', moveTo(taken), 203, '该号码已经注册过', moveTo('13900000004')],
  ['closing the demo account', closeAccount(openStore(1)), 203, '体验账号不能注销', closeAccount(openStore())],
  [
    'closing the account of an owner who still has staff',
    closeAccount(api), 203, '您的店铺还有其他员工，请先在员工管理中删除他们', closeAccount(openStore()),
  ],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
