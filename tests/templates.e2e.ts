/*
 * Checks templates for sales and reservations from the first entry to the sale made from them:
 * prices, fees, lost replies, simultaneous edits and permissions. The tests share one store and
 * run in order, because they read sales by the numbers 1 and 2 and the last one opens a template
 * that an earlier one saved. Pages are opened through openWithPicker, which adds a way to choose
 * products to the usual phone actions, while callApi prepares data and reads back what the server
 * has stored.
 */
import { expect, test } from 'vitest'
import type { TemplateHeader } from '#model/template.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const store = createTestStore(await startTestSite())

const templatePages = '/pages/personal/pages/personal/templateManage'

/**
 * Takes the same arguments as store.openPage, so a test can also pass another person or browser
 * options.
 */
const openWithPicker = async (...opening: Parameters<typeof store.openPage>) => {
  const phone = phoneActions(await store.openPage(...opening))
  const { row, tap } = phone
  return {
    ...phone,
    pickGoods: async (counts: Record<string, string>) => {
      for (const [name, count] of Object.entries(counts)) {
        await row(name).getByRole('button', { name: '增加' }).tap()
        // fill replaces what the field contains, so the quantity is exactly count, whatever the
        // tap on 增加 has put there.
        await row(name).getByRole('textbox', { name: '数量' }).fill(count)
      }
      await tap('选好了')
    },
  }
}

/**
 * Opens a new phone at each call, so a form doesn't inherit the customer or products of an earlier
 * one.
 */
const openForm = () => openWithPicker('/pages/index/billing/billing?hover=0&saleButtonTag=1')

test('a sale can be saved as a template and used for another customer, with the prices quoted to them and the same extra fees', async () => {
  // The retail, wholesale and quoted prices of this product are all different (2.50, 2 and 1.85),
  // so the totals below reveal which one was used.
  const bun = await store.addGoods({ ProductName: '包子', RetailPrice: 2.5, WholesalePrice: 2, InitialStock: 100, Amount: 100 })
  await store.addGoods({ ProductName: '豆浆', RetailPrice: 3.3, WholesalePrice: 3, InitialStock: 100, Amount: 100 })
  await store.addGoods({ ProductName: '油条', RetailPrice: 1.99, WholesalePrice: 1.5, InitialStock: 100, Amount: 100 })
  const TargetID = await store.callApi<number>('POST', '/customer', { Name: '张记早点', CustomerType: 0 })
  await store.callApi('POST', '/customer', { Name: '李记批发', CustomerType: 1 })
  // The quote covers one product for one customer. The other two products have to keep their
  // retail prices for him.
  await store.callApi('POST', '/customer/offer', { ProductID: bun.ProductID, TargetID, WholesalePrice: 1.85 })

  const { page, screen, tap, expectText, pickGoods } = await openForm()
  await tap('存为模板')
  await expectNotice(page, '请先选择货品')
  await tap('选择货品')
  await pickGoods({ 包子: '20', 豆浆: '7', 油条: '3' })
  // No customer has been chosen, so retail prices apply: 20 × 2.50 + 7 × 3.30 + 3 × 1.99 = 50 +
  // 23.10 + 5.97.
  await expectText('总计金额￥79.07')
  await tap(/^其他收入/)
  await screen.getByRole('textbox', { name: '货运费' }).fill('10')
  await tap('保存')
  await tap('存为模板')
  const nameSheet = page.getByRole('dialog', { name: '存为模板' })
  await nameSheet.getByRole('button', { name: '保存' }).tap()
  await expectNotice(page, '请输入模板名称')
  await nameSheet.getByRole('textbox').fill('早市')
  await nameSheet.getByRole('button', { name: '保存' }).tap()
  await expectNotice(page, '保存成功')
  // The second tap comes while the sheet is closing, and must not save another template.
  await nameSheet.getByRole('button', { name: '保存' }).dispatchEvent('click')
  await nameSheet.waitFor({ state: 'hidden' })
  expect(await store.callApi('POST', '/model/sales/list', { PageSize: 20, Page: 1 })).toHaveLength(1)

  // Chooses the customer before the template, so the template's products have to be priced for
  // that customer and not as they were when it was saved.
  const chooseTemplate = async (customer: string) => {
    const sale = await openForm()
    await sale.tap(/^客户/)
    await sale.screen.locator('.entry', { hasText: customer }).getByRole('button').tap()
    await sale.tap('调用模板')
    await sale.tap(/^早市/)
    return sale
  }
  const wholesale = await chooseTemplate('李记批发')
  // Wholesale prices replace the retail ones from the saved form: 20 × 2 + 7 × 3 + 3 × 1.50 = 40 +
  // 21 + 4.50. The freight of 10 isn't part of this total.
  await wholesale.expectText('总计金额￥65.50')

  const next = await chooseTemplate('张记早点')
  // 20 × 1.85 + 7 × 3.30 + 3 × 1.99
  await next.expectText('总计金额￥66.07')
  // The suggested payment includes the freight from the template: 66.07 + 10.
  expect(await next.screen.getByRole('textbox', { name: '现金收入' }).inputValue()).toBe('76.07')
  await next.tap('确认保存')
  await expectNotice(next.page, '保存单据成功')
  // This is the first sale that gets saved in this database, hence the 1. toMatchObject ignores
  // further properties, but the list must have exactly three products.
  expect(await store.callApi('GET', '/salesorderinfo/1')).toMatchObject({
    SalesOrder: { CustomerName: '张记早点', TotalPriceFinal: 66.07, SalesOtherIncome: 10, Pay: 76.07 },
    SaleOrderProducts: [{ Price: 1.85, Amount: 20 }, { Price: 3.3 }, { Price: 1.99 }],
    SalesOtherIncomeExpend: { IncomeFreightCost: 10 },
  })
})

test('a template for sales can be created, edited and turned into a sale immediately, even if a reply gets lost', async () => {
  for (const [ProductName, RetailPrice] of [['大米', 30], ['菜油', 52.5], ['食盐', 2]] as const) {
    await store.addGoods({ ProductName, RetailPrice, InitialStock: 50, Amount: 50 })
  }
  const { page, screen, tap, confirm, expectText, pickGoods } = await openWithPicker(`${templatePages}/templateManage`)
  await tap('客户报价')
  await page.getByRole('dialog').getByText('销售出货').tap()
  await tap('添加销售模板')
  await tap('保存')
  await expectNotice(page, '请输入模板名称')
  // The spaces, the % and the & have a meaning in addresses, so the name shows whether it gets
  // through the app unchanged.
  await screen.getByPlaceholder('请输入模板名称').fill('食堂 50% & 每周')
  await tap('保存')
  await expectNotice(page, '请添加货品再保存')
  await tap('选择货品')
  await pickGoods({ 大米: '10', 菜油: '4' })
  await tap('其他收入')
  await screen.getByRole('textbox', { name: '货运费' }).fill('20')
  await screen.getByPlaceholder('输入备注').fill('送到后门')
  await tap('保存')
  await expectText('￥20.00')
  // A double tap must not save two templates.
  await screen.getByRole('button', { name: '保存' }).dblclick()
  await expectNotice(page, '保存成功')
  await expectText('食堂 50% & 每周')
  expect(await screen.getByRole('button', { name: /^食堂/ }).count()).toBe(1)

  await tap(/^食堂 50% & 每周/)
  // Removes the rice and adds it again with another quantity, which moves it behind the oil. The
  // saved sale below has to show this new order.
  await tap('删除 大米')
  await tap('添加')
  await pickGoods({ 大米: '5', 食盐: '3' })
  await tap(/^菜油/)
  await page.getByRole('dialog').getByRole('textbox', { name: '备注' }).fill('要新的')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).tap()
  // Drops the reply to the save that precedes the sale. The phone can't tell whether the template
  // was stored, so a second tap on 开单 has to work in both cases.
  await loseNextReply(page, '**/model/sales/*')
  await tap('开单')
  await confirm()
  await expectNotice(page, '网络异常')
  await tap('开单')
  await confirm()
  // 4 × 52.50 + 5 × 30 + 3 × 2
  await expectText('总计金额￥366.00')
  // The freight of 20 comes on top of the goods: 366 + 20.
  expect(await screen.getByRole('textbox', { name: '现金收入' }).inputValue()).toBe('386.00')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  // The second sale in this database, after the one from the previous test. The note on the oil
  // and the remark on the freight must both have travelled from the template to the sale.
  expect(await store.callApi('GET', '/salesorderinfo/2')).toMatchObject({
    SaleOrderProducts: [{ ProductName: '菜油', Amount: 4, Desc: '要新的' }, { ProductName: '大米', Amount: 5 }, { ProductName: '食盐', Amount: 3 }],
    SalesOtherIncomeExpend: { IncomeFreightCost: 20, IncomeDesc: '送到后门' },
  })
})

test('a template for reservations keeps quantities with four decimals, and the changes of two phones that edit it at the same time', async () => {
  await store.addGoods({ ProductName: '散装茶', RetailPrice: 100 })
  const { page, screen, tap, pickGoods } = await openWithPicker(`${templatePages}/ReserveTemplate/addReserveTemplate`)
  await screen.getByPlaceholder('请输入模板名称').fill('茶楼')
  await tap('选择货品')
  // Rounding to two or three decimals would turn this into 1.23 or 1.235, and the texts expected
  // below would not appear.
  await pickGoods({ 散装茶: '1.2346' })
  await tap('保存')
  await expectNotice(page, '保存成功')

  const [{ ID } = { ID: 0 }] = await store.callApi<TemplateHeader[]>('POST', '/model/order/list', { PageSize: 20, Page: 1 })
  const first = await openWithPicker(`${templatePages}/ReserveTemplate/editReserveTemplate?templateID=${ID}`)
  const second = await openWithPicker(`${templatePages}/ReserveTemplate/editReserveTemplate?templateID=${ID}`)
  // Both phones must have loaded the same state before either saves. Otherwise the second would
  // start from the first one's change, and there would be no conflict.
  for (const phone of [first, second]) await phone.expectText('数量：1.2346')
  await first.screen.getByPlaceholder('请输入模板名称').fill('茶楼二店')
  await first.tap('保存')
  await expectNotice(first.page, '修改成功')
  await second.tap(/^散装茶/)
  await second.page.getByRole('dialog').getByRole('textbox', { name: '数量' }).fill('2.5')
  await second.page.getByRole('dialog').getByRole('button', { name: '保存' }).tap()
  await second.tap('保存')
  // The save meets the newer template from the first phone, so the server's quantity is shown
  // again instead of the 2.5 that was entered.
  await second.expectText('数量：1.2346')
  await second.tap('填入我的修改')
  // Filling in the second phone's changes must touch only what was edited there, so the name from
  // the first phone stays.
  await expect.poll(() => second.screen.getByPlaceholder('请输入模板名称').inputValue()).toBe('茶楼二店')
  await second.tap('开单')
  await second.confirm()
  // 2.5 × 100, so the quantity from the second phone has been restored as well.
  await second.expectText('总计金额￥250.00')
})

test('an employee who may not sell can open a template, but can\'t turn it into a sale', async () => {
  // Takes a template that the tests above have saved. The default of 0 satisfies the type checker
  // in case the list is empty.
  const [{ ID } = { ID: 0 }] = await store.callApi<TemplateHeader[]>('POST', '/model/sales/list', { PageSize: 20, Page: 1 })
  const storekeeper = store.signIn(store.addEmployee('老周', 5))
  // signIn returns no isMaster or roleStr, so these two are added to what the phone has stored
  // about this employee.
  const { page, tap } = await openWithPicker(
    `${templatePages}/SalesTemplate/editSalesTemplate?templateID=${ID}`,
    { ...storekeeper, isMaster: false, roleStr: '16' },
  )
  await tap('开单')
  await expectNotice(page, '没有相关权限')
})
