/*
 * Checks how typed and pasted numbers are read in Chinese, English and Vietnamese, where the same
 * text can mean different amounts. Pages are opened with the owner's session and a language,
 * labels are translated with the app's own language maps, and the stored values are then read by
 * SQL or through the API. The tests share one site and store, and the language cases run at the
 * same time, so their goods have names that contain the language. The last test also expects the
 * first expense and the first purchase in the database to be its own.
 */
import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { languageMap as english } from '#src/static/lang/en_US.ts'
import { languageMap as vietnamese } from '#src/static/lang/vi_VN.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

/**
 * Chinese has no map here because the labels in the tests are Chinese already. The translator
 * returns a text unchanged if its language has no map or the map has no translation.
 */
const packs: Partial<Record<string, Partial<Record<string, string>>>> = { en_US: english, vi_VN: vietnamese }
const createTranslator = (Language: string) => (text: string) => packs[Language]?.[text] || text
/**
 * Formatted numbers can have no-break spaces between groups of digits. They become plain spaces,
 * so that expected texts such as '1 250 000' can be written normally.
 */
const withPlainSpaces = (text: string) => text.replaceAll('\u00A0', ' ')

/**
 * Returns undefined until a product with this name is stored, so it can be polled right after the
 * tap on save.
 */
const fetchProduct = (ProductName: string) => {
  const { ProductID } = site.db.get<{ ProductID: number }>('select ProductID from product where ProductName = ?', ProductName) ?? {}
  return ProductID && store.callApi<Product>('GET', `/product/${ProductID}`)
}

/** The texts entered as price and as quantity, then the price and the stock that must be saved. */
type Case = [price: string, quantity: string, RetailPrice: number, Amount: number]
/**
 * These read the same in all three languages. A comma before three digits separates thousands in a
 * price (35,000) but decimals in a quantity (2,375 is 2.375). A leading zero or four digits after
 * the comma mean decimals, a repeated separator means thousands, and of two different separators
 * the last one is the decimal sign.
 */
const commonCases: Case[] = [
  ['35,000', '2,375', 35_000, 2.375],
  ['0,125', '1,250', 0.125, 1.25],
  ['12,3456', '12,5', 12.3456, 12.5],
  ['1,250,000', '1.250.000', 1_250_000, 1_250_000],
  ['1.234,50', '1 250', 1234.5, 1250],
]
/**
 * A point before three digits is a decimal point in Chinese and English, so this is 35 and 1.25.
 * In Vietnamese the same texts are 35,000 and 1250, but 0.125 stays a fraction there because of
 * its leading zero.
 */
const pointCases: Case[] = [['35.000', '1.250', 35, 1.25]]

test.concurrent.for<[string, Case[], shown: string]>([
  ['zh_CN', [...commonCases, ...pointCases], '1250000'],
  ['en_US', [...commonCases, ...pointCases], '1 250 000'],
  ['vi_VN', [...commonCases, ['35.000', '1.250', 35_000, 1250], ['1.250.000', '0.125', 1_250_000, 0.125]], '1 250 000'],
])('with the app in %s, typed and pasted numbers are read as people write them there, and stay unchanged while they are typed', { timeout: 120_000 }, async (
  [Language, cases, formattedMillion], { expect },
) => {
  const translate = createTranslator(Language)
  const { page, screen, tap, field, expectPage } = phoneActions(await store.openPage('/pages/index/index', { ...store.owner, Language }))
  // Locators look for their element when they are used, so these can be created before the page
  // with the fields is open, and they work again in each round.
  const [price, stock] = [translate('零售价'), translate('库存')].map(name => screen.getByRole('textbox', { name, exact: true }))
  if (!price || !stock) throw new Error('no fields')
  // `type` sends key events for each character, while `insertText` delivers the whole text in one
  // input event, as pasting does.
  const inputMethods = { typed: (text: string) => page.keyboard.type(text), pasted: (text: string) => page.keyboard.insertText(text) }
  for (const [method, enterText] of Object.entries(inputMethods)) {
    for (const [money, quantity, RetailPrice, Amount] of cases) {
      // Each round starts from the index page. From the second round on, this also waits until the
      // app has left the form that was just saved.
      await expectPage('index/index')
      await page.evaluate(() => { location.hash = '#/pages/goods/crud/add' })
      // The name is the key by which `fetchProduct` finds the row, so it differs for each
      // language, input method and price.
      const ProductName = `${Language} ${method} ${money}`
      await field(translate('货品名称')).fill(ProductName)
      for (const [field, text] of [[price, money], [stock, quantity]] as const) {
        await field.focus()
        await enterText(text)
        // The text must still be as entered while the field has the focus. Separators added or
        // removed at this point would disturb typing.
        expect(await field.inputValue()).toBe(text)
      }
      // Moves the focus out of the stock field, which then shows its number formatted. A stock of
      // 1,250,000 is compared with the language's own format, and 0.125 in the Vietnamese case
      // must be shown as 0,125.
      await price.focus()
      if (RetailPrice === 1_250_000) {
        expect(withPlainSpaces(await stock.inputValue()))
          .toBe(Amount === RetailPrice ? formattedMillion : String(Amount).replace('.', Language === 'vi_VN' ? ',' : '.'))
      }
      await tap(translate('保存'))
      await expect.poll(() => fetchProduct(ProductName)).toMatchObject({ RetailPrice, Amount })
    }
  }
})

test.concurrent.for([
  {
    Language: 'zh_CN', typed: ['35,000', '1,250', '99,5', '43,000'],
    discounted: '43531.25', sold: { Price: 35_000, Amount: 1.25 }, TotalPriceFinal: 43_000,
  },
  {
    Language: 'en_US', typed: ['35,000', '1,250', '99,5', '43,000'],
    discounted: '43 531.25', sold: { Price: 35_000, Amount: 1.25 }, TotalPriceFinal: 43_000,
  },
  {
    Language: 'vi_VN', typed: ['35.000', '1.250', '99,5', '43.000.000'],
    discounted: '43 531 250', sold: { Price: 35_000, Amount: 1250 }, TotalPriceFinal: 43_000_000,
  },
])('with the app in $Language, the numbers typed into a sale are saved as people write them there', { timeout: 120_000 }, async (
  { Language, typed: [price = '', count = '', rate = '', finalAmount = ''], discounted, sold, TotalPriceFinal }, { expect },
) => {
  const translate = createTranslator(Language)
  // The retail price differs from the typed 35,000, so the saved price shows that the typed one
  // was used. The stock of 5000 is enough for the largest quantity, 1250.
  const { ProductID, ProductName } = await store.addGoods({
    ProductName: `Mango ${Language}`, RetailPrice: 30_000, Amount: 5000, InitialStock: 5000,
  })
  const { page, screen, tap, field } = phoneActions(await store.openPage('/pages/index/billing/billing?hover=0', { ...store.owner, Language }))
  await tap(translate('选择货品'))
  await screen.locator('.entry', { hasText: ProductName }).getByRole('button', { name: translate('增加') }).tap()
  await tap(translate('选好了'))
  await tap(new RegExp(`^${ProductName}`))
  const editor = page.getByRole('dialog', { name: ProductName })
  for (const [name, text] of [['单价', price], ['数量', count]] as const) {
    await editor.getByRole('textbox', { name: translate(name) }).focus()
    await page.keyboard.type(text)
  }
  await editor.getByRole('button', { name: translate('保存') }).tap()
  await field(translate('折扣率')).focus()
  await page.keyboard.type(rate)
  // The rate is a percentage: 35,000 × 1.25 is 43,750, and 99.5% of that is 43,531.25. In
  // Vietnamese the quantity is 1250, so the total is 43,531,250. It is checked before the typed
  // final amount replaces it.
  await expect.poll(async () => withPlainSpaces(await field(translate('折后应收')).inputValue())).toBe(discounted)
  await field(translate('折后应收')).focus()
  await page.keyboard.type(finalAmount)
  await tap(translate('确认保存'))
  // Finds the order through its product, which only this language's case sells. The result is
  // undefined until the order is stored.
  const findOrderID = () => site.db.get<{ OrderID: number }>('select OrderID from saleorderproduct where ProductID = ?', ProductID)?.OrderID
  await expect.poll(findOrderID).toBeDefined()
  expect(await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${findOrderID()}`))
    .toMatchObject({ SalesOrder: { TotalPriceFinal, Pay: TotalPriceFinal }, SaleOrderProducts: [sold] })
})

test('in Vietnamese, editing the decimals of a price doesn\'t turn them into thousands', async () => {
  const Language = 'vi_VN'
  const { ProductID } = await store.addGoods({ ProductName: 'Gạo', RetailPrice: 33333.3333, WholesalePrice: 33333.3333 })
  const { page, field, tap } = phoneActions(await store.openPage(`/pages/goods/crud/detail?id=${ProductID}`, { ...store.owner, Language }))
  const translate = createTranslator(Language)
  await tap(translate('编辑'))
  // This field gets the focus and loses it again without an edit. It must keep all four decimals
  // of 33333.3333, even if it shows fewer.
  await field(translate('批发价')).focus()
  await field(translate('零售价')).focus()
  await page.keyboard.press('End')
  // Removes the last digit shown. The price must become 33333.3: if the decimal comma were read as
  // a thousands separator, the amount would be many times larger.
  await page.keyboard.press('Backspace')
  await tap(translate('保存'))
  await expect.poll(() => store.callApi('GET', `/product/${ProductID}`)).toMatchObject({ RetailPrice: 33333.3, WholesalePrice: 33333.3333 })
})

test('in Vietnamese, an expense and a purchase of more than 10 million can be saved, and a phone in Chinese can still edit them', async () => {
  const Language = 'vi_VN'
  const translate = createTranslator(Language)
  const { ProductName } = await store.addGoods({ ProductName: 'Điện thoại', PurchaseCost: 11_355_000 })
  // Reads the newest row of each table, the expense first and the purchase second. The expected
  // arrays depend on this order.
  const findLastPayments = () => ['otherexpenditure', 'purchaseorder'].map(table =>
    site.db.get(`select Pay, Desc from ${table} order by OrderID desc limit 1`))

  const expense = phoneActions(await store.openPage('/pages/index/billing/billing?hover=3', { ...store.owner, Language }))
  await expense.screen.getByRole('textbox').first().fill('12.000.000')
  await expense.tap(translate('再记一笔'))
  await expectNotice(expense.page, translate('新增支出单成功'))

  const purchase = phoneActions(await store.openPage('/pages/index/billing/billing?hover=1&purchaseButtonTag=1', { ...store.owner, Language }))
  await purchase.tap(translate('选择货品'))
  await purchase.row(ProductName).getByRole('button', { name: translate('增加') }).tap()
  // Ten phones at 11,355,000 make 113,550,000, which is above the 10 million of the test's title.
  await purchase.row(ProductName).getByRole('textbox', { name: translate('数量') }).fill('10')
  await purchase.tap(translate('选好了'))
  await purchase.tap(translate('再记一笔'))
  await expectNotice(purchase.page, translate('保存单据成功'))
  expect(findLastPayments()).toEqual([{ Pay: 12_000_000, Desc: '' }, { Pay: 113_550_000, Desc: '' }])

  for (const [address, notice] of [
    ['funds/expense/expense?id=1&type=ZCD', '支出单修改成功'],
    ['purchases/purchaseOrder/purchaseOrder?orderID=1', '保存单据成功'],
  ] as const) {
    // No session is passed here, so the page opens with the store's default one, and the labels
    // are used in Chinese without translation.
    const { page, tap, type } = phoneActions(await store.openPage(`/pages/detail/${address}`))
    await tap('修改')
    await type('备注(最多200字)', '给房东')
    await tap('确认保存')
    await expectNotice(page, notice)
  }
  // Only the remarks have changed. The large amounts must pass through the Chinese form unaltered.
  expect(findLastPayments()).toEqual([{ Pay: 12_000_000, Desc: '给房东' }, { Pay: 113_550_000, Desc: '给房东' }])
})
