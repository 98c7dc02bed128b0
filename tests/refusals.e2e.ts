/*
 * Checks that a document which was refused, or opened before someone else changed the data, can
 * still be completed on the page that is already open. The usual course is to open a form, let it
 * be refused, change stock, money or customers on the server as a colleague, and repeat the tap
 * without a reload. `changeAsColleague` and `colleague` make these changes behind the page's back,
 * and the tests then read the result from the API or the database. All tests share one site and
 * store, so each one creates its own goods and most expected numbers follow from their initial
 * stock.
 */
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { SettleAccount } from '#model/finance.ts'
import type { Product } from '#model/goods.ts'
import type { ReserveOrderInfo } from '#model/reserve.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { setCurrentBalance } from '#server/ledger/typedBalances.ts'
import { apiRoot } from '#server/serving/app.ts'
import { transDate } from '#src/utils/dates.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, tapWithRetry, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
/**
 * Either account may be undefined as far as the types know, hence the `?.` wherever they are used.
 */
const [cash, bank] = await store.callApi<SettleAccount[]>('GET', '/settleaccounts')
const SettleAccountID = cash?.SettleAccountID
// A transfer needs two warehouses. The test below picks the source by hand, and this one can be
// the destination.
await store.callApi('POST', '/warehouse', { WarehouseName: '城东分店', Status: 1, Rank: 100 })

const openActions = async (address: string) => phoneActions(await store.openPage(address))
const openForm = async (query: string) => documentActions(await store.openPage(`/pages/index/billing/billing?${query}`))

/** Sends a change to the server, as a colleague's phone would while a page is open. */
const changeAsColleague = async (method: 'POST' | 'PUT' | 'DELETE', path: string, body?: object) => {
  // `inject` calls the server without the browser, so neither routes nor an offline page can hold
  // up the change. The token is the last part of the path.
  const reply = await site.server.inject({ method, url: `${apiRoot}${path}/${store.owner.token}`, payload: body })
  // Fails right here if the server refuses the change. Otherwise the page would later be tested
  // against a change that never happened.
  expect(reply.json()).toMatchObject({ ret: expect.toSatisfy((ret: number) => ret > 0 && ret < 300) })
}
/**
 * `fields` comes last and so overrides the defaults, such as customer 1. The total is always
 * quantity times retail price.
 */
const createReservation = ({ ProductID, RetailPrice }: Product, Amount: number, fields: object = {}) => ({
  ReserveOrder: { CustomerID: 1, SettleAccountID, OrderDate: transDate(), DeliveryDate: transDate(), ...fields },
  ReserveOrderProducts: [{ ProductID, Amount, Price: RetailPrice, TotalPrice: RetailPrice * Amount }],
})

type PageActions = Awaited<ReturnType<typeof openActions>>
const colleague = {
  // Every piece costs 1, so the quantity is also the total and the payment. Returns the ID of the
  // purchase.
  buy: ({ ProductID }: Pick<Product, 'ProductID'>, Amount: number) => store.callApi<number>('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID: 1, SettleAccountID, TotalPriceFinal: Amount, Pay: Amount },
    PurchaseOrderProducts: [{ ProductID, Amount, Price: 1, TotalPrice: Amount, TotalPriceFinal: Amount }],
  }),
  // Sends the whole product as it is now with one field changed, and the old value of that field
  // in `Before`.
  stopStockTracking: async ({ ProductID }: Pick<Product, 'ProductID'>) => changeAsColleague('PUT', '/product', {
    ...await store.callApi<Product>('GET', `/product/${ProductID}`),
    IsZeroStock: 1,
    Before: { IsZeroStock: 0 },
  }),
  /** Changes the quantity in a sale of one product, at the same price. `fields` can change more of the sale, such as its customer. */
  correctSale: async (OrderID: number, Amount: number, fields: object = {}) => {
    // Reads the sale afresh, so the change is based on its latest state. Only the first line is
    // kept, so a sale of several products would lose the others.
    const { SalesOrder, SaleOrderProducts: [line] } = await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${OrderID}`)
    const total = Amount * (line?.Price ?? 0)
    await changeAsColleague('PUT', '/salesorderinfo', {
      SalesOrder: { ...SalesOrder, TotalPrice: total, TotalPriceFinal: total, Pay: SalesOrder.Pay && total, ...fields },
      SaleOrderProducts: [{ ...line, Amount, TotalPrice: total, TotalPriceFinal: total }],
    })
  },
  /** Changes the quantity in a reservation of one product. `fields` can change more of it, such as the customer. */
  correctReservation: async (OrderID: number, goods: Product, Amount: number, fields: object = {}) => {
    // The current version has to be sent along with the change, so it is read immediately before.
    const { ReserveOrder: { Version }, ReserveOrderProducts: [line] }
      = await store.callApi<ReserveOrderInfo>('GET', `/sales/reserveorder/${OrderID}`)
    const corrected = createReservation(goods, Amount, { OrderID, Version, IsUpdate: 1, ...fields })
    await changeAsColleague('POST', '/sales/reserveorder/v2', {
      ...corrected,
      ReserveOrderProducts: corrected.ReserveOrderProducts.map(each => ({ ...line, ...each })),
    })
  },
}

const acknowledge = (page: PageActions['page']) => tapWithRetry(page.getByRole('button', { name: '知道了' }))

test('a new or edited sale that was refused for lack of stock can be saved once a colleague has bought more', async () => {
  const box = await store.addGoods({ ProductName: '礼盒', RetailPrice: 10, InitialStock: 1, Amount: 1 })
  const form = await openForm('hover=0&saleButtonTag=1')
  await form.pickGoods('礼盒', '3')
  await form.tap('再记一笔')
  // The form must keep its content after the refusal: three boxes for 10 each.
  await form.expectText('￥30.00')
  await form.page.getByText('当前库存为:1').waitFor()
  await acknowledge(form.page)
  await colleague.buy(box, 5)
  // The second try comes from the same form, without entering anything again. It leaves 1 + 5 - 3
  // = 3 boxes.
  await form.tap('再记一笔')
  await expectNotice(form.page, '保存单据成功')

  // The form doesn't tell the ID of the new sale, but the latest one is the highest.
  const OrderID = site.db.get<{ OrderID: number }>('select max(OrderID) as OrderID from salesorder')?.OrderID
  const sale = documentActions(await store.openPage(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`))
  await sale.tap('修改')
  // The sale's own 3 boxes and the 3 in stock make 6, so 8 are too many. After 5 more are bought,
  // 11 are available and 8 can be sold.
  await sale.editLine('礼盒', '数量', '8')
  await sale.tap('确认保存')
  await sale.page.getByText('当前库存为:3').waitFor()
  await acknowledge(sale.page)
  await colleague.buy(box, 5)
  await sale.tap('确认保存')
  await expectNotice(sale.page, '保存单据成功')
  // All in all 1 + 5 + 5 - 8 = 3. The first quantity must not be deducted as well.
  expect((await store.callApi<Product>('GET', `/product/${box.ProductID}`)).Amount).toBe(3)
})

/** Opens the form that assembles (组合) or takes apart (拆分) products, with a quantity that needs three pieces of `goods`. */
const openAssembly = async (action: '组合' | '拆分', goods: Product) => {
  const other = await store.addGoods({ ProductName: `${goods.ProductName}零件` })
  // `goods` is what gets used up: the part when assembling, the whole product when taking apart.
  const [whole, part] = action === '组合' ? [other, goods] : [goods, other]
  // One whole contains one part, so a quantity of 3 needs exactly three pieces either way.
  await changeAsColleague('POST', '/productcomponent', [{ ParentProductID: whole.ProductID, ChildProductID: part.ProductID, Amount: 1 }])
  const page = await openActions(`/pages/goods/crud/detail?id=${whole.ProductID}`)
  await page.tap(action)
  await page.expectPage('assemble/productassemble/productassemble')
  // Wait until the stock is shown, so the quantity is entered into a form that has finished
  // loading.
  await page.expectText(/^库存/)
  await page.screen.getByRole('textbox', { name: '数量', exact: true }).fill('3')
  return page
}

interface StockCase {
  /** The document for which three pieces are needed, while only one is in stock. */
  what: string
  open: (goods: Product) => Promise<PageActions>
  /**
   * Name of the button that saves. Without it, the test uses 确认保存.
   */
  save?: string
  refusal: string
  /**
   * Set if the refusal is a dialog that has to be closed, not a notice that disappears by itself.
   */
  isAcknowledged?: boolean
  /** How a colleague makes the document possible: by buying 5 pieces, or by turning off stock tracking. */
  colleagueAction?: 'buy' | 'stopStockTracking'
  /**
   * Stock of the product at the end. The default of 3 is 1 + 5 - 3. A transfer leaves all 6,
   * because the pieces only move between warehouses.
   */
  remainingStock?: number
}
test.each<StockCase>([
  {
    what: 'a transfer', refusal: '库存不足！', remainingStock: 6,
    open: async ({ ProductName }) => {
      const transfer = await openActions('/pages/warehouse/allocationBilling/allocationBilling')
      await transfer.tap(/^调出仓库/)
      await transfer.page.getByRole('dialog').getByText('主仓库', { exact: true }).tap()
      await transfer.tap('选择货品')
      await transfer.tap(`增加 ${ProductName}`)
      await transfer.tap('选好了')
      await transfer.field(`数量 ${ProductName}`).fill('3')
      return transfer
    },
  },
  {
    what: 'an assembly', refusal: '库存数量不足', isAcknowledged: true, colleagueAction: 'stopStockTracking', remainingStock: 0,
    open: goods => openAssembly('组合', goods),
  },
  { what: 'taking a product apart', refusal: '库存数量不足', isAcknowledged: true, open: goods => openAssembly('拆分', goods) },
  {
    what: 'a loss', refusal: '报损数量不能大于库存数量', save: '保存',
    open: async ({ ProductID }) => {
      const loss = await openActions(`/pages/goods/reportLoss/reportLoss?productID=${ProductID}`)
      await loss.field('报损数量').fill('3')
      // A loss also needs a reason, or the form would be incomplete for another cause than the
      // stock.
      await loss.screen.getByRole('radio', { name: '破损' }).check()
      return loss
    },
  },
  {
    what: 'a purchase return', refusal: '退货数量不能大于库存数量', isAcknowledged: true,
    open: async ({ ProductName }) => {
      const form = await openForm('hover=1&purchaseButtonTag=2')
      await form.pickGoods(ProductName, '3')
      return form
    },
  },
])('$what is refused for lack of stock, even offline, and can be saved once a colleague has made it possible', async ({
  what, open, save = '确认保存', refusal, isAcknowledged, colleagueAction = 'buy', remainingStock = 3,
}) => {
  const goods = await store.addGoods({ ProductName: what, PurchaseCost: 1, RetailPrice: 10, InitialStock: 1, Amount: 1 })
  const { page, tap } = await open(goods)
  // The second round runs without a network, so the refusal has to come from what the page already
  // knows.
  for (const isOffline of [false, true]) {
    await page.context().setOffline(isOffline)
    await tap(save)
    if (!isAcknowledged) await expectNotice(page, refusal)
    else {
      await page.getByRole('dialog').getByText(refusal).waitFor()
      await acknowledge(page)
    }
  }
  await page.context().setOffline(false)
  // `stopStockTracking` ignores the quantity, so both actions can be called alike.
  await colleague[colleagueAction](goods, 5)
  await tap(save)
  // The notices of the various forms differ, but this word is part of each.
  await expectNotice(page, '成功')
  expect((await store.callApi<Product>('GET', `/product/${goods.ProductID}`)).Amount).toBe(remainingStock)
})

test('a saved purchase return can be increased once a colleague has bought more', async () => {
  const { ProductID, ProductName } = await store.addGoods({ ProductName: '纸箱', InitialStock: 1, Amount: 1 })
  const OrderID = await store.callApi<number>('POST', '/purchasereturnorder', {
    PurchaseOrder: { SettleAccountID, TotalPriceFinal: 1, Pay: 1 },
    PurchaseOrderProducts: [{ ProductID, Amount: 1, Price: 1, TotalPrice: 1, TotalPriceFinal: 1 }],
  })
  const returnForm = documentActions(await store.openPage(`/pages/detail/purchases/returnOrder/returnOrder?orderID=${OrderID}`))
  await returnForm.tap('修改')
  await returnForm.editLine(ProductName, '数量', '3')
  // Here the refusal already comes while the quantity is being entered. The dialog stays open with
  // its 3, so after the purchase it can simply be confirmed.
  await expectNotice(returnForm.page, '退货数量不能大于库存数量')
  await colleague.buy({ ProductID }, 5)
  await returnForm.answerDialog('保存')
  await returnForm.tap('确认保存')
  await expectNotice(returnForm.page, '保存单据成功')
  // One piece at first and 5 bought, less the 3 returned, leave 3.
  expect((await store.callApi<Product>('GET', `/product/${ProductID}`)).Amount).toBe(3)
})

test.each<{ what: string, open: (soap: Product, CustomerID: number) => Promise<PageActions>, refusal?: string, save: string }>([
  {
    what: 'a new sale', save: '再记一笔',
    open: async ({ ProductName }) => {
      const form = await openForm('hover=0&saleButtonTag=1')
      // The test gives the customer the same name as the product, so one name finds both.
      await form.chooseParty(ProductName)
      await form.pickGoods(ProductName, '3')
      return form
    },
  },
  {
    what: 'a saved sale', save: '确认保存',
    open: async (soap, CustomerID) => {
      // Sells one piece for 98, so that three cost the 294 which the test pays by card.
      const sale = documentActions(
        await store.openPage(`/pages/detail/sales/saleOrder/saleOrder?orderID=${await store.sell(soap, 1, 98, { CustomerID })}`),
      )
      await sale.tap('修改')
      await sale.editLine(soap.ProductName, '数量', '3')
      return sale
    },
  },
  {
    what: 'a delivery', save: '发货', refusal: '输入金额不能大于会员余额',
    open: async (soap, CustomerID) => {
      const order = await openActions(`/pages/index/orderList/crud/orderInfo?id=${
        await store.callApi<number>('POST', '/sales/reserveorder', createReservation(soap, 3, { CustomerID }))
      }`)
      await order.tap('发货')
      await order.expectPage('index/orderList/sendGoods/sendGoods')
      return order
    },
  },
])('$what can be paid with money that a colleague has just put on the member\'s card', async ({ what, open, refusal = '会员卡扣款不能大于会员卡余额', save }) => {
  const soap = await store.addGoods({ ProductName: what, RetailPrice: 100, InitialStock: 9, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: what, MemberLevel: 1 })
  // Writes the balance directly, so the customer starts with 200 on the card and no recharge has
  // to be entered.
  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'card', CustomerID, 0, 200)
  const { page, field, tap } = await open(soap, CustomerID)
  // When an amount is entered, the field reads the card's latest balance. This reply is held back: saving must not wait for it.
  const refusalShown = Promise.withResolvers<undefined>()
  if (save !== '发货') {
    // Holds back the first reading of the customer until the refusal was seen. Later requests pass
    // freely.
    await page.route(`**/customer/${CustomerID}/*`, async call => { await refusalShown.promise.then(() => call.continue()) }, { times: 1 })
  }
  // 294 is 3 × 98, the total that the test expects for this member. It is more than the 200 on the
  // card.
  await field('会员卡扣款').fill('294')
  // The delivery form already refuses the amount as it is entered. The other forms refuse when
  // saving.
  if (save !== '发货') await tap(save)
  await expectNotice(page, refusal)
  refusalShown.resolve(undefined)
  await changeAsColleague('PUT', '/customer/member/recharge', { CustomerID, PayType: SettleAccountID, Pay: 500 })
  // After its refusal, the delivery form needs the amount to be entered again. The other forms
  // have kept it.
  if (save === '发货') await field('会员卡扣款').fill('294')
  await tap(save)
  // 200 + 500 - 294 = 406. Polling is needed because the tap returns before the sale is saved.
  await expect.poll(async () => (await store.callApi<Customer>('GET', `/customer/${CustomerID}`)).CardBalance).toBe(406)
  expect(site.db.get('select CardPay, Pay from salesorder where CustomerID = ?', CustomerID)).toEqual({ CardPay: 294, Pay: 0 })
})

test('a delivery that takes more than a member\'s card holds isn\'t saved, and the next tap asks whether the customer may owe the rest', async () => {
  const powder = await store.addGoods({ ProductName: '洗衣粉', RetailPrice: 100, InitialStock: 9, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '郑师傅', MemberLevel: 1 })
  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'card', CustomerID, 0, 200)
  const { page, field, tap, expectPage } = await openActions(`/pages/index/orderList/crud/orderInfo?id=${
    await store.callApi<number>('POST', '/sales/reserveorder', createReservation(powder, 3, { CustomerID }))
  }`)
  await tap('发货')
  await expectPage('index/orderList/sendGoods/sendGoods')
  // These two fix the order of the replies. The customer's balance waits until the delivery has
  // asked for the stock, and the stock waits until the refusal is shown. So the refusal arrives
  // while saving is already under way.
  const [stockRequested, stockReleased] = [Promise.withResolvers<undefined>(), Promise.withResolvers<undefined>()]
  await page.route(`**/customer/${CustomerID}/*`, async call => { await stockRequested.promise.then(() => call.continue()) })
  await page.route('**/ProductPrice/*', async call => {
    stockRequested.resolve(undefined)
    await stockReleased.promise.then(() => call.continue())
  })
  await field('会员卡扣款').fill('294')
  await tap('发货')
  await expectNotice(page, '输入金额不能大于会员余额')
  // The interrupted delivery can continue now. It must not be saved, although the last thing it
  // waited for has arrived.
  stockReleased.resolve(undefined)
  await tap('发货')
  await page.getByText('客户将会欠款').waitFor()
  // Neither the interrupted try nor the open question may have created a sale.
  expect(site.db.get('select 1 from salesorder where CustomerID = ?', CustomerID)).toBeUndefined()
})

test('money that has come into an account since the transfer form was opened can be transferred', async () => {
  const transfer = await openActions('/pages/personal/pages/personal/account/transfer')
  const chooseAccount = async (field: string, account: string) => {
    await transfer.tap(new RegExp(`^${field}`))
    await transfer.page.getByRole('option', { name: new RegExp(`^${account}`) }).tap()
  }
  await chooseAccount('转出账户', bank?.SettleAccountName ?? '')
  await chooseAccount('转入账户', cash?.SettleAccountName ?? '')
  await transfer.field('转账金额').fill('300')
  await transfer.tap('确认保存')
  // Nothing has been paid into this account yet.
  await expectNotice(transfer.page, '转出账户金额必须大于0')
  await store.callApi('POST', '/otherincome', { Pay: 500, SettleAccountID: bank?.SettleAccountID })
  // The form still has its accounts and the amount of 300, which the new 500 covers.
  await transfer.tap('确认保存')
  await expectNotice(transfer.page, '转账成功')
})

test('if the value of points was changed while a sale is open, saving it is refused once, and then uses the new value', async () => {
  const soap = await store.addGoods({ ProductName: '香皂', RetailPrice: 10, InitialStock: 9, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '赵敏', MemberLevel: 1 })
  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'points', CustomerID, 0, 1000)
  const form = await openForm('hover=0&saleButtonTag=1')
  await form.chooseParty('赵敏')
  await form.pickGoods(soap.ProductName, '1')
  await form.screen.getByRole('switch').first().tap()
  // Wait until the deduction has been calculated with the old value. The change must come after
  // that.
  await form.expectText(/抵扣金额/)
  await changeAsColleague('PUT', '/customer/member/setting', { PointPay: 4, Before: { PointPay: 2 } })
  // The deduction on the page still follows the old value, so the server's sum differs. The
  // refusal makes the page take over the new value, and the same tap then succeeds.
  await form.tap('再记一笔')
  await expectNotice(form.page, '积分抵扣的金额有误')
  await form.tap('再记一笔')
  await expectNotice(form.page, '保存单据成功')
})

test('points and money that a colleague adds to a member\'s card can be used immediately in an open sale and an open delivery', async () => {
  const comb = await store.addGoods({ ProductName: '梳子', RetailPrice: 10, InitialStock: 9, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '钱阿姨', MemberLevel: 1 })
  const order = await openActions(`/pages/index/orderList/crud/orderInfo?id=${
    await store.callApi<number>('POST', '/sales/reserveorder', createReservation(comb, 5, { CustomerID }))
  }`)
  await order.tap('发货')
  const card = order.field('会员卡扣款')
  // The delivery must have loaded the customer before the recharge. Otherwise it would know the
  // new balance from the start.
  await card.waitFor()
  const form = await openForm('hover=0&saleButtonTag=1')
  await form.chooseParty('钱阿姨')
  await form.pickGoods(comb.ProductName, '2')
  await changeAsColleague('PUT', '/customer/member/recharge', { CustomerID, PayType: SettleAccountID, Pay: 500, GrantPoints: 1000 })

  const points = form.screen.getByRole('switch').first()
  await points.tap()
  // The switch has to stay on, although the sale was opened when the customer had no points.
  await expect.poll(() => points.isChecked()).toBe(true)
  await card.fill('30')
  // Entering an amount makes the page show the new balance. The 30 must survive this and not be
  // cut to the old balance of nothing.
  await order.expectText('￥500.00')
  expect(await card.inputValue()).toBe('30')
})

test('once a colleague has deleted its delivery, a reservation that is open on another phone can be deleted or changed to another customer', async () => {
  const rope = await store.addGoods({ ProductName: '麻绳', RetailPrice: 10, InitialStock: 9, Amount: 9 })
  const ReserveOrderID = await store.callApi<number>('POST', '/sales/reserveorder', createReservation(rope, 2))
  // Delivers one of the two reserved pieces, which is enough to block deletion.
  const deliveryID = await store.sell(rope, 1, 10, { ReserveOrderID })
  const { page, tap, expectPage } = await openActions(`/pages/index/orderList/crud/edit?id=${ReserveOrderID}`)
  await tap('删除订单')
  await expectNotice(page, '该订单已发货，不能删除')
  // The deletion has to name the current version of the delivery.
  const { SalesOrder: { Version } } = await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${deliveryID}`)
  await changeAsColleague('DELETE', '/salesorder', { SalesOrder: { OrderID: deliveryID, Version } })
  await tap('删除订单')
  await page.getByText('是否删除该订单').waitFor()
  // Cancels the question, because the reservation is still needed to try changing its customer.
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).tap()
  await tap(/^客户/)
  await expectPage('index/billing/selectGuest/selectGuest')
})

test('if a colleague changes the customer of a reservation while its delivery is being entered, the delivery goes to the new customer', async () => {
  const broom = await store.addGoods({ ProductName: '扫帚', RetailPrice: 10, InitialStock: 9, Amount: 9 })
  const [CustomerID, other] = [
    await store.callApi<number>('POST', '/customer', { Name: '老张小吃店' }),
    await store.callApi<number>('POST', '/customer', { Name: '好再来' }),
  ]
  const OrderID = await store.callApi<number>('POST', '/sales/reserveorder', createReservation(broom, 2, { CustomerID }))
  const { page, tap, field, expectText } = await openActions(`/pages/index/orderList/crud/orderInfo?id=${OrderID}`)
  await tap('发货')
  // Pays the full 2 × 10 in cash, to show later that the payment survives the change of customer.
  await field('现金支付').fill('20')
  await colleague.correctReservation(OrderID, broom, 2, { CustomerID: other })
  await tap('发货')
  // The first try is refused because the reservation has a newer version. The page then loads the
  // new customer itself, so the second tap can succeed.
  await expectNotice(page, '单据刚被其他人修改过')
  await expectText('好再来')
  await tap('发货')
  await expectNotice(page, '保存单据成功')
  expect(site.db.get('select CustomerID, Pay from salesorder where ReserveOrderID = ?', OrderID)).toEqual({ CustomerID: other, Pay: 20 })
})

test('if a colleague changes a sale while a receipt for it is open, saving first shows the new unpaid amount, and then settles it', async () => {
  const lamp = await store.addGoods({ ProductName: '台灯', RetailPrice: 100, InitialStock: 9, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '吴芳' })
  // Nothing is paid, so the receipt starts with a debt of 300.
  const OrderID = await store.sell(lamp, 3, 100, { CustomerID, Pay: 0 })
  const receipt = await openForm('hover=0&saleButtonTag=3')
  await receipt.chooseParty('吴芳')
  await receipt.tap('添加关联销售单')
  await receipt.screen.getByRole('checkbox', { name: `XSD${OrderID}` }).check()
  await receipt.tap(/^确认/)
  await receipt.expectPage('index/billing/billing')
  // An amount that is always too large must be refused without reading the latest debts.
  const requestedUrls: string[] = []
  // Listens from here on, so that requests made while the sale was being chosen don't count.
  receipt.page.on('request', request => { requestedUrls.push(request.url()) })
  await receipt.field('金额').fill('100000000')
  await receipt.tap('再记一笔')
  await expectNotice(receipt.page, '金额大于或等于1亿')
  expect(requestedUrls.filter(url => url.includes('arrearage'))).toEqual([])
  // The sale becomes 2 × 100 = 200 and remains unpaid.
  await colleague.correctSale(OrderID, 2)
  // The page still assumes a debt of 300, so 200 looks like a partial payment until the latest
  // debt is read.
  await receipt.field('金额').fill('200')
  await receipt.tap('再记一笔')
  await receipt.page.getByText(`XSD${OrderID}的欠款由300.00变为200.00`).waitFor()
  await receipt.answerDialog('确定')
  // Confirming the new debt doesn't save the receipt yet. That takes another tap.
  await receipt.tap('再记一笔')
  await expectNotice(receipt.page, '保存单据成功')

  // A colleague deletes the receipt. Then the sale can be edited, even on a page that still shows it as settled.
  const sale = await openActions(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`)
  await sale.tap('修改')
  // The receipt is linked to the sale, which blocks editing as long as it exists.
  await expectNotice(sale.page, '已关联')
  // Relies on this being the first receipt on the site. A test before this one that saves a
  // receipt would shift the number.
  await changeAsColleague('DELETE', '/collectionorder/1')
  await sale.tap('修改')
  await sale.button('确认保存').waitFor()
})

test('a sale can be edited on a phone that doesn\'t know yet that two-step stock was turned off', async () => {
  const OrderID = await store.sell(await store.addGoods({ ProductName: '门垫', RetailPrice: 10, InitialStock: 9, Amount: 9 }), 1, 10)
  const { tap, button } = phoneActions(
    await store.openPage(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`, { ...store.owner, storeConfig: { StockInOut: 1 } }),
  )
  await tap('修改')
  await button('确认保存').waitFor()
})

test('if a colleague changes the customer of a sale while its return is being entered, the return belongs to the new customer', async () => {
  const mop = await store.addGoods({ ProductName: '拖把', RetailPrice: 10, InitialStock: 9, Amount: 9 })
  const [CustomerID, other] = [
    await store.callApi<number>('POST', '/customer', { Name: '蓝天幼儿园' }),
    await store.callApi<number>('POST', '/customer', { Name: '育才小学' }),
  ]
  const SalesOrderID = await store.sell(mop, 2, 10, { CustomerID, Pay: 0 })
  const { page, tap, expectText, expectPage } = await openActions(`/pages/detail/sales/saleOrder/saleOrder?orderID=${SalesOrderID}`)
  await tap('退货')
  await expectPage('index/billing/billing')
  // The total of 16 replaces the 2 × 10 that `correctSale` would calculate, so the page has to
  // take over a new amount as well as a new customer.
  await colleague.correctSale(SalesOrderID, 2, { CustomerID: other, CustomerName: '育才小学', TotalPriceFinal: 16 })
  await tap('确认保存')
  await expectNotice(page, '退货单属于原单据的客户')
  await expectText('育才小学')
  await expectText('￥16.00')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  // The sale was unpaid, so no money is returned either.
  expect(site.db.get('select CustomerID, Pay from salesreturnorder where SalesOrderID = ?', SalesOrderID))
    .toEqual({ CustomerID: other, Pay: 0 })
})

test('if a colleague increases a sale or a reservation, an open return or delivery can use the new quantity immediately', async () => {
  const cable = await store.addGoods({ ProductName: '电缆', RetailPrice: 10, InitialStock: 50, Amount: 50 })
  const OrderID = await store.sell(cable, 2, 10)
  const returnForm = documentActions(await store.openPage(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`))
  await returnForm.tap('退货')
  await returnForm.expectPage('index/billing/billing')
  await colleague.correctSale(OrderID, 5)
  // Four is more than the 2 sold at first and less than the 5 sold now, so only the new quantity
  // allows it.
  await returnForm.editLine('电缆', '数量', '4')
  await returnForm.tap('确认保存')
  await expectNotice(returnForm.page, '保存单据成功')

  const reservationID = await store.callApi<number>('POST', '/sales/reserveorder', createReservation(cable, 3))
  const order = await openActions(`/pages/index/orderList/crud/orderInfo?id=${reservationID}`)
  const addOne = () => order.tap('增加 电缆')
  // The delivery starts with all 3 reserved pieces, so even one more is too many.
  await addOne()
  await expectNotice(order.page, '不能大于待发数量')
  await colleague.correctReservation(reservationID, cable, 8)
  await addOne()
  // The refused tap must not count: 3 + 1 = 4.
  await order.expectText('4.00')
})

test('after a lost reply, the quantity of a sale or return can be corrected as far as the stock, or the sale, allows', async () => {
  const rope = await store.addGoods({ ProductName: '麻绳', RetailPrice: 10, InitialStock: 5, Amount: 5 })
  const OrderID = await store.sell(rope, 1, 10)
  const sale = documentActions(await store.openPage(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`))
  await sale.tap('修改')
  // Another product with the same name, so that the loop below can treat both pages alike. All 5
  // pieces are sold, so at most 5 can be returned.
  const returnForm = documentActions(await store.openPage(`/pages/detail/sales/saleOrder/saleOrder?orderID=${
    await store.sell(await store.addGoods({ ProductName: '麻绳', InitialStock: 5, Amount: 5 }), 5, 10)
  }`))
  await returnForm.tap('退货')
  await returnForm.expectPage('index/billing/billing')
  for (const [{ page, editLine, tap }, refusal] of [[sale, '库存数量不足'], [returnForm, '最多还能退']] as const) {
    // The pattern covers the addresses for both sales and returns. The page sees an error,
    // although the server has saved the document.
    await loseNextReply(page, '**/sales*orderinfo/*')
    // The lost try with 4 is saved, so only 1 more piece seems to be available. The page has to
    // count those 4 as its own: 5 is then possible, and 6 is still one too many.
    for (const [count, notice] of [['4', '网络异常'], ['6', refusal], ['5', '保存单据成功']] as const) {
      await editLine('麻绳', '数量', count)
      await tap('确认保存')
      await expectNotice(page, notice)
    }
  }
})

test('if the reply to a delivery paid by card gets lost, it can be corrected with the money that its first try took from the card', async () => {
  const soap = await store.addGoods({ ProductName: '肥皂', RetailPrice: 100, InitialStock: 9, Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '周婆婆', MemberLevel: 1 })
  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'card', CustomerID, 0, 200)
  const ReserveOrderID = await store.callApi<number>('POST', '/sales/reserveorder', createReservation(soap, 3, { CustomerID }))
  // Delivers the soap for 300 without payment, so the card still holds its 200.
  const OrderID = await store.sell(soap, 3, 100, { CustomerID, ReserveOrderID, Pay: 0 })
  const { page, tap, field } = await openActions(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`)
  await tap('修改')
  const card = field('会员卡扣款')
  await card.fill('60')
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await expectNotice(page, '网络异常')
  // The first try has taken 60 and left 140. Together they make 200, so 300 is refused, while the
  // 150 entered next is allowed although it exceeds what is left.
  await card.fill('300')
  await expectNotice(page, '输入金额不能大于会员余额')
  await card.fill('150')
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect((await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${OrderID}`)).SalesOrder.CardPay).toBe(150)
})

test('a purchase can be marked as not yet arrived once a colleague has deleted its return', async () => {
  const tile = await store.addGoods({ ProductName: '瓷砖' })
  const PurchaseOrderID = await colleague.buy(tile, 5)
  // The link to the purchase is what blocks the change below. The return covers one of the 5
  // tiles.
  const returnID = await store.callApi<number>('POST', '/purchasereturnorder', {
    PurchaseOrder: { SettleAccountID, PurchaseOrderID, TotalPriceFinal: 1, Pay: 1 },
    PurchaseOrderProducts: [{ ProductID: tile.ProductID, Amount: 1, Price: 1, TotalPrice: 1, TotalPriceFinal: 1 }],
  })
  const purchase = await openActions(`/pages/detail/purchases/purchaseOrder/purchaseOrder?orderID=${PurchaseOrderID}`)
  await purchase.tap('修改')
  await purchase.screen.getByRole('switch', { name: '是否到货' }).tap()
  await purchase.tap('确认保存')
  await expectNotice(purchase.page, '该单据已有退货')
  await changeAsColleague('DELETE', '/purchasereturnorder', { PurchaseOrder: { OrderID: returnID } })
  // The switch keeps its new position after the refusal, so saving again is enough.
  await purchase.tap('确认保存')
  await expectNotice(purchase.page, '保存单据成功')
})
