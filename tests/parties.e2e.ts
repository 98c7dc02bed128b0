import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import { rightsOfRole } from '#server/requests/roles.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const addCustomer = (customer: Partial<Customer>) => store.callApi<number>('POST', '/customer', { CustomerType: 1, ...customer })
const fetchCustomer = (CustomerID: number) => store.callApi<Customer>('GET', `/customer/${CustomerID}`)

test('a long list of customers loads part by part, even after a failed request, and keeps its scroll position after "back", even if another customer now comes first', async () => {
  for (let debt = 45; debt > 0; debt--) await addCustomer({ Name: `客户${debt}号`, Receivables: debt })
  const page = await store.openPage('/pages/index/guest/guest')
  const screen = page.locator(topPage)
  const expectRow = (name: string) => screen.getByText(name, { exact: true }).waitFor()
  const requestedPages: number[] = []
  page.on('request', request => { if (request.url().includes('/customer/search/list/')) requestedPages.push(request.postDataJSON().Page) })
  const scrollToEnd = () => screen.locator('.page-body').evaluate(body => { body.scrollTop = body.scrollHeight })

  await expectRow('客户45号')
  await screen.getByText('￥1035.00').waitFor()
  await page.route('**/customer/search/list/**', route => route.abort())
  await scrollToEnd()
  await screen.getByText('网络异常，请稍后再试').waitFor()
  await expectRow('客户26号')
  await page.unroute('**/customer/search/list/**')
  await screen.getByRole('button', { name: '重试' }).tap()
  await expectRow('客户25号')
  await scrollToEnd()
  await expectRow('客户6号')
  await scrollToEnd()
  await expectRow('客户1号')
  await screen.getByText('没有更多了').waitFor()
  expect(requestedPages.slice(-3)).toEqual([2, 2, 3])

  await screen.getByText('客户3号', { exact: true }).tap()
  await page.locator(`${topPage}[data-route="pages/index/guest/crud/detail"]`).waitFor()
  await addCustomer({ Name: '大客户', Receivables: 100 })
  await page.goBack()
  await screen.getByText('￥1135.00').waitFor()
  expect(await screen.locator('.page-body').evaluate(body => body.scrollTop)).toBeGreaterThan(1000)
  await expectRow('客户3号')

  await screen.getByRole('searchbox').fill('客户44')
  await expectRow('客户44号')
  await screen.getByText('没有更多了').waitFor()
  expect(await screen.locator('article').count()).toBe(1)
}, 60_000)

/** Opens a customer's record on a new phone, ready to be edited. */
const openForEdit = async (CustomerID: number) => {
  const page = await store.openPage(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`)
  const tap = (name: string) => page.locator(topPage).getByRole('button', { name }).first().tap()
  await tap('编辑')
  const save = async () => {
    await tap('保存')
    await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
    await expectNotice(page, '编辑客户成功')
  }
  return { page, tap, save, field: (name: string) => page.locator(topPage).getByRole('textbox', { name }) }
}

test('if two phones edit different fields of the same customer, both changes are saved', async () => {
  const CustomerID = await addCustomer({ Name: '张记小卖部', Mobile: '13800000000', Address: '北街1号', Receivables: 100 })
  const [first, second] = await Promise.all([openForEdit(CustomerID), openForEdit(CustomerID)])

  await first.field('送货地址').fill('南街8号')
  await first.field('应收款 收款').fill('150')
  const { ProductID } = await store.addGoods({ ProductName: '酱油', Amount: 9 })
  await store.sell({ ProductID }, 1, 30, { CustomerID, Pay: 0 })
  await first.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(() => first.field('应收款 收款').inputValue()).toBe('180.00')
  await second.field('手机').fill('13900000000')
  await first.save()

  await second.tap('标签')
  await second.field('输入标签(最多输入四个字)').fill('月结')
  await second.tap('新增')
  await second.tap('确认')
  await expect.poll(() => second.field('送货地址').inputValue(), { timeout: 20_000 }).toBe('南街8号')
  await second.save()

  const { LabelID, ...saved } = await fetchCustomer(CustomerID)
  expect(saved).toMatchObject({ Address: '南街8号', Mobile: '13900000000', Receivables: 180, InitalReceivables: 150 })
  expect(LabelID).toMatch(/^\d+$/)
}, 60_000)

test('a new customer can be filled in from a pasted message, and is assigned to the employee who added them', async () => {
  const seller = store.signIn(store.addEmployee('小陈', 4))
  const page = await store.openPage('/pages/index/guest/guest', { ...seller, roleStr: rightsOfRole(4).join() })
  const tap = (name: string) => page.locator(topPage).getByRole('button', { name, exact: true }).first().tap()
  await tap('新增客户')
  await page.locator(topPage).getByRole('textbox', { name: '智能填写' }).fill('李雷，13812345678，杭州市文三路1号')
  await tap('保存')
  await expectNotice(page, '添加成功')
  await page.locator(`${topPage}[data-route="pages/index/guest/crud/detail"]`).getByText('客户详情').waitFor()
  await page.goBack()
  await page.locator(topPage).getByRole('searchbox').fill('李雷')
  await page.locator(topPage).getByText('李雷', { exact: true }).waitFor()
  expect(site.db.get("select OperatorID from customer where Name = '李雷'")).toEqual({ OperatorID: seller.userId })
}, 60_000)

test('if the user goes back while a new customer is still loading, the open sale stays, and the customer can be chosen for it', async () => {
  const { page, tap, field, expectPage, expectText } = phoneActions(await store.openPage('/pages/index/index'))
  await page.evaluate(() => { location.hash = '#/pages/index/billing/billing?hover=0&saleButtonTag=1' })
  await tap(/^客户/)
  await tap('添加客户')
  await expectPage('index/guest/crud/add')
  await field('客户名称').fill('慢线小店')
  const { promise: customerRequested, resolve: reportRequest } = Promise.withResolvers<void>()
  const { promise: replyReleased, resolve: releaseReply } = Promise.withResolvers<void>()
  await page.route(/\/customer\/\d+\//, async call => {
    reportRequest()
    await replyReleased
    await call.continue()
  })
  await tap('保存')
  await customerRequested
  await page.goBack()
  await expectPage('index/billing/selectGuest/selectGuest')
  const customerReply = page.waitForResponse(/\/customer\/\d+\//)
  releaseReply()
  await customerReply
  await tap(/慢线小店/)
  await expectPage('index/billing/billing')
  await expectText('慢线小店')
})

test('a salesperson can give up one of their customers, and can undo this until the record is saved', async () => {
  const seller = store.signIn(store.addEmployee('小周', 6))
  const CustomerID = await addCustomer({ Name: '韩梅', OperatorID: seller.userId })
  const { tap, expectText, button, confirm, page } = phoneActions(
    await store.openPage(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`, { ...seller, roleStr: rightsOfRole(6).join() }),
  )
  await tap('编辑')
  await tap(/^业务员.*小周/)
  await tap('选择业务员')
  await tap(/^业务员/)
  await tap('小周')
  await button(/^业务员.*小周/).waitFor()
  await tap(/^业务员/)
  await tap('选择业务员')
  await expectText('选择业务员')
  await tap('保存')
  await confirm()
  await expectNotice(page, '成功')
  expect(await fetchCustomer(CustomerID)).toMatchObject({ OperatorID: 0 })
}, 60_000)

test('the owner sees to which former employee a customer is assigned, and can remove that employee from the record', async () => {
  const OperatorID = store.addEmployee('小秦', 4)
  const CustomerID = await addCustomer({ Name: '罗姐', OperatorID })
  site.db.run('delete from storeuser where UserID = ?', OperatorID)
  const { page, screen, tap, expectText, confirm } = phoneActions(await store.openPage(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`))
  await expectText('小秦')
  await tap('编辑')
  await tap(/^业务员/)
  await tap('选择业务员')
  // The page must show the change even if it can't read the record again after saving it.
  await page.route(`**/customer/${CustomerID}/*`, call => call.abort())
  await tap('保存')
  await confirm()
  await expectNotice(page, '成功')
  await expectText('选择业务员')
  expect(await screen.getByText('小秦').count()).toBe(0)
})

test('a second receipt from the same statement starts with the debt that the first one has left', async () => {
  const CustomerID = await addCustomer({ Name: '赵总', Receivables: 1950 })
  const { screen, tap, expectPage, expectText } = phoneActions(await store.openPage(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`))
  const openReceipt = () => screen.getByRole('button', { name: '收款', exact: true }).tap()
  // These fields appear late, and move the buttons below them.
  await expectText('会员级别')
  await tap('对账单')
  await expectPage('index/guest/crud/checkAccount')
  await openReceipt()
  await expectText(/1950/)
  await screen.getByRole('textbox', { name: /收款|实收|金额/ }).first().fill('50')
  await tap(/保存/)
  await expectPage('index/guest/crud/checkAccount')
  await expectText(/1900/)
  await openReceipt()
  await expectPage('index/billing/billing')
  await expectText(/1900/)
}, 60_000)

test('the list of suppliers loads part by part, and a part whose request failed is loaded by scrolling again', async () => {
  for (let debt = 1; debt <= 45; debt++) await store.callApi('POST', '/supplier', { SupplierName: `供应商${debt}`, Payables: debt })
  const page = await store.openPage('/pages/index/supplier/supplier')
  const screen = page.locator(topPage)
  await screen.getByText('供应商45', { exact: true }).waitFor()

  const requestedPages: number[] = []
  await page.route('**/suppliers/page/**', route => {
    const { Page } = route.request().postDataJSON() as { Page: number }
    requestedPages.push(Page)
    return Page === 3 && requestedPages.filter(number => number === 3).length === 1 ? route.abort() : route.continue()
  })
  const nameByIndex = new Map<number, string>()
  for (let isDone = false; !isDone;) {
    const hasAllRows = await screen.getByText('没有更多了').count() > 0
    const rows = await screen.locator('.entry').evaluateAll(entries => entries.map(entry => [
      Number(entry.getAttribute('data-index')),
      entry.querySelector('.name')?.textContent.trim() ?? '',
    ] as const))
    for (const [index, name] of rows) nameByIndex.set(index, name)
    const isAtEnd = await screen.locator('.page-body').evaluate(body => {
      const before = body.scrollTop
      body.scrollBy(0, 400)
      return body.scrollTop === before
    })
    isDone = hasAllRows && isAtEnd
    // The next part of the list loads when its end is reached. If that request failed, scroll up first, so that the end is reached again.
    if (isAtEnd && !hasAllRows) await screen.locator('.page-body').evaluate(body => { body.scrollBy(0, -300) })
  }
  expect(requestedPages).toEqual([2, 3, 3])
  expect([...nameByIndex].sort(([a], [b]) => a - b)).toEqual(Array.from({ length: 45 }, (_, index) => [index, `供应商${45 - index}`]))
}, 60_000)

test('a salesperson sees all customers, and can hide those without debts', async () => {
  const seller = store.signIn(store.addEmployee('小李', 4))
  const add = (Name: string, Receivables: number, OperatorID = seller.userId) =>
    store.callApi<number>('POST', '/customer', { Name, Receivables, OperatorID })
  await add('张记便利店', 20)
  await add('李记饭店', 0)
  await add('王记五金', 50, store.owner.userId)

  const salesperson = { ...seller, isMaster: false, roleStr: rightsOfRole(4).join() }
  const picker = (await store.openPage('/pages/index/billing/selectGuest/selectGuest', salesperson)).locator(topPage)
  await picker.getByText('张记便利店').waitFor()
  await picker.getByText('王记五金').waitFor()

  const page = await store.openPage('/pages/index/guest/guest', salesperson)
  const screen = page.locator(topPage)
  const readNames = () => screen.locator('.entry .name').allInnerTexts()
  await screen.getByRole('searchbox').fill('记')
  await screen.getByText('李记饭店').waitFor()
  expect(await readNames()).toEqual(expect.arrayContaining(['王记五金', '张记便利店']))
  await screen.getByRole('button', { name: '客户设置' }).tap()
  await screen.getByRole('switch').check()
  await page.goBack()
  await screen.getByText('李记饭店').waitFor({ state: 'detached' })
  expect(await readNames()).toEqual(expect.arrayContaining(['王记五金', '张记便利店']))
}, 60_000)
