/*
 * Disturbs the app's network or its stored files and checks that the app still starts and that a
 * sale isn't lost or doubled. The tests share one site, which gets a private copy of the build,
 * and steer it through `foreignReply`: the request listener looks at it for each request, so
 * setting or clearing it takes effect at once. The start-up tests first wait until the start page
 * is in the browser's cache, because only then is there an installed app to disturb.
 */
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, inject, test } from 'vitest'
import { documentActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

/**
 * `publishBuild` changes files in this folder, so it gets a temporary copy and the provided build
 * stays as it was.
 */
const dist = join(mkdtempSync(join(tmpdir(), 'vantrel-foreign-')), 'dist')
afterAll(() => rmSync(join(dist, '..'), { recursive: true }))
cpSync(inject('dist'), dist, { recursive: true })
// This link contains `/assets/`, but the app must not treat it as one of its own files.
const site = await startTestSite({}, { AgreementUrl: 'https://shop.example/assets/agreement.html' }, dist)
const store = createTestStore(site)

/** While set, a network or proxy replies instead of the server, to all requests whose path begins with `to`. */
let foreignReply: { to: string, status?: number, headers?: Record<string, string> } | undefined
afterEach(() => { foreignReply = undefined })
const foreignPage = '<title>Notice</title><body>Please sign in to this network<script src="assets/sign-in.js"></script>'
const [handleRequest] = site.server.server.listeners('request') as RequestListener[]
// Node calls all 'request' listeners, so the server's own one is taken off and called by hand.
// Left in place, it would also answer a call that already got the foreign page.
site.server.server.removeAllListeners('request').on('request', (call, reply) => {
  // With `to: '/assets/'` the start page still comes from the server and only its files are
  // replaced; `to: '/'` matches every path.
  if (!foreignReply || !call.url?.startsWith(foreignReply.to)) return handleRequest?.(call, reply)
  reply.writeHead(foreignReply.status ?? 200, { 'content-type': 'text/html', ...foreignReply.headers }).end(foreignPage)
})

let buildCount = 0
/** Publishes a new build of the app, which needs one more file to start. */
const publishBuild = () => {
  const startPage = join(dist, 'index.html')
  const html = readFileSync(startPage, 'utf8')
  // The builds form a chain. The first call finds `first-….js` and writes `start-1.js`, which
  // imports it; the second finds `start-1.js` and writes `start-2.js`, which imports that one.
  const script = /assets\/(first-[\w-]+\.js|start-\d+\.js)/.exec(html)?.[1] ?? ''
  const newScript = `start-${++buildCount}.js`
  writeFileSync(join(dist, 'assets', newScript), `import './${script}'`)
  writeFileSync(startPage, html.replace(script, newScript))
}

const openInstalledApp = async () => {
  const page = await site.openPhone({ serviceWorkers: 'allow' })
  await page.goto(site.url)
  // Without this wait, a test could cut the network before anything is stored.
  await expect.poll(() => page.evaluate(() => caches.match('/').then(Boolean))).toBe(true)
  return page
}

// A reply with a last-modified date but no lifetime may be reused by the browser for a while, so
// that page can outlast `foreignReply`.
test.each([
  ['a page', {}],
  ['a page that the browser stores', { headers: { 'last-modified': 'Mon, 01 Jan 2024 00:00:00 GMT' } }],
  ['a redirect to another page', { status: 302, headers: { location: site.insecureUrl } }],
])('if a network sends %s instead of the app\'s files during an update, the installed app still starts afterwards', async (_name, reply) => {
  const page = await openInstalledApp()
  publishBuild()
  foreignReply = { to: '/assets/', ...reply }
  for (let time = 0; time < 2; time++) await page.reload()
  foreignReply = undefined
  await page.reload()
  await page.locator(topPage).waitFor()
})

test('if an earlier release has stored a network\'s page in place of the app\'s files, the app replaces it, and then also starts offline', async () => {
  const page = await openInstalledApp()
  await page.evaluate(async () => {
    const kept = await caches.open('app')
    for (const file of await kept.keys()) {
      if (file.url.includes('/assets/')) await kept.put(file, new Response('Notice', { headers: { 'content-type': 'text/html' } }))
    }
  })
  // This reload is online, so the files can be fetched again. The offline one below then proves
  // that the good files were also stored.
  await page.reload()
  await page.locator(topPage).waitFor()
  await page.context().setOffline(true)
  await page.reload()
  await page.locator(topPage).waitFor()
})

test('the app starts offline even if a proxy has removed the headers that say how long files may be stored', async () => {
  const page = await openInstalledApp()
  await page.evaluate(async () => {
    const kept = await caches.open('app')
    for (const request of await kept.keys()) {
      const file = await kept.match(request)
      if (file) {
        // The content type must stay, because browsers refuse to run module scripts without a
        // JavaScript type.
        await kept.put(request, new Response(await file.blob(), { headers: { 'content-type': file.headers.get('content-type') ?? '' } }))
      }
    }
  })
  await page.context().setOffline(true)
  await page.reload()
  await page.locator(topPage).waitFor()
})

test('a page that a network has shown instead of the app isn\'t stored: offline, the app itself starts', async () => {
  const page = await openInstalledApp()
  foreignReply = { to: '/' }
  await page.reload()
  await page.getByText('Please sign in').waitFor()
  await page.context().setOffline(true)
  await page.reload()
  await page.locator(topPage).waitFor()
})

test('if a network replies instead of the server while a sale is being entered and saved, the sale is kept, and is stored once', async () => {
  await store.addGoods({ ProductName: '大豆油', Amount: 45, RetailPrice: 80 })
  const page = await store.openPage('/pages/index/billing/billing')
  const { tap, expectText, row, pickGoods } = documentActions(page)
  await pickGoods('大豆油', '2')
  foreignReply = { to: '/' }
  await tap(/^客户/)
  await expectText('网络异常，请稍后再试')
  foreignReply = undefined
  await tap('重试')
  await row('批发客户').getByRole('button').first().tap()
  await expectText('大豆油')
  foreignReply = { to: '/' }
  await tap('确认保存')
  await expectNotice(page, '再次保存不会重复')
  foreignReply = undefined
  // The first try never reached the server, so the one row of 2 × 80 = 160 must come from this
  // one.
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(site.db.all('select CustomerID, TotalPrice from salesorder')).toEqual([{ CustomerID: 2, TotalPrice: 160 }])
})
