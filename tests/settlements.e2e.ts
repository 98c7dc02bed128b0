import { expect, test } from 'vitest'
import type { CollectionOrder, PaymentOrder, SettleAccount } from '#model/finance.ts'
import type { PurchaseOrderInfo } from '#model/purchase.ts'
import { rightsOfRole } from '#server/requests/roles.ts'
import { apiRoot } from '#server/serving/app.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const accountant = { ...store.signIn(store.addEmployee('陈会计', 2)), roleStr: rightsOfRole(2).join(',') }
const [cash] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
const goods = await store.addGoods({ ProductName: '面粉', PurchaseCost: 1, RetailPrice: 1, Amount: 1000 })

const createLines = (amount: number) =>
  [{ ProductID: goods.ProductID, Amount: amount, Price: 1, TotalPrice: amount, TotalPriceFinal: amount }]
const account = { SettleAccountID: cash?.SettleAccountID }
const createTotals = (amount: number) => ({ ...account, TotalPrice: amount, TotalPriceFinal: amount, Pay: 0 })

const open = async (address: string) => phoneActions(await store.openPage(address, accountant))

test('if one purchase is reduced and another one paid while a payment for both is open, the payment is lowered to what is still owed', async () => {
  const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '洁净日化' })
  const buy = (amount: number) => store.callApi<number>('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID, ...createTotals(amount) },
    PurchaseOrderProducts: createLines(amount),
  })
  const [reducedID, paidID] = [await buy(192.3), await buy(50)]
  await buy(500)

  const { page, screen, tap, expectText, field, answerDialog } = await open('/pages/index/billing/billing?hover=1&&purchaseButtonTag=3')
  await tap(/^供应商/)
  await screen.getByRole('button', { name: /洁净日化/ }).first().tap()
  await tap('添加关联进货单')
  for (const orderID of [reducedID, paidID]) await screen.getByRole('checkbox', { name: `JHD${orderID}` }).check()
  await tap('确认保存')
  expect(await field('金额').inputValue()).toBe('242.30')
  await field('备注').fill('十二月货款')

  const { PurchaseOrder } = await store.callApi<PurchaseOrderInfo>('GET', `/purchaseorderinfo/${reducedID}`)
  await site.server.inject({
    method: 'PUT',
    url: `${apiRoot}/purchaseorder/${store.owner.token}`,
    payload: { PurchaseOrder: { ...PurchaseOrder, ...createTotals(150) }, PurchaseOrderProducts: createLines(150) },
  })
  await store.callApi('POST', '/paymentorder', { ...account, SupplierID, Pay: 50, PurchaseOrderIDs: `${paidID}_1` })
  await tap('确认保存')
  await page.getByText(`JHD${reducedID}的欠款由192.30变为150.00`).waitFor()
  await page.getByText(`JHD${paidID}已结清或已删除，不再关联`).waitFor()
  await answerDialog('确定')
  expect([await field('金额').inputValue(), await field('备注').inputValue()]).toEqual(['150.00', '十二月货款'])
  await expectText('￥150.00')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(await store.callApi<PaymentOrder>('GET', '/paymentorder/2')).toMatchObject({ Pay: 150, Desc: '十二月货款' })
})

test('if products are returned while a saved receipt is being linked to their sale, the receipt is lowered to what is still owed', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '顺达汽修厂' })
  const orderID = await store.callApi<number>('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID, ...createTotals(53) },
    SaleOrderProducts: createLines(53),
  })
  const receiptID = await store.callApi<number>('POST', '/collectionorder', { ...account, CustomerID, Pay: 10 })

  const { page, screen, tap, field, answerDialog } = await open(`/pages/detail/sales/salePayment/salePayment?orderID=${receiptID}`)
  await tap('修改')
  await tap('添加关联销售单')
  await screen.getByRole('checkbox', { name: `XSD${orderID}` }).check()
  await tap('确认保存')
  expect(await field('金额').inputValue()).toBe('53.00')
  await store.callApi('POST', '/salesreturnorderinfo', {
    SalesOrder: { CustomerID, SalesOrderID: orderID, ...createTotals(3) },
    SaleOrderProducts: createLines(3),
  })
  await tap('确认保存')
  await page.getByText(`XSD${orderID}的欠款由53.00变为50.00`).waitFor()
  await answerDialog('确定')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(await store.callApi<CollectionOrder>('GET', `/collectionorder/${receiptID}`)).toMatchObject({ Pay: 50 })
})
