/*
 * Tests the pages about customers: their statement, the member card, follow-up notes and the
 * discounts of the member levels. Records are created through the API, the pages are then used as
 * on a phone, and the results are read from the page, the API or the database. The tests share one
 * store and its cash account, so the recharge test measures cash as a difference from its own
 * start. Customers have different names because the lists are tapped by name.
 */
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { SettleAccount } from '#model/finance.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const open = async (url: string) => phoneActions(await store.openPage(url))
const fetchSettleAccounts = () => store.callApi<SettleAccount[]>('GET', '/settleaccounts')
const fetchCash = async () => (await fetchSettleAccounts()).find(({ SettleAccountName }) => SettleAccountName === '现金')

test('a customer\'s statement shows the same debt as the list of customers, even after a sale was corrected', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '苹果', RetailPrice: 150, InitialStock: 10, Amount: 10 })
  const { SettleAccountID } = await fetchCash() ?? {}
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老张小吃店', Receivables: 60 })
  // Serves both the new sale and its correction: without an `OrderID` it sends 0, and the PUT
  // below passes the ID of the sale to be changed.
  const createSaleBody = (TotalPriceFinal: number, OrderID = 0) => ({
    SalesOrder: { OrderID, CustomerID, TotalPriceFinal, Pay: 30, SettleAccountID },
    SaleOrderProducts: [{ ProductID, Amount: 1, Price: TotalPriceFinal, TotalPrice: TotalPriceFinal, TotalPriceFinal }],
  })
  const OrderID = await store.callApi<number>('POST', '/salesorderinfo', createSaleBody(150))
  // The debt is now 60 + 150 - 30 - 80 = 100, the figure that the list of customers shows next.
  await store.callApi('POST', '/collectionorder', { CustomerID, Pay: 80, SettleAccountID })

  const { page, expectText, tap } = await open('/pages/index/guest/guest')
  await expectText('￥100.00')
  await tap('老张小吃店')
  await tap('对账单')
  await expectText('老张小吃店的对账单')
  // Returns the numbers in the order shown: opening debt, closing debt, increase and money
  // received, here 30 + 80 = 110. It doesn't wait for new figures, so a caller first has to wait
  // for a text that belongs to them.
  const readTotals = () => page.locator(`${topPage} dl`).innerText().then(text => text.match(/[\d.]+/g))
  await expectText('收回 : ￥80.00')
  await expectText('收回 : ￥30.00')
  expect(await readTotals()).toEqual(['60.00', '100.00', '150.00', '110.00'])

  // The sale is changed behind the open page, and the tap on 本月 makes the statement show the new
  // state. With 140 instead of 150 the debt closes at 60 + 140 - 110 = 90.
  await site.server.inject({ method: 'PUT', url: `/salesapi/api/salesorderinfo/${store.owner.token}`, payload: createSaleBody(140, OrderID) })
  await page.locator(topPage).getByRole('tab', { name: '本月' }).tap()
  await expectText('增加 : ￥140.00')
  expect(await readTotals()).toEqual(['60.00', '90.00', '140.00', '110.00'])
})

test('a member card can be topped up with a bonus, and refunded up to its balance; both appear in its history', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '黄丽萍', MemberLevel: 1 })
  // If the cash account were missing, `NaN` would make the comparisons below fail instead of
  // passing for a balance of 0.
  const before = (await fetchCash())?.Balance ?? NaN
  const fetchBalances = async () => {
    const { CardBalance, MemberPoints } = await store.callApi<Customer>('GET', `/customer/${CustomerID}`)
    return [CardBalance, MemberPoints, ((await fetchCash())?.Balance ?? NaN) - before]
  }
  const { page, expectText, tap, field } = await open(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`)
  await tap('充值')
  await tap(/^账户/)
  await tap('现金')
  await field('充值金额').fill('12.345')
  await tap('保存')
  await expectNotice(page, '输入的金额最多保留两位小数')
  await field('充值金额').fill('300')
  await field('赠送金额').fill('30')
  await field('赠送积分').fill('10')
  await tap('保存')
  await expectNotice(page, '充值成功')
  await expectText('330.00')
  // The card holds the payment and the bonus, 300 + 30, but cash rises only by the 300 that were
  // paid.
  expect(await fetchBalances()).toEqual([330, 10, 300])

  await tap('退款')
  await field('退款金额').fill('400')
  await tap('保存')
  await page.getByText('退款金额大于剩余金额').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).tap()
  await field('退款金额').fill('100')
  // This button books the refund and keeps the form open for another one. The next save is refused
  // for want of an amount, which shows that the field was emptied.
  await tap('再记一笔')
  await expectNotice(page, '退款成功')
  await tap('保存')
  await expectNotice(page, '请输入正确的金额')
  // 300 would have fitted the 330 from before the first refund, but not the 230 that are left. So
  // the open form must already know the new balance.
  await field('退款金额').fill('300')
  await tap('再记一笔')
  await page.getByText('退款金额大于剩余金额').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).tap()
  expect(await fetchBalances()).toEqual([230, 10, 200])

  await field('退款金额').fill('')
  await page.goBack()
  await tap('历史')
  await expectText('￥300.00')
  await tap(/会员名.*退款/)
  await expectText('会员退款')
  await expectText('-100')
})

test('a salesperson can top up a member card, but can\'t refund it', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '阿猫', MemberLevel: 1, CardBalance: 50 })
  const { page, screen, tap } = phoneActions(
    await store.openPage(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`, store.signIn(store.addEmployee('小杨', 4))),
  )
  await tap('退款')
  await expectNotice(page, '没有相关权限')
  await tap('充值')
  // The refund can also be reached by switching the type inside the recharge form, so that way has
  // to be barred too. The field is still called 充值金额 afterwards, so the form has stayed a
  // recharge.
  await tap(/^操作类型/)
  await page.getByRole('dialog').getByText('退款', { exact: true }).tap()
  await expectNotice(page, '没有相关权限')
  await screen.getByRole('textbox', { name: '充值金额' }).waitFor()
})

test('a follow-up note about a customer can be added, edited and deleted', async () => {
  await store.callApi('POST', '/customer', { Name: '蓝天幼儿园' })
  const { page, expectText, tap, field } = await open('/pages/personal/pages/personal/followCustomer/followCustomer')
  await tap('蓝天幼儿园')
  await expectText('暂无跟进记录')
  await field('添加新跟进记录').fill('下周送样品')
  await tap('添加')
  await expectNotice(page, '添加成功')
  // The pattern matches the note before and after the edit, as both texts begin with 下周, so the
  // helper serves for editing and deleting.
  const chooseAction = async (name: string) => {
    await tap(/下周/)
    await page.getByText(name, { exact: true }).tap()
  }
  await chooseAction('编辑内容')
  const editor = page.getByRole('dialog', { name: '编辑内容' })
  await editor.getByRole('textbox').fill('下周一送样品')
  await editor.getByRole('button', { name: '保存' }).tap()
  // Saving an edit shows the same notice as adding a note.
  await expectNotice(page, '添加成功')
  await editor.waitFor({ state: 'hidden' })
  await page.goBack()
  await expectText('下周一送样品')
  await tap('蓝天幼儿园')
  await chooseAction('删除内容')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await expectNotice(page, '删除成功')
  await expectText('暂无跟进记录')
})

test('if two phones change the discounts of different member levels, both changes are kept', async () => {
  const address = '/pages/personal/pages/personal/memberSetting/memberSetting'
  // Both pages are loaded before either one saves, so the second still holds the old discount for
  // 铜牌会员 when its turn comes. If it sent that value along, the 8.8 would be lost.
  const [first, second] = [await open(address), await open(address)]
  const changeDiscount = async ({ page, field, tap }: typeof first, level: string, rate: string) => {
    await field(level).fill(rate)
    await tap('保存')
    await expectNotice(page, '设置成功')
  }
  await second.field('金牌会员').fill('7.5')
  await changeDiscount(first, '铜牌会员', '8.8')
  await changeDiscount(second, '金牌会员', '7.5')
  expect(site.db.get('select DiscountLevel1, DiscountLevel2, DiscountLevel3 from membersetting where StoreID = ?', store.StoreID))
    .toEqual({ DiscountLevel1: 8.8, DiscountLevel2: 9.5, DiscountLevel3: 7.5 })
  // After its own save the second page also takes over the other phone's change. The field is
  // polled because it may be filled a moment after the notice.
  await expect.poll(() => second.field('铜牌会员').inputValue()).toBe('8.8')
})
