import { test } from 'vitest'
import { digestOf } from '#server/accounts/passwords.ts'
import { addUser } from '#server/accounts/users.ts'
import { createProof } from '#server/accounts/verificationCodes.ts'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const { db, signIn } = startTestStore()
const taken = '13900000001'
addUser(db, { UserName: '小孙', Mobile: taken })

let accounts = 0
/** Creates an account for each request, because an allowed request changes the account. */
const signInByWeChat = (Mobile = '') => signIn(addUser(db, { UserName: '小明', WxAppOpenID: `ming${++accounts}`, Mobile }), 0)
const bindNumber = (Mobile: string, ownMobile?: string) => {
  const api = signInByWeChat(ownMobile)
  const Guid = createProof({ db }, Mobile, 'newNumber')
  return () => api('PUT', '/user/appletbandingmobilev1', { Mobile, Guid, PassWord: digestOf('abc123') })
}
const unbindWeChat = (Mobile?: string) => {
  const api = signInByWeChat(Mobile)
  return () => api('PUT', '/user/wxapp/unbanding')
}

test.each<Refusal>([
  ['adding a second mobile number to an account', bindNumber('13900000002', '13900000003'), 203, '账号已绑定手机号', bindNumber('13900000004')],
  ['adding another account\'s mobile number', bindNumber(taken), 203, '该手机号码已被绑定', bindNumber('13900000005')],
  ['removing WeChat from an account without a mobile number', unbindWeChat(), 203, '请先绑定手机后再解绑', unbindWeChat('13900000006')],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
