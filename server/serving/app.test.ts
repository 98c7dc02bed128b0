import { gzipSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { maxWaitingBytesPerUser, maxPublicBodySize } from '#server/requests/limits.ts'
import { buildApp } from '#server/serving/app.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const { app, db, services, owner, StoreID, api, signIn } = startTestStore()
const token = openSession(db, owner, StoreID)

/** Sends `payload` as it is, to test how the server reads it. */
const send = async (method: 'GET' | 'POST' | 'PUT' | 'DELETE', url: string, payload?: string | Buffer) => {
  const answer = await app.inject({
    method,
    url: `/salesapi/${url}`,
    payload,
    headers: {
      ...payload !== undefined && { 'content-type': 'application/json' },
      ...Buffer.isBuffer(payload) && { 'content-encoding': 'gzip' },
    },
  })
  expect(answer.statusCode).toBe(200)
  return answer.json()
}

test.each([
  ['for the server\'s status gets 0 while the server is in service', 'GET', 'server.html', undefined, { ret: 0 }],
  ['to an unknown URL gets 404', 'GET', 'api/no/such/place', undefined, { ret: 404 }],
  ['without a sign-in gets 401', 'GET', 'api/units', undefined, { ret: 401 }],
  ['with an unknown sign-in token gets 401', 'GET', `api/units/${'f'.repeat(48)}`, undefined, { ret: 401 }],
  ['with two slashes in its URL is answered', 'GET', `api/settleaccounts//${token}`, undefined, { ret: 200 }],
  ['with capitals in its URL is answered', 'GET', `api/StoreSetting/${token}`, undefined, { ret: 200, Data: { StoreID } }],
  ['for settings that were never saved gets 404', 'GET', `api/store/config/${token}`, undefined, { ret: 404 }],
  ['for the name of a store is answered', 'GET', `api/store/${StoreID}/${token}`, undefined, { ret: 200, Data: { ShopName: '晨光百货' } }],
  ['with a number sent as text is accepted', 'POST', `api/store/new//${token}`, '{"ShopName":"二店","IndustryID":"3"}', { ret: 201 }],
  ['whose body is a bare number is accepted', 'POST', `api/store/login/${token}`,
    String(StoreID), { ret: 200, Data: { User: { StoreID, Role: 1 } } }],
  ['to enter an unknown store is refused', 'POST', `api/store/login/${token}`, '999', { ret: -1 }],
  ['whose body is a bare number is accepted, also for a setting', 'PUT', `api/user/homepage/default/${token}`, '2', { ret: 204 }],
  ['whose body is a text in double quotes is accepted', 'PUT', `api/user/homepage/${token}`, '"1,4,10"', { ret: 204 }],
  ['whose body is a text in single quotes is accepted', 'PUT', `api/user/headpic/${token}`,
    `'uploadfile/202405/${'a'.repeat(32)}.png'`, { ret: 204 }],
  ['for the user account returns the picture and home page that earlier requests have saved', 'GET', `api/user/info/${token}`, undefined,
    { Data: { DefaultHome: 2, HomePage: '1,4,10', UserPic: `uploadfile/202405/${'a'.repeat(32)}.png` } }],
  ['for a code to a registered phone number is refused with -2', 'POST', 'api/verifycode/sms', '13800000001', { Data: '-2' }],
  ['with a word in place of a number is refused', 'POST', `api/store/notice/page/${token}`, '{"Page":"first"}', { ret: -400 }],
  ['with a compressed body is refused', 'PUT', `api/user/homepage/default/${token}`, gzipSync('2'), { ret: -400 }],
  ['with invalid JSON is refused', 'POST', `api/store/notice/page/${token}`, '{broken', { ret: -400 }],
  ['with an invalid character in its URL is refused', 'GET', `api/customer/%E4%/${token}`, undefined, { ret: -400 }],
  ['without a sign-in is refused if it has 20,000 characters', 'POST', 'api/user/unlogin',
    `"${'x'.repeat(20_000)}"`, { ret: -400, Msg: '内容太多，请分几次提交' }],
  ['with more than 1,000 IDs is refused', 'POST', `api/ProductPrice/${token}`,
    `'${Array.from({ length: 1001 }, (_, index) => index + 1).join()}'`, { ret: -1, Values: [1000] }],
  ['with more than 500 records is refused', 'POST', `api/customer/customerofferpost/${token}`,
    JSON.stringify(Array(501).fill({})), { ret: -1 }],
  ['with 10,000 nested lists is refused', 'POST', `api/customer/customerofferpost/${token}`,
    `${'['.repeat(10_000)}${']'.repeat(10_000)}`, { ret: -400 }],
  ['to save a form with 500 lines is accepted', 'POST', `api/template/PurchaseOrder/${token}`,
    JSON.stringify({ TemplateName: '茶', TemplateValue: JSON.stringify({ lines: Array(500).fill({}) }) }), { ret: 201 }],
  ['to save a form with more than 500 lines is refused', 'POST', `api/template/PurchaseOrder/${token}`,
    JSON.stringify({ TemplateName: '茶', TemplateValue: JSON.stringify({ lines: Array(501).fill({}) }) }), { ret: -1 }],
  ['to save a form with deeply nested lists is refused', 'POST', `api/template/PurchaseOrder/${token}`,
    JSON.stringify({ TemplateName: '茶', TemplateValue: '[[[[[[[[[]]]]]]]]]' }), { ret: -400 }],
  ['with a text of more than 500 characters is refused', 'POST', `api/product/${token}`,
    JSON.stringify({ ProductName: 'x'.repeat(501) }), { ret: -1, Msg: '内容太长，最多500个字' }],
  ['with an object in place of a text is refused', 'POST', `api/product/${token}`,
    '{"ProductName":"x","ProductPic":{"toString":1}}', { ret: -400 }],
] as const)('a request %s', async (_name, method, url, body, reply) => {
  expect(await send(method, url, body)).toMatchObject(reply)
})

test('a file of an older release of the app gets status 404', async () => {
  expect(await app.inject('/assets/first-BNnEsv6u.js')).toMatchObject({ statusCode: 404 })
})

test('a new store of an owner gets a warehouse, and the brand of the owner\'s other stores', async () => {
  await api('POST', '/group', { GroupName: '晨光', LogoPath: '', Creater: '1' })
  await api('POST', '/store/new/', { ShopName: '三店', GroupID: 0 })
  const { Data: stores } = await api<{ StoreID: number, GroupID: number }[]>('GET', '/store/list')
  expect(new Set(stores?.map(({ GroupID }) => GroupID)).size).toBe(1)
  await api('POST', '/store/login', stores?.at(-1)?.StoreID)
  expect((await api<unknown[]>('GET', '/warehouses')).Data).toHaveLength(1)
})

test('a caller whose waiting requests need too much memory is refused further ones, while other callers are served', async () => {
  const seller = signIn(addUser(db, { UserName: '李四', Mobile: '13800000009' }), 0)
  const Desc = 'x'.repeat(490_000)
  const passing = Math.floor(maxWaitingBytesPerUser / (maxPublicBodySize + Desc.length))
  const flood = Array.from({ length: passing + 5 }, () => api('PUT', '/user/usrename', { UserName: '王店长', Desc }))
  expect(await seller('GET', '/user/info')).toMatchObject({ ret: 200 })
  const answers = await Promise.all(flood)
  expect(answers.filter(({ ret }) => ret === 204)).toHaveLength(passing)
  expect(answers.at(-1)).toMatchObject({ ret: -1, Msg: '请求太频繁，稍后再试' })
  expect(await api('GET', '/units')).toMatchObject({ ret: 200 })
})

test('twenty phones of one account can load the store at the same time', async () => {
  const phones = Array.from({ length: 20 }, () => signIn(owner, StoreID))
  const answers = await Promise.all(phones.flatMap(phone => Array.from({ length: 8 }, () => phone('GET', '/units'))))
  expect(answers.filter(({ ret }) => ret !== 200)).toEqual([])
})

test.each([
  ['that TRUST_PROXY doesn\'t name logs one warning', undefined, [[expect.stringContaining('TRUST_PROXY=127.0.0.1')]]],
  ['that TRUST_PROXY names logs no warning, not even for requests from the machine itself', '127.0.0.1', []],
])('a server behind a proxy %s', async (_name, trustProxy, said) => {
  const behind = buildApp(db, services, { trustProxy })
  const warnings = vi.spyOn(behind.log, 'warn').mockImplementation(() => {})
  // Anybody on the internet can send this header, so such a caller isn't reported as a proxy.
  await behind.inject({ url: '/salesapi/server.html', headers: { 'x-forwarded-for': '10.0.0.2' }, remoteAddress: '203.0.113.9' })
  for (const headers of [{}, { 'x-forwarded-for': '127.0.0.1' }, { 'x-forwarded-for': '10.0.0.2' }]) {
    await behind.inject({ url: '/salesapi/server.html', headers })
  }
  expect(warnings.mock.calls).toEqual(said)
})
