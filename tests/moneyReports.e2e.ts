/*
 * Books documents through the API and checks the sums that the report pages make of them. The
 * first test follows one month of trade through income, expenses, profit and members, the second
 * covers losses and stock warnings, and the third the rights of employees. The tests share one
 * store and must run in this order, as the last one expects the member's purchases from the first.
 */
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import type { ScrapType } from '#model/stock.ts'
import { transDate } from '#src/utils/dates.ts'
import { phoneActions } from './phoneActions.ts'
import { freezeAllClocks, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const reports = '/pages/report/pages/report'

const open = async (url: string, person?: Parameters<typeof store.openPage>[1]) => {
  const phone = phoneActions(await store.openPage(url, person))
  return {
    ...phone,
    // Replaces the version from `phoneActions`, which is called with one text at a time, and waits
    // for the given texts in turn.
    expectText: async (...texts: (string | RegExp)[]) => { for (const text of texts) await phone.expectText(text) },
    chooseTab: (name: string) => phone.screen.getByRole('tab', { name }).tap(),
    goBack: () => phone.tap('返回'),
  }
}

test('the reports on income, expenses, profit and members show the right sums for the documents of a month, and open these documents', async () => {
  // Turns a date such as 2026-03-14 into 202603, to which the documents append their day.
  const month = transDate().slice(0, 7).replace('-', '')
  const { ProductID } = await store.addGoods({ ProductName: '大米', RetailPrice: 50 })
  const { SettleAccountID = 0 } = (await store.callApi<SettleAccount[]>('GET', '/settleaccounts'))
    .find(({ SettleAccountName }) => SettleAccountName === '现金') ?? {}
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '张三', MemberLevel: 1 })
  const createLine = (Amount: number, Price: number, TotalPriceFinal: number) =>
    ({ ProductID, Amount, Price, TotalPrice: Amount * Price, TotalPriceFinal })
  const customerAndAccount = { CustomerID, SettleAccountID }
  await store.callApi('POST', '/purchaseorder', {
    PurchaseOrder: {
      OrderDate: `${month}01`, TotalPriceFinal: 600,
      SupplierID: await store.callApi('POST', '/supplier', { SupplierName: '粮油批发' }),
      Pay: 400, SettleAccountID,
    },
    PurchaseOrderProducts: [createLine(20, 30, 600)],
  })
  await site.server.inject({
    method: 'PUT',
    url: `/salesapi/api/customer/member/recharge/${store.owner.token}`,
    payload: { CustomerID, PayType: SettleAccountID, Pay: 300, GrantMoney: 30 },
  })
  await store.callApi('POST', '/salesorderinfo', {
    SalesOrder: { ...customerAndAccount, OrderDate: `${month}03`, TotalPrice: 500, TotalPriceFinal: 475, Pay: 100, CardPay: 200 },
    SaleOrderProducts: [createLine(10, 50, 475)],
  })
  // This is the first sale of a new store, so its ID is 1. Of its 475, 100 were paid in money and
  // 200 by card, and the receipt settles the remaining 175.
  await store.callApi('POST', '/collectionorder', { ...customerAndAccount, OrderDate: `${month}05`, Pay: 175, SalesOrderIDs: '1' })
  await store.callApi('POST', '/salesreturnorderinfo', {
    SalesOrder: { ...customerAndAccount, OrderDate: `${month}08`, SalesOrderID: 1, TotalPrice: 100, TotalPriceFinal: 95, Pay: 95 },
    SaleOrderProducts: [createLine(2, 50, 95)],
  })

  const { expectText, tap, chooseTab, goBack, page } = await open(`${reports}/incomeAnalyze/incomeAnalyze`)
  // Receipts are the recharge of 300 and the 175 from the customer, 475 together. The sale brought
  // in 100 and the return paid out 95, which leaves 5. Of the total of 480 these are 99.0% and
  // 1.0%; the bonus of 30 isn't income.
  await expectText('￥480.00', '99.0%', '￥475.00', '1.0%', '￥5.00')
  await tap(/^收款/)
  await expectText('￥475.00', '会员充值 CZD1')
  await tap(/SKD1/)
  await page.locator('[data-route="pages/detail/sales/salePayment/salePayment"]:visible').waitFor()
  await goBack()
  await tap(/CZD1/)
  await page.locator('[data-route="pages/personal/pages/personal/memberSetting/memberRecharge"]:visible').waitFor()
  // The first step back leaves the recharge, the second the list of receipts, so that the tabs of
  // the report can be reached again.
  await goBack()
  await goBack()

  await chooseTab('支出统计')
  await expectText('￥400.00', '100.0%')
  await chooseTab('利润统计')
  // Sales less returns are 475 - 95 = 380. The goods cost 30 each and 10 - 2 = 8 stay sold, so the
  // cost is 240 and the profit 140, or 36.8% of 380.
  await expectText('￥140.00', '￥380.00', '￥240.00', '36.8%')
  await chooseTab('货品')
  await tap(/大米/)
  // By document, the sale earned 475 - 300 = 175, and the return took back 95 - 60 = 35.
  await expectText('大米利润统计', '36.8%', '￥-35.00', '￥175.00')
  await tap(/XTD1/)
  await page.locator('[data-route="pages/detail/sales/returnOrder/returnOrder"]:visible').waitFor()

  const members = await open(`${reports}/memberConsumptionStat/memberConsumptionStat`)
  // The purchases count without the returned goods. The card got 330 and paid 200 of the sale,
  // which leaves 130.
  await members.expectText('￥380.00', '余额：￥130.00')
  await members.chooseTab('会员充值')
  await members.tap(/张三/)
  await members.expectText('张三会员充值', '￥300.00', '赠送金额：￥30.00')
})

test('the loss report shows losses of this and the last year with their reasons, and the stock warnings then show that the product runs short', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '鸡蛋', UnitCost: 2.5, Amount: 10, MinStock: 8 })
  const reasons = await store.callApi<ScrapType[]>('GET', '/scraptype/list')
  const reportLoss = (reason: string, ScrapCount: number, OptionalDate?: string) =>
    store.callApi('POST', '/scraporder', {
      ProductID, ScrapCount, OptionalDate,
      ScrapTypeID: reasons.find(({ ScrapTypeName }) => ScrapTypeName === reason)?.ScrapTypeID,
    })
  await reportLoss('破损', 4)
  const { expectText, tap, chooseTab, page } = await open(`${reports}/reportLossStat/reportLossStat`)
  await expectText('4.00', '￥10.00')
  await tap(/鸡蛋/)
  await expectText('4件破损', '￥10.00')

  await reportLoss('过期', 2, '20251231')
  await reportLoss('变质', 1, '20260102')
  // The clock is set to January 2026 so that the two dated losses fall into the current month and
  // the one before it, across the turn of the year.
  await freezeAllClocks(page, '2026-01-15T12:00:00')
  await page.goto(`${site.url}/#${reports}/reportLossStat/detail?id=${ProductID}`)
  await expectText('2025-12', '1件变质', '￥2.50', '2件过期', '￥5.00')
  await tap(/2025-12/)
  await expectText('2025-11')
  // Polled because the loss of January disappears only once the list for December has been drawn.
  await expect.poll(() => page.locator(topPage).getByText('1件变质').count()).toBe(0)

  await page.goto(`${site.url}/#${reports}/reportInventoryWarning/reportInventoryWarning`)
  // Going to an address that differs only after the # doesn't load the document again, so the
  // reload starts the app afresh.
  await page.reload()
  await chooseTab('短缺(1)')
  // Of 10 eggs, 4 + 2 + 1 were lost and 3 are left, which is 5 short of the minimum of 8.
  await expectText('鸡蛋', '5.00')
})

test('employees see only the reports that they have a right to, and a customer\'s purchases without the profit', async () => {
  const salespersonID = store.addEmployee('小李', 4)
  const { ProductID } = await store.addGoods({ ProductName: '茶杯', UnitCost: 4, Amount: 100 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老张小吃店', OperatorID: salespersonID })
  // Nothing is paid, and the two sales differ in price and operator. The salesperson should see
  // both for this customer, 11 + 23 = 34, including the one booked under another operator.
  const sell = (price: number, OperatorID: number) => store.sell({ ProductID }, 1, price, { CustomerID, OperatorID, Pay: 0 })
  await sell(11, salespersonID)
  await sell(23, 0)

  const salesperson = { ...store.signIn(salespersonID), roleStr: '1,15,16,17,18,26' }
  const { page, expectText, tap } = await open(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`, salesperson)
  await tap('利润统计')
  await expectText('老张小吃店利润统计', '￥34.00', '￥11.00', '￥23.00')
  expect(await page.locator(topPage).getByText(/毛利|成本/).count()).toBe(0)

  const salesLead = await open(
    `${reports}/memberConsumptionStat/memberConsumptionStat`,
    { ...store.signIn(store.addEmployee('小杨', 6)), roleStr: '33,36,39,40' },
  )
  // The 380 come from the member in the first test; the customer of this test has no member level,
  // so the 34 aren't added.
  await salesLead.expectText('会员消费', '￥380.00')
  expect(await salesLead.page.locator(topPage).getByRole('tab', { name: /^会员/ }).allInnerTexts()).toEqual(['会员消费'])
  const other = await open(`${reports}/profitStat/profitStat`, salesperson)
  await other.expectText('没有相关权限')
})
