import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { drag } from './drag.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const soap = await store.addGoods({ ProductName: '香皂', RetailPrice: 5, InitialStock: 100, Amount: 100 })
const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老张小吃店' })
const UserID = store.addEmployee('阿明', 4)
store.addEmployee('白云', 4)
site.db.update('user', { Mobile: '13800000002', Maker: store.owner.userId }, { UserID })

const findCenter = async (part: Locator) => {
  const { x, y, width, height } = await part.boundingBox() ?? { x: 0, y: 0, width: 0, height: 0 }
  return [x + width / 2, y + height / 2] as const
}

/** How many pixels `part` moves down while a finger slides down over `touched`. */
const measurePull = async (page: Page, touched: Locator, part = touched) => {
  const [, before] = await findCenter(part)
  let now = before
  await drag(page, await findCenter(touched), [0, 80], async () => { [, now] = await findCenter(part) })
  return Math.round(now - before)
}

test('a sheet doesn\'t move when a finger slides over it, and its save button still works', async () => {
  const saveInSheet = async (page: Page, field: string, text: string) => {
    const sheet = page.getByRole('dialog')
    await sheet.getByRole('textbox', { name: field }).fill(text)
    const save = sheet.getByRole('button', { name: '保存' })
    // Wait until the sheet has opened completely.
    await save.tap({ trial: true })
    const buttonCenter = await findCenter(save)
    expect(await measurePull(page, sheet.getByRole('heading'), sheet)).toBe(0)
    await page.touchscreen.tap(...buttonCenter)
  }
  const saleForm = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  await saleForm.pickGoods('香皂', '1')
  await saleForm.tap(/^香皂/)
  await saveInSheet(saleForm.page, '数量', '7')
  await saleForm.expectText('￥35.00')

  const staff = phoneActions(await store.openPage('/pages/personal/pages/personal/userManage/userManage'))
  await staff.tap('阿明')
  await saveInSheet(staff.page, '员工名称', '明叔')
  await expect.poll(() => site.db.get('select UserName from user where UserID = ?', UserID)).toEqual({ UserName: '明叔' })
}, 90_000)

test('pages that show balances beside a form can\'t be pulled down to refresh them', async () => {
  const sums = { TotalPrice: 5, TotalPriceFinal: 5 }
  const order = await store.callApi<number>('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID, DeliveryDate: '2030-01-01', ...sums, SettleAccountID: 1 },
    ReserveOrderProducts: [{ ProductID: soap.ProductID, Amount: 1, Price: 5, ...sums }],
  })
  for (const route of [
    'index/billing/billing?hover=0&saleButtonTag=1',
    `detail/sales/saleOrder/saleOrder?orderID=${await store.sell(soap, 1, 5)}`,
    `index/orderList/crud/orderInfo?id=${order}`,
    'assemble/productassemble/productassemble',
  ]) {
    const { page, screen } = phoneActions(await store.openPage(`/pages/${route}`))
    const card = screen.locator('.card').first()
    await card.waitFor()
    expect(await measurePull(page, card), route).toBe(0)
  }
}, 90_000)

test('sliding a finger over the letters beside a list doesn\'t pull the list down', async () => {
  const { page, screen, button } = phoneActions(await store.openPage('/pages/index/billing/selectUser/selectUser'))
  await button('B').waitFor()
  expect(await measurePull(page, button('B'), screen.locator('.entry').first())).toBe(0)
})

test('a swipe over a list of documents opens the next tab, but a swipe over the search field or a scrolling row of tabs doesn\'t', async () => {
  const { page, screen } = phoneActions(await store.openPage('/pages/detail/detail', { ...store.owner, Language: 'vi_VN' }))
  const tabList = screen.getByRole('tablist').nth(1)
  const readChosenTab = () => tabList.getByRole('tab', { selected: true }).textContent()
  const slideOver = async (part: Locator) => drag(page, await findCenter(part), [-140, 0])
  await screen.getByText('XSD').first().waitFor()
  const first = await readChosenTab()
  for (const part of [screen.getByRole('searchbox'), tabList, tabList]) await slideOver(part)
  await page.waitForTimeout(300)
  expect(await readChosenTab()).toBe(first)
  // A busy browser may lose the gesture, so repeat it.
  await expect.poll(async () => {
    await slideOver(screen.locator('main'))
    return readChosenTab()
  }).not.toBe(first)
})

// Whether the swipe leaves the page is only tested in a complete browser: Edge on Windows, or one that CHROMIUM names. The
// browser that the tests download on Linux never goes back on a swipe.
test.each([
  ['the stock warnings', 'report/pages/report/reportInventoryWarning/reportInventoryWarning', '短缺', '超出'],
  ['the notices', 'personal/pages/personal/systemNotice/systemNotice', '店内公告', '系统公告'],
])('a swipe to the right over %s opens the previous tab, and doesn\'t leave the page', async (_, route, last, before) => {
  const { page, screen, expectPage } = phoneActions(await store.openPage('/pages/index/index'))
  await expectPage('index/index')
  await page.goto(`${site.url}/#/pages/${route}`)
  await screen.getByRole('tab', { name: last }).tap()
  await screen.getByRole('tab', { name: last, selected: true }).waitFor()
  await screen.getByText(/^(无记录|暂无公告信息)$/).waitFor()
  await drag(page, [100, 400], [200, 0])
  await screen.getByRole('tab', { name: before, selected: true }).waitFor()
  await page.waitForTimeout(500)
  await expectPage(route)
})
