/*
 * Enters purchases in the phone's billing form and compares what the server then holds with sums
 * worked out by hand. The first test is a chain for one supplier: purchase, payment, return. Each
 * step starts from the balances that the step before it left, so their order matters. The second
 * test looks at rights from both sides, at what the form offers an employee and at what the server
 * refuses.
 */
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { DebtPurchaseOrder } from '#model/purchase.ts'
import { Right } from '#model/rights.ts'
import type { Supplier } from '#model/supplier.ts'
import { apiRoot } from '#server/serving/app.ts'
import { documentActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

test('a purchase on credit with freight can be paid later and returned in part, with the right stock, cost, debt and balances', async () => {
  const tea = await store.addGoods({ ProductName: '茶叶', PurchaseCost: 2, UnitCost: 2, InitialStock: 8, Amount: 8 })
  const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '山里茶农' })
  const fetchBalances = async () => {
    const { Amount, UnitCost } = await store.callApi<Product>('GET', `/product/${tea.ProductID}`)
    const accounts = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
    const findBalance = (name: string) => accounts.find(({ SettleAccountName }) => SettleAccountName === name)?.Balance
    return {
      Amount, UnitCost,
      owed: (await store.callApi<Supplier>('GET', `/supplier/${SupplierID}`)).Payables,
      cash: findBalance('现金'), bank: findBalance('银行卡'),
    }
  }
  const fetchUnpaid = async () =>
    (await store.callApi<DebtPurchaseOrder[]>('POST', '/purchaseorder/supplierdebt/orderlist', { ID: SupplierID, Page: 1, PageSize: 20 }))
      .map(({ OrderID }) => OrderID)

  const { page, screen, tap, field, expectPage, chooseParty, pickGoods, editLine } = documentActions(
    await store.openPage('/pages/index/billing/billing?hover=1&&purchaseButtonTag=1'),
  )

  await chooseParty('山里茶农')
  await pickGoods('茶叶', '12')
  await editLine('茶叶', '单价', '2.5')
  await field('本单实付').fill('18')
  await tap(/^运费支出/)
  const freight = page.getByRole('dialog', { name: '运费支出' })
  await freight.getByRole('textbox', { name: '运费支出' }).fill('6')
  await freight.getByRole('button', { name: /^账户/ }).tap()
  await page.getByRole('dialog').last().getByText(/^银行卡/).tap()
  await freight.getByRole('button', { name: '保存' }).tap()

  // The server refuses the first try because of its date. Its freight must then be saved with the second try, and only once.
  await page.route(
    '**/purchaseorder/*',
    call => call.continue({ postData: call.request().postData()?.replace(/"OrderDate":"[^"]*"/, '"OrderDate":"2026-13-45"') }),
    { times: 1 },
  )
  // The changed date goes out with this first request only, because the route is limited to one
  // use. The second tap sends the form's real date.
  await tap('再记一笔')
  await expectNotice(page, '提交的内容有误')
  // The refused try must leave nothing behind, not even the freight taken from the bank account.
  expect(await fetchBalances()).toEqual({ Amount: 8, UnitCost: 2, owed: 0, cash: 0, bank: 0 })
  await tap('再记一笔')
  await expectNotice(page, '保存单据成功')
  // The goods cost 12 × 2.5 = 30, and 18 paid in cash leaves 12 owed. The unit cost is (8 × 2 + 12
  // × 2.5) / 20 = 2.3, so the freight of 6 lowers the bank balance but isn't part of the cost.
  expect(await fetchBalances()).toEqual({ Amount: 20, UnitCost: 2.3, owed: 12, cash: -18, bank: -6 })
  expect(site.db.get('select count(*) as fees from purchaseexpressfee')).toEqual({ fees: 1 })

  await screen.getByRole('tab', { name: '付款' }).tap()
  await screen.getByText('应付:￥12.00').waitFor()
  await tap('添加关联进货单')
  await screen.getByRole('checkbox', { name: 'JHD1' }).tap()
  await tap('确认保存')
  await screen.getByText('JHD1').waitFor()
  // The form fills in what is still unpaid on the linked purchase: 30 − 18 = 12.
  expect(await field('金额').inputValue()).toBe('12.00')
  await tap('再记一笔')
  // Wait for the balances, not for the notice: the one of the last document may still be open.
  await expect.poll(async () => [await fetchBalances(), await fetchUnpaid()]).toMatchObject([{ owed: 0, cash: -30 }, []])

  await screen.getByRole('tab', { name: '退货' }).tap()
  await pickGoods('茶叶', '5')
  await editLine('茶叶', '单价', '2.5')
  await field('本单实收').fill('0')
  await tap('打印')
  // The balances are read just once below, so the print page must be open first: it shows that the
  // return has been saved.
  await expectPage('print/print')
  // Stock falls from 20 to 15. Returning 5 × 2.5 = 12.5 without receiving money turns the debt
  // around, so `owed` becomes negative.
  expect(await fetchBalances()).toMatchObject({ Amount: 15, owed: -12.5, cash: -30 })
})

test('an employee who may only return purchases starts with the form for returns, and the server refuses a purchase from them', async () => {
  const rights = [Right.billPurchases, Right.returnPurchase]
  const person = store.signIn(store.addEmployee('小李', 2))
  const page = await store.openPage('/', person)
  await page.route('**/storeauth/list/*', call => call.fulfill({
    json: { ret: 200, Data: rights.map(StoreBaseAuthID => ({ StoreRoleID: 2, StoreBaseAuthID })) },
  }))
  // Local storage belongs to the site's origin, so a page of the site must be open before the
  // rights can be put there. They match the list faked above.
  await page.evaluate(held => localStorage.setItem('vantrel.roleStr', JSON.stringify(held)), rights.join(','))
  await page.goto(`${site.url}/#/pages/index/billing/billing?hover=1&&purchaseButtonTag=1`)
  // A change after the # alone doesn't load the document again. The reload makes the app start
  // anew with the stored rights.
  await page.reload()
  await page.locator(topPage).getByText('采购退货').waitFor()
  expect(await page.locator(topPage).getByRole('tab').allTextContents()).toEqual(['采购', '退货'])
  // This request goes straight to the server and passes by both fakes in the browser, so the
  // refusal is the server's own decision.
  const reply = await site.server.inject({
    method: 'POST',
    url: `${apiRoot}/purchaseorder/${person.token}`,
    payload: { PurchaseOrder: {}, PurchaseOrderProducts: [] },
  })
  expect(reply.json()).toMatchObject({ ret: -403 })
})
