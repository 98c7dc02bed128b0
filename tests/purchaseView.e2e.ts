/*
 * Opens saved purchases, returns and payments on the phone, changes or deletes them, and checks
 * stock, debts and account balances afterwards. Documents are mostly created through the API, so
 * that each test begins with known numbers and uses the screens only for the step it is about. The
 * last two tests add a second store that acts as the supplier: its reservations and deliveries are
 * created with its own session, and this store then accepts them as purchases. All tests share one
 * site and one store, so each adds its own goods and looks at those.
 */
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import type { Product, Unit } from '#model/goods.ts'
import type { DebtPurchaseOrder, PurchaseOrder, PurchaseOrderInfo } from '#model/purchase.ts'
import type { Supplier } from '#model/supplier.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

/**
 * `view` is used twice in the route, as folder and as page name: `returnOrder` opens
 * `purchases/returnOrder/returnOrder`. The result is the usual phone actions, with `setQuantity`
 * added for the lines of a document.
 */
const open = async (view: string, orderID: number) => {
  const form = phoneActions(await store.openPage(`/pages/detail/purchases/${view}/${view}?orderID=${orderID}`))
  return {
    ...form,
    // Matches only the start of the line's label, since more text may follow the name. The name
    // becomes part of a pattern, so it must not contain characters with a special meaning there.
    // The method doesn't wait for the editor to close, which lets a test use it for a quantity
    // that is refused.
    setQuantity: async (goods: string, count: string) => {
      await form.tap(new RegExp(`^${goods}`))
      const editor = form.page.getByRole('dialog', { name: goods })
      await editor.getByRole('textbox', { name: '数量' }).fill(count)
      await editor.getByRole('button', { name: '保存' }).tap()
    },
  }
}

test('editing a purchase gives the same stock, costs and balances as entering it correctly at first; deleting it restores everything', async () => {
  const rice = await store.addGoods({ ProductName: '大米', RetailPrice: 9, PurchaseCost: 5, UnitCost: 5, InitialStock: 20, Amount: 20 })
  const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '田园粮油' })
  const accounts = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
  const [cash, bank] = ['现金', '银行卡'].map(name => accounts.find(({ SettleAccountName }) => SettleAccountName === name)?.SettleAccountID)
  // Counts only freight that belongs to an order. `buy` saves the freight before the order exists,
  // so rows whose OrderID is 0 are left out.
  const fetchFees = () =>
    site.db.all<{ Pay: number }>('select Pay from purchaseexpressfee where StoreID = ? and OrderID <> 0', store.StoreID)
      .map(({ Pay }) => Pay)
  const fetchBalances = async () => {
    const { Amount, UnitCost } = await store.callApi<Product>('GET', `/product/${rice.ProductID}`)
    // Takes the balances of all accounts, not just the two used here, so that money booked to a
    // wrong account shows up in the comparisons too.
    const money = (await store.callApi<SettleAccount[]>('GET', '/settleaccounts')).map(({ Balance }) => Balance)
    return { Amount, UnitCost, money, owed: (await store.callApi<Supplier>('GET', `/supplier/${SupplierID}`)).Payables, fees: fetchFees() }
  }
  // The freight is saved first because the order refers to it by ID. Each purchase pays 20 in cash
  // at a price of 6, so `buy(10, …)` costs 60 and leaves 40 owed.
  const buy = async (count: number, freight: { Pay: number, SettleAccountID?: number }) => {
    const PurchaseExpressFeeID = await store.callApi<number>('POST', '/purchaseexpressfeepost', { ...freight, SupplierID })
    const TotalPrice = count * 6
    return store.callApi<number>('POST', '/purchaseorder', {
      PurchaseOrder: {
        SupplierID, SettleAccountID: cash, OrderDate: '2024-05-03 09:05:07',
        TotalPrice, TotalPriceFinal: TotalPrice, Pay: 20, PurchaseExpressFeeID,
      },
      PurchaseOrderProducts: [{ ProductID: rice.ProductID, Amount: count, Price: 6, TotalPrice, TotalPriceFinal: TotalPrice }],
    })
  }
  const before = await fetchBalances()
  // This purchase is wrong on purpose in three ways: 10 instead of 8 bags, freight of 15 instead
  // of 12, and freight paid in cash instead of from the bank. The edit below corrects all three.
  const orderID = await buy(10, { Pay: 15, SettleAccountID: cash })

  const purchase = await open('purchaseOrder', orderID)
  await purchase.tap('修改')
  await purchase.setQuantity('大米', '8')
  await purchase.tap(/^运费支出/)
  const freight = purchase.page.getByRole('dialog', { name: '运费支出' })
  await freight.getByRole('textbox', { name: '运费支出' }).fill('12')
  await freight.getByRole('button', { name: /^账户/ }).tap()
  await purchase.page.getByRole('dialog').last().getByText(/^银行卡/).tap()
  await freight.getByRole('button', { name: '保存' }).tap()
  await purchase.tap('确认保存')
  await expectNotice(purchase.page, '保存单据成功')
  const corrected = await fetchBalances()
  // Stock is 20 + 8 = 28. The debt is 8 × 6 − 20 = 28 as well, which is a coincidence. There must
  // be one freight of 12, not a second one beside the old 15.
  expect(corrected).toMatchObject({ Amount: 28, owed: 28, fees: [12] })
  // Editing must keep the date on which the purchase was entered. The dot in the pattern accepts
  // any separator between date and time.
  expect((await store.callApi<PurchaseOrderInfo>('GET', `/purchaseorderinfo/${orderID}`)).PurchaseOrder.OrderDate)
    .toMatch(/^2024-05-03.09:05:07/)

  const again = await open('purchaseOrder', orderID)
  await again.tap('删除')
  await again.confirm()
  await expectNotice(again.page, '删除单据成功')
  // Deleting must also undo what the edit changed, including the freight that had moved to another
  // account. That is why the whole state from before the first purchase is compared.
  expect(await fetchBalances()).toEqual(before)
  // Enters the corrected purchase directly, starting from the restored state. If the edit had left
  // a rounding difference in the unit cost or money in the wrong account, the two results would
  // differ.
  await buy(8, { Pay: 12, SettleAccountID: bank })
  expect(await fetchBalances()).toEqual(corrected)
})

test('reducing or deleting a purchase asks for confirmation if its products have already left the warehouse', async () => {
  const tile = await store.addGoods({ ProductName: '瓷砖', PurchaseCost: 5 })
  const createLines = (Amount: number) =>
    [{ ProductID: tile.ProductID, Amount, Price: 5, TotalPrice: Amount * 5, TotalPriceFinal: Amount * 5 }]
  const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '佛山陶瓷' })
  const orderID = await store.callApi<number>('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID, TotalPrice: 100, TotalPriceFinal: 100 },
    PurchaseOrderProducts: createLines(20),
  })
  const InWarehouseID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '东郊仓', Status: 1, Rank: 100 })
  // Moves 8 of the 20 tiles away, so 12 are left in the warehouse that received the purchase. The
  // warnings below are about that warehouse, not about the total stock.
  await store.callApi('POST', '/stocktransfer', {
    StockTransfer: { InWarehouseID },
    StockTransferItems: [{ ProductID: tile.ProductID, Amount: 8 }],
  })

  const { page, tap, setQuantity, answerDialog } = await open('purchaseOrder', orderID)
  await tap('修改')
  await setQuantity('瓷砖', '5')
  await tap('确认保存')
  // Reducing 20 to 5 takes 15 out of a warehouse that has 12, which gives −3.
  await page.getByText('【瓷砖】-3').waitFor()
  await answerDialog('取消')
  // After cancelling, the form is still being edited, so no second tap on the edit button is
  // needed. Reducing to 8 takes out exactly the 12 that are there. Zero is allowed, so this time
  // saving needs no confirmation.
  await setQuantity('瓷砖', '8')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  // The product's amount covers both warehouses: 0 in the first and the 8 that were moved to the
  // second.
  expect((await store.callApi<Product>('GET', `/product/${tile.ProductID}`)).Amount).toBe(8)

  const again = await open('purchaseOrder', orderID)
  await again.tap('删除')
  // Deleting would take the last 8 from a warehouse that is already empty. The test ends at the
  // question, so the purchase isn't deleted.
  await again.page.getByText('【瓷砖】-8').waitFor()
})

test('a saved purchase return can be increased only as far as there is stock', async () => {
  const salt = await store.addGoods({ ProductName: '食盐', PurchaseCost: 2, UnitCost: 2, InitialStock: 5, Amount: 5 })
  const [account] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
  const orderID = await store.callApi<number>('POST', '/purchasereturnorder', {
    PurchaseOrder: { SupplierID: 1, SettleAccountID: account?.SettleAccountID, TotalPrice: 6, TotalPriceFinal: 6, Pay: 6 },
    PurchaseOrderProducts: [{ ProductID: salt.ProductID, Amount: 3, Price: 2, TotalPrice: 6, TotalPriceFinal: 6 }],
  })
  const view = await open('returnOrder', orderID)
  await view.tap('修改')
  await view.setQuantity('食盐', '6')
  // Of 5 in stock, 3 have been returned and 2 are left. The limit for this document is 2 + 3 = 5,
  // because its own old quantity counts as available again.
  await expectNotice(view.page, '当前货品库存为5')
  // The editor stays open after the refusal, so it is filled in directly. `setQuantity` would
  // first try to tap the line behind it.
  const editor = view.page.getByRole('dialog', { name: '食盐' })
  await editor.getByRole('textbox', { name: '数量' }).fill('5')
  await editor.getByRole('button', { name: '保存' }).tap()
  await view.tap('打印')
  // Wait for the print page, since the stock and the order are read only once below.
  await view.page.locator(`${topPage}[data-route="pages/print/print"]`).waitFor()
  expect((await store.callApi<Product>('GET', `/product/${salt.ProductID}`)).Amount).toBe(0)
  // The return had been paid in full, 6 of 6. When its total rises to 5 × 2 = 10, the payment
  // rises with it instead of leaving a debt of 4.
  expect((await store.callApi<PurchaseOrderInfo>('GET', `/purchasereturnorderinfo/${orderID}`)).PurchaseOrder)
    .toMatchObject({ Count: 5, TotalPriceFinal: 10, Pay: 10 })
})

test('a payment can be linked to a purchase later, which settles it; deleting the payment leaves the purchase unpaid again', async () => {
  const tea = await store.addGoods({ ProductName: '茶叶' })
  const [account] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
  const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '山里茶农' })
  const purchaseID = await store.callApi<number>('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID, SettleAccountID: account?.SettleAccountID, TotalPrice: 60, TotalPriceFinal: 60, Pay: 10 },
    PurchaseOrderProducts: [{ ProductID: tea.ProductID, Amount: 10, Price: 6, TotalPrice: 60, TotalPriceFinal: 60 }],
  })
  // Paid without a link to any purchase. The purchase has 60 − 10 = 50 open, so this payment of 45
  // deliberately doesn't match it.
  const paymentID = await store.callApi<number>('POST', '/paymentorder', { SupplierID, Pay: 45, SettleAccountID: account?.SettleAccountID })
  const fetchUnpaid = async () =>
    (await store.callApi<DebtPurchaseOrder[]>('POST', '/purchaseorder/supplierdebt/orderlist', { ID: SupplierID, Page: 1, PageSize: 9 }))
      .map(({ OrderID }) => OrderID)

  const payment = await open('salePayment', paymentID)
  await payment.tap('修改')
  await payment.tap('添加关联进货单')
  await payment.screen.getByRole('checkbox', { name: '全选' }).check()
  await payment.tap('确认保存')
  await payment.screen.getByText(`JHD${purchaseID}`).waitFor()
  await payment.tap('确认保存')
  // A linked payment must equal the open debt, and 45 isn't 50. The refusal keeps the form and its
  // link, so only the amount has to be corrected before saving again.
  await expectNotice(payment.page, '还款金额和欠款金额不一致')
  await payment.field('金额').fill('50')
  await payment.tap('确认保存')
  await expectNotice(payment.page, '保存单据成功')
  expect(await fetchUnpaid()).toEqual([])

  const purchase = await open('purchaseOrder', purchaseID)
  await purchase.tap('修改')
  // While a payment is linked, the purchase can't be edited. The way on leads through the payment,
  // which is then opened from here.
  await expectNotice(purchase.page, '禁止修改')
  await purchase.tap('查看付款单详情')
  await purchase.screen.getByText(`JHD${purchaseID}`).waitFor()
  await purchase.tap('删除')
  await purchase.confirm()
  // Deleting the payment leads back to the purchase below it. That page was opened while the link
  // still existed, so the next line waits until the note about it has gone before the debt is
  // checked.
  await purchase.page.locator(`${topPage}[data-route="pages/detail/purchases/purchaseOrder/purchaseOrder"]`).waitFor()
  await purchase.screen.getByText('已关联付款单').waitFor({ state: 'detached' })
  await purchase.expectText(/^欠款.*50\.00/)
  expect(await fetchUnpaid()).toEqual([purchaseID])
})

/** Adds a supplier who has a store in the system too, in which this store is a customer. */
const addSupplierWithStore = async (SupplierName: string, Mobile: string) => {
  // The supplier entry here and the owner's account there share name and mobile number. In the
  // other direction, `CustomerStoreID` points from the supplier's customer list to this store.
  await store.callApi<number>('POST', '/supplier', { SupplierName, Mobile })
  const ownerID = addUser(site.db, { UserName: '赵老板', Mobile })
  const supplierStoreID = createStore(site.db, ownerID, { ShopName: SupplierName })
  const token = openSession(site.db, ownerID, supplierStoreID)
  // Calls the server without a browser, with the session of the supplier's store. The tests use
  // the returned `Data` as the ID of what was created.
  const callAsSupplier = async (path: string, payload: object): Promise<number> =>
    (await site.server.inject({ method: 'POST', url: `${apiRoot}${path}/${token}`, payload })).json().Data
  return { supplierStoreID, callAsSupplier, CustomerID: await callAsSupplier('/customer', { Name: '晨光百货', CustomerStoreID: store.StoreID }) }
}

test('a delivery from a supplier\'s own store becomes a purchase after its product was added here, and what is still to be delivered stays open', async () => {
  const { supplierStoreID, callAsSupplier, CustomerID } = await addSupplierWithStore('瓷器坊', '13800000009')
  const ProductID = await callAsSupplier('/product', {
    ProductName: '茶杯', Spec: '大', BarCode: '6901234567892', UnitID: await callAsSupplier('/unit', { UnitName: '摞' }), Amount: 50,
  })
  const orderID = await callAsSupplier('/sales/reserveorder', {
    ReserveOrder: { CustomerID, TotalPrice: 100, TotalPriceFinal: 100 },
    ReserveOrderProducts: [{ ProductID, Spec: '大', Amount: 10, Price: 10, TotalPrice: 100 }],
  })

  // Delivers 8 of the 10 reserved cups, worth 80 of 100, and charges 12 on top. `ReserveOrderID`
  // ties the delivery to the reservation.
  await callAsSupplier('/salesorderinfo', {
    SalesOrder: { CustomerID, ReserveOrderID: orderID, TotalPrice: 80, TotalPriceFinal: 80, SalesOtherIncome: 12 },
    SaleOrderProducts: [{ ProductID, Spec: '大', Amount: 8, Price: 10, TotalPrice: 80, TotalPriceFinal: 80 }],
  })

  // Hides the `open` of the whole file inside this test. The order belongs to the supplier's
  // store, so the address needs that store's ID besides the order's.
  const open = () => store.openPage(
    `/pages/detail/purchases/purchaseOrder/purchaseReserveOrder?orderID=${orderID}&StoreID=${supplierStoreID}&SupplierName=瓷器坊`,
  )
  const page = await open()
  const screen = page.locator(topPage)
  await screen.getByText(`XSDD${orderID}`).waitFor()
  await screen.getByText('费用￥12.00').waitFor()
  await screen.getByRole('button', { name: '确认保存' }).tap()
  // Saving is refused until the goods are marked as arrived.
  await expectNotice(page, '请选择是否到货')
  await screen.getByRole('switch', { name: '是否到货' }).tap()
  await screen.getByRole('button', { name: '确认保存' }).tap()
  await page.getByRole('dialog').getByText('本店还没有货品“茶杯”').waitFor()
  await phoneActions(page).answerDialog('新增货品')
  await phoneActions(page).expectPage('goods/crud/add')
  await phoneActions(page).tap('保存')
  await expectNotice(page, '添加成功')
  await phoneActions(page).expectPage('detail/purchases/purchaseOrder/purchaseReserveOrder')
  // The switch isn't tapped again: the form must have kept its state while the product was being
  // added on another page.
  await screen.getByRole('button', { name: '确认保存' }).tap()
  await expectNotice(page, '保存单据成功')
  const cups = (await store.callApi<Product[]>('GET', '/products')).filter(({ ProductName }) => ProductName === '茶杯')
  expect(cups).toMatchObject([{ Spec: '大', BarCode: '6901234567892', Amount: 8 }])
  const bought = await store.callApi<PurchaseOrder[]>('POST', '/purchaseordersbypagedate/0', {
    SupplierName: '瓷器坊', IsArrival: -1, Page: 1, PageSize: 9,
  })
  // The 100 are now split in two: a purchase of 80 in this store, and the remaining 20 as a
  // reservation that still belongs to the supplier's store. The order of the two matters, because
  // the first one is opened below.
  expect(bought).toMatchObject([
    { StoreID: store.StoreID, TotalPriceFinal: 80, IsReserveOrder: 0 },
    { StoreID: supplierStoreID, TotalPriceFinal: 20, IsReserveOrder: 1 },
  ])
  // The reservation, opened afresh, offers just the 10 − 8 = 2 cups that are still to come.
  await (await open()).getByText('￥10.00 × 2').waitFor()

  const purchase = phoneActions(await store.openPage(`/pages/detail/purchases/purchaseOrder/purchaseOrder?orderID=${bought[0]?.OrderID}`))
  await purchase.expectText('费用￥12.00')
  await purchase.tap('修改')
  // Nothing has been paid yet, so the debt is the goods plus the supplier's charge: 80 + 12 = 92.
  await purchase.expectText('欠款：￥92.00')
  // The dialog must name the unit as the phone's language does: 个 is "cái" in Vietnamese.
  const { UnitID } = site.db.get<{ UnitID: number }>("select UnitID from unit where StoreID = ? and UnitName = '个'", supplierStoreID) ?? {}
  const potID = await callAsSupplier('/product', { ProductName: '茶壶', UnitID })
  const nextOrderID = await callAsSupplier('/sales/reserveorder', {
    ReserveOrder: { CustomerID },
    ReserveOrderProducts: [{ ProductID: potID, Amount: 1, Price: 10, TotalPrice: 10 }],
  })
  const vietnamese = await store.openPage(
    `/pages/detail/purchases/purchaseOrder/purchaseReserveOrder?orderID=${nextOrderID}&StoreID=${supplierStoreID}`,
    { ...store.owner, Language: 'vi_VN' },
  )
  // Found by role alone, since its label is in another language here.
  await vietnamese.getByRole('switch').tap()
  await phoneActions(vietnamese).tap('Xác nhận lưu')
  await vietnamese.getByRole('dialog').getByText('đơn vị: cái').waitFor()
})

test('if a supplier\'s product exists here with another unit or size, it can be corrected or added before the delivery is accepted', async () => {
  const { supplierStoreID, callAsSupplier, CustomerID } = await addSupplierWithStore('水站', '13800000008')
  const createReservation = async (goods: object) => {
    // The product has to exist before the reservation, whose line needs its ID.
    const line = { ProductID: await callAsSupplier('/product', goods), Amount: 2, Price: 3, TotalPrice: 6 }
    return callAsSupplier('/sales/reserveorder', { ReserveOrder: { CustomerID }, ReserveOrderProducts: [line] })
  }
  const findUnitID = async (name: string) => (await store.callApi<Unit[]>('GET', '/units')).find(({ UnitName }) => UnitName === name)?.UnitID
  const [bottle, piece] = [await findUnitID('瓶'), await findUnitID('支')]
  // Each store has its own units with their own IDs, even if the names are the same. The
  // supplier's are therefore looked up in the database by store.
  const findSupplierUnitID = (name: string) =>
    site.db.get<{ UnitID: number }>('select UnitID from unit where StoreID = ? and UnitName = ?', supplierStoreID, name)?.UnitID
  await store.addGoods({ ProductName: '矿泉水550', BarCode: '6902083881405', UnitID: piece })
  // Only the barcode agrees with the product added above; the name and the unit differ. The app
  // has to recognise it by that barcode and ask about the unit.
  const waterOrderID = await createReservation({ ProductName: '矿泉水', BarCode: '6902083881405', UnitID: findSupplierUnitID('瓶') })
  for (const Spec of ['1L', '2L']) await store.addGoods({ ProductName: '苏打水', Spec, UnitID: bottle })
  const sodaOrderID = await createReservation({ ProductName: '苏打水', Spec: '5L', UnitID: findSupplierUnitID('瓶') })

  // Returns right after the tap, without waiting for a result, because in both uses the app first
  // asks a question about the product.
  const acceptDelivery = async (orderID: number) => {
    const phone = phoneActions(
      await store.openPage(`/pages/detail/purchases/purchaseOrder/purchaseReserveOrder?orderID=${orderID}&StoreID=${supplierStoreID}`),
    )
    await phone.screen.getByRole('switch', { name: '是否到货' }).tap()
    await phone.tap('确认保存')
    return phone
  }
  const { page, screen, expectPage, tap, answerDialog } = await acceptDelivery(waterOrderID)
  await page.getByRole('dialog').getByText('矿泉水550 · 单位：支').waitFor()
  await answerDialog('查看货品')
  await expectPage('goods/crud/detail')
  await tap('编辑')
  await tap(/^单位/)
  await screen.getByText('瓶', { exact: true }).tap()
  await tap('保存')
  await expectNotice(page, '修改成功')
  // Saving has already closed the edit page, so one step back from the product leads to the
  // delivery.
  await page.goBack()
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  // The filter matches the names in both stores, so a second product added by mistake would be
  // found. The delivered 2 must be on the existing one.
  expect((await store.callApi<Product[]>('GET', '/products')).filter(({ ProductName }) => ProductName.includes('矿泉水')))
    .toMatchObject([{ Amount: 2 }])

  // Opens the same delivery on a small screen and goes only as far as the question. Nothing is
  // accepted here, so the order is still open for the steps below.
  const enlarged = await store.openPage(
    `/pages/detail/purchases/purchaseOrder/purchaseReserveOrder?orderID=${sodaOrderID}&StoreID=${supplierStoreID}`,
    { ...store.owner, Language: 'vi_VN' },
    { viewport: { width: 360, height: 640 } },
  )
  await enlarged.addStyleTag({ content: 'html { font-size: 200% !important }' })
  await enlarged.getByRole('switch').tap()
  await phoneActions(enlarged).tap('Xác nhận lưu')
  // The first choice must begin above 600 of the 640 pixels of height. Until the dialog is there,
  // the position isn't a number below 600 and the check is repeated.
  await expect.poll(
    async () => (await enlarged.getByRole('option').first().boundingBox())?.y,
    { message: 'with a large font the choices are visible' },
  ).toBeLessThan(600)

  const next = await acceptDelivery(sodaOrderID)
  const findChoice = (name: string) => next.page.getByRole('option', { name })
  await next.page.getByRole('dialog').getByText('苏打水”（规格：5L').waitFor()
  // Choosing a size that exists here only shows the products with that name, 1L and 2L. It accepts
  // nothing, so after going back the same question comes again.
  await findChoice('苏打水 1L').tap()
  await next.expectPage('goods/goods')
  await expect.poll(() => next.screen.locator('.entry').count()).toBe(2)
  await next.page.goBack()
  await next.tap('确认保存')
  await findChoice('新增货品').tap()
  await next.expectPage('goods/crud/add')
  await next.tap('保存')
  await next.expectPage('detail/purchases/purchaseOrder/purchaseReserveOrder')
  await next.tap('确认保存')
  await expectNotice(next.page, '保存单据成功')
  // The delivered 2 must be on the new size alone, with the two older sizes still at 0. Sorting
  // makes the result independent of the order in which the server lists them.
  expect((await store.callApi<Product[]>('GET', '/products')).filter(({ ProductName }) => ProductName === '苏打水')
    .map(({ Spec, Amount }) => [Spec, Amount]).sort()).toEqual([['1L', 0], ['2L', 0], ['5L', 2]])
})
