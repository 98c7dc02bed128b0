/*
 * Checks the report pages in a browser against sales that are mostly written straight through the
 * API. The tests share one site and one store, so what one test saves is still there for the next,
 * and their order matters: the first expects a store without sales. Sales with a fixed date lie in
 * periods of their own, and the page's clocks are frozen to match. The expected sums can be worked
 * out from the saved sales.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { Right } from '#model/rights.ts'
import { apiRoot } from '#server/serving/app.ts'
import { phoneActions } from './phoneActions.ts'
import { freezeAllClocks, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const reports = '/pages/report/pages/report'

/** Saves sales of one product on certain days. A negative amount is a return. */
const addSales = async (...sales: [OrderDate: string, amount: number, CustomerName?: string][]) => {
  // The price of 10 turns sums into quantities: an amount of 60 is saved as 6 pieces, and -10 as a
  // return of 1 piece.
  const { ProductID } = await store.addGoods({ ProductName: '龙井茶叶', RetailPrice: 10, InitialStock: 100, Amount: 100 })
  const customers = new Map<string, number>()
  for (const [OrderDate, amount, Name = ''] of sales) {
    // Creates a customer at the first mention of a name and reuses the ID for further sales in the
    // same call. The map doesn't outlive the call, so a second call with the same name would post
    // the customer again. Sales without a name go to customer 1.
    if (Name && !customers.has(Name)) customers.set(Name, await store.callApi<number>('POST', '/customer', { Name }))
    const Amount = Math.abs(amount) / 10
    await store.callApi('POST', amount < 0 ? '/salesreturnorderinfo' : '/salesorderinfo', {
      SalesOrder: { CustomerID: customers.get(Name) ?? 1, OrderDate, TotalPriceFinal: Amount * 10, Pay: Amount * 10, SettleAccountID: 1 },
      SaleOrderProducts: [{ ProductID, Amount, Price: 10, TotalPrice: Amount * 10, TotalPriceFinal: Amount * 10 }],
    })
  }
}

const open = async (address: string, person = store.owner) => {
  const phone = phoneActions(await store.openPage(address, person))
  // Reads the figures as they are at that moment, without waiting for them, so tests first wait
  // for a text or poll. If the page shows no figures, the result is an empty list.
  return { ...phone, readFigures: () => phone.screen.locator('.figures dd').allInnerTexts() }
}

const readRanking = (screen: Locator) => screen.locator('.rank').allInnerTexts().then(texts => texts.map(text => text.replace(/\s+/g, ' ')))

test('the reports of a new store are empty, and an employee sees only the reports that they have a right to', async () => {
  const { screen, expectText, readFigures } = await open(`${reports}/saleCount/saleCount`)
  await expectText('销售笔数')
  expect(await readFigures()).toEqual(['￥0.00', '0笔'])
  expect(await screen.locator('svg rect').count() + await screen.getByText('更多明细').count()).toBe(0)

  // The sign-in data are overridden so that the page sees an employee with exactly these two
  // rights. They open the product report, but not the sales report.
  const clerk = { ...store.signIn(store.addEmployee('小李', 3)), isMaster: false, roleStr: `${Right.statistics},${Right.purchaseStatistics}` }
  const phone = await open(`${reports}/goodsCount/goodsCount`, clerk)
  await phone.expectText('暂无数据')
  expect(await phone.screen.getByRole('tab').allInnerTexts()).toEqual(['货品统计', '本日', '本周', '本月', '本年'])
  await phone.page.goto(`${site.url}/#${reports}/saleCount/saleCount`)
  await phone.expectText('没有相关权限')
})

test('after two sales and a return, the home page, the reports and the ranking show the same sums', async () => {
  const month = new Date().toLocaleDateString('sv-SE').slice(0, 7)
  await addSales([`${month}-01`, 60], [`${month}-02`, 40], [`${month}-02`, -10])
  const { page, screen, tap, expectText, readFigures } = await open('/pages/index/index')
  for (const card of ['昨日销售', '本月销售']) {
    await tap('下一个')
    await expectText(card)
    await expect.poll(() => screen.getByRole('button', { name: '下一个' }).count()).toBe(1)
  }
  await tap(/本月销售\s*￥90.00/)

  await expectText('销售笔数')
  // 60 + 40 - 10 = 90. The return lowers the sum, but isn't counted among the 2 sales.
  expect(await readFigures()).toEqual(['￥90.00', '2笔'])
  for (const [index, reading] of [`${month.slice(5)}月01日\n销售额 ￥60.00`, `${month.slice(5)}月02日\n销售额 ￥30.00`].entries()) {
    await screen.locator('rect').nth(index).tap()
    expect(await screen.locator('.reading').innerText()).toBe(reading)
  }

  await tap('更多明细')
  // 6 + 4 - 1 = 9 pieces were sold. The s flag lets the dots match line breaks inside the entry.
  await tap(/龙井茶叶.*出售：9.00.*￥90.00/s)
  await expectText('没有更多了')
  expect(await screen.getByText(/折后应收/).allInnerTexts()).toEqual(['折后应收：60.00', '折后应收：-10.00', '折后应收：40.00'])
  await page.goBack()
  await expectText('销售统计详情')
  // Starts waiting for the response before going back, since a quick answer could otherwise be
  // missed.
  await Promise.all([page.waitForResponse(/\/stat\/sales\//), page.goBack()])
  // After "back" the report loads its data again, and the selected column stays selected.
  expect(await screen.locator('.reading').innerText()).toContain('￥30.00')
  await tap('按货品销售额排行')
  await expectText('龙井茶叶')
  expect(await readRanking(screen)).toEqual(['1 龙井茶叶 ￥90.00 ￥0.00'])
  await page.goBack()
  await screen.getByRole('tab', { name: '货品统计' }).tap()
  await expectText('当前页 销售总金额￥90')
})

test('the report on best-selling products returns to its first page if the period changes or the last page no longer exists', async () => {
  // Prices fall from 99 to 93 with the rank, so the order by sales is known: 瓷碗1号 comes first, and
  // 瓷碗7号 is the one that no longer fits on the first page.
  const sell = async (rank: number) => {
    const bowl = await store.addGoods({ ProductName: `瓷碗${rank}号`, RetailPrice: 10, Amount: 1 })
    return store.sell(bowl, 1, 100 - rank, { OrderDate: '2016-03-05' })
  }
  const sales = []
  for (const place of [1, 2, 3, 4, 5, 6, 7]) sales.push(await sell(place))
  // Opens a page other than a report first, so that the clocks are already frozen when the report
  // is loaded.
  const { page, tap, expectText } = await open('/pages/login/userProtocol/secret')
  await freezeAllClocks(page, '2016-03-05T12:00:00')
  await page.goto(`${site.url}/#${reports}/goodsCount/goodsCount`)
  await expectText('瓷碗1号')
  await tap('下一页')
  await expectText('瓷碗7号')
  // All seven sales also lie in this month, so the list stays the same, and 瓷碗1号 can come back
  // only through a return to the first page.
  await page.locator(topPage).getByRole('tab', { name: '本月' }).tap()
  await expectText('瓷碗1号')

  await tap('下一页')
  await expectText('瓷碗7号')
  // Deletes the sale of 瓷碗7号 behind the page's back. Six bowls are left, so the second page, which
  // was open, has nothing to show after the reload.
  await site.server.inject({
    method: 'DELETE',
    url: `${apiRoot}/salesorder/${store.owner.token}`,
    payload: { SalesOrder: { OrderID: sales.at(-1) }, SaleOrderProducts: [] },
  })
  await page.reload()
  await expectText('瓷碗1号')
})

test('sizes of the same product are told apart in the table and in the chart of the product report', async () => {
  for (const [place, Spec] of ['S', 'M'].entries()) {
    const shirt = await store.addGoods({ ProductName: '男士纯棉短袖圆领衬衫夏季新款', Spec, Amount: 1 })
    await store.sell(shirt, 1, 90 - place, { OrderDate: '2016-04-05' })
  }
  const { page, screen, expectText } = await open('/pages/login/userProtocol/secret')
  await freezeAllClocks(page, '2016-04-05T12:00:00')
  await page.goto(`${site.url}/#${reports}/goodsCount/goodsCount`)
  await expectText('￥179.00')
  // The name is cut after eight characters. The size has to follow the cut, or both rows would
  // read the same.
  expect(await screen.locator('td:first-child').allInnerTexts()).toEqual(['男士纯棉短袖圆领... S', '男士纯棉短袖圆领... M'])
  for (const Spec of ['S', 'M']) await screen.locator('.drawing p').getByText(Spec).waitFor()
})

test('the monthly ranking of customers can be turned back into last year, with a swipe or with the arrow', async () => {
  await addSales(['2025-11-30', 100, '张三'], ['2025-12-31', 300, '张三'], ['2026-01-01', 50, '张三'], ['2026-01-31', 70, '李四'])
  const { page, screen, tap, expectText } = await open('/pages/login/userProtocol/secret')
  // On the 31st, stepping back by months is delicate: a JavaScript Date set to 31 November becomes
  // 1 December, which would show the wrong month.
  await freezeAllClocks(page, '2026-01-31T12:00:00')
  await page.goto(`${site.url}/#${reports}/saleCount/detailRanking?showType=2`)
  await expectText('李四')
  // The first sum belongs to the month shown and the second to the month before: 张三 has 50 in
  // January and 300 in December.
  expect(await readRanking(screen)).toEqual(['1 李四 ￥70.00 ￥0.00', '2 张三 ￥50.00 ￥300.00'])

  const strip = screen.locator('.months')
  await strip.dispatchEvent('touchstart', { touches: [{ identifier: 1, clientX: 100, clientY: 60 }] })
  await strip.dispatchEvent('touchend', { changedTouches: [{ identifier: 1, clientX: 250, clientY: 62 }] })
  await expect.poll(() => readRanking(screen)).toEqual(['1 张三 ￥300.00 ￥100.00'])
  await tap(/上一个 2025-11/)
  await expect.poll(() => readRanking(screen)).toEqual(['1 张三 ￥100.00 ￥0.00'])
  await screen.getByRole('tab', { name: '按销售总数' }).tap()
  await expect.poll(() => readRanking(screen)).toEqual(['1 张三 10.00 0.00'])
})

test('the week of New Year, and dates selected by hand, cover the same days in every report', async () => {
  await addSales(['2020-11-05', 100], ['2020-12-05', 40], ['2020-12-28', 30], ['2021-01-01', 20], ['2021-01-20', 7])
  const { page, screen, tap, expectText, readFigures } = await open('/pages/login/userProtocol/secret')
  await freezeAllClocks(page, '2021-01-01T12:00:00')
  // The label includes the date now selected, so a tap on it also checks that date. Column 0 holds
  // the years and column 1 the months.
  const changeDate = async (day: string, column: number, part: string) => {
    await tap(day)
    await page.locator('.van-picker-column').nth(column).getByText(part, { exact: true }).tap()
    await page.getByRole('button', { name: '确定' }).tap()
  }
  for (const report of ['saleAchieveStat', 'goodsCount', 'profitStat', 'saleCount']) {
    await page.goto(`${site.url}/#${reports}/${report}/${report}`)
    await screen.getByRole('tab', { name: '本周' }).tap()
    // The week of 1 January 2021 begins on Monday 28 December: 30 + 20 = 50. The $ keeps longer
    // sums such as ￥500 from matching.
    await expectText(/￥50(\.00)?$/)
    await changeDate('开始时间 2020-12-28', 1, '11')
    await expectText(/￥90(\.00)?$/)
    await screen.getByRole('tab', { name: '本月' }).tap()
    await expectText(/￥27(\.00)?$/)
  }
  // The period is now too long, so the report doesn't show figures until its end is changed too.
  await changeDate('开始时间 2021-01-01', 0, '2019')
  await expect.poll(readFigures).toEqual([])
  await changeDate('结束时间 2021-01-01', 0, '2020')
  // The period from 2019-01-01 to 2020-01-01 has no sales yet, and zeros instead of an empty list
  // show that the report has figures again. The test on salespeople saves sales in March 2019, so
  // it has to run after this one.
  await expect.poll(readFigures).toEqual(['￥0.00', '0笔'])
})

test('in a statement and in an account\'s movements, a period years ago can be selected by changing one date after the other', async () => {
  const lamp = await store.addGoods({ ProductName: '台灯', RetailPrice: 30, Amount: 1 })
  const saleID = await store.sell(lamp, 1, 30, { OrderDate: '2020-06-05' })
  const { page, screen, tap, expectText } = await open('/pages/login/userProtocol/secret')
  await freezeAllClocks(page, '2022-06-15T12:00:00')
  const changeYear = async (day: string, year: string) => {
    await tap(day)
    await page.locator('.van-picker-column').first().getByText(year, { exact: true }).tap()
    await page.getByRole('button', { name: '确定' }).tap()
  }
  for (const address of [
    '/pages/index/guest/crud/checkAccount?CustomerID=1&CustomerName=零售客户',
    '/pages/personal/pages/personal/account/flow?id=1&name=现金',
  ]) {
    await page.goto(`${site.url}/#${address}`)
    await changeYear('开始时间 2022-06-01', '2020')
    if (address.includes('flow')) {
      // From 2020-06-01 to 2022-06-15 are 744 days, more than the 730 that this page accepts. The
      // statement takes the long period, so there the second date stays as it is.
      await expectText(/^查询区间不能超过730天/)
      expect(await screen.getByText('没有更多了').count()).toBe(0)
      await changeYear('结束时间 2022-06-15', '2020')
    }
    await expectText(`XSD${saleID}`)
  }
})

test('the report on salespeople tells a former employee from a current one with the same name', async () => {
  const tea = await store.addGoods({ ProductName: '普洱', RetailPrice: 1, Amount: 9 })
  const [formerID, currentID] = [store.addEmployee('王芳', 4), store.addEmployee('王芳', 4)]
  for (const OperatorID of [formerID, currentID]) await store.sell(tea, 1, 1, { OperatorID, OrderDate: '2019-03-04 09:00:00' })
  site.db.update('storeuser', { IsValid: 0 }, { StoreID: store.StoreID, UserID: formerID })
  const { page, screen } = await open('/pages/login/userProtocol/secret')
  await freezeAllClocks(page, '2019-03-04T12:00:00')
  await page.goto(`${site.url}/#${reports}/saleAchieveStat/saleAchieveStat`)
  // Both sold for 1, so the amount doesn't decide who comes first. Sorting makes the check
  // independent of the order.
  await expect.poll(async () => (await screen.getByText('王芳').allInnerTexts()).sort()).toEqual(['王芳', '王芳(离职)'])
})

test('if the file of a report\'s page can\'t be loaded, the tab bar still opens other pages', async () => {
  const { page, tap, expectText } = await open('/pages/index/index')
  await expectText('今日销售')
  await page.route('**/assets/profitStat-*.js', file => file.abort())
  // Changing the hash inside the page keeps the running app. The address is passed in because a
  // function that runs in the browser can't see the variables of the test.
  await page.evaluate(address => { location.hash = `#${address}/profitStat/profitStat` }, reports)
  await expectText('网络异常，请稍后再试')
  await tap('单据')
  await expectText('销售单')
})
