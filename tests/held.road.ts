import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hands } from './hands.ts'
import { proveOwner, startRoad } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
road.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
await store.addGoods({ ProductName: '花茶', RetailPrice: 9, InitialStock: 100, Amount: 100 })

/** The line holds back what is asked there until it is told to go on. Answers once a press has asked, and the person has waited for a while. */
const pressOnSlowLine = async (page: Page, path: string, press: () => Promise<unknown>) => {
  const asked = Promise.withResolvers<void>()
  const { promise, resolve: goOn } = Promise.withResolvers<void>()
  await page.route(path, async call => {
    asked.resolve()
    await promise
    await call.continue()
  })
  await press()
  await asked.promise
  await page.waitForTimeout(1200)
  return goOn
}

test('whoever has tapped wrong keeps the data of his shop, though his number is being proved already', async () => {
  const page = await store.phone('/pages/personal/pages/personal/security/stort/stort')
  const { tap, answer } = hands(page)
  await tap('删除数据')
  const confirm = await proveOwner(road, page)
  const goOn = await pressOnSlowLine(page, '**/verifycode/**', () => confirm.tap())
  await answer('点错了')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  const isProved = page.waitForResponse('**/verifycode/**')
  goOn()
  await isProved
  // What followed would be on its way by now.
  await page.waitForTimeout(600)
  expect(road.db.get('select ProductName from product where StoreID = ?', store.StoreID)).toEqual({ ProductName: '花茶' })
})
