import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { PurchaseOrderInfo } from '#model/purchase.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { setCurrentBalance } from '#server/ledger/typedBalances.ts'
import { rightsOfRole } from '#server/requests/roles.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const [cash] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')

const createLine = ({ ProductID }: Product, Amount: number, Price: number) =>
  ({ ProductID, Amount, Price, TotalPrice: Amount * Price, TotalPriceFinal: Amount * Price })
type Line = ReturnType<typeof createLine>
const createHeader = (lines: Line[], fields: object) => {
  const TotalPrice = lines.reduce((sum, line) => sum + line.TotalPrice, 0)
  return { SettleAccountID: cash?.SettleAccountID, TotalPrice, TotalPriceFinal: TotalPrice, ...fields }
}
const sell = (fields: object, ...lines: Line[]) =>
  store.callApi<number>('POST', '/salesorderinfo', { SalesOrder: createHeader(lines, fields), SaleOrderProducts: lines })
const fetchDebt = async (CustomerID: number) => (await store.callApi<Customer>('GET', `/customer/${CustomerID}`)).Receivables

const open = async (view: string, orderID: number) => phoneActions(await store.openPage(`/pages/detail/${view}?orderID=${orderID}`))
const billing = `${topPage}[data-route="pages/index/billing/billing"]`

test('returning products of a sale on credit first lowers the customer\'s debt, and the next return starts with the products that are left', async () => {
  const hammer = await store.addGoods({ ProductName: '羊角锤', RetailPrice: 50, Amount: 20 })
  const cable = await store.addGoods({ ProductName: '电缆', RetailPrice: 10, Amount: 20 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '鲍勃' })
  const orderID = await sell({ CustomerID, Pay: 100 }, createLine(hammer, 5, 50), createLine(cable, 13, 10))

  const { page, tap, field, expectText, confirm } = await open('sales/saleOrder/saleOrder', orderID)
  await tap('退货')
  await page.locator(billing).waitFor()
  await expectText('￥380.00')
  expect(await field('本单实退').inputValue()).toBe('100.00')
  await tap(/^客户/)
  await expectNotice(page, '退货单属于原单据的客户或供应商，不能更换')
  await tap('删除 电缆')
  await tap(/^羊角锤/)
  const editor = page.getByRole('dialog', { name: '羊角锤' })
  await editor.getByRole('textbox', { name: '数量' }).fill('6')
  await editor.getByRole('button', { name: '保存' }).tap()
  await expectNotice(page, '该货品数量不能超过销售单中货品的数量')
  await editor.getByRole('textbox', { name: '数量' }).fill('1')
  await editor.getByRole('button', { name: '保存' }).tap()
  await editor.waitFor({ state: 'detached' })
  expect(await field('折后应退').inputValue()).toBe('50.00')
  expect(await field('本单实退').inputValue()).toBe('0.00')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(await fetchDebt(CustomerID)).toBe(230)

  await page.locator(`${topPage}[data-route="pages/detail/sales/saleOrder/saleOrder"]`).waitFor()
  await expectText('￥230.00')
  await tap('退货')
  await page.locator(billing).waitFor()
  await expectText('￥330.00')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  await expect.poll(() => fetchDebt(CustomerID)).toBe(0)
  await page.locator(`${topPage}[data-route="pages/detail/sales/saleOrder/saleOrder"]`).waitFor()
  await tap('退货')
  await expectNotice(page, '该单据的货品已全部退回')
  await tap('删除')
  await confirm()
  await expectNotice(page, '该单据已有退货，请先删除退货单')
})

test('a return gives back card balance and points as they were paid, and the refund in money can be changed', async () => {
  const tea = await store.addGoods({ ProductName: '龙井', RetailPrice: 10, Amount: 20 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '汤姆', MemberLevel: 3 })
  const { StoreID } = await store.callApi<Customer>('GET', `/customer/${CustomerID}`)
  setCurrentBalance({ db: site.db, StoreID }, 'card', CustomerID, 0, 30)
  setCurrentBalance({ db: site.db, StoreID }, 'points', CustomerID, 0, 5000)
  const orderID = await sell({ CustomerID, CardPay: 30, PointPay: 20, PointTransPrice: 0.2, Pay: 69.8 }, createLine(tea, 10, 10))

  const { page, tap, field, expectText } = await open('sales/saleOrder/saleOrder', orderID)
  await tap('退货')
  await page.locator(billing).waitFor()
  await expectText('退回会员卡')
  await expectText('退回积分 20')
  expect(await field('本单实退').inputValue()).toBe('69.80')
  await field('本单实退').fill('60')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(await store.callApi<Customer>('GET', `/customer/${CustomerID}`))
    .toMatchObject({ CardBalance: 30, MemberPoints: 5000, Receivables: -9.8 })
  expect((await store.callApi<SalesOrderInfo>('GET', '/salesreturnorderinfo/3')).SalesOrder)
    .toMatchObject({ SalesOrderID: orderID, Pay: 60, CardPay: 30, PointPay: 20 })
})

test('a colleague can take back products of a walk-in sale, but refund no more than was paid, and the return counts for the salesperson who sold them', async () => {
  const [hammer, saw] = [
    await store.addGoods({ ProductName: '木柄锤', RetailPrice: 10, Amount: 20 }),
    await store.addGoods({ ProductName: '手锯', RetailPrice: 100, Amount: 20 }),
  ]
  const OperatorID = store.addEmployee('小美', 4)
  const orderID = await sell(
    { CustomerID: 1, OperatorID, TotalPriceFinal: 99, Pay: 99 }, createLine(hammer, 1, 10), createLine(saw, 1, 100),
  )

  const { page, tap, field, expectText } = phoneActions(await store.openPage(
    `/pages/detail/sales/saleOrder/saleOrder?orderID=${orderID}`,
    { ...store.signIn(store.addEmployee('小丽', 4)), roleStr: rightsOfRole(4).join(',') },
  ))
  await tap('退货')
  await page.locator(billing).waitFor()
  await expectText('小美')
  expect(await field('折后应退').inputValue()).toBe('99.00')
  await tap('删除 手锯')
  expect([await field('折后应退').inputValue(), await field('折扣率').inputValue()]).toEqual(['9.00', '90.00'])
  await field('折后应退').fill('500')
  await tap('确认保存')
  await expectNotice(page, '退货金额不能大于这些货品原来的成交金额')
  await field('折后应退').fill('9')
  await field('本单实退').fill('0')
  await tap('确认保存')
  const question = page.getByRole('dialog').filter({ hasText: '零售客户没有欠款可抵，少退 ￥9.00，是否保存？' })
  await question.getByRole('button', { name: '取消' }).tap()
  await field('本单实退').fill('9')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect((await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${orderID}`)).Returnable)
    .toMatchObject({ TotalPriceFinal: 90, Lines: [{ ProductID: saw.ProductID }] })
  expect(site.db.get('select OperatorID, Pay from salesreturnorder where SalesOrderID = ?', orderID)).toEqual({ OperatorID, Pay: 9 })
})

test('without the original sale, a salesperson can take products back at their current price, and is told why more is refused', async () => {
  await store.addGoods({ ProductName: '一次性纸杯', RetailPrice: 6.8, WholesalePrice: 5.4, Amount: 20 })
  await store.callApi('POST', '/customer', { Name: '阿猫', CustomerType: 1, Receivables: -500 })
  const seller = { ...store.signIn(store.addEmployee('小杨', 4)), roleStr: rightsOfRole(4).join(',') }
  const { page, tap, field, pickGoods, chooseParty } = documentActions(
    await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=2', seller),
  )
  await pickGoods('一次性纸杯', '1')
  await field('折后应退').fill('500')
  await tap('确认保存')
  await expectNotice(page, '退货金额超过了货品标价和客户报价，请从原销售单退货')
  await chooseParty('阿猫')
  expect(await field('折后应退').inputValue()).toBe('5.40')
  await field('本单实退').fill('505.4')
  await tap('确认保存')
  await expectNotice(page, '退回的金额不能大于退货金额')
  await field('本单实退').fill('5.4')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
})

test('a debt that was paid by a receipt without linked sales isn\'t offered for the next receipt', async () => {
  const soap = await store.addGoods({ ProductName: '香皂', RetailPrice: 100, Amount: 20 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '张记小卖部' })
  await sell({ CustomerID, Pay: 40 }, createLine(soap, 1, 100))
  const receiptID = await store.callApi<number>('POST', '/collectionorder', { CustomerID, Pay: 60, SettleAccountID: cash?.SettleAccountID })

  const form = phoneActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=3'))
  await form.tap(/^客户/)
  await form.screen.getByRole('button', { name: /张记小卖部/ }).first().tap()
  await form.tap('添加关联销售单')
  await form.expectText('该客户没有欠款')

  // The receipt can still be edited: the debt that it has settled itself counts as open.
  const receipt = await open('sales/salePayment/salePayment', receiptID)
  await receipt.tap('修改')
  await receipt.field('备注').fill('现金')
  await receipt.tap('确认保存')
  await expectNotice(receipt.page, '保存单据成功')
})

test('a receipt for a sale offers only what the customer owes in total, which is less after a return that isn\'t linked to the sale', async () => {
  const soap = await store.addGoods({ ProductName: '肥皂', RetailPrice: 816.77, Amount: 20 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '渝味火锅' })
  const orderID = await sell({ CustomerID }, createLine(soap, 1, 816.77))
  await store.callApi('POST', '/salesreturnorderinfo', {
    SalesOrder: { CustomerID, TotalPrice: 27.98, TotalPriceFinal: 27.98 },
    SaleOrderProducts: [createLine(soap, 1, 27.98)],
  })

  const form = phoneActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=3'))
  await form.tap(/^客户/)
  await form.screen.getByRole('button', { name: /渝味火锅/ }).first().tap()
  await form.tap('添加关联销售单')
  await form.screen.getByRole('checkbox', { name: '全选' }).check()
  await form.tap('确认保存')
  expect(await form.field('金额').inputValue()).toBe('788.79')
  // Receiving more than the customer owes is possible, but only after confirmation.
  await form.field('金额').fill('816.77')
  await form.tap('确认保存')
  await form.page.getByRole('dialog').filter({ hasText: '收款金额大于客户欠款' }).getByRole('button', { name: '取消' }).tap()
  await form.field('金额').fill('788.79')
  await form.tap('确认保存')
  await expectNotice(form.page, '保存单据成功')
  expect(await fetchDebt(CustomerID)).toBe(0)

  const sharedSale = phoneActions(await store.openPage(`/pages/share/shareSalesOrder?orderID=${orderID}`))
  await sharedSale.expectText(/^SKD\d+$/)
})

test('products that go back to their supplier leave the warehouse into which they were bought', async () => {
  const foil = await store.addGoods({ ProductName: '保鲜膜', PurchaseCost: 2, UnitCost: 2, InitialStock: 9, Amount: 9 })
  const yardID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '后院仓', Status: 1 })
  const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '日用批发' })
  const lines = [createLine(foil, 30, 2)]
  const orderID = await store.callApi<number>('POST', '/purchaseorder', {
    PurchaseOrder: createHeader(lines, { SupplierID, WarehouseID: yardID }),
    PurchaseOrderProducts: lines,
  })

  const { page, tap, field, expectText } = await open('purchases/purchaseOrder/purchaseOrder', orderID)
  await expectText('后院仓')
  await tap('退货')
  await page.locator(billing).waitFor()
  await expectText('后院仓')
  await tap(/^保鲜膜/)
  const editor = page.getByRole('dialog', { name: '保鲜膜' })
  await editor.getByRole('textbox', { name: '数量' }).fill('31')
  await editor.getByRole('button', { name: '保存' }).tap()
  await expectNotice(page, '【保鲜膜】最多还能退:30')
  await editor.getByRole('button', { name: '取消' }).tap()
  expect(await field('本单实收').inputValue()).toBe('0.00')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  const { PurchaseOrder, Returnable } = await store.callApi<PurchaseOrderInfo>('GET', '/purchasereturnorderinfo/1')
  expect([PurchaseOrder.PurchaseOrderID, PurchaseOrder.WarehouseID, Returnable?.TotalPriceFinal]).toEqual([orderID, yardID, 60])
  expect((await store.callApi<Product>('GET', `/product/${foil.ProductID}`)).Amount).toBe(9)
})

test('a purchase that hasn\'t arrived yet can\'t be returned', async () => {
  const lamp = await store.addGoods({ ProductName: '台灯', PurchaseCost: 30, InitialStock: 5, Amount: 5 })
  const lines = [createLine(lamp, 3, 30)]
  const orderID = await store.callApi<number>('POST', '/purchaseorder', {
    PurchaseOrder: createHeader(lines, { IsArrival: 0, Pay: 90 }),
    PurchaseOrderProducts: lines,
  })
  const { page, tap } = await open('purchases/purchaseOrder/purchaseOrder', orderID)
  await tap('退货')
  await expectNotice(page, '货品还没有到货，不能退货，请修改或删除该采购单')
  expect((await store.callApi<Product>('GET', `/product/${lamp.ProductID}`)).Amount).toBe(5)
})
