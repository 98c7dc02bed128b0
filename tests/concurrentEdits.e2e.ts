import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { hashPassword } from '#server/accounts/passwords.ts'
import { addUser } from '#server/accounts/users.ts'
import { rightsOfRole } from '#server/requests/roles.ts'
import { apiRoot } from '#server/serving/app.ts'
import { joinStore } from '#server/stores/staff.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { formatTime } from '#src/utils/dates.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

/** In these tests a colleague changes a record while another phone shows it. */
const site = await startTestSite()
const store = createTestStore(site)

const open = async (url: string) => phoneActions(await store.openPage(url))

const kettle = await store.addGoods({ ProductName: '水壶', RetailPrice: 72, Amount: 90 })
const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '周建华' })
const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '瓷厂' })
const createLines = (Amount: number) =>
  [{ ProductID: kettle.ProductID, Amount, Price: 72, TotalPrice: 72 * Amount, TotalPriceFinal: 72 * Amount }]
const createTotals = (Amount: number) => ({ TotalPrice: 72 * Amount, TotalPriceFinal: 72 * Amount })
const buy = (address: string, Amount: number, order = {}) =>
  store.callApi<number>('POST', address, { PurchaseOrder: { SupplierID, ...createTotals(Amount), ...order }, PurchaseOrderProducts: createLines(Amount) })
const addReturn = (SalesOrderID: number) => store.callApi('POST', '/salesreturnorderinfo', {
  SalesOrder: { CustomerID, SalesOrderID, ...createTotals(1) },
  SaleOrderProducts: createLines(1),
})
const lowerReturn = (OrderID: number) => site.server.inject({
  method: 'PUT',
  url: `${apiRoot}/salesreturnorderinfo/${store.owner.token}`,
  payload: { SalesOrder: { OrderID, CustomerID, ...createTotals(1) }, SaleOrderProducts: createLines(1) },
})
const reserve = () => store.callApi<number>('POST', '/sales/reserveorder', {
  ReserveOrder: { CustomerID, OrderDate: formatTime(), DeliveryDate: formatTime() }, ReserveOrderProducts: createLines(2),
})

test.each<[string, string, () => Promise<number>, (id: number) => Promise<unknown>, object]>([
  [
    'sale', '/pages/detail/sales/saleOrder/saleOrder?orderID=',
    () => store.sell(kettle, 2, 72, { CustomerID, Pay: 0 }),
    addReturn,
    { order: { Returned: 72 } },
  ],
  [
    'return', '/pages/detail/sales/returnOrder/returnOrder?orderID=',
    () => store.callApi<number>('POST', '/salesreturnorderinfo', { SalesOrder: { CustomerID, ...createTotals(2) }, SaleOrderProducts: createLines(2) }),
    lowerReturn,
    { order: { TotalPriceFinal: 72 } },
  ],
  [
    'purchase', '/pages/detail/purchases/purchaseOrder/purchaseOrder?orderID=',
    () => buy('/purchaseorder', 2),
    PurchaseOrderID => buy('/purchasereturnorder', 1, { PurchaseOrderID }),
    { order: { Returned: 72 } },
  ],
  [
    'reservation', '/pages/index/orderList/crud/orderInfo?id=',
    reserve,
    ReserveOrderID => store.sell(kettle, 1, 72, { CustomerID, ReserveOrderID }),
    { products: [{ Amount: 1 }] },
  ],
])('the print slip of an open %s contains what a colleague has changed since it was opened', async (_, url, create, change, expectedSlip) => {
  const id = await create()
  const { page, tap, expectText, expectPage } = await open(url + id)
  await expectText(/72\.00/)
  await change(id)
  await tap('打印')
  await expectPage('print/print')
  const printed: PrintOrderInfo = JSON.parse(await page.evaluate(() => localStorage.getItem('vantrel.printOrderInfo')) ?? '')
  expect(printed).toMatchObject(expectedSlip)
})

test('turning off stock tracking asks before it clears stock that arrived while the product was being edited', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '台灯', Amount: 0 })
  const { page, screen, tap, answerDialog } = await open(`/pages/goods/crud/detail?id=${ProductID}`)
  await tap('编辑')
  await screen.getByRole('switch', { name: '是否零库存' }).tap()
  await store.callApi('POST', '/purchaseorder', { PurchaseOrder: { SupplierID }, PurchaseOrderProducts: [{ ProductID, Amount: 50 }] })
  await page.route('**/product/*/*', call => call.abort(), { times: 1 })
  await tap('保存')
  await expectNotice(page, '网络异常')
  await tap('保存')
  await page.getByText('现有库存50个会清零').waitFor()
  await answerDialog('取消')
  expect(await store.callApi<Product>('GET', `/product/${ProductID}`)).toMatchObject({ Amount: 50, IsZeroStock: 0 })
})

test('the express note that a colleague adds to a sale is kept when somebody else saves an edit of that sale', async () => {
  const OrderID = await store.sell(kettle, 1, 72)
  const url = `/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`
  const [editor, packer] = [await open(url), await open(url)]
  for (const { expectText } of [editor, packer]) await expectText('￥72.00')
  await editor.tap('修改')
  await editor.field('备注').fill('送到后门')
  await store.callApi('POST', '/expressorder', { OrderID, ExpressID: 'SF1420786335120', ExpressCompanyName: '顺丰', Pay: 12, SettleAccountID: 1 })
  await editor.tap('确认保存')
  await expectNotice(editor.page, '保存单据成功')
  expect((await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${OrderID}`)).SalesOrder)
    .toMatchObject({ Desc: '送到后门', ExpressID: 'SF1420786335120' })
  // This phone doesn't know the express note yet, and still has to open the existing one instead of a new one.
  await packer.tap(/^快递单/)
  await packer.field('快递运费').waitFor()
  expect(await packer.field('快递运费').inputValue()).toBe('12.00')
})

test('if two people refund the same member card at the same time, the second one is told that the balance has just changed', async () => {
  const memberID = await store.callApi<number>('POST', '/customer', { Name: '黄丽萍', MemberLevel: 1, CardBalance: 900 })
  const fetchBalance = async () => (await store.callApi<Customer>('GET', `/customer/${memberID}`)).CardBalance
  const [owner, manager] = [
    await open(`/pages/index/guest/crud/detail?CustomerID=${memberID}`),
    await open(`/pages/index/guest/crud/detail?CustomerID=${memberID}`),
  ]
  for (const { tap, field, expectText } of [owner, manager]) {
    await tap('退款')
    await expectText('900.00')
    await field('退款金额').fill('900')
  }
  // The owner's phone has read the balance and sends its request, but the manager's request reaches the server first.
  await owner.page.route('**/member/recharge/*', async call => {
    await manager.tap('保存')
    await expectNotice(manager.page, '退款成功')
    await call.continue()
  }, { times: 1 })
  await owner.tap('保存')
  await expectNotice(owner.page, '会员卡余额刚有变动')
  await owner.expectText('余额：0.00')
  await owner.tap('保存')
  await owner.page.getByText('退款金额大于剩余金额').waitFor()
  expect(await fetchBalance()).toBe(0)
  await owner.confirm()
  await expectNotice(owner.page, '退款成功')
  expect(await fetchBalance()).toBe(-900)
})

test.each<[string, string, string, object, boolean]>([
  ['receipt', 'sales', '/collectionorder', { CustomerID }, false],
  ['payment', 'purchases', '/paymentorder', { SupplierID }, true],
])('if two people edit the same %s, the second one is told that their changes aren\'t saved yet, and can fill them in again', async (
  _, folder, address, party, isLost,
) => {
  const OrderID = await store.callApi<number>('POST', address, { ...party, Pay: 1000, SettleAccountID: 1 })
  const [first, second] = [
    await open(`/pages/detail/${folder}/salePayment/salePayment?orderID=${OrderID}`),
    await open(`/pages/detail/${folder}/salePayment/salePayment?orderID=${OrderID}`),
  ]
  // The amount exceeds the debt, so the page asks before it saves.
  const save = async ({ page, tap, answerDialog }: typeof first) => {
    await tap('确认保存')
    await page.getByText('是否确认保存').waitFor()
    await answerDialog('确定')
  }
  for (const { tap } of [first, second]) await tap('修改')
  await second.field('金额').fill('2500')
  if (isLost) {
    await second.page.route(`**${address}/*`, call => call.abort(), { times: 1 })
    await save(second)
    await expectNotice(second.page, '网络异常')
  }
  await first.field('备注').fill('押金')
  await save(first)
  await expectNotice(first.page, '保存单据成功')
  await save(second)
  await expectNotice(second.page, '单据刚被其他人修改过')
  await second.tap(/^修改$/)
  await second.tap('确认保存')
  await expectNotice(second.page, '您的修改还没有保存')
  await second.tap('填入我的修改')
  await save(second)
  await expectNotice(second.page, '保存单据成功')
  expect(await store.callApi('GET', `${address}/${OrderID}`)).toMatchObject({ Pay: 2500, Desc: '押金' })
})

type Phone = Awaited<ReturnType<typeof open>>
/** Fills a field of the page, or of the sheet above it. */
const fillField = (name: string, text: string) => ({ page }: Phone) =>
  page.getByRole('textbox', { name }).and(page.locator(':visible')).fill(text)
const chooseLabel = (label: string) => async ({ tap }: Phone) => {
  for (const name of ['标签', label, '确认']) await tap(name)
}
const chooseParent = (parent: string) => async ({ page, tap }: Phone) => {
  await tap(/^上级分类/)
  await page.getByRole('dialog').getByRole('button', { name: parent, exact: true }).tap()
}
const untick = (name: string) => ({ screen }: Phone) => screen.getByRole('checkbox', { name }).tap()

await store.callApi('POST', '/product/brand', { BrandName: '宜兴' })
for (const ProductTypeName of ['茶具', '紫砂']) await store.callApi('POST', '/producttype', { ProductTypeName })
for (const LabelName of ['老客户', '月结']) await store.callApi('POST', '/customer/customerlabelpost', { LabelName })
const parcelSaleID = await store.sell(kettle, 1, 72)
await store.callApi('POST', '/expressorder', { OrderID: parcelSaleID, ExpressCompanyName: '顺丰', ExpressID: 'SF1', CustomerMobile: '13900000001' })
const secondWarehouseID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '后仓', Status: 1, Rank: 2 })

test.each<[string, string, string[], ((phone: Phone) => Promise<unknown>)[], string, object]>([
  ['the labels of a customer', `/pages/index/guest/crud/detail?CustomerID=${CustomerID}`, ['编辑'], [chooseLabel('老客户'), chooseLabel('月结')],
    `select LabelID from customer where CustomerID = ${CustomerID}`, { LabelID: '1,2' }],
  ['a brand', '/pages/goods/select/brand', ['编辑', '编辑 宜兴'], [fillField('名称', '宜兴紫砂'), fillField('网址', 'www.example.com')],
    'select BrandName, BrandUrl from brand', { BrandName: '宜兴紫砂', BrandUrl: 'www.example.com' }],
  ['a category', '/pages/goods/select/selectType?isSetting=1', ['编辑', '编辑 紫砂'], [fillField('名称', '紫砂壶'), chooseParent('茶具')],
    'select ProductTypeName, ParentID from producttype where ProductTypeID = 2', { ProductTypeName: '紫砂壶', ParentID: 1 }],
  ['a warehouse', `/pages/warehouse/newWarehouse/newWarehouse?warehouseID=${secondWarehouseID}`, [], [fillField('仓库名称', '东仓'), fillField('备注', '钥匙在前台')],
    `select WarehouseName, Desc from warehouse where WarehouseID = ${secondWarehouseID}`, { WarehouseName: '东仓', Desc: '钥匙在前台' }],
  ['an express note', `/pages/index/billing/express?orderId=${parcelSaleID}`, [], [fillField('快递运费', '12'), fillField('快递单号', 'SF1420786335120')],
    `select ExpressID, Pay from expressorder where OrderID = ${parcelSaleID}`, { ExpressID: 'SF1420786335120', Pay: 12 }],
  ['the print settings for sales', '/pages/print/printSetting?printModeType=SaleOrder', [], [untick('折扣率'), untick('打印时间')],
    "select Template ->> '$.printContent[1].selected' as rate, Template ->> '$.printContent[10].selected' as time from printtemplate",
    { rate: 0, time: 0 }],
])('if two people change %s at the same time, the changes of both are kept', async (_, url, buttons, changes, query, expected) => {
  const phones = [await open(url), await open(url)]
  for (const { tap } of phones) for (const name of buttons) await tap(name)
  for (const [index, change] of changes.entries()) {
    const phone = phones[index]
    if (!phone) continue
    await change(phone)
    await phone.page.getByRole('button', { name: '保存', exact: true }).last().tap()
    if (url.includes('guest')) await phone.confirm()
    await expectNotice(phone.page, '成功')
  }
  expect(site.db.get(query)).toEqual(expected)
})

test('an employee who is removed from the store while using the app has to sign in again, and is then told the reason', async () => {
  const UserID = addUser(site.db, { UserName: '小陈', Mobile: '13800000009', PasswordHash: await hashPassword(hexMD5('123456')) })
  joinStore(site.db, store.StoreID, UserID, 4, new Date())
  const { page, button, confirm, signIn, expectPage, expectText } = phoneActions(
    await store.openPage('/pages/index/billing/billing', { ...store.signIn(UserID), roleStr: rightsOfRole(4).join() }),
  )
  const goodsButton = await button('选择货品').elementHandle()
  for (const { StoreUserID } of site.db.all<{ StoreUserID: number }>('select StoreUserID from storeuser where UserID = ?', UserID)) {
    await site.server.inject({ method: 'DELETE', url: `${apiRoot}/storeuser/${StoreUserID}/${store.owner.token}` })
  }
  // A normal tap could fail: an automatic refresh may already have opened the dialog "登录已过期" over the button.
  await goodsButton?.dispatchEvent('click')
  await page.getByText('登录已过期').waitFor()
  await confirm()
  await signIn('13800000009', '123456')
  await expectPage('store/store')
  await expectText('您已不在门店“晨光百货”中')
})
