/*
 * Tests how the app moves between its pages: browser history, reloads, restarts and lost
 * connections. A site and a store are set up once, with a product and a customer that several
 * tests select by name. The tests of history without a sign-in start from `openThreePages`, which
 * leaves three pages on top of each other; most others open a page of the store with
 * `store.openPage`. To provoke failures, tests take the phone offline, block script files, or
 * replace browser functions inside the page. Such replacements last until the document is loaded
 * again.
 */
import { expect, test } from 'vitest'
import { addNotices } from '#server/seed/notices.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
// The price matters later: two pieces at 10 must show as ￥20.00 in the sale.
await store.addGoods({ ProductName: '龙井', RetailPrice: 10, InitialStock: 50, Amount: 50 })
await store.callApi('POST', '/customer', { Name: '张三', CustomerType: 0 })

/** Opens the sign-in page, the registration and the user agreement on top of each other, and types a number on the first two. */
const openThreePages = async () => {
  const page = await site.openPhone()
  // The locator is evaluated when it is used, so it means the field of whichever page is on top
  // then. That is how one `field` fills the sign-in page first and the registration later.
  const field = page.locator(topPage).getByPlaceholder('请输入手机号')
  const tap = (name: string) => page.locator(topPage).getByRole('button', { name, exact: true }).tap()
  const expectPageTitle = async (title: string, typedNumber?: string) => {
    await page.locator(topPage).getByRole('heading', { name: title, exact: true }).waitFor()
    // An empty string is checked too, and means that the field must be empty. Only a call without
    // the second argument skips the check.
    if (typedNumber !== undefined) expect(await field.inputValue()).toBe(typedNumber)
  }
  await page.goto(site.url)
  await tap('立即登录')
  await field.fill('13900000001')
  await tap('免费注册')
  await expectPageTitle('注册')
  await field.fill('13900000002')
  await tap('《用户协议》')
  await expectPageTitle('用户协议')
  return { page, field, tap, expectPageTitle }
}

test('after a reload, "back" leads to the pages that were open before, with what was entered there', async () => {
  const { page, tap, expectPageTitle } = await openThreePages()
  await page.reload()
  await expectPageTitle('用户协议')
  await page.goBack()
  await expectPageTitle('注册', '13900000002')
  // Reloads a page that was itself restored by the first reload. The sign-in page below has to
  // survive both, with its own number.
  await page.reload()
  await expectPageTitle('注册', '13900000002')
  await tap('返回')
  await expectPageTitle('登录', '13900000001')
})

test('going back two pages in one step closes both, so registration opens as an empty form afterwards', async () => {
  const { page, tap, expectPageTitle } = await openThreePages()
  // Jumps from the agreement past the registration in a single step, so the app gets one history
  // event for two pages that it has to close.
  await page.evaluate(() => history.go(-2))
  await expectPageTitle('登录', '13900000001')
  await page.evaluate(() => history.forward())
  await tap('免费注册')
  await expectPageTitle('注册', '')
  await page.goBack()
  await expectPageTitle('登录', '13900000001')
})

test('on a slow phone, the product picker returns to the sale, not one page further', async () => {
  const page = await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const { pickGoods, expectText, expectPage } = documentActions(page)
  await page.evaluate(() => {
    // `go` has to stay bound to `history`, because browsers refuse to run it without its object.
    // The replacement delays each call by 800 ms, which leaves time for the app to go back a
    // second time before the first step has happened.
    const go = history.go.bind(history)
    history.go = by => { setTimeout(go, 800, by) }
  })
  await pickGoods('龙井', '2')
  await expectText('￥20.00')
  // Waits longer than the delay of 800 ms, so that a surplus step back would have happened by now.
  // Without the pause, the checks below could pass too early.
  await page.waitForTimeout(1500)
  await expectPage('index/billing/billing')
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('"back" closes an open dialog before it leaves the page', async () => {
  const { page, tap, expectPageTitle } = await openThreePages()
  await page.goBack()
  // On the registration page this button opens a question instead of another page. The next step
  // back must close that question, and the one after it the page.
  await tap('免费注册')
  const question = page.getByRole('dialog')
  await question.waitFor()
  await page.goBack()
  await question.waitFor({ state: 'hidden' })
  await expectPageTitle('注册', '13900000002')
  await page.goBack()
  await expectPageTitle('登录', '13900000001')
})

test('if the user goes back while the notice about a saved customer is still open, their first tap on the home page works', async () => {
  const { page, expectPage, tap, field } = phoneActions(await store.openPage('/pages/index/index'))
  await expectPage('index/index')
  await page.evaluate(() => {
    // Notices stay open for a minute, so that this one is still there when the test goes back, however slow the machine is.
    const originalSetTimeout = window.setTimeout
    // Short timers keep their time and longer ones get a minute: 300 stays 300, but 2000 becomes
    // 60000. The form is then opened through the hash, because loading a new document would
    // discard this change.
    Object.assign(window, { setTimeout: (task: TimerHandler, time = 0) => originalSetTimeout(task, time < 1000 ? time : 60_000) })
    location.hash = '#/pages/index/guest/crud/add'
  })
  await expectPage('index/guest/crud/add')
  await field('客户名称').fill('李四')
  await tap('保存')
  await expectNotice(page, '添加成功')
  await page.goBack()
  await expectPage('index/index')
  await tap('货品查询')
  await expectPage('goods/goods')
})

test('the URL of a page for stores, opened without a sign-in, closes all pages and leaves only the sign-in page', async () => {
  const { page, tap, expectPageTitle } = await openThreePages()
  // Without a sign-in, the URL of a page for stores restarts the app on the sign-in page.
  await page.evaluate(() => { location.hash = '#/pages/store/store' })
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await expectPageTitle('登录')
  // Counts the pages in the document, not just the visible one, so pages that are merely covered
  // by the sign-in page would fail the test.
  expect(await page.locator('.page').count()).toBe(1)
  await tap('立即登录')
  await tap('忘记密码')
  await expectPageTitle('手机号找回密码', '')
  await page.goBack()
  await expectPageTitle('登录')
  expect(await page.evaluate(() => history.state)).toEqual({ depth: 0 })
})

test.each([
  ['the list of templates', '调用模板', '暂无'],
  ['the list of customers', '客户', '张三'],
])('if %s can\'t be loaded offline, "retry" loads it later, and the open sale keeps its remark', async (_, button, expectedText) => {
  const page = await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const { tap, expectPage, expectText, field } = phoneActions(page)
  await field('备注').fill('送到后门')
  await page.context().setOffline(true)
  await tap(button)
  await expectText('网络异常，请稍后再试')
  await page.context().setOffline(false)
  // The error was awaited before the network came back, so the first request has certainly failed
  // and the list can only come from this retry.
  await tap('重试')
  await expectText(expectedText)
  await page.goBack()
  await expectPage('index/billing/billing')
  expect(await field('备注').inputValue()).toBe('送到后门')
})

test('if the file of a page is missing, the app restarts once to try again, but not endlessly, and the page can be opened later', async () => {
  const page = await site.openPhone()
  // Set up before the app starts, so that an early load of the file in the background fails as
  // well. The * stands for the part of the file name that changes between builds.
  await page.route('**/assets/register-*.js', file => file.abort())
  await page.goto(site.url)
  let restartCount = 0
  // `goto` has already waited for the first load, so the counter starts at 0 and counts restarts
  // only.
  page.on('load', () => { restartCount++ })
  const tap = (name: string) => page.locator(topPage).getByRole('button', { name, exact: true }).tap()
  await tap('立即登录')
  await tap('免费注册')
  await expect.poll(() => restartCount).toBe(1)
  await page.locator(topPage).getByText('网络异常，请稍后再试').waitFor()
  // Gives the app time for a second restart. If it restarted endlessly, the count would be above 1
  // after this pause.
  await page.waitForTimeout(1500)
  expect(restartCount).toBe(1)
  await tap('返回')
  await page.unroute('**/assets/register-*.js')
  await tap('免费注册')
  await page.locator(topPage).getByPlaceholder('请确认密码').waitFor()
})

test('if the app has to restart to open the form for a copied product, the product\'s data are still filled in', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '茉莉花茶', RetailPrice: 12 })
  const page = await store.openPage(`/pages/goods/crud/detail?id=${ProductID}`)
  const { tap, expectPage, field } = phoneActions(page)
  await page.route('**/assets/add-*.js', file => file.abort())
  // Starts waiting before the tap, so that the restart can't be missed. Only the request for the
  // document itself counts; the blocked script is not a navigation. Once it is seen, the block is
  // removed, and the restarted app can load the form.
  const restart = page.waitForRequest(request => request.isNavigationRequest())
  await tap('复制添加')
  await restart
  await page.unroute('**/assets/add-*.js')
  await expectPage('goods/crud/add')
  await expect.poll(() => field('货品名称').inputValue()).toBe('茉莉花茶')
})

test('if a language pack can\'t be loaded, selecting the language again loads it', async () => {
  const page = await site.openPhone()
  await page.goto(site.url)
  const chooseEnglish = async () => {
    await page.locator(topPage).getByRole('button', { name: '语言切换' }).tap()
    await page.getByRole('option', { name: 'English' }).tap()
  }
  // Makes sure the page is ready before the network goes away, so that the language pack is what
  // fails to load.
  await page.locator(topPage).getByRole('button', { name: '语言切换' }).waitFor()
  await page.context().setOffline(true)
  await chooseEnglish()
  await expectNotice(page, '修改失败')
  await page.context().setOffline(false)
  await chooseEnglish()
  await page.locator('html[lang=en]').waitFor()
})

test('pages that couldn\'t be preloaded offline still open once the network is back', async () => {
  const page = await store.openPage('/pages/index/index')
  const { tap, pickGoods, chooseParty, expectText } = documentActions(page)
  await expectText('今日销售')
  await page.context().setOffline(true)
  // Stays offline long enough for background loading to be tried and to fail. The steps below then
  // need those pages with the network back.
  await page.waitForTimeout(3000)
  await page.context().setOffline(false)
  await tap('开单')
  await tap('出货')
  await pickGoods('龙井', '2')
  await chooseParty('张三')
  await expectText('龙井')
  await expectText('张三')
})

test('offline, a report that is opened for the first time shows its title and an error, and the tab bar still works', async () => {
  const page = await store.openPage('/pages/personal/pages/personal/personal')
  const { tap, expectText, expectPage } = phoneActions(page)
  await expectText('退出')
  await page.context().setOffline(true)
  await tap('统计')
  await page.getByRole('dialog').getByRole('button', { name: '支出统计' }).tap()
  await expectText('网络异常，请稍后再试')
  await page.locator(topPage).getByRole('heading', { name: '支出统计' }).waitFor()
  await tap('我的')
  await expectPage('personal/pages/personal/personal')
})

test('system notices and store notices each keep their scroll position when the user switches between their tabs', async () => {
  // Twenty notices of each kind make both lists longer than the screen; a short list could not be
  // scrolled to 200.
  for (let number = 1; number <= 20; number++) {
    site.db.insert('notice', { Title: `系统${number}`, Content: '', Created: number })
    site.db.insert('storenotice', { StoreID: store.StoreID, Title: `店内${number}`, Context: '', Created: '2026-12-01T09:00:00' })
  }
  const { screen, expectText } = phoneActions(await store.openPage('/pages/personal/pages/personal/systemNotice/systemNotice'))
  const body = screen.locator('main')
  const readScrollTop = () => body.evaluate(({ scrollTop }) => scrollTop)
  await expectText('系统20')
  await body.evaluate(main => { main.scrollTop = 200 })
  await screen.getByRole('tab', { name: '店内公告' }).tap()
  await expectText('店内20')
  // Both tabs scroll the same element, so without separate positions the 200 of the system notices
  // would show up here.
  expect(await readScrollTop()).toBe(0)
  // A different value from the 200 above, so that a mix-up of the two positions is noticed.
  await body.evaluate(main => { main.scrollTop = 90 })
  await screen.getByRole('tab', { name: '系统公告' }).tap()
  // Polls, because the position can only be restored once the list has been drawn again.
  await expect.poll(readScrollTop).toBe(200)
})

test('the welcome notice is shown in the language of the phone', async () => {
  // Adds the notices directly to the database before the page is opened. The language comes from
  // the sign-in passed to `openPage`, not from this call.
  addNotices(site.db, store.StoreID, store.owner.userId, new Date())
  const { screen, expectText } = phoneActions(
    await store.openPage('/pages/personal/pages/personal/systemNotice/systemNotice', { ...store.owner, Language: 'en_US' }),
  )
  await screen.getByText('Welcome to Vantrel').tap()
  await expectText(/Three steps/)
})
