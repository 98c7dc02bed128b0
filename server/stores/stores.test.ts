/*
 * Exercises accounts, staff and stores through the HTTP API, with a new store from shop() in each
 * test. Requests go out as the owner through `api`, or under another session's token through
 * `call`, where an empty token means that nobody is signed in. Tests write to the database
 * directly where they need a state that requests wouldn't give them quickly, such as an old date
 * or a proven phone number. Verification codes and new passwords are read from the latest SMS, so
 * the order of requests matters.
 */
import { expect, test } from 'vitest'
import { dataSetID } from '#model/dataSet.ts'
import type { SettleAccount } from '#model/finance.ts'
import type { Reply } from '#model/reply.ts'
import type { Store, StoreUser } from '#model/store.ts'
import type { LoginResult, User } from '#model/user.ts'
import { createProof } from '#server/accounts/verificationCodes.ts'
import { digestOf, hashPassword } from '#server/accounts/passwords.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { findAccountByWeChat, addUser } from '#server/accounts/users.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const key = '0'.repeat(32)

/**
 * Adds to the test store the steps that the staff tests repeat. The store's own signIn, which
 * takes a UserID and a StoreID, is handed on as signInAs, because signIn here goes through the
 * login request with a phone number and a password.
 */
const shop = () => {
  const store = startTestStore()
  const { api, call, sms, owner } = store
  const invite = (Mobile: string, RoleID = 4) => api('POST', '/v1/storeuser/invitev1', {
    Status: 1, Email: '', Password: 'abc123', RoleID, UserName: '小李', Mobile, IsValid: true,
  })
  // The login takes the digest of the password, whereas the invitation takes the plain text and
  // its handler makes the digest. Both must use digestOf, or the two wouldn't match.
  const signIn = async (Mobile: string, password = 'abc123') =>
    (await call<LoginResult>('', 'POST', `/user/applet/login/${key}`, { Mobile, Password: digestOf(password) })).Data
  // This works because `api` calls as the owner: for other roles the list has empty Mobile fields.
  const findMember = async (mobile: string) =>
    (await api<StoreUser[]>('GET', '/storeuser/info/list')).Data?.find(({ Mobile }) => Mobile === mobile)
  // Only the newest message is read, so the code must be used before another SMS goes out. Without
  // a code in it, the result is an empty string.
  const smsCode = () => /验证码是(\d+)/.exec(sms.at(-1)?.Text ?? '')?.[1] ?? ''
  // The code is read at the moment of the call, so an acceptinvite request must have been answered
  // before. Two joins started together send the same code, which is how the tests imitate a
  // repeated request.
  const join = (mobile: string) => call('', 'GET', `/storeuser/checkacceptinvitecodev1/${owner}/${mobile}/${smsCode()}`)
  return { ...store, signInAs: store.signIn, invite, signIn, findMember, smsCode, join }
}

test('an employee signs in with the rights of the role, until the owner marks them as having left', async () => {
  const { api, call, invite, signIn, findMember } = shop()
  expect((await invite('13900000001')).ret).toBe(201)
  // The number now belongs to somebody who works here, which findJoinError reports as -2011.
  expect((await invite('13900000001')).ret).toBe(-2011)
  const token = (await signIn('13900000001'))?.Token ?? ''
  const rights = (await call<{ StoreRoleID: number, StoreBaseAuthID: number }[]>(token, 'GET', '/store/user/storeauth/list')).Data
  expect(rights?.[0]?.StoreRoleID).toBe(4)
  expect(rights?.map(({ StoreBaseAuthID }) => StoreBaseAuthID)).toContain(16)
  expect((await call(token, 'POST', '/v1/storeuser/invitev1', {})).ret).toBe(-202)

  const row = await findMember('13900000001')
  expect((await api('PUT', '/storeuser/info', { ...row, IsValid: false })).ret).toBe(204)
  // Marking an employee as having left also ends their sessions in the store, so a token from
  // before stops working at once.
  expect((await call(token, 'GET', '/user/info')).ret).toBe(401)
  expect(await signIn('13900000001')).toEqual({ Token: '', User: null })

  // Resetting the password is also a way back: the handler sets IsValid to 1 again, so the sign-in
  // below needs no further edit of the staff list.
  expect((await api('PUT', `/user/password/reset/${row?.UserID}`, `'${digestOf('new456')}'`)).ret).toBe(204)
  expect(await signIn('13900000001', 'new456')).toMatchObject({ User: { Role: 2 } })
})

test('an owner who edits an employee\'s record changes only the edited fields', async () => {
  const { api, call, invite, signIn, findMember } = shop()
  await invite('13900000001')
  const row = await findMember('13900000001')
  const { Token = '' } = await signIn('13900000001') ?? {}
  // The employee changes the name after the owner has loaded `row`, which is out of date from here
  // on.
  await call(Token, 'PUT', '/user/usrename', { UserName: '李晓梅' })
  // `row` still has the old name, but `Before` lists only RoleID as edited. The merge must
  // therefore take the role from the owner and keep the name that the employee chose.
  expect((await api('PUT', '/storeuser/info', { ...row, RoleID: 5, Before: { RoleID: 4 } })).ret).toBe(204)
  expect(await findMember('13900000001')).toMatchObject({ UserName: '李晓梅', RoleName: '仓库管理员', IsValid: '1' })
  // The session is still valid after the change of role; -403 comes from the rights of role 5, not
  // from a lost sign-in.
  expect((await call(Token, 'GET', '/customers')).ret).toBe(-403)

  // The new number may be another person's, so the employee is signed out.
  expect((await api('PUT', '/storeuser/info', { ...row, Mobile: '13900000009', Before: { Mobile: '13900000001' } })).ret).toBe(204)
  expect((await call(Token, 'GET', '/user/info')).ret).toBe(401)
})

test('an owner can\'t create an account that can never sign in, since it would block its phone number', async () => {
  const { api, signIn } = shop()
  // The Status of 0 has no effect: the handler doesn't read it and creates the account with Status
  // 1.
  await api('POST', '/v1/storeuser/invitev1', { Status: 0, Password: 'abc123', RoleID: 4, UserName: '小李', Mobile: '13900000001' })
  expect(await signIn('13900000001')).toMatchObject({ User: { Role: 2 } })
})

test('an owner can\'t set the password of an employee who joins another owner\'s store at the same moment', async () => {
  const { db, api, invite, findMember } = shop()
  await invite('13900000001')
  const { UserID = 0 } = await findMember('13900000001') ?? {}
  // Joining this store later makes IsMade false, because the employee then has a place with a
  // different Creator.
  const rival = createStore(db, addUser(db, { UserName: '赵老板' }), { ShopName: '对手' })
  const { transaction } = db
  // The password handler hashes first and checks the employee inside its transaction. Replacing
  // `transaction` places the rival's joinStore exactly between the two, which real requests would
  // hit only by chance.
  db.transaction = run => {
    // The real method goes back before anything else, so the extra step happens once and later
    // transactions run as usual.
    db.transaction = transaction
    joinStore(db, rival, UserID, 4, new Date())
    return transaction(run)
  }
  // A check made before the hashing would still have found the employee in one owner's stores
  // only, and the new password would have been saved.
  expect((await api('PUT', `/user/password/reset/${UserID}`, `'${digestOf('abc123')}'`)).ret).toBe(-1)
})

test('an owner can\'t take over somebody\'s account by adding its phone number to the staff list', async () => {
  const { db, owner, call, api, invite, signIn, join, findMember } = shop()
  // This account has no Maker, so mayRehire is false for the owner, and only an invitation
  // confirmed by the holder can lead into the store.
  const newcomer = addUser(db, { UserName: '外人', Mobile: '13900000002', PasswordHash: await hashPassword(digestOf('own123')) })
  expect(await invite('13900000002')).toMatchObject({ ret: -1 })
  expect(await findMember('13900000002')).toBeUndefined()

  // After joining with a code, the user keeps the account: the owner can't change its password or number.
  await call('', 'GET', `/storeuser/acceptinvite/${owner}/13900000002`)
  expect((await join('13900000002')).ret).toBe(201)
  expect((await api('PUT', `/user/password/reset/${newcomer}`, `'${digestOf('abc123')}'`)).ret).toBe(-1)
  const row = await findMember('13900000002')
  expect((await api('PUT', '/storeuser/info', { ...row, Mobile: '13900000003' })).ret).toBe(-1)
  // The role belongs to the place in the store and not to the account, so the owner may change it
  // even where IsMade is false.
  expect((await api('PUT', '/storeuser/info', { ...row, RoleID: 4 })).ret).toBe(204)
  // The account still works after its holder has left the store.
  expect((await api('PUT', '/storeuser/info', { ...row, IsValid: false })).ret).toBe(204)
  // The holder's own password still works, but the session belongs to no store, hence the StoreID
  // of 0.
  expect(await signIn('13900000002', 'own123')).toMatchObject({ User: { StoreID: 0 } })
})

test('repeating the request that added an employee corrects the phone number, unless the employee has signed in', async () => {
  const { app, db, owner, StoreID, signIn, findMember } = shop()
  const token = openSession(db, owner, StoreID)
  // The fixed request-id makes these calls count as tries of one submission. That is what allows
  // the handler to replace the account which the first try created.
  const invite = async (Mobile: string) => (await app.inject({
    method: 'POST', url: `${apiRoot}/v1/storeuser/invitev1/${token}`, headers: { 'request-id': 'staff' },
    payload: { Status: 1, Password: 'abc123', RoleID: 4, UserName: '小李', Mobile },
  })).json().ret
  // Repeating the request corrects a mistyped number, but doesn't take that of a colleague.
  expect([await invite('13900000001'), await invite('13800000001'), await findMember('13900000001')])
    .toMatchObject([201, -2011, { UserName: '小李' }])
  // The refused try had already deleted these records, but its exception rolled the transaction
  // back. The account is therefore still there to be compared below.
  const first = await findMember('13900000001')
  expect([await invite('13900000002'), await findMember('13900000001')]).toEqual([201, undefined])
  // The corrected account takes over the UserID of the first try, which earlierRecordID finds and
  // addEmployeeAccount passes on.
  expect((await findMember('13900000002'))?.UserID).toBe(first?.UserID)

  // After the employee has signed in, repeating the owner's request no longer changes the number of the employee's account,
  // even if the employee's session has ended.
  await signIn('13900000002')
  const { UserID } = await findMember('13900000002') ?? {}
  db.run('delete from session where UserID = ?', UserID)
  // The first account now counts as used, so the handler leaves it alone and creates a second one.
  // Both numbers are on the staff list afterwards.
  expect([await invite('13900000003'), (await findMember('13900000002'))?.UserID]).toEqual([201, UserID])
  expect((await findMember('13900000003'))?.UserID).not.toBe(UserID)
})

test('a user with a store of their own can work for one other owner, but not for two', async () => {
  const { db, owner, call, join } = shop()
  // findJoinError leaves out stores that the user created, unless it is the very store to be
  // joined. The fruit stall therefore doesn't count as an employer.
  createStore(db, addUser(db, { UserName: '摊主', Mobile: '13900000004' }), { ShopName: '水果摊' })
  const ask = async (inviter: number) => (await call('', 'GET', `/storeuser/acceptinvite/${inviter}/13900000004`)).ret
  expect([await ask(owner), (await join('13900000004')).ret]).toEqual([201, 201])
  const rival = addUser(db, { UserName: '别人' })
  createStore(db, rival, { ShopName: '对门' })
  // Entering the code proved the number, and the place in the first owner's store is still valid.
  // That makes the first owner an employer, and the rival gets -2012.
  expect(await ask(rival)).toBe(-2012)
})

test.each([
  ['a mobile number', '13900000001'],
  ['a number too short for a mobile phone', '888888'],
])('a former employee with %s is added again without an invitation only by the owner who created the account', async (_, mobile) => {
  const { db, api, invite, signIn, findMember, signInAs, StoreID, owner, join, call } = shop()
  // Opens one more store for the given user and returns a function that adds the same person to
  // its staff. With `owner` it is a second store of the same owner, with another user that of a
  // rival.
  const shopOf = (UserID: number) => {
    const ask = signInAs(UserID, createStore(db, UserID, { ShopName: '对门' }))
    return (Password: string) => ask('POST', '/v1/storeuser/invitev1', { Status: 1, Password, RoleID: 4, UserName: '小李', Mobile: mobile })
  }
  await invite(mobile)
  const { UserID = 0, StoreUserID } = await findMember(mobile) ?? {}
  // Employees of one store keep their password when the owner adds them to another.
  expect(await shopOf(owner)('other1')).toMatchObject({ ret: 201, Data: { keepsPassword: true } })
  // The password 'other1' was ignored, because the person was at work in the first store. Signing
  // in works only with the password from the first invitation.
  expect([(await signIn(mobile, 'other1'))?.User, (await signIn(mobile))?.User?.UserID]).toEqual([undefined, UserID])

  // The place in the owner's second store has to go too. Otherwise the person would still count as
  // at work, and the invitation below would keep the password instead of setting it.
  db.run('delete from storeuser where UserID = ? and StoreID <> ?', UserID, StoreID)
  await api('DELETE', `/storeuser/${StoreUserID}`)
  const rival = shopOf(addUser(db, { UserName: '别人' }))
  // The person works nowhere at this point, but the rival isn't the Maker of the account, so
  // mayRehire stays false.
  expect((await rival('abc123')).ret).toBe(-1)
  // The owner is the Maker, so the old account is taken back under the same UserID, with the
  // password set anew and the new role.
  expect(await invite(mobile, 5)).toMatchObject({ ret: 201, Data: { keepsPassword: false } })
  expect(await findMember(mobile)).toMatchObject({ UserID, RoleID: 5 })
  expect(await signIn(mobile)).toMatchObject({ User: { StoreID } })

  // A former employee who has opened a store can only be taken back by invitation.
  await api('DELETE', `/storeuser/${(await findMember(mobile))?.StoreUserID}`)
  // The new store gives the person a place under a Creator other than the owner, which is enough
  // for mayRehire to refuse.
  createStore(db, UserID, { ShopName: '水果摊' })
  expect((await invite(mobile)).ret).toBe(-1)
  // The rest needs a code sent by SMS, so the case with the six-digit number ends here.
  if (mobile.length < 11) return
  await call('', 'GET', `/storeuser/acceptinvite/${owner}/${mobile}`)
  expect((await join(mobile)).ret).toBe(201)
})

test('an owner who adds a stranger\'s number to the staff list can\'t keep that person from joining another store', async () => {
  const { db, owner, StoreID, signInAs, call, join, findMember, sms, signIn } = shop()
  const stranger = addUser(db, { UserName: '骗子', Mobile: '13900000009' })
  const list = signInAs(stranger, createStore(db, stranger, { ShopName: '对门' }))
  await list('POST', '/v1/storeuser/invitev1', { Status: 1, Password: 'abc123', RoleID: 4, UserName: '小李', Mobile: '13900000001' })
  // The stranger chose the password, so this session stands for one that the stranger opened in
  // the account of the number's holder.
  const { Token = '' } = await signIn('13900000001') ?? {}
  // A linked WeChat account would be another way to sign in, so the test checks below that it is
  // gone after joining.
  db.update('user', { WxAppOpenID: 'wx-stranger' }, { Mobile: '13900000001' })

  expect((await call('', 'GET', `/storeuser/acceptinvite/${owner}/13900000001`)).ret).toBe(201)
  // The second request is a repeated one, as after a lost reply.
  expect(await Promise.all([join('13900000001'), join('13900000001')]))
    .toMatchObject([{ Data: { ReturnResult: 1 } }, { Data: { ReturnResult: 1 } }])
  const { UserID } = await findMember('13900000001') ?? {}
  // Joining with the code shows who holds the number. The earlier session ends, and the password
  // that the stranger chose no longer works.
  expect([(await call(Token, 'GET', '/user/info')).ret, (await signIn('13900000001'))?.User]).toEqual([401, undefined])
  expect(findAccountByWeChat(db, 'wx-stranger')).toBeUndefined()
  expect((await list('PUT', `/user/password/reset/${UserID}`, `'${digestOf('abc123')}'`)).ret).toBe(-1)
  // The holder gets a new password by SMS, which is the last message sent.
  const password = /密码是(\w+)/.exec(sms.at(-1)?.Text ?? '')?.[1] ?? ''
  // Joining by invitation brings no rights yet, so the test gives role 4 before it signs in.
  db.run('update storeuser set RoleID = 4 where StoreID = ?', StoreID)
  expect(await signIn('13900000001', password)).toMatchObject({ User: { StoreID } })
})

test('being on one owner\'s staff list doesn\'t keep a user from joining another store, but working there does', async () => {
  const { db, owner, call, api, invite, findMember, signIn } = shop()
  const rival = addUser(db, { UserName: '别人' })
  createStore(db, rival, { ShopName: '对门' })
  await invite('13900000001', 1)
  const { UserID = 0 } = await findMember('13900000001') ?? {}
  // The date puts the place in the store before the proof of the number that follows. By
  // isEmployerSql, the owner then counts as an employer only once the user has documents there.
  db.update('storeuser', { Created: '2024-05-06T09:00:00' }, { UserID })
  await call('', 'PUT', '/user/password/reset', {
    GUID: createProof({ db }, '13900000001', 'account'), Mobile: '13900000001', Password: digestOf('own123'),
  })
  const ask = async (inviter: number) => (await call('', 'GET', `/storeuser/acceptinvite/${inviter}/13900000001`)).ret
  // The owner gets -2011 because places with the same Creator count without any proof of work. The
  // rival's invitation goes through, since the user has done nothing in the first store so far.
  expect([await ask(owner), await ask(rival)]).toEqual([-2011, 201])

  const { Token = '' } = await signIn('13900000001', 'own123') ?? {}
  const [account] = (await api<{ SettleAccountID: number }[]>('GET', '/settleaccounts')).Data ?? []
  // Booking an income leaves a posting with the employee as operator. This is the sign of real
  // work that isEmployerSql looks for, so the same rival is refused next.
  expect((await call(Token, 'POST', '/otherincome', { Pay: 5, SettleAccountID: account?.SettleAccountID })).ret).toBe(201)
  expect(await ask(rival)).toBe(-2012)
})

test('an invitation leads to the store that it names, and a former employee is told why joining is refused', async () => {
  const { db, owner, call, api, invite, findMember, smsCode, StoreID } = shop()
  const second = createStore(db, owner, { ShopName: '分店' })
  // The owner's last store is now a different one from the store in the invitation, so only the
  // StoreID in the address can lead to the right one.
  db.update('user', { LastStoreID: second }, { UserID: owner })
  await call('', 'GET', `/storeuser/acceptinvite/${owner}/13900000004/${StoreID}`)
  expect((await call('', 'GET', `/storeuser/checkacceptinvitecodev1/${owner}/13900000004/${smsCode()}/${StoreID}`)).ret).toBe(201)
  expect(db.all("select StoreID from storeuser join user using (UserID) where Mobile = '13900000004'")).toEqual([{ StoreID }])

  await invite('13900000001')
  await api('PUT', '/storeuser/info', { ...await findMember('13900000001'), IsValid: false })
  // The former employee's place is still there with IsValid 0, which gives -2013. Had it been
  // deleted, nothing would tell this person from a newcomer.
  expect(await call('', 'GET', `/storeuser/acceptinvite/${owner}/13900000001/${StoreID}`)).toMatchObject({ ret: -2013 })
})

test('an invited user joins with a verification code and has no rights yet; repeating the request succeeds, but doesn\'t send a second password', async () => {
  const { owner, call, sms, join, signIn, StoreID } = shop()
  const address = `/storeuser/acceptinvite/${owner}/13900000004`
  expect(await call('', 'GET', address)).toMatchObject({ ret: 201, Data: 1 })
  // Asking again at once is refused, and the count of messages below confirms that no second code
  // went out.
  expect((await call('', 'GET', address)).ret).toBe(-1)
  expect((await call('', 'GET', `/storeuser/checkacceptinvitecodev1/${owner}/13900000004/x`)).ret).toBe(203)
  const twice = await Promise.all([join('13900000004'), join('13900000004')])
  expect(twice).toMatchObject([{ ret: 201, Data: { ReturnResult: 1 } }, { ret: 201, Data: { ReturnResult: 1 } }])
  // One message carried the code and the other the password. The wrong code and the repeated join
  // sent nothing.
  expect(sms).toHaveLength(2)
  const password = /密码是(\w+)/.exec(sms.at(-1)?.Text ?? '')?.[1] ?? ''
  const { Token = '', User } = await signIn('13900000004', password) ?? {}
  // Nobody has entered a name yet, so the account is called by its number, with the middle digits
  // hidden.
  expect(User?.UserName).toBe('139****0004')
  // The list itself may be read without a role and is simply empty. Opening the store, which needs
  // a right, gives -403.
  expect(await call(Token, 'GET', '/store/user/storeauth/list')).toMatchObject({ ret: 200, Data: [] })
  expect((await call(Token, 'GET', `/store/${StoreID}`)).ret).toBe(-403)
})

test('a phone number stored with the country code 84 also works without it, to join a store and to erase a store\'s data', async () => {
  const { db, owner, StoreID, api, call, join, sms, signIn } = shop()
  const rival = addUser(db, { UserName: '别人' })
  // The country code takes the place of the leading 0, so 84912345678 and 0912345678 are the same
  // number. The account is unproved, so its place with the rival doesn't keep the user from
  // joining elsewhere.
  joinStore(
    db,
    createStore(db, rival, { ShopName: '对门' }),
    addUser(db, { UserName: '阿明', Mobile: '84912345678', Maker: rival, IsProved: 0 }),
    4,
    new Date(),
  )
  await call('', 'GET', `/storeuser/acceptinvite/${owner}/0912345678`)
  expect(await join('0912345678')).toMatchObject({ Data: { ReturnResult: 1 } })
  // The name shows that the existing account was found under the other spelling, and no second one
  // was created.
  expect(await signIn('0912345678', /密码是(\w+)/.exec(sms.at(-1)?.Text ?? '')?.[1])).toMatchObject({ User: { UserName: '阿明' } })

  db.update('user', { Mobile: '84987654321' }, { UserID: owner })
  // The proof is made for the spelling with 0, while the owner's account has the one with 84.
  // Erasing succeeds only if the two are matched.
  createProof({ db }, '0987654321', 'account')
  expect((await api('DELETE', `/store/data/clear/${StoreID}`)).ret).toBe(200)
})

test('a user who never entered a name is called by the phone number, even after it changes', async () => {
  const { db, signInAs } = shop()
  const readNameAfterNumberChange = async (UserName: string, NewMobile: string) => {
    const UserID = addUser(db, { UserName, Mobile: '13900000001', PasswordHash: await hashPassword(digestOf('own123')) })
    // The user belongs to no store, so the session is opened with a StoreID of 0.
    const own = signInAs(UserID, 0)
    await own('PUT', '/user/mobile', { Guid: createProof({ db }, NewMobile, 'changeNumber'), NewMobile, Password: digestOf('own123') })
    return (await own<{ UserName: string }>('GET', '/user/info')).Data?.UserName
  }
  // The calls must run one after the other, because each starts with 13900000001 and frees it by
  // moving to another number. A name equal to the full number becomes the new full number, a
  // masked one the new masked one, and a name that was typed in stays.
  expect([
    await readNameAfterNumberChange('13900000001', '13900000002'),
    await readNameAfterNumberChange('139****0001', '13900000003'),
    await readNameAfterNumberChange('赵老板', '13900000004'),
  ]).toEqual(['13900000002', '139****0003', '赵老板'])
})

test('a customer\'s store is found by its number, but never the caller\'s own store', async () => {
  const { db, api, StoreID } = shop()
  const other = createStore(db, addUser(db, { UserName: '摊主' }), { ShopName: '水果摊' })
  // The address takes the StoreNo, which is what other stores know, so it is looked up from the
  // StoreID first.
  const find = async (id: number) => (await api(
    'GET',
    `/customer/0/${db.get<{ StoreNo: number }>('select StoreNo from store where StoreID = ?', id)?.StoreNo}`,
  )).ret
  expect([await find(other), await find(StoreID)]).toEqual([200, 404])
})

test('only the owner can erase a store, with a verification code sent to the account\'s number', async () => {
  const { db, api, StoreID, owner, invite, signIn, call } = shop()
  await invite('13900000001', 1)
  const master = (await signIn('13900000001'))?.Token ?? ''
  await api('POST', '/unit', { UnitID: 0, UnitName: '麻袋' })
  const units = async () => JSON.stringify((await api('GET', '/units')).Data)
  const erase = () => api('DELETE', `/store/data/clear/${StoreID}`)
  const proveNumber = (mobile: string) => createProof({ db }, mobile, 'account')

  // This proves the employee's number and not the owner's. It helps neither the employee, who
  // isn't the owner, nor the owner, whose own number remains unproved.
  proveNumber('13900000001')
  expect((await call(master, 'DELETE', `/store/${StoreID}`)).ret).toBe(-1)
  expect((await erase()).ret).toBe(-1)
  proveNumber('13800000001')
  // This is another session of the same owner, and the owner's number has just been proved. It is
  // refused all the same, while the first session can erase the store further down.
  const stolen = openSession(db, owner, StoreID, 'the owner\'s phone')
  expect((await call(stolen, 'DELETE', `/store/data/clear/${StoreID}`)).ret).toBe(-1)
  // The refused requests must have left the data as they were, which the unit added above shows.
  expect(await units()).toContain('麻袋')
  expect((await erase()).ret).toBe(200)
  expect(await units()).not.toContain('麻袋')
  // Erasing doesn't leave the store bare: it still has accounts to book on.
  expect((await api('GET', '/settleaccounts')).Data).not.toEqual([])
  // Other phones still have the deleted data, so they must sign in again.
  expect((await call(master, 'GET', '/units')).ret).toBe(401)

  proveNumber('13800000001')
  const numberOf = (id: number) => db.get<{ StoreNo: number }>('select StoreNo from store where StoreID = ?', id)?.StoreNo ?? 0
  // The number has to be read before the deletion. For a store that no longer exists numberOf
  // gives 0, and then any new number would pass the comparison at the end.
  const StoreNo = numberOf(StoreID)
  expect((await api('DELETE', `/store/${StoreID}`)).ret).toBe(200)
  // Deleting the store ends the owner's session too, so even the list of stores needs a new
  // sign-in.
  expect((await api('GET', '/store/list')).ret).toBe(401)
  expect(db.all('select 1 from storeuser where StoreID = ?', StoreID)).toEqual([])
  // Other stores know a store by its number, so a deleted one's number isn't used again.
  expect(numberOf(createStore(db, owner, { ShopName: '新店' }))).toBeGreaterThan(StoreNo)
})

test('a phone that still shows erased data can\'t change new ones, and document numbers don\'t begin again', async () => {
  const { app, db, owner, StoreID } = shop()
  const token = openSession(db, owner, StoreID)
  // Sends a request with headers of the test's choice, since this test depends on `store`, `book`
  // and `request-id`. The token goes at the end of the path.
  const ask = async <T>(
    method: 'GET' | 'POST' | 'DELETE',
    path: string,
    headers: Record<string, string> = {},
    payload?: object,
  ): Promise<Reply<T>> =>
    (await app.inject({ method, url: `${apiRoot}${path}/${token}`, payload, headers })).json()
  // Gives the ID of the data set that the server has now. It differs after the erasure, so a phone
  // that still sends the earlier one can be recognised.
  const book = async () => dataSetID((await ask<User>('GET', '/user/info')).Data?.Book)
  // Returns the number of the new document. The account is looked up on each call, so the second
  // expense doesn't rely on one from before the erasure.
  const spend = async () => {
    const [cash] = (await ask<SettleAccount[]>('GET', '/settleaccounts')).Data ?? []
    return (await ask<number>('POST', '/otherexpenditure', {}, { Pay: 30, SettleAccountID: cash?.SettleAccountID })).Data
  }
  const [before, first] = [await book(), await spend()]

  createProof({ db }, '13800000001', 'account')
  // Both tries carry the same request-id and the data set from before. The second must get the
  // reply of a repeated request, although its data set is out of date by then.
  const erase = () => ask('DELETE', `/store/data/clear/${StoreID}`, { 'request-id': 'erase', book: before })
  // The same phone asks again, as after a lost reply.
  expect([(await erase()).ret, (await erase()).ret]).toEqual([200, 200])
  const second = await spend()
  // The second expense is the only one left after the erasure, but its number goes on from the
  // first.
  expect([first, second]).toEqual([1, 2])

  const remove = (headers = {}) => ask('DELETE', `/otherexpenditure/${second}`, headers)
  // The store is right and only the data set is old, so the refusal rests on `book` alone. The
  // document stays, which lets the last request of this test delete it.
  expect(await remove({ store: String(StoreID), book: before })).toMatchObject({ ret: -1, Msg: '门店已切换，请重新选择门店' })
  expect(await ask('GET', '/settleaccounts', { store: String(StoreID), book: await book() })).toMatchObject({ ret: 200 })
  // Older releases of the app don't send the store and its data set.
  expect(await remove()).toMatchObject({ ret: 200 })
})

test('a request that waits while the store\'s data are erased is refused', async () => {
  const { db, api, addEmployee, StoreID } = shop()
  const colleague = addEmployee(1).api
  createProof({ db }, '13800000001', 'account')
  // Both requests are under way together, with the erasure started first. The colleague's session
  // was valid when the request was sent, so the change of data has to be noticed after the wait.
  const [erased, late] = await Promise.all([api('DELETE', `/store/data/clear/${StoreID}`), colleague('POST', '/customer', { Name: '老顾客' })])
  expect([erased.ret, late]).toMatchObject([200, { ret: -1, Msg: '门店已切换，请重新选择门店' }])
  // The refused customer must not turn up in the emptied store.
  expect(db.all('select Name from customer')).toEqual([])
})

// Limits count characters, not bytes: 'ô' takes more than one byte in UTF-8, yet 90 of them are a
// valid ShopName. With 91 the request is refused, and `Values` carries the limit of 90 for the
// message.
test.each([
  ['POST', '/store/new', 'ShopName', 90],
  ['PUT', '/user/usrename', 'UserName', 60],
  ['POST', '/customer/customerlabelpost', 'LabelName', 12],
  ['POST', '/expendituretype', 'ExpenditureTypeName', 20],
] as const)('%s %s accepts a %s of up to %s characters, even with accents', async (method, path, field, most) => {
  const { api } = shop()
  expect((await api(method, path, { [field]: 'ô'.repeat(most) })).ret).toBeGreaterThan(200)
  expect(await api(method, path, { [field]: 'ô'.repeat(most + 1) })).toMatchObject({ ret: -1, Values: [most] })
})

test('saving a store changes only the edited fields, and the demo store can\'t be deleted', async () => {
  const { db, api, owner, StoreID } = shop()
  const loaded = (await api<Store>('GET', `/store/${StoreID}`)).Data
  await api('PUT', '/store', { ...loaded, ShopName: '晨光粮油', Before: { ShopName: '晨光百货' } })
  // This starts from the same loaded copy as the edit above and still contains the old ShopName.
  // Since `Before` names only DeliveryMan, the new shop name must survive.
  await api('PUT', '/store', { ...loaded, DeliveryMan: '小李', Before: { DeliveryMan: '' } })
  expect(await api('GET', `/store/${StoreID}`)).toMatchObject({ Data: { ShopName: '晨光粮油', DeliveryMan: '小李' } })
  // Without a StoreID the request doesn't say which store is meant, and it is refused.
  expect((await api('PUT', '/store', { ShopName: '无名' })).ret).toBe(-1)
  expect(await api('PUT', '/store', { StoreID, Address: '街'.repeat(501) })).toMatchObject({ Msg: '内容太长，最多500个字' })

  db.update('user', { IsDemo: 1 }, { UserID: owner })
  // With the number proved, the demo flag is the only reason left for refusing.
  createProof({ db }, '13800000001', 'account')
  for (const path of ['/store/data/clear', '/store']) expect(await api('DELETE', `${path}/${StoreID}`)).toMatchObject({ Msg: '体验店铺不能删除' })
})

test('an owner can create at most 50 employee accounts a day', async () => {
  const { db, invite } = shop()
  const first = await invite('13900000001')
  // Copies the first invitation's attempt 48 times instead of sending as many requests. With 1 +
  // 48 = 49 attempts counted, the next invitation is the 50th and passes, and the one after it is
  // refused.
  db.run(
    "insert into attempt select Subject, At from attempt, json_each(?) where Subject like 'staff %'",
    JSON.stringify(Array(48).fill(0)),
  )
  expect([first, await invite('13900000002'), await invite('13900000003')]).toMatchObject([{ ret: 201 }, { ret: 201 }, { ret: -1 }])
})

test('a store that is still named after its owner\'s phone number doesn\'t show the whole number to other stores', async () => {
  const { api, db, owner } = shop()
  createStore(db, owner, { ShopName: '13912345678' })
  // The store created above is found as 10002. Its name keeps the first three and the last four
  // digits, so 13912345678 is shown as 139****5678.
  expect(await api('GET', '/customer/0/10002')).toMatchObject({ Data: { ShopName: '139****5678' } })
})
