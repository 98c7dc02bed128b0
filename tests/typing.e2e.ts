import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import { createComposingKeyboard } from './composingKeyboard.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, tapWithRetry, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const open = async (route: string) => {
  const page = await store.openPage(route)
  const screen = page.locator(topPage)
  return {
    page,
    field: (name: string) => screen.getByRole('textbox', { name }),
    tap: (name: string) => tapWithRetry(screen.getByRole('button', { name, exact: true }).last()),
  }
}

test('a pasted mobile number loses its spaces and symbols; a name that is too long isn\'t cut, but refused when it is saved', async () => {
  for (const [route, name] of [['/pages/index/guest/crud/add', '客户名称'], ['/pages/index/supplier/crud/add', '供应商名称']] as const) {
    const { page, field, tap } = await open(route)
    for (const copied of ['138 0013 8000', '138-0013-8000', '+86 13800138000', '\u202d13800138000\u202c']) {
      await field('手机').fill(copied)
      expect(await field('手机').inputValue()).toBe('13800138000')
    }
    const typed = '安庆'.repeat(12)
    await field(name).pressSequentially(typed)
    await field('备注').focus()
    await tap('保存')
    await expectNotice(page, '内容太长，最多20个字')
    expect(await field(name).inputValue()).toBe(typed)
    expect(await field(name).evaluate(input => input === document.activeElement)).toBe(true)
    await field(name).fill('安庆'.repeat(10))
    await tap('保存')
    await expectNotice(page, '添加成功')
  }
  expect(await store.callApi<Customer>('GET', '/customer/3'))
    .toMatchObject({ Name: '安庆'.repeat(10), Code: 'AQ'.repeat(10), Mobile: '13800138000' })
}, 90_000)

test('if amounts are typed into the same field for one document after the other, each is saved with its own document', async () => {
  await store.addGoods({ ProductName: '茶壶', RetailPrice: 25, InitialStock: 9, Amount: 9 })
  const { page, pickGoods, tap, screen } = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  const field = (name: string | RegExp) => screen.getByRole('textbox', { name }).first()
  const typeInto = async (name: string | RegExp, text: string) => {
    await field(name).tap()
    await page.keyboard.type(text)
    await tap('再记一笔')
    await expectNotice(page, '成功')
  }
  for (const [count, sum] of [['2', '45'], ['3', '70']] as const) {
    await pickGoods('茶壶', count)
    await typeInto('折后应收', sum)
    await expect.poll(() => field('折后应收').count()).toBe(0)
  }
  await screen.getByRole('tab', { name: '支出', exact: true }).tap()
  for (const sum of ['30', '45']) await typeInto(/./, sum)
  expect(site.db.all('select TotalPriceFinal, Pay from salesorder order by OrderID'))
    .toEqual([{ TotalPriceFinal: 45, Pay: 45 }, { TotalPriceFinal: 70, Pay: 70 }])
  await expect.poll(() => site.db.all('select Pay from otherexpenditure order by OrderID')).toEqual([{ Pay: 30 }, { Pay: 45 }])
})

test('typing doesn\'t change fields that are covered by a sheet or being saved', async () => {
  await store.addGoods({ ProductName: '肥皂', RetailPrice: 5, InitialStock: 9, Amount: 9 })
  const { page, pickGoods, tap, field, screen } = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  await pickGoods('肥皂', '2')
  const typeIntoNextFields = async () => {
    for (let presses = 0; presses < 30; presses++) {
      await page.keyboard.press('Tab')
      await page.keyboard.type('5')
    }
  }
  const readFields = () => screen.locator(':is(input, textarea):not(.sheet *)').evaluateAll(fields =>
    fields.map(each => each instanceof HTMLInputElement && each.value))
  const before = await readFields()
  await tap(/^肥皂/)
  const sheet = page.getByRole('dialog', { name: '肥皂' })
  await sheet.getByRole('textbox', { name: '数量' }).focus()
  await typeIntoNextFields()
  await sheet.getByRole('button', { name: '关闭' }).tap()
  await sheet.waitFor({ state: 'hidden' })
  expect(await readFields()).toEqual(before)

  const replyLost = Promise.withResolvers<void>()
  await page.route('**/salesorderinfo/*', async call => {
    await replyLost.promise
    await call.abort()
  }, { times: 1 })
  await tap('再记一笔')
  await page.getByText('保存中').waitFor()
  await field('折后应收').focus()
  await typeIntoNextFields()
  const { compose } = await createComposingKeyboard(page)
  await compose('56')
  replyLost.resolve()
  await expectNotice(page, '可能已保存')
  expect(await readFields()).toEqual(before)
})

test('after a note was sent with Enter, the focus stays in its field, and so does the text if the request failed', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '周记茶楼' })
  const { page, field, expectText } = documentActions(
    await store.openPage(`/pages/personal/pages/personal/followCustomer/followRecord?id=${CustomerID}&name=周记茶楼`),
  )
  await field('添加新跟进记录').focus()
  await page.route('**/customer/followuplogpost/*', call => call.abort(), { times: 1 })
  await page.keyboard.type('周五送\n')
  await expectNotice(page, '网络异常')
  await page.keyboard.type('样品\n')
  await expectNotice(page, '添加成功')
  await expectText('周五送样品')
  await expect.poll(() => field('添加新跟进记录').inputValue()).toBe('')
  await page.keyboard.type('周六收款\n')
  await expectText('周六收款')
})

test('the billing page hides its tabs and buttons while the keyboard is open, but not on a screen that is merely small', async () => {
  const form = documentActions(
    await store.openPage('/pages/index/billing/billing?saleButtonTag=3', store.owner, { viewport: { width: 250, height: 445 } }),
  )
  const { page, screen, button, field, expectText } = form
  const readVisibility = async () => [await button('再记一笔').isVisible(), await screen.getByRole('tab').count() > 0]
  const resize = async (height: number, width = 375) => {
    await page.setViewportSize({ width, height })
    await page.waitForFunction(height => innerHeight === height, height)
    // The app reacts to the new size with the next frame.
    await page.evaluate(() => new Promise(requestAnimationFrame))
  }
  await expectText('金额')
  expect(await readVisibility()).toEqual([true, true])
  await resize(667)
  await field('金额').focus()
  await resize(400)
  await expect.poll(readVisibility).toEqual([false, false])
  // The tap that takes the focus out of the field must hit its button. So the layout changes only when the keyboard closes.
  await form.tap('添加关联销售单')
  await expectNotice(page, '请选择客户')
  await resize(667)
  await expect.poll(readVisibility).toEqual([true, true])
  // On a tablet, the open keyboard hides tabs and buttons too.
  await resize(700, 1024)
  await field('金额').focus()
  await resize(340, 1024)
  await expect.poll(readVisibility).toEqual([false, false])
})

/** Imitates the keyboard of an iPhone, which covers a part of the page. `shown` is the part that stays visible. */
const showKeyboard = (page: Page, shown: { height: number, offsetTop: number, scale?: number }) => page.evaluate(shown => {
  for (const [name, value] of Object.entries(shown)) Object.defineProperty(visualViewport, name, { value, configurable: true })
  visualViewport?.dispatchEvent(new Event('resize'))
}, shown)

test('a sheet in the middle of the screen stays completely visible above the keyboard, on Android and on iPhones', async () => {
  await store.addGoods({ ProductName: '灯泡', RetailPrice: 5, InitialStock: 9, Amount: 9 })
  const { page, pickGoods, tap } = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  await pickGoods('灯泡', '1')
  await tap('存为模板')
  const sheet = page.getByRole('dialog', { name: '存为模板' })
  const readEdges = async () => {
    const { y = 0, height = 0 } = await sheet.boundingBox() ?? {}
    return [y, y + height].map(Math.round)
  }
  const expectWithin = (top: number, bottom: number) => expect.poll(async () => {
    const [above = 0, below = 0] = await readEdges()
    return above > top && below < bottom
  }).toBe(true)
  await sheet.getByRole('textbox').tap()
  await page.setViewportSize({ width: 375, height: 332 })
  await expectWithin(0, 332)
  await page.setViewportSize({ width: 375, height: 667 })
  // On an iPhone the keyboard covers the page, and may also push it up.
  for (const offsetTop of [0, 150]) {
    await showKeyboard(page, { height: 332, offsetTop })
    await expectWithin(offsetTop, offsetTop + 332)
  }
  // While the page is zoomed in, the sheet stays where it is: people scroll to its buttons themselves.
  const edges = []
  for (const offsetTop of [0, 150]) {
    await showKeyboard(page, { height: 166, offsetTop, scale: 2 })
    edges.push(await readEdges())
  }
  expect(edges[1]).toEqual(edges[0])
})

test('on an iPhone that is held sideways, the price of a line stays visible while it is typed', async () => {
  await store.addGoods({ ProductName: '电池', RetailPrice: 5, InitialStock: 9, Amount: 9 })
  const { page, pickGoods, tap } = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  await pickGoods('电池', '1')
  await tap(/^电池/)
  const price = page.getByRole('dialog', { name: '电池' }).getByRole('textbox', { name: '单价' })
  await price.focus()
  await page.setViewportSize({ width: 667, height: 340 })
  await showKeyboard(page, { height: 134, offsetTop: 0 })
  const isFieldVisible = () => price.evaluate(field => {
    const { left, top, bottom } = field.getBoundingClientRect()
    return bottom <= 134 && document.elementFromPoint(left + 1, (top + bottom) / 2) === field
  })
  await expect.poll(isFieldVisible).toBe(true)
})

// The older browser can't simulate the clock at the top of an iPhone's screen.
test.skipIf(process.env.CHROMIUM === 'older')('in the iPhone app, the clock doesn\'t cover the close button of a tall sheet while the keyboard is open', async () => {
  await store.addGoods({ ProductName: '插座', RetailPrice: 5, InitialStock: 9, Amount: 9 })
  const { page, pickGoods, tap } = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  const phone = await page.context().newCDPSession(page)
  await phone.send('Emulation.setSafeAreaInsetsOverride', { insets: { top: 47 } })
  await pickGoods('插座', '1')
  await tap(/^插座/)
  const sheet = page.getByRole('dialog', { name: '插座' })
  await sheet.getByRole('textbox', { name: '单价' }).focus()
  await showKeyboard(page, { height: 300, offsetTop: 0 })
  await expect.poll(async () => (await sheet.getByRole('button', { name: '关闭' }).boundingBox())?.y).toBeGreaterThanOrEqual(47)
})

test('the remark field grows until all of its lines are visible', async () => {
  const { field } = await open('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  await field('备注').fill('周二送货\n'.repeat(12))
  await expect.poll(() => field('备注').evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)).toBe(0)
})

test('a text looks the same with and without the focus in its field, even if it runs from right to left', async () => {
  const { screen } = phoneActions(await store.openPage('/pages/index/guest/crud/add', { ...store.owner, Language: 'zh_UEY' }))
  const field = screen.getByRole('textbox').nth(1)
  for (const text of ['5 مېھمان كېلىدۇ!', '茶楼 (大)']) {
    await field.fill(text)
    const typed = await field.screenshot()
    await field.blur()
    expect(typed.equals(await field.screenshot()), text).toBe(true)
  }
})

test('typing a minus sign into a price changes neither the number nor the selection', async () => {
  const { page, field } = await open('/pages/goods/crud/add')
  await field('零售价').fill('199')
  await field('批发价').focus()
  await field('零售价').focus()
  await page.keyboard.type('-50')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('-2')
  expect(await field('零售价').inputValue()).toBe('520')
})

test('a search finds names by letters that a Chinese keyboard is still composing; letters that match nothing leave the list unchanged', async () => {
  for (const name of ['竹筷', '大米']) {
    await store.addGoods({ ProductName: name, InitialStock: 5, Amount: 5 })
    await store.callApi('POST', '/customer', { Name: name, CustomerType: 0 })
  }
  for (const route of [
    '/pages/index/guest/guest',
    '/pages/goods/goods',
    '/pages/index/billing/selectGoods/selectGoods',
    '/pages/index/billing/selectGuest/selectGuest',
  ]) {
    const page = await store.openPage(route)
    const { compose, choose } = await createComposingKeyboard(page)
    const row = (name: string) => page.locator(`${topPage} .entry`, { hasText: name })
    await row('大米').waitFor()
    await page.locator(topPage).getByRole('searchbox').focus()
    await compose('zk')
    await row('大米').waitFor({ state: 'detached' })
    await compose('zhukuai')
    await page.waitForTimeout(1000)
    expect(await row('竹筷').count()).toBe(1)
    await choose('zhukuai')
    await row('竹筷').waitFor({ state: 'detached' })
  }
}, 90_000)

test('in Vietnamese, a search for letters that match nothing empties the list, even while the keyboard is still composing them', async () => {
  for (const name of ['Lan Anh', 'Lan Vy']) await store.callApi('POST', '/customer', { Name: name, CustomerType: 0 })
  for (const route of ['/pages/index/guest/guest', '/pages/index/billing/selectGuest/selectGuest']) {
    const page = await store.openPage(route, { ...store.owner, Language: 'vi_VN' })
    const { compose } = await createComposingKeyboard(page)
    const row = (name: string) => page.locator(`${topPage} .entry`, { hasText: name })
    await row('Lan Anh').waitFor()
    await page.locator(topPage).getByRole('searchbox').focus()
    await compose('Lan')
    await row('大米').waitFor({ state: 'detached' })
    expect(await row('Lan').count()).toBe(2)
    await compose('Lan Chi')
    await row('Lan').first().waitFor({ state: 'detached' })
  }
})

test('text that a keyboard is still composing isn\'t lost when the page updates', async () => {
  const page = await store.openPage('/pages/index/index')
  await page.waitForLoadState('networkidle')
  const replyReleased = Promise.withResolvers<void>()
  await page.route('**/membersetting/detail/*', async call => {
    await replyReleased.promise
    await call.continue()
  })
  await page.goto(`${site.url}/#/pages/index/guest/crud/add`)
  const { field, tap } = phoneActions(page)
  const { compose, choose } = await createComposingKeyboard(page)
  await field('客户名称').focus()
  await compose('zhouji')
  const reply = page.waitForResponse('**/membersetting/detail/*')
  replyReleased.resolve()
  await reply
  await field('手机').waitFor()
  await page.waitForTimeout(500)
  expect(await field('客户名称').inputValue()).toBe('zhouji')
  await choose('周记')
  expect(await field('客户名称').inputValue()).toBe('周记')
  await tap('保存')
  await expectNotice(page, '添加成功')
  expect(site.db.get("select Code from customer where Name = '周记'")).toEqual({ Code: 'ZJ' })
})

test('a mobile number that a keyboard composes with spaces is entered once, and without them', async () => {
  const page = await site.openPhone()
  await page.goto(site.url)
  await tapWithRetry(page.locator(topPage).getByRole('button', { name: '立即登录' }))
  const { compose, choose } = await createComposingKeyboard(page)
  const field = page.locator(topPage).getByPlaceholder('请输入手机号')
  await field.focus()
  await compose('138 0013 8000')
  await choose('138 0013 8000')
  expect(await field.inputValue()).toBe('13800138000')
})

test('an employee whose old mobile number is no longer valid can get another role; a number that is already registered is refused', async () => {
  const UserID = store.addEmployee('阿明', 4)
  site.db.update('user', { Mobile: '888888', Maker: store.owner.userId }, { UserID })
  const { page } = await open('/pages/personal/pages/personal/userManage/userManage')
  const sheet = page.getByRole('dialog', { name: '编辑员工' })
  await page.locator(topPage).getByRole('button', { name: '阿明', exact: true }).tap()
  await sheet.getByRole('textbox', { name: '手机号码' }).fill('13800000001')
  await sheet.getByRole('button', { name: '保存' }).tap()
  await expectNotice(page, '该号码已经注册过')
  await sheet.getByRole('textbox', { name: '手机号码' }).fill('888888')
  await sheet.getByRole('button', { name: /^员工权限/ }).tap()
  await page.getByRole('option', { name: '财务', exact: true }).tap()
  await sheet.getByRole('button', { name: '保存' }).tap()
  await expectNotice(page, '保存成功')
  expect(site.db.get('select Mobile from user where UserID = ?', UserID)).toEqual({ Mobile: '888888' })
}, 60_000)

test('with the keyboard alone, a line can be saved, a date chosen and a question cancelled; screen readers hear the notices', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '毛巾', RetailPrice: 5, InitialStock: 9, Amount: 9 })
  const sale = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  await sale.pickGoods('毛巾', '2')
  await sale.tap(/^毛巾/)
  const line = sale.page.getByRole('dialog', { name: '毛巾' })
  await line.getByRole('textbox', { name: '数量' }).fill('3')
  await sale.page.keyboard.press('Enter')
  await line.waitFor({ state: 'hidden' })
  await sale.expectText('￥15.00')

  const report = documentActions(await store.openPage('/pages/report/pages/report/goodsCount/goodsCount'))
  await report.tap(/^开始时间/)
  const chosen = report.page.getByRole('dialog').getByRole('button', { pressed: true })
  const year = Number(await chosen.first().textContent())
  await expect.poll(() => report.page.getByRole('dialog').evaluate(sheet => sheet.contains(document.activeElement))).toBe(true)
  await report.page.keyboard.press('Tab')
  await report.page.keyboard.press('ArrowUp')
  await expect.poll(() => chosen.first().textContent()).toBe(String(year - 1))
  await chosen.first().hover()
  await report.page.mouse.wheel(0, -100)
  await expect.poll(() => chosen.first().textContent()).toBe(String(year - 2))

  const { page, button, tap, answerDialog } = documentActions(await store.openPage(`/pages/goods/crud/detail?id=${ProductID}`))
  await button('删除').press('Enter')
  await answerDialog('取消')
  await expect.poll(() => button('删除').evaluate(element => element === document.activeElement)).toBe(true)
  await tap('删除')
  await answerDialog('确定')
  await page.locator('[aria-live]', { hasText: '删除成功' }).waitFor({ state: 'attached' })
})

test('if a button disappears when it is pressed, the focus moves to where the user continues', async () => {
  await store.addGoods({ ProductName: '围裙', RetailPrice: 5, InitialStock: 9, Amount: 9 })
  const { page, screen, button } = phoneActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  const pressAndExpectFocus = async (name: string | RegExp, next: string | RegExp, role: 'button' | 'heading' = 'button') => {
    await button(name).press('Enter')
    const nextElement = screen.getByRole(role, { name: next }).first()
    await expect.poll(() => nextElement.evaluate(part => part === document.activeElement)).toBe(true)
  }
  await pressAndExpectFocus('选择货品', '选择货品', 'heading')
  await pressAndExpectFocus('增加 围裙', '增加 围裙')
  await pressAndExpectFocus('减少 围裙', '增加 围裙')
  await pressAndExpectFocus('增加 围裙', '增加 围裙')
  await page.locator('[aria-live]', { hasText: /数量 1 总计金额.*5\.00/ }).waitFor({ state: 'attached' })
  await button('购物车').press('Enter')
  const cart = page.getByRole('dialog', { name: '购物车' })
  await cart.getByRole('button', { name: '删除 围裙' }).press('Enter')
  await cart.getByText('无记录').waitFor()
  expect(await cart.evaluate(sheet => sheet.contains(document.activeElement))).toBe(true)
  await page.keyboard.press('Escape')
  await pressAndExpectFocus('增加 围裙', '增加 围裙')
  await pressAndExpectFocus('选好了', '销售出货', 'heading')
  await button(/^账户/).press('Enter')
  await pressAndExpectFocus(/^微信/, /^账户 ?微信/)
  await pressAndExpectFocus('再记一笔', '选择货品')
})

test('the focus isn\'t lost when a field is cleared, the last card of the home page is reached, or the camera scanner is closed', async () => {
  const phone = await site.openPhone()
  await phone.goto(site.url)
  const signInPage = phoneActions(phone)
  const expectFocus = (part: Locator) => expect.poll(() => part.evaluate(element => element === document.activeElement)).toBe(true)
  await signInPage.button('立即登录').press('Enter')
  const number = signInPage.field('请输入手机号')
  await number.pressSequentially('138')
  await signInPage.button('清空').press('Enter')
  await expectFocus(number)
  await signInPage.field('请输入密码').press('Enter')
  await phone.getByRole('dialog').getByRole('button', { name: '同意', exact: true }).press('Enter')
  await expectFocus(signInPage.button(/^登录$/))

  site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
  const home = phoneActions(await store.openPage('/pages/index/index'))
  const next = home.button('下一个')
  for (let presses = 0; presses < 3; presses++) {
    await next.press('Enter')
    await expect.poll(() => home.screen.getByRole('button', { name: '下一个' }).count()).toBe(1)
    await expectFocus(home.button(presses < 2 ? '下一个' : '上一个'))
  }

  const form = phoneActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  await form.button('扫码').press('Enter')
  const cancel = form.page.getByRole('dialog').getByRole('button', { name: '取消' })
  await expectFocus(cancel)
  await cancel.press('Enter')
  await expectFocus(form.button('扫码'))
})
