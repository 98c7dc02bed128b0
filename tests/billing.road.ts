import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import { rightsOf } from '#server/requests/roles.ts'
import { hands, handsAtTill } from './hands.ts'
import { hears, loseAnswer, startRoad } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
await store.addGoods({ ProductName: '茶壶', RetailPrice: 100, WholesalePrice: 80, Amount: 50, InitialStock: 50 })
await store.addGoods({ ProductName: '茶杯', RetailPrice: 20, WholesalePrice: 16, Amount: 50, InitialStock: 50 })
const retail = await store.ask<number>('POST', '/customer', { Name: '李四', CustomerType: 0 })
const wholesale = await store.ask<number>('POST', '/customer', { Name: '张三', CustomerType: 1 })

const openBill = async (query: string, person?: Parameters<typeof store.phone>[1]) => {
  const bill = handsAtTill(await store.phone(`/pages/index/billing/billing?${query}`, person))
  return { ...bill, tab: (name: string) => bill.screen.getByRole('tab', { name, exact: true }).tap() }
}

test('who serves others while he enters an order comes back to it, with its customer and its prices', async () => {
  const { page, chooseParty, pick, editLine, tab, tap, reads, type, at } = await openBill('hover=4')
  await chooseParty('李四')
  await pick('茶壶', '5')
  await editLine('茶壶', '单价', '88')
  await tab('销售')
  await chooseParty('张三')
  await pick('茶杯', '1')
  await reads('￥16.00')
  await tap('打印')
  await at('print/print')
  await page.goBack()
  await reads('￥440.00')
  await tab('支出')
  await type('0.00', '20')
  await tap('保存')
  await hears(page, '新增支出单成功')
  await reads('￥440.00')
  await tap('保存')
  await hears(page, '保存成功')
  expect(road.db.all('select CustomerID, TotalPrice from reserveorder')).toEqual([{ CustomerID: retail, TotalPrice: 440 }])
  expect(road.db.all('select CustomerID from salesorder')).toEqual([{ CustomerID: wholesale }])
})

test('who gets no answer and then names the customer is asked which sale he means', async () => {
  const { page, pick, chooseParty, tap, reads } = await openBill('hover=0&saleButtonTag=1')
  const sales = () => road.db.all('select CustomerID, Pay from salesorder where OrderID > 1')
  await pick('茶杯', '40')
  await loseAnswer(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await hears(page, '再次保存不会重复')
  await chooseParty('张三')
  await page.reload()
  await reads('￥640.00')
  await tap('再记一笔')
  await page.getByRole('option', { name: '另记一张' }).waitFor()
  await page.goBack()
  await tap('再记一笔')
  await page.getByRole('option', { name: '修改上一张' }).tap()
  await hears(page, '保存单据成功')
  expect(sales()).toEqual([{ CustomerID: wholesale, Pay: 640 }])
})

test('who loses the app right after a sale is asked whether the next one is another', async () => {
  const { page, pick, chooseParty, tap, reads } = await openBill('hover=0&saleButtonTag=1')
  const sales = () => road.db.all('select CustomerID, TotalPrice from salesorder order by OrderID desc limit 2')
  await pick('茶杯', '3')
  await page.route('**/salesorderinfo/*', async call => {
    const response = await call.fetch()
    // From here on the phone keeps nothing of what happens.
    await page.evaluate(() => { Storage.prototype.setItem = () => {} })
    await call.fulfill({ response })
  }, { times: 1 })
  await tap('再记一笔')
  await hears(page, '保存单据成功')
  await page.reload()
  await reads('￥60.00')
  await chooseParty('李四')
  await tap('再记一笔')
  await page.getByRole('option', { name: '另记一张' }).tap()
  await hears(page, '保存单据成功')
  expect(sales()).toEqual([{ CustomerID: retail, TotalPrice: 60 }, { CustomerID: 1, TotalPrice: 60 }])
})

test('a receipt that got no answer is held against what was owed before it, on a new one and on a saved one', async () => {
  const CustomerID = await store.ask<number>('POST', '/customer', { Name: '王五', CustomerType: 0, Receivables: 500 })
  const owes = async () => (await store.ask<Customer>('GET', `/customer/${CustomerID}`)).Receivables
  const saveTwice = async ({ page, tap, field }: ReturnType<typeof hands>, amount: string) => {
    await field('金额').fill(amount)
    await loseAnswer(page, '**/collectionorder/*')
    await tap('确认保存')
    await hears(page, '网络异常')
    await page.reload()
    await tap('确认保存')
    await hears(page, '保存单据成功')
  }
  const bill = await openBill('hover=0&saleButtonTag=3')
  await bill.chooseParty('王五')
  await saveTwice(bill, '300')
  expect(await owes()).toBe(200)
  const receipt = hands(await store.phone('/pages/detail/sales/salePayment/salePayment?orderID=1'))
  await receipt.tap('修改')
  await saveTwice(receipt, '500')
  expect(await owes()).toBe(0)
})

const [colleague, master] = [store.employ('小美', 4), store.employ('老高', 1)]
type Bill = Awaited<ReturnType<typeof openBill>>
const sell = ({ pick }: Bill) => pick('茶杯', '1')
test.each<[string, hover: number, table: string, fill: (bill: Bill) => Promise<unknown>]>([
  ['a sale', 0, 'salesorder', sell],
  ['a reservation', 4, 'reserveorder', async bill => {
    await bill.chooseParty('张三')
    await sell(bill)
  }],
  ['an income', 2, 'otherincome', ({ type }) => type('0.00', '5')],
])('a master of the store enters %s for a colleague, and the next one is his own', async (_, hover, table, fill) => {
  const bill = await openBill(`hover=${hover}`, { ...store.signIn(master), isMaster: true })
  await fill(bill)
  await bill.tap(/^经手人.*老高/)
  await bill.page.getByRole('option', { name: '小美' }).tap()
  await bill.button(/^经手人.*小美/).waitFor()
  await bill.tap('再记一笔')
  await hears(bill.page, '成功')
  await fill(bill)
  await bill.button(/^经手人.*老高/).waitFor()
  await bill.tap(/保存/)
  await hears(bill.page, '成功')
  // The notice of the first one may still be heard.
  await expect.poll(() => road.db.all(`select OperatorID from ${table} order by OrderID desc limit 2`))
    .toEqual([{ OperatorID: master }, { OperatorID: colleague }])
})

test('who isn\'t shown what goods cost is asked before he promises them for less', async () => {
  await store.addGoods({ ProductName: '茶盘', RetailPrice: 6.8, WholesalePrice: 6.8, PurchaseCost: 5, Amount: 50 })
  const { page, chooseParty, pick, editLine, tap, answer } = await openBill(
    'hover=4',
    { ...store.signIn(store.employ('老吴', 6)), roleStr: rightsOf(6).join(',') },
  )
  await chooseParty('张三')
  await pick('茶盘', '2')
  await editLine('茶盘', '单价', '1')
  await tap('保存')
  await page.getByText('茶盘,单价小于成本提示').waitFor()
  await answer('取消')
  await editLine('茶盘', '单价', '5')
  await tap('保存')
  await hears(page, '保存成功')
})

test('no tap changes a sale that is still being checked', async () => {
  const { page, pick, tap, button } = await openBill('hover=0', { ...store.signIn(colleague), roleStr: rightsOf(4).join(',') })
  await pick('茶杯', '1')
  const checked = Promise.withResolvers<void>()
  await page.route('**/product/belowcost/*', async call => {
    await checked.promise
    await call.continue()
  })
  await tap('确认保存')
  const place = await button(/^仓库/).boundingBox()
  await page.touchscreen.tap(Number(place?.x) + 100, Number(place?.y) + 20)
  await page.waitForTimeout(500)
  expect(await page.getByRole('listbox').count()).toBe(0)
  checked.resolve()
  await hears(page, '保存单据成功')
})
