/*
 * Browser tests of pages left open while the store's data changes behind them. The usual course is
 * to open a page on a simulated phone, change the data through the server's API, then press on in
 * the same page and check that it goes by the new state without being reopened. Setup goes through
 * `store`, changes made meanwhile through `change` and `colleague`, and `hands` or `handsAtTill`
 * wrap a phone with the steps a user takes. One server, database and store serve the whole file,
 * so records left by one test are still there for the next, which is why the tests add goods under
 * names of their own.
 */
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { ReserveOrderInfo } from '#model/reserve.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { openingBalance } from '#server/ledger/opening.ts'
import { apiRoot } from '#server/serving/app.ts'
import { transDate } from '#src/utils/dates.ts'
import { hands, handsAtTill } from './hands.ts'
import { hears, press, startRoad } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
/**
 * Relies on the order in which the server lists accounts: the first is used as cash, the second as
 * bank.
 */
const [cash, bank] = await store.ask<SettleAccount[]>('GET', '/settleaccounts')
const SettleAccountID = cash?.SettleAccountID

const at = async (address: string) => hands(await store.phone(address))
/**
 * The query decides what the till opens as: the tests below pass `saleButtonTag=1` for a sale and
 * `saleButtonTag=3` for a receipt.
 */
const atTill = async (query: string) => handsAtTill(await store.phone(`/pages/index/billing/billing?${query}`))

/** A colleague changes something meanwhile, on a phone of his own. */
const change = async (method: 'POST' | 'PUT' | 'DELETE', path: string, body?: object) => {
  // The request goes straight into the server with the owner's token as the last path segment, so
  // no open page takes part in it and none is told of the change.
  const answer = await road.server.inject({ method, url: `${apiRoot}${path}/${store.owner.token}`, payload: body })
  // Checking `ret` here makes a rejected change fail at once, instead of surfacing later as a page
  // that never shows the expected text.
  expect(answer.json()).toMatchObject({ ret: expect.toSatisfy((ret: number) => ret > 0 && ret < 300) })
}
const colleague = {
  // Price is fixed at 1, so `Amount` serves as quantity, total and payment alike: buying 5 costs 5
  // and is paid in full, leaving no debt to the supplier.
  buy: ({ ProductID }: Product, Amount: number) => store.ask('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID: 1, SettleAccountID, TotalPriceFinal: Amount, Pay: Amount }, PurchaseOrderProducts: [{ ProductID, Amount, Price: 1, TotalPrice: Amount, TotalPriceFinal: Amount }],
  }),
  /** Corrects how many were sold, at the same price. */
  correctSale: async (OrderID: number, Amount: number) => {
    // Reads the sale afresh so that its other fields go back unchanged. Only the first line is
    // taken, so this suits sales of a single product.
    const { SalesOrder, SaleOrderProducts: [line] } = await store.ask<SalesOrderInfo>('GET', `/salesorderinfo/${OrderID}`)
    const sum = Amount * (line?.Price ?? 0)
    await change('PUT', '/salesorderinfo', {
      SalesOrder: { ...SalesOrder, TotalPrice: sum, TotalPriceFinal: sum, Pay: SalesOrder.Pay && sum }, SaleOrderProducts: [{ ...line, Amount, TotalPrice: sum, TotalPriceFinal: sum }],
    })
  },
}

/**
 * `stored` is spread last, so it can replace the default customer 1 or add the fields an update
 * needs, such as `OrderID` and `Version`.
 */
const reservation = ({ ProductID }: Product, Amount: number, stored: object = {}) => ({
  ReserveOrder: { CustomerID: 1, SettleAccountID, OrderDate: transDate(), DeliveryDate: transDate(), ...stored },
  ReserveOrderProducts: [{ ProductID, Amount, Price: 10, TotalPrice: 10 * Amount }],
})

const understood = (page: Awaited<ReturnType<typeof at>>['page']) => press(page.getByRole('button', { name: '知道了' }))

test('who was refused for stock, on a new sale and on a saved one, is served once the goods have come in', async () => {
  const box = await store.addGoods({ ProductName: '礼盒', RetailPrice: 10, InitialStock: 1, Amount: 1 })
  const bill = await atTill('hover=0&saleButtonTag=1')
  await bill.pick('礼盒', '3')
  await bill.tap('再记一笔')
  await bill.reads('￥30.00')
  await bill.page.getByText('当前库存为:1').waitFor()
  await understood(bill.page)
  // Stock goes from 1 to 6, so the same bill for 3 now passes and leaves 3.
  await colleague.buy(box, 5)
  await bill.tap('再记一笔')
  await hears(bill.page, '保存单据成功')

  // The highest id is the sale just saved, because the success message has been awaited and
  // nothing else sells in between.
  const OrderID = road.db.get<{ OrderID: number }>('select max(OrderID) as OrderID from salesorder')?.OrderID
  const sale = handsAtTill(await store.phone(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`))
  await sale.tap('修改')
  // The sale's own 3 pieces count as available when it is edited: 3 in stock plus 3 sold makes 6,
  // still short of 8.
  await sale.editLine('礼盒', '数量', '8')
  await sale.tap('确认保存')
  await sale.page.getByText('当前库存为:3').waitFor()
  await understood(sale.page)
  await colleague.buy(box, 5)
  await sale.tap('确认保存')
  await hears(sale.page, '保存单据成功')
  // After the second purchase stock is 8. The correction gives back 3 and takes 8, so 8 + 3 - 8 =
  // 3.
  expect((await store.ask<Product>('GET', `/product/${box.ProductID}`)).Amount).toBe(3)
})

test('money that has come in since can be moved', async () => {
  const transfer = await at('/pages/personal/pages/personal/account/transfer')
  const choose = async (end: string, account: string) => {
    // The pattern is anchored at the start only, so it still matches when more text follows the
    // label, such as an account already chosen.
    await transfer.tap(new RegExp(`^${end}`))
    await transfer.page.getByRole('option', { name: new RegExp(`^${account}`) }).tap()
  }
  await choose('转出账户', bank?.SettleAccountName ?? '')
  await choose('转入账户', cash?.SettleAccountName ?? '')
  await transfer.field('转账金额').fill('300')
  await transfer.tap('确认保存')
  await hears(transfer.page, '转出账户金额必须大于0')
  // Income of 500 on the bank account covers the 300 already typed in, so the same form is simply
  // submitted again.
  await store.ask('POST', '/otherincome', { Pay: 500, SettleAccountID: bank?.SettleAccountID })
  await transfer.tap('确认保存')
  await hears(transfer.page, '转账成功')
})

test('points pay by what they are worth today', async () => {
  const soap = await store.addGoods({ ProductName: '香皂', RetailPrice: 10, InitialStock: 9, Amount: 9 })
  const CustomerID = await store.ask<number>('POST', '/customer', { Name: '赵敏', MemberLevel: 1 })
  // The 1000 points are written directly to the database, before the bill opens and picks the
  // customer.
  openingBalance({ db: road.db, StoreID: store.StoreID }, 'points', CustomerID, 0, 1000)
  const bill = await atTill('hover=0&saleButtonTag=1')
  await bill.chooseParty('赵敏')
  await bill.pick(soap.ProductName, '1')
  await bill.screen.getByRole('switch').first().tap()
  await bill.reads(/抵扣金额/)
  // The rate changes after the bill has shown its deduction. The first press is therefore refused
  // for a wrong amount, and the second must succeed with nothing re-entered, which needs the page
  // to have taken up the new rate.
  await change('PUT', '/customer/member/setting', { PointPay: 4, Before: { PointPay: 2 } })
  await bill.tap('再记一笔')
  await hears(bill.page, '积分抵扣的金额有误')
  await bill.tap('再记一笔')
  await hears(bill.page, '保存单据成功')
})

test('what a colleague puts on a card pays at once: points on a bill, money on a delivery', async () => {
  const comb = await store.addGoods({ ProductName: '梳子', RetailPrice: 10, InitialStock: 9, Amount: 9 })
  const CustomerID = await store.ask<number>('POST', '/customer', { Name: '钱阿姨', MemberLevel: 1 })
  // The delivery page is brought as far as its card field before the recharge, so what it knows of
  // the customer dates from when the card was still empty.
  const order = await at(`/pages/index/orderList/crud/orderInfo?id=${await store.ask<number>('POST', '/sales/reserveorder', reservation(comb, 5, { CustomerID }))}`)
  await order.tap('发货')
  const card = order.field('会员卡扣款')
  await card.waitFor()
  const bill = await atTill('hover=0&saleButtonTag=1')
  await bill.chooseParty('钱阿姨')
  await bill.pick(comb.ProductName, '2')
  await change('PUT', '/customer/member/recharge', { CustomerID, PayType: SettleAccountID, Pay: 500, GrantPoints: 1000 })

  const points = bill.screen.getByRole('switch').first()
  await points.tap()
  // Polled because the switch may turn on only some time after the tap; a single immediate read
  // could come too early.
  await expect.poll(() => points.isChecked()).toBe(true)
  await card.fill('30')
  await order.reads('￥500.00')
  // The 30 must survive the balance being refreshed to 500, neither cleared nor cut down to the
  // old balance.
  expect(await card.inputValue()).toBe('30')
})

test('a reservation whose delivery was taken back is another customer\'s, or deleted, on the page that stood open', async () => {
  const rope = await store.addGoods({ ProductName: '麻绳', RetailPrice: 10, InitialStock: 9, Amount: 9 })
  const ReserveOrderID = await store.ask<number>('POST', '/sales/reserveorder', reservation(rope, 2))
  const delivery = await store.sell(rope, 1, 10, { ReserveOrderID })
  const { page, tap, at: reaches } = await at(`/pages/index/orderList/crud/edit?id=${ReserveOrderID}`)
  await tap('删除订单')
  await hears(page, '该订单已发货，不能删除')
  // The deletion has to carry the sale's current `Version`, so it is read just before.
  const { SalesOrder: { Version } } = await store.ask<SalesOrderInfo>('GET', `/salesorderinfo/${delivery}`)
  await change('DELETE', '/salesorder', { SalesOrder: { OrderID: delivery, Version } })
  await tap('删除订单')
  await page.getByText('是否删除该订单').waitFor()
  // Cancelled on purpose: the reservation must still exist for the customer row to be tapped next.
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).tap()
  await tap(/^客户/)
  await reaches('index/billing/selectGuest/selectGuest')
})

test('a receipt for a sale that was corrected says what is owed by now, and takes it with the next press', async () => {
  const lamp = await store.addGoods({ ProductName: '台灯', RetailPrice: 100, InitialStock: 9, Amount: 9 })
  const CustomerID = await store.ask<number>('POST', '/customer', { Name: '吴芳' })
  const OrderID = await store.sell(lamp, 3, 100, { CustomerID, Pay: 0 })
  const receipt = await atTill('hover=0&saleButtonTag=3')
  await receipt.chooseParty('吴芳')
  await receipt.tap('添加关联销售单')
  // Ticked while the sale still owes 3 × 100 = 300. The correction to 2 pieces then brings the
  // debt down to 200, and the receipt is left holding the old figure.
  await receipt.screen.getByRole('checkbox', { name: `XSD${OrderID}` }).check()
  await receipt.tap(/^确认/)
  await receipt.at('index/billing/billing')
  await colleague.correctSale(OrderID, 2)
  await receipt.field('金额').fill('200')
  await receipt.tap('再记一笔')
  await receipt.page.getByText(`XSD${OrderID}的欠款由300.00变为200.00`).waitFor()
  // Confirming the notice does not save the receipt; it takes another press, this time against the
  // debt of 200.
  await receipt.answer('确定')
  await receipt.tap('再记一笔')
  await hears(receipt.page, '保存单据成功')

  // The receipt is a mistake: once a colleague has deleted it, the sale can be corrected on a page that still shows it as settled.
  const sale = await at(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`)
  await sale.tap('修改')
  await hears(sale.page, '已关联')
  // The fixed id 1 holds only while this is the first receipt saved in the store; a test above
  // that saved one would break it.
  await change('DELETE', '/collectionorder/1')
  await sale.tap('修改')
  await sale.button('确认保存').waitFor()
})

test('a sale is corrected on a phone that still believes its goods to wait for the warehouse', async () => {
  const OrderID = await store.sell(await store.addGoods({ ProductName: '门垫', RetailPrice: 10, InitialStock: 9, Amount: 9 }), 1, 10)
  // The setting is overridden only in what this phone is given, so phone and server disagree from
  // the start.
  const { tap, button } = hands(await store.phone(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`, { ...store.owner, storeConfig: { StockInOut: 1 } }))
  await tap('修改')
  await button('确认保存').waitFor()
})

test('as many come back, or go out, as a colleague has added meanwhile', async () => {
  const cable = await store.addGoods({ ProductName: '电缆', RetailPrice: 10, InitialStock: 50, Amount: 50 })
  const OrderID = await store.sell(cable, 2, 10)
  const back = handsAtTill(await store.phone(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`))
  await back.tap('退货')
  await back.at('index/billing/billing')
  await colleague.correctSale(OrderID, 5)
  // 4 lies between the 2 sold when the return was opened and the 5 sold now, so it passes only if
  // the current sale is what counts.
  await back.editLine('电缆', '数量', '4')
  await back.tap('确认保存')
  await hears(back.page, '保存单据成功')

  const reserved = await store.ask<number>('POST', '/sales/reserveorder', reservation(cable, 3))
  const order = await at(`/pages/index/orderList/crud/orderInfo?id=${reserved}`)
  const more = () => order.tap('增加 电缆')
  await more()
  // All 3 reserved pieces are already on the delivery, so one more is refused.
  await hears(order.page, '不能大于待发数量')
  const { ReserveOrder: { Version }, ReserveOrderProducts: [line] } = await store.ask<ReserveOrderInfo>('GET', `/sales/reserveorder/${reserved}`)
  const raised = reservation(cable, 8, { OrderID: reserved, Version, IsUpdate: 1 })
  // The stored line comes first and the new values over it: fields such as the line's own id are
  // kept, while amount and total become 8 and 80.
  await change('POST', '/sales/reserveorder/v2', { ...raised, ReserveOrderProducts: raised.ReserveOrderProducts.map(each => ({ ...line, ...each })) })
  await more()
  // The same press now goes from 3 to 4, within the raised 8.
  await order.reads('4.00')
})
