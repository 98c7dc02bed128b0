import { beforeEach, expect, test, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { anonymous, withSubmission, del, delObj, get, post, put, refusalReason, toRefusal, uploadFile } from '#src/datas/http.ts'
import { httpShopping } from '#src/datas/mall.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpStore } from '#src/datas/store.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { storeAndReplaceAllPages } from '#src/runtime/savedPages.ts'
import { sendSubmission, mayHaveBeenSaved, newSubmission } from '#src/runtime/submission.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { setTranslator } from '#src/runtime/translate.ts'
import { languageMap as vietnamese } from '#src/static/lang/vi_VN.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({ hideLoading: vi.fn(), changeLoadingText: vi.fn(), showModal: vi.fn() }))
vi.mock('#src/runtime/savedPages.ts', () => ({ storeAndReplaceAllPages: vi.fn() }))

const kept = stubLocalStorage()

const fetch = vi.fn<(url: string, init: RequestInit) => Promise<Response>>()
vi.stubGlobal('fetch', fetch)
const mockReply = (reply: unknown) => fetch.mockImplementation(async () => Response.json(reply))

/** Whether a call is still pending after everything else has finished. */
const isPending = async (call: Promise<unknown>) => {
  await new Promise(resolve => setTimeout(resolve))
  return await Promise.race([call, 'waits']) === 'waits'
}

beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(showModal).mockResolvedValue(true)
  kept.clear()
  DataConfig.Token = 'T'
  mockReply({ ret: 200 })
})

const goods = { CustomerID: 3 }

test.each([
  ['a GET request has the token at the end of its path', () => get('/store/list'), 'GET', '/store/list/T', undefined],
  ['a path that ends with a slash is followed by another slash and the token', () => del('/expenses/invoice/7/'), 'DELETE', '/expenses/invoice/7//T', undefined],
  ['a request without a sign-in has no token in its path', () => anonymous.put('/user/password/reset', goods), 'PUT', '/user/password/reset', '{"CustomerID":3}'],
  ['a DELETE request can send a record', () => delObj('/salesorder', goods), 'DELETE', '/salesorder/T', '{"CustomerID":3}'],
  ['a POST request without a body sends {}', () => post('/user/unlogin'), 'POST', '/user/unlogin/T', '{}'],
  ['a POST request can send the number 0 as its body', () => post('/store/login', 0), 'POST', '/store/login/T', '0'],
  ['a PUT request sends {} instead of the number 0', () => put('/store/default/set', 0), 'PUT', '/store/default/set/T', '{}'],
  ['a PUT request can send a number as its body, without an object around it', () => httpStore.putStoreDefault(12), 'PUT', '/store/default/set/T', '12'],
  ['a bar code is sent as a text in quotes, even if it has only digits', () => httpProduct.postProductByBarcode('690'), 'POST', '/productbybarcode/T', '"690"'],
  ['special characters of a typed text are encoded in the path of a request', () => httpStore.getStoreNameByNo(3, '9/../1?x#'), 'GET', '/customer/3/9%2F..%2F1%3Fx%23/T', undefined],
])('%s', async (_, call, method, path, body) => {
  await call()
  expect(fetch).toHaveBeenCalledWith(`salesapi/api${path}`, expect.objectContaining({ method, body }))
})

test.each([['00123', '"00123"'], ['SF1029', '"SF1029"'], ['12345678901234567890', '"12345678901234567890"'], ['123', '123']])(
  'the tracking number %s is sent as %s: as a number only if no character gets lost', async (ExpressOrderNum, sent) => {
    await httpShopping.sendProduct({ OrderID: 1, Express: '', ExpressPrice: 0, ExpressOrderNum })
    expect(fetch.mock.calls[0]?.[1].body).toContain(`"ExpressOrderNum":${sent}`)
  })

test('a repeated request that belongs to no form has the same id as before only if the reply to the first one was lost, and no other request was saved in between', async () => {
  const requestIDOf = (call: number) => new Headers(fetch.mock.calls[call]?.[1].headers).get('request-id')
  const loseNextReply = () => fetch.mockRejectedValueOnce(new Error('no network'))
  loseNextReply()
  for (let time = 0; time < 3; time++) await put('/storesetting', goods)
  expect(requestIDOf(0)).toBeTruthy()
  expect(requestIDOf(1)).toBe(requestIDOf(0))
  expect(requestIDOf(2)).not.toBe(requestIDOf(0))

  loseNextReply()
  await put('/storesetting', goods)
  mockReply({ ret: 204 })
  await put('/storesetting', { CustomerID: 4 })
  await put('/storesetting', goods)
  expect(requestIDOf(5)).not.toBe(requestIDOf(3))
})

test('all requests that save a form have ids that begin with the id of the form, even if it is corrected and sent again', async () => {
  const sentIDs = () => fetch.mock.calls.map(([, init]) => new Headers(init.headers).get('request-id'))
  for (const CustomerID of [3, 4]) {
    fetch.mockRejectedValueOnce(new Error('no network'))
    await withSubmission('form', async () => {
      await post('/unit', { CustomerID })
      await post('/unit', { CustomerID: 9 })
    })
  }
  expect(sentIDs()).toEqual(['form', 'form.1', 'form', 'form.1'])
  // The next form may have the same content: a customer may pay 100 twice.
  await withSubmission('next', () => post('/unit', { CustomerID: 4 }))
  expect(sentIDs().at(-1)).toBe('next')
  await post('/unit', { CustomerID: 5 })
  expect(sentIDs().at(-1)).not.toContain('form')
})

test('the reply to a refused request has a reason, but no data', async () => {
  mockReply({ ret: -403, Data: '没有相关权限', Msg: '没有相关权限' })
  const reply = await get<object[]>('/productcheckstockpagelist')
  expect([reply.Data?.map(row => row), refusalReason(reply)]).toEqual([undefined, '没有相关权限'])
})

test('the reason for a refusal is translated, but the values in it stay unchanged', async () => {
  setTranslator(text => vietnamese[text] ?? text)
  const Msg = '【$&{}】库存数量不足，当前库存为:2.5'
  mockReply({ ret: -1, Data: Msg, Msg, Text: '【{}】库存数量不足，当前库存为:{}', Values: ['$&{}', 2.5] })
  const reasons = [await post('/salesorderinfo'), toRefusal(await post('/salesorderinfo'))].map(refusalReason)
  mockReply({ ret: -1, Data: '金额不能小于零', Msg: '金额不能小于零' })
  expect([...reasons, refusalReason(await post('/salesorderinfo'))]).toEqual([
    '[$&{}] Tồn kho không đủ, tồn kho hiện tại: 2.5', '[$&{}] Tồn kho không đủ, tồn kho hiện tại: 2.5', 'Số tiền không được nhỏ hơn 0',
  ])
  setTranslator(text => text)
  mockReply({ ret: -1, Msg, Text: '【{}】库存数量不足，当前库存为:{}', Values: ['$&{}', 2.5] })
  expect(refusalReason(await post('/salesorderinfo'))).toBe(Msg)
})

test('a request never throws: its reply always has a numeric ret, which is 0 if the network fails or the response isn\'t JSON', async () => {
  mockReply({ ret: '204', Data: 1 })
  expect(await put('/store')).toEqual({ ret: 204, Data: 1 })
  mockReply({ ret: 404 })
  expect(await httpStore.getStoreConfig()).toEqual({ ret: 404 })
  fetch.mockRejectedValue(new TypeError('offline'))
  expect(await get('/store/list')).toEqual({ ret: 0 })
  fetch.mockResolvedValue(new Response('<html>Bad gateway</html>', { status: 502 }))
  expect(await get('/store/list')).toEqual({ ret: 0 })
})

test('uploadFile sends one file to the endpoint for its purpose, such as an expense claim', async () => {
  mockReply({ ret: 200, Data: 'uploadfile/1.png' })
  expect(await uploadFile('claim', new Blob(['x']))).toEqual({ ret: 200, Data: 'uploadfile/1.png' })
  const [url, init] = fetch.mock.calls[0] ?? []
  expect(url).toBe('salesapi/api/upload/file/2/T')
  expect(init?.body instanceof FormData && init.body.getAll('file')).toHaveLength(1)
})

test('if the sign-in expires during several requests, the user sees only one notice, and a new one after a later request', async () => {
  mockReply({ ret: '401' })
  const late = Promise.withResolvers<Response>()
  fetch.mockReturnValueOnce(late.promise)
  const calls = [get('/a'), post('/b'), httpCustomer.setAutoUpCustomerOffer(true)]
  expect(await isPending(Promise.race(calls))).toBe(true)
  late.resolve(Response.json({ ret: 401 }))
  expect(await isPending(Promise.race(calls))).toBe(true)
  expect(showModal).toHaveBeenCalledTimes(1)
  expect(storeAndReplaceAllPages).toHaveBeenCalledTimes(1)
  expect(storage.get('autoLogin')).toBe(false)

  expect(await isPending(get('/a'))).toBe(true)
  expect(showModal).toHaveBeenCalledTimes(2)
})

test('if the sign-in expires while forms are being sent, a form counts as not saved only if its first request was refused; otherwise a part of it may be saved', async () => {
  const replies: Record<string, Promise<Response>> = { first: Promise.withResolvers<Response>().promise }
  fetch.mockImplementation(url => replies[url.split('/')[2] ?? ''] ?? Promise.resolve(Response.json({ ret: 401 })))
  const send = async (...calls: (() => Promise<Reply>)[]) => {
    const form = newSubmission()
    void sendSubmission(form, () => withSubmission(form.RequestID, async () => {
      let reply: Reply = { ret: 0 }
      for (const call of calls) reply = await call()
      return reply
    }))
    await new Promise(resolve => setTimeout(resolve))
    return form
  }
  replies.part = Promise.resolve(Response.json({ ret: 201 }))
  const [first, part, refused, read] = [() => post('/first'), () => post('/part'), () => post('/refused'), () => get('/refused')]
  const forms = [await send(first), await send(part, refused), await send(refused), await send(read, first)]
  expect(forms.map(mayHaveBeenSaved)).toEqual([true, true, false, false])
})

test('the user has to sign in again if the request for the store settings gets the reply 404, or if the phone has no token', async () => {
  mockReply({ ret: 404 })
  expect(await isPending(httpStore.getStoreSetting())).toBe(true)
  expect(showModal).toHaveBeenCalledTimes(1)
  fetch.mockClear()
  DataConfig.Token = ''
  expect(await isPending(get('/store/list'))).toBe(true)
  expect(showModal).toHaveBeenCalledTimes(2)
  expect(fetch).not.toHaveBeenCalled()

  storage.set('token', 'kept')
  mockReply({ ret: 200 })
  await get('/store/list')
  expect(fetch).toHaveBeenCalledWith('salesapi/api/store/list/kept', expect.anything())
})
