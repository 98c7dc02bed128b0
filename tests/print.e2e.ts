/*
 * Drives the app's print pages in a browser and checks what comes out on paper. Tests that print
 * go through `openPrint`, which puts a simulated Bluetooth printer into the page and selects it;
 * `readPaper` then turns the bytes that this printer recorded into lines of text, which are
 * compared with the expected slip. One site and one store serve the whole run, so a template or
 * sale saved by one test can still be there for the next.
 */
import type { BrowserContextOptions } from 'playwright-core'
import { expect, test } from 'vitest'
import { ReceiptField, defaultReceipt, type ReceiptTemplate } from '#model/print.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { simulatePrinter } from './printer/simulatePrinter.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

/**
 * The product name is wider than its column on 58 mm paper, so the slip also shows how a cell
 * wraps: five letters of two columns each, then the rest on the next line.
 */
const sale: PrintOrderInfo = {
  orderType: 'XSD',
  isReturn: '0',
  order: {
    OrderID: 7, OrderDate: '2026-12-24 09:03:07', CustomerID: 1, CustomerName: '零售客户',
    Count: 2, TotalPrice: 70, TotalPriceFinal: 70, Pay: 70, SettleAccountID: 1, Desc: '',
  },
  products: [{ ProductID: 1, ProductName: '东北长粒香大米', ProductPic: '', UnitID: 1, Amount: 2, Price: 35, TotalPrice: 70 }],
}

/** Opens the print page with a simulated printer nearby, and selects that printer. */
const openPrint = async (printOrderInfo: PrintOrderInfo, options?: BrowserContextOptions) => {
  const page = await store.openPage('/pages/print/print', { ...store.owner, printOrderInfo }, options)
  const printer = await simulatePrinter(page, { canSearch: true, deviceNames: ['Watch', 'BlueTooth Printer'] })
  // The simulation only starts with the next load of the page, so without this reload the app
  // would find no printer.
  await page.reload()
  const button = (name: string) => page.locator(topPage).getByRole('button', { name, exact: true })
  const dialog = page.getByRole('dialog')
  // No printer is selected yet, so this tap leads to the choice of a device instead of printing.
  await button('打印').tap()
  await dialog.getByRole('button', { name: '选择' }).tap()
  await button('BlueTooth Printer').tap()
  await page.locator(`${topPage}[data-route="pages/print/print"]`).getByText('BlueTooth Printer').waitFor()
  return { page, printer, button, dialog }
}

test('if the printer is turned off during the second copy, the app says so, and then prints only this copy again', async () => {
  const Template = JSON.stringify({
    printContent: defaultReceipt.printContent.map((entry, index) => ({ ...entry, selected: index === ReceiptField.unit })),
    printFoot: '谢谢',
  })
  // The row must exist before the page opens, because the page is expected to print with it. Only
  // the unit is selected, hence `2个` on the slip below.
  site.db.insert('printtemplate', { StoreID: store.StoreID, PrintType: 'SaleOrder', Template, Created: 0 })
  const { page, printer, button, dialog } = await openPrint(sale)
  // The shop name begins a copy and the footer ends it, so counting them tells how many copies
  // were begun and how many were finished. Both can be centred with spaces, which the trim
  // removes.
  const countLines = async (line: string) => (await printer.readPaper()).lines.filter(printed => printed.trim() === line).length
  await button('增加').tap()
  await button('打印').tap()
  // The second shop name shows that the second copy has begun. Turning the printer off right then
  // leaves two heads but only one footer.
  await expect.poll(() => countLines('晨光百货'), { timeout: 10_000 }).toBe(2)
  await printer.setState('off')
  await dialog.getByText('打印中断').waitFor()
  await dialog.getByRole('button', { name: '确定' }).tap()
  expect(await countLines('谢谢')).toBe(1)

  await printer.setState('ready')
  await button('打印').tap()
  await expectNotice(page, '打印成功')
  // One footer is from the first run and one from the repeat. If both copies were printed again,
  // there would be three.
  expect(await countLines('谢谢')).toBe(2)
  const { lines, mistakes } = await printer.readPaper()
  expect(mistakes).toEqual([])
  // The paper is 384 dots wide and a column takes 12, which makes 32 columns. The shop name fills
  // 8 of them, so (32 - 8) / 2 = 12 spaces come before it.
  expect(lines.slice(0, 16)).toEqual([
    '',
    '            晨光百货',
    '             销售单',
    '客户：零售客户',
    '单号：XSD7',
    '日期：2026-12-24 09:03:07',
    '操作员：王店长',
    '',
    '--------------------------------',
    '商品       数量   单价   金额',
    '东北长粒香 2个    35     70',
    '大米',
    '--------------------------------',
    '总计        2       70.00',
    '',
    '--------------------------------',
  ])
  let lastTime = -Infinity
  let burstLength = 0
  const burstLengths = (await printer.writes()).map(({ at, bytes }) => {
    // A pause of more than 99 ms starts a new burst. Writes of 20 bytes at 0, 10, 20 and 130 ms
    // give the lengths 20, 40, 60 and 20. The initial `-Infinity` makes the first write start a
    // burst too.
    burstLength = (at - lastTime > 99 ? 0 : burstLength) + bytes.length
    lastTime = at
    return burstLength
  })
  expect(Math.max(...burstLengths)).toBeLessThanOrEqual(80)
})

test('a template edited on an iPhone is used for the next print slip', async () => {
  const { page, printer, button } = await openPrint(
    { ...sale, orderType: 'JHD' },
    { userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)' },
  )
  await button('设置').tap()
  await page.locator(topPage).getByRole('radio', { name: '80mm' }).tap()
  await page.locator(topPage).getByRole('checkbox', { name: '折扣率' }).tap()
  // A footer of nothing but a space must be refused like an empty one.
  await page.locator(topPage).getByRole('textbox', { name: '页脚' }).fill(' ')
  await button('保存').tap()
  await expectNotice(page, '页脚不能为空')
  await page.locator(topPage).getByRole('textbox', { name: '页脚' }).fill('合作愉快')
  await button('保存').tap()
  await page.locator(`${topPage}[data-route="pages/print/print"]`).getByText('合作愉快').waitFor()
  // This purchase has no debt, so its slip shows none. The saved template must keep these fields for slips with a debt.
  const { Template } = site.db.get<{ Template: string }>("select Template from printtemplate where PrintType = 'PurchaseOrder'")
    ?? { Template: '{}' }
  const { printContent }: ReceiptTemplate = JSON.parse(Template)
  // The tap above has cleared the discount rate, so it is stored as 0, while the two debt fields
  // stay at 1.
  expect(
    [ReceiptField.discountRate, ReceiptField.debt, ReceiptField.totalDebt].map(field => printContent[field]?.selected),
  ).toEqual([0, 1, 1])
  await button('打印').tap()
  await expectNotice(page, '打印成功')
  const { lines } = await printer.readPaper(80)
  // 80 mm paper has 576 / 12 = 48 columns, so a full rule proves that the new width is used.
  expect(lines).toContain('-'.repeat(48))
  expect(lines.join()).not.toContain('折扣率')
  expect(lines.filter(Boolean).at(-1)?.trim()).toBe('合作愉快')
})

test('if the print settings can\'t be loaded, their page doesn\'t open, so that the defaults can\'t replace them', async () => {
  const page = await store.openPage('/pages/print/print', { ...store.owner, printOrderInfo: sale })
  const settings = page.locator(topPage).getByRole('button', { name: '设置' })
  await page.route('**/print/template/**', call => call.abort())
  await page.reload()
  await settings.tap()
  await expectNotice(page, '网络异常')
  // There is no reload after this, so the second tap must request the template again by itself.
  await page.unroute('**/print/template/**')
  await settings.tap()
  await page.locator(`${topPage}[data-route="pages/print/printSetting"]`).waitFor()
})

test('a Uyghur name is printed in Latin letters, and a character that printers don\'t have as a question mark; the preview shows the same', async () => {
  // An accent at the beginning of a line must not join the sign for the line break before it.
  const order = { ...sale.order, CustomerName: 'ئالىم 🍎', Desc: '加急\n\u0303' }
  const { page, printer, button } = await openPrint({ ...sale, order })
  await page.locator(topPage).getByText('“?”处的文字无法打印').waitFor()
  await page.locator(topPage).getByText('alim ?', { exact: true }).waitFor()
  await button('打印').tap()
  await expectNotice(page, '打印成功')
  expect((await printer.readPaper()).lines).toContain('客户：alim ?')
})

test('in the preview of a print slip, long amounts in a large font still fit side by side', async () => {
  const products = sale.products.map(line => ({ ...line, Price: 12_345_678.5, TotalPrice: 24_691_357 }))
  const page = await store.openPage(
    '/pages/print/print',
    { ...store.owner, Language: 'en_US', printOrderInfo: { ...sale, products } },
    { viewport: { width: 360, height: 740 } },
  )
  await page.evaluate(() => { document.documentElement.style.fontSize = '200%' })
  const table = page.locator(topPage).getByRole('table')
  await table.getByText('357.00').waitFor()
  // A cell overflows when its content is wider than its box. The count is polled because the
  // layout can still be settling after the font change.
  await expect.poll(() => table.locator('tbody td').evaluateAll(cells =>
    cells.filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth).length)).toBe(0)
  expect(await page.locator(`${topPage} main`).evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0)
})

test('two tabs that print different sales each keep their own sale, even after a reload', async () => {
  const goods = await store.addGoods({ ProductName: '花生油', Amount: 9 })
  const sales = [await store.sell(goods, 1, 60), await store.sell(goods, 2, 60)]
    .map(id => ({ id, url: `/pages/detail/sales/saleOrder/saleOrder?orderID=${id}` }))
  const page = await store.openPage(sales[0]?.url ?? '')
  const tabs = [page, await page.context().newPage()]
  await tabs[1]?.goto(`${site.url}/#${sales[1]?.url}`)
  const expectSale = (tab: number) => tabs[tab]?.locator(`${topPage}[data-route="pages/print/print"]`).getByText(`XSD${sales[tab]?.id}`).waitFor()
  // The second tab opens its print page last. If the tabs kept the sale in shared storage, the
  // reload of the first tab would now show the wrong one.
  for (const tab of tabs.keys()) {
    await tabs[tab]?.locator(topPage).getByRole('button', { name: '打印' }).tap()
    await expectSale(tab)
  }
  await page.reload()
  await expectSale(0)
})
