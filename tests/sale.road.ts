import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { CartLine } from '#src/runtime/handovers.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'
import { startRoad, top } from './road.ts'
import { openStore } from './store.ts'

let road: Awaited<ReturnType<typeof startRoad>>
let store: ReturnType<typeof openStore>
beforeAll(async () => {
  road = await startRoad()
  store = openStore(road)
})
afterAll(() => road.stop())

/** What a picker leaves for the page that opened it. */
const handOver = (page: Page, records: Partial<StorageKeys>) => page.evaluate(records => {
  for (const [key, value] of Object.entries(records)) localStorage.setItem(`vantrel.${key}`, JSON.stringify(value))
}, records)
const cartLine = (goods: Product, count: number): CartLine => ({ ...goods, count, price: goods.RetailPrice })

const openBill = async () => {
  const page = await store.phone('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const screen = page.locator(top)
  return {
    page,
    screen,
    button: (name: string) => screen.getByRole('button', { name, exact: true }),
    field: (name: string) => screen.getByRole('textbox', { name }),
  }
}
const cash = async () => (await store.ask<SettleAccount[]>('GET', '/settleaccounts'))[0]?.Balance
const stockOf = async ({ ProductID }: Product) => (await store.ask<Product>('GET', `/product/${ProductID}`)).Amount

type Bill = Awaited<ReturnType<typeof openBill>>

/** Opens a picker and answers in its place. */
const answer = async ({ page, screen }: Bill, opener: RegExp, records: Partial<StorageKeys>) => {
  const route = await screen.getAttribute('data-route')
  await screen.getByRole('button', { name: opener }).first().tap()
  await page.locator(`${top}:not([data-route="${route}"])`).waitFor()
  await handOver(page, records)
  await page.goBack()
  await page.locator(`${top}[data-route="${route}"]`).waitFor()
}
const pick = (bill: Bill, ...shoppingArr: CartLine[]) => answer(bill, /^选择货品/, { shoppingArr })

test('a sale with a discount is saved, moves stock and cash, and goes on to be printed', async () => {
  const apples = await store.addGoods({ ProductName: '苹果', RetailPrice: 12.5, InitialStock: 10, Amount: 10 })
  const before = await cash()
  const bill = await openBill()
  await pick(bill, cartLine(apples, 2))
  await bill.screen.getByText('总计金额￥25.00').waitFor()
  await bill.field('折扣率').fill('90')
  expect(await bill.field('折后应收').inputValue()).toBe('22.50')
  await bill.button('打印').tap()
  await bill.page.locator(`${top}[data-route="pages/print/print"]`).waitFor()
  const printed = await bill.page.evaluate(() => localStorage.getItem('vantrel.printOrderInfo'))
  expect(JSON.parse(printed ?? '')).toMatchObject({ orderType: 'XSD', isReturn: '0', order: { TotalPrice: 25, TotalPriceFinal: 22.5, discountRate: 90 }, products: [{ Amount: 2 }] })
  expect(await stockOf(apples)).toBe(8)
  expect(await cash()).toBe(Number(before) + 22.5)
})

test('extra fees are paid with a sale to the counter', async () => {
  const rice = await store.addGoods({ ProductName: '大米', RetailPrice: 99.9, InitialStock: 10, Amount: 10 })
  const before = await cash()
  const bill = await openBill()
  await pick(bill, cartLine(rice, 1))
  await answer(bill, /^其他收入/, {
    otherIncome: {
      IncomeFreightCost: 10, IncomeMaterialsCost: 0, IncomePackCost: 5.4, IncomeInstallCost: 0, IncomeRecycleCost: 0, IncomeOtherCost: 0, IncomeDesc: '', otherIncomeAmount: 15.4,
    },
  })
  expect(await bill.field('现金收入').inputValue()).toBe('115.30')
  await bill.button('确认保存').tap()
  await bill.screen.getByText('保存单据成功').waitFor()
  expect(await cash()).toBe(Number(before) + 115.3)
})

test('what speaks against a sale is said, and the mended one is saved once, though its first answer gets lost', async () => {
  const salt = await store.addGoods({ ProductName: '食盐', RetailPrice: 3, InitialStock: 5, Amount: 5 })
  const bill = await openBill()
  const { page, screen, button, field } = bill
  await page.clock.install()
  await pick(bill, cartLine(salt, 6))
  await button('确认保存').tap()
  await page.getByText('【食盐】库存数量不足，当前库存为:5').waitFor()
  await page.getByRole('button', { name: '知道了' }).tap()

  await screen.getByRole('button', { name: /^食盐/ }).tap()
  await page.getByRole('dialog').getByRole('textbox', { name: '数量' }).fill('4')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).tap()
  await field('现金收入').fill('10')
  await button('确认保存').tap()
  await screen.getByText('零售客户不能欠款').waitFor()
  await button('确认保存').tap()
  await screen.getByText('提交频率过快，请稍后再试!').waitFor()
  await page.clock.fastForward(5000)

  await field('现金收入').fill('12')
  await page.route('**/salesorderinfo/*', async call => {
    await call.fetch()
    await call.abort()
  }, { times: 1 })
  await button('确认保存').tap()
  await screen.getByText('网络异常，请稍后再试').waitFor()
  expect(await field('现金收入').inputValue()).toBe('12.00')
  await button('确认保存').tap()
  await screen.getByText('保存单据成功').waitFor()
  expect(await stockOf(salt)).toBe(1)
})

test('a customer brings his quoted price; one typed by hand outlives other pages and a reload', async () => {
  const oil = await store.addGoods({ ProductName: '食用油', RetailPrice: 60, WholesalePrice: 55, InitialStock: 10, Amount: 10 })
  const CustomerID = await store.ask<number>('POST', '/customer', { Name: '张记小卖部', CustomerType: 0 })
  await store.ask('POST', '/customer/offer', { ProductID: oil.ProductID, TargetID: CustomerID, WholesalePrice: 48 })
  const bill = await openBill()
  const { page, screen } = bill
  await pick(bill, cartLine(oil, 1))
  await answer(bill, /^客户/, { guestInfo: await store.ask<Customer>('GET', `/customer/${CustomerID}`), billingSource: 'customer' })
  await screen.getByText('总计金额￥48.00').waitFor()

  await screen.getByRole('button', { name: /^食用油/ }).tap()
  await page.getByRole('dialog').getByRole('textbox', { name: '单价' }).fill('50')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).tap()
  await answer(bill, /^其他支出/, {})
  await page.reload()
  await screen.getByText('总计金额￥50.00').waitFor()
})
