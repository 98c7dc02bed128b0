import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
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

test('a master of the store enters what a colleague has sold', async () => {
  const OperatorID = store.employ('小美', 4)
  const { page, pick, tap, reads } = await openBill('hover=0&saleButtonTag=1', { ...store.signIn(store.employ('老高', 1)), isMaster: true })
  await pick('茶杯', '1')
  await tap(/^经手人/)
  await page.getByRole('option', { name: '小美' }).tap()
  await reads('小美')
  await tap('确认保存')
  await hears(page, '保存单据成功')
  expect(road.db.get('select OperatorID from salesorder order by OrderID desc')).toEqual({ OperatorID })
})
