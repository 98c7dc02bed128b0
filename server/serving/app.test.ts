import { expect, test, vi } from 'vitest'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { maxWaitingBytesPerUser, maxPublicBodySize } from '#server/requests/limits.ts'
import { buildApp } from '#server/serving/app.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const { app, db, services, owner, StoreID, api, signIn } = startTestStore()
const token = openSession(db, owner, StoreID)

/** Sends `payload` as it is, to test how the server reads it. */
const send = async (method: 'GET' | 'POST' | 'PUT' | 'DELETE', url: string, payload?: string) => {
  const answer = await app.inject({
    method,
    url: `/salesapi/${url}`,
    payload,
    headers: payload === undefined ? {} : { 'content-type': 'application/json' },
  })
  expect(answer.statusCode).toBe(200)
  return answer.json()
}

test.each([
  ['GET', 'server.html', undefined, { ret: 0 }],
  ['GET', 'api/no/such/place', undefined, { ret: 404 }],
  ['GET', 'api/units', undefined, { ret: 401 }],
  ['GET', `api/units/${'f'.repeat(48)}`, undefined, { ret: 401 }],
  ['GET', `api/settleaccounts//${token}`, undefined, { ret: 200 }],
  ['GET', `api/StoreSetting/${token}`, undefined, { ret: 200, Data: { StoreID } }],
  ['GET', `api/store/config/${token}`, undefined, { ret: 404 }],
  ['GET', `api/store/${StoreID}/${token}`, undefined, { ret: 200, Data: { ShopName: '晨光百货' } }],
  ['POST', `api/store/new//${token}`, '{"ShopName":"二店","IndustryID":"3"}', { ret: 201 }],
  ['POST', `api/store/login/${token}`, String(StoreID), { ret: 200, Data: { User: { StoreID, Role: 1 } } }],
  ['POST', `api/store/login/${token}`, '999', { ret: -1 }],
  ['PUT', `api/user/homepage/default/${token}`, '2', { ret: 204 }],
  ['PUT', `api/user/homepage/${token}`, '"1,4,10"', { ret: 204 }],
  ['PUT', `api/user/headpic/${token}`, `'uploadfile/202405/${'a'.repeat(32)}.png'`, { ret: 204 }],
  ['GET', `api/user/info/${token}`, undefined,
    { Data: { DefaultHome: 2, HomePage: '1,4,10', UserPic: `uploadfile/202405/${'a'.repeat(32)}.png` } }],
  ['POST', 'api/verifycode/sms', '13800000001', { Data: '-2' }],
  ['POST', `api/store/notice/page/${token}`, '{"Page":"first"}', { ret: -400 }],
  ['POST', `api/store/notice/page/${token}`, '{broken', { ret: -400 }],
  ['GET', `api/customer/%E4%/${token}`, undefined, { ret: -400 }],
  ['POST', 'api/user/unlogin', `"${'x'.repeat(20_000)}"`, { ret: -400, Msg: '内容太多，请分几次提交' }],
  ['POST', `api/ProductPrice/${token}`, `'${Array.from({ length: 1001 }, (_, index) => index + 1).join()}'`, { ret: -1, Values: [1000] }],
  ['POST', `api/customer/customerofferpost/${token}`, JSON.stringify(Array(501).fill({})), { ret: -1 }],
  ['POST', `api/customer/customerofferpost/${token}`, `${'['.repeat(10_000)}${']'.repeat(10_000)}`, { ret: -400 }],
  ['POST', `api/template/PurchaseOrder/${token}`,
    JSON.stringify({ TemplateName: '茶', TemplateValue: JSON.stringify({ lines: Array(500).fill({}) }) }), { ret: 201 }],
  ['POST', `api/template/PurchaseOrder/${token}`,
    JSON.stringify({ TemplateName: '茶', TemplateValue: JSON.stringify({ lines: Array(501).fill({}) }) }), { ret: -1 }],
  ['POST', `api/template/PurchaseOrder/${token}`,
    JSON.stringify({ TemplateName: '茶', TemplateValue: '[[[[[[[[[]]]]]]]]]' }), { ret: -400 }],
  ['POST', `api/product/${token}`, JSON.stringify({ ProductName: 'x'.repeat(501) }), { ret: -1, Msg: '内容太长，最多500个字' }],
  ['POST', `api/product/${token}`, '{"ProductName":"x","ProductPic":{"toString":1}}', { ret: -400 }],
] as const)('%s %s with %s', async (method, url, body, reply) => {
  expect(await send(method, url, body)).toMatchObject(reply)
})

test('a file that the app had before an update isn\'t there any more', async () => {
  expect(await app.inject('/assets/first-BNnEsv6u.js')).toMatchObject({ statusCode: 404 })
})

test('a further store has everything that a store needs, and its owner\'s brand', async () => {
  await api('POST', '/group', { GroupName: '晨光', LogoPath: '', Creater: '1' })
  await api('POST', '/store/new/', { ShopName: '三店', GroupID: 0 })
  const { Data: stores } = await api<{ StoreID: number, GroupID: number }[]>('GET', '/store/list')
  expect(new Set(stores?.map(({ GroupID }) => GroupID)).size).toBe(1)
  await api('POST', '/store/login', stores?.at(-1)?.StoreID)
  expect((await api<unknown[]>('GET', '/warehouses')).Data).toHaveLength(1)
})

test('whoever sends too much at once is refused more, while others are served, and goes on once that is answered', async () => {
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

test('twenty phones of one account load the shop at the same moment', async () => {
  const phones = Array.from({ length: 20 }, () => signIn(owner, StoreID))
  const answers = await Promise.all(phones.flatMap(phone => Array.from({ length: 8 }, () => phone('GET', '/units'))))
  expect(answers.filter(({ ret }) => ret !== 200)).toEqual([])
})

test.each([
  ['doesn\'t name', undefined, [[expect.stringContaining('TRUST_PROXY=127.0.0.1')]]],
  ['names, not even for the machine itself', '127.0.0.1', []],
])('the log says once that phones come through a proxy that TRUST_PROXY %s', async (_name, trustProxy, said) => {
  const behind = buildApp(db, services, { trustProxy })
  const warnings = vi.spyOn(behind.log, 'warn').mockImplementation(() => {})
  // An address on the internet that sends this header isn't reported as a proxy.
  await behind.inject({ url: '/salesapi/server.html', headers: { 'x-forwarded-for': '10.0.0.2' }, remoteAddress: '203.0.113.9' })
  for (const headers of [{}, { 'x-forwarded-for': '127.0.0.1' }, { 'x-forwarded-for': '10.0.0.2' }]) {
    await behind.inject({ url: '/salesapi/server.html', headers })
  }
  expect(warnings.mock.calls).toEqual(said)
})
