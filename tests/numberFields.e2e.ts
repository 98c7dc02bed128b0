/*
 * Enters amounts into the app's pages as a user would, then checks the notices that appear and the
 * values that were stored, read through the API or by SQL. The tests share one site and one store,
 * started when the module loads, so records of an earlier test are still there in a later one. A
 * page is opened, filled in and saved, and a notice or a stored value is awaited before anything
 * is compared. The last test compares positions on the screen instead of amounts.
 */
import { expect, test } from 'vitest'
import type { OtherExpenditure, SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import type { Supplier } from '#model/supplier.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

/**
 * Adds `field` to the phone's actions. It takes the first text box whose name matches, so a loose
 * pattern such as `/./` means the first named text box of the screen.
 */
const open = async (address: string) => {
  const phone = phoneActions(await store.openPage(address))
  return { ...phone, field: (name: string | RegExp) => phone.screen.getByRole('textbox', { name }).first() }
}

test('a customer\'s credit stays negative while it is edited, and the balance of an account can be negative', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '张记小卖部', CustomerType: 1, Receivables: -20.5 })
  const customer = await open(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`)
  await customer.tap('编辑')
  const debt = customer.field(/^应收款/)
  await debt.focus()
  await customer.page.keyboard.press('End')
  // Takes one character off the end and must leave -20.5, so the 5 typed next makes -20.55. A
  // field that dropped the minus sign or rewrote the text during editing would fail here.
  await customer.page.keyboard.press('Backspace')
  expect(await debt.inputValue()).toBe('-20.5')
  await customer.page.keyboard.type('5')
  await customer.tap('保存')
  await customer.confirm()
  await expectNotice(customer.page, '编辑客户成功')
  expect(await store.callApi('GET', `/customer/${CustomerID}`)).toMatchObject({ Receivables: -20.55, InitalReceivables: -20.55 })

  const supplier = await open('/pages/index/supplier/crud/add')
  await supplier.field('供应商名称').fill('山里茶农')
  await supplier.field(/^应付款/).fill('123456789.12')
  await supplier.tap('保存')
  // No notice is awaited after this save, so the list is polled. Until the supplier exists,
  // `[0]?.Payables` is undefined and the poll goes on.
  await expect.poll(async () => (await store.callApi<Supplier[]>('GET', '/suppliers'))[0]?.Payables).toBe(123456789.12)

  const [cash] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
  const account = await open(`/pages/personal/pages/personal/account/add?status=edit&id=${cash?.SettleAccountID}`)
  await account.field('当前余额').focus()
  // Nothing clears the field first. The balance can only become exactly -50 if the typed text
  // replaces what the field held.
  await account.page.keyboard.type('-50')
  await account.tap('确认保存')
  await expectNotice(account.page, '编辑成功')
  expect((await store.callApi<SettleAccount[]>('GET', '/settleaccounts'))[0]?.Balance).toBe(-50)
})

test('number fields accept pasted amounts with separators and refuse other text; amounts that are too large are refused when they are saved', async () => {
  const goods = await open('/pages/goods/crud/add')
  await goods.field('货品名称').fill('空调')
  await goods.field('零售价').fill('12,850,000')
  // Names match by substring unless `exact` is set, so without it a longer label that contains 库存
  // would match too.
  await goods.screen.getByRole('textbox', { name: '库存', exact: true }).fill('1')
  // The refused text is dropped as a whole: the field ends up empty and doesn't keep the 12.
  await goods.field('批发价').fill('12a')
  await expectNotice(goods.page, '请输入正确的数字')
  expect(await goods.field('批发价').inputValue()).toBe('')
  // The field itself takes these 13 digits. The size is checked when the form is saved, so the
  // notice comes after the tap.
  await goods.field('批发价').fill('6901234567892')
  await goods.tap('保存')
  await expectNotice(goods.page, '“批发价”的数字太大，无法保存')
  // The form doesn't accept input while it is being saved. The test would type too early, so it waits for the end of that.
  await goods.page.locator('body.van-toast--unclickable').waitFor({ state: 'detached' })
  // The currency sign and the commas are removed and the decimal point stays, which gives
  // 12000000.5.
  await goods.field('批发价').fill('￥12,000,000.5')
  await goods.tap('保存')
  await expectNotice(goods.page, '添加成功')
  // Product 1 is the first one in this site's database, so no earlier test in the file may add
  // goods.
  const airConditioner = await store.callApi<Product>('GET', '/product/1')
  expect(airConditioner).toMatchObject({ RetailPrice: 12850000, WholesalePrice: 12000000.5 })

  const expense = await open('/pages/index/billing/billing?hover=3')
  // The limit counts digits before the decimal point: 12345678 has eight and is refused, while
  // 1234567.89 has seven and is saved.
  await expense.field(/./).fill('12345678')
  await expense.tap('再记一笔')
  await expectNotice(expense.page, '金额不能超过7位数')
  await expense.field(/./).fill('1234567.89')
  // Puts the page's date ten seconds ahead before the second tap. `setFixedTime` only sets what
  // `Date` returns, so the page's timers keep running.
  await expense.page.clock.setFixedTime(Date.now() + 10_000)
  await expense.tap('再记一笔')
  await expectNotice(expense.page, '新增支出单成功')
  expect(await store.callApi<OtherExpenditure>('GET', '/otherexpendituregetbyorderid/1')).toMatchObject({ Pay: 1234567.89 })

  const OrderID = await store.sell(airConditioner, 1, 12850000)
  const sale = await open(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`)
  await sale.tap('修改')
  // The limit is 100,000,000, so 350000000 is refused and the order stays open for editing. The
  // next amount, 12345678, is below it and becomes both the total and the paid amount.
  await sale.field('折后应收').fill('350000000')
  await sale.tap('确认保存')
  await expectNotice(sale.page, '折后应收大于或等于1亿，超出界限')
  await sale.field('折后应收').fill('12345678')
  await sale.tap('确认保存')
  await expectNotice(sale.page, '保存单据成功')
  expect((await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${OrderID}`)).SalesOrder)
    .toMatchObject({ TotalPriceFinal: 12345678, Pay: 12345678 })
})

test('an amount with too many decimals is shortened with a notice, and only the next tap saves it; a field for whole numbers refuses a fraction', async () => {
  // Reads the expenses in the order of their IDs, so a new one comes last. Comparing with `before`
  // keeps this test independent of expenses saved by earlier tests.
  const findExpenses = () => site.db.all<{ Pay: number }>('select Pay from otherexpenditure order by OrderID').map(({ Pay }) => Pay)
  const before = findExpenses()
  const { page, tap, field } = await open('/pages/index/billing/billing?hover=3')
  await field(/./).focus()
  await page.keyboard.type('12.345')
  await tap('再记一笔')
  // The first tap only shortens the text. The third decimal is cut off: 12.345 becomes 12.34,
  // which the user can see before the second tap saves it.
  await expectNotice(page, '最多2位小数')
  expect(await field(/./).inputValue()).toBe('12.34')
  await tap('再记一笔')
  await expectNotice(page, '新增支出单成功')
  expect(findExpenses()).toEqual([...before, 12.34])

  const findSetting = () => site.db.get('select PointPay from membersetting where StoreID = ?', store.StoreID)
  const points = await open('/pages/personal/pages/personal/memberSetting/memberSetting')
  await points.screen.getByRole('tab', { name: '积分设置' }).tap()
  await points.field('积分消费比例').focus()
  // Without its comma, this would be read as 5.
  await points.page.keyboard.type('0,05')
  await points.tap('保存')
  await expectNotice(points.page, '请输入整数')
  // The setting still has the value 2, so the refused text changed nothing in the database.
  expect(findSetting()).toEqual({ PointPay: 2 })

  const tea = await store.addGoods({ ProductName: '茶叶', RetailPrice: 5, InitialStock: 9, Amount: 9 })
  const OrderID = await store.sell(tea, 1, 5)
  const sale = await open(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`)
  const sheet = sale.page.getByRole('dialog')
  // Opens the editor of the tea line and types an amount with three decimals. It is called twice,
  // because cancelling closes the sheet.
  const typeAmount = async () => {
    await sale.tap(/^茶叶/)
    await sheet.getByRole('textbox', { name: '金额' }).focus()
    await sale.page.keyboard.type('4.555')
  }
  await sale.tap('修改')
  await typeAmount()
  // Cancelling must close the sheet at once, even though the amount in it has too many decimals.
  await sale.answerDialog('取消')
  await sheet.waitFor({ state: 'hidden' })
  await typeAmount()
  await sale.answerDialog('保存')
  await expectNotice(sale.page, '最多2位小数')
  // After the first 保存 the sheet stays open with the shortened amount. The second one accepts it
  // and closes the sheet, and the line shows 4.55, not 4.56.
  expect(await sheet.isVisible()).toBe(true)
  await sale.answerDialog('保存')
  await sheet.waitFor({ state: 'hidden' })
  await sale.expectText('4.55')
})

test('in Uyghur, a number is to the right of its unit, because Uyghur is read from right to left', async () => {
  const nuts = await store.addGoods({ ProductName: 'ياڭاق', Amount: 40 })
  await store.sell(nuts, 1, 1)
  for (const [address, unit] of [
    [`/pages/goods/crud/detail?id=${nuts.ProductID}`, '.stock bdi'],
    ['/pages/report/pages/report/saleCount/saleCount', 'dd small'],
  ] as const) {
    const { screen } = phoneActions(await store.openPage(address, { ...store.owner, Language: 'zh_UEY' }))
    const isNumberOnTheRight = await screen.locator(unit).first().evaluate(unitElement => {
      // The number before the unit may be a bare text node, which has no rectangle of its own, so
      // a range is put around it. Without a previous sibling the range stays empty and its left
      // edge is 0, so the comparison fails for a unit within the screen.
      const numberRange = document.createRange()
      if (unitElement.previousSibling) numberRange.selectNode(unitElement.previousSibling)
      return numberRange.getBoundingClientRect().left > unitElement.getBoundingClientRect().left
    })
    expect(isNumberOnTheRight, address).toBe(true)
  }
})
