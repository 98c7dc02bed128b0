import { expect, test, vi } from 'vitest'
import { apiRoot } from '#server/serving/app.ts'
import { domains } from '#server/serving/domains.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import { uploadFile } from '#src/datas/http.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({ changeLoadingText: () => {} }))
vi.mock('#src/runtime/savedPages.ts', () => ({}))
vi.mock('#src/utils/digest.ts', () => ({ hexMD5: String }))
stubLocalStorage()
DataConfig.Token = 'token'

/** Method and path of each request, in the form of the server's routes. */
const sentRequests: string[] = []
vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
  sentRequests.push(`${method} /${url.toLowerCase().split('/').filter(part => part && part !== 'token').join('/')}`)
  return Response.json({ ret: 200 })
})

/** Stands in for any argument of an operation: each of its fields is another such value, and in a URL it becomes the number 7. */
const anyArgument: unknown = new Proxy(() => {}, { get: (_, key) => key === Symbol.toPrimitive ? () => '7' : anyArgument, apply: () => anyArgument })

/** Parameters of a path match only numbers, so that a misspelt word in a URL doesn't pass for a parameter. */
const knownRoutes = domains.flatMap(domain => domain.routes).map(({ method, path }) =>
  new RegExp(`^${method} ${apiRoot}${path.toLowerCase().replace(/\/:\w+\?/g, '(/-?\\d+)?').replace(/:\w+/g, '-?\\d+')}$`))

test('the server has an endpoint for every operation of the app', async () => {
  const unknown: string[] = []
  const check = async (name: string, sendRequest: () => unknown) => {
    await sendRequest()
    const requests = sentRequests.splice(0)
    if (requests.length !== 1 || !knownRoutes.some(route => route.test(requests.join()))) unknown.push(`${name}: ${requests.join()}`)
  }

  const files = import.meta.glob<Record<string, Record<string, unknown>>>(
    ['/src/datas/*.ts', '!/src/datas/{http,*.test}.ts'],
    { eager: true },
  )
  let operations = 0
  for (const [name, operation] of Object.values(files).flatMap(file => Object.values(file)).flatMap(group => Object.entries(group))) {
    if (!(operation instanceof Function)) continue
    operations++
    await check(name, () => operation(...Array(9).fill(anyArgument)))
  }
  for (const purpose of ['avatar', 'goods', 'document', 'claim'] as const) await check(purpose, () => uploadFile(purpose, new Blob()))

  expect(unknown).toEqual([])
  expect(operations).toBeGreaterThan(200)
})
