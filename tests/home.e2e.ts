import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { Right } from '#model/rights.ts'
import type { User } from '#model/user.ts'
import { createStore } from '#server/stores/createStore.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })

const home = '/pages/index/index'

test('the home page of a new store shows its name, and sales and profits of 0', async () => {
  const page = await store.openPage(home)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const { screen, button, expectText, tap } = phoneActions(page)
  await screen.getByRole('heading', { name: '晨光百货' }).waitFor()
  await screen.getByText('加载中').waitFor({ state: 'hidden' })
  for (const period of ['今日', '昨日', '本月', '上月']) {
    await expectText(`${period}利润`)
    expect(await screen.locator(`button:has-text("${period}")`).allInnerTexts()).toEqual([`${period}利润\n￥0.00`, `${period}销售\n￥0.00`])
    if (period === '上月') break
    // The previous card is still sliding out, and has such a button too.
    await expect.poll(() => button('下一个').count()).toBe(1)
    await tap('下一个')
  }
})

test('at a font size of 200 %, the home page cuts off nothing of the day\'s sales and profit, and no notice covers them', async () => {
  const page = await store.openPage(home, { ...store.owner, Language: 'vi_VN' })
  await page.addStyleTag({ content: 'html { font-size: 200% !important }' })
  await page.getByText('Lợi nhuận hôm nay').waitFor()
  const periods = page.locator('.periods')
  expect(await periods.evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)).toBe(0)

  await page.route('**/stat/salesindex/**', call => call.abort())
  await page.reload()
  await page.addStyleTag({ content: 'html { font-size: 200% !important }' })
  await periods.getByRole('button', { name: 'Thử lại' }).waitFor()
  const [sums, notice] = [await periods.locator('.money').last().boundingBox(), await periods.getByRole('status').boundingBox()]
  expect(notice?.y).toBeGreaterThanOrEqual((sums?.y ?? Infinity) + (sums?.height ?? 0))
})

test('"back" leads from the other main pages to the home page', async () => {
  const page = await store.openPage(home)
  const { tap, expectPage } = phoneActions(page)
  await tap('单据')
  await expectPage('detail/detail')
  await tap('我的')
  await expectPage('personal/pages/personal/personal')
  // The app updates the browser's history a moment after the page appears.
  await page.waitForFunction(() => history.state.guard)
  await page.goBack()
  await expectPage('index/index')
})

test('on the home page, a salesperson sees only their own sales and no profit, and can\'t open forms that they have no right to', async () => {
  const seller = store.addEmployee('小李', 4)
  const tea = await store.addGoods({ ProductName: '茶叶', RetailPrice: 80, InitialStock: 10, Amount: 10 })
  for (const OperatorID of [seller, 0]) await store.sell(tea, 1, 80, { OperatorID })
  const rights = [Right.ownSalesFigures, Right.sell, Right.statistics]
  const page = await store.openPage('/pages/login/userProtocol/secret', { ...store.signIn(seller), roleStr: rights.join(',') })
  await page.route('**/storeauth/list/*', call => call.fulfill({
    json: { ret: 200, Data: rights.map(StoreBaseAuthID => ({ StoreRoleID: 4, StoreBaseAuthID })) },
  }))
  await page.goto(`${site.url}/#${home}`)
  const { screen, expectText, tap, expectPage } = phoneActions(page)

  await expectText('￥80.00')
  expect(await screen.getByText('利润').count()).toBe(0)
  await tap('开单')
  expect(await screen.locator('.dimmed').allInnerTexts()).toEqual(['退货', '收款', '进货', '退货', '付款', '其他收入', '其他支出', '预订单'])
  await tap('收款')
  await expectNotice(page, '没有相关权限')
  await tap('出货')
  await expectPage('index/billing/billing')

  const storekeeper = await store.openPage(home, { ...store.signIn(store.addEmployee('老仓', 5)), roleStr: String(Right.checkStock) })
  await phoneActions(storekeeper).expectText('货品查询')
  expect(await storekeeper.getByText('今日销售').count()).toBe(0)
})

test('the buttons that a user has chosen for the home page also appear on their other phones', async () => {
  const page = await store.openPage(home)
  const { screen, tap, expectPage } = phoneActions(page)
  await tap('切换菜单模式')
  await tap('首页配置')
  await expectPage('index/functionModule/functionModule')
  await screen.getByRole('checkbox').first().waitFor()
  for (const box of await screen.getByRole('checkbox').all()) await box.uncheck()
  for (const name of ['跟进记录', '货品维护', '销售统计']) await screen.getByLabel(name).check()
  await tap('保存')
  await expectPage('index/index')
  const grid = ['货品维护', '销售统计', '跟进记录', '首页配置']
  await expect.poll(() => screen.locator('.entries button').allInnerTexts()).toEqual(grid)

  const loginInfo = await store.callApi<User>('GET', '/user/info')
  const second = await store.openPage(home, { ...store.signIn(loginInfo.UserID), loginInfo })
  await phoneActions(second).button('首页配置').waitFor()
  await expect.poll(() => second.locator(`${topPage} .entries button`).allInnerTexts()).toEqual(grid)
})

test.each([
  ['can\'t be reached', '网络异常，请稍后再试', (call: Route) => call.abort()],
  ['doesn\'t reply', '加载中', () => {}],
])('while the server %s, users can still open other pages, and the home page loads as soon as the server replies', async (_state, notice, handleRequest) => {
  const page = await store.openPage('/pages/login/userProtocol/secret')
  await page.route('**/salesapi/**', handleRequest)
  await page.goto(`${site.url}/#${home}`)
  const { screen, expectText, tap, expectPage } = phoneActions(page)
  await expectText(notice)
  await tap('单据')
  await expectPage('detail/detail')
  await page.unroute('**/salesapi/**')
  await page.goBack()
  await expectPage('index/index')
  await screen.getByText(notice).waitFor({ state: 'hidden' })
})

test('a store notice can\'t run scripts hidden in its text, and counts as read once the user has seen it', async () => {
  const Created = '2026-01-02T08:00:00'
  for (const Title of ['盘点', '放假']) {
    site.db.insert('storenotice', {
      StoreID: store.StoreID, Title, Created, Context: `&lt;b&gt;${Title}&lt;/b&gt;&lt;img src=x onerror="document.title='stolen'"&gt;&lt;form&gt;&lt;input&gt;&lt;/form&gt;`,
    })
  }
  const page = await store.openPage(home)
  const dialog = page.getByRole('dialog')
  await dialog.getByText('放假').last().waitFor()
  await dialog.getByRole('button', { name: '知道了' }).tap()
  await dialog.waitFor({ state: 'hidden' })
  expect(await page.title()).toBe('晨光百货')
  await expect.poll(() => site.db.all('select Title from storenotice join storenoticeread using (NoticeID)')).toEqual([{ Title: '放假' }])

  const seller = store.addEmployee('小王', 4)
  const second = await store.openPage(home, store.signIn(seller))
  // Until the dialog has opened completely, a tap beside it counts as a double tap and doesn't close it.
  await second.getByRole('dialog').locator('.body:focus').waitFor()
  await second.getByRole('dialog').getByRole('button', { name: '下一篇' }).tap()
  await second.touchscreen.tap(20, 20)
  await expect.poll(() => site.db.get('select count(*) as read from storenoticeread where UserID = ?', seller)).toEqual({ read: 2 })
})

test('a store notice that arrives after the user has left the home page appears when they return', async () => {
  site.db.insert('storenotice', { StoreID: store.StoreID, Title: '调价', Created: '2026-01-03T08:00:00', Context: '调价' })
  const reader = store.addEmployee('小陈', 4)
  const page = await store.openPage('/pages/login/userProtocol/secret', store.signIn(reader))
  let releaseReply = () => {}
  const replyReleased = new Promise<void>(resolve => { releaseReply = resolve })
  await page.route('**/notic*/**', async call => { await replyReleased; await call.continue() })
  await page.goto(`${site.url}/#${home}`)
  const { tap, expectPage } = phoneActions(page)
  await tap('单据')
  await expectPage('detail/detail')
  const last = page.waitForResponse(/store\/notic/i)
  releaseReply()
  await last
  await page.goBack()
  await expectPage('index/index')
  await page.getByRole('dialog').getByText('调价').last().waitFor()
  site.db.run('delete from storenotice where Title = ?', '调价')
})

test('on the home page, scanning a known bar code starts a sale, an unknown one a new product; a storekeeper gets the product\'s page', async () => {
  await store.addGoods({ ProductName: '矿泉水', RetailPrice: 2, PurchaseCost: 1.2, BarCode: '6901234567892' })
  const page = await store.openPage('/pages/login/userProtocol/secret')
  const scan = async (result: string, phone = page) => {
    await phone.addInitScript(result => {
      globalThis.vantrelDevice = { scanner: { scan: async () => ({ result, scanType: 'QR_CODE' }) } }
    }, result)
    await phone.goto(`${site.url}/#${home}`)
    await phone.reload()
    await phoneActions(phone).tap('货品扫码')
  }
  await scan('6901234567892')
  await phoneActions(page).expectPage('index/billing/billing')
  await phoneActions(page).expectText('￥2.00 × 1')
  await phoneActions(page).screen.getByRole('tab', { name: '采购' }).tap()
  await phoneActions(page).expectText('￥1.20 × 1')
  await scan('x&hover=1')
  await phoneActions(page).expectPage('goods/crud/add')
  expect(page.url()).toContain('txt=x%26hover%3D1')

  const storekeeper = await store.openPage(home, store.signIn(store.addEmployee('老仓', 5)))
  await phoneActions(storekeeper).answerDialog('知道了')
  await storekeeper.getByRole('dialog').waitFor({ state: 'hidden' })
  await scan('6901234567892', storekeeper)
  await phoneActions(storekeeper).expectPage('goods/crud/detail')
})

test('an owner who switches to another store gets its home page, and no page of the first store stays open', async () => {
  const secondStoreID = createStore(site.db, store.owner.userId, { ShopName: '星光文具', IndustryID: 3 })
  const closedStoreID = createStore(site.db, store.owner.userId, { ShopName: '旧仓库店', IndustryID: 3 })
  site.db.update('store', { Status: 0 }, { StoreID: closedStoreID })
  const page = await store.openPage(home)
  const { screen, tap } = phoneActions(page)
  await tap('切换门店')
  await screen.getByRole('button', { name: '旧仓库店' }).tap()
  await expectNotice(page, '该门店已停用')
  await screen.getByRole('button', { name: '星光文具' }).tap()
  await screen.getByRole('heading', { name: '星光文具' }).waitFor()
  expect(await page.locator('.page').count()).toBe(1)
  await expect.poll(() => site.db.get('select LastStoreID, DefaultStoreID from user where UserID = ?', store.owner.userId))
    .toEqual({ LastStoreID: secondStoreID, DefaultStoreID: secondStoreID })
})
