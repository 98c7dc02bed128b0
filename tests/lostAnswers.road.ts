import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import { hears, loseAnswer, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
const oil = await store.addGoods({ ProductName: '大豆油', Amount: 45, UnitCost: 60 })

/** Fills a form, saves it without getting an answer, corrects it, also after a reload of the page, and saves it again. */
const saveTwice = async (path: string, address: string, typed: Record<string, string>, corrected: Record<string, string>, done: string) => {
  const page = await store.phone(path)
  const fill = async (fields: Record<string, string>) => {
    for (const [name, value] of Object.entries(fields)) await page.locator(top).getByRole('textbox', { name, exact: true }).fill(value)
  }
  const save = () => page.locator(top).getByRole('button', { name: '保存', exact: true }).tap()
  await fill(typed)
  if (path.includes('reportLoss')) await page.locator(top).getByRole('radio').first().check()
  await loseAnswer(page, address)
  await save()
  await hears(page, '网络异常，请稍后再试')
  await page.reload()
  await fill(corrected)
  await save()
  await hears(page, done)
}

test('whoever gets no answer, corrects a field and saves again has one record', async () => {
  await saveTwice(`/pages/goods/reportLoss/reportLoss?productID=${oil.ProductID}`, '**/scraporder/*', { 报损数量: '1' }, { 报损数量: '2' }, '保存成功')
  expect(road.db.all('select ScrapCount from scraporder')).toEqual([{ ScrapCount: 2 }])
  expect(await store.ask<Product>('GET', `/product/${oil.ProductID}`)).toMatchObject({ Amount: 43 })

  await saveTwice('/pages/goods/crud/add', '**/product/*', { 货品名称: '花生油', 库存: '5' }, { 零售价: '85', 库存: '6' }, '添加成功')
  expect((await store.ask<Product[]>('GET', '/products')).filter(({ ProductName }) => ProductName === '花生油')).toMatchObject([{ Amount: 6, RetailPrice: 85 }])

  await saveTwice('/pages/index/guest/crud/add', '**/customer/*', { 客户名称: '刘记早餐', 应收款: '100' }, { 手机: '13900000021' }, '添加成功')
  expect((await store.ask<Customer[]>('GET', '/customers')).filter(({ Name }) => Name === '刘记早餐')).toMatchObject([{ Receivables: 100, Mobile: '13900000021' }])
}, 90_000)
