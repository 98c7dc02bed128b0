import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser, userRecord } from '#server/accounts/users.ts'
import { buildApp } from '#server/app.ts'
import { openDb, type Db } from '#server/db.ts'
import { storeSeeds } from '#server/domains.ts'
import { createStore } from '#server/stores/newStore.ts'
import { serveWeb } from '#server/web.ts'
import { findBrowser } from '../../tests/browser.ts'
import type { Row } from './row.ts'

const rows = 10_000
const slowdown = 4

/** A store with as many goods as customers; answers what a phone keeps of its owner. */
const openWideStore = (db: Db) => {
  const owner = addUser(db, { UserName: '王店长', Mobile: '13800000001' })
  const StoreID = createStore(db, owner, { ShopName: '大卖场' }, storeSeeds)
  const counting = `with recursive n (i) as (select 1 union all select i + 1 from n where i < ${rows})`
  db.exec(`
    ${counting} insert into product (StoreID, ProductName, Initials, BarCode, Spec, RetailPrice, UnitID, ProductTypeID, Status, Created)
      select ${StoreID}, '农夫山泉矿泉水' || i, 'NFSQKQS' || i, 6900000000000 + i, '500ml', 1.5, 1, 0, 1, '' from n;
    ${counting} insert into customer (StoreID, Name, Initials, Mobile, Created) select ${StoreID}, '张记小卖部' || i, 'ZJXMB' || i, 13900000000 + i, '' from n;`)
  return { token: openSession(db, owner, StoreID), loginInfo: userRecord(db, owner, StoreID), userId: owner }
}

/** Milliseconds from each key to the frame that shows what it finds, and the wait for frames while the list rushes by. */
const measure = (page: Page, texts: string[]) => page.evaluate(async texts => {
  const frame = () => new Promise(done => {
    requestAnimationFrame(() => {
      const after = new MessageChannel()
      after.port1.onmessage = done
      after.port2.postMessage(undefined)
    })
  })
  const timed = async (act: () => void) => {
    const start = performance.now()
    act()
    await frame()
    const time = performance.now() - start
    await new Promise(done => { setTimeout(done, 200) })
    return time
  }
  const middle = (times: number[]) => times.sort((one, other) => one - other)[Math.floor(times.length / 2)] ?? 0

  const field = document.querySelector('input[type=search]')
  const list = document.querySelector('.virtual-list')
  if (!(field instanceof HTMLInputElement) || !list) throw new Error('no list')
  const typing: number[] = []
  for (const text of texts) {
    typing.push(await timed(() => {
      field.value = text
      field.dispatchEvent(new Event('input'))
    }))
  }

  const tapping: number[] = []
  for (let tap = 0; tap < 9; tap++) {
    const plus = document.querySelector<HTMLElement>('.virtual-list [aria-label=增加]')
    if (plus) tapping.push(await timed(() => plus.click()))
  }

  let scroller = list.parentElement
  while (scroller && !/auto|scroll/.test(getComputedStyle(scroller).overflowY)) scroller = scroller.parentElement
  if (!scroller) throw new Error('nothing scrolls')
  const { left, top, width, height } = scroller.getBoundingClientRect()
  let blank = 0
  for (let step = 0; step < 100; step++) {
    scroller.scrollTop += height
    await frame()
    if (!document.elementFromPoint(left + width / 2, top + height / 2)?.closest('.entry')) blank++
  }
  return { typing: middle(typing), tapping: middle(tapping), blank }
}, texts)

/** Long lists on a phone with a slow processor. */
export const measureLists = async (): Promise<Row[]> => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
  const dist = join(folder, 'dist')
  await build({ logLevel: 'warn', build: { outDir: dist } })
  const db = openDb(join(folder, 'store.db'))
  const app = buildApp(db, { sendSms: () => {}, weChatIdentity: async () => undefined, appKey: '0'.repeat(32), smsPerMonth: 0, uploads: folder, maintenance: () => false })
  serveWeb(app, dist, folder, {})
  const owner = openWideStore(db)
  const url = await app.listen({ port: 0, host: '127.0.0.1' })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const context = await browser.newContext({ viewport: { width: 375, height: 667 }, deviceScaleFactor: 2, isMobile: true, hasTouch: true })
    await context.addInitScript(stored => {
      for (const [key, value] of Object.entries(stored)) localStorage.setItem(`vantrel.${key}`, JSON.stringify(value))
    }, owner)

    const open = async (route: string, texts: string[]) => {
      const page = await context.newPage()
      await page.goto(`${url}/#/pages/index/billing/${route}`)
      await page.locator('.entry').first().waitFor()
      await page.waitForLoadState('networkidle')
      const phone = await context.newCDPSession(page)
      await phone.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
      const measured = await measure(page, texts)
      await page.close()
      return measured
    }
    const within = (what: string, time: number, limit: number): Row => ({ what, measured: `${time.toFixed(0)} ms`, target: `within ${limit} ms`, reached: time <= limit })
    const neverBlank = (what: string, blank: number): Row => ({ what, measured: `${blank} empty frames`, target: 'none', reached: blank === 0 })

    const goods = await open('selectGoods/selectGoods', ['n', 'nf', 'kqs7', 'kqs77', '690000000012', '山泉', ''])
    const customers = await open('selectGuest/selectGuest', ['z', 'zj', 'xmb7', 'xmb77', '张', '卖部9', ''])
    return [
      within(`typing in the search of ${rows} goods, processor slowed ${slowdown} times`, goods.typing, 100),
      within('a tap on + until its figure shows', goods.tapping, 50),
      neverBlank(`scrolling through ${rows} goods`, goods.blank),
      within(`typing in the search of ${rows} customers`, customers.typing, 100),
      neverBlank(`scrolling through ${rows} customers`, customers.blank),
    ]
  } finally {
    await browser.close()
    await app.close()
    db.close()
    rmSync(folder, { recursive: true })
  }
}
