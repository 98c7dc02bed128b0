/*
 * Follows one sales template from the form where it is saved to two customers for whom it is
 * called up. The goods and the fee come from the template, while the prices depend on the
 * customer, and the last sale is saved and read back from the server. Forms are opened with
 * openBill, whose actions work within the part of the page that top selects; dialogs and notices
 * are looked up on the whole page.
 */
import { expect, test } from 'vitest'
import { hears, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const store = openStore(await startRoad())

const openBill = async () => {
  const page = await store.phone('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const screen = page.locator(top)
  return {
    page,
    screen,
    // Playwright refuses to tap when a name matches several buttons, so the first match is taken.
    tap: (name: string | RegExp) => screen.getByRole('button', { name }).first().tap(),
    reads: (text: string) => screen.getByText(text).first().waitFor(),
  }
}

test('a sale is kept as a template and called up for a customer, at his prices and with its fees', async () => {
  // Three different prices for the same product make it visible in a total whether the retail
  // price, the wholesale price or the quote of 1.85 was applied.
  const bun = await store.addGoods({ ProductName: '包子', RetailPrice: 2.5, WholesalePrice: 2, InitialStock: 100, Amount: 100 })
  await store.addGoods({ ProductName: '豆浆', RetailPrice: 3.3, WholesalePrice: 3, InitialStock: 100, Amount: 100 })
  await store.addGoods({ ProductName: '油条', RetailPrice: 1.99, WholesalePrice: 1.5, InitialStock: 100, Amount: 100 })
  const TargetID = await store.ask<number>('POST', '/customer', { Name: '张记早点', CustomerType: 0 })
  await store.ask('POST', '/customer', { Name: '李记批发', CustomerType: 1 })
  await store.ask('POST', '/customer/offer', { ProductID: bun.ProductID, TargetID, WholesalePrice: 1.85 })

  const { page, screen, tap, reads } = await openBill()
  await tap('存为模板')
  await hears(page, '请先选择货品')
  await tap('选择货品')
  for (const [name, count] of [['包子', '20'], ['豆浆', '7'], ['油条', '3']] as const) {
    const row = screen.locator('.entry', { hasText: name })
    await row.getByRole('button', { name: '增加' }).tap()
    // Overwrites the quantity that the tap on 增加 has left, so the counts are exactly 20, 7 and 3.
    await row.getByRole('textbox', { name: '数量' }).fill(count)
  }
  await tap('选好了')
  // Retail prices, as no customer has been chosen: 50 + 23.10 + 5.97.
  await reads('总计金额￥79.07')
  await tap(/^其他收入/)
  await screen.getByRole('textbox', { name: '货运费' }).fill('10')
  await tap('保存')
  await tap('存为模板')
  const naming = page.getByRole('dialog', { name: '存为模板' })
  await naming.getByRole('button', { name: '保存' }).tap()
  await hears(page, '请输入模板名称')
  await naming.getByRole('textbox').fill('早市')
  await naming.getByRole('button', { name: '保存' }).tap()
  await hears(page, '保存成功')

  // Starts from an empty form and sets the customer first, so the prices can be worked out for him
  // when the template is filled in.
  const callUp = async (customer: string) => {
    const bill = await openBill()
    await bill.tap(/^客户/)
    await bill.screen.locator('.entry', { hasText: customer }).getByRole('button').tap()
    await bill.tap('调用模板')
    await bill.tap(/^早市/)
    return bill
  }
  const wholesale = await callUp('李记批发')
  // 20 × 2 + 7 × 3 + 3 × 1.50, so the retail prices from the saved form are not reused.
  await wholesale.reads('总计金额￥65.50')

  const next = await callUp('张记早点')
  // 20 × 1.85 + 7 × 3.30 + 3 × 1.99
  await next.reads('总计金额￥66.07')
  // The goods at 66.07 plus the freight of 10 that was saved with the template.
  expect(await next.screen.getByRole('textbox', { name: '现金收入' }).inputValue()).toBe('76.07')
  await next.tap('确认保存')
  await hears(next.page, '保存单据成功')
  // No sale was saved before this one, so its number is 1.
  expect(await store.ask('GET', '/salesorderinfo/1')).toMatchObject({
    SalesOrder: { CustomerName: '张记早点', TotalPriceFinal: 66.07, SalesOtherIncome: 10, Pay: 76.07 },
    SaleOrderProducts: [{ Price: 1.85, Amount: 20 }, { Price: 3.3 }, { Price: 1.99 }],
    SalesOtherIncomeExpend: { IncomeFreightCost: 10 },
  })
})
