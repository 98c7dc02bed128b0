import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import { rightsOfRole } from '#server/requests/roles.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const openForm = async (
  button: 1 | 3,
  { hover = 0, person = store.owner }: { hover?: number, person?: Parameters<typeof store.openPage>[1] } = {},
) => {
  return documentActions(await store.openPage(`/pages/index/billing/billing?hover=${hover}&saleButtonTag=${button}`, person))
}

test('a sale can contain products found by category and by initials, at the prices quoted to its customer', async () => {
  const drinks = await store.callApi<number>('POST', '/producttype', { ProductTypeName: '饮料', ParentID: 0 })
  const stock = { InitialStock: 100, Amount: 100 }
  await store.addGoods({ ProductName: '矿泉水 330ml', RetailPrice: 1.5, WholesalePrice: 1.2, ProductTypeID: drinks, ...stock })
  const rice = await store.addGoods({ ProductName: '东北大米', RetailPrice: 58, WholesalePrice: 55, ...stock })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '音乐盒礼品店', CustomerType: 0, Receivables: -400 })
  await store.callApi('POST', '/customer/offer', { ProductID: rice.ProductID, TargetID: CustomerID, WholesalePrice: 48 })

  const { page, screen, tap, expectText, row, expectPage } = await openForm(1)
  await tap(/^客户/)
  await screen.getByRole('searchbox').fill('yyh')
  // The customer has paid in advance. Only debts are bold, not credits.
  expect(await row('音乐盒礼品店').getByText('￥-400.00').evaluate(sum => getComputedStyle(sum).fontWeight)).toBe('400')
  await row('音乐盒礼品店').getByRole('button').tap()

  await tap('选择货品')
  await row('东北大米').waitFor()
  await tap('饮料')
  expect(await row('东北大米').count()).toBe(0)
  await row('矿泉水').getByRole('button', { name: '增加' }).tap()
  await row('矿泉水').getByRole('textbox', { name: '数量' }).fill('24')
  await page.reload()
  await expectText('￥36.00')

  await tap('全部类别')
  await screen.getByRole('searchbox').fill('dbdm')
  await row('东北大米').getByText('￥48.00').waitFor()
  await row('东北大米').getByRole('button', { name: '增加' }).tap()
  await expectText('￥84.00')
  await tap('购物车')
  const cart = page.getByRole('dialog', { name: '购物车' })
  await cart.getByRole('button', { name: '增加' }).last().tap()
  await cart.getByRole('button', { name: '选好了' }).tap()

  await expectPage('index/billing/billing')
  await expectText(/矿泉水 330ml/)
  await expectText(/24/)
  await expectText('￥132.00')
})

test('when the product picker of a sale is opened again, it shows the latest stock and prices, and new products', async () => {
  const stock = { InitialStock: 3, Amount: 3 }
  const [sprite, fanta] = [
    await store.addGoods({ ProductName: '雪碧', RetailPrice: 3, ...stock }),
    await store.addGoods({ ProductName: '芬达', RetailPrice: 3 }),
  ]
  await store.addGoods({ ProductName: '可乐', RetailPrice: 3, ...stock })
  const { tap, row } = await openForm(1)
  await tap('选择货品')
  await row('雪碧').waitFor()
  expect(await row('芬达').count()).toBe(0)
  await tap('返回')

  await store.sell(sprite, 3, 3)
  await store.callApi('POST', '/purchaseorder', {
    PurchaseOrder: { TotalPriceFinal: 20, Pay: 20, SettleAccountID: 1 },
    PurchaseOrderProducts: [{ ProductID: fanta.ProductID, Amount: 10, Price: 2, TotalPrice: 20, TotalPriceFinal: 20 }],
  })
  site.db.update('product', { RetailPrice: 3.5 }, { ProductID: fanta.ProductID })
  await store.addGoods({ ProductName: '酸梅汤', RetailPrice: 4, ...stock })
  await tap('选择货品')
  await row('芬达').getByText('￥3.50').waitFor()
  await row('酸梅汤').waitFor()
  expect([await row('雪碧').count(), await row('可乐').count()]).toEqual([0, 1])
})

test('an employee with the purchasing role can change a product\'s price and quantity in the picker, and add it again at another price', async () => {
  await store.addGoods({ ProductName: '一次性纸杯', PurchaseCost: 3.9, BarCode: '6901234567892' })
  const { page, screen, tap, expectText, row } = await openForm(1, {
    hover: 1,
    person: { ...store.signIn(store.addEmployee('小采', 3)), roleStr: rightsOfRole(3).join(',') },
  })
  const sheet = page.getByRole('dialog')
  const fillFields = async (typed: Record<string, string>) => {
    await sheet.waitFor({ state: 'hidden' })
    await row('一次性纸杯').getByRole('button', { name: '一次性纸杯', exact: true }).tap()
    for (const [name, text] of Object.entries(typed)) await sheet.getByLabel(name).fill(text)
    await sheet.getByRole('button', { name: '保存' }).tap()
  }
  const search = async (text: string) => {
    await screen.getByRole('searchbox').fill(text)
    await screen.getByRole('searchbox').press('Enter')
  }

  await tap('选择货品')
  await row('一次性纸杯').waitFor()
  // Enter adds a product to the cart only after a whole bar code, not after a part of a name.
  await search('纸杯')
  await search('6901234567892')
  await expectText('￥3.90')
  await row('一次性纸杯').getByRole('textbox', { name: '数量' }).fill('10')
  await fillFields({ 单价: '5.5' })
  await tap('选好了')
  await expectText('￥5.50 × 10')
  await tap('添加')
  await fillFields({ 金额: '50' })
  await expectText('￥50.00')
  await fillFields({ 数量: '2', 单价: '6' })
  await page.getByText('另加一行').tap()
  await expectText('￥62.00')
  await tap('选好了')
  await expectText('￥5.00 × 10')
  await expectText('￥6.00 × 2')
})

test('in the product picker, a quantity of 0 is refused, and an empty one keeps the last quantity', async () => {
  await store.addGoods({ ProductName: '粉笔', RetailPrice: 2, InitialStock: 9, Amount: 9 })
  const { page, tap, expectText, row, field } = await openForm(1)
  const sheet = page.getByRole('dialog')
  const fillField = async (name: string, text: string) => {
    if (!await sheet.isVisible()) await row('粉笔').getByRole('button', { name: '粉笔', exact: true }).tap()
    await sheet.getByLabel(name).fill(text)
    await sheet.getByRole('button', { name: '保存' }).tap()
  }
  await tap('选择货品')
  await fillField('数量', '0')
  await expectNotice(page, '数量请输入非零值')
  await fillField('数量', '3')
  await expectText('￥6.00')
  await sheet.waitFor({ state: 'hidden' })
  await fillField('数量', '0')
  await expectNotice(page, '数量请输入非零值')
  await fillField('数量', '')
  await sheet.waitFor({ state: 'hidden' })
  await fillField('备注', '白'.repeat(200))
  await sheet.waitFor({ state: 'hidden' })
  await tap('选好了')
  await expectText('￥2.00 × 3')

  // A discount rate of 0 makes the products free. If the field is left empty, the rate entered before comes back.
  await field('折扣率').fill('0')
  await expect.poll(() => field('折后应收').inputValue()).toBe('0.00')
  await field('折扣率').fill('50')
  await field('折扣率').fill('')
  await field('折后应收').focus()
  expect([await field('折扣率').inputValue(), await field('折后应收').inputValue()]).toEqual(['50.00', '3.00'])
})

test('a product that is added while the picker shows only frequently chosen products appears there afterwards', async () => {
  for (const hover of [0, 1]) {
    const ProductName = `新到的货${hover}`
    const { tap, expectPage, field, row } = await openForm(1, { hover })
    await tap('选择货品')
    await tap('常选货品')
    await tap('新增')
    await expectPage('goods/crud/add')
    await field('货品名称').fill(ProductName)
    await tap('保存')
    await expectPage('index/billing/selectGoods/selectGoods')
    await row(ProductName).waitFor()
  }
})

test('in the product picker, the categories stay visible while the list scrolls, and only the visible products are drawn', async () => {
  for (let number = 1; number <= 40; number++) await store.addGoods({ ProductName: `发夹${number}`, RetailPrice: 2, Amount: 9 })
  const { page, screen, tap } = await openForm(1)
  await tap('选择货品')
  const goods = screen.locator('.entry')
  await goods.first().waitFor()
  expect(await goods.count()).toBeLessThan(25)
  await goods.last().scrollIntoViewIfNeeded()
  await page.mouse.wheel(0, 2000)
  expect(await screen.getByRole('button', { name: '全部类别' }).evaluate(button => button.getBoundingClientRect().top)).toBeGreaterThan(0)
})

test('customers or suppliers with the same name are told apart by their mobile number or address; others show no number', async () => {
  for (const contact of [{ Mobile: '13900000031' }, { Address: '解放路 12 号' }]) {
    site.db.insert('customer', { StoreID: store.StoreID, Name: '吴芳', Created: '', ...contact })
    site.db.insert('supplier', { StoreID: store.StoreID, SupplierName: '吴芳', Created: '', ...contact })
  }
  await store.callApi('POST', '/customer', { Name: '李玲', Mobile: '13900000032' })
  for (const picker of [
    'index/billing/selectGuest/selectGuest',
    'index/billing/selectSupplier/selectSupplier',
    'index/billing/combo',
    'personal/pages/personal/quotation/quotation',
  ]) {
    const { row, screen } = phoneActions(await store.openPage(`/pages/${picker}`))
    await row('13900000031').getByText('吴芳').waitFor()
    await row('解放路 12 号').getByText('吴芳').waitFor()
    expect(await screen.getByText('13900000032').count(), picker).toBe(0)
  }
})

test('a receipt settles the sale selected in the list and the one linked from its own page, but no other', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '李记饭店', CustomerType: 0 })
  const salt = await store.addGoods({ ProductName: '食盐', RetailPrice: 3, InitialStock: 100, Amount: 100 })
  const saveDocument = (path: string, Amount: number, SalesOrderID?: number) => {
    const totals = { TotalPrice: 3 * Amount, TotalPriceFinal: 3 * Amount }
    return store.callApi<number>('POST', path, {
      SalesOrder: {
        CustomerID, CustomerName: '李记饭店', OrderDate: '2024-05-03 09:05:07',
        Count: Amount, Pay: 0, SettleAccountID: 1, SalesOrderID, ...totals,
      },
      SaleOrderProducts: [{ ProductID: salt.ProductID, ProductName: '食盐', Amount, Price: 3, ...totals }],
    })
  }
  const sell = (Amount: number) => saveDocument('/salesorderinfo', Amount)
  const [small, middle, large] = [await sell(1), await sell(10), await sell(20)]
  // Two pieces of the large sale are returned, which lowers its unpaid amount.
  await saveDocument('/salesreturnorderinfo', 2, large)
  const fetchDebt = async () => (await store.callApi<Customer>('GET', `/customer/${CustomerID}`)).Receivables

  const { page, screen, tap, expectText, chooseParty, expectPage } = await openForm(3)
  await chooseParty('李记饭店')
  await tap('添加关联销售单')
  await screen.getByRole('checkbox', { name: `XSD${middle}` }).check()
  await tap(new RegExp(`XSD${large}`))
  await expectText('￥60.00')
  await tap('确认关联')

  await expectPage('index/billing/billing')
  expect(await screen.getByRole('textbox', { name: '金额' }).inputValue()).toBe('84.00')
  // The selected sales must stay selected if the page opens again offline.
  await page.route('**/customerarrearage/**', route => route.abort())
  await tap('添加关联销售单')
  await tap('确认保存')
  await expectPage('index/billing/billing')
  expect(await screen.getByRole('textbox', { name: '金额' }).inputValue()).toBe('84.00')
  await page.unroute('**/customerarrearage/**')
  await tap('再记一笔')
  await expectNotice(page, '保存单据成功')
  expect(await fetchDebt()).toBe(3)

  await chooseParty('李记饭店')
  await tap('添加关联销售单')
  await screen.getByRole('checkbox', { name: `XSD${small}` }).waitFor()
  expect(await screen.getByRole('checkbox', { name: /^XSD/ }).count()).toBe(1)
})

test('a sale includes its extra fees and its express note, and the customer gets the text message that the note has shown', async () => {
  await store.callApi('POST', '/customer', { Name: '陈小姐', Mobile: '13912345678', CustomerType: 0 })
  await store.addGoods({ ProductName: '花瓶', RetailPrice: 80, InitialStock: 100, Amount: 100 })
  const { page, screen, tap, chooseParty, pickGoods, expectPage } = await openForm(1)
  const fill = (name: string, text: string) => screen.getByRole('textbox', { name }).fill(text)

  await chooseParty('陈小姐')
  await pickGoods('花瓶', '1')

  await tap(/^其他收入/)
  await fill('货运费', '10')
  await fill('包装费', '5.5')
  await tap('保存')
  await expectPage('index/billing/billing')

  await tap(/^快递单/)
  await fill('快递单号', 'SF123')
  await fill('快递公司', '顺丰')
  const message = await screen.getByText('【Vantrel】').textContent()
  await tap('保存并发送')
  await expectPage('index/billing/billing')
  let releaseSms = () => {}
  const smsReleased = new Promise<void>(done => { releaseSms = done })
  await page.route('**/sms/**', async route => {
    await smsReleased
    await route.continue()
  })
  await tap('确认保存')
  await page.getByText('正在发送短信').waitFor()
  expect(await screen.getByText('保存单据成功').count()).toBe(0)
  releaseSms()
  await expectNotice(page, '保存单据成功')
  await expectNotice(page, '短信已发送')
  expect(site.sms.at(-1)).toEqual({ To: '13912345678', Text: message })
  expect(message).toContain('陈小姐，您的快递已经寄出，发件人：晨光百货，承运人：顺丰，货运单号：SF123')
  expect(site.db.get('select Pay, SalesOtherIncome, ExpressID from salesorder order by OrderID desc'))
    .toEqual({ Pay: 95.5, SalesOtherIncome: 15.5, ExpressID: 'SF123' })
})

test.each([
  ['a sale', 'selectGoods/selectGoods?from=sales_sale&type=0'],
  ['a stock check', 'selectInventoryProduct/selectInventoryProduct'],
])('going back from the product picker of %s without any change doesn\'t ask for confirmation, even after a reload', async (_, picker) => {
  const line = {
    ProductID: 1, ProductName: '大米', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count: 2, price: 3,
    depositCount: 5, realCount: 4, cost: 2, Description: '', profitLossCount: '', profitLossPrice: '',
  }
  const { page, expectPage, button, expectText } = documentActions(
    await store.openPage('/pages/index/billing/billing', { ...store.owner, shoppingArr: [line] }),
  )
  await expectText('大米')
  await page.evaluate(hash => { location.hash = hash }, `#/pages/index/billing/${picker}`)
  await button('选好了').waitFor()
  await page.reload()
  await button('选好了').waitFor()
  await page.goBack()
  await expectPage('index/billing/billing')
})

test('the product picker can be closed with nothing selected while its products are still loading', async () => {
  const { page, tap, expectPage } = await openForm(1)
  await page.route('**/product/warehouse/list/page/**', () => {})
  await tap('选择货品')
  await expectPage('index/billing/selectGoods/selectGoods')
  await tap('选好了')
  await expectPage('index/billing/billing')
})

test('a product added from a sale\'s product picker appears in the picker, even if the page was reloaded in between', async () => {
  const { page, tap, expectPage, field, expectText } = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  await tap('选择货品')
  await tap('新增')
  await expectPage('goods/crud/add')
  await page.reload()
  await field('货品名称').fill('孔明灯')
  await tap('保存')
  await expectPage('index/billing/selectGoods/selectGoods')
  await expectText('孔明灯')
  await page.reload()
  await expectText('孔明灯')
})
