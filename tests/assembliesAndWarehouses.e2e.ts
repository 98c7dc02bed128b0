import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import type { Product, ProductPage } from '#model/goods.ts'
import type { Warehouse } from '#model/stock.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const assemblyActions = (page: Page) => {
  const actions = phoneActions(page)
  return { ...actions, field: (name: string) => actions.screen.getByRole('textbox', { name, exact: true }) }
}

test('a product can be assembled from its parts and taken apart, but an assembly can\'t be voided once its product has been sold', async () => {
  const tea = await store.addGoods({ ProductName: '龙井', Amount: 5, UnitCost: 20, RetailPrice: 40 })
  const cup = await store.addGoods({ ProductName: '瓷杯', Amount: 20, UnitCost: 5, RetailPrice: 10 })
  const box = await store.addGoods({ ProductName: '茶礼盒', RetailPrice: 80 })
  const fetchStock = () => Promise.all([tea, cup, box].map(async ({ ProductID }) =>
    (await store.callApi<Product>('GET', `/product/${ProductID}`)).Amount))
  const fetchCash = async () => (await store.callApi<SettleAccount[]>('GET', '/settleaccounts'))
    .find(({ SettleAccountName }) => SettleAccountName === '现金')?.Balance

  const page = await store.openPage(`/pages/goods/crud/detail?id=${box.ProductID}`)
  const { screen, tap, field, confirm, expectPage } = assemblyActions(page)
  await tap(/^货品组件/)
  await tap('选择货品')
  await tap('增加 龙井')
  await tap('增加 瓷杯')
  await tap('增加 瓷杯')
  await tap('选好了')
  await tap('保存')
  await expectNotice(page, '保存成功')

  await expectPage('goods/crud/detail')
  await tap('组合')
  await field('数量').fill('123456')
  expect(await field('数量').evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBeLessThanOrEqual(0)
  await tap('确认保存')
  await page.getByText('【瓷杯】库存数量不足，当前库存为:20').waitFor()
  await page.getByRole('button', { name: '知道了' }).tap()
  await field('数量').fill('2.5')
  await tap('确认保存')
  await expectNotice(page, '请输入整数')
  await field('数量').fill('3')
  await field('组合费用').fill('6')
  // The reply gets lost. The next tap must find this assembly saved, although too little tea is left for a second one.
  await loseNextReply(page, '**/productassemble/*')
  await tap('确认保存')
  await expectNotice(page, '网络异常')
  await tap('确认保存')
  await expectNotice(page, '保存成功')
  await expectPage('goods/crud/detail')
  expect([await fetchStock(), await fetchCash(), (await store.callApi<Product>('GET', `/product/${box.ProductID}`)).UnitCost])
    .toEqual([[2, 14, 3], -6, 32])

  const voidAssembly = async () => {
    await page.goto(`${site.url}/#/pages/assemble/assemble`)
    await page.reload()
    await tap(/茶礼盒/)
    await tap('作废')
    await confirm()
  }
  await voidAssembly()
  await expectNotice(page, '已作废')
  expect([await fetchStock(), await fetchCash()]).toEqual([[5, 20, 0], 0])

  await store.callApi('POST', '/productassemble', {
    data: {},
    items: [
      { ProductID: tea.ProductID, Amount: 3, Price: 40, Type: 0 },
      { ProductID: cup.ProductID, Amount: 6, Price: 10, Type: 0 },
      { ProductID: box.ProductID, Amount: 3, Price: 80, Type: 1 },
    ],
  })
  await store.sell(box, 2, 80)
  await voidAssembly()
  await expectNotice(page, '【茶礼盒】库存数量不足，当前库存为:1')
  expect(await fetchStock()).toEqual([2, 14, 1])

  await page.goto(`${site.url}/#/pages/goods/crud/detail?id=${box.ProductID}`)
  await page.reload()
  await tap('拆分')
  await screen.getByText('拆分数量').waitFor()
  await tap('确认保存')
  await expectNotice(page, '保存成功')
  await expect.poll(fetchStock).toEqual([3, 16, 0])
})

test('a second warehouse can be added and disabled, but the main warehouse can\'t be disabled or deleted', async () => {
  const employeeID = store.addEmployee('阿强', 2)
  const fetchWarehouses = () => store.callApi<Warehouse[]>('GET', '/warehouses')
  const page = await store.openPage('/pages/warehouse/warehouse')
  const { screen, tap, field, confirm, expectPage } = assemblyActions(page)
  await tap('创建仓库')
  await field('仓库名称').fill('主仓库')
  await tap('保存')
  await expectNotice(page, '仓库名称已存在')
  await field('仓库名称').fill('后街仓库')
  await field('排序').fill('0')
  await tap(/^仓库负责人/)
  await page.getByRole('dialog').last().getByText('阿强').tap()
  await tap('保存')
  await expectNotice(page, '保存成功')
  await expectPage('warehouse/warehouse')
  await screen.getByText('仓库负责人：阿强').waitFor()
  const [main, back] = await fetchWarehouses()
  expect([main, back]).toMatchObject([{ IsMain: 1 }, { WarehouseName: '后街仓库', UserID: employeeID, Rank: 1, Status: 1 }])

  const rice = await store.addGoods({ ProductName: '大米', Amount: 8, UnitCost: 3, WarehouseID: back?.WarehouseID })
  await tap(/^后街仓库/)
  await tap('删除')
  await confirm()
  await expectNotice(page, '仓库已有业务数据，不能删除')
  await screen.getByRole('switch').tap()
  await tap('保存')
  await page.getByText('仓库里还有货品，停用后不能再出货和调拨，是否停用？').waitFor()
  await confirm()
  await expectNotice(page, '保存成功')
  await expectPage('warehouse/warehouse')
  await screen.getByText('停用').waitFor()
  await tap(/^主仓库/)
  await field('仓库名称').waitFor()
  expect([await screen.getByRole('button', { name: '删除' }).count(), await screen.getByRole('switch').count()]).toEqual([0, 0])

  await page.goto(`${site.url}/#/pages/warehouse/selectWarehouse/selectWarehouse`)
  await page.reload()
  await screen.getByText('主仓库').waitFor()
  expect(await screen.getByText('后街仓库').count()).toBe(0)
  const warehouseGoods = await store.callApi<ProductPage>('POST', '/product/warehouse/list/page', {
    WarehouseID: back?.WarehouseID, Name: '大米', ProductTypeID: -1, ProductStatus: -1,
  })
  expect(warehouseGoods.Products).toMatchObject([{ ProductID: rice.ProductID, Amount: 8 }])
})

test('a purchase for a warehouse that a colleague has just disabled can be saved for another one without entering it again', async () => {
  const WarehouseID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '旧仓', Status: 1 })
  const { ProductID } = await store.addGoods({ ProductName: '面粉', PurchaseCost: 3, RetailPrice: 5 })
  const savedPurchaseID = await store.callApi<number>('POST', '/purchaseorder', {
    PurchaseOrder: { WarehouseID },
    PurchaseOrderProducts: [{ ProductID, Amount: 1 }],
  })
  const page = await store.openPage('/pages/index/billing/billing?hover=1&purchaseButtonTag=1')
  const { screen, tap } = assemblyActions(page)
  const choose = async (name: string) => {
    await tap(/^仓库/)
    await page.getByRole('option', { name }).tap()
  }
  await choose('旧仓')
  await tap('选择货品')
  await screen.locator('.entry', { hasText: '面粉' }).getByRole('button', { name: '增加' }).tap()
  await tap('选好了')
  await choose('主仓库')
  await expectNotice(page, '已存在选择的货品，无法更改仓库')

  await store.callApi('POST', '/warehouse', { WarehouseID, WarehouseName: '旧仓', Status: 0 })
  await page.clock.setFixedTime(Date.now() + 5000)
  await tap('确认保存')
  await expectNotice(page, '仓库“旧仓”已停用，请选择其他仓库')
  await choose('主仓库')
  await screen.getByRole('button', { name: /^仓库.*主仓库/ }).waitFor()
  await page.clock.setFixedTime(Date.now() + 15_000)
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  await page.goto(`${site.url}/#/pages/detail/purchases/purchaseOrder/purchaseOrder?orderID=${savedPurchaseID}`)
  await screen.getByText('旧仓').waitFor()
})

test('if its warehouse is disabled, an open sale changes to the main warehouse, while a stock check asks for another one', async () => {
  await store.addGoods({ ProductName: '蜂蜜', RetailPrice: 30, Amount: 6 })
  const openWithDisabledWarehouse = async (address: string) => {
    const WarehouseID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '小仓', Status: 1 })
    const page = await store.openPage(address)
    const phone = assemblyActions(page)
    await phone.tap(/^仓库/)
    await page.getByRole('option', { name: '小仓' }).tap()
    await phone.screen.getByRole('button', { name: /^仓库.*小仓/ }).waitFor()
    await store.callApi('POST', '/warehouse', { WarehouseID, WarehouseName: `旧仓${WarehouseID}`, Status: 0 })
    await page.reload()
    return phone
  }
  const sale = await openWithDisabledWarehouse('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  await sale.screen.getByRole('button', { name: /^仓库.*主仓库/ }).waitFor()
  await sale.tap('选择货品')
  await sale.screen.locator('.entry', { hasText: '蜂蜜' }).waitFor()

  const stockCheck = await openWithDisabledWarehouse('/pages/detail/inventory/inventory')
  await stockCheck.screen.getByRole('button', { name: /^仓库.*请选择仓库/ }).waitFor()
})
