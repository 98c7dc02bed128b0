/*
 * Plays out deliveries of reserved goods in the phone pages, then checks the sales, stock,
 * deposit, card, points and money that the server holds. A test sets up products, a customer and a
 * reservation through `store`, drives one or more pages from `openReservations`, and reads the
 * outcome with `fetchDeliveries` and, where balances matter, `fetchBalances`. The tests share one
 * site, one store and one settle account, so `money` is compared with a `before` read after the
 * reservation was saved. Customers and goods have a different name in each test, because the pages
 * are operated by visible text.
 */
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { ReserveOrderInfo } from '#model/reserve.ts'
import type { SalesOrder, SalesOrderInfo } from '#model/sales.ts'
import { setCurrentBalance } from '#server/ledger/typedBalances.ts'
import { transDate } from '#src/utils/dates.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const [cash] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
const SettleAccountID = cash?.SettleAccountID

const reserve = (
  CustomerID: number,
  { ProductID, RetailPrice }: Product,
  Amount: number,
  EarnestMoney: number,
  OperatorID = 0,
) => store.callApi<number>('POST', '/sales/reserveorder', {
  ReserveOrder: { CustomerID, EarnestMoney, OperatorID, SettleAccountID, OrderDate: transDate(), DeliveryDate: transDate() },
  ReserveOrderProducts: [{ ProductID, Amount, Price: RetailPrice, TotalPrice: Amount * RetailPrice }],
})

/**
 * Lists the sales made from one reservation. The tests compare the result with `toMatchObject`,
 * which also requires arrays to have the same length, so an expectation with one entry proves that
 * a second tap or a retry added no second sale.
 */
const fetchDeliveries = (orderID: number) => store.callApi<SalesOrder[]>('GET', `/salesorder/list/reserveorderid/${orderID}`)

/** All balances that a delivery changes. */
const fetchBalances = async (orderID: number, CustomerID: number, { ProductID }: Product) => {
  const { ReserveOrder: { Status, RemainEarnestMoney } } = await store.callApi<ReserveOrderInfo>('GET', `/sales/reserveorder/${orderID}`)
  const { Receivables, CardBalance, MemberPoints } = await store.callApi<Customer>('GET', `/customer/${CustomerID}`)
  const { Amount } = await store.callApi<Product>('GET', `/product/${ProductID}`)
  const money = (await store.callApi<SettleAccount[]>('GET', '/settleaccounts'))
    .find(account => account.SettleAccountID === SettleAccountID)?.Balance
  return { Status, RemainEarnestMoney, Receivables, CardBalance, MemberPoints, Amount, money }
}

/**
 * Opens a separate page per call, so that one test can play several people at once. The result has
 * the actions of `phoneActions`, but its `expectPage` takes paths relative to the order list, such
 * as `crud/orderInfo`.
 */
const openReservations = async () => {
  const phone = phoneActions(await store.openPage('/pages/index/orderList/orderList'))
  const { page, tap } = phone
  const expectPage = (path: string) => phone.expectPage(`index/orderList/${path}`)
  return {
    ...phone,
    expectPage,
    /** Without `count` the page delivers everything that is left. */
    openDelivery: async (customer: string, goods: string, count?: number) => {
      await tap(new RegExp(customer))
      await expectPage('crud/orderInfo')
      if (count !== undefined) {
        await tap(`数量 ${goods}`)
        const sheet = page.getByRole('dialog')
        await sheet.getByRole('textbox').fill(String(count))
        await sheet.getByRole('button', { name: /保存|确定/ }).tap()
        // The sheet has to be gone before the next tap, because it could otherwise still cover the
        // button.
        await sheet.waitFor({ state: 'detached' })
      }
      await tap('发货')
      await expectPage('sendGoods/sendGoods')
    },
  }
}

test('a reservation can be delivered in two parts; deleting the first delivery restores the stock and the deposit used for it', async () => {
  const milk = await store.addGoods({ ProductName: '纯牛奶', RetailPrice: 8, Amount: 30 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '周建华' })
  const orderID = await reserve(CustomerID, milk, 12, 40)
  // Read after the reservation was saved, so the deposit of 40 belongs to the starting point and
  // the differences below come from the deliveries.
  const before = await fetchBalances(orderID, CustomerID, milk)

  const { expectPage, tap, field, expectText, openDelivery } = await openReservations()
  await openDelivery('周建华', '纯牛奶', 5)
  await expectText('本单扣除订金')
  // A user in a hurry taps twice.
  await Promise.all([tap('发货'), tap('发货')])
  await expectPage('orderList')
  await expectText('执行中')
  const [first] = await fetchDeliveries(orderID)
  // 5 pieces at 8 cost 40, which the deposit covers exactly, so no money is paid.
  expect(await fetchDeliveries(orderID)).toMatchObject([{ TotalPriceFinal: 40, Pay: 0, EarnestPay: 40 }])
  // The stock falls from 30 to 25 and the deposit is used up, while `money` stays equal: using a
  // deposit must not count as income again.
  expect(await fetchBalances(orderID, CustomerID, milk)).toEqual({ ...before, Status: 1, RemainEarnestMoney: 0, Amount: 25 })

  await tap(/周建华/)
  await tap('编辑')
  await expectPage('crud/edit')
  // 12 reserved less 5 delivered leaves 7. Saving the reservation unchanged must not bring the
  // delivered pieces back, so the number is checked again afterwards.
  await expectText('(7)')
  await tap('保存')
  await expectPage('crud/orderInfo')
  await expectText('(7.00)')
  await tap('发货')
  await expectPage('sendGoods/sendGoods')
  await expectText('(7)')
  await field('现金支付').fill('56')
  await tap('发货')
  await expectPage('orderList')
  await expectText('已完成')
  const after = { ...before, Status: 2, RemainEarnestMoney: 0, Amount: 18, money: Number(before.money) + 56 }
  expect(await fetchBalances(orderID, CustomerID, milk)).toEqual(after)

  const SalesOrder = {
    OrderID: first?.OrderID,
    Version: (await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${first?.OrderID}`)).SalesOrder.Version,
  }
  await site.server.inject({ method: 'DELETE', url: `/salesapi/api/salesorder/${store.owner.token}`, payload: { SalesOrder } })
  // The 5 pieces return, which takes the stock from 18 to 23, and the deposit of 40 can be used
  // again. The status goes back from 2 to 1 because part of the order is undelivered once more.
  // The 56 paid for the second delivery stay in the account.
  expect(await fetchBalances(orderID, CustomerID, milk)).toEqual({ ...after, Status: 1, RemainEarnestMoney: 40, Amount: 23 })
})

test('the operator of a delivery is the employee who took the reservation, even if they have left the store', async () => {
  const glue = await store.addGoods({ ProductName: '胶水', RetailPrice: 5, Amount: 10 })
  const OperatorID = store.addEmployee('小秦', 4)
  const orderID = await reserve(await store.callApi<number>('POST', '/customer', { Name: '孟师傅' }), glue, 2, 0, OperatorID)
  // Removes the employee before the page opens, so the delivery form has to show the name of
  // someone who is no longer in `storeuser`.
  site.db.run('delete from storeuser where UserID = ?', OperatorID)
  const { openDelivery, button, tap, confirm, expectPage } = await openReservations()
  await openDelivery('孟师傅', '胶水')
  await button(/^操作员.*小秦/).waitFor()
  await tap('发货')
  await confirm()
  await expectPage('orderList')
  expect(await fetchDeliveries(orderID)).toMatchObject([{ OperatorID }])
})

test('the quantities chosen for a delivery are kept, even if a slow reply then shows that a colleague removed a product from the reservation', async () => {
  const goods = [
    await store.addGoods({ ProductName: '砚台' }),
    await store.addGoods({ ProductName: '毛笔' }),
    await store.addGoods({ ProductName: '宣纸' }),
  ]
  const ReserveOrder = {
    CustomerID: await store.callApi<number>('POST', '/customer', { Name: '书画社' }),
    SettleAccountID,
    OrderDate: transDate(),
    DeliveryDate: transDate(),
  }
  const ReserveOrderProducts = goods.map(({ ProductID }) => ({ ProductID, Amount: 5, Price: 3, TotalPrice: 15 }))
  const OrderID = await store.callApi<number>('POST', '/sales/reserveorder', { ReserveOrder, ReserveOrderProducts })
  const { page, screen, expectPage, tap, expectText } = await openReservations()
  await tap(/书画社/)
  await expectText('(15.00)')
  await tap('编辑')
  await expectPage('crud/edit')
  await expectText('￥3.00 × 5')
  // Holds back the page's next load of the reservation until `releaseReply` is called. The request
  // itself waits, so the server answers it after the colleague's change. The route is set on this
  // page, so the direct calls to the server below aren't delayed.
  const { promise: replyReleased, resolve: releaseReply } = Promise.withResolvers<void>()
  await page.route(`**/sales/reserveorder/${OrderID}/*`, async call => {
    await replyReleased
    await call.continue()
  })
  await tap('保存')
  await expectPage('crud/orderInfo')
  await screen.getByRole('checkbox', { name: '毛笔' }).tap()
  await expectText('(10.00)')
  await tap('减少 宣纸')
  await expectText('(9.00)')
  await tap('数量 宣纸')

  const stored = await store.callApi<ReserveOrderInfo>('GET', `/sales/reserveorder/${OrderID}`)
  await site.server.inject({
    method: 'POST', url: `/salesapi/api/sales/reserveorder/v2/${store.owner.token}`,
    payload: { ReserveOrder: { ...stored.ReserveOrder, IsUpdate: true }, ReserveOrderProducts: stored.ReserveOrderProducts.slice(1) },
  })
  releaseReply()
  // The product disappears when the late reply is applied. Typing the quantity before that would
  // not test whether the open dialog survives the refresh.
  await screen.getByText('砚台').waitFor({ state: 'detached' })
  await page.getByRole('dialog').getByRole('textbox').fill('2')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  // 2 pieces of 宣纸 are left: 砚台 is gone and 毛笔 is still unticked. If the refresh had ticked 毛笔
  // again, the total would be 7.
  await expectText('(2.00)')
  await tap('发货')
  await expectPage('sendGoods/sendGoods')
  await expectText('￥3.00 × 2')
})

test('the products chosen for a delivery stay chosen after a failed request, an edit of the reservation and a reload', async () => {
  const [cup, pot] = [
    await store.addGoods({ ProductName: '瓷杯', RetailPrice: 5, Amount: 9 }),
    await store.addGoods({ ProductName: '瓷壶', RetailPrice: 20, Amount: 9 }),
  ]
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '茶馆' })
  const orderID = await store.callApi<number>('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID, SettleAccountID, OrderDate: transDate(), DeliveryDate: transDate() },
    ReserveOrderProducts: [cup, pot]
      .map(({ ProductID, RetailPrice }) => ({ ProductID, Amount: 3, Price: RetailPrice, TotalPrice: 3 * RetailPrice })),
  })
  const { page, screen, expectPage, tap, field, answerDialog, expectText, openDelivery } = await openReservations()
  await openDelivery('茶馆', '瓷杯', 2)
  // Aborts one request before it reaches the server. The page can't tell this from a lost reply,
  // so it promises that saving again makes no duplicate.
  await page.route('**/salesorderinfo/*', call => call.abort(), { times: 1 })
  await tap('发货')
  await answerDialog('确定')
  await expectNotice(page, '再次保存不会重复')
  await page.goBack()
  await answerDialog('确定')
  await expectPage('crud/orderInfo')
  // 2 of 瓷杯 and 3 of 瓷壶 make 5, so the quantity chosen before the failure is still there.
  // Unticking 瓷壶 then leaves 2.
  await expectText('(5.00)')
  await screen.getByRole('checkbox', { name: '瓷壶' }).tap()
  await expectText('(2.00)')

  await tap('编辑')
  await field('备注').fill('送到后门')
  await tap('保存')
  await expectPage('crud/orderInfo')
  await expectText('送到后门')
  // A reload discards what the page holds in memory, so the choice has to be kept somewhere else
  // to pass the next check.
  await page.reload()
  await expectText('(2.00)')
  await tap('发货')
  await expectPage('sendGoods/sendGoods')
  await tap('发货')
  await answerDialog('确定')
  await expectPage('orderList')
  expect(await fetchDeliveries(orderID)).toMatchObject([{ TotalPriceFinal: 10 }])
})

test('a delivery can be paid with deposit, points, card and money; if saving its express note fails, a retry doesn\'t add a second sale', async () => {
  const eggs = await store.addGoods({ ProductName: '鲜鸡蛋', RetailPrice: 10, Amount: 30 })
  site.db.update('membersetting', { PointPay: 100 }, { StoreID: store.StoreID })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '赵敏', Mobile: '13900000001', MemberLevel: 3 })
  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'card', CustomerID, 0, 20)
  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'points', CustomerID, 0, 1250)
  const orderID = await reserve(CustomerID, eggs, 10, 30)
  const before = await fetchBalances(orderID, CustomerID, eggs)

  const { page, expectPage, tap, field, expectText, answerDialog, screen, openDelivery } = await openReservations()
  // Two more than were reserved.
  await openDelivery('赵敏', '鲜鸡蛋', 12)
  // 12 pieces at 10 cost 120, and the discount for this member level brings that to 90 percent,
  // which is 108.
  expect(await field('折后应收').inputValue()).toBe('108.00')
  await field('折扣率').fill('50')
  await tap('快递单')
  await field('快递单号').fill('SF1420786335120')
  await field('快递公司').fill('顺丰')
  await field('快递运费').fill('6')
  await tap('保存')
  await answerDialog('确定')
  await expectPage('sendGoods/sendGoods')
  await expectText('SF1420786335120')
  expect(await field('折扣率').inputValue()).toBe('50.00')
  await field('折扣率').fill('90')
  await screen.getByRole('switch').tap()
  // The switch adds the points: 30 of deposit, 20 from the card and 12 from points make 62. At 100
  // points for 1 yuan, 1200 of the 1250 points are used, as the other 50 don't make a whole yuan.
  // The 40 in money raise the sum to 102.
  await expectText('￥62.00')
  await field('现金支付').fill('40')
  await expectText('￥102.00')

  // The sale itself is saved, but its express note is refused once. The first retry then loses its
  // reply and the second gets through, so the note is sent three times for one sale.
  await page.route('**/expressorder/*', call => call.fulfill({ json: { ret: -1 } }), { times: 1 })
  await tap('发货')
  await page.getByText('客户将会欠款').waitFor()
  await answerDialog('确定')
  await page.getByText('保存快递单失败').waitFor()
  await loseNextReply(page, '**/expressorder/*')
  await answerDialog('重试')
  await page.getByText('快递单可能已保存').waitFor()
  await answerDialog('重试')
  await expectPage('orderList')
  expect(await fetchDeliveries(orderID)).toMatchObject([{
    TotalPriceFinal: 108, Pay: 40, CardPay: 20, PointPay: 1200, EarnestPay: 30,
    ExpressID: 'SF1420786335120', LabelID: expect.stringContaining('6'),
  }])
  // 108 less the 102 paid leaves 6 as debt. The account gains the 40 in money and loses the
  // freight of 6 a single time, although the note was sent repeatedly.
  expect(await fetchBalances(orderID, CustomerID, eggs)).toEqual({
    Status: 2, RemainEarnestMoney: 0, Receivables: 6, CardBalance: 0, MemberPoints: 50, Amount: 18, money: Number(before.money) + 40 - 6,
  })
})

test('if a member\'s card was emptied elsewhere, a delivery paid by card is refused, and can then be paid with money', async () => {
  const honey = await store.addGoods({ ProductName: '蜂蜜', RetailPrice: 10, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '钱多多', MemberLevel: 3 })
  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'card', CustomerID, 0, 9)
  const orderID = await reserve(CustomerID, honey, 1, 0)
  const { page, expectPage, tap, field, openDelivery } = await openReservations()
  await openDelivery('钱多多', '蜂蜜')
  expect(await field('会员卡扣款').inputValue()).toBe('9.00')
  await store.sell(honey, 1, 10, { CustomerID, CardPay: 9, Pay: 0, TotalPriceFinal: 9 })
  await tap('发货')
  await expectNotice(page, '会员卡扣款不能大于会员卡余额')
  // The form takes over the new card balance after the refusal, possibly a moment later than the
  // notice, so the field is read repeatedly.
  await expect.poll(() => field('会员卡扣款').inputValue()).toBe('0.00')
  await field('现金支付').fill('9')
  await tap('发货')
  await expectPage('orderList')
  expect(await fetchDeliveries(orderID)).toMatchObject([{ Pay: 9, CardPay: 0 }])
})

test('a delivery whose reply got lost can be corrected: what it took from the stock and the member\'s card is still available to it', async () => {
  const honey = await store.addGoods({ ProductName: '枣花蜜', RetailPrice: 10, Amount: 3 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '孙小美', MemberLevel: 3 })
  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'card', CustomerID, 0, 20)
  const orderID = await reserve(CustomerID, honey, 2, 0)
  const { page, expectPage, tap, field, openDelivery, answerDialog } = await openReservations()
  const setCount = async (count: string) => {
    await tap(/枣花蜜/)
    const sheet = page.getByRole('dialog')
    await sheet.getByRole('textbox').first().fill(count)
    await sheet.getByRole('button', { name: '保存' }).tap()
    await sheet.waitFor({ state: 'detached' })
  }
  await openDelivery('孙小美', '枣花蜜')
  expect(await field('会员卡扣款').inputValue()).toBe('18.00')
  // The sale is saved without the page learning of it, which leaves 1 piece in stock and 2 on the
  // card. The corrected delivery may still take 3 pieces and 20 from the card, because the 2
  // pieces and 18 of the first attempt count as its own. 4 pieces are too many even so.
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('发货')
  await expectNotice(page, '再次保存不会重复')
  await setCount('4')
  await tap('发货')
  await answerDialog('确定')
  await expectNotice(page, '库存数量不足')
  await setCount('3')
  expect(await field('会员卡扣款').inputValue()).toBe('20.00')
  await tap('发货')
  await answerDialog('确定')
  await expectPage('orderList')
  // 3 pieces at 10 less 10 percent make 27. The card pays 20 and 7 remain owed. The single entry
  // shows that the correction replaced the first attempt.
  expect(await fetchDeliveries(orderID)).toMatchObject([{ TotalPriceFinal: 27, CardPay: 20, Pay: 0 }])
})

test('a walk-in customer has to pay for a delivery in full; if its reply gets lost, saving again doesn\'t add a second sale', async () => {
  const rice = await store.addGoods({ ProductName: '长粒香米', RetailPrice: 50, Amount: 2 })
  const orderID = await reserve(1, rice, 2, 50)
  const { page, expectPage, tap, field, openDelivery } = await openReservations()
  await openDelivery('零售客户', '长粒香米')
  // This is refused although the deposit is also 50. The delivery doesn't use this customer's
  // deposit, as the EarnestPay of 0 at the end shows, so the full 100 is due in money.
  await field('现金支付').fill('50')
  await tap('发货')
  await expectNotice(page, '零售客户/批发客户不能欠款')
  await expect.poll(() => field('现金支付').evaluate(input => input === document.activeElement)).toBe(true)
  await field('现金支付').fill('100')
  await field('备注').fill('送到后门')
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('发货')
  await expectNotice(page, '再次保存不会重复')
  expect([await field('现金支付').inputValue(), await field('备注').inputValue()]).toEqual(['100.00', '送到后门'])
  await tap('发货')
  await expectPage('orderList')
  expect(await fetchDeliveries(orderID)).toMatchObject([{ Pay: 100, EarnestPay: 0, Desc: '送到后门' }])
  expect((await store.callApi<Product>('GET', `/product/${rice.ProductID}`)).Amount).toBe(0)
})

test('people who deliver the same reservation at the same time can deliver only what is left; the rest of the deposit can be paid back', async () => {
  const beer = await store.addGoods({ ProductName: '啤酒', RetailPrice: 30, Amount: 12 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老张小吃店' })
  const createLine = (Amount: number, Price: number) => ({ ProductID: beer.ProductID, Amount, Price, TotalPrice: Amount * Price })
  // The same product is on two lines, 10 pieces at 30 and 2 as gifts. The old order date makes it
  // visible at the end that a delivery gets today's date, not that of the reservation.
  const orderID = await store.callApi<number>('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID, EarnestMoney: 300, SettleAccountID, OrderDate: '2024-05-01', DeliveryDate: transDate() },
    ReserveOrderProducts: [createLine(10, 30), createLine(2, 0)],
  })
  const before = await fetchBalances(orderID, CustomerID, beer)

  // `second` opens its form with the whole order before `first` delivers a part of it, so it sends
  // outdated quantities later on.
  const [first, second] = [await openReservations(), await openReservations()]
  await second.openDelivery('老张小吃店', '啤酒')
  await second.field('备注').fill('送到后门')
  await first.openDelivery('老张小吃店', '啤酒', 4)
  await first.field('现金支付').fill('1')
  await first.tap('发货')
  await expectNotice(first.page, '本单实收不能大于折后应收')
  await first.field('现金支付').fill('0')
  await first.tap('发货')
  // Two of the pieces are gifts, so the page asks whether to sell below cost.
  await first.answerDialog('确定')
  await first.expectPage('orderList')

  await second.tap('发货')
  await second.answerDialog('确定')
  await expectNotice(second.page, '单据刚被其他人修改过')
  // After the refusal the form shows what is left: 10 less 4 makes 6 pieces, as both gifts went
  // with the first delivery. At 50 percent they cost 90.
  await second.expectText('￥30.00 × 6')
  await second.field('折扣率').fill('50')
  const third = await openReservations()
  await third.openDelivery('老张小吃店', '啤酒')
  await second.tap('发货')
  await second.expectPage('orderList')
  // Nothing is left to deliver for the third user, so the page returns to the reservation.
  await third.tap('发货')
  await expectNotice(third.page, '该订单已全部发货')
  await third.expectPage('crud/orderInfo')
  // The newest sale comes first. Its remark was typed before the refusal, so the refreshed form
  // must have kept it.
  expect(await fetchDeliveries(orderID)).toMatchObject([
    { TotalPriceFinal: 90, EarnestPay: 90, Desc: '送到后门' },
    { TotalPriceFinal: 120, EarnestPay: 120, OrderDate: expect.stringContaining(transDate()) },
  ])
  expect(await fetchBalances(orderID, CustomerID, beer)).toEqual({ ...before, Status: 2, RemainEarnestMoney: 90, Amount: 0 })

  await second.tap(/老张小吃店/)
  await second.expectText('剩余订金')
  await second.tap('编辑')
  // 120 and 90 of the deposit are used. Lowering it from 300 to 210 therefore pays the remaining
  // 90 back out of the account.
  await second.field('订金').fill('210')
  await second.tap('保存')
  await expectNotice(second.page, '修改成功')
  expect(await fetchBalances(orderID, CustomerID, beer)).toMatchObject(
    { Status: 2, RemainEarnestMoney: 0, money: Number(before.money) - 90 },
  )
})
