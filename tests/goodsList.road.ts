import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import type { ScrapOrderPage } from '#model/stock.ts'
import type { StoreSetting } from '#model/store.ts'
import { hands } from './hands.ts'
import { hears, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad({}, { DesktopUrl: 'https://shop.example/desk' })
const store = openStore(road)

const openList = async (person = store.owner) => {
  const list = hands(await store.phone('/pages/goods/goods', person))
  return {
    ...list,
    choose: async (name: string) => {
      await list.screen.locator('.by').tap()
      await list.answer(name)
    },
  }
}

test('goods are found, written off and sold from their list', async () => {
  const drinks = await store.ask<number>('POST', '/producttype', { ProductTypeName: '饮料', ParentID: 0 })
  await store.addGoods({ ProductName: '矿泉水', Amount: 10, UnitCost: 1, ProductTypeID: drinks })
  await store.addGoods({ ProductName: '旧包装', Amount: 3, UnitCost: 1, Status: false })
  const { ProductID } = await store.addGoods({ ProductName: '花生油', Amount: 20, UnitCost: 60, RetailPrice: 85, PurchaseCost: 58 })
  await store.ask('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 400, Pay: 400, SettleAccountID: 1 },
    SaleOrderProducts: [{ ProductID, Amount: 5, Price: 85, TotalPrice: 425, TotalPriceFinal: 400 }],
  })
  const { page, screen, tap, choose, reads, at } = await openList()
  await reads('共2 种货品(总库存25.00 ￥910.00)')
  expect(await store.ask<StoreSetting>('GET', '/storesetting')).toMatchObject({ ProductCount: 2, TotalCost: 910 })
  await choose('饮料')
  await reads(/^共1 种货品/)
  await choose('全部类别')
  await screen.getByRole('searchbox').fill('hsy')
  await reads('共1 种货品(总库存15.00 ￥900.00)')

  await tap('花生油')
  await tap('报损')
  await reads('https://shop.example/desk')
  await screen.getByRole('textbox', { name: '报损数量' }).fill('2.375')
  await screen.getByRole('radio', { name: '破损' }).check()
  await tap('保存')
  await hears(page, '保存成功')
  await at('goods/crud/detail')
  await tap('报损')
  await screen.getByRole('textbox', { name: '报损数量' }).fill('14')
  await screen.getByRole('radio', { name: '破损' }).check()
  await tap('保存')
  await hears(page, '报损数量不能大于库存数量')
  const { ScrapOrderStatList: losses } = await store.ask<ScrapOrderPage>('POST', '/scraporder/list', { Page: 1, PageSize: 20 })
  expect(losses).toMatchObject([{ ScrapCount: 2.375, StoreCountAfter: 12.625, LossMoney: 142.5 }])

  await tap('返回')
  await page.getByRole('button', { name: '确定' }).tap()
  await at('goods/crud/detail')
  await tap('进销记录')
  await reads('总数：5')
  await reads('折扣额:25.00')
  await tap('返回')
  await tap('返回')
  await reads('共1 种货品(总库存12.625 ￥757.50)')
  await tap('出货')
  await at('index/billing/billing')
  await reads('￥85.00 × 1个')
})

test('a loss is written off where the goods lie, and who stops keeping stock is asked first', async () => {
  const second = await store.ask<number>('POST', '/warehouse', { WarehouseName: '后仓', Status: 1, Rank: 2 })
  const oil = await store.addGoods({ ProductName: '花生油', Amount: 6, UnitCost: 60, WarehouseID: second })
  road.db.run('update product set WarehouseID = 1 where ProductID = ?', oil.ProductID)
  const { page, screen, tap, reads, at } = await openList()
  await tap('花生油')
  await tap('报损')
  await reads('后仓(6)')
  await screen.getByRole('textbox', { name: '报损数量' }).fill('2')
  await screen.getByRole('radio', { name: '破损' }).check()
  await tap('仓库名')
  await page.getByText('主仓库(0)').tap()
  await tap('保存')
  await hears(page, '报损数量不能大于库存数量')
  await tap('仓库名')
  await page.getByText('后仓(6)').tap()
  await tap('保存')
  await at('goods/crud/detail')

  await tap('编辑')
  await screen.getByRole('switch', { name: '是否零库存' }).tap()
  await tap('保存')
  await page.getByText('现有库存4个会清零').waitFor()
  await page.getByRole('button', { name: '取消' }).last().tap()
  expect(await screen.getByRole('switch', { name: '是否零库存' }).isChecked()).toBe(true)
  expect(await store.ask<Product>('GET', `/product/${oil.ProductID}`)).toMatchObject({ Amount: 4, IsZeroStock: 0 })
  await tap('保存')
  await page.getByRole('button', { name: '确定' }).tap()
  await hears(page, '修改成功')
  expect(await store.ask<Product>('GET', `/product/${oil.ProductID}`)).toMatchObject({ Amount: 0, IsZeroStock: 1 })
})

test('a storekeeper sees no costs, and what he may not do is locked', async () => {
  await store.addGoods({ ProductName: '大米', Amount: 10, UnitCost: 40, PurchaseCost: 41, RetailPrice: 50 })
  const { screen, reads } = await openList(store.signIn(store.employ('小杨', 5)))
  await reads('大米')
  expect(await screen.innerText()).not.toMatch(/采:|\(￥|总库存/)
  expect(await screen.getByRole('button', { name: '采购' }).first().isDisabled()).toBe(true)
})

test('a bill takes price, unit and customer as the server has them, whatever an open list still shows', async () => {
  const soap = await store.addGoods({ ProductName: '洗衣液', Amount: 50, UnitCost: 10, RetailPrice: 34.9, PurchaseCost: 20 })
  const CustomerID = await store.ask<number>('POST', '/customer', { Name: '李记洗衣店', CustomerType: 0 })
  const { page, screen, tap, reads, at } = await openList()
  await reads('洗衣液')
  const picker = await store.phone('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const picks = (name: string | RegExp) => picker.locator(top).getByRole('button', { name }).first().tap()
  await picks('选择货品')
  const row = picker.locator(top).locator('.entry', { hasText: '洗衣液' })
  await row.getByText('￥34.90').waitFor()

  const UnitID = await store.ask<number>('POST', '/unit', { UnitName: '大桶' })
  road.db.update('product', { RetailPrice: 39.9, WholesalePrice: 36, UnitID }, { ProductID: soap.ProductID })

  // The answer to the search is held back: the row comes from what the phone knows.
  await page.route('**/product/list/page/v2/**', () => {})
  await screen.getByRole('searchbox').fill('洗衣')
  await reads('￥34.90')
  await tap('出货')
  await at('index/billing/billing')
  await reads('￥39.90 × 1大桶')

  await row.getByRole('button', { name: '增加' }).tap()
  await picks('选好了')
  await picker.locator(top).getByText('￥39.90 × 1大桶').first().waitFor()
  await picks(/^客户/)
  const customer = picker.locator(top).locator('.entry', { hasText: '李记洗衣店' })
  await customer.waitFor()
  road.db.update('customer', { CustomerType: 1 }, { CustomerID })
  await customer.getByRole('button').first().tap()
  await picker.locator(top).getByText('￥36.00 × 1大桶').first().waitFor()
})
