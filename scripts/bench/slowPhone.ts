import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type BrowserContext, type Page } from 'playwright-core'
import { build } from 'vite'
import { hashPassword } from '#server/accounts/passwords.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser, userRecord } from '#server/accounts/users.ts'
import { openDb, type Db } from '#server/data/db.ts'
import { buildApp } from '#server/serving/app.ts'
import { serveWeb } from '#server/serving/web.ts'
import { createStore } from '#server/stores/createStore.ts'
import { createTestServices } from '#server/testing/testStore.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { launchOptions } from '../../tests/browser.ts'

declare global {
  /** Resolves once the next frame is drawn. */
  var nextFrame: () => Promise<unknown>
}

/** The number of products, and also of customers. */
export const recordCount = 10_000
export const saleCount = 50_000
export const slowdown = 4

export const password = 'abc123'

/** Creates a store with `count` products and as many customers. Returns the data that a phone stores after its owner has signed in. */
export const createStoreWithGoodsAndCustomers = async (db: Db, count: number): Promise<Partial<StorageKeys>> => {
  const Mobile = '13800000001'
  const owner = addUser(db, { UserName: '王店长', Mobile, PasswordHash: await hashPassword(hexMD5(password)) })
  const StoreID = createStore(db, owner, { ShopName: '大卖场', IndustryID: 3 })
  db.update('user', { DefaultHome: 2 }, { UserID: owner })
  const numbersSql = (last: number) => `with recursive n (i) as (select 1 union all select i + 1 from n where i < ${last})`
  const rowNumbersSql = numbersSql(count)
  db.exec(`
    ${rowNumbersSql} insert into product (StoreID, ProductName, Initials, BarCode, Spec, RetailPrice, UnitID, ProductTypeID, Status, Created)
      select ${StoreID}, '农夫山泉矿泉水' || i, 'NFSQKQS' || i, 6900000000000 + i, '500ml', 1.5, 1, 0, 1, '' from n;
    ${rowNumbersSql} insert into customer (StoreID, Name, Initials, Mobile, Created)
      select ${StoreID}, '张记小卖部' || i, 'ZJXMB' || i, 13900000000 + i, '' from n;
    ${numbersSql(saleCount)} insert into salesorder (StoreID, OrderID, OrderDate, Created,
        OperatorID, WarehouseID, SettleAccountID, ProductNames, Count, TotalPrice, TotalPriceFinal, Pay, OpenAmount,
        CustomerID, CustomerName, Cost, Profit, LabelID)
      select ${StoreID}, i, strftime('%Y-%m-%dT%H:%M:%S', unixepoch('now', 'localtime') - (${saleCount} - i) * 60, 'unixepoch'), '',
        ${owner}, 0, 1, '农夫山泉矿泉水,红富士苹果', 2, 20, 20, 20, 0,
        1, '零售客户', 10, 10, ',1,6' from n;`)
  return { token: openSession(db, owner, StoreID), loginInfo: userRecord(db, owner, StoreID), userId: owner, Mobile, autoLogin: false }
}

/** Signs a user in on a phone, by storing the data that the app would store. */
export const signInPhone = (phone: BrowserContext, person: object) => phone.addInitScript(stored => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(`vantrel.${key}`, JSON.stringify(value))
}, person)

const defineNextFrameFunction = () => {
  globalThis.nextFrame = () => new Promise(done => {
    requestAnimationFrame(() => {
      const after = new MessageChannel()
      after.port1.onmessage = done
      after.port2.postMessage(undefined)
    })
  })
}

/** Starts a server with the built app and a large store, and a phone with a slow processor on which the owner is signed in. */
export const startSlowPhone = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
  const dist = join(folder, 'dist')
  await build({ logLevel: 'warn', build: { outDir: dist } })
  const db = openDb(join(folder, 'store.db'))
  const app = buildApp(db, createTestServices({ uploads: folder }).services)
  serveWeb(app, dist, folder, {})
  const owner = await createStoreWithGoodsAndCustomers(db, recordCount)
  const url = await app.listen({ port: 0, host: '127.0.0.1' })
  const browser = await chromium.launch(launchOptions)
  const context = await browser.newContext({ viewport: { width: 375, height: 667 }, deviceScaleFactor: 2, isMobile: true, hasTouch: true })
  await context.addInitScript(defineNextFrameFunction)
  await signInPhone(context, owner)

  return {
    /** Opens a page, waits until it has loaded all of its data, and then calls `measure`. */
    measurePage: async <T>(route: string, ready: string, measure: (page: Page) => Promise<T>) => {
      const page = await context.newPage()
      await page.goto(`${url}/#/${route}`)
      await page.locator(ready).first().waitFor()
      await page.waitForLoadState('networkidle')
      const phone = await context.newCDPSession(page)
      await phone.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
      const measured = await measure(page)
      await page.close()
      return measured
    },
    stop: async () => {
      await browser.close()
      await app.close()
      db.close()
      rmSync(folder, { recursive: true, maxRetries: 5 })
    },
  }
}

export type SlowPhone = Awaited<ReturnType<typeof startSlowPhone>>
