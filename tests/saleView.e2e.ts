/*
 * Runs phone pages for saved sales and receipts in a browser against one shared test site, and
 * checks what they leave behind through the API, the database or the screen. A typical test
 * creates goods and a customer by API calls, posts a sale with `sell`, opens its detail page with
 * `open`, edits it by taps, and then reads the stored order or balances back. Goods, customers and
 * account balances stay on the site from one test to the next. Tests therefore create their own
 * products, and those that look at account balances take a reading first and compare with it.
 */
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { CollectionOrder, SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { DebtSalesOrder, SalesOrderInfo } from '#model/sales.ts'
import { setCurrentBalance } from '#server/ledger/typedBalances.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { changeTwoDecimal } from '#src/utils/numbers.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

/**
 * The site is started while the module loads, so it is ready before the first test runs. The store
 * and its accounts are shared, so the cash balance at the start of a test depends on the sales
 * before it.
 */
const site = await startTestSite()
const store = createTestStore(site)

/** Adds a gold member, who pays 90 % and has 500.00 on the card. */
const addMember = async (Name: string) => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name, MemberLevel: 3 })
  // The ledger call below needs the store's ID, which the creating call doesn't return, so the new
  // customer is read back first.
  const { StoreID } = await store.callApi<Customer>('GET', `/customer/${CustomerID}`)
  setCurrentBalance({ db: site.db, StoreID }, 'card', CustomerID, 0, 500)
  return CustomerID
}

/**
 * Posts a sale straight to the API and returns its order ID. The lines carry the undiscounted
 * retail price, so a discount exists only in the order's own totals: with goods for 100 and 50,
 * the lines add up to 150 while the order may say `TotalPriceFinal: 135`. The caller has to keep
 * the totals and payments consistent with the lines, because nothing is calculated here.
 */
const sell = async (order: object, ...lines: [goods: Product, count: number][]) => {
  // Takes the first account of the list. `order` is spread after this ID, so a caller can override
  // it.
  const [SettleAccountID] = (await store.callApi<SettleAccount[]>('GET', '/settleaccounts')).map(account => account.SettleAccountID)
  return store.callApi<number>('POST', '/salesorderinfo', {
    SalesOrder: { SettleAccountID, ...order },
    SaleOrderProducts: lines.map(([{ ProductID, RetailPrice }, Amount]) =>
      ({ ProductID, Amount, Price: RetailPrice, TotalPrice: Amount * RetailPrice, TotalPriceFinal: Amount * RetailPrice })),
  })
}

/**
 * The view name is both the folder and the page. A receipt is opened with `salePayment`, and its
 * ID is passed in the same `orderID` parameter as that of a sale.
 */
const open = async (view: 'saleOrder' | 'salePayment', orderID: number) =>
  phoneActions(await store.openPage(`/pages/detail/sales/${view}/${view}?orderID=${orderID}`))

// The sale goes from 150.00 to 100.00, back to 150.00 and to 100.00 again. At 90 % the final price
// must follow as 135.00, 90.00, 135.00 and 90.00.
test('if products are removed from a member\'s saved sale or added to it, the discount stays, on the print slip and on the server', async () => {
  const [oil, salt] = [
    await store.addGoods({ ProductName: '食用油', RetailPrice: 100, Amount: 9 }),
    await store.addGoods({ ProductName: '食盐', RetailPrice: 50, Amount: 9, BarCode: '6901234567892' }),
  ]
  const CustomerID = await addMember('赵敏')
  const orderID = await sell({ CustomerID, TotalPrice: 150, TotalPriceFinal: 135, CardPay: 135 }, [oil, 1], [salt, 1])

  const { page, tap, field, expectText } = await open('saleOrder', orderID)
  // An init script only affects documents that are loaded after it was added. The sale is already
  // open here, so the page needs the reload below before it finds the fake scanner, which returns
  // the bar code of the salt.
  await page.addInitScript(() => {
    globalThis.vantrelDevice = { scanner: { scan: async () => ({ result: '6901234567892', scanType: 'EAN_13' }) } }
  })
  await page.reload()
  await expectText('￥150.00')
  await tap('修改')
  await tap('删除 食盐')
  // Without the salt 100.00 remain, and 90 % of that is 90.00. If the discount were kept as a
  // fixed 15.00, this would be 85.00.
  expect(await field('折后应收').inputValue()).toBe('90.00')
  await tap('扫码')
  await expectText('￥150.00')
  expect(await field('折后应收').inputValue()).toBe('135.00')
  // The app would ignore an immediate second tap on the same spot as a double tap.
  await page.clock.setFixedTime(Date.now() + 1000)
  await tap('删除 食盐')
  // Nothing has tapped the save button by now. The checks on the server below thus also show that
  // printing stores the edited sale first.
  await tap('打印')
  await page.locator(`${topPage}[data-route="pages/print/print"]`).waitFor()
  // The print page takes its slip from local storage, so the stored data can be compared directly
  // instead of reading the drawn slip.
  const printed: PrintOrderInfo = JSON.parse(await page.evaluate(() => localStorage.getItem('vantrel.printOrderInfo')) ?? '')
  expect(printed).toMatchObject({
    order: { OrderID: orderID, TotalPriceFinal: 90, CardPay: 90, Pay: 0 },
    products: [{ ProductName: '食用油', Amount: 1 }],
  })
  expect(printed.products).toHaveLength(1)
  const { SalesOrder, SaleOrderProducts } = await store.callApi<SalesOrderInfo>('GET', `/SalesOrderInfo/${orderID}`)
  expect([SalesOrder.TotalPriceFinal, SaleOrderProducts.length]).toEqual([90, 1])
  // The card started with 500.00 and paid 135.00, which left 365.00. The edit lowers the card
  // payment to 90.00, so 45.00 must come back: 410.00.
  expect((await store.callApi<Customer>('GET', `/customer/${CustomerID}`)).CardBalance).toBe(410)
})

test('a product that is added to an agent\'s saved sale gets the agent price, as on a new sale', async () => {
  // The towel has three different prices, so the 8.00 expected at the end can't be the retail
  // price of 12 or the wholesale price of 10.
  const [soap, towel] = [
    await store.addGoods({ ProductName: '檀香皂', RetailPrice: 9, Amount: 9 }),
    await store.addGoods({ ProductName: '毛巾', RetailPrice: 12, WholesalePrice: 10, AgentPrice: 8, Amount: 9 }),
  ]
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '陈代理', CustomerType: 2 })
  const { tap, expectText } = await open('saleOrder', await sell({ CustomerID, TotalPrice: 9, TotalPriceFinal: 9 }, [soap, 1]))
  await tap('修改')
  await tap('添加')
  await tap(`增加 ${towel.ProductName}`)
  await tap('选好了')
  await expectText('￥8.00 × 1')
})

test('if a saved sale is refused because a walk-in customer would owe money, the focus moves to the amount received', async () => {
  const cup = await store.addGoods({ ProductName: '马克杯', RetailPrice: 15, Amount: 9 })
  const { page, tap, field } = await open(
    'saleOrder',
    await sell({ CustomerID: 1, TotalPrice: 15, TotalPriceFinal: 15, Pay: 15 }, [cup, 1]),
  )
  await tap('修改')
  // Lowers the payment from 15.00 to 5.00, which would leave a debt of 10.00.
  await field('现金收入').fill('5')
  await tap('确认保存')
  await expectNotice(page, '零售客户/批发客户不能欠款')
  // The comparison runs inside the page, where `document.activeElement` is known. It is polled
  // because the focus may move slightly later than the notice appears.
  await expect.poll(() => field('现金收入').evaluate(input => input === document.activeElement)).toBe(true)
})

test('if a member\'s card was emptied elsewhere, what is added to their saved sale can be paid with money', async () => {
  const tea = await store.addGoods({ ProductName: '龙井', RetailPrice: 100, Amount: 20 })
  const CustomerID = await addMember('钱多多')
  // This sale is paid with money, so the card still holds its 500.00 when the form is opened.
  const orderID = await sell({ CustomerID, TotalPrice: 100, TotalPriceFinal: 90, Pay: 90 }, [tea, 1])
  const { page, tap, field } = await open('saleOrder', orderID)
  await tap('修改')
  await tap(/^龙井/)
  const editor = page.getByRole('dialog', { name: '龙井' })
  await editor.getByRole('textbox', { name: '数量' }).fill('2')
  await editor.getByRole('button', { name: '保存' }).tap()
  // Two teas cost 200.00, or 180.00 for a gold member. The card could pay this at the time the
  // form was loaded.
  await field('会员卡扣款').fill('180')
  // A sale made outside the open page uses up the whole card. The form doesn't know this yet, so
  // its save must be refused by what the server has, not by the balance on the screen.
  await sell({ CustomerID, TotalPrice: 500, TotalPriceFinal: 500, CardPay: 500 }, [tea, 5])
  await tap('确认保存')
  await expectNotice(page, '会员卡扣款不能大于会员卡余额')
  // The refusal also resets the card payment to zero. The second save depends on this: the 180.00
  // are then booked as money instead of being refused again.
  await expect.poll(() => field('会员卡扣款').inputValue()).toBe('0.00')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect((await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${orderID}`)).SalesOrder)
    .toMatchObject({ TotalPriceFinal: 180, CardPay: 0, Pay: 180 })
})

// Compares three snapshots: before the sale, after it was corrected from 2 to 3 bags, and after a
// sale of 3 bags was entered from the start. The first sale has to be deleted before the last one
// is added, or the effects of both would be counted.
test('editing a sale gives the same stock, balances and points as entering it correctly at first; deleting it restores everything', async () => {
  const rice = await store.addGoods({ ProductName: '大米', RetailPrice: 40, Amount: 20 })
  const CustomerID = await addMember('张记小卖部')
  // Collects what a sale can change: the customer's card, points and debt, the stock of the
  // product, and the balance of every account. Comparing the whole object also catches money that
  // was booked to the wrong account.
  const fetchBalances = async () => {
    const { CardBalance, MemberPoints, Receivables } = await store.callApi<Customer>('GET', `/customer/${CustomerID}`)
    const { Amount } = await store.callApi<Product>('GET', `/product/${rice.ProductID}`)
    return {
      CardBalance, MemberPoints, Receivables, Amount,
      money: (await store.callApi<SettleAccount[]>('GET', '/settleaccounts')).map(({ Balance }) => Balance),
    }
  }
  const before = await fetchBalances()
  // The final price per bag is 36, which is 90 % of 40. It is paid by card and earns 36 points, so
  // 3 bags take 108 from the card. The date lies in the past to show below that an edit doesn't
  // replace it with the current time.
  const addSale = (count: number) => sell({
    CustomerID, OrderDate: '2024-05-03 09:05:07',
    TotalPrice: 40 * count, TotalPriceFinal: 36 * count, CardPay: 36 * count, Point: 36 * count,
  }, [rice, count])
  const orderID = await addSale(2)

  const sale = await open('saleOrder', orderID)
  await sale.tap('修改')
  await sale.tap(/^大米/)
  const editor = sale.page.getByRole('dialog', { name: '大米' })
  await editor.getByRole('textbox', { name: '数量' }).fill('3')
  await editor.getByRole('button', { name: '保存' }).tap()
  // Going back with unsaved input makes the page ask first. After "cancel" the changed quantity
  // must still be in the form, because it is what gets saved next.
  await sale.page.goBack()
  await sale.page.getByRole('dialog').filter({ hasText: '已录入的内容会被清空' }).getByRole('button', { name: '取消' }).tap()
  await sale.tap('确认保存')
  await expectNotice(sale.page, '保存单据成功')
  const corrected = await fetchBalances()
  // The dot accepts either a space or a `T` between date and time.
  expect((await store.callApi<SalesOrderInfo>('GET', `/SalesOrderInfo/${orderID}`)).SalesOrder.OrderDate).toMatch(/^2024-05-03.09:05:07/)

  const again = await open('saleOrder', orderID)
  await again.tap('删除')
  await again.confirm()
  await expectNotice(again.page, '删除单据成功')
  // With the sale deleted, stock, card, points, debt and accounts must be back at their first
  // values. This is also the starting point that the comparison with `corrected` needs.
  expect(await fetchBalances()).toEqual(before)
  await addSale(3)
  expect(await fetchBalances()).toEqual(corrected)
})

test('a sale is labelled as unpaid while something is owed, unless somebody has removed the label', async () => {
  const paint = await store.addGoods({ ProductName: '乳胶漆', RetailPrice: 260, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老李装修队' })
  // Saves a sale of 260.00 with the given label and payment, lets `correct` change the open form,
  // and returns the label stored after the edit. Commas are stripped from the stored label, so an
  // empty list and a list with only separators compare as equal.
  const saveAndReadLabel = async (LabelID: string, Pay: number, correct: (form: Awaited<ReturnType<typeof open>>) => Promise<void>) => {
    const orderID = await sell({ CustomerID, TotalPrice: 260, TotalPriceFinal: 260, Pay, LabelID }, [paint, 1])
    const form = await open('saleOrder', orderID)
    await form.tap('修改')
    await correct(form)
    await form.tap('确认保存')
    await expectNotice(form.page, '保存单据成功')
    return (await store.callApi<SalesOrderInfo>('GET', `/SalesOrderInfo/${orderID}`)).SalesOrder.LabelID?.replaceAll(',', '')
  }
  // Label 6 marks a sale as unpaid. Here it disappears when the missing 200.00 are paid, and in
  // the next case it is added when a paid sale becomes unpaid. In the last case 200.00 were owed
  // without a label, which counts as removed by somebody, so it stays away although 160.00 are
  // still owed.
  expect(await saveAndReadLabel('6', 60, form => form.field('现金收入').fill('260'))).toBe('')
  expect(await saveAndReadLabel('', 260, form => form.field('现金收入').fill('0'))).toBe('6')
  expect(await saveAndReadLabel('', 60, form => form.field('现金收入').fill('100'))).toBe('')
})

test('a receipt can be linked to two sales later, which settles them; deleting the receipt leaves them unpaid again', async () => {
  const tea = await store.addGoods({ ProductName: '茶叶', RetailPrice: 60, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '好再来家常菜' })
  // The first sale still owes 50.00 and the second 120.00, so a receipt that settles both has to
  // amount to 170.00.
  const sales = [
    await sell({ CustomerID, TotalPriceFinal: 60, Pay: 10 }, [tea, 1]),
    await sell({ CustomerID, TotalPriceFinal: 120 }, [tea, 2]),
  ]
  const [account] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
  const otherCustomerID = await store.callApi<number>('POST', '/customer', { Name: '蓝天幼儿园' })
  const receiptID = await store.callApi<number>('POST', '/collectionorder', {
    CustomerID: otherCustomerID, Pay: 5, SettleAccountID: account?.SettleAccountID,
  })
  // Sorted by ascending ID, so the result can be compared with `sales`, whose orders were created
  // in that sequence.
  const fetchUnpaid = async () =>
    (await store.callApi<DebtSalesOrder[]>('POST', '/salesorder/list/customerarrearage', { CustomerID, Page: 1, PageSize: 9 }))
      .map(({ OrderID }) => OrderID).sort((one, other) => one - other)

  const receipt = await open('salePayment', receiptID)
  await receipt.tap('修改')
  // The receipt was saved for the wrong customer, so choose the right one.
  await receipt.tap(/^客户/)
  await receipt.tap(/好再来家常菜/)
  await receipt.expectText('好再来家常菜')
  // Changing the customer must leave the amount of the receipt alone. It changes only when sales
  // are linked.
  expect(await receipt.field('金额').inputValue()).toBe('5.00')
  await receipt.tap('添加关联销售单')
  await receipt.screen.getByRole('checkbox', { name: '全选' }).check()
  // This tap confirms the selection and returns to the form. The receipt itself is stored by the
  // second tap on the same label further down.
  await receipt.tap('确认保存')
  await receipt.expectText('已关联销售订单')
  expect(await receipt.field('金额').inputValue()).toBe('170.00')
  await receipt.tap('确认保存')
  await expectNotice(receipt.page, '保存单据成功')
  expect(await fetchUnpaid()).toEqual([])
  expect(await store.callApi<CollectionOrder>('GET', `/collectionorder/${receiptID}`)).toMatchObject({ Pay: 170 })

  const sale = await open('saleOrder', Number(sales[1]))
  await sale.tap('修改')
  await expectNotice(sale.page, '此订单已关联收款单，禁止修改')
  // A settled sale can't be edited, but its express note can still be filled in.
  await sale.tap(/^快递单/)
  await sale.field('快递单号').fill('SF1420786335120')
  await sale.field('快递公司').fill('顺丰')
  await sale.field('客户手机').fill('13900000001')
  await sale.tap('保存')
  await expectNotice(sale.page, '保存成功')
  await sale.expectText('SF1420786335120')
  expect((await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${sales[1]}`)).SalesOrder.ExpressID).toBe('SF1420786335120')
  // A locator is evaluated anew at each use, so this one serves to show that the debt is absent
  // now and that it appears after the receipt was deleted.
  const unpaidAmount = sale.screen.locator('.page-foot').getByText(/^欠款.*120\.00/)
  expect(await unpaidAmount.count()).toBe(0)
  await sale.tap('查看收款单详情')
  for (const orderID of sales) await sale.expectText(`XSD${orderID}`)
  await sale.tap('删除')
  await sale.confirm()
  // Deleting the receipt leads back to the sale it was opened from. That page still has to notice
  // the change, so the link to the receipt must vanish before the debt is expected.
  await sale.page.locator(`${topPage}[data-route="pages/detail/sales/saleOrder/saleOrder"]`).waitFor()
  await sale.screen.getByText('已关联收款单').waitFor({ state: 'detached' })
  await unpaidAmount.waitFor()
  expect(await fetchUnpaid()).toEqual(sales)
})

test('a saved sale shows its unpaid amount, whether it was paid by a linked receipt or by another one', async () => {
  const cloth = await store.addGoods({ ProductName: '棉布', RetailPrice: 100, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '裁缝铺' })
  const [account] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
  // Without `SalesOrderIDs` the receipt belongs to the customer but names no sale. The test needs
  // both kinds.
  const addReceipt = (Pay: number, SalesOrderIDs?: string) => store.callApi('POST', '/collectionorder', {
    CustomerID, Pay, SalesOrderIDs, SettleAccountID: account?.SettleAccountID,
  })
  const [settledID, orderID] = [
    await sell({ CustomerID, TotalPriceFinal: 100 }, [cloth, 1]),
    await sell({ CustomerID, TotalPriceFinal: 100 }, [cloth, 1]),
  ]
  await addReceipt(100, String(settledID))

  const { page, screen, expectText, tap } = await open('saleOrder', orderID)
  // `allTextContents` doesn't wait for anything, so callers poll it unless other text has already
  // shown that the sale is loaded.
  const readShownDebts = () => screen.locator('.page-foot').getByText(/^欠款/).allTextContents()
  await expect.poll(readShownDebts).toEqual(['欠款：￥100.00'])
  await page.goto(`${site.url}/#/pages/detail/sales/saleOrder/saleOrder?orderID=${settledID}`)
  await expectText(`XSD${settledID}`)
  expect(await readShownDebts()).toEqual([])
  // If the receipt of a paid sale can't be loaded, the sale isn't printed: the slip would say that it is unpaid.
  await page.route('**/repaymentorderbysalesorder/**', route => route.abort(), { times: 1 })
  await tap('打印')
  await expectNotice(page, '网络异常，请稍后再试')
  await expectText('已关联收款单')
  // This receipt isn't linked to a sale. The customer's other sale is settled, so the 60.00 count
  // towards the open one, and 40.00 of its 100.00 remain.
  await addReceipt(60)
  await page.goBack()
  await expect.poll(readShownDebts).toEqual(['欠款：￥40.00'])
  await addReceipt(40)
  // The event makes the open page load its data again, as it does when a phone regains its
  // connection. The debt then disappears without leaving the page.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect.poll(readShownDebts).toEqual([])

  await tap('打印')
  await expectText('支付金额')
  expect(await screen.getByText('本单欠款').count()).toBe(0)
})

test('an express note that couldn\'t be saved together with its sale keeps its text after a reload', async () => {
  const { page, field, tap } = phoneActions(await store.openPage(`/pages/index/billing/express?orderId=${
    await sell({ ExpressID: 'SF7' }, [await store.addGoods({ ProductName: '火腿', Amount: 9 }), 1])
  }`))
  // The fields are filled but not saved before the reload, so the text that is saved afterwards
  // must have been kept by the app.
  await field('快递公司').fill('顺丰')
  await field('快递单号').fill('SF1420786335121')
  await field('客户手机').fill('13900000001')
  await page.reload()
  await tap(/^保存$/)
  await expectNotice(page, '快递单修改成功')
  expect(site.db.get('select ExpressID, ExpressCompanyName from expressorder order by OrderID desc'))
    .toEqual({ ExpressID: 'SF1420786335121', ExpressCompanyName: '顺丰' })
})

test('a receipt that settles 60 sales draws only the visible ones, and the last of them can be removed', async () => {
  const egg = await store.addGoods({ ProductName: '鸡蛋', RetailPrice: 1, Amount: 99 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '早点铺' })
  const sales: number[] = []
  // The sales are created one after the other, so `sales[0]` is the oldest and stands at the end
  // of the list.
  while (sales.length < 60) sales.push(await sell({ CustomerID, TotalPriceFinal: 1 }, [egg, 1]))
  const [account] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
  const { page, screen, tap, field } = await open(
    'salePayment',
    await store.callApi<number>('POST', '/collectionorder', { CustomerID, Pay: 5, SettleAccountID: account?.SettleAccountID }),
  )
  // Waits for the first match before counting, because `count` doesn't wait and would accept a
  // list that is still empty. Fewer than 25 matches for 60 sales show that rows outside the view
  // aren't in the document.
  const expectFewRows = async (text: string) => {
    await screen.getByText(text).first().waitFor()
    expect(await screen.getByText(text).count()).toBeLessThan(25)
  }
  await tap('修改')
  await tap('添加关联销售单')
  await expectFewRows('早点铺')
  await screen.getByRole('checkbox', { name: '全选' }).check()
  await tap('确认保存')
  await expectFewRows('已关联销售订单')
  const amount = await field('金额').inputValue()

  // The row of the oldest sale isn't drawn until the list is scrolled to its end, so its delete
  // button can't be tapped before this.
  await page.locator(`${topPage} main`).evaluate(main => { main.scrollTop = main.scrollHeight })
  await tap(`删除 XSD${sales[0]}`)
  // Each sale is worth 1.00, so removing one must lower the amount by exactly that.
  await expect.poll(() => field('金额').inputValue()).toBe(changeTwoDecimal(Number(amount) - 1))
})

test('if two phones edit the same sale, the second one is shown the new version, and can fill in its own changes again', async () => {
  const soap = await store.addGoods({ ProductName: '香皂', RetailPrice: 5, Amount: 20 })
  const orderID = await sell({ CustomerID: 1, TotalPrice: 15, TotalPriceFinal: 15, Pay: 15 }, [soap, 3])
  // Both phones must have loaded the sale before either of them saves, or the second one would
  // already start with the new version.
  const [first, second] = await Promise.all([open('saleOrder', orderID), open('saleOrder', orderID)])
  await second.tap('修改')
  await second.field('备注').fill('送到后门')
  // Calculated before the first phone saves: two more soaps at 5.00 add 10.00 to the first
  // account.
  const newBalance = changeTwoDecimal(((await store.callApi<SettleAccount[]>('GET', '/settleaccounts'))[0]?.Balance ?? 0) + 10)

  await first.tap('修改')
  await first.tap(/^香皂/)
  const editor = first.page.getByRole('dialog', { name: '香皂' })
  await editor.getByRole('textbox', { name: '数量' }).fill('5')
  await editor.getByRole('button', { name: '保存' }).tap()
  await first.tap('确认保存')
  await expectNotice(first.page, '保存单据成功')

  await second.tap('确认保存')
  await expectNotice(second.page, '单据刚被其他人修改过')
  await second.expectText('￥25.00')
  // The sale that was edited on the first phone has added 10.00 to the cash.
  await second.expectText(`(${newBalance})`)
  // The refused save has replaced the form with the stored version, so the remark is gone until
  // the user asks for it.
  expect(await second.field('备注').inputValue()).toBe('')
  await second.tap('填入我的修改')
  await second.tap('确认保存')
  await expectNotice(second.page, '保存单据成功')
  const { SalesOrder, SaleOrderProducts } = await store.callApi<SalesOrderInfo>('GET', `/SalesOrderInfo/${orderID}`)
  // The result combines both edits: the remark comes from the second phone, the quantity of 5 and
  // the 25.00 from the first one. Writing back the second phone's whole old form would have
  // restored 3 soaps.
  expect([SalesOrder.Desc, SalesOrder.TotalPriceFinal, SaleOrderProducts[0]?.Amount]).toEqual(['送到后门', 25, 5])
})

test('a sale is shown, printed and shared with the name of its operator, even if they have left the store', async () => {
  const tea = await store.addGoods({ ProductName: '绿茶', RetailPrice: 20, Amount: 9 })
  const OperatorID = store.addEmployee('小孙', 2)
  const orderID = await sell({ OperatorID, TotalPrice: 20, TotalPriceFinal: 20, Pay: 20 }, [tea, 1])
  // Without this row the name can't be found among the store's current employees, so it has to
  // come from elsewhere.
  site.db.run('delete from storeuser where UserID = ?', OperatorID)

  const { page, tap, expectText } = await open('saleOrder', orderID)
  await expectText('小孙')
  await tap('打印')
  const printed = page.locator(`${topPage}[data-route="pages/print/print"]`)
  await printed.getByText('小孙').waitFor()
  // Only the part after `#` changes, which doesn't load a new document. The reload below makes the
  // app start directly on the shared page.
  await page.goto(`${site.url}/#/pages/share/shareSalesOrder?orderID=${orderID}`)
  await page.reload()
  await page.locator(topPage).getByText(/小孙/).first().waitFor()
})
