/*
 * Fills in the reservation form and the expense form in a browser, then reads back through the API
 * what was saved. Both tests use one store and fetch document 1, so each counts on its document
 * being the first of its kind. The balance of the cash account, read by fetchCash, shows whether
 * the money was booked.
 */
import { expect, test } from 'vitest'
import type { OtherExpenditure, SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { ReserveOrderInfo } from '#model/reserve.ts'
import { documentActions } from './phoneActions.ts'
import { expectNotice, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

/**
 * Gives undefined if no account is called 现金.
 */
const fetchCash = async () => (await store.callApi<SettleAccount[]>('GET', '/settleaccounts'))
  .find(({ SettleAccountName }) => SettleAccountName === '现金')?.Balance

const openForm = async (hover: 3 | 4) => documentActions(await store.openPage(`/pages/index/billing/billing?hover=${hover}`))

test('a new reservation adds its deposit to the cash, but leaves the stock unchanged', async () => {
  const { ProductID } = await store.addGoods({
    ProductName: '月饼礼盒', RetailPrice: 8, WholesalePrice: 7, PurchaseCost: 5, InitialStock: 2, Amount: 2,
  })
  await store.callApi('POST', '/customer', { Name: '周建华', CustomerType: 0 })
  const { page, screen, tap, field, pickGoods, chooseParty, expectPage } = await openForm(4)

  // Six pieces at 8 make ￥48, so a deposit of 50 is refused and 20 is accepted. The next refusal,
  // for the customer, must leave the form filled in.
  await pickGoods('月饼礼盒', '6')
  await field('订金').fill('50')
  await tap('再记一笔')
  await expectNotice(page, '定金不能大于总金额')
  await field('订金').fill('20')
  await tap('再记一笔')
  await expectNotice(page, '客户不能为空')
  await chooseParty('周建华')
  await screen.getByText('￥48.00').first().waitFor()
  expect(await field('订金').inputValue()).toBe('20.00')
  await tap('打印')
  await expectPage('print/print')

  expect(await fetchCash()).toBe(20)
  // Six pieces are reserved although 2 are in stock, and the stock stays at 2 because nothing has
  // been delivered.
  expect((await store.callApi<Product>('GET', `/product/${ProductID}`)).Amount).toBe(2)
  expect(await store.callApi<ReserveOrderInfo>('GET', '/sales/reserveorder/1')).toMatchObject({
    ReserveOrder: { CustomerName: '周建华', TotalPrice: 48, RemainEarnestMoney: 20, Status: 0 },
    ReserveOrderProducts: [{ Amount: 6, Price: 8 }],
  })
  await page.goto(`${site.url}/#/pages/index/index`)
  // A change of the hash alone doesn't load the document again, so the reload makes the home page
  // start afresh.
  await page.reload()
  await screen.getByRole('button', { name: /预付订单.*1.*48\.00/ }).waitFor()
})

test('an expense can be booked under a new expense type, which then comes first in the list and can no longer be deleted', async () => {
  const before = await fetchCash() ?? 0
  const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '五金店' })
  const { page, screen, tap, field, row } = await openForm(3)

  await tap('更多')
  await tap('添加')
  await field('请输入项目名称').fill('灯泡')
  await tap('保存')
  await tap('灯泡')
  await tap(/^往来单位/)
  await row('五金店').getByRole('button').tap()
  await field('灯泡').fill('35.5')
  await tap('再记一笔')
  await expectNotice(page, '新增支出单成功')
  expect(await fetchCash()).toBe(before - 35.5)
  expect(await store.callApi<OtherExpenditure>('GET', '/otherexpendituregetbyorderid/1'))
    .toMatchObject({ Counterparty: 2, CounterpartyID: SupplierID, Pay: 35.5 })

  await page.reload()
  await screen.getByRole('button', { pressed: true }).getByText('灯泡').waitFor()
  // The new type was used once, which puts it first in its list and, further down, also forbids
  // deleting it.
  expect(await screen.getByRole('group').getByRole('button').first().textContent()).toBe('灯泡')
  await tap('更多')
  await tap('编辑')
  await tap('灯泡')
  await page.getByRole('option', { name: '删除' }).tap()
  await page.getByRole('button', { name: /^确[定认]$/ }).tap()
  await expectNotice(page, '已发生业务数据，无法直接删除')
})
