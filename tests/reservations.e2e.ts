/*
 * Follows reservations through a browser: filtering them, delivering and editing them, deleting
 * them and saving new ones. Most data are created through the API with the helpers below, and
 * results are checked on the page as well as through the API. The tests share one store and run in
 * order, so reservations pile up, and a cash balance is compared with one read earlier in the same
 * test.
 */
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { ReserveOrder, ReserveOrderInfo } from '#model/reserve.ts'
import { formatTime, transDate } from '#src/utils/dates.ts'
import { phoneActions } from './phoneActions.ts'
import { goBackOnNotice, expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const fetchSettleAccounts = () => store.callApi<SettleAccount[]>('GET', '/settleaccounts')
const fetchCash = async () => (await fetchSettleAccounts()).find(({ SettleAccountName }) => SettleAccountName === '现金')
const addCustomer = (Name: string) => store.callApi<number>('POST', '/customer', { Name, CustomerType: 0 })

/**
 * The price of 8 applies unless a test gives another, and both totals are quantity times price. A
 * price of 0 makes a line that is free of charge.
 */
const createLine = ({ ProductID }: Product, Amount: number, Price = 8) =>
  ({ ProductID, Amount, Price, TotalPrice: Amount * Price, TotalPriceFinal: Amount * Price })
/**
 * The given order is spread last, so a test can replace the dates, which otherwise are the current
 * time.
 */
const addReservation = async (order: object, ...ReserveOrderProducts: object[]) =>
  store.callApi<number>('POST', '/sales/reserveorder', {
    ReserveOrder: { SettleAccountID: (await fetchCash())?.SettleAccountID, OrderDate: formatTime(), DeliveryDate: formatTime(), ...order },
    ReserveOrderProducts,
  })
/**
 * A delivery is a sales order that names its reservation through ReserveOrderID. Its value is
 * taken from the deposit: after a delivery worth 16, a deposit of 40 has 24 left.
 */
const addDelivery = async (CustomerID: number, ReserveOrderID: number, line: ReturnType<typeof createLine>) =>
  store.callApi('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID, ReserveOrderID, TotalPriceFinal: line.TotalPrice, SettleAccountID: (await fetchCash())?.SettleAccountID },
    SaleOrderProducts: [line],
  })
const fetchReservation = (OrderID: number) => store.callApi<ReserveOrderInfo>('GET', `/sales/reserveorder/${OrderID}`)

const open = async (url: string) => phoneActions(await store.openPage(url))

const tomorrow = new Date(Date.now() + 86_400_000)

test('reservations can be filtered by date, customer and state, and their statistics show how many products are missing', async () => {
  const tea = await store.addGoods({ ProductName: '龙井茶', RetailPrice: 8, InitialStock: 15, Amount: 15 })
  const [zhou, lin] = [await addCustomer('周建华'), await addCustomer('林小姐')]
  const first = await addReservation({ CustomerID: zhou, EarnestMoney: 20 }, createLine(tea, 6))
  await addReservation({ CustomerID: lin, DeliveryDate: formatTime(tomorrow) }, createLine(tea, 20))
  await addReservation(
    { CustomerID: await addCustomer('陈老板'), OrderDate: '2020-05-01 08:00:00', DeliveryDate: '2020-05-03 08:00:00' },
    createLine(await store.addGoods({ ProductName: '茶盘' }), 1),
  )

  const { screen, tap, expectText } = await open('/pages/index/orderList/orderList')
  const readRows = () => screen.locator('.list-row').allTextContents()
  for (const name of ['周建华', '林小姐', '陈老板', '筛选2020-05-03 ~ ']) await expectText(name)
  await tap('筛选')
  await screen.getByRole('radio', { name: '本日' }).tap()
  // 林小姐 gets her goods tomorrow but ordered today, so by order date she is in today's list.
  // Together with 周建华 the deposits are 20 and the totals 6 × 8 + 20 × 8 = 208, while the
  // reservation of 2020 is left out.
  await screen.getByRole('tab', { name: '下单日期' }).tap()
  await tap('保存')
  await expectText('林小姐')
  await expectText('￥20.00/208.00')
  await screen.getByRole('searchbox').fill('林')
  await expectText('￥0.00/160.00')
  expect(await readRows()).toHaveLength(1)
  await screen.getByRole('searchbox').fill('王')
  await expectText('暂无数据')
  expect(await screen.getByText('条数据').count()).toBe(0)

  await screen.getByRole('tab', { name: '统计' }).tap()
  const readDemand = () => screen.getByRole('row', { name: /龙井茶/ }).getByRole('cell').allTextContents()
  await expectText('龙井茶')
  // 6 + 20 = 26 are reserved and 15 are in stock, so 11 are lacking.
  expect(await readDemand()).toEqual(['龙井茶', '26', '15.00', '11.00'])
  await addDelivery(zhou, first, createLine(tea, 6))
  await screen.getByRole('tab', { name: '待发货' }).tap()
  await expectText('待发:20.00')
  await screen.getByRole('tab', { name: '总计' }).tap()
  await expectText('9.00')
  // The delivery of 6 lowers both the demand and the stock, to 20 and 9, so 11 are still lacking.
  expect(await readDemand()).toEqual(['龙井茶', '20', '9.00', '11.00'])

  await screen.getByRole('tab', { name: '列表' }).tap()
  await tap('清除')
  await tap('筛选')
  await screen.getByRole('tab', { name: '已完成' }).tap()
  await screen.getByRole('radio', { name: '自定义' }).tap()
  await tap('保存')
  await expectText('没有更多了')
  await tap('筛选')
  expect(await screen.getByText('开始时间').count()).toBe(0)
  // Selecting 自定义 again brings back the dates that were chosen before.
  await screen.getByRole('radio', { name: '自定义' }).tap()
  await expectText('开始时间')
  await tap('保存')
  await expectText('没有更多了')
  expect(await readRows()).toEqual([expect.stringContaining('周建华')])
})

test('editing a reservation that was delivered in part keeps its deliveries and the deposit used for them', async () => {
  const [cups, bowls] = [
    await store.addGoods({ ProductName: '茶杯', InitialStock: 9, Amount: 9 }),
    await store.addGoods({ ProductName: '饭碗' }),
  ]
  await store.addGoods({ ProductName: '盘子', RetailPrice: 5, WholesalePrice: 4 })
  const CustomerID = await addCustomer('好再来')
  const before = (await fetchCash())?.Balance ?? 0
  // 12 × 8 + 3 × 8 = 120. Of the cups, 2 are then delivered at 8 and 3 free of charge, which uses
  // 16 of the deposit and leaves 7 cups and 3 bowls open, the 10 shown in brackets on the page.
  const OrderID = await addReservation({ CustomerID, EarnestMoney: 40 }, createLine(cups, 12), createLine(bowls, 3))
  await addDelivery(CustomerID, OrderID, createLine(cups, 2))
  await addDelivery(CustomerID, OrderID, createLine(cups, 3, 0))

  const { page, screen, tap, field, expectText } = await open(`/pages/index/orderList/crud/orderInfo?id=${OrderID}&status=1`)
  await expectText('选择货品(10.00)')
  await tap('编辑')
  await expectText('￥8.00 × 7')
  // Saving without a change must not alter anything: the quantity stays 12 in the reservation,
  // although the form shows the 7 that are open.
  await tap('保存')
  await expectNotice(page, '修改成功')
  await expectText('选择货品(10.00)')
  expect(await fetchReservation(OrderID)).toMatchObject({
    ReserveOrder: { TotalPrice: 120, RemainEarnestMoney: 24 },
    ReserveOrderProducts: [{ Amount: 12, SendedAmount: 5 }, { Amount: 3 }],
  })

  await tap('编辑')
  await tap('删除 饭碗')
  await tap('添加')
  await screen.locator('.entry', { hasText: '盘子' }).getByRole('button', { name: '增加' }).tap()
  await tap('选好了')
  await field('订金').fill('60')
  await tap('保存')
  await expectText('选择货品(8.00)')
  // 12 × 8 + 5 = 101, and 60 - 16 = 44 are left of the deposit. The cash is up by the whole 60,
  // since the part already used was paid in too.
  expect(await fetchReservation(OrderID)).toMatchObject({
    ReserveOrder: { TotalPrice: 101, EarnestMoney: 60, RemainEarnestMoney: 44, Status: 1 },
    ReserveOrderProducts: [{ ProductName: '茶杯', Amount: 12, SendedAmount: 5 }, { ProductName: '盘子', Amount: 1 }],
  })
  expect((await fetchCash())?.Balance).toBe(before + 60)

  await tap('编辑')
  await tap('删除订单')
  await expectNotice(page, '该订单已发货，不能删除')
  await tap(/^客户/)
  await expectNotice(page, '该订单已发货，不能更换客户')
  // The customer cancels what is still to be delivered.
  await expectText('待发：￥8.00 × 7')
  await tap('删除 盘子')
  await tap('删除 茶杯')
  await expectText('￥40.00')
  await field('订金').fill('40')
  await tap('保存')
  await expectText('选择货品(0.00)')
  // Deleting the cups cancels the 7 open ones and keeps the 5 delivered: 5 × 8 = 40, with 40 - 16
  // = 24 left of the deposit. Nothing is open any more, so the status changes from 1 to 2.
  expect(await fetchReservation(OrderID)).toMatchObject({
    ReserveOrder: { TotalPrice: 40, RemainEarnestMoney: 24, Status: 2 },
    ReserveOrderProducts: [{ Amount: 5, SendedAmount: 5 }],
  })
})

test('deleting a reservation returns its deposit', async () => {
  const before = (await fetchCash())?.Balance
  await addReservation({ CustomerID: await addCustomer('蓝天幼儿园'), EarnestMoney: 30 }, createLine(await store.addGoods({ ProductName: '水彩笔' }), 4))
  const { page, screen, tap, expectText, confirm } = await open('/pages/index/orderList/orderList')
  await screen.getByRole('button', { name: /蓝天幼儿园/ }).tap()
  await tap('编辑')
  await tap('删除订单')
  // The user presses "back" just as the page closes itself. This must not return to the deleted reservation.
  await goBackOnNotice(page, '删除成功')
  // Confirming comes last, because the step back has to be prepared before the notice can appear.
  await confirm()
  await expectText('列表')
  await expect.poll(() => screen.getByText('蓝天幼儿园').count()).toBe(0)
  expect((await fetchCash())?.Balance).toBe(before)
})

test('a long list of reservations keeps its place after "back", even if a new one now comes first, and scrolls up for a search', async () => {
  const pen = await store.addGoods({ ProductName: '钢笔' })
  const reserve = async () => addReservation({ CustomerID: await addCustomer('向阳书店') }, createLine(pen, 1))
  for (let count = 0; count < 30; count++) await reserve()
  const { page, screen } = await open('/pages/index/orderList/orderList')
  const body = screen.locator('main')
  const readScrollTop = () => body.evaluate(({ scrollTop }) => scrollTop)
  await screen.getByText('向阳书店').first().waitFor()
  await body.evaluate(element => { element.scrollTop = 900 })
  // Taps a point on the screen instead of a row, since Playwright scrolls an element into view
  // before tapping it and could so change the position under test.
  await page.touchscreen.tap(200, 400)
  await page.locator(`${topPage}[data-route="pages/index/orderList/crud/orderInfo"]`).waitFor()
  const newest = await reserve()
  const total = (await store.callApi<ReserveOrder[]>('POST', '/sales/reserveorder/list', { WithOpen: 1, Status: -1 })).length
  await page.goBack()
  // The total includes the new reservation, so once it is shown the list has been loaded again and
  // its position can be checked.
  await screen.getByText(`${total}条数据`).waitFor()
  expect(await readScrollTop()).toBeGreaterThan(800)
  await screen.getByRole('searchbox').fill('向阳')
  await screen.getByText(`XSDD${newest}`).waitFor()
  expect(await readScrollTop()).toBeLessThan(200)
})

test('an unfinished reservation survives a look at the list and a reload, and is saved once despite quick taps', async () => {
  const [ink, CustomerID] = [
    await store.addGoods({ ProductName: '墨水', RetailPrice: 12, WholesalePrice: 9, PurchaseCost: 4, BarCode: '6901234567892' }),
    await addCustomer('育才小学'),
  ]
  const before = (await fetchCash())?.Balance ?? 0
  const { page, screen, tap, field, expectText } = await open('/pages/index/index')
  // An init script runs whenever a page loads, before the page's own scripts, so the page that is
  // already open needs the reload to get this scanner. Each scan returns the bar code of the ink.
  await page.addInitScript(() => {
    globalThis.vantrelDevice = { scanner: { scan: async () => ({ result: '6901234567892', scanType: 'EAN_13' }) } }
  })
  await page.reload()
  await page.evaluate(() => {
    // A cart with 99 pieces waits in the browser's storage. It must not get into the reservation,
    // whose total in the end is 2 × 12 = 24.
    localStorage.setItem('vantrel.shoppingArr', '[{"ProductID":1,"count":99,"price":1}]')
    location.hash = '#/pages/index/billing/salesOrder/salesOrder'
  })
  await tap('扫码')
  await expectText('￥9.00 × 1')
  await expectNotice(page, '扫码成功')
  await tap('扫码')
  await expectText('￥9.00 × 2')
  await tap(/^客户/)
  await screen.locator('.entry', { hasText: '育才小学' }).getByRole('button').tap()
  // The wholesale price of 9 gives way to the retail price of 12 once this customer is chosen. The
  // second scan raised the quantity to 2.
  await expectText('￥12.00 × 2')
  await field('订金').fill('10')
  await tap('列表')
  await expectText('统计')
  await page.goBack()
  await page.reload()
  await expectText('￥12.00 × 2')
  expect(await field('订金').inputValue()).toBe('10.00')

  const saveButton = screen.getByRole('button', { name: '再记一笔' })
  // The place is measured before saving, so that the later tap lands where the button was even if
  // the page has changed by then.
  const buttonBox = await saveButton.boundingBox()
  // Both clicks happen in one go inside the browser, so the second comes before any answer from
  // the server.
  await saveButton.evaluate((button: HTMLElement) => {
    button.click()
    button.click()
  })
  await expectNotice(page, '保存成功')
  if (buttonBox) await page.touchscreen.tap(buttonBox.x + 9, buttonBox.y + 9)
  await expectText('请选择客户')
  const orders = await store.callApi<ReserveOrder[]>('POST', '/sales/reserveorder/list', {
    Type: 1, Status: -1, StartDate: `${transDate()} 00:00:00`, EndDate: `${transDate()} 23:59:59`,
  })
  // toMatchObject also compares the length of an array, so a reservation saved twice would fail
  // here.
  expect(orders.filter(order => order.CustomerID === CustomerID))
    .toMatchObject([{ TotalPrice: 24, EarnestMoney: 10, ProductNames: ink.ProductName }])
  expect((await fetchCash())?.Balance).toBe(before + 10)
})

test('a reservation that is changed to another customer uses the price quoted to them, and leaves this quote unchanged', async () => {
  // This changes every store in the database and isn't undone, so a test added after this one
  // would run with it too.
  site.db.run('update store set AutoUpCustomerOffer = 1')
  const tissues = await store.addGoods({ ProductName: '抽纸', RetailPrice: 25 })
  const [firstCustomerID, quotedCustomerID] = [await addCustomer('家常菜'), await addCustomer('悦来宾馆')]
  await store.callApi('POST', '/customer/offer', { ProductID: tissues.ProductID, TargetID: quotedCustomerID, WholesalePrice: 19 })
  const OrderID = await addReservation({ CustomerID: firstCustomerID }, createLine(tissues, 2, 25))
  const { page, row, tap, expectText } = await open(`/pages/index/orderList/crud/edit?id=${OrderID}`)
  await expectText('￥25.00 × 2')
  await tap(/^客户/)
  await row('悦来宾馆').getByRole('button').first().tap()
  await expectText('￥19.00 × 2')
  await tap('保存')
  await expectNotice(page, '修改成功')
  expect(await fetchReservation(OrderID)).toMatchObject({ ReserveOrder: { CustomerID: quotedCustomerID, TotalPrice: 38 } })
  // The reservation took the quote, 2 × 19 = 38, and there must still be a single quote of 19
  // after saving.
  expect(await store.callApi('GET', `/customer/offersgetbycustomerid/${quotedCustomerID}`)).toMatchObject([{ WholesalePrice: 19 }])
})
