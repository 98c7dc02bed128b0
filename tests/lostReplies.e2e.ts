import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import { requestExpired } from '#model/requestExpired.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, failNextRequestAndDeliverLater, loseNextReply, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const oil = await store.addGoods({ ProductName: '大豆油', Amount: 45, UnitCost: 60, RetailPrice: 80 })

/** Fills in a form and saves it, but the reply gets lost. Then reloads the page, corrects the form and saves it again. */
const saveAgainAfterLostReply = async (
  path: string, address: string, firstFields: Record<string, string>, correctedFields: Record<string, string>, successNotice: string, failureNotice = '网络异常，请稍后再试',
) => {
  const page = await store.openPage(path)
  const fill = async (fields: Record<string, string>) => {
    for (const [name, value] of Object.entries(fields)) await page.locator(topPage).getByRole('textbox', { name, exact: true }).fill(value)
  }
  const save = () => page.locator(topPage).getByRole('button', { name: '保存', exact: true }).tap()
  await fill(firstFields)
  if (path.includes('reportLoss')) await page.locator(topPage).getByRole('radio').first().check()
  await loseNextReply(page, address)
  await save()
  await expectNotice(page, failureNotice)
  await page.reload()
  await fill(correctedFields)
  await save()
  await expectNotice(page, successNotice)
}

test('if the reply to a new loss, product or customer gets lost, correcting and saving it again leaves one record', async () => {
  const loss = `/pages/goods/reportLoss/reportLoss?productID=${oil.ProductID}`
  await saveAgainAfterLostReply(loss, '**/scraporder/*', { 报损数量: '1' }, { 报损数量: '2' }, '保存成功', '单据可能已保存')
  expect(site.db.all('select ScrapCount from scraporder')).toEqual([{ ScrapCount: 2 }])
  expect(await store.callApi<Product>('GET', `/product/${oil.ProductID}`)).toMatchObject({ Amount: 43 })

  await saveAgainAfterLostReply('/pages/goods/crud/add', '**/product/*', { 货品名称: '花生油', 库存: '5' }, { 零售价: '85', 库存: '6' }, '添加成功')
  expect((await store.callApi<Product[]>('GET', '/products')).filter(({ ProductName }) => ProductName === '花生油'))
    .toMatchObject([{ Amount: 6, RetailPrice: 85 }])

  await saveAgainAfterLostReply('/pages/index/guest/crud/add', '**/customer/*', { 客户名称: '刘记早餐', 应收款: '100' }, { 手机: '13900000021' }, '添加成功')
  expect((await store.callApi<Customer[]>('GET', '/customers')).filter(({ Name }) => Name === '刘记早餐'))
    .toMatchObject([{ Receivables: 100, Mobile: '13900000021' }])
}, 90_000)

test('leaving a sale whose reply got lost warns that the server may already have saved it, even after a reload and another saved document', async () => {
  const page = await store.openPage('/pages/index/billing/billing')
  const { tap, screen, expectText } = phoneActions(page)
  const tryToLeave = async (text: string) => {
    await screen.getByRole('button', { name: '首页' }).tap()
    await page.getByRole('dialog').getByText(text).waitFor()
    await page.getByRole('dialog').getByRole('button', { name: '取消' }).tap()
  }
  await tap('选择货品')
  await screen.locator('.entry', { hasText: '大豆油' }).getByRole('button', { name: '增加' }).tap()
  await tap('选好了')
  await expectText('大豆油')
  await tryToLeave('已录入的内容会被清空')
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await expectNotice(page, '再次保存不会重复')
  await page.reload()
  await screen.getByRole('tab', { name: '支出' }).tap()
  await screen.getByPlaceholder('0.00').fill('8')
  await tap('再记一笔')
  await expectNotice(page, '新增支出单成功')
  await tryToLeave('已录入的内容可能已保存')
})

test('after lost replies, a note, an income type and a label aren\'t added twice, and a deleted customer is shown as deleted', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '周记茶楼' })
  const saveWithLostReply = async ({ page, tap }: ReturnType<typeof phoneActions>, button: string, address: string) => {
    await loseNextReply(page, address)
    await tap(button)
    await expectNotice(page, '网络异常，请稍后再试')
  }

  const notes = phoneActions(await store.openPage(`/pages/personal/pages/personal/followCustomer/followRecord?id=${CustomerID}&name=周记茶楼`))
  await notes.field('添加新跟进记录').fill('周五送样品')
  await saveWithLostReply(notes, '添加', '**/customer/followuplogpost/*')
  await notes.page.reload()
  await notes.expectText('周五送样品')
  await expect.poll(() => notes.field('添加新跟进记录').inputValue()).toBe('')

  const item = phoneActions(await store.openPage('/pages/index/billing/otherMore/otherMoreAdd?type=1'))
  await item.field('请输入项目名称').fill('租金')
  await saveWithLostReply(item, '保存', '**/incometype/*')
  await item.tap('保存')
  await expectNotice(item.page, '添加成功')

  const customer = phoneActions(await store.openPage(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`))
  await customer.tap('编辑')
  await customer.tap('标签')
  await customer.field('输入标签').fill('熟客')
  await saveWithLostReply(customer, '新增', '**/customer/customerlabelpost/*')
  await customer.page.reload()
  await customer.screen.getByRole('button', { name: '熟客' }).first().waitFor()
  expect(await customer.field('输入标签').inputValue()).toBe('')
  await customer.tap('确认')

  await customer.tap('取消')
  await customer.tap('删除')
  await loseNextReply(customer.page, `**/customer/${CustomerID}/*`)
  await customer.confirm()
  await expectNotice(customer.page, '网络异常')
  await customer.page.reload()
  await customer.expectText('该客户不存在或已被删除')
}, 90_000)

const beginSale = async () => {
  const salesForm = documentActions(await store.openPage('/pages/index/billing/billing'))
  await salesForm.pickGoods('大豆油', '1')
  await salesForm.field('备注').fill('送到后门')
  return salesForm
}

test('a request that reaches the server late changes nothing if its sale was corrected and saved in the meantime', async () => {
  const { page, tap, editLine } = await beginSale()
  const deliverLateRequest = await failNextRequestAndDeliverLater(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await expectNotice(page, '可能已保存')
  await editLine('大豆油', '数量', '2')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  const findLastLines = () => site.db.all('select OrderID, Amount from saleorderproduct order by OrderID desc limit 2')
  const before = findLastLines()
  expect(before[0]).toMatchObject({ Amount: 2 })
  expect([(await deliverLateRequest()).ret, findLastLines()]).toEqual([requestExpired, before])
})

/** Starts the app beside `page`, on the same phone. */
const startAppInNewTab = async (page: Page, person: object) => {
  const next = await page.context().newPage()
  await next.addInitScript(stored => {
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(`vantrel.${key}`, JSON.stringify(value))
  }, person)
  await next.goto(`${site.url}/#/pages/index/index`)
  await phoneActions(next).expectText('今日销售')
  return next
}

const findWarning = (browserTab: Page) => browserTab.getByRole('dialog').getByText('没有保留下来，但可能已保存')

test('after a lost reply and a restart of the app, only the user who made the sale is warned that the server may already have saved it, and only once', async () => {
  const colleague = store.signIn(store.addEmployee('小李', 4))
  const { page, tap } = await beginSale()
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await expectNotice(page, '可能已保存')
  const startAppAs = (person: typeof colleague) => startAppInNewTab(page, person)
  // The first tab still shows the sale, so the second one must not warn that the sale wasn't kept.
  const secondTab = await startAppAs(store.owner)
  await secondTab.waitForTimeout(2500)
  expect(await findWarning(secondTab).count()).toBe(0)
  await secondTab.close()
  await page.close()

  const colleagueTab = await startAppAs(colleague)
  await colleagueTab.waitForTimeout(2500)
  expect(await findWarning(colleagueTab).count()).toBe(0)
  await colleagueTab.close()
  const next = await startAppAs(store.owner)
  await findWarning(next).waitFor()
  await phoneActions(next).confirm()
  await next.close()
  const last = await startAppAs(store.owner)
  await last.waitForTimeout(2500)
  expect(await findWarning(last).count()).toBe(0)
}, 60_000)

test.each<[string, string, string, (phone: ReturnType<typeof phoneActions>) => Promise<unknown>]>([
  ['the deletion of an employee', 'userManage/userManage', '**/storeuser/**', async ({ tap, confirm }) => {
    await tap('删除 小王')
    await confirm()
  }],
  ['a switch', 'quotation/quotation', '**/storesetting/**', ({ screen }) => screen.getByRole('switch').tap()],
])('after a lost reply to %s and a restart of the app, no warning says that a form wasn\'t kept', async (_, path, request, press) => {
  store.addEmployee('小王', 3)
  const page = await store.openPage(`/pages/personal/pages/personal/${path}`)
  await page.waitForLoadState('networkidle')
  await loseNextReply(page, request)
  await press(phoneActions(page))
  await expectNotice(page, '网络异常')
  await page.close()
  const next = await startAppInNewTab(page, store.owner)
  await next.waitForTimeout(2500)
  expect(await findWarning(next).count()).toBe(0)
})

test('if a tab with an unsaved form is copied, both tabs save a document of their own', async () => {
  const countRecords = () => site.db.get<{ sales: number, guests: number }>(
    'select (select count(*) from salesorder) as sales, (select count(*) from customer) as guests')
  const before = countRecords()
  const copyTab = async (page: Page) => {
    await page.reload()
    const kept = await page.evaluate(() => ({ ...sessionStorage }))
    const copied = await page.context().newPage()
    await copied.addInitScript(stored => { if (!sessionStorage.length) Object.assign(sessionStorage, stored) }, kept)
    await copied.goto(page.url())
    return copied
  }
  const { page } = await beginSale()
  await phoneActions(page).expectText('大豆油')
  for (const tab of [await copyTab(page), page]) {
    await phoneActions(tab).tap('确认保存')
    await expectNotice(tab, '保存单据成功')
  }
  const guest = await store.openPage('/pages/index/guest/crud/add')
  for (const [index, tab] of [await copyTab(guest), guest].entries()) {
    await phoneActions(tab).field('客户名称').fill(`客人${index}`)
    await phoneActions(tab).tap('保存')
    await expectNotice(tab, '添加成功')
  }
  expect(countRecords()).toEqual({ sales: Number(before?.sales) + 2, guests: Number(before?.guests) + 2 })
}, 60_000)

test('if the phone ends the app while a sale is being saved, the form comes back with a warning, and saving it doesn\'t add a second sale', async () => {
  const { page, tap } = await beginSale()
  await page.route('**/salesorderinfo/*', async call => { await call.fetch() }, { times: 1 })
  const readSessionStorage = () => page.evaluate(() => ({ ...sessionStorage }))
  await expect.poll(async () => JSON.stringify(await readSessionStorage())).toContain('送到后门')
  await tap('确认保存')
  await expect.poll(async () => JSON.stringify(await readSessionStorage())).toContain('sent')

  const next = await page.context().newPage()
  await next.addInitScript(stored => { if (!sessionStorage.length) Object.assign(sessionStorage, stored) }, await readSessionStorage())
  await next.goto(`${site.url}/#/pages/index/billing/billing`)
  const again = phoneActions(next)
  await expect.poll(() => again.field('备注').inputValue()).toBe('送到后门')
  await expectNotice(next, '单据可能已保存')
  const before = site.db.all('select 1 from salesorder').length
  await again.tap('确认保存')
  await expectNotice(next, '保存单据成功')
  expect(site.db.all('select 1 from salesorder').length).toBe(before)
}, 60_000)
