import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import type { ScrapOrderPage } from '#model/stock.ts'
import type { StoreSetting } from '#model/store.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite({}, { DesktopUrl: 'https://shop.example/desk' })
const store = createTestStore(site)

const openGoodsList = async (person = store.owner) => {
  const list = phoneActions(await store.openPage('/pages/goods/goods', person))
  return {
    ...list,
    choose: async (name: string) => {
      await list.screen.locator('.by').tap()
      await list.answerDialog(name)
    },
  }
}

test('products can be searched, booked as a loss and sold from the product list, which then shows the new stock and its value', async () => {
  const drinks = await store.callApi<number>('POST', '/producttype', { ProductTypeName: '饮料', ParentID: 0 })
  await store.addGoods({ ProductName: '矿泉水', Amount: 10, UnitCost: 1, ProductTypeID: drinks })
  await store.addGoods({ ProductName: '旧包装', Amount: 3, UnitCost: 1, Status: false })
  const { ProductID } = await store.addGoods({ ProductName: '花生油', Amount: 20, UnitCost: 60, RetailPrice: 85, PurchaseCost: 58 })
  await store.callApi('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 400, Pay: 400, SettleAccountID: 1 },
    SaleOrderProducts: [{ ProductID, Amount: 5, Price: 85, TotalPrice: 425, TotalPriceFinal: 400 }],
  })
  const { page, screen, tap, choose, expectText, expectPage } = await openGoodsList()
  await expectText('共2 种货品(总库存25.00 ￥910.00)')
  expect(await store.callApi<StoreSetting>('GET', '/storesetting')).toMatchObject({ ProductCount: 2, TotalCost: 910 })
  await choose('饮料')
  await expectText(/^共1 种货品/)
  await choose('全部类别')
  await screen.getByRole('searchbox').fill('hsy')
  await expectText('共1 种货品(总库存15.00 ￥900.00)')

  await tap('花生油')
  await tap('报损')
  await expectText('https://shop.example/desk')
  await screen.getByRole('textbox', { name: '报损数量' }).fill('2.375')
  await screen.getByRole('radio', { name: '破损' }).check()
  await tap('保存')
  await expectNotice(page, '保存成功')
  await expectPage('goods/crud/detail')
  await tap('报损')
  await screen.getByRole('textbox', { name: '报损数量' }).fill('14')
  await screen.getByRole('radio', { name: '破损' }).check()
  await tap('保存')
  await expectNotice(page, '报损数量不能大于库存数量')
  const { ScrapOrderStatList: losses } = await store.callApi<ScrapOrderPage>('POST', '/scraporder/list', { Page: 1, PageSize: 20 })
  expect(losses).toMatchObject([{ ScrapCount: 2.375, StoreCountAfter: 12.625, LossMoney: 142.5 }])

  await tap('返回')
  await page.getByRole('button', { name: '确定' }).tap()
  await expectPage('goods/crud/detail')
  await tap('进销记录')
  await expectText('总数：5')
  await expectText('折扣额:25.00')
  await tap('返回')
  await tap('返回')
  await expectText('共1 种货品(总库存12.625 ￥757.50)')
  await tap('出货')
  await expectPage('index/billing/billing')
  await expectText('￥85.00 × 1个')
})

test('a loss can be booked only in a warehouse that has enough stock; turning off stock tracking asks before it clears the stock', async () => {
  const second = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '后仓', Status: 1, Rank: 2 })
  const oil = await store.addGoods({ ProductName: '花生油', Amount: 6, UnitCost: 60, WarehouseID: second })
  site.db.run('update product set WarehouseID = 1 where ProductID = ?', oil.ProductID)
  const { page, screen, tap, expectText, expectPage } = await openGoodsList()
  await tap('花生油')
  await tap('报损')
  await expectText('后仓(6)')
  await screen.getByRole('textbox', { name: '报损数量' }).fill('2')
  await screen.getByRole('radio', { name: '破损' }).check()
  await tap('仓库名')
  await page.getByText('主仓库(0)').tap()
  await tap('保存')
  await expectNotice(page, '报损数量不能大于库存数量')
  await tap('仓库名')
  await page.getByText('后仓(6)').tap()
  await tap('保存')
  await expectPage('goods/crud/detail')

  await tap('编辑')
  await screen.getByRole('switch', { name: '是否零库存' }).tap()
  await tap('保存')
  await page.getByText('现有库存4个会清零').waitFor()
  await page.getByRole('button', { name: '取消' }).last().tap()
  expect(await screen.getByRole('switch', { name: '是否零库存' }).isChecked()).toBe(true)
  expect(await store.callApi<Product>('GET', `/product/${oil.ProductID}`)).toMatchObject({ Amount: 4, IsZeroStock: 0 })
  await tap('保存')
  await page.getByRole('button', { name: '确定' }).tap()
  await expectNotice(page, '修改成功')
  expect(await store.callApi<Product>('GET', `/product/${oil.ProductID}`)).toMatchObject({ Amount: 0, IsZeroStock: 1 })
})

test('in the product list, a storekeeper sees no costs and can\'t press the button for purchases', async () => {
  await store.addGoods({ ProductName: '大米', Amount: 10, UnitCost: 40, PurchaseCost: 41, RetailPrice: 50 })
  const { screen, expectText } = await openGoodsList(store.signIn(store.addEmployee('小杨', 5)))
  await expectText('大米')
  expect(await screen.innerText()).not.toMatch(/采:|\(￥|总库存/)
  expect(await screen.getByRole('button', { name: '采购' }).first().isDisabled()).toBe(true)
})

test('a sale uses the latest price, unit and kind of customer, even if the list where they were chosen was outdated', async () => {
  const soap = await store.addGoods({ ProductName: '洗衣液', Amount: 50, UnitCost: 10, RetailPrice: 34.9, PurchaseCost: 20 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '李记洗衣店', CustomerType: 0 })
  const { page, screen, tap, expectText, expectPage } = await openGoodsList()
  await expectText('洗衣液')
  const picker = await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const tapInPicker = (name: string | RegExp) => picker.locator(topPage).getByRole('button', { name }).first().tap()
  await tapInPicker('选择货品')
  const row = picker.locator(topPage).locator('.entry', { hasText: '洗衣液' })
  await row.getByText('￥34.90').waitFor()

  const UnitID = await store.callApi<number>('POST', '/unit', { UnitName: '大桶' })
  site.db.update('product', { RetailPrice: 39.9, WholesalePrice: 36, UnitID }, { ProductID: soap.ProductID })

  // The reply to the search never arrives, so the row shows what the phone has stored.
  await page.route('**/product/list/page/v2/**', () => {})
  await screen.getByRole('searchbox').fill('洗衣')
  await expectText('￥34.90')
  await tap('出货')
  await expectPage('index/billing/billing')
  await expectText('￥39.90 × 1大桶')

  await row.getByRole('button', { name: '增加' }).tap()
  await tapInPicker('选好了')
  await picker.locator(topPage).getByText('￥39.90 × 1大桶').first().waitFor()
  await tapInPicker(/^客户/)
  const customer = picker.locator(topPage).locator('.entry', { hasText: '李记洗衣店' })
  await customer.waitFor()
  site.db.update('customer', { CustomerType: 1 }, { CustomerID })
  await customer.getByRole('button').first().tap()
  await picker.locator(topPage).getByText('￥36.00 × 1大桶').first().waitFor()
})
