import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type BrowserContextOptions, type Page } from 'playwright-core'
import { preview, type PreviewServer } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchOptions } from './browser.ts'
import { buildWebApp } from './build.ts'
import { topPage } from './e2e.ts'

let folder: string
let server: PreviewServer
let browser: Browser

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'gallery-'))
  buildWebApp(folder, { VITE_GALLERY: '1' })
  server = await preview({ logLevel: 'error', build: { outDir: folder }, preview: { port: 0 } })
  browser = await chromium.launch(launchOptions)
})

afterAll(async () => {
  await browser?.close()
  await server?.close()
  await rm(folder, { recursive: true })
})

const open = async (address: string, options: BrowserContextOptions = {}) => {
  const page = await (await browser.newContext({ viewport: { width: 375, height: 667 }, locale: 'zh-CN', ...options })).newPage()
  page.setDefaultTimeout(30_000)
  await page.addInitScript(() => {
    localStorage.setItem('vantrel.token', '"none"')
    localStorage.setItem('vantrel.loginInfo', '{"Role":2}')
    localStorage.setItem('vantrel.roleStr', '"16,33"')
  })
  await page.route('**/salesapi/**', call => call.abort())
  await page.goto(`${server.resolvedUrls?.local[0]}${address}`)
  return page
}
const goBack = (page: Page) => page.evaluate(() => { history.back() })

test('a long list keeps its scroll position while another page is open, and "back" closes an open sheet before it leaves the page', async () => {
  const page = await open('#/gallery')
  await page.getByRole('tab', { name: '列表' }).click()
  await page.getByRole('button', { name: 'T', exact: true }).click()
  const row = page.getByText('T7315 ')
  await row.waitFor()

  const chooser = page.getByRole('dialog', { name: '开单' })
  const billing = page.getByRole('button', { name: '开单' })
  await billing.click()
  await page.getByRole('button', { name: '退货' }).first().click()
  await page.getByText('没有相关权限').last().waitFor()
  await page.getByRole('button', { name: '出货' }).click()
  await page.waitForURL(/billing\?hover=0&&saleButtonTag=1$/)
  await goBack(page)
  await row.waitFor()
  await chooser.waitFor({ state: 'detached' })

  await billing.click()
  await chooser.waitFor()
  await goBack(page)
  await chooser.waitFor({ state: 'detached' })
  expect(page.url()).toMatch(/gallery$/)
  expect(await row.isVisible()).toBe(true)
})

test('an amount field keeps the text as it is typed, and the total uses its number', async () => {
  const page = await open('#/gallery')
  const price = page.getByLabel('现金收入')
  const total = page.getByText('折后应收').locator('xpath=ancestor::*[contains(@class, "row")]')
  await price.focus()
  for (const [key, typed, shown] of [
    ['1', '1', '￥1.00'], ['2', '12', '￥12.00'], ['.', '12.', '￥12.00'], ['5', '12.5', '￥12.50'], ['x', '12.5', '￥12.50'],
  ] as const) {
    await page.keyboard.press(key)
    expect([await price.inputValue(), await total.textContent()]).toEqual([typed, `折后应收${shown}`])
  }
  await price.fill('')
  expect([await price.inputValue(), await total.textContent()]).toEqual(['', '折后应收￥0.00'])
})

test('on Android, the app opens only after the user has agreed to the terms, and closes after the second refusal', async () => {
  const userAgent = 'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/130 Mobile Safari/537.36'
  const page = await open('', { userAgent })
  await page.getByRole('button', { name: '拒绝' }).click()
  expect(await page.locator(topPage).count()).toBe(0)
  await page.getByRole('button', { name: '退出' }).click()
  await page.waitForURL('about:blank')

  const again = await open('', { userAgent })
  await again.getByRole('button', { name: '同意并继续' }).click()
  await again.locator(topPage).waitFor()
  await again.reload()
  await again.locator(topPage).waitFor()
})

test('a single sum above the main button is larger than its label', async () => {
  const page = await open('#/gallery')
  await page.getByRole('tab', { name: '单据' }).click()
  const fontSize = (text: string) =>
    page.locator('.foot-figures').getByText(text).evaluate(element => parseFloat(getComputedStyle(element).fontSize))
  expect(await fontSize('￥2490.00')).toBeGreaterThan(await fontSize('折后应付'))
})
