import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { RequestListener } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { afterAll, expect, inject, test } from 'vitest'
import { launchOptions } from './browser.ts'
import { phoneActions } from './phoneActions.ts'
import { startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const folder = mkdtempSync(join(tmpdir(), 'vantrel-install-'))
afterAll(() => rmSync(folder, { recursive: true }))
const dist = join(folder, 'dist')
cpSync(inject('dist'), dist, { recursive: true })
const site = await startTestSite({}, { SupportPhone: '0571-8888' }, dist)

const listCachedFiles = (page: Page) => page.evaluate(async () => (await (await caches.open('app')).keys()).map(({ url }) => new URL(url).pathname))

test('browsers offer to install the app on the home screen', async () => {
  const context = await chromium.launchPersistentContext(join(folder, 'phone'), launchOptions)
  const page = await context.newPage()
  await page.goto(site.url)
  const browser = await context.newCDPSession(page)
  expect(await browser.send('Page.getInstallabilityErrors')).toEqual({ installabilityErrors: [] })
  const { errors, data = '' } = await browser.send('Page.getAppManifest')
  expect(errors).toEqual([])
  expect(JSON.parse(data)).toMatchObject({ name: 'Vantrel进销存CRM', display: 'standalone' })
  await context.close()
})

test('the app starts offline and offers to retry; online it always starts the newest build', async () => {
  const page = await site.openPhone({ serviceWorkers: 'allow' })
  const { expectText, tap, button } = phoneActions(page)
  await page.goto(site.url)
  await expect.poll(() => listCachedFiles(page)).toContain('/')

  await page.context().setOffline(true)
  await page.reload()
  // Either text may appear: after a reload, some browsers that a test has taken offline still believe they are online.
  await expectText(/网络异常，请稍后再试|无法连接服务器/)
  await page.context().setOffline(false)
  await tap('重试')
  await expectText('订单管理')
  expect(await button('重试').count()).toBe(0)

  const start = join(dist, 'index.html')
  writeFileSync(start, readFileSync(start, 'utf8').replace('<body>', '<body class="newer">'))
  await page.reload()
  await page.locator('.newer').waitFor()
  // The next offline start uses the new build, with the server's settings.
  await expect.poll(() => page.evaluate(async () => (await caches.match('/'))?.text())).toContain('newer')
  await page.context().setOffline(true)
  await page.reload()
  await page.locator(`.newer ${topPage}`).waitFor()
  expect(await page.locator('#settings').textContent()).toContain('0571-8888')
  expect((await listCachedFiles(page)).filter(path => path !== '/' && !path.startsWith('/assets/'))).toEqual([])
})

test('after an update, the phone still has all files that the running app uses', async () => {
  const first = await site.openPhone({ serviceWorkers: 'allow' })
  await first.goto(site.url)
  await expect.poll(() => listCachedFiles(first)).toContain('/')
  await first.reload()
  await first.locator(topPage).waitFor()

  const start = join(dist, 'index.html')
  writeFileSync(join(dist, 'assets/late.css'), '')
  writeFileSync(start, readFileSync(start, 'utf8').replace('</head>', '<link rel="prefetch" href="./assets/late.css"></head>'))
  const pageShown = Promise.withResolvers<void>()
  const [answer] = site.server.server.listeners('request') as RequestListener[]
  site.server.server.removeAllListeners('request').on('request', async (call, reply) => {
    if (call.url === '/assets/late.css') await pageShown.promise
    answer?.(call, reply)
  })
  // In a new tab, since an open one has all files in memory and requests none.
  const page = await first.context().newPage()
  await first.close()
  await page.goto(site.url)
  await page.locator(topPage).waitFor()
  pageShown.resolve()
  await expect.poll(() => page.evaluate(async () => (await caches.match('/'))?.text())).toContain('late.css')
  // Give the app time to remove old files from the cache.
  await page.waitForTimeout(500)
  const loadedPaths = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname))
  expect(await listCachedFiles(page)).toEqual(expect.arrayContaining(loadedPaths.filter(path => path.startsWith('/assets/'))))
})

test('if the files of an update arrive only in part, the app can still start offline', async () => {
  const page = await site.openPhone({ serviceWorkers: 'allow' })
  await page.addInitScript(() => localStorage.setItem('vantrel.Language', '"zh_TW"'))
  await page.goto(site.url)
  await expect.poll(() => listCachedFiles(page)).toEqual(expect.arrayContaining(['/', expect.stringContaining('zh_TW')]))

  const assets = join(dist, 'assets')
  const withNewFileNames = (text: string) => text.replaceAll(/-(?=[\w-]{8}\.js)/g, '-newer')
  for (const file of readdirSync(assets).filter(name => name.endsWith('.js'))) {
    writeFileSync(join(assets, withNewFileNames(file)), withNewFileNames(readFileSync(join(assets, file), 'utf8')))
  }
  const start = join(dist, 'index.html')
  writeFileSync(start, withNewFileNames(readFileSync(start, 'utf8')))
  const [answer] = site.server.server.listeners('request') as RequestListener[]

  for (const [arrivedFile, stalledFile] of [['first', 'zh_TW'], ['zh_TW', 'login']] as const) {
    const connectionRestored = Promise.withResolvers<void>()
    site.server.server.removeAllListeners('request').on('request', async (call, reply) => {
      if (call.url?.includes(`${stalledFile}-newer`)) await connectionRestored.promise
      answer?.(call, reply)
    })
    await page.reload({ waitUntil: 'commit' })
    await expect.poll(() => listCachedFiles(page)).toContainEqual(expect.stringContaining(`${arrivedFile}-newer`))
    await page.waitForTimeout(500)
    await page.context().setOffline(true)
    await page.reload()
    await page.locator(topPage).getByText('立即登錄').waitFor()
    await page.context().setOffline(false)
    connectionRestored.resolve()
  }
  await page.reload()
  await expect.poll(() => page.evaluate(async () => (await caches.match('/'))?.text())).toContain('first-newer')
})

test('packed as a native app, the app works with a store server at another address', async () => {
  const store = createTestStore(site)
  await store.addGoods({ ProductName: '苹果' })
  const shell = await startTestSite({}, { API_URL: `${site.url}/salesapi/` })
  const page = await shell.openPhone()
  await page.addInitScript(signedIn => {
    globalThis.Capacitor = { isNativePlatform: () => true }
    for (const [key, value] of Object.entries(signedIn)) localStorage.setItem(`vantrel.${key}`, JSON.stringify(value))
  }, store.owner)
  await page.goto(`${shell.url}/#/pages/goods/goods`)
  await phoneActions(page).expectText('苹果')
})
