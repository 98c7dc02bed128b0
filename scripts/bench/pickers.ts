import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser, userRecord } from '#server/accounts/users.ts'
import { openDb } from '#server/data/db.ts'
import { rightsOfRole } from '#server/requests/roles.ts'
import { apiRoot } from '#server/serving/app.ts'
import { upgradeDatabase } from '#server/serving/upgrade.ts'
import { joinStore } from '#server/stores/staff.ts'
import { launchOptions } from '../../tests/browser.ts'
import { createTimeRow, type Row } from './row.ts'
import { spawnServer } from './server.ts'
import { signInPhone, createStoreWithGoodsAndCustomers } from './slowPhone.ts'

const goodsCount = 50_000
const phoneCount = 3
const saleCount = 100
const salespersonRoleID = 4

/** Measures the slowest sale while salespeople open the product picker of a large store on new phones, which load all products first. */
export const measureSalesWhilePickersLoad = async (): Promise<Row[]> => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
  const dist = join(folder, 'dist')
  // Build the app in another process: in this one, cleaning up the memory afterwards would distort the times.
  execFileSync(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--outDir', dist])
  const db = openDb(join(folder, 'store.db'))
  upgradeDatabase(db)
  const owner = await createStoreWithGoodsAndCustomers(db, goodsCount)
  const { StoreID = 0 } = owner.loginInfo ?? {}
  db.exec(`
    insert into balance
    select StoreID, 'stock', ProductID, (select WarehouseID from warehouse where warehouse.StoreID = product.StoreID), 1000000
    from product`)
  const staff = Array.from({ length: phoneCount }, (_, at) => {
    const userId = addUser(db, { UserName: `小李${at}` })
    joinStore(db, StoreID, userId, salespersonRoleID, new Date())
    return {
      token: openSession(db, userId, StoreID),
      loginInfo: userRecord(db, userId, StoreID),
      userId,
      roleStr: rightsOfRole(salespersonRoleID).join(),
    }
  })
  db.close()

  const server = spawnServer(folder, { DIST: dist })
  const browser = await chromium.launch(launchOptions)
  try {
    const [greeting] = await once(server.stdout, 'data')
    const url = /http:\S+\d/.exec(String(greeting))?.[0]
    const sell = async () => {
      const ProductID = 1 + Math.floor(Math.random() * goodsCount)
      const body = JSON.stringify({
        SalesOrder: { TotalPriceFinal: 1, Pay: 1, SettleAccountID: 1 },
        SaleOrderProducts: [{ ProductID, Amount: 1, Price: 1, TotalPrice: 1, TotalPriceFinal: 1 }],
      })
      const start = performance.now()
      const { ret, Msg } = await (await fetch(`${url}${apiRoot}/salesorderinfo/${owner.token}`, { method: 'POST', body })).json()
      if (ret !== 201) throw new Error(Msg)
      return performance.now() - start
    }
    for (let warm = 0; warm < 50; warm++) await sell()
    const openedPickers = staff.map(async person => {
      const phone = await browser.newContext()
      await signInPhone(phone, person)
      const page = await phone.newPage()
      await page.goto(`${url}/#/pages/index/billing/selectGoods/selectGoods?from=sales_sale`)
      await page.locator('.entry').first().waitFor()
    })
    await Promise.race(openedPickers)
    const times: number[] = []
    while (times.length < saleCount) times.push(await sell())
    await Promise.all(openedPickers)
    return [createTimeRow(`the slowest of ${saleCount} sales while ${phoneCount} phones open the picker of ${goodsCount} goods`, Math.max(...times), 100)]
  } finally {
    await browser.close()
    server.kill()
    await once(server, 'exit')
    rmSync(folder, { recursive: true, maxRetries: 5 })
  }
}
