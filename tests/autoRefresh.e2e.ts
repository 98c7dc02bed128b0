import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import { transDate } from '#src/utils/dates.ts'
import { formatNumToUnit } from '#src/utils/numbers.ts'
import { drag } from './drag.ts'
import { documentActions } from './phoneActions.ts'
import { expectNotice, freezeAllClocks, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const rice = await store.addGoods({ ProductName: '大米', RetailPrice: 1, Amount: 10_000 })

/** A colleague sells something on another phone. */
const sell = (amount: number, day: string) => store.sell(rice, amount, 1, { OrderDate: `${day} 09:00:00` })

/** Opens a page on a phone whose clock shows noon of `day`. `wakeOn` unlocks the phone again on the same or a later day. */
const open = async (url: string, day: string) => {
  const page = await store.openPage('/pages/login/userProtocol/userProtocol')
  await page.locator(topPage).waitFor()
  const wakeOn = async (currentDay: string) => {
    await freezeAllClocks(page, `${currentDay}T12:00:00`)
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  }
  await wakeOn(day)
  await page.evaluate(address => { location.hash = `#${address}` }, url)
  const screen = page.locator(topPage)
  return { page, screen, wakeOn, expectText: (text: string) => screen.getByText(text, { exact: true }).first().waitFor() }
}

test('pulling down the list of documents shows a sale that a colleague has just made', async () => {
  await sell(3, transDate())
  const page = await store.openPage('/pages/detail/detail')
  const expectText = (text: string) => page.locator(topPage).getByText(text, { exact: true }).first().waitFor()
  await expectText('1笔 ￥3.00')
  await sell(4, transDate())
  // A busy browser may lose the gesture, so pull until the list refreshes.
  await expect.poll(async () => {
    await drag(page, [180, 330], [0, 220])
    return page.locator(topPage).getByText('2笔 ￥7.00', { exact: true }).first().waitFor({ timeout: 3000 }).then(() => true, () => false)
  }, { timeout: 30_000 }).toBe(true)
})

test('a list of today\'s documents keeps its scroll position when it refreshes, and shows the new day when the date changes', async () => {
  for (let worth = 1; worth <= 12; worth++) await sell(worth, '2024-05-15')
  const { page, screen, wakeOn, expectText } = await open('/pages/detail/detail', '2024-05-15')
  await screen.getByRole('button', { name: '2024-05-01 到 2024-05-15' }).tap()
  await page.getByRole('button', { name: '今日' }).tap()
  await expectText('12笔 ￥78.00')

  const body = screen.locator('main')
  await body.evaluate(main => { main.scrollTop = 200 })
  await sell(2, '2024-05-15')
  await wakeOn('2024-05-15')
  await expectText('13笔 ￥80.00')
  // The height of the new row on top was only estimated, so the position may differ by a few pixels.
  expect(await body.evaluate(main => main.scrollTop)).toBeCloseTo(200, -1)

  await sell(7, '2024-05-16')
  await wakeOn('2024-05-16')
  await expectText('2024-05-16 到 2024-05-16')
  await expectText('1笔 ￥7.00')
  await sell(5, '2024-05-17')
  await freezeAllClocks(page, '2024-05-17T12:00:00')
  await page.reload()
  await expectText('1笔 ￥5.00')
})

test('a list that is scrolled to its end while it refreshes on a slow connection then loads the next rows', async () => {
  for (let worth = 1; worth <= 21; worth++) await sell(worth, '2022-04-01')
  const { page, screen, wakeOn, expectText } = await open('/pages/detail/detail', '2022-04-01')
  await expectText('21笔 ￥231.00')
  const endReached = Promise.withResolvers<void>()
  await page.route('**/salesorder/statis/list/check/*', async call => {
    await endReached.promise
    await call.continue()
  })
  await wakeOn('2022-04-01')
  await screen.locator('main').evaluate(main => { main.scrollTop = main.scrollHeight })
  await page.waitForTimeout(300)
  endReached.resolve()
  await expectText('￥1.00')
})

test.each([
  ['the form of a new receipt', '/pages/index/billing/billing?hover=0&saleButtonTag=3'],
  ['a saved sale', '/pages/detail/sales/saleOrder/saleOrder?orderID=1'],
])('%s that stays open overnight shows the latest balance of its account', async (_, url) => {
  await sell(3, '2024-05-15')
  const { screen, wakeOn } = await open(url, '2024-05-15')
  const expectBalance = async () => {
    const [account] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
    await screen.getByText(`(${formatNumToUnit(account?.Balance)})`).waitFor()
  }
  await expectBalance()
  await sell(4, '2024-05-16')
  await wakeOn('2024-05-16')
  await expectBalance()
})

test('on a phone whose clock is an hour fast, a sale before midnight is dated today and listed under today', async () => {
  await sell(3, '2024-07-15')
  const page = await store.openPage('/pages/index/billing/billing')
  const { pickGoods, tap, button, expectText } = documentActions(page)
  // If the clock changes while the form opens, the form keeps its date, as if the user had chosen it.
  await button('选择货品').waitFor()
  await freezeAllClocks(page, '2024-07-15T23:30:00', '2024-07-16T00:30:00')
  await page.reload()
  await pickGoods('大米', '4')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(site.db.get('select OrderDate from salesorder order by OrderID desc')).toEqual({ OrderDate: '2024-07-15T23:30:00' })
  await page.evaluate(() => { location.hash = '#/pages/detail/detail' })
  await expectText('2笔 ￥7.00')
})

test('when a new day begins, an open report shows that day, and an open expense claim gets its date but keeps the entered amount', async () => {
  await sell(30, '2024-06-15')
  const report = await open('/pages/report/pages/report/saleCount/saleCount', '2024-06-15')
  await report.expectText('￥30.00')
  await sell(40, '2024-06-16')
  await report.wakeOn('2024-06-16')
  await report.expectText('￥40.00')

  const claim = await open('/pages/index/billing/myExpenses/myExpenses', '2024-06-15')
  await claim.screen.getByRole('spinbutton').or(claim.screen.getByRole('textbox')).first().fill('12')
  await claim.wakeOn('2024-06-16')
  await claim.expectText('2024-06-16')
  expect(await claim.screen.getByRole('textbox').first().inputValue()).toBe('12')
})

test('a reservation form that stays open for two nights gets today\'s date, but keeps the chosen delivery date', async () => {
  const { page, screen, wakeOn } = await open('/pages/index/billing/salesOrder/salesOrder', '2024-08-15')
  const expectDay = (label: string, day: string) => screen.getByRole('button', { name: new RegExp(`^${label}.*${day}`) }).waitFor()
  await screen.getByRole('button', { name: /^交货日期/ }).tap()
  await page.getByRole('dialog').getByRole('button', { pressed: true }).last().press('ArrowDown')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  for (const today of ['2024-08-15', '2024-08-16', '2024-08-17']) {
    await wakeOn(today)
    await expectDay('下单日期', today)
    await expectDay('交货日期', '2024-08-16')
  }
})
