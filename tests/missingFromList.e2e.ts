/*
 * Checks that a search which finds only a hidden record names the reason instead of claiming that
 * there is no record. The records created at the top each lack what some list asks for, and a
 * table pairs every list with a search, the expected reason and the page that a tap on it opens. A
 * second test covers a product that is in stock, but in another warehouse.
 */
import { expect, test } from 'vitest'
import type { Warehouse } from '#model/stock.ts'
import { phoneActions } from './phoneActions.ts'
import { startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
await store.addGoods({ ProductName: '保鲜膜', Amount: 5, RetailPrice: 1, Status: false })
await store.addGoods({ ProductName: '送货上门', IsZeroStock: 1, RetailPrice: 5 })
// No `Amount` is given, so the product has no stock and the sale picker hides it.
await store.addGoods({ ProductName: '大米', RetailPrice: 3 })
/**
 * Without a member level and an opening debt, this customer is missing from both the list of
 * members and the list of debtors.
 */
const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '蓝天幼儿园', Mobile: '13900000001' })
await store.callApi('POST', '/supplier', { SupplierName: '粮油店' })

const billing = '/pages/index/billing'
const quotation = '/pages/personal/pages/personal/quotation/customerQuotation'
const goodsPage = 'goods/crud/detail'
const customerPage = 'index/guest/crud/detail'

test.each([
  ['the product list', '/pages/goods/goods', '保鲜膜', '保鲜膜已停售', goodsPage],
  ['the product picker of a sale', `${billing}/selectGoods/selectGoods?from=sales_sale`, '大米', '大米没有库存', goodsPage],
  ['the product picker of a purchase', `${billing}/selectGoods/selectGoods?from=purchase`, '送货', '送货上门是零库存货品', goodsPage],
  ['the product picker of a stock check', `${billing}/selectInventoryProduct/selectInventoryProduct`, '保鲜膜', '保鲜膜已停售', goodsPage],
  ['the product picker of a quotation', `${quotation}/selectQuotationGoods?id=${CustomerID}`, '保鲜膜', '保鲜膜已停售', goodsPage],
  ['the list of members', `${billing}/selectGuest/selectGuest?isDefault=1&type=2`, '蓝天', '蓝天幼儿园不是会员', customerPage],
  ['the list of customers with debts', '/pages/index/guest/guest', '蓝天', '蓝天幼儿园没有欠款', customerPage],
  ['the list of suppliers with debts', '/pages/index/supplier/supplier', '粮油', '粮油店没有欠款', 'index/supplier/crud/detail'],
])('if a search in %s finds only a record that is hidden there, the page says why it is hidden, and a tap opens it', async (_, address, search, reason, record) => {
  const { page, screen, tap, expectPage, expectText } = phoneActions(
    await store.openPage(address, { ...store.owner, guestDebt: true, supplierSetting: true }),
  )
  await screen.getByRole('searchbox').fill(search)
  // The list is searched, and so drawn again, a moment after the last key press.
  await page.waitForTimeout(500)
  await expectText(reason)
  if (address.includes('sales_sale')) await expectText('共0 种库存大于0货品')
  // `count` doesn't wait, so this comes after the reason has appeared and the result of the search
  // is on the page.
  expect(await screen.getByText('无记录').count()).toBe(0)
  await tap(reason)
  await expectPage(record)
})

test('if a product is only in another warehouse, the product picker says that this warehouse has none, not that it is sold out', async () => {
  await store.addGoods({ ProductName: '面粉', Amount: 5, RetailPrice: 2 })
  const warehouseID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '二号仓', Status: true })
  // Fetched after the new warehouse was created, so that the list handed to the page includes it.
  const warehouseList = await store.callApi<Warehouse[]>('GET', '/warehouses')
  const { screen, expectText } = phoneActions(
    await store.openPage(`${billing}/selectGoods/selectGoods?from=sales_sale&warehouseID=${warehouseID}`, { ...store.owner, warehouseList }),
  )
  await screen.getByRole('searchbox').fill('面粉')
  await expectText('面粉在该仓库没有库存')
})
