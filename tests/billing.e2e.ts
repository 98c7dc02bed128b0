import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import { rightsOfRole } from '#server/requests/roles.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
await store.addGoods({ ProductName: '茶壶', RetailPrice: 100, WholesalePrice: 80, Amount: 50, InitialStock: 50 })
await store.addGoods({ ProductName: '茶杯', RetailPrice: 20, WholesalePrice: 16, Amount: 50, InitialStock: 50 })
const retailCustomerID = await store.callApi<number>('POST', '/customer', { Name: '李四', CustomerType: 0 })
const wholesaleCustomerID = await store.callApi<number>('POST', '/customer', { Name: '张三', CustomerType: 1 })

const openForm = async (query: string, person?: Parameters<typeof store.openPage>[1]) => {
  const form = documentActions(await store.openPage(`/pages/index/billing/billing?${query}`, person))
  return { ...form, chooseTab: (name: string) => form.screen.getByRole('tab', { name, exact: true }).tap() }
}

test('an unfinished reservation keeps its customer and its edited price while a sale and an expense are saved', async () => {
  const { page, chooseParty, pickGoods, editLine, chooseTab, tap, expectText, type, expectPage } = await openForm('hover=4')
  await chooseParty('李四')
  await pickGoods('茶壶', '5')
  await editLine('茶壶', '单价', '88')
  await chooseTab('销售')
  await chooseParty('张三')
  await pickGoods('茶杯', '1')
  await expectText('￥16.00')
  await tap('打印')
  await expectPage('print/print')
  await page.goBack()
  await expectText('￥440.00')
  await chooseTab('支出')
  await type('0.00', '20')
  await tap('保存')
  await expectNotice(page, '新增支出单成功')
  await expectText('￥440.00')
  await tap('保存')
  await expectNotice(page, '保存成功')
  expect(site.db.all('select CustomerID, TotalPrice from reserveorder')).toEqual([{ CustomerID: retailCustomerID, TotalPrice: 440 }])
  expect(site.db.all('select CustomerID from salesorder')).toEqual([{ CustomerID: wholesaleCustomerID }])
})

test('if the reply to a sale gets lost and its customer is then changed, the app asks whether to correct that sale or to add another one', async () => {
  const { page, pickGoods, chooseParty, tap, expectText } = await openForm('hover=0&saleButtonTag=1')
  const findSales = () => site.db.all('select CustomerID, Pay from salesorder where OrderID > 1')
  await pickGoods('茶杯', '40')
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await expectNotice(page, '再次保存不会重复')
  await chooseParty('张三')
  await page.reload()
  await expectText('￥640.00')
  await tap('再记一笔')
  await page.getByRole('option', { name: '另记一张' }).waitFor()
  await page.goBack()
  await tap('再记一笔')
  await page.getByRole('option', { name: '修改上一张' }).tap()
  await expectNotice(page, '保存单据成功')
  expect(findSales()).toEqual([{ CustomerID: wholesaleCustomerID, Pay: 640 }])
})

test('if the app ends right after saving a sale and its form comes back, saving it for another customer asks whether it is a new sale', async () => {
  const { page, pickGoods, chooseParty, tap, expectText } = await openForm('hover=0&saleButtonTag=1')
  const findLastSales = () => site.db.all('select CustomerID, TotalPrice from salesorder order by OrderID desc limit 2')
  await pickGoods('茶杯', '3')
  await page.route('**/salesorderinfo/*', async call => {
    const response = await call.fetch()
    // From here on nothing more is stored on the phone, as if it had ended the app right after the sale.
    await page.evaluate(() => { Storage.prototype.setItem = () => {} })
    await call.fulfill({ response })
  }, { times: 1 })
  await tap('再记一笔')
  await expectNotice(page, '保存单据成功')
  await page.reload()
  await expectText('￥60.00')
  await chooseParty('李四')
  await tap('再记一笔')
  await page.getByRole('option', { name: '另记一张' }).tap()
  await expectNotice(page, '保存单据成功')
  await expect.poll(findLastSales).toEqual([{ CustomerID: retailCustomerID, TotalPrice: 60 }, { CustomerID: 1, TotalPrice: 60 }])
})

test('a new or edited receipt whose reply got lost can be saved again: the debt that its first try has settled still counts as open', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '王五', CustomerType: 0, Receivables: 500 })
  const fetchDebt = async () => (await store.callApi<Customer>('GET', `/customer/${CustomerID}`)).Receivables
  const saveTwice = async ({ page, tap, field }: ReturnType<typeof phoneActions>, amount: string) => {
    await field('金额').fill(amount)
    await loseNextReply(page, '**/collectionorder/*')
    await tap('确认保存')
    await expectNotice(page, '网络异常')
    await page.reload()
    await tap('确认保存')
    await expectNotice(page, '保存单据成功')
  }
  const newReceipt = await openForm('hover=0&saleButtonTag=3')
  await newReceipt.chooseParty('王五')
  await saveTwice(newReceipt, '300')
  expect(await fetchDebt()).toBe(200)
  const savedReceipt = phoneActions(await store.openPage('/pages/detail/sales/salePayment/salePayment?orderID=1'))
  await savedReceipt.tap('修改')
  await saveTwice(savedReceipt, '500')
  expect(await fetchDebt()).toBe(0)
})

const [colleagueID, managerID] = [store.addEmployee('小美', 4), store.addEmployee('老高', 1)]
type FormActions = Awaited<ReturnType<typeof openForm>>
const sell = ({ pickGoods }: FormActions) => pickGoods('茶杯', '1')
test.each<[string, hover: number, table: string, fill: (form: FormActions) => Promise<unknown>]>([
  ['a sale', 0, 'salesorder', sell],
  ['a reservation', 4, 'reserveorder', async form => {
    await form.chooseParty('张三')
    await sell(form)
  }],
  ['other income', 2, 'otherincome', ({ type }) => type('0.00', '5')],
])('a manager can make a colleague the operator of %s; for the next one the manager is the operator again', async (_, hover, table, fill) => {
  const form = await openForm(`hover=${hover}`, { ...store.signIn(managerID), isMaster: true })
  await fill(form)
  await form.tap(/^经手人.*老高/)
  await form.page.getByRole('option', { name: '小美' }).tap()
  await form.button(/^经手人.*小美/).waitFor()
  await form.tap('再记一笔')
  await expectNotice(form.page, '成功')
  await fill(form)
  await form.button(/^经手人.*老高/).waitFor()
  await form.tap(/保存/)
  await expectNotice(form.page, '成功')
  // The notice may still be that of the first document, so wait until both are in the table.
  await expect.poll(() => site.db.all(`select OperatorID from ${table} order by OrderID desc limit 2`))
    .toEqual([{ OperatorID: managerID }, { OperatorID: colleagueID }])
})

test('an employee who may not see costs is still warned before a reservation is sold below cost', async () => {
  await store.addGoods({ ProductName: '茶盘', RetailPrice: 6.8, WholesalePrice: 6.8, PurchaseCost: 5, Amount: 50 })
  const { page, chooseParty, pickGoods, editLine, tap, answerDialog } = await openForm(
    'hover=4',
    { ...store.signIn(store.addEmployee('老吴', 6)), roleStr: rightsOfRole(6).join(',') },
  )
  await chooseParty('张三')
  await pickGoods('茶盘', '2')
  await editLine('茶盘', '单价', '1')
  await tap('保存')
  await page.getByText('茶盘,单价小于成本提示').waitFor()
  await answerDialog('取消')
  await editLine('茶盘', '单价', '5')
  await tap('保存')
  await expectNotice(page, '保存成功')
})

test('taps on a sale do nothing while the app checks it before saving', async () => {
  const { page, pickGoods, tap, button } = await openForm('hover=0', { ...store.signIn(colleagueID), roleStr: rightsOfRole(4).join(',') })
  await pickGoods('茶杯', '1')
  const checkReleased = Promise.withResolvers<void>()
  await page.route('**/product/belowcost/*', async call => {
    await checkReleased.promise
    await call.continue()
  })
  await tap('确认保存')
  const warehouseField = await button(/^仓库/).boundingBox()
  await page.touchscreen.tap(Number(warehouseField?.x) + 100, Number(warehouseField?.y) + 20)
  await page.waitForTimeout(500)
  expect(await page.getByRole('listbox').count()).toBe(0)
  checkReleased.resolve()
  await expectNotice(page, '保存单据成功')
})
