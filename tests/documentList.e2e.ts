import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { Right } from '#model/rights.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'
import { languageMap as english } from '#src/static/lang/en_US.ts'
import { languageMap as vietnamese } from '#src/static/lang/vi_VN.ts'
import { expectNotice, tapWithRetry, freezeAllClocks, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const rice = await store.addGoods({ ProductName: '大米', RetailPrice: 1, Amount: 10_000 })

const sell = (amount: number, day: string, OperatorID = store.owner.userId) =>
  store.sell(rice, amount, 1, { OperatorID, OrderDate: `${day} 09:00:00` })

/** Opens the list of documents on a phone whose clock shows noon of `today`. */
const open = async (today: string, person: Partial<StorageKeys> = store.owner) => {
  const page = await store.openPage('/pages/login/userProtocol/userProtocol', person)
  await page.locator(topPage).waitFor()
  await freezeAllClocks(page, `${today}T12:00:00`)
  await page.evaluate(() => { location.hash = '#/pages/detail/detail' })
  const screen = page.locator(topPage)
  return {
    page,
    screen,
    tap: (name: string) => tapWithRetry(screen.getByRole('button', { name }).first()),
    row: (number: number) => screen.getByRole('button', { name: new RegExp(`XSD${number}\\b`) }),
    expectText: (text: string) => screen.getByText(text, { exact: true }).first().waitFor(),
    tab: (name: string) => screen.getByRole('tab', { name, exact: true }).last().tap(),
    readScrollTop: () => screen.locator('main').evaluate(body => body.scrollTop),
  }
}

test('after a sale was corrected or deleted, the list shows the new sums of its day and in total, and keeps its scroll position', async () => {
  const older = Array.from({ length: 8 }, () => sell(1, '2024-05-01'))
  await Promise.all(older)
  await sell(30, '2024-05-14')
  await sell(80, '2024-05-15')
  const small = await sell(45, '2024-05-15')
  const { page, screen, row, expectText, readScrollTop } = await open('2024-05-15')
  for (const text of ['2笔 ￥125.00', '1笔 ￥30.00', '￥163.00']) await expectText(text)

  await screen.locator('main').evaluate(body => { body.scrollTop = 90 })
  // While the page still slides in, Playwright would scroll the row.
  await row(small).tap({ scroll: 'none' })
  const view = page.locator(`${topPage}[data-route="pages/detail/sales/saleOrder/saleOrder"]`)
  await view.getByRole('button', { name: '修改' }).tap()
  await view.getByRole('textbox', { name: '折后应收' }).fill('50')
  await view.getByRole('button', { name: '确认保存' }).tap()
  await expectNotice(page, '保存单据成功')
  for (const text of ['2笔 ￥130.00', '￥168.00', '￥50.00']) await expectText(text)
  expect(await readScrollTop()).toBe(90)

  await row(small).tap({ scroll: 'none' })
  await view.getByRole('button', { name: '删除' }).first().tap()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await expectNotice(page, '删除单据成功')
  for (const text of ['1笔 ￥80.00', '￥118.00']) await expectText(text)
  expect([await readScrollTop(), await row(small).count()]).toEqual([90, 0])
})

/** The numbers of all sales, read while scrolling: only the visible rows are in the document. */
const readAllNumbers = async (page: Page) => {
  const found = new Map<string, string>()
  const list = page.locator(topPage)
  const rows = list.locator('.item')
  let isAll = false
  while (!isAll) {
    isAll = await list.getByText('没有更多了').isVisible() && await rows.last().evaluate(row => row.classList.contains('last'))
    // Read and scroll in one step, otherwise rows that are drawn in between would be skipped.
    const read = await rows.evaluateAll(rows => {
      rows.at(-1)?.scrollIntoView()
      return rows.map(row => [row.getAttribute('data-index') ?? '', /XSD\d+/.exec(row.textContent)?.[0] ?? ''] as const)
    })
    for (const [place, text] of read) found.set(place, text)
  }
  return [...found.values()]
}

test('a list of 45 sales is loaded page by page, and shows none twice if another sale is saved in the meantime', async () => {
  for (let worth = 1; worth <= 45; worth++) await sell(worth, '2023-03-10')
  const { page, expectText } = await open('2023-03-10')
  await expectText('45笔 ￥1035.00')
  await page.route('**/salesorder/statis/list/check/*', async call => {
    if (call.request().postDataJSON().Page === 2) await sell(5, '2023-03-10')
    await call.continue()
  })
  const read = await readAllNumbers(page)
  expect([read.length, new Set(read).size]).toEqual([45, 45])
})

test('a late reply for one list of documents doesn\'t appear in the list that was opened next', async () => {
  const seller = store.addEmployee('小李', 4)
  const [own, others] = [await sell(7, '2022-07-01', seller), await sell(9, '2022-07-01')]
  const { page, screen, row, expectText, tab } = await open('2022-07-01', { ...store.signIn(seller), roleStr: '1,3,15,16,17,18' })
  await row(own).waitFor()
  await row(others).waitFor()
  await expectText('￥16.00')

  const heldReplies: (() => Promise<void>)[] = []
  await page.route('**/salesorder/statis/list/check/*', call => {
    heldReplies.push(async () => {
      await call.continue()
      await (await call.request().response())?.finished()
    })
  })
  await tab('销售')
  await tab('退货单')
  await expectText('无记录')
  await Promise.all(heldReplies.map(answer => answer()))
  await page.evaluate(() => new Promise(requestAnimationFrame))
  expect(await screen.getByText('无记录').count()).toBe(1)

  await page.unroute('**/salesorder/statis/list/check/*')
  await page.route('**/salesorder/statis/list/check/*', call => call.abort())
  // The app ignores a tap that follows the last one too quickly, so tap until the tab is selected.
  await expect.poll(async () => {
    await tab('销售单')
    return screen.getByRole('tab', { name: '销售单', selected: true }).count()
  }).toBe(1)
  await expectText('网络异常，请稍后再试')
  await page.unroute('**/salesorder/statis/list/check/*')
  await screen.getByRole('button', { name: '重试' }).tap()
  await row(own).waitFor()
})

test('in the list of documents, the period chosen for sales doesn\'t hide last year\'s unpaid expense claims, and a loss of half a piece is shown as 0.5', async () => {
  await store.callApi('POST', '/scraporder', { ProductID: rice.ProductID, ScrapCount: 0.5, ScrapTypeID: 1, OptionalDate: '2024-05-15' })
  await store.callApi('POST', '/expenses/invoice', {
    ExpensesInvoiceTypeID: 1, ClerkID: store.owner.userId, Price: 12, ExpensesTime: Date.parse('2023-04-01') / 1000, Status: 2,
  })
  const { page, tap, expectText, tab } = await open('2024-05-15')
  await tap('2024-05-01 到 2024-05-15')
  await page.getByRole('button', { name: '今日' }).tap()
  await tab('报销')
  await expectText('2023-4')
  await expectText('1笔 ￥12.00')
  await tap('全部')
  // The period isn't limited yet, so its start has no date.
  await page.getByRole('button', { name: '开始时间', exact: true }).waitFor()
  await page.getByRole('button', { name: '今日' }).tap()
  await expectText('无记录')
  await tap('2024-05-15 到 2024-05-15')
  await page.getByRole('button', { name: '全部' }).tap()
  await expectText('1笔 ￥12.00')
  await tab('未报销')
  await expectText('BX1 · 交通费 · 2023-04-01')

  const storekeeper = await open('2024-05-15', { ...store.signIn(store.addEmployee('老周', 5)), roleStr: String(Right.seeStockChecks) })
  await storekeeper.tab('报损单')
  await storekeeper.expectText('总计数量：0.5')
  await storekeeper.expectText('数量：0.5')
})

test('a document is found by its number, with or without the letters before it, even outside the chosen period', async () => {
  const OrderDate = '2021-04-02 09:00:00'
  const [CustomerID, SupplierID] = [
    await store.callApi('POST', '/customer', { Name: '张三' }),
    await store.callApi('POST', '/supplier', { SupplierName: '粮油店' }),
  ]
  const paid = { OrderDate, Pay: 1, SettleAccountID: 1, CustomerID, SupplierID }
  const lines = [{ ProductID: rice.ProductID, Amount: 1, Price: 1, TotalPrice: 1, TotalPriceFinal: 1 }]
  const [SalesOrder, PurchaseOrder] = [{ ...paid, TotalPriceFinal: 1 }, { ...paid, TotalPriceFinal: 1 }]
  const kinds: [family: string, list: string, code: string, path: string, body: object][] = [
    ['销售', '销售单', 'XSD', '/salesorderinfo', { SalesOrder, SaleOrderProducts: lines }],
    ['销售', '退货单', 'XTD', '/salesreturnorderinfo', { SalesOrder, SaleOrderProducts: lines }],
    ['销售', '收款单', 'SKD', '/collectionorder', paid],
    ['采购', '采购单', 'JHD', '/purchaseorder', { PurchaseOrder, PurchaseOrderProducts: lines }],
    ['采购', '退货单', 'JTD', '/purchasereturnorder', { PurchaseOrder, PurchaseOrderProducts: lines }],
    ['采购', '付款单', 'FKD', '/paymentorder', paid],
    ['资金', '收入单', 'SRD', '/otherincome', paid],
    ['资金', '支出单', 'ZCD', '/otherexpenditure', paid],
    ['盘点', '盘点单', 'PDD', '/productcheckstockpost', {
      ProductCheckStock: { OrderDate },
      ProductCheckStockDetails: [{ ProductID: rice.ProductID, NewStockAmount: 5 }],
    }],
  ]
  const { page, screen, tap, expectText } = await open('2024-05-15')
  const search = screen.getByRole('searchbox')
  for (const [family, list, code, path, body] of kinds) {
    const number = await store.callApi<number>('POST', path, body)
    await expect.poll(async () => {
      for (const name of [family, list]) await screen.getByRole('tab', { name, exact: true }).last().tap()
      return screen.getByRole('tab', { name: list, selected: true }).count()
    }).toBe(1)
    const searchKind = { 销售单: '客户', 收入单: '往来单位', 支出单: '往来单位' }[list]
    if (searchKind) {
      await tap(searchKind)
      await page.getByRole('dialog').getByText('单号', { exact: true }).tap()
    }
    for (const typed of [String(number), `${code}${number}`]) {
      await search.fill(typed)
      await screen.getByRole('button', { name: new RegExp(`${code}${number}\\b`) }).waitFor()
      await expectText('全部')
      await search.fill('')
      await expectText('2024-05-01 到 2024-05-15')
      await expect.poll(() => screen.getByRole('button', { name: new RegExp(`${code}${number}\\b`) }).count()).toBe(0)
    }
  }
})

test('a document list opened for one customer searches for this customer again after a visit to the billing page, even if the last search was for something else', async () => {
  const { page, screen, tap, expectText } = await open('2024-05-15')
  await page.goto(`${site.url}/#/pages/detail/detail?saleCustomer=王五`)
  await expectText('客户')
  await tap('客户')
  await page.getByRole('dialog').getByText('备注', { exact: true }).tap()
  await screen.getByPlaceholder('请输入备注').fill('送货')
  await tap('开单')
  await page.locator(`${topPage}[data-route="pages/index/billing/billing"]`).waitFor()
  await page.goBack()
  await expect.poll(() => screen.getByPlaceholder('请输入客户名称').inputValue()).toBe('王五')
})

const packs: Record<string, Partial<Record<string, string>>> = { vi_VN: vietnamese, en_US: english }

test.each([
  ['vi_VN', 'Hà', 'Khách'],
  // In Vietnamese, the names of walk-in customers and suppliers contain "lẻ", which a search for "Le" would find too.
  ['vi_VN', 'Le', 'Khách'],
  ['en_US', 'Tom', 'Customer'],
] as const)('in %s, the page of a customer or supplier called "%s" leads only to their own documents, although names of walk-in customers or suppliers contain the same letters', async (Language, Name, walkInName) => {
  const day = '2024-07-09'
  const [CustomerID, SupplierID] = [
    await store.callApi<number>('POST', '/customer', { Name }),
    await store.callApi<number>('POST', '/supplier', { SupplierName: Name }),
  ]
  for (const id of [1, CustomerID]) await store.sell(rice, 1, 1, { CustomerID: id, OrderDate: `${day} 09:00:00` })
  const line = { ProductID: rice.ProductID, Amount: 1, Price: 1, TotalPrice: 1, TotalPriceFinal: 1 }
  for (const id of [1, SupplierID]) {
    await store.callApi('POST', '/purchaseorder', {
      PurchaseOrder: { SupplierID: id, SettleAccountID: 1, Pay: 1, TotalPriceFinal: 1, OrderDate: `${day} 09:00:00` },
      PurchaseOrderProducts: [line],
    })
  }
  const translate = (text: string) => packs[Language]?.[text] ?? text
  const { page, screen, tap } = await open(day, { ...store.owner, Language })
  const readNames = () => screen.locator('.entry').getByRole('button').allTextContents()
  await page.goto(`${site.url}/#/pages/index/guest/crud/detail?CustomerID=${CustomerID}`)
  await tap(translate('销售单'))
  await expect.poll(readNames).toEqual([expect.stringContaining(Name)])
  // The customer's page opens the list with a search for the customer's name that leaves out walk-in customers. A search
  // that the user enters includes them.
  await screen.getByRole('searchbox').fill(walkInName)
  await expect.poll(readNames).toContainEqual(expect.stringContaining(walkInName))
  await page.goto(`${site.url}/#/pages/index/supplier/crud/detail?SupplierID=${SupplierID}`)
  await tap(translate('采购单'))
  await expect.poll(readNames).toEqual([expect.stringContaining(Name)])
})

test.each(
  [['zh_CN', {}], ['vi_VN', vietnamese]] as const,
)('with the app in %s, a search finds documents by the texts that their rows show, even if the database stores different texts', async (
  Language, pack: Partial<Record<string, string>>,
) => {
  const translate = (text: string) => pack[text] ?? text
  const OrderDate = new Date().toLocaleDateString('sv-SE')
  const [customerID, supplierID] = [
    await store.callApi<number>('POST', '/customer', { Name: `Lan ${Language}` }),
    await store.callApi<number>('POST', '/supplier', { SupplierName: `Nông trại ${Language}` }),
  ]
  const findItemID = async (table: string, name: string) =>
    (await store.callApi<Record<string, unknown>[]>('GET', `/${table}s`)).find(item => Object.values(item).includes(name))
  const [service, rent] = [await findItemID('incometype', '服务费'), await findItemID('expendituretype', '房租')]

  const paid = { TotalPriceFinal: 1, Pay: 1, SettleAccountID: 1, OrderDate }
  const lines = [{ ProductID: rice.ProductID, Amount: 1, Price: 1, TotalPrice: 1, TotalPriceFinal: 1 }]
  const createSale = (CustomerID: number, path = '/salesorderinfo') =>
    store.callApi<number>('POST', path, { SalesOrder: { ...paid, CustomerID }, SaleOrderProducts: lines })
  const createPurchase = (SupplierID: number) =>
    store.callApi<number>('POST', '/purchaseorder', { PurchaseOrder: { ...paid, SupplierID }, PurchaseOrderProducts: lines })
  const [namedSaleID, walkInSaleID] = [await createSale(customerID), await createSale(1)]
  const expressSaleID = await store.callApi<number>('POST', '/expressorder', {
    OrderID: namedSaleID, ExpressID: `SF${Language}`, ExpressCompanyName: '顺丰', Pay: 1, SettleAccountID: 1,
  }).then(() => namedSaleID)
  const [serviceFeeID, other] = [
    await store.callApi<number>('POST', '/otherincome', { ...paid, ...service }),
    await store.callApi<number>('POST', '/otherincome', { ...paid, Counterparty: 1, CounterpartyID: customerID }),
  ]
  const rentID = await store.callApi<number>('POST', '/otherexpenditure', { ...paid, ...rent })

  const { page, screen, tap } = await open(OrderDate, { ...store.owner, Language })
  const search = screen.getByRole('searchbox')
  const findRow = (code: string) => screen.getByRole('button', { name: new RegExp(`${code}\\b`) })
  for (const [family, list, text, found, filteredOut, searchKind] of [
    ['销售', '销售单', '零售客户', `XSD${walkInSaleID}`, `XSD${namedSaleID}`, ''],
    ['销售', '退货单', '零售客户', `XTD${await createSale(1, '/salesreturnorderinfo')}`, `XTD${await createSale(customerID, '/salesreturnorderinfo')}`, ''],
    ['采购', '采购单', '零散供应商', `JHD${await createPurchase(1)}`, `JHD${await createPurchase(supplierID)}`, ''],
    ['资金', '收入单', '无来往单位', `SRD${serviceFeeID}`, `SRD${other}`, ''],
    ['资金', '收入单', '服务费', `SRD${serviceFeeID}`, `SRD${other}`, '往来单位'],
    ['资金', '收入单', '其他收入', `SRD${other}`, `SRD${serviceFeeID}`, ''],
    ['资金', '支出单', '房租', `ZCD${rentID}`, `KDD${expressSaleID}`, '往来单位'],
    ['资金', '支出单', '销售运费', `KDD${expressSaleID}`, `ZCD${rentID}`, ''],
  ] as const) {
    await expect.poll(async () => {
      for (const name of [family, list]) await screen.getByRole('tab', { name: translate(name), exact: true }).last().tap()
      return screen.getByRole('tab', { name: translate(list), selected: true }).count()
    }).toBe(1)
    if (searchKind) {
      await tap(translate(searchKind))
      await page.getByRole('dialog').getByText(translate('类型'), { exact: true }).tap()
    }
    await findRow(filteredOut).waitFor()
    await search.fill(translate(text))
    await findRow(filteredOut).waitFor({ state: 'detached' })
    await findRow(found).waitFor()
    await search.fill('')
  }
})
