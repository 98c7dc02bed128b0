/*
 * Creates documents through the API or the app, then edits and deletes them on their own pages and
 * checks what that does to stock, account balances and debt. The usual pattern is to read the
 * balances, change the document, compare with the expected difference, delete the document and
 * compare with the first reading. The tests run one after another on one site and store, so they
 * compare with balances read at their start instead of fixed sums.
 */
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { ExpenditureType, OtherExpenditure, SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { sum } from '#src/utils/compute.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const open = async (address: string) => phoneActions(await store.openPage(address))

const fetchStock = async ({ ProductID }: Product) => (await store.callApi<Product>('GET', `/product/${ProductID}`)).Amount
/**
 * `cash` is the ID of the first account. The balances below come from the same list, so index 0 is
 * the balance of this account.
 */
const [cash] = (await store.callApi<SettleAccount[]>('GET', '/settleaccounts')).map(({ SettleAccountID }) => SettleAccountID)
const fetchAccountBalances = async () => (await store.callApi<SettleAccount[]>('GET', '/settleaccounts')).map(({ Balance }) => Balance)

test('reducing a saved sales return keeps its discount rate, and deleting it restores stock, debt and money', async () => {
  const [tea, cup] = [
    await store.addGoods({ ProductName: '茶叶', RetailPrice: 60, Amount: 9 }),
    await store.addGoods({ ProductName: '茶杯', RetailPrice: 10, Amount: 9 }),
  ]
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '周建华' })
  // Takes a snapshot of everything a return can change. The snapshot from before the return serves
  // twice: to work out the state after the edit, and as the exact state after the deletion.
  const fetchBalances = async () => ({
    stock: [await fetchStock(tea), await fetchStock(cup)],
    money: await fetchAccountBalances(),
    owed: (await store.callApi<Customer>('GET', `/customer/${CustomerID}`)).Receivables,
  })
  const before = await fetchBalances()
  // Two of each are returned at 90% of their price: 140 becomes 126, of which tea is 108 and cups
  // are 18. The whole 126 is paid out, so the customer's debt doesn't change.
  const orderID = await store.callApi<number>('POST', '/salesreturnorderinfo', {
    SalesOrder: { CustomerID, SettleAccountID: cash, OrderDate: '2024-05-03 09:05:07', TotalPrice: 140, TotalPriceFinal: 126, Pay: 126 },
    SaleOrderProducts: [
      { ProductID: tea.ProductID, Amount: 2, Price: 60, TotalPrice: 120, TotalPriceFinal: 108 },
      { ProductID: cup.ProductID, Amount: 2, Price: 10, TotalPrice: 20, TotalPriceFinal: 18 },
    ],
  })

  const view = await open(`/pages/detail/sales/returnOrder/returnOrder?orderID=${orderID}`)
  await view.tap('修改')
  await view.tap('删除 茶杯')
  await view.tap(/^茶叶/)
  const editor = view.page.getByRole('dialog', { name: '茶叶' })
  await editor.getByRole('textbox', { name: '数量' }).fill('1')
  await editor.getByRole('button', { name: '保存' }).tap()
  // The editor must be gone before the totals are read, because they depend on the quantity saved
  // in it.
  await editor.waitFor({ state: 'detached' })
  // One tea at 60 is left, and the rate of 126 / 140 still applies: 60 × 0.9 = 54. Both the amount
  // due and the amount paid follow the edit.
  expect([await view.field('折后应退').inputValue(), await view.field('本单实退').inputValue()]).toEqual(['54.00', '54.00'])
  await view.tap('确认保存')
  await expectNotice(view.page, '保存单据成功')
  // Both stocks were 9. The tea that is still returned makes 10, and the removed cups go back to
  // 9. The first account has paid 54 in all, not 126 and then 54 more.
  expect(await fetchBalances()).toEqual({
    stock: [10, 9],
    money: before.money.map((balance, index) => index ? balance : (balance ?? 0) - 54),
    owed: before.owed,
  })

  const again = await open(`/pages/detail/sales/returnOrder/returnOrder?orderID=${orderID}`)
  await again.tap('打印')
  // Waits for the print page to be on top, which shows that the saved return can be opened and
  // printed.
  await again.page.locator(`${topPage}[data-route="pages/print/print"]`).waitFor()
  const { SalesOrder, SaleOrderProducts } = await store.callApi<SalesOrderInfo>('GET', `/salesreturnorderinfo/${orderID}`)
  // The edit raised the version to 2 and left one line, but kept the time of day of the original
  // order.
  expect([SalesOrder.Version, SalesOrder.OrderDate.slice(11), SaleOrderProducts.length]).toEqual([2, '09:05:07', 1])

  const last = await open(`/pages/detail/sales/returnOrder/returnOrder?orderID=${orderID}`)
  await last.tap('删除')
  await last.confirm()
  await expectNotice(last.page, '删除单据成功')
  expect(await fetchBalances()).toEqual(before)
})

test('an expense can be moved to another supplier, account and amount, and keeps its picture; deleting it restores the balances', async () => {
  const before = await fetchAccountBalances()
  const picture = `uploadfile/202405/${'a'.repeat(32)}.png`
  const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '宏达印刷' })
  const [type] = await store.callApi<ExpenditureType[]>('GET', '/expendituretypes')
  const orderID = await store.callApi<number>('POST', '/otherexpenditure', {
    ...type, SettleAccountID: cash, Pay: 30, OrderDate: '2024-05-03 09:05:07',
  })
  // Writes the picture's path straight into the row, so no upload is needed. The edit below
  // doesn't touch the picture and must not lose it.
  site.db.update('otherexpenditure', { BillPic: picture }, { OrderID: orderID })

  const view = await open(`/pages/detail/funds/expense/expense?id=${orderID}&type=ZCD`)
  await view.tap('修改')
  await view.screen.getByRole('textbox').first().fill('45.5')
  await view.tap(/^往来单位/)
  await view.screen.getByText('宏达印刷').tap()
  await view.tap(/^账户/)
  await view.tap(/^银行卡/)
  await view.tap('确认保存')
  await expectNotice(view.page, '支出单修改成功')
  expect(await store.callApi<OtherExpenditure>('GET', `/otherexpendituregetbyorderid/${orderID}`)).toMatchObject({
    Pay: 45.5, Counterparty: 2, CounterpartyID: SupplierID, CounterpartyName: '宏达印刷',
    BillPic: picture, ExpenditureTypeID: type?.ExpenditureTypeID,
  })
  // The total is down by 45.5 and the first account is back at its old balance. So the original 30
  // was returned to it, and the new amount was taken from the other account.
  expect(sum(await fetchAccountBalances())).toBe(sum(before) - 45.5)
  expect((await fetchAccountBalances())[0]).toBe(before[0])

  // This address has no `type`, unlike the one above, and the page must still find the expense.
  const again = await open(`/pages/detail/funds/expense/expense?id=${orderID}`)
  await again.expectText('宏达印刷')
  // The picture has a delete button too, which comes first.
  await again.screen.getByRole('button', { name: '删除' }).last().tap()
  await again.confirm()
  await expectNotice(again.page, '删除成功')
  expect(await fetchAccountBalances()).toEqual(before)
})

test('the remark of an expense below ￥1 can be corrected', async () => {
  const [type] = await store.callApi<ExpenditureType[]>('GET', '/expendituretypes')
  // An amount between 0 and 1 must count as a valid amount when the form is saved again, although
  // only the remark changes.
  const orderID = await store.callApi<number>('POST', '/otherexpenditure', { ...type, SettleAccountID: cash, Pay: 0.5 })
  const view = await open(`/pages/detail/funds/expense/expense?id=${orderID}&type=ZCD`)
  await view.tap('修改')
  await view.field('备注').fill('塑料袋')
  await view.tap('确认保存')
  await expectNotice(view.page, '支出单修改成功')
})

test('a stock check sets the stock to the counted quantity; deleting it reverses its own difference, but not the sales since then', async () => {
  const [soap, rope] = [
    await store.addGoods({ ProductName: '香皂', RetailPrice: 5, UnitCost: 2, Amount: 12 }),
    await store.addGoods({ ProductName: '麻绳', RetailPrice: 3, UnitCost: 1.5, Amount: 3 }),
  ]
  const stockCheck = await open('/pages/detail/inventory/inventory')
  // Opens the line of one product and saves its counted quantity. It waits until the editor is
  // gone, so that the next tap reaches the list and not the closing dialog.
  const enterCount = async (goods: string, counted: string) => {
    await stockCheck.tap(new RegExp(`^${goods}`))
    const editor = stockCheck.page.getByRole('dialog', { name: goods })
    await editor.getByRole('textbox', { name: '实存数量' }).fill(counted)
    await editor.getByRole('button', { name: '保存' }).tap()
    await editor.waitFor({ state: 'detached' })
  }
  // The warehouse is chosen only if the page has a button for it. `count` doesn't wait for the
  // button to appear; it reports what is there at that moment.
  if (await stockCheck.screen.getByRole('button', { name: /^仓库/ }).count()) {
    await stockCheck.tap(/^仓库/)
    await stockCheck.page.getByRole('dialog').getByText('主仓库').tap()
  }
  await stockCheck.tap('添加')
  await enterCount('香皂', '10')
  await enterCount('麻绳', '4.5')
  await stockCheck.tap('选好了')
  // Two bars of soap at 2.00 are missing, and 1.5 ropes at 1.50 were found.
  await stockCheck.expectText('￥-1.75')
  await stockCheck.tap('保存')
  await expectNotice(stockCheck.page, '保存成功')
  expect([await fetchStock(soap), await fetchStock(rope)]).toEqual([10, 4.5])

  // Selling 4 after the check brings the soap from 10 to 6. Deleting the check must then add its
  // difference of 2 to the current stock, and not put back the old 12.
  await store.sell(soap, 4, 5)
  const saved = await open('/pages/detail/inventory/inventory?orderID=1&ID=1')
  await saved.expectText('￥-1.75')
  await saved.tap('删除')
  await saved.confirm()
  await expectNotice(saved.page, '删除成功')
  // Soap is 6 + 2 = 8, and rope is 4.5 - 1.5 = 3.
  expect([await fetchStock(soap), await fetchStock(rope)]).toEqual([8, 3])
})
