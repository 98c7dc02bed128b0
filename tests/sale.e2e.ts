import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import { setCurrentBalance } from '#server/ledger/typedBalances.ts'
import { documentActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const openForm = async () => documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
const fetchCash = async () => (await store.callApi<SettleAccount[]>('GET', '/settleaccounts'))[0]?.Balance ?? NaN
const fetchStock = async ({ ProductID }: Product) => (await store.callApi<Product>('GET', `/product/${ProductID}`)).Amount

test('a sale with a discount changes stock and cash, and opens the print page', async () => {
  const apples = await store.addGoods({ ProductName: '苹果', RetailPrice: 12.5, InitialStock: 10, Amount: 10 })
  const before = await fetchCash()
  const { page, pickGoods, field, expectText, tap, expectPage } = await openForm()
  await pickGoods(apples.ProductName, '2')
  await expectText('总计金额￥25.00')
  await field('折扣率').fill('90')
  expect(await field('折后应收').inputValue()).toBe('22.50')
  await tap('打印')
  await expectPage('print/print')
  const printed = await page.evaluate(() => localStorage.getItem('vantrel.printOrderInfo'))
  expect(JSON.parse(printed ?? '')).toMatchObject({
    orderType: 'XSD', isReturn: '0',
    order: { TotalPrice: 25, TotalPriceFinal: 22.5, discountRate: 90 },
    products: [{ Amount: 2 }],
  })
  expect(await fetchStock(apples)).toBe(8)
  expect(await fetchCash()).toBe(before + 22.5)
})

test('a walk-in customer pays the extra fees together with the sale', async () => {
  const rice = await store.addGoods({ ProductName: '大米', RetailPrice: 99.9, InitialStock: 10, Amount: 10 })
  const before = await fetchCash()
  const { page, pickGoods, field, tap, expectPage } = await openForm()
  await pickGoods(rice.ProductName, '1')
  await tap(/^其他收入/)
  await field('货运费').fill('10')
  await field('包装费').pressSequentially('0.5')
  await field('包装费').press('Backspace')
  await field('包装费').press('7')
  await tap('保存')
  await expectPage('index/billing/billing')
  expect(await field('现金收入').inputValue()).toBe('110.60')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(await fetchCash()).toBe(before + 110.6)
})

test('the store\'s own costs of a sale don\'t lower the customer\'s debt, except in old sales where they were subtracted', async () => {
  const board = await store.addGoods({ ProductName: '石膏板', RetailPrice: 100, InitialStock: 10, Amount: 10 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老周装修' })
  const fetchDebt = async () => (await store.callApi<Customer>('GET', `/customer/${CustomerID}`)).Receivables
  const { screen, pickGoods, chooseParty, field, tap, expectPage, expectText } = await openForm()
  await chooseParty('老周装修')
  await pickGoods(board.ProductName, '1')
  await tap(/^其他支出/)
  await field('货运费').fill('30')
  await tap('保存')
  await expectPage('index/billing/billing')
  await field('现金收入').fill('0')
  await expectText('￥100.00')
  await tap('打印')
  await expectPage('print/print')
  await expectText(/本单欠款.*100\.00/)
  expect(await screen.getByText('其他支出').count()).toBe(0)
  expect(await fetchDebt()).toBe(100)

  const { SaleOrderID = 0 } = site.db.get<{ SaleOrderID: number }>(
    'select OrderID as SaleOrderID from salesorder where CustomerID = ?',
    CustomerID,
  ) ?? {}
  site.db.run('update salesorder set ExpendTakenOff = 30, OpenAmount = 70 where OrderID = ? and CustomerID = ?', SaleOrderID, CustomerID)
  const oldSale = documentActions(await store.openPage(`/pages/detail/sales/saleOrder/saleOrder?orderID=${SaleOrderID}`))
  await oldSale.tap('修改')
  await oldSale.expectText('￥70.00')
  await oldSale.field('备注').fill('送到工地')
  await oldSale.tap('确认保存')
  await expectNotice(oldSale.page, '保存单据成功')
  expect(await fetchDebt()).toBe(70)
})

test('a sale is refused for lack of stock or payment; once corrected, it is saved only once, even if the first reply gets lost', async () => {
  const salt = await store.addGoods({ ProductName: '食盐', RetailPrice: 3, InitialStock: 5, Amount: 5 })
  const { page, pickGoods, editLine, field, tap } = await openForm()
  await pickGoods(salt.ProductName, '6')
  await tap('确认保存')
  await page.getByText('【食盐】库存数量不足，当前库存为:5').waitFor()
  await page.getByRole('button', { name: '知道了' }).tap()

  await editLine('食盐', '数量', '4')
  await field('现金收入').fill('10')
  await tap('确认保存')
  await expectNotice(page, '零售客户不能欠款')
  await expect.poll(() => field('现金收入').evaluate(input => input === document.activeElement)).toBe(true)

  await field('现金收入').fill('12')
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await expectNotice(page, '单据可能已保存')
  expect(await field('现金收入').inputValue()).toBe('12.00')
  await page.goBack()
  await page.getByRole('dialog').filter({ hasText: '可能已保存' }).getByRole('button', { name: '取消' }).tap()
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(await fetchStock(salt)).toBe(1)
})

test('choosing a customer applies the price quoted to them; a price entered by hand survives a visit to another page and a reload', async () => {
  const oil = await store.addGoods({ ProductName: '食用油', RetailPrice: 60, WholesalePrice: 55, InitialStock: 10, Amount: 10 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '张记小卖部', CustomerType: 0 })
  await store.callApi('POST', '/customer/offer', { ProductID: oil.ProductID, TargetID: CustomerID, WholesalePrice: 48 })
  const { page, pickGoods, chooseParty, editLine, expectText, tap, expectPage } = await openForm()
  await pickGoods(oil.ProductName, '1')
  await expectText('总计金额￥60.00')
  await chooseParty('张记小卖部')
  await expectText('总计金额￥48.00')
  await editLine('食用油', '单价', '50')
  await tap(/^其他支出/)
  await expectPage('index/billing/selectOtherExpend/selectOtherExpend')
  await page.goBack()
  await expectPage('index/billing/billing')
  await page.reload()
  await expectText('总计金额￥50.00')
})

test('changing the quantity of a sale on credit doesn\'t make it paid; a product without a price gets one from the entered total', async () => {
  const [paint, tape] = [
    await store.addGoods({ ProductName: '油漆', RetailPrice: 100, Amount: 10, InitialStock: 10 }),
    await store.addGoods({ ProductName: '胶带', Amount: 10, InitialStock: 10 }),
  ]
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老李装修队' })
  const before = await fetchCash()
  const { page, pickGoods, chooseParty, editLine, field, tap } = await openForm()
  await chooseParty('老李装修队')
  await pickGoods(paint.ProductName, '1')
  await field('现金收入').fill('0')
  await editLine('油漆', '数量', '2')
  expect(await field('现金收入').inputValue()).toBe('0.00')
  await field('现金收入').fill('30')
  await field('折后应收').focus()
  await page.keyboard.type('195')
  await tap('再记一笔')
  await expectNotice(page, '保存单据成功')
  expect(await fetchCash()).toBe(before + 30)
  expect(await store.callApi('GET', `/customer/${CustomerID}`)).toMatchObject({ Receivables: 165 })

  await pickGoods(tape.ProductName, '4')
  await field('折后应收').fill('50')
  // On some phones a tap on a button leaves the focus in the field.
  await page.locator(topPage).getByRole('button', { name: '再记一笔' }).evaluate((button: HTMLElement) => { button.click() })
  await expectNotice(page, '保存单据成功')
  await expect.poll(fetchCash).toBe(before + 80)
  expect(site.db.get('select Price, TotalPrice from saleorderproduct where ProductID = ?', tape.ProductID))
    .toEqual({ Price: 12.5, TotalPrice: 50 })
})

test('adding products to a sale removes the discount that was entered before; the next sale keeps the customer and the account', async () => {
  const [pot, cup] = [
    await store.addGoods({ ProductName: '茶壶', RetailPrice: 100, Amount: 10 }),
    await store.addGoods({ ProductName: '茶杯', RetailPrice: 90, Amount: 10 }),
  ]
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '赵敏', MemberLevel: 3 })
  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'card', CustomerID, 0, 500)
  const { page, pickGoods, chooseParty, field, tap, expectPage } = await openForm()
  const footer = page.locator(`${topPage} .page-foot`)
  await pickGoods(pot.ProductName, '1')
  await field('折后应收').fill('99')
  await tap('添加')
  await page.locator(`${topPage} .entry`, { hasText: cup.ProductName }).getByRole('button', { name: '增加' }).tap()
  await tap('选好了')
  await expectNotice(page, '折扣率：100%')
  await footer.getByText('￥190.00').waitFor()
  await chooseParty('赵敏')
  await expectPage('index/billing/billing')
  await tap(/^账户/)
  await tap(/^微信/)
  await tap('再记一笔')
  await expectNotice(page, '保存单据成功')

  await pickGoods(cup.ProductName, '1')
  for (const name of ['赵敏', '微信']) await footer.getByRole('button', { name }).waitFor()
  await footer.getByRole('button', { name: /会员卡扣款.*81.00/ }).tap()
  await expect.poll(() => field('会员卡扣款').evaluate(input => input === document.activeElement)).toBe(true)
})

test('a sale shows the amount received at the bottom of its form, even if it is 0; a return shows the amount given back', async () => {
  const beans = await store.addGoods({ ProductName: '红豆', RetailPrice: 10, Amount: 10 })
  await store.callApi('POST', '/customer', { Name: '林记小馆' })
  const { page, screen, pickGoods, chooseParty, tap, expectPage } = await openForm()
  const expectAmountReceived = (sum: string) => page.locator(`${topPage} .page-foot`).getByRole('button', { name: new RegExp(`现金.*￥${sum}`) }).waitFor()
  await chooseParty('林记小馆')
  await expectPage('index/billing/billing')
  await pickGoods(beans.ProductName, '1')
  await expectAmountReceived('10.00')
  await screen.getByRole('switch', { name: '默认不收款' }).tap()
  await tap('再记一笔')
  await expectNotice(page, '保存单据成功')
  await pickGoods(beans.ProductName, '1')
  await expectAmountReceived('0.00')
  await chooseParty('零售客户')
  await expectAmountReceived('0.00')
  await tap('确认保存')
  await expectNotice(page, '零售客户不能欠款')
  await expect.poll(() => screen.getByRole('switch', { name: '默认不收款' }).evaluate(part =>
    part.getBoundingClientRect().bottom < innerHeight - 150)).toBe(true)

  const returnForm = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=2'))
  await returnForm.chooseParty('林记小馆')
  await returnForm.pickGoods(beans.ProductName, '1')
  await returnForm.screen.getByRole('button', { name: /现金.*￥10.00/ }).waitFor()
})

test('a sale that is dated a year ahead is saved only after confirmation', async () => {
  const soap = await store.addGoods({ ProductName: '肥皂', RetailPrice: 6, Amount: 10, InitialStock: 10 })
  const { page, pickGoods, tap, answerDialog, changeYear, expectDateQuestion } = await openForm()
  await pickGoods(soap.ProductName, '1')
  const day = await changeYear('ArrowDown')
  for (const choice of ['取消', '确定']) {
    expect(await fetchStock(soap)).toBe(10)
    await tap('确认保存')
    await expectDateQuestion(day)
    await answerDialog(choice)
  }
  await expectNotice(page, '保存单据成功')
  expect(await fetchStock(soap)).toBe(9)
})

test('a hand scanner adds products to a sale, whatever was tapped last, even while a dialog is open or the last sale is being saved', async () => {
  const [soap, wine] = [
    await store.addGoods({ ProductName: '香皂', BarCode: '6901111111111', RetailPrice: 5, Amount: 10, InitialStock: 10 }),
    await store.addGoods({ ProductName: '料酒', BarCode: '6902222222222', RetailPrice: 9, Amount: 10, InitialStock: 10 }),
  ]
  const { page, tap, expectText } = await openForm()
  // Presses all keys together, because a busy machine would otherwise be slower than a scanner.
  const scan = (code = '') => Promise.all([...code, 'Enter'].map(key => page.keyboard.press(key)))
  await tap('选择货品')
  await tap(`增加 ${soap.ProductName}`)
  await scan(wine.BarCode)
  await page.locator(topPage).getByText('￥14.00').waitFor()
  await page.locator(topPage).getByRole('textbox', { name: '数量' }).fill('2')
  await scan(soap.BarCode)
  await page.locator(topPage).getByText('￥28.00').waitFor()
  await tap('选好了')
  await expectText('总计金额￥28.00')
  await scan(wine.BarCode)
  await scan(soap.BarCode)
  await expectText('总计金额￥42.00')
  // A scan while a question is open doesn't answer it. The product is added afterwards.
  await page.goBack()
  const cancelButton = page.getByRole('dialog').getByRole('button', { name: '取消' })
  await cancelButton.waitFor()
  await scan(wine.BarCode)
  await cancelButton.tap()
  await expectText('总计金额￥51.00')
  // A product that is scanned while a sale is being saved belongs to the next sale.
  let releaseSaving = () => {}
  const savingReleased = new Promise<void>(done => { releaseSaving = done })
  await page.route('**/salesorderinfo/*', async route => {
    await savingReleased
    await route.continue()
  })
  await tap('再记一笔')
  await page.getByText('保存中').waitFor()
  const requestedUrls: string[] = []
  page.on('request', request => requestedUrls.push(request.url()))
  await scan(soap.BarCode)
  await page.evaluate(() => new Promise(requestAnimationFrame))
  expect(requestedUrls).toEqual([])
  releaseSaving()
  await expectText('总计金额￥5.00')
})
