import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import { rightsOfRole } from '#server/requests/roles.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const cups = await store.addGoods({ ProductName: '茶杯', InitialStock: 12, Amount: 12 })
const [mainWarehouseID] = (await store.callApi<{ WarehouseID: number }[]>('GET', '/warehouses')).map(({ WarehouseID }) => WarehouseID)
const storekeeperID = store.addEmployee('老周', 5)
const salespersonID = store.addEmployee('小杨', 4)
const branchID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '城东分店', Status: 1, Rank: 100 })
await store.callApi('POST', '/warehouse', { WarehouseID: mainWarehouseID, WarehouseName: '主仓库', UserID: storekeeperID, Status: 1, Rank: 1 })

/** Stock of the main warehouse, stock of the branch, and cash. */
const fetchStockAndCash = async () => {
  const fetchStock = async (WarehouseID?: number) => {
    const { Products } = await store.callApi<{ Products: Product[] }>('POST', '/product/warehouse/list/page', {
      WarehouseID, ProductTypeID: -1, ProductStatus: -1,
    })
    return Products.find(({ ProductID }) => ProductID === cups.ProductID)?.Amount
  }
  const accounts = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
  return [await fetchStock(mainWarehouseID), await fetchStock(branchID), accounts.find(({ SettleAccountName }) => SettleAccountName === '现金')?.Balance]
}

const transferActions = (page: Page) => ({
  ...phoneActions(page),
  chooseInSheet: (text: string) => page.getByRole('dialog').last().getByText(text, { exact: true }).tap(),
})

test('a transfer moves products to another warehouse for a fee, and voiding it returns both', async () => {
  const page = await store.openPage('/pages/warehouse/warehouseDetail/warehouseDetail')
  const { screen, tap, chooseInSheet, confirm } = transferActions(page)
  await tap('调拨开单')
  await tap('选择货品')
  await expectNotice(page, '请选择调出仓库')
  await tap(/^调出仓库/)
  await chooseInSheet('主仓库')
  await screen.getByRole('button', { name: /^调入仓库\s*城东分店$/ }).waitFor()

  await tap('选择货品')
  await tap('增加 茶杯')
  await screen.getByRole('textbox', { name: '数量 茶杯' }).fill('13')
  await tap('选好了')
  await screen.getByRole('textbox', { name: '调拨费用' }).fill('10')
  await tap('确认保存')
  await expectNotice(page, '【茶杯】库存不足！')
  await screen.getByRole('textbox', { name: '数量 茶杯' }).fill('5')

  // The form must stay after a lost reply, and saving it again must not add a second transfer.
  await loseNextReply(page, '**/stocktransfer/*')
  await tap('确认保存')
  await expectNotice(page, '网络异常')
  await tap('确认保存')
  await expectNotice(page, '保存成功')
  expect(await fetchStockAndCash()).toEqual([7, 5, -10])

  // The storekeeper has no right to money, and so can't enter a fee or void a transfer that had one.
  const storekeeper = transferActions(await store.openPage('/pages/warehouse/warehouseDetail/warehouseDetail', store.signIn(storekeeperID)))
  await storekeeper.tap('调拨开单')
  await storekeeper.screen.getByText(/^调拨费用/).locator('..').getByText('没有相关权限').waitFor()
  await storekeeper.screen.page().goBack()
  await storekeeper.tap(/^主仓库 → 城东分店/)
  await storekeeper.tap('作废')
  await expectNotice(storekeeper.screen.page(), '没有相关权限')

  await screen.getByRole('button', { name: /^主仓库 → 城东分店/ }).tap()
  await tap('作废')
  await confirm()
  await expectNotice(page, '已作废')
  await screen.getByText('无记录').waitFor()
  expect(await fetchStockAndCash()).toEqual([12, 0, 0])
})

test('with two-step stock, sold products leave the warehouse when the storekeeper confirms it, and only once', async () => {
  const owner = transferActions(await store.openPage('/pages/warehouse/warehouseSetting/warehouseSetting'))
  const toggle = owner.screen.getByRole('switch')
  await toggle.tap()
  await owner.confirm()
  await expect.poll(() => site.db.get('select StockInOut from store where StoreID = ?', store.StoreID)).toEqual({ StockInOut: 1 })

  await store.sell(cups, 2, 10)
  expect((await fetchStockAndCash())[0]).toBe(12)
  await toggle.tap()
  await expectNotice(owner.screen.page(), '还存在未执行完成的出入库单')
  expect(await toggle.isChecked()).toBe(true)

  const list = '/pages/warehouse/warehouseDetail/warehouseDetail?orderType=CKD'
  const salesperson = transferActions(await store.openPage(list, store.signIn(salespersonID)))
  await salesperson.tap(/^销售单 XSD1/)
  await salesperson.tap('确认出库')
  await expectNotice(salesperson.screen.page(), '需要仓库管理员或老板权限')

  // Two people who may confirm a sale have it open. The second one must be told that it was already confirmed.
  const [first, second] = [
    transferActions(await store.openPage(list, store.signIn(storekeeperID))), transferActions(await store.openPage(list)),
  ]
  for (const phone of [first, second]) {
    await phone.tap(/^销售单 XSD1/)
    await phone.screen.getByRole('checkbox', { name: '茶杯' }).waitFor()
  }
  await first.tap('确认出库')
  await expectNotice(first.screen.page(), '保存成功')
  await second.tap('确认出库')
  await expectNotice(second.screen.page(), '已出库')
  await second.screen.getByText('无记录').waitFor()
  expect((await fetchStockAndCash())[0]).toBe(10)
})

test('with two-step stock, a purchase can be marked as arrived, and then waits for the warehouse to confirm it', async () => {
  const purchase = {
    PurchaseOrder: { TotalPriceFinal: 0, IsArrival: 0 },
    PurchaseOrderProducts: [{ ProductID: cups.ProductID, Amount: 7 }],
  }
  const orderID = await store.callApi<number>('POST', '/purchaseorder', purchase)
  const page = await store.openPage(`/pages/detail/purchases/purchaseOrder/purchaseOrder?orderID=${orderID}`)
  const { screen, tap } = transferActions(page)
  await tap('修改')
  await screen.getByRole('switch', { name: '是否到货' }).tap()
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(await store.callApi('POST', '/stockins', {})).toMatchObject([{ Source: 'JHD', ROrderID: orderID, StockInOuItems: [{ Amount: 7 }] }])
})

test('a transfer can be confirmed in parts, and the second warehouse can take in only what has left the first', async () => {
  const StockTransfer = { OutWarehouseID: mainWarehouseID, InWarehouseID: branchID }
  await store.callApi('POST', '/stocktransfer', { StockTransfer, StockTransferItems: [{ ProductID: cups.ProductID, Amount: 10 }] })
  const page = await store.openPage('/pages/warehouse/warehouseDetail/warehouseDetail?orderType=CKD')
  const { screen, tap } = transferActions(page)
  await tap(/^调拨单 DBD/)
  await screen.getByRole('textbox', { name: '数量 茶杯' }).fill('6')
  await loseNextReply(page, '**/stockinout/out/*')
  await tap('确认出库')
  await expectNotice(page, '网络异常')
  await tap('确认出库')
  await expectNotice(page, '保存成功')
  await screen.getByRole('button', { name: /^调拨单 DBD.*剩余.*4/ }).waitFor()

  // Until the late reply arrives, the same transfer must not be tapped in the list of what still has to leave.
  await page.route('**/stockins/*', async call => {
    await page.waitForTimeout(600)
    await call.continue()
  }, { times: 1 })
  await screen.getByRole('tab', { name: '入库', exact: true }).tap()
  await tap(/^调拨单 DBD/)
  const quantityField = screen.getByRole('textbox', { name: '数量 茶杯' })
  await quantityField.fill('10')
  await tap('确认入库')
  await expectNotice(page, '入库数量不能大于待入库数量')
  await quantityField.fill('6')
  await tap('确认入库')
  await expectNotice(page, '保存成功')
  await expect.poll(async () => (await fetchStockAndCash()).slice(0, 2)).toEqual([4, 6])

  // Three pieces leave, but the reply gets lost. When the phone wakes up, it must notice this, and offer only the last piece.
  await screen.getByRole('tab', { name: '出库', exact: true }).tap()
  await tap(/^调拨单 DBD/)
  await quantityField.fill('3')
  await loseNextReply(page, '**/stockinout/out/*')
  await tap('确认出库')
  await expectNotice(page, '网络异常')
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expectNotice(page, '数量已更新，请核对后再保存')
  expect(await quantityField.inputValue()).toBe('1')
  await tap('确认出库')
  await expectNotice(page, '保存成功')
  await expect.poll(async () => (await fetchStockAndCash())[0]).toBe(0)
})

test('products that are sold but still wait to leave the warehouse can\'t be sold again', async () => {
  const paint = await store.addGoods({ ProductName: '防水涂料', RetailPrice: 188, InitialStock: 13, Amount: 13 })
  const oil = await store.addGoods({ ProductName: '清漆', RetailPrice: 20, InitialStock: 5, Amount: 5 })
  const lines = [[paint, 10], [oil, 3]] as const
  await store.callApi('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 0 }, SaleOrderProducts: lines.map(([{ ProductID }, Amount]) => ({ ProductID, Amount })),
  })

  const page = await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const { screen, tap } = transferActions(page)
  await tap('选择货品')
  await screen.getByText(/库存：3/).waitFor()
  for (const name of ['防水涂料', '清漆']) {
    await screen.getByRole('textbox', { name: `数量 ${name}` })
      .or(screen.getByRole('button', { name: `增加 ${name}` }))
      .first()
      .tap()
  }
  for (const name of ['防水涂料', '清漆']) await screen.getByRole('textbox', { name: `数量 ${name}` }).fill('4')
  await tap('选好了')
  await tap('确认保存')
  const notice = page.getByRole('dialog').filter({ hasText: '库存数量不足' })
  await notice.getByText(/【防水涂料】.*3[^]*【清漆】.*2/).waitFor()
})

test('a storekeeper can report a loss in their own warehouse, and sees the latest stock if it is too low for that', async () => {
  const board = await store.addGoods({ ProductName: '石膏板', Spec: '12mm', InitialStock: 20, Amount: 20 })
  const yardKeeperID = store.addEmployee('李库', 5)
  const yardID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '东郊仓', UserID: yardKeeperID, Status: 1, Rank: 200 })
  const { ProductID } = board
  const saveStockCheck = (NewStockAmount: number) => store.callApi('POST', '/productcheckstockpost', {
    ProductCheckStock: { WarehouseID: yardID },
    ProductCheckStockDetails: [{ ProductID, NewStockAmount }],
  })
  await saveStockCheck(5)

  const yardKeeper = { ...store.signIn(yardKeeperID), roleStr: rightsOfRole(5).join(',') }
  const page = await store.openPage(`/pages/goods/reportLoss/reportLoss?productID=${ProductID}&warehouseID=${mainWarehouseID}`, yardKeeper)
  const { screen, tap } = transferActions(page)
  await screen.getByText('东郊仓(5)').waitFor()
  await screen.getByRole('textbox', { name: '报损数量' }).fill('3')
  await screen.getByRole('radio', { name: '破损' }).check()
  await saveStockCheck(1)
  await tap('保存')
  await expectNotice(page, '报损数量不能大于库存数量')
  await screen.getByText('东郊仓(1)').waitFor()
  expect(await screen.getByRole('textbox', { name: '报损数量' }).inputValue()).toBe('3')

  // A storekeeper's stock check begins with their own warehouse, even if its stock is 0.
  await saveStockCheck(0)
  const stockCheck = transferActions(await store.openPage(`/pages/goods/crud/detail?id=${ProductID}`, yardKeeper))
  await stockCheck.tap('盘点')
  await stockCheck.screen.getByRole('button', { name: /^仓库\s*东郊仓/ }).waitFor()
  await stockCheck.tap(/^石膏板/)
  await stockCheck.page.getByRole('dialog', { name: '石膏板 12mm' }).getByRole('textbox', { name: '实存数量' }).fill('2')
  await stockCheck.page.getByRole('dialog').getByRole('button', { name: '保存' }).tap()
  await stockCheck.tap('保存')
  await expectNotice(stockCheck.page, '保存成功')
  expect(await store.callApi('GET', `/product/${ProductID}`)).toMatchObject({ Amount: 22 })
})

test('a stock check of 1,010 products is saved in parts of 500, one with each tap', async () => {
  site.db.run(`
    with recursive n (i) as (select 1 union all select i + 1 from n where i < 1010)
    insert into product (StoreID, ProductName, UnitID, Created) select ?, '螺丝 M' || i, 1, '' from n`, store.StoreID)
  const screws = (await store.callApi<Product[]>('GET', '/products')).filter(({ ProductName }) => ProductName.startsWith('螺丝'))
  const counted = screws.map(goods => ({
    ...goods, unitName: '个', count: 0, price: 0, depositCount: 0, realCount: 7, cost: 0,
    countedAt: Date.now(), profitLossCount: '7', profitLossPrice: '0.00',
  }))
  const page = await store.openPage('/pages/detail/inventory/inventory', { ...store.owner, shoppingArr: counted })
  const { tap, expectText } = transferActions(page)
  await tap(/^仓库/)
  await page.getByRole('dialog').getByText('主仓库').tap()
  await expectText('盈亏数量 (7070)')
  await loseNextReply(page, '**/productcheckstockpost/*')
  for (const notice of ['网络异常', '前500种货品已保存，还剩510种', '前500种货品已保存，还剩10种', '保存成功']) {
    await tap('保存')
    await expectNotice(page, notice)
  }
  expect(site.db.all(
    'select count(*) as Goods from productcheckstockdetail join product using (ProductID) where product.ProductName like ? group by OrderID',
    '螺丝%',
  )).toEqual([{ Goods: 500 }, { Goods: 500 }, { Goods: 10 }])
  expect(new Set(
    (await store.callApi<Product[]>('GET', '/products'))
      .filter(({ ProductName }) => ProductName.startsWith('螺丝'))
      .map(({ Amount }) => Amount),
  )).toEqual(new Set([7]))
})

test('two sizes of the same product are told apart when they leave the warehouse, and afterwards', async () => {
  const sizes = await Promise.all(['L 蓝', 'XL 蓝'].map(Spec => store.addGoods({ ProductName: '工装裤', Spec, Amount: 9 })))
  const orderID = await store.callApi<number>('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 0 }, SaleOrderProducts: sizes.map(({ ProductID }, index) => ({ ProductID, Amount: index + 2 })),
  })
  const page = await store.openPage('/pages/warehouse/warehouseDetail/warehouseDetail?orderType=CKD')
  const { screen, tap, expectText } = transferActions(page)
  await tap(new RegExp(`^销售单 XSD${orderID}`))
  for (const size of ['L 蓝', 'XL 蓝']) await expectText(`规格：${size}`)
  await tap('确认出库')
  await expectNotice(page, '保存成功')
  await screen.getByText('已出库').first().tap()
  await tap(new RegExp(`XSD${orderID}`))
  for (const size of ['L 蓝', 'XL 蓝']) await screen.getByText(size, { exact: true }).waitFor()
})

test('in Uyghur too, a transfer names its warehouses from left to right, as its arrow points', async () => {
  const plates = await store.addGoods({ ProductName: '盘子', Amount: 5 })
  await store.callApi('POST', '/stocktransfer', {
    StockTransfer: { OutWarehouseID: mainWarehouseID, InWarehouseID: branchID },
    StockTransferItems: [{ ProductID: plates.ProductID, Amount: 2 }],
  })
  const { screen } = phoneActions(await store.openPage('/pages/warehouse/warehouseDetail/warehouseDetail', { ...store.owner, Language: 'zh_UEY' }))
  const positions = await screen.getByText('→').first().evaluate(({ childNodes }) => ['→', '城'].map(letter => {
    const range = document.createRange()
    const text = [...childNodes].find(({ textContent }) => textContent?.includes(letter))
    if (text) range.setStart(text, text.textContent?.indexOf(letter) ?? 0)
    if (text) range.setEnd(text, range.startOffset + 1)
    return range.getBoundingClientRect().left
  }))
  expect(positions).toEqual(positions.toSorted((a, b) => a - b))
  expect(new Set(positions).size).toBe(2)
})

test('in Vietnamese, where "void" and "cancel" are the same word, the buttons of the question have different texts', async () => {
  const ID = await store.callApi<number>('POST', '/stocktransfer', {
    StockTransfer: { OutWarehouseID: mainWarehouseID, InWarehouseID: branchID },
    StockTransferItems: [{ ProductID: (await store.addGoods({ ProductName: 'Ly', Amount: 5 })).ProductID, Amount: 2 }],
  })
  const { page, tap } = phoneActions(
    await store.openPage(`/pages/warehouse/allocationDetail/allocationDetail?orderID=${ID}`, { ...store.owner, Language: 'vi_VN' }),
  )
  await tap('Hủy phiếu')
  await page.getByRole('dialog').getByRole('button').first().waitFor()
  expect(await page.getByRole('dialog').getByRole('button').allTextContents()).toEqual(['Không', 'Hủy phiếu'])
})
