/*
 * Checks that work begun before a store is restored from its backup can't damage what is entered
 * afterwards. Three phones are left in the middle of editing, deleting or entering a sale while
 * the server's data folder is replaced and three new sales are saved. Each phone then finishes its
 * action, has to choose its store again and sees the notice, and the new sales must keep their
 * payments.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { extract } from 'tar'
import { expect, inject, test } from 'vitest'
import type { LoginResult } from '#model/user.ts'
import { startServerProcess, createTestFolder } from '#server/testing/testServer.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { startTestSite } from './e2e.ts'

/**
 * This site supplies the phones. The pages they open come from the server process started in the
 * test.
 */
const site = await startTestSite()
const restoredText = '数据已从备份恢复，备份之后保存和录入的内容需要重新录入'

test('after a backup was restored, phones that had kept working can\'t overwrite other documents, and each shows one notice about it', async () => {
  const folder = createTestFolder()
  const file = join(createTestFolder(), 'store.tgz')
  const settings = { DEMO_PASSWORD: 'abc123', DIST: inject('dist') }
  let server = await startServerProcess(folder, settings)
  const { url } = server
  const saleUrl = (orderID: number) => `${url}/#/pages/detail/sales/saleOrder/saleOrder?orderID=${orderID}`
  const restore = async () => {
    // The process has to end before its folder is removed. It starts again on the old port,
    // because the phones and callApi keep using the same url.
    await server.stop()
    rmSync(folder, { recursive: true })
    mkdirSync(folder)
    await extract({ file, cwd: folder })
    server = await startServerProcess(folder, { ...settings, PORT: new URL(url).port })
  }

  // Gives back the Data part of the answer. Without a body, JSON.stringify(undefined) is
  // undefined, so a GET sends none.
  const callApi = async <T>(method: 'GET' | 'POST', path: string, body?: object): Promise<T> =>
    (await (await fetch(`${url}/salesapi/api${path}`, { method, body: JSON.stringify(body) })).json()).Data
  const { Token } = await callApi<LoginResult>('POST', `/user/applet/login/${'0'.repeat(32)}`, {
    Mobile: '13800138000', Password: hexMD5('abc123'),
  })
  const sell = (Pay: number) => callApi<number>('POST', `/salesorderinfo/${Token}`, {
    SalesOrder: { CustomerID: 1, TotalPriceFinal: Pay, Pay, SettleAccountID: 1 },
    SaleOrderProducts: [{ ProductID: 1, Amount: 1, Price: Pay, TotalPrice: Pay, TotalPriceFinal: Pay }],
  })
  const fetchPayment = async (OrderID: number) =>
    (await callApi<{ SalesOrder?: { Pay: number } }>('GET', `/SalesOrderInfo/${OrderID}/${Token}`)).SalesOrder?.Pay

  const signIn = async (mobile: string) => {
    const page = await site.openPhone()
    await page.goto(url)
    await phoneActions(page).signIn(mobile, 'abc123')
    await phoneActions(page).expectText('今日销售')
    return page
  }
  // Two phones share an account and the third has another, so the notice must reach each phone and
  // not just each account.
  const [first, second, third] = await Promise.all(['13800138000', '13800138000', '13800138001'].map(signIn)) as [Page, Page, Page]

  await sell(10)
  // The script runs in a process of its own, with DATA_DIR pointing to the server's folder, and
  // has ended before the test goes on.
  expect(spawnSync(process.execPath, ['scripts/backup.ts', file], { env: { ...process.env, DATA_DIR: folder } }).status).toBe(0)

  /** The user has to choose the store again, and is then told that its data come from a backup. */
  const expectRestoredNotice = async (page: Page) => {
    await page.getByRole('dialog').getByText('门店已切换').waitFor()
    await phoneActions(page).confirm()
    await phoneActions(page).tap(/^和顺粮油副食/)
    await page.getByRole('dialog').getByText(restoredText).waitFor()
    await phoneActions(page).confirm()
    await phoneActions(page).expectPage('index/index')
  }

  for (const round of ['once', 'once more']) {
    await first.goto(saleUrl(await sell(5000)))
    await phoneActions(first).tap('修改')
    await second.goto(saleUrl(await sell(700)))
    await phoneActions(second).button('删除').waitFor()
    await third.goto(`${url}/#/pages/index/billing/billing`)
    await documentActions(third).pickGoods('一次性纸杯', '2')

    await restore()
    // Numbers given out after the backup can be given out again, so these sales may get the ones
    // that the first two phones have on screen.
    const newSales = [await sell(11), await sell(12), await sell(13)]
    await phoneActions(first).tap('确认保存')
    await expectRestoredNotice(first)
    await phoneActions(second).tap('删除')
    await phoneActions(second).confirm()
    await expectRestoredNotice(second)
    await phoneActions(third).tap('确认保存')
    await expectRestoredNotice(third)
    expect(await Promise.all(newSales.map(fetchPayment)), round).toEqual([11, 12, 13])

    for (const page of [first, second, third]) {
      await page.reload()
      await phoneActions(page).expectText('今日销售')
      expect(await page.getByText(restoredText).count(), round).toBe(0)
    }
  }
}, 180_000)
