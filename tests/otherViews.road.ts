/*
 * Follows one sales return from its creation through an edit and a print to its deletion, and
 * checks stock, money and debt on the way. The return is created through the API and then handled
 * on its page, and `books` reads the results back from the API. Each step opens the page anew, so
 * it works with what was saved and not with what an earlier page still held.
 */
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { hears, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)

/**
 * Opens an address and limits buttons, fields and texts to the screen on top. `tap` takes the
 * first match, while `field` must match exactly one text box when it is used.
 */
const open = async (address: string) => {
  const page = await store.phone(address)
  const screen = page.locator(top)
  return {
    page,
    screen,
    tap: (name: string | RegExp) => screen.getByRole('button', { name }).first().tap(),
    field: (name: string) => screen.getByRole('textbox', { name }),
    reads: (text: string) => screen.getByText(text).first().waitFor(),
    // Looks in the whole page and not just in the top screen, so it also finds a dialog that is
    // placed outside that screen.
    confirm: () => page.getByRole('dialog').getByRole('button', { name: '确定' }).tap(),
  }
}

const amountOf = async ({ ProductID }: Product) => (await store.ask<Product>('GET', `/product/${ProductID}`)).Amount
const [cash] = (await store.ask<SettleAccount[]>('GET', '/settleaccounts')).map(({ SettleAccountID }) => SettleAccountID)
/**
 * Keeps the order of the account list, so place 0 belongs to `cash`.
 */
const balances = async () => (await store.ask<SettleAccount[]>('GET', '/settleaccounts')).map(({ Balance }) => Balance)

test('a corrected return refunds at the rate at which the goods were sold; deleted, it has never been', async () => {
  const [tea, cup] = [await store.addGoods({ ProductName: '茶叶', RetailPrice: 60, Amount: 9 }), await store.addGoods({ ProductName: '茶杯', RetailPrice: 10, Amount: 9 })]
  const CustomerID = await store.ask<number>('POST', '/customer', { Name: '周建华' })
  // Reads stock, balances and debt afresh on each call, so two results can be compared as a whole.
  const books = async () => ({
    stock: [await amountOf(tea), await amountOf(cup)], money: await balances(), owed: (await store.ask<Customer>('GET', `/customer/${CustomerID}`)).Receivables,
  })
  const before = await books()
  const orderID = await store.ask<number>('POST', '/salesreturnorderinfo', {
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
  // One of the two teas stays in the return. At the rate of 126 / 140 its 60 become 54, which both
  // amount fields must show.
  await editor.getByRole('textbox', { name: '数量' }).fill('1')
  await editor.getByRole('button', { name: '保存' }).tap()
  await editor.waitFor({ state: 'detached' })
  expect([await view.field('折后应退').inputValue(), await view.field('本单实退').inputValue()]).toEqual(['54.00', '54.00'])
  await view.tap('确认保存')
  await hears(view.page, '保存单据成功')
  // Compared with the start, one tea has come back and 54 has left the first account. The other
  // accounts and the debt are as before.
  expect(await books()).toEqual({ stock: [10, 9], money: before.money.map((balance, place) => place ? balance : balance - 54), owed: before.owed })

  const again = await open(`/pages/detail/sales/returnOrder/returnOrder?orderID=${orderID}`)
  await again.tap('打印')
  await again.page.locator(`${top}[data-route="pages/print/print"]`).waitFor()
  const { SalesOrder, SaleOrderProducts } = await store.ask<SalesOrderInfo>('GET', `/salesreturnorderinfo/${orderID}`)
  expect([SalesOrder.Version, SalesOrder.OrderDate.slice(11), SaleOrderProducts.length]).toEqual([2, '09:05:07', 1])

  const last = await open(`/pages/detail/sales/returnOrder/returnOrder?orderID=${orderID}`)
  await last.tap('删除')
  await last.confirm()
  await hears(last.page, '删除单据成功')
  // Deletion must take back the edited return, one tea and 54, and not the two teas, two cups and
  // 126 it was created with.
  expect(await books()).toEqual(before)
})
