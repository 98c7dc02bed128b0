import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { Right } from '#model/rights.ts'
import type { User } from '#model/user.ts'
import { createStore } from '#server/stores/newStore.ts'
import { hands } from './hands.ts'
import { hears, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
road.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })

const home = '/pages/index/index'

test('a new store shows its name, and figures that are all zero', async () => {
  const page = await store.phone(home)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const { screen, button, reads, tap } = hands(page)
  await screen.getByRole('heading', { name: '晨光百货' }).waitFor()
  await screen.getByText('加载中').waitFor({ state: 'hidden' })
  for (const period of ['今日', '昨日', '本月', '上月']) {
    await reads(`${period}利润`)
    expect(await screen.locator(`button:has-text("${period}")`).allInnerTexts()).toEqual([`${period}利润\n￥0.00`, `${period}销售\n￥0.00`])
    if (period === '上月') break
    // The card before this one is still on its way out.
    await expect.poll(() => button('下一个').count()).toBe(1)
    await tap('下一个')
  }
})

test('letters of twice the size cut nothing off the sums of the day', async () => {
  const page = await store.phone(home, { ...store.owner, Language: 'vi_VN' })
  await page.addStyleTag({ content: 'html { font-size: 200% !important }' })
  await page.getByText('Lợi nhuận hôm nay').waitFor()
  expect(await page.locator('.periods').evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)).toBe(0)
})

test('from the other main pages the back button leads home', async () => {
  const page = await store.phone(home)
  const { tap, at } = hands(page)
  await tap('单据')
  await at('detail/detail')
  await tap('我的')
  await at('personal/pages/personal/personal')
  // The steps through the browser's history end a moment after the page shows.
  await page.waitForFunction(() => history.state.guard)
  await page.goBack()
  await at('index/index')
})

test('staff see what they sold themselves and no profit, and enter what they may', async () => {
  const seller = store.employ('小李', 4)
  const tea = await store.addGoods({ ProductName: '茶叶', RetailPrice: 80, InitialStock: 10, Amount: 10 })
  for (const OperatorID of [seller, 0]) await store.sell(tea, 1, 80, { OperatorID })
  const rights = [Right.ownSalesFigures, Right.sell, Right.statistics]
  const page = await store.phone('/pages/login/userProtocol/secret', { ...store.signIn(seller), roleStr: rights.join(',') })
  await page.route('**/storeauth/list/*', call => call.fulfill({
    json: { ret: 200, Data: rights.map(StoreBaseAuthID => ({ StoreRoleID: 4, StoreBaseAuthID })) },
  }))
  await page.goto(`${road.url}/#${home}`)
  const { screen, reads, tap, at } = hands(page)

  await reads('￥80.00')
  expect(await screen.getByText('利润').count()).toBe(0)
  await tap('开单')
  expect(await screen.locator('.dimmed').allInnerTexts()).toEqual(['退货', '收款', '进货', '退货', '付款', '其他收入', '其他支出', '预订单'])
  await tap('收款')
  await hears(page, '没有相关权限')
  await tap('出货')
  await at('index/billing/billing')

  const keeper = await store.phone(home, { ...store.signIn(store.employ('老仓', 5)), roleStr: String(Right.checkStock) })
  await hands(keeper).reads('货品查询')
  expect(await keeper.getByText('今日销售').count()).toBe(0)
})

test('the chosen grid follows its owner to another phone', async () => {
  const page = await store.phone(home)
  const { screen, tap, at } = hands(page)
  await tap('切换菜单模式')
  await tap('首页配置')
  await at('index/functionModule/functionModule')
  await screen.getByRole('checkbox').first().waitFor()
  for (const box of await screen.getByRole('checkbox').all()) await box.uncheck()
  for (const name of ['跟进记录', '货品维护', '销售统计']) await screen.getByLabel(name).check()
  await tap('保存')
  await at('index/index')
  const grid = ['货品维护', '销售统计', '跟进记录', '首页配置']
  await expect.poll(() => screen.locator('.entries button').allInnerTexts()).toEqual(grid)

  const loginInfo = await store.ask<User>('GET', '/user/info')
  const second = await store.phone(home, { ...store.signIn(loginInfo.UserID), loginInfo })
  await hands(second).button('首页配置').waitFor()
  await expect.poll(() => second.locator(`${top} .entries button`).allInnerTexts()).toEqual(grid)
})

test.each([
  ['away', '网络异常，请稍后再试', (call: Route) => call.abort()],
  ['slow', '加载中', () => {}],
])('while the server is %s nothing stands in the way, and the next look works', async (_state, notice, answer) => {
  const page = await store.phone('/pages/login/userProtocol/secret')
  await page.route('**/salesapi/**', answer)
  await page.goto(`${road.url}/#${home}`)
  const { screen, reads, tap, at } = hands(page)
  await reads(notice)
  await tap('单据')
  await at('detail/detail')
  await page.unroute('**/salesapi/**')
  await page.goBack()
  await at('index/index')
  await screen.getByText(notice).waitFor({ state: 'hidden' })
})

test('a notice is read, whatever its author put into it', async () => {
  const Created = '2026-01-02T08:00:00'
  for (const Title of ['盘点', '放假']) {
    road.db.insert('storenotice', {
      StoreID: store.StoreID, Title, Created, Context: `&lt;b&gt;${Title}&lt;/b&gt;&lt;img src=x onerror="document.title='stolen'"&gt;&lt;form&gt;&lt;input&gt;&lt;/form&gt;`,
    })
  }
  const page = await store.phone(home)
  const dialog = page.getByRole('dialog')
  await dialog.getByText('放假').last().waitFor()
  await dialog.getByRole('button', { name: '知道了' }).tap()
  await dialog.waitFor({ state: 'hidden' })
  expect(await page.title()).toBe('晨光百货')
  await expect.poll(() => road.db.all('select Title from storenotice join storenoticeread using (NoticeID)')).toEqual([{ Title: '放假' }])

  const seller = store.employ('小王', 4)
  const second = await store.phone(home, store.signIn(seller))
  // Until it has risen, a tap beside it counts as the end of an earlier one.
  await second.getByRole('dialog').locator('.body:focus').waitFor()
  await second.getByRole('dialog').getByRole('button', { name: '下一篇' }).tap()
  await second.touchscreen.tap(20, 20)
  await expect.poll(() => road.db.get('select count(*) as read from storenoticeread where UserID = ?', seller)).toEqual({ read: 2 })
})

test('a notice that arrives when its reader has gone on waits for him on the home screen', async () => {
  road.db.insert('storenotice', { StoreID: store.StoreID, Title: '调价', Created: '2026-01-03T08:00:00', Context: '调价' })
  const reader = store.employ('小陈', 4)
  const page = await store.phone('/pages/login/userProtocol/secret', store.signIn(reader))
  let answer = () => {}
  const held = new Promise<void>(resolve => { answer = resolve })
  await page.route('**/notic*/**', async call => { await held; await call.continue() })
  await page.goto(`${road.url}/#${home}`)
  const { tap, at } = hands(page)
  await tap('单据')
  await at('detail/detail')
  const last = page.waitForResponse(/store\/notic/i)
  answer()
  await last
  await page.goBack()
  await at('index/index')
  await page.getByRole('dialog').getByText('调价').last().waitFor()
  road.db.run('delete from storenotice where Title = ?', '调价')
})

test('a scanned code leads to its sale, an unknown one to new goods; whoever bills nothing looks at the goods', async () => {
  await store.addGoods({ ProductName: '矿泉水', RetailPrice: 2, PurchaseCost: 1.2, BarCode: '6901234567892' })
  const page = await store.phone('/pages/login/userProtocol/secret')
  const scan = async (result: string, phone = page) => {
    await phone.addInitScript(result => {
      globalThis.vantrelDevice = { scanner: { scan: async () => ({ result, scanType: 'QR_CODE' }) } }
    }, result)
    await phone.goto(`${road.url}/#${home}`)
    await phone.reload()
    await hands(phone).tap('货品扫码')
  }
  await scan('6901234567892')
  await hands(page).at('index/billing/billing')
  await hands(page).reads('￥2.00 × 1')
  await hands(page).screen.getByRole('tab', { name: '采购' }).tap()
  await hands(page).reads('￥1.20 × 1')
  await scan('x&hover=1')
  await hands(page).at('goods/crud/add')
  expect(page.url()).toContain('txt=x%26hover%3D1')

  const storekeeper = await store.phone(home, store.signIn(store.employ('老仓', 5)))
  await hands(storekeeper).answer('知道了')
  await scan('6901234567892', storekeeper)
  await hands(storekeeper).at('goods/crud/detail')
})

test('the owner of two stores goes from one to the other, and no page of the first stays below', async () => {
  const other = createStore(road.db, store.owner.userId, { ShopName: '星光文具', IndustryID: 3 })
  const closed = createStore(road.db, store.owner.userId, { ShopName: '旧仓库店', IndustryID: 3 })
  road.db.update('store', { Status: 0 }, { StoreID: closed })
  const page = await store.phone(home)
  const { screen, tap } = hands(page)
  await tap('切换门店')
  await screen.getByRole('button', { name: '旧仓库店' }).tap()
  await hears(page, '该门店已停用')
  await screen.getByRole('button', { name: '星光文具' }).tap()
  await screen.getByRole('heading', { name: '星光文具' }).waitFor()
  expect(await page.locator('.page').count()).toBe(1)
  expect(road.db.get('select LastStoreID, DefaultStoreID from user where UserID = ?', store.owner.userId))
    .toEqual({ LastStoreID: other, DefaultStoreID: other })
})
