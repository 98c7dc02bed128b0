/*
 * Checks that pages keep up with sales made elsewhere and with the change of day. A sale goes
 * straight to the store, then the phone is pulled, woken or reloaded, and the page has to show the
 * new figures. `open` gives a page whose clock is set by `wake`, which also tells the page that it
 * is visible again. Sales stay in the one store that the tests share, so totals are checked on
 * days that no earlier test has used.
 */
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import { transDate } from '#src/utils/dates.ts'
import { formatNumToUnit } from '#src/utils/numbers.ts'
import { drag } from './finger.ts'
import { handsAtTill } from './hands.ts'
import { hears, setTime, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
/**
 * At a price of 1, the number given to `sell` is also the total of the document: sales of 3 and 4
 * add up to ￥7.00.
 */
const rice = await store.addGoods({ ProductName: '大米', RetailPrice: 1, Amount: 10_000 })

/** A colleague sells something on another phone. */
const sell = (worth: number, day: string) => store.sell(rice, worth, 1, { OrderDate: `${day} 09:00:00` })

/** A page on a phone that is taken out of the pocket at noon of some day. */
const open = async (url: string, day: string) => {
  // Starts on another page, so that the clock is already set when the page under test opens
  // through the hash.
  const page = await store.phone('/pages/login/userProtocol/userProtocol')
  await page.locator(top).waitFor()
  const wake = async (today: string) => {
    await setTime(page, `${today}T12:00:00`)
    // Setting the clock alone tells the page nothing. The event must come second, so that whoever
    // listens to it reads the new time.
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  }
  await wake(day)
  await page.evaluate(address => { location.hash = `#${address}` }, url)
  const screen = page.locator(top)
  return { page, screen, wake, reads: (text: string) => screen.getByText(text, { exact: true }).first().waitFor() }
}

test('a list that is pulled down shows what a colleague has just sold', async () => {
  await sell(3, transDate())
  const page = await store.phone('/pages/detail/detail')
  const reads = (text: string) => page.locator(top).getByText(text, { exact: true }).first().waitFor()
  await reads('1笔 ￥3.00')
  await sell(4, transDate())
  // A browser that is too busy to follow the finger takes it away from the page: people pull once more.
  await expect.poll(async () => {
    await drag(page, [180, 330], [0, 220])
    // A timeout becomes false instead of an error, so the poll pulls once more.
    return page.locator(top).getByText('2笔 ￥7.00', { exact: true }).first().waitFor({ timeout: 3000 }).then(() => true, () => false)
  }, { timeout: 30_000 }).toBe(true)
})

test('the documents of today are those of the day that it is, and the list stays where it was', async () => {
  // Twelve sales of 1 to 12 add up to 78, and the later one of 2 makes 80.
  for (let worth = 1; worth <= 12; worth++) await sell(worth, '2024-05-15')
  const { page, screen, wake, reads } = await open('/pages/detail/detail', '2024-05-15')
  await screen.getByRole('button', { name: '2024-05-01 到 2024-05-15' }).tap()
  await page.getByRole('button', { name: '今日' }).tap()
  await reads('12笔 ￥78.00')

  const body = screen.locator('main')
  await body.evaluate(main => { main.scrollTop = 200 })
  await sell(2, '2024-05-15')
  await wake('2024-05-15')
  await reads('13笔 ￥80.00')
  // The new row on top may be a few pixels higher or lower than was thought.
  expect(await body.evaluate(main => main.scrollTop)).toBeCloseTo(200, -1)

  await sell(7, '2024-05-16')
  // The choice was today, not a date, so the list has to move on to the 16th and leave the
  // thirteen older documents behind.
  await wake('2024-05-16')
  await reads('2024-05-16 到 2024-05-16')
  await reads('1笔 ￥7.00')
  await sell(5, '2024-05-17')
  await setTime(page, '2024-05-17T12:00:00')
  await page.reload()
  await reads('1笔 ￥5.00')
})

test.each([
  ['a bill', '/pages/index/billing/billing?hover=0&saleButtonTag=3'],
  ['a saved sale', '/pages/detail/sales/saleOrder/saleOrder?orderID=1'],
])('%s that stayed open overnight shows what its account holds by now', async (_, url) => {
  // This sale also makes sure that order 1 exists when the second case opens it.
  await sell(3, '2024-05-15')
  const { screen, wake } = await open(url, '2024-05-15')
  const shows = async () => {
    // The balance is asked for anew at each call, so the expected text changes with the second
    // sale.
    const [account] = await store.ask<SettleAccount[]>('GET', '/settleaccounts')
    await screen.getByText(`(${formatNumToUnit(account?.Balance)})`).waitFor()
  }
  await shows()
  await sell(4, '2024-05-16')
  await wake('2024-05-16')
  await shows()
})

test('a phone whose clock has run on to tomorrow books and shows what is sold today', async () => {
  await sell(3, '2024-07-15')
  const page = await store.phone('/pages/index/billing/billing')
  await setTime(page, '2024-07-15T23:30:00')
  // Moves only the clock of the page, after `setTime` has set 23:30. The order must still carry
  // 23:30 of the 15th, not 00:30 of the 16th.
  await page.clock.setFixedTime('2024-07-16T00:30:00')
  await page.reload()
  const { pick, tap, reads } = handsAtTill(page)
  await pick('大米', '4')
  await tap('确认保存')
  await hears(page, '保存单据成功')
  expect(road.db.get('select OrderDate from salesorder order by OrderID desc')).toEqual({ OrderDate: '2024-07-15T23:30:00' })
  await page.evaluate(() => { location.hash = '#/pages/detail/detail' })
  await reads('2笔 ￥7.00')
})

test('a report follows the day; a search that is being typed, and a date that was chosen, stay', async () => {
  await sell(30, '2024-06-15')
  const report = await open('/pages/report/pages/report/saleCount/saleCount', '2024-06-15')
  await report.reads('￥30.00')
  await sell(40, '2024-06-16')
  await report.wake('2024-06-16')
  await report.reads('￥40.00')

  const claim = await open('/pages/index/billing/myExpenses/myExpenses', '2024-06-15')
  // What was typed must survive the waking that moves the date of the same page on.
  await claim.screen.getByRole('spinbutton').or(claim.screen.getByRole('textbox')).first().fill('12')
  await claim.wake('2024-06-16')
  await claim.reads('2024-06-16')
  expect(await claim.screen.getByRole('textbox').first().inputValue()).toBe('12')
})

test('an order that stays open for two nights is dated today, and wanted on the day that was chosen', async () => {
  const { page, screen, wake } = await open('/pages/index/billing/salesOrder/salesOrder', '2024-08-15')
  const shows = (label: string, day: string) => screen.getByRole('button', { name: new RegExp(`^${label}.*${day}`) }).waitFor()
  await screen.getByRole('button', { name: /^交货日期/ }).tap()
  // The last pressed button in the dialog is the chosen day, and the arrow key moves it from the
  // 15th to the 16th.
  await page.getByRole('dialog').getByRole('button', { pressed: true }).last().press('ArrowDown')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  // The first round checks the dates before a night has passed. On the 17th the chosen day is
  // already over, and still it must not move.
  for (const today of ['2024-08-15', '2024-08-16', '2024-08-17']) {
    await wake(today)
    await shows('下单日期', today)
    await shows('交货日期', '2024-08-16')
  }
})
