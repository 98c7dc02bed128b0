/*
 * Checks what happens when the user taps or goes back while a page waits for the server. A test
 * holds back a request, disturbs the page during the wait, lets the request go, and then looks at
 * the page or the database. In some cases the disturbance must have no effect and the saving must
 * finish; for transfers and the deletion of data, leaving must cancel it. The store and two
 * products are shared, so sales are compared with a count taken beforehand, not with fixed totals.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, fillStoreDeletionDialog, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
await store.addGoods({ ProductName: '香皂', RetailPrice: 5, InitialStock: 100, Amount: 100 })
const tea = await store.addGoods({ ProductName: '花茶', RetailPrice: 9, InitialStock: 100, Amount: 100 })
/**
 * Counts the sales in the whole database, so a test has to compare with an earlier count.
 */
const countSales = () => site.db.get<{ count: number }>('select count(*) as count from salesorder')?.count ?? 0

/**
 * Holds back requests to `path`, calls `press`, and waits a moment after the request was made. Returns the function that
 * lets the requests continue.
 */
const pressWithHeldRequest = async (page: Page, path: string, press: () => Promise<unknown>) => {
  // Two signals work against each other: `requested` tells the test that the page has sent its
  // request, and `releaseRequests` tells the handler that it may pass the request on.
  const requested = Promise.withResolvers<void>()
  const { promise, resolve: releaseRequests } = Promise.withResolvers<void>()
  await page.route(path, async call => {
    requested.resolve()
    // The handler stays in place after the release, but the promise is settled then, so later
    // requests to the path go straight through.
    await promise
    await call.continue()
  })
  await press()
  // The press can be over before the page sends anything. Without this wait, the disturbance could
  // come too early and prove nothing.
  await requested.promise
  await page.waitForTimeout(1200)
  return releaseRequests
}

/** Taps the spot where the button is, even if something covers it. */
const tapCenter = async (page: Page, button: Locator) => {
  // A tap on the locator would wait until nothing covers the button, but a covered button is just
  // what is tested. The touchscreen taps plain coordinates, doesn't scroll, and so needs the
  // button to be on the screen already.
  const { x, y, width, height } = await button.boundingBox() ?? { x: 0, y: 0, width: 0, height: 0 }
  await page.touchscreen.tap(x + width / 2, y + height / 2)
}

/** Goes back while the page is saving: nothing may happen, not even the question whether to discard the form. */
const expectBackIgnored = async (page: Page, route: string) => {
  await page.evaluate(() => history.back())
  // `isVisible` doesn't wait, so the question gets 400 ms in which it could appear.
  await page.waitForTimeout(400)
  expect(await page.getByText('已录入的内容会被清空').isVisible()).toBe(false)
  await phoneActions(page).expectPage(route)
}

test('while the picture of a sale is being uploaded, "back" and taps on the form do nothing', async () => {
  const before = countSales()
  const { page, tap, pickGoods, button, expectPage } = documentActions(await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'))
  await pickGoods('香皂', '1')
  // The listener must exist before the tap, or the event could be missed.
  const chooser = page.waitForEvent('filechooser')
  await tap('添加图片')
  // A screenshot of the page serves as a real PNG for the upload.
  await (await chooser).setFiles({ name: 'bill.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await button('查看图片').waitFor()
  // Scrolling comes before the request is held, as `tapCenter` can't reach a button outside the
  // screen.
  await button('添加').scrollIntoViewIfNeeded()
  const releaseRequests = await pressWithHeldRequest(page, '**/upload/**', () => tap('确认保存'))
  await tapCenter(page, button('添加'))
  await page.waitForTimeout(400)
  await expectPage('index/billing/billing')
  await expectBackIgnored(page, 'index/billing/billing')
  releaseRequests()
  // The sale is counted only after the release. One more than before shows that saving went on and
  // happened once.
  await expect.poll(countSales).toBe(before + 1)
})

test('after a lost reply, saving the form as another sale can\'t be disturbed by taps while its customer is loading', async () => {
  await store.callApi<number>('POST', '/customer', { Name: '李秀英' })
  const { page, pickGoods, chooseParty, tap, button, expectPage } = documentActions(
    await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1'),
  )
  await pickGoods('香皂', '2')
  // The reply to the first attempt is lost, so the page can't know whether the sale was saved and
  // says so in its notice.
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await expectNotice(page, '再次保存不会重复')
  // Counted after the first attempt, so a sale saved by it is already included and only the one
  // from 再记一笔 adds to the number.
  const before = countSales()
  await chooseParty('李秀英')
  await tap('再记一笔')
  // Choosing to save another sale makes the page load the customer first, and this request is
  // held.
  const releaseRequests = await pressWithHeldRequest(page, '**/customer/**', () => page.getByRole('option', { name: '另记一张' }).tap())
  await tapCenter(page, button('添加'))
  await page.waitForTimeout(400)
  await expectPage('index/billing/billing')
  releaseRequests()
  await expect.poll(countSales).toBe(before + 1)
})

test('while the page of a delivery is opening, taps can\'t change the quantities to deliver', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '周建华' })
  const sums = { TotalPrice: 90, TotalPriceFinal: 90 }
  const order = await store.callApi<number>('POST', '/sales/reserveorder', {
    ReserveOrder: {
      CustomerID, SettleAccountID: 1, EarnestMoney: 90, OrderDate: '2026-05-01', DeliveryDate: '2026-05-02',
    },
    ReserveOrderProducts: [{ ProductID: tea.ProductID, Amount: 10, Price: 9, ...sums }],
  })
  const { page, tap, button, expectText, expectPage } = phoneActions(await store.openPage(`/pages/index/orderList/crud/orderInfo?id=${order}`))
  await expectText('(10.00)')
  // Requests from opening the page should be over before those for customers are held, so that the
  // held one comes from the tap on 发货.
  await page.waitForLoadState('networkidle')
  const releaseRequests = await pressWithHeldRequest(page, '**/customer/**', () => tap('发货'))
  // A tap that got through would lower the quantity, so the text must still be (10.00). The 90.00
  // on the next page is 10 × 9 and confirms that the full quantity arrived there.
  await tapCenter(page, button('减少 花茶'))
  await expectText('(10.00)')
  releaseRequests()
  await expectPage('index/orderList/sendGoods/sendGoods')
  await expectText('90.00')
})

test('if the stock turns out too low for a delivery, taps during the check can\'t leave the page, and a dialog gives the reason', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '毛巾', RetailPrice: 9, InitialStock: 10, Amount: 10 })
  const order = await store.callApi<number>('POST', '/sales/reserveorder', {
    ReserveOrder: {
      CustomerID: await store.callApi<number>('POST', '/customer', { Name: '孟师傅' }),
      SettleAccountID: 1, EarnestMoney: 90, OrderDate: '2026-05-01', DeliveryDate: '2026-05-02',
    },
    ReserveOrderProducts: [{ ProductID, Amount: 10, Price: 9, TotalPrice: 90, TotalPriceFinal: 90 }],
  })
  const { page, tap, button, expectText, expectPage, answerDialog } = phoneActions(await store.openPage(`/pages/index/orderList/crud/orderInfo?id=${order}`))
  await expectText('(10.00)')
  await tap('发货')
  await expectPage('index/orderList/sendGoods/sendGoods')
  // The delivery page is already open when 5 of the 10 pieces are sold elsewhere. It still intends
  // to deliver 10, and only the check on the server's data can find that 5 are left.
  await store.sell({ ProductID }, 5, 9)
  await button('快递单').scrollIntoViewIfNeeded()
  // The pattern contains the number of the order, so only requests for this reservation are held.
  const releaseRequests = await pressWithHeldRequest(page, `**/sales/reserveorder/${order}/*`, () => tap('发货'))
  await tapCenter(page, button('快递单'))
  await page.waitForTimeout(400)
  await expectPage('index/orderList/sendGoods/sendGoods')
  releaseRequests()
  // Answering the dialog also proves that it appeared, as there would be no button to tap
  // otherwise.
  await answerDialog('知道了')
})

test('while an edited purchase is being saved, "back" does nothing', async () => {
  const SupplierID = await store.callApi<number>('POST', '/supplier', { SupplierName: '茶厂' })
  const sums = { TotalPrice: 60, TotalPriceFinal: 60 }
  const order = await store.callApi<number>('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID, SettleAccountID: 1, OrderDate: '2026-05-03 09:05:07', ...sums, Pay: 60 },
    PurchaseOrderProducts: [{ ProductID: tea.ProductID, Amount: 10, Price: 6, ...sums }],
  })
  const { page, tap } = phoneActions(await store.openPage(`/pages/detail/purchases/purchaseOrder/purchaseOrder?orderID=${order}`))
  await tap('修改')
  await tap(/^花茶/)
  const editor = page.getByRole('dialog', { name: '花茶' })
  await editor.getByRole('textbox', { name: '数量' }).fill('8')
  await editor.getByRole('button', { name: '保存' }).tap()
  // The dialog for the product must be gone before the page behind it can be saved.
  await editor.waitFor({ state: 'hidden' })
  const releaseRequests = await pressWithHeldRequest(page, '**/product/warehouse/list/**', () => tap('确认保存'))
  await expectBackIgnored(page, 'detail/purchases/purchaseOrder/purchaseOrder')
  releaseRequests()
  // The purchase had 10 pieces and was edited to 8. The database shows the 8 only if saving
  // continued after "back" was ignored.
  await expect.poll(() => site.db.get<{ Count: number }>('select Count from purchaseorder where OrderID = ?', order)?.Count).toBe(8)
})

test('a transfer of money is cancelled by going back while the latest balances are being loaded', async () => {
  // Both accounts start with a balance of 0, so at first there is nothing to transfer.
  const addSettleAccount = (SettleAccountName: string) =>
    store.callApi<number>('POST', '/settleaccount', {
      SettleAccountName, Balance: 0, AccountTypeID: 2, AccountName: '', Account: '', QRCode: '', UseQRCode: 0, IsDefault: 0,
    })
  const till = await addSettleAccount('钱箱')
  await addSettleAccount('保险柜')
  const { page, tap, field, confirm, expectPage } = phoneActions(await store.openPage('/pages/personal/pages/personal/account/account'))
  await tap('转账')
  for (const [end, account] of [['转出账户', '钱箱'], ['转入账户', '保险柜']] as const) {
    await tap(end)
    // The name must be followed by a space in the option, which keeps a longer account name with
    // the same beginning from matching.
    await page.getByRole('option', { name: new RegExp(`^${account} `) }).tap()
  }
  await field('转账金额').fill('30')
  // Now the account holds enough, so the transfer would be saved if the user stayed on the page.
  await store.callApi('POST', '/otherincome', { SettleAccountID: till, Pay: 30 })
  const releaseRequests = await pressWithHeldRequest(page, '**/settleaccounts/**', () => tap('确认保存'))
  await page.evaluate(() => history.back())
  // Waiting has to begin before the release, because the response could otherwise arrive
  // unnoticed.
  const balancesResponse = page.waitForResponse('**/settleaccounts/**')
  releaseRequests()
  await balancesResponse
  // Gives the page time to send the transfer, if it still continued after the balances arrived.
  await page.waitForTimeout(600)
  await confirm()
  await expectPage('personal/pages/personal/account/account')
  // Going back takes effect here, unlike during the saving of a purchase: the page ends at the
  // list of accounts, and the table of transfers stays empty although the 30 would have been
  // covered.
  expect(site.db.all('select * from accounttransfer')).toEqual([])
})

test('deleting a store\'s data can still be cancelled while the verification code is being checked', async () => {
  const page = await store.openPage('/pages/personal/pages/personal/security/stort/stort')
  const { tap, answerDialog } = phoneActions(page)
  await tap('删除数据')
  // Returns the button that confirms the deletion. It's tapped only once the request for the code
  // is held.
  const confirm = await fillStoreDeletionDialog(site, page)
  const releaseRequests = await pressWithHeldRequest(page, '**/verifycode/**', () => confirm.tap())
  // The dialog is cancelled while the answer about the code is still outstanding, so the late
  // answer must no longer start the deletion.
  await answerDialog('点错了')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  const codeResponse = page.waitForResponse('**/verifycode/**')
  releaseRequests()
  await codeResponse
  // Enough time for the phone to delete the data, if it wrongly continued.
  await page.waitForTimeout(600)
  // The shared products belong to this store, so a row that is found means its data is still
  // there. Without one, `get` would give undefined.
  expect(site.db.get('select 1 from product where StoreID = ?', store.StoreID)).toBeDefined()
})
