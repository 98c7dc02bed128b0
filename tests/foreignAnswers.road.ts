/*
 * Checks that the installed app survives answers that don't come from its server, such as the
 * sign-in page of a network. A wrapper around the server's request listener sends a notice while
 * `foreign` is set, and the tests switch it on and off between steps. Some tests also rewrite the
 * browser's cache or take the phone offline, to show what the app can start from. They share one
 * server, one store and one copy of the build.
 */
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, inject, test } from 'vitest'
import { handsAtTill } from './hands.ts'
import { hears, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

/**
 * `update` writes into the build, so the tests work on a copy in a temporary directory and leave
 * the shared one as it was.
 */
const dist = join(mkdtempSync(join(tmpdir(), 'vantrel-foreign-')), 'dist')
afterAll(() => rmSync(join(dist, '..'), { recursive: true }))
cpSync(inject('dist'), dist, { recursive: true })
// Links that an installation names are no files of the app.
const road = await startRoad({}, { AgreementUrl: 'https://shop.example/assets/agreement.html' }, dist)
const store = openStore(road)

/** What a network, or a proxy, answers in the server's place, and to which addresses. */
let foreign: { to: string, status?: number, headers?: Record<string, string> } | undefined
afterEach(() => { foreign = undefined })
const notice = '<title>Notice</title><body>Please sign in to this network<script src="assets/sign-in.js"></script>'
const [answer] = road.server.server.listeners('request') as RequestListener[]
// The server's own listener is taken off and called from here. `foreign` is read at each request,
// so a change takes effect at once, even for pages that are already open.
road.server.server.removeAllListeners('request').on('request', (call, reply) => {
  if (!foreign || !call.url?.startsWith(foreign.to)) return answer?.(call, reply)
  reply.writeHead(foreign.status ?? 200, { 'content-type': 'text/html', ...foreign.headers }).end(notice)
})

/** A new build, whose start needs one more file. */
let builds = 0
const update = () => {
  const start = join(dist, 'index.html')
  const page = readFileSync(start, 'utf8')
  // Each build imports the script that the page named before: start-1.js loads first-….js, and
  // start-2.js loads start-1.js. A single foreign answer breaks the chain.
  const script = /assets\/(first-[\w-]+\.js|start-\d+\.js)/.exec(page)?.[1] ?? ''
  const next = `start-${++builds}.js`
  writeFileSync(join(dist, 'assets', next), `import './${script}'`)
  writeFileSync(start, page.replace(script, next))
}

const installed = async () => {
  const page = await road.phone({ serviceWorkers: 'allow' })
  await page.goto(road.url)
  // The tests need a start page in the cache. Without this wait, a reload could come before the
  // app is installed.
  await expect.poll(() => page.evaluate(() => caches.match('/').then(Boolean))).toBe(true)
  return page
}

test.each([
  ['a page', {}],
  ['a page that the browser keeps', { headers: { 'last-modified': 'Mon, 01 Jan 2024 00:00:00 GMT' } }],
  ['the address of another page', { status: 302, headers: { location: road.plainUrl } }],
])('the app that is installed outlasts an update during which %s comes in place of its files', async (_name, answer) => {
  const page = await installed()
  update()
  foreign = { to: '/assets/', ...answer }
  // Nothing is expected of these two reloads. Only the one after them, with the real files back,
  // has to show the app.
  for (let time = 0; time < 2; time++) await page.reload()
  foreign = undefined
  await page.reload()
  await page.locator(top).waitFor()
})

test('what an earlier release has kept of such answers gives way to the app', async () => {
  const page = await installed()
  await page.evaluate(async () => {
    const kept = await caches.open('app')
    for (const file of await kept.keys()) {
      if (file.url.includes('/assets/')) await kept.put(file, new Response('Notice', { headers: { 'content-type': 'text/html' } }))
    }
  })
  await page.reload()
  await page.locator(top).waitFor()
  // Without a network the app can't fetch its files anew, so this start proves that the kept ones
  // were replaced.
  await page.context().setOffline(true)
  await page.reload()
  await page.locator(top).waitFor()
})

test('the app starts without a network from what came through a proxy that says nothing of how long files may be kept', async () => {
  const page = await installed()
  await page.evaluate(async () => {
    const kept = await caches.open('app')
    for (const request of await kept.keys()) {
      const file = await kept.match(request)
      if (file) {
        // The copy keeps the content and its type only, so headers about caching are gone.
        await kept.put(request, new Response(await file.blob(), { headers: { 'content-type': file.headers.get('content-type') ?? '' } }))
      }
    }
  })
  await page.context().setOffline(true)
  await page.reload()
  await page.locator(top).waitFor()
})

test('a notice that people read in place of the app doesn\'t stay there', async () => {
  const page = await installed()
  foreign = { to: '/' }
  await page.reload()
  await page.getByText('Please sign in').waitFor()
  await page.context().setOffline(true)
  await page.reload()
  await page.locator(top).waitFor()
})

test('a bill that was begun outlasts a notice that comes for whatever it needs, and is saved once', async () => {
  await store.addGoods({ ProductName: '大豆油', Amount: 45, RetailPrice: 80 })
  const page = await store.phone('/pages/index/billing/billing')
  const { tap, reads, row, pick } = handsAtTill(page)
  await pick('大豆油', '2')
  foreign = { to: '/' }
  await tap(/^客户/)
  await reads('网络异常，请稍后再试')
  foreign = undefined
  await tap('重试')
  await row('批发客户').getByRole('button').first().tap()
  await reads('大豆油')
  foreign = { to: '/' }
  // The wrapper answers in the server's place, so this first attempt never reaches the database.
  // The app can't know that, and says that saving again is harmless.
  await tap('确认保存')
  await hears(page, '再次保存不会重复')
  foreign = undefined
  await tap('确认保存')
  await hears(page, '保存单据成功')
  // Two at 80 make 160, and a single row shows that the second attempt didn't add another bill.
  expect(road.db.all('select CustomerID, TotalPrice from salesorder')).toEqual([{ CustomerID: 2, TotalPrice: 160 }])
})
