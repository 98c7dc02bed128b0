/*
 * Takes a store back to a backup while three phones are busy with work from after it. The server
 * runs as a process of its own on a folder that is deleted and unpacked again, and further sales
 * go in through its API. What the phones try next must not touch these sales, and each phone is
 * told once per round what happened.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { extract } from 'tar'
import { expect, inject, test } from 'vitest'
import type { LoginResult } from '#model/user.ts'
import { startServer, testFolder } from '#server/testing/testProcess.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { hands, handsAtTill } from './hands.ts'
import { startRoad } from './road.ts'

const road = await startRoad()
const news = '数据已从备份恢复，备份之后保存和录入的内容需要重新录入'

test('phones that worked on after a backup write over nothing once it is restored, and each reads it once', async () => {
  const folder = testFolder()
  // The archive lies in a folder of its own, since restore deletes the one with the data.
  const file = join(testFolder(), 'store.tgz')
  const settings = { DEMO_PASSWORD: 'abc123', DIST: inject('dist') }
  let server = await startServer(folder, settings)
  const { url } = server
  const sale = (orderID: number) => `${url}/#/pages/detail/sales/saleOrder/saleOrder?orderID=${orderID}`
  const restore = async () => {
    await server.stop()
    rmSync(folder, { recursive: true })
    mkdirSync(folder)
    await extract({ file, cwd: folder })
    // The phones still have the old address open, so the new process must listen on the same port.
    server = await startServer(folder, { ...settings, PORT: new URL(url).port })
  }

  const ask = async <T>(method: 'GET' | 'POST', path: string, body?: object): Promise<T> =>
    (await (await fetch(`${url}/salesapi/api${path}`, { method, body: JSON.stringify(body) })).json()).Data
  // This sign-in comes before the backup, and its token is used for sales after each restore as
  // well.
  const { Token } = await ask<LoginResult>('POST', `/user/applet/login/${'0'.repeat(32)}`, {
    Mobile: '13800138000', Password: hexMD5('abc123'),
  })
  const sell = (Pay: number) => ask<number>('POST', `/salesorderinfo/${Token}`, {
    SalesOrder: { CustomerID: 1, TotalPriceFinal: Pay, Pay, SettleAccountID: 1 },
    SaleOrderProducts: [{ ProductID: 1, Amount: 1, Price: Pay, TotalPrice: Pay, TotalPriceFinal: Pay }],
  })
  const paid = async (OrderID: number) =>
    (await ask<{ SalesOrder?: { Pay: number } }>('GET', `/SalesOrderInfo/${OrderID}/${Token}`)).SalesOrder?.Pay

  const signIn = async (mobile: string) => {
    const page = await road.phone()
    await page.goto(url)
    await hands(page).signIn(mobile, 'abc123')
    await hands(page).reads('今日销售')
    return page
  }
  const [first, second, third] = await Promise.all(['13800138000', '13800138000', '13800138001'].map(signIn)) as [Page, Page, Page]

  await sell(10)
  // The server keeps running during the backup. The sale of 10 was saved before it, unlike those
  // of 5000 and 700 below.
  expect(spawnSync(process.execPath, ['scripts/backup.ts', file], { env: { ...process.env, DATA_DIR: folder } }).status).toBe(0)

  /** He is led to his shop anew, and reads there what became of it. */
  const beginsAnew = async (page: Page) => {
    await page.getByRole('dialog').getByText('门店已切换').waitFor()
    await hands(page).confirm()
    await hands(page).tap(/^和顺粮油副食/)
    await page.getByRole('dialog').getByText(news).waitFor()
    await hands(page).confirm()
    await hands(page).at('index/index')
  }

  // The second round unpacks the same archive again, and the phones must notice that too.
  for (const time of ['once', 'once more']) {
    await first.goto(sale(await sell(5000)))
    await hands(first).tap('修改')
    await second.goto(sale(await sell(700)))
    await hands(second).button('删除').waitFor()
    await third.goto(`${url}/#/pages/index/billing/billing`)
    await handsAtTill(third).pick('一次性纸杯', '2')

    await restore()
    // These sales can take the very numbers that the phones still have open, such as that of the
    // sale of 5000. Whatever a phone saved or deleted under such a number would hit them.
    const others = [await sell(11), await sell(12), await sell(13)]
    await hands(first).tap('确认保存')
    await beginsAnew(first)
    await hands(second).tap('删除')
    await hands(second).confirm()
    await beginsAnew(second)
    await hands(third).tap('确认保存')
    await beginsAnew(third)
    expect(await Promise.all(others.map(paid)), time).toEqual([11, 12, 13])

    for (const page of [first, second, third]) {
      await page.reload()
      await hands(page).reads('今日销售')
      expect(await page.getByText(news).count(), time).toBe(0)
    }
  }
}, 180_000)
