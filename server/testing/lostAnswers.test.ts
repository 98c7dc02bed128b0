/*
 * Checks what the server keeps when an answer is lost and the same entry is sent again under the
 * same request id. `forms` builds a body for an address from a world and a figure, and `send`
 * passes it to the app. The first test plays the forms in two worlds, one with an extra first try,
 * and compares their records. The second repeats unchanged entries much later, and the third
 * expects routes outside both lists to write nothing. The databases are not reset between forms,
 * so later forms build on what earlier ones stored.
 */
import { expect, test, vi } from 'vitest'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import { day, steadyTime } from '#server/data/steadyTime.ts'
import { seconds, stamp } from '#server/requests/fields.ts'
import { forgetAnswers } from '#server/requests/repeats.ts'
import { apiRoot } from '#server/serving/app.ts'
import { domains } from '#server/serving/domains.ts'
import { createStore } from '#server/stores/newStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import { openTestBooks } from '#server/testing/books.ts'
import { payers } from '#server/testing/testPayers.ts'
import { records } from '#server/testing/testRecords.ts'

// Only `Date` is faked: it stands still until a test moves it, while real timers go on. Two worlds
// built one after the other thus read the same time from it and can be compared.
vi.useFakeTimers({ toFake: ['Date'] })

/**
 * Two calls must give equal worlds, since the first test compares their databases. `forms` also
 * names some records by plain numbers, so a step added here can shift the IDs that it relies on.
 */
const openWorld = async () => {
  const books = await openTestBooks()
  const { app, db, owner, StoreID, api, signIn } = books
  const token = openSession(db, owner, StoreID)
  const shelf = Number((await api('POST', '/warehouse', { WarehouseName: '货架', Status: 1 })).Data)
  // Goes straight into the table. 'POST /shopping/sendproduct' later names this order by its ID,
  // 1.
  db.insert('shoporder', {
    StoreID, OrderID: 1, Status: 1, CustomerName: '周姐', OrderDate: '2024-05-01',
    Receiver: '', ReceiverPhone: '', ReceivesAddress: '', TotalPrice: 5, TotalPriceFinal: 5,
  })

  const neighbour = addUser(db, { UserName: '赵老板' })
  const neighbours = signIn(neighbour, createStore(db, neighbour, { ShopName: '街角茶馆' }))
  const tea = await neighbours('POST', '/product', { ProductName: '茶叶', Status: 1 })
  // 'POST /generalize/offer/order' orders from this offer at the same price, 7, and finds it
  // through `offer` in the returned world.
  const { Data } = await neighbours<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '茶' },
    OfferProducts: [{ ProductID: tea.Data, OfferPrice: 7, Count: 1 }],
  })
  await api('POST', `/generalize/offer/receive/${Data?.ID}`, {})

  /** What somebody in a hurry takes for what he means. */
  const add = async (path: string, record: object) => Number((await api('POST', path, record)).Data)
  // Uses the same keys as the returned world, so spreading it over that world swaps what a form
  // picks. `cash` and `bank` change places, and `place` becomes the shelf instead of 0. `service`
  // has no counterpart, so both tries name the same one.
  const taken = {
    customer: await add('/customer', { Name: '李四', MemberLevel: 1, CardBalance: 200, MemberPoints: 1000 }),
    supplier: await add('/supplier', { SupplierName: '宜兴陶厂' }),
    goods: await add('/product', { ProductName: '茶盘', Amount: 100, UnitCost: 4, RetailPrice: 10, Status: 1 }),
    cash: books.bank, bank: books.cash, place: shelf, owner: addUser(db, { UserName: '小王' }),
  }
  // A mistaken claim names this user as `ClerkID`, so he has to belong to the store. 'PUT
  // /storeuser/info' gives the same role, 4, in `Before`.
  joinStore(db, StoreID, taken.owner, 4, new Date())
  for (const [SettleAccountID, SettleAccountName, AccountTypeID] of [[books.cash, '现金', 1], [books.bank, '银行卡', 2]]) {
    await api('PUT', '/settleaccount', { SettleAccountID, SettleAccountName, AccountTypeID, Balance: 5000, Before: { Balance: 0 } })
  }
  // A mistaken first try takes goods from the shelf, its correction from warehouse 0. The shelf is
  // new, so without these 50 of each product it would have nothing to sell.
  for (const ProductID of [books.goods, taken.goods]) {
    await api('POST', '/stocktransfer', {
      StockTransfer: { OutWarehouseID: 0, InWarehouseID: shelf },
      StockTransferItems: [{ ProductID, Amount: 50 }],
    })
    // Two products and two customers make four offers at 9, so a first try can also change an
    // offer that was there before, and the correction has to bring it back.
    for (const TargetID of [books.customer, taken.customer]) {
      await api('POST', '/customer/offer', { ProductID, TargetID, WholesalePrice: 9 })
    }
  }
  await api('GET', '/storesetting/autoupoffer/1')
  // Gives either customer and either supplier an order of 5 pieces at 12, which makes 60, without
  // any `Pay`. `settles` needs such an order for the mistaken party too.
  for (const { customer: CustomerID, supplier: SupplierID, goods } of [books, taken]) {
    const lines = [{ ProductID: goods, Amount: 5, Price: 12, TotalPrice: 60, TotalPriceFinal: 60 }]
    // These are sales 1 and 2. `forms` adds the plain sale, `delivers` and `waits`, so `waits` is
    // number 5, the `ROrderID` in 'POST /stockinout/out'. One more sale before it would shift
    // that.
    await api('POST', '/salesorderinfo', { SalesOrder: { CustomerID, TotalPriceFinal: 60 }, SaleOrderProducts: lines })
    // Purchases 1 and 2. In `forms` the plain one becomes 3 and `waits` 4, which is what 'POST
    // /stockinout/in' names.
    await api('POST', '/purchaseorder', { PurchaseOrder: { SupplierID, TotalPriceFinal: 60 }, PurchaseOrderProducts: lines })
  }

  /** `ago` is how many seconds ago the phone sent it; it may not say. */
  const send = async (address: string, body: unknown, id: string, ago?: number) => {
    // Both headers are in milliseconds: with `ago` 5, `sent` lies 5000 before now and `until` 9000
    // after it. The comparison is with undefined because 0 is a real value and has to send them
    // too.
    const times = ago === undefined ? {} : { sent: String(Date.now() - ago * 1000), until: String(Date.now() + 9000) }
    // A third word is dropped here, so 'POST /salesorderinfo delivers' goes to the same path as
    // 'POST /salesorderinfo'. The tests pass the whole key as `id`, which keeps the two entries
    // apart.
    const [method = '', path = ''] = address.split(' ')
    const answer = await app.inject({
      method: method === 'PUT' ? 'PUT' : 'POST', url: `${apiRoot}${path}/${token}`, payload: JSON.stringify(body),
      headers: { 'request-id': id, 'content-type': 'application/json', ...times },
    })
    const { ret, Msg } = answer.json()
    // A positive `ret` comes back as a number, anything else as text with its message, such as one
    // that begins with -408. A failure can therefore never equal 200, 201 or 204.
    return ret > 0 ? Number(ret) : `${ret} ${Msg}`
  }
  // `own` still leads to the original records after `taken` has been spread over the rest. Edits
  // use it, because a wrong pick in the form does not change which record the page is about.
  return { ...books, shelf, place: 0, offer: Data?.ID ?? 0, taken, own: books, send }
}

type World = Awaited<ReturnType<typeof openWorld>>

/** What a form sends: first with one figure or name, then with another. */
type Form = (world: Omit<World, 'taken'>, figure: number) => unknown

/** Phones add the time of day. */
const now = () => stamp(new Date()).replace('T', ' ')

/**
 * Figures 1 and 2 give 新1 and 新2. Edits of income and expenditure types pass 改, so their names
 * differ from the ones that the POST before them stored.
 */
const named = (fields: object, name: string, word = '新'): Form => (_, figure) => ({ ...fields, [name]: `${word}${figure}` })
/**
 * Figure 2 gives 2 pieces at 10, so 20, the same total as `trade` and `reservation` put in the
 * order itself.
 */
const line = ({ goods }: { goods: number }, Amount: number) =>
  ({ ProductID: goods, Amount, Price: 10, TotalPrice: 10 * Amount, TotalPriceFinal: 10 * Amount })
/**
 * The sums grow with the figure, so the two tries differ in money, stock and points. In a sale,
 * figure 2 means a total of 20, with `Pay` 2, `CardPay` 2 and `PointPay` 4.
 */
const trade = (party: 'CustomerID' | 'SupplierID', stored: object = {}): Form => (books, figure) => {
  const paid = { OrderDate: now(), TotalPriceFinal: 10 * figure, Pay: figure, SettleAccountID: books.cash, WarehouseID: books.place }
  const member = { CustomerID: books.customer, CardPay: figure, PointPay: 2 * figure, PointTransPrice: figure, Point: figure }
  // `stored` is spread last and wins: `first` makes an edit of the document, and `delivers` puts
  // the own customer back in place of a mistaken one.
  const order = { ...paid, ...party === 'CustomerID' ? member : { SupplierID: books.supplier }, ...stored }
  const lines = [line(books, figure)]
  return party === 'CustomerID' ? { SalesOrder: order, SaleOrderProducts: lines } : { PurchaseOrder: order, PurchaseOrderProducts: lines }
}
/**
 * Holds a customer as well as a supplier, so one body suits payments in both directions. `fields`
 * comes last, which lets `settles` replace `Pay`.
 */
const paid = (fields: object = {}): Form => ({ customer, supplier, cash }, Pay) => ({
  CustomerID: customer, SupplierID: supplier, Counterparty: 1, CounterpartyID: customer, SettleAccountID: cash, Pay, OrderDate: now(),
  ...fields,
})
/** Settles the first sale of a customer, or the first purchase from a supplier. */
const settles = (orders: 'salesorder' | 'purchaseorder'): Form => (world, figure) => {
  const [party, links] = orders === 'salesorder' ? ['CustomerID', 'SalesOrderIDs'] : ['SupplierID', 'PurchaseOrderIDs']
  // SQLite takes `OpenAmount` from the row with the smallest `OrderID`, so amount and order belong
  // together. Without any order both would be null, so `openWorld` has to enter one first.
  const { OrderID, Pay } = world.db.get<{ OrderID: number, Pay: number }>(
    `select min(OrderID) as OrderID, OpenAmount as Pay from ${orders} where ${party} = ?`,
    orders === 'salesorder' ? world.customer : world.supplier,
  ) ?? {}
  // `Pay` from the query replaces the figure, which then shows only in `Desc`.
  return paid({ Pay, [links]: String(OrderID), Desc: `备注${figure}` })(world, figure)
}
const reservation = (stored: object = {}): Form => (books, figure) => ({
  ReserveOrder: {
    CustomerID: books.customer, OrderDate: now(), DeliveryDate: now(), EarnestMoney: figure, SettleAccountID: books.cash,
    TotalPriceFinal: 10 * figure,
    ...stored,
  },
  ReserveOrderProducts: [line(books, figure)],
})
/**
 * The first ten characters of `now()` are the date, which `Date.parse` reads as midnight UTC.
 * Divided by 1000 it is in seconds, and claims made on one day carry the same time.
 */
const claim = (stored: object = {}): Form => ({ owner, cash }, Price) => ({
  ExpensesInvoiceTypeID: 1, ClerkID: owner, Price, ExpensesTime: Date.parse(now().slice(0, 10)) / 1000, Status: 1,
  PayeeAccountTypeID: cash,
  ...stored,
})
const template = (header: string, lines: string, stored: object = {}): Form => (books, figure) => ({
  [header]: { ModelName: `模板${figure}`, Status: 1, ...stored },
  [lines]: [{ ProductID: books.goods, Count: figure, Offer: figure }],
  SalesIncomeExpendModel: {},
})
/**
 * `Version` has to match what `open` writes before each form. The tests declare their own `first`,
 * which hides this one inside them.
 */
const first = { OrderID: 1, Version: 1 }

/** When the goods of a stock check were counted. */
const counted = Date.now() / 1000

/** Every address that writes, in an order in which there is something to change. An edit says what its page showed. */
const forms: Record<string, Form> = {
  'POST /customer': (_, figure) => ({
    Name: '李四', Mobile: `1390000000${figure}`, Receivables: 100 * figure, CardBalance: figure, MemberPoints: figure,
  }),
  'PUT /customer': ({ own }, figure) => ({
    CustomerID: own.customer, Name: '张三', InitalReceivables: 50 * figure, Before: { InitalReceivables: 0 },
  }),
  'POST /supplier': (_, figure) => ({ SupplierName: `瓷厂${figure}`, Payables: 100 * figure }),
  'PUT /supplier': ({ own }, figure) => ({
    SupplierID: own.supplier, SupplierName: '瓷厂', InitalPayables: 50 * figure, Before: { InitalPayables: 0 },
  }),
  'POST /product': ({ shelf }, figure) => ({
    ProductName: '茶壶', BarCode: '6901234567892', Amount: figure, UnitCost: 3 + figure, WarehouseID: figure > 1 ? shelf : 0, Status: 1,
  }),
  'PUT /product': ({ own }, figure) => ({ ProductID: own.goods, ProductName: '茶杯', UnitCost: 4 + figure, Before: { UnitCost: 4 } }),
  'PUT /product/detail': ({ own }, figure) => ({ ProductID: own.goods, Introduce: `介绍${figure}` }),
  'POST /producttype': named({ ParentID: 0 }, 'ProductTypeName'),
  'PUT /producttype': named({ ProductTypeID: 1 }, 'ProductTypeName'),
  'POST /unit': named({}, 'UnitName'),
  'PUT /unit': (_, figure) => ({ UnitID: 1, UnitName: `单位${figure}` }),
  'POST /product/brand': named({}, 'BrandName'),
  'PUT /product/brand': named({ BrandID: 1 }, 'BrandName'),
  'POST /productcomponent': ({ own, service }, Amount) => [{ ParentProductID: own.goods, ChildProductID: service, Amount }],
  'POST /customer/customerlabelpost': named({}, 'LabelName'),
  'POST /customer/followuplogpost': ({ customer }, figure) => ({
    CustomerID: customer, FollowUpDate: now(), FollowUpContent: `来电${figure}`,
  }),
  'PUT /customer/followuplogpost': named({ ID: 1 }, 'FollowUpContent'),
  'PUT /customer/member/setting': (_, Point) => ({ Point, Before: { Point: 1 } }),
  'POST /customer/offer': ({ goods, customer }, WholesalePrice) => ({ ProductID: goods, TargetID: customer, WholesalePrice }),
  'POST /customer/customerofferpost': ({ goods, service, customer }, figure) => [goods, service]
    .slice(figure - 1)
    .map(ProductID => ({ ProductID, TargetID: customer, WholesalePrice: figure })),
  'POST /settleaccount': (_, figure) => ({ SettleAccountName: `账户${figure}`, AccountTypeID: 2, Balance: 100 * figure }),
  'PUT /settleaccount': ({ own }, figure) => ({
    SettleAccountID: own.bank, SettleAccountName: '银行卡', AccountTypeID: 2, Balance: 1000 * figure, Before: { Balance: 0 },
  }),
  'POST /warehouse': named({ Status: 1 }, 'WarehouseName'),
  'POST /salesorderinfo': trade('CustomerID'),
  'PUT /salesorderinfo': trade('CustomerID', first),
  'POST /salesreturnorderinfo': trade('CustomerID'),
  'PUT /salesreturnorderinfo': trade('CustomerID', first),
  'POST /expressorder': paid({ OrderID: 1, ExpressID: 'SF1' }),
  'PUT /expressorder': paid({ OrderID: 1, ExpressID: 'SF2' }),
  'POST /purchaseexpressfeepost': paid(),
  'POST /purchaseorder': trade('SupplierID', { PurchaseExpressFeeID: 1 }),
  'POST /purchaseexpressfeepost again': paid({ PurchaseExpressFeeID: 1 }),
  'PUT /purchaseorder': trade('SupplierID', first),
  'POST /purchasereturnorder': trade('SupplierID'),
  'PUT /purchasereturnorder': trade('SupplierID', first),
  'POST /collectionorder': paid(),
  'PUT /collectionorder': paid(first),
  'POST /collectionorder settles': settles('salesorder'),
  'POST /paymentorder': paid(),
  'PUT /paymentorder': paid(first),
  'POST /paymentorder settles': settles('purchaseorder'),
  'POST /otherincome': paid(),
  'PUT /otherincome': paid(first),
  'POST /otherexpenditure': paid(),
  'PUT /otherexpenditure': paid(first),
  'POST /incometype': named({}, 'IncomeTypeName'),
  'PUT /incometype': named({ IncomeTypeID: 3 }, 'IncomeTypeName', '改'),
  'POST /expendituretype': named({}, 'ExpenditureTypeName'),
  'PUT /expendituretype': named({ ExpenditureTypeID: 3 }, 'ExpenditureTypeName', '改'),
  'POST /accounttransfer': ({ cash, bank }, Amount) => ({
    FromAccountID: bank, TargetAccountID: cash, Amount, OrderDatetime: now().slice(0, 10),
  }),
  'PUT /customer/member/recharge': ({ customer, cash }, Pay) => ({ CustomerID: customer, PayType: cash, Pay, GrantPoints: Pay }),
  'PUT /expenses/invoice/type': named({}, 'Name'),
  'POST /expenses/invoice': claim(),
  'PUT /expenses/invoice': claim({ ID: 1, Version: 1 }),
  'POST /sales/reserveorder': reservation(),
  'POST /sales/reserveorder/v2': reservation({ ...first, IsUpdate: 1 }),
  'POST /salesorderinfo delivers': (world, figure) =>
    trade('CustomerID', { CustomerID: world.own.customer, ReserveOrderID: 1 })(world, figure),
  'POST /generalize': ({ goods }, OfferPrice) => ({ ProductID: goods, ProductName: '茶杯', OfferPrice, OfferCount: 1 }),
  'POST /generalize/offer': ({ goods }, figure) => ({
    GeneralizeOffer: { OfferName: `报价${figure}` },
    OfferProducts: [{ ProductID: goods, OfferPrice: figure, Count: 1 }],
  }),
  'POST /model/sales': template('SalesModel', 'SalesModelProductList'),
  'POST /model/order': template('OrderModel', 'OrderModelProductList'),
  'POST /model/offer': template('OfferModel', 'OfferModelProductList'),
  'PUT /model/offer': template('OfferModel', 'OfferModelProductList', { ID: 1, Version: 1 }),
  'POST /template/:type': named({ TemplateValue: '{}' }, 'TemplateName'),
  'POST /scraporder': ({ goods }, ScrapCount) => ({ ProductID: goods, ScrapCount, ScrapTypeID: 1, OptionalDate: now().slice(0, 10) }),
  'POST /stocktransfer': ({ goods, shelf, cash }, figure) => ({
    StockTransfer: { OrderDate: seconds(new Date()), OutWarehouseID: 0, InWarehouseID: shelf, Cost: figure, SettleAccountID: cash },
    StockTransferItems: [{ ProductID: goods, Amount: figure }],
  }),
  'POST /productassemble': ({ goods, service, cash }, figure) => ({
    data: { OrderDate: seconds(new Date()), SettleAccountID: cash, Expend: figure },
    items: [{ ProductID: goods, Amount: figure, Type: 0 }, { ProductID: service + 3, Amount: figure, Type: 1 }],
  }),
  'POST /shopping/sendproduct': named({ OrderID: 1 }, 'ExpressOrderNum'),
  'PUT /generalize/offer': ({ db, goods, StoreID }, figure) => ({
    GeneralizeOffer: {
      ...db.get<object>('select ID from generalizeoffer where StoreID = ?', StoreID), Version: 1, OfferName: `报价${figure}`,
    },
    OfferProducts: [{ ProductID: goods, OfferPrice: figure, Count: 1 }],
  }),
  'POST /generalize/offer/order': ({ offer }, Count) => ({
    GeneralizeOfferOrder: { GeneralizeOfferID: offer },
    OfferOrderProducts: [{ ID: 1, Price: 7, Count }],
  }),
  'POST /store/new': named({}, 'ShopName'),
  'POST /group': named({}, 'GroupName'),
  'PUT /store': ({ StoreID }, figure) => ({ StoreID, Address: `路${figure}号`, Before: { Address: '' } }),
  'POST /v1/storeuser/invitev1': (_, figure) => ({
    Status: 1, Password: 'abc123', RoleID: 4, UserName: `小${figure}`, Mobile: '13900000055',
  }),
  'PUT /storeuser/info': ({ db, owner, StoreID }, figure) => ({
    StoreUserID: db.get<{ StoreUserID: number }>(
      'select StoreUserID from storeuser where StoreID = ? and UserID <> ?',
      StoreID, owner,
    )?.StoreUserID,
    UserName: '小李', RoleID: 3 + figure, IsValid: 1, Before: { RoleID: 4 },
  }),
  'POST /store/configitem': (_, figure) => ({ ConfigItem: 'StockInOut', ConfigItemValue: figure - 1 }),
  'POST /salesorderinfo waits': trade('CustomerID'),
  'POST /stockinout/out': ({ own }, Amount) => ({
    StockInOut: { Source: 'XSD', ROrderID: 5 },
    StockInOuItems: [{ ProductID: own.goods, Amount }],
  }),
  'POST /purchaseorder waits': trade('SupplierID'),
  'POST /stockinout/in': ({ own }, Amount) => ({
    StockInOut: { Source: 'JHD', ROrderID: 4 },
    StockInOuItems: [{ ProductID: own.goods, Amount }],
  }),
  'POST /productcheckstockpost': ({ goods }, NewStockAmount) => ({
    ProductCheckStock: { OrderDate: now() },
    ProductCheckStockDetails: [{ ProductID: goods, NewStockAmount, SecondsAgo: Date.now() / 1000 - counted }],
  }),
  'PUT /sms/smssetting': (_, SmsWarningCount) => ({ SmsWarningCount }),
  'PUT /sms/smstypesetting': (_, figure) => ({ SmsTypeSettingID: 1, Status: figure - 1 }),
  'PUT /user/usrename': named({}, 'UserName'),
  'POST /openapi/shopdevelopconsult': named({ Mobile: '13900000056' }, 'CustomerName'),
}

/** A page has just read what it edits. */
const open = (db: Db) => { for (const table of ['posting', 'offermodel', 'generalizeoffer']) db.run(`update ${table} set Version = 1`) }

/** These add nothing that a form could correct: they sign in, prove a number, or do one thing to one record that is there. */
const others = /^(PUT|POST) \/(user|verifycode|upload|store$|store\/login|store\/default|store\/notice\/reading|generalize\/store|sms\/v1|ordertransmit|salesreserveorderto|stockout\/cancel|stocktransfer\/status|print\/template|generalize\/(product|offer\/(product|receive))\/)/

test.each([
  ['a figure', false, false],
  ['whom, what and where it names', true, false],
  ['whom, what and where it names, while the line holds the first try back,', true, true],
])('who saves, gets no answer, corrects %s and saves again has the one record that he meant', async (_name, isMistaken, isLate) => {
  // `smooth` gets nothing but the corrected forms, so it shows what `lost` has to hold in the end.
  const [lost, smooth] = [await openWorld(), await openWorld()]
  const money = () => JSON.stringify(smooth.db.all("select * from balance where Account = 'account'"))
  const wrong: string[] = []
  // A difference between the two worlds stays in their databases, so later addresses can report it
  // again. The first text in `wrong` is the one to start from.
  for (const [address, form] of Object.entries(forms)) {
    for (const { db } of [lost, smooth]) open(db)
    const path = address.replace(':type', 'OtherIncome')
    const before = money()
    // Spreading `false` adds nothing, so without a mistake the first try differs from the
    // correction only through the figure.
    const first = form({ ...lost, ...isMistaken && lost.taken }, 1)
    const answers = isLate ? [] : [await lost.send(path, first, address, 5)]
    // The corrected body is built after the first try has been handled, so a form that queries the
    // database sees what that try left there.
    answers.push(await lost.send(path, form(lost, 2), address, 0), await smooth.send(path, form(smooth, 2), address, 0))
    // `until` still lies ahead here, so what marks this try as overtaken is that its `sent` is 5
    // seconds older than the correction's. It runs before the records are read, so anything it
    // wrote would show up there.
    if (isLate && !/^-408/.test(String(await lost.send(path, first, address, 5)))) wrong.push(`${address} does what its phone has given up`)
    if (!answers.every(ret => [200, 201, 204].some(done => done === ret))) wrong.push(`${address} answers ${answers.join()}`)
    // The lookup uses the first two words only: 'POST /salesorderinfo delivers' is found as 'POST
    // /salesorderinfo'.
    if (money() !== before && !(address.split(' ', 2).join(' ') in payers)) {
      wrong.push(`${address} moves money: which right it asks for stands in testPayers.ts`)
    }
    const [after, meant] = [records(lost.db), records(smooth.db)]
    for (const table in meant) if (after[table] !== meant[table]) wrong.push(`${address} leaves another ${table}`)
  }
  expect(wrong).toEqual([])
})

test('who sends an entry again, and nothing in it has changed, hears that it is saved, however late', async () => {
  const { db, send, ...world } = await openWorld()
  // SQLite counts rows inserted, updated or deleted on this connection, even where an update
  // writes the value that was there. Equal counts before and after thus mean that nothing was
  // written.
  const changes = () => db.get<{ changes: number }>('select total_changes() as changes')?.changes
  const done: string[] = []
  for (const [address, form] of Object.entries(forms)) {
    // What people change of themselves, what strangers enter and what holds a password is forgotten after a day.
    if (/ \/(user|openapi|v1)\//.test(address)) continue
    open(db)
    const path = address.replace(':type', 'OtherIncome')
    // Without `ago` no header tells how old the request is.
    const first = await send(path, form({ ...world, db, send }, 2), address)
    // The body is built anew after the clock has moved, so dates from `now()` differ, and
    // `SecondsAgo` is 1200 higher after 20 minutes. The entry still has to count as the same one.
    const again = async (minutes: number) => {
      // This update and the clearing after it come before the count is read, otherwise they would
      // look like changes made by the repeated entry.
      db.run('update answer set At = ?', steadyTime(db, minutes))
      forgetAnswers(db)
      vi.setSystemTime(Date.now() + minutes * 60_000)
      const before = changes()
      const answer = await send(path, form({ ...world, db, send }, 2), address)
      if (answer !== first || changes() !== before) done.push(`${address} answers ${answer} after ${minutes} minutes`)
    }
    await again(20)
    await again(3 * day)
  }
  expect(done).toEqual([])
})

test('every other address only reads', async () => {
  const { db, customer, goods, send } = await openWorld()
  const changes = () => db.get('select total_changes() as changes')
  db.run("update product set BarCode = '6901234567892' where ProductID = ?", goods)
  const texts: Record<string, unknown> = {
    '/productbybarcode': '6901234567892',
    '/ProductPrice': String(goods),
    '/product/belowcost': [{ ProductID: goods, Price: 1 }],
    '/product/belowcost/reserved': [{ ProductID: goods, Price: 1 }],
    '/stringcodebar/nleft/unicode': { str: '123', nWidthX: 2, nHeight: 60 },
    '/salesreturnorder/terms': { CustomerID: customer, ProductIDs: [goods] },
  }
  const unknown: string[] = []
  for (const { method, path } of domains.flatMap(domain => domain.routes)) {
    const address = `${method} ${path}`
    // Keys in `forms` keep `:type` as the route has it, so this lookup finds them. `others`
    // matches beginnings of paths; `store$` is tied to the end, because a bare `store` would also
    // skip '/store/…' and '/storeuser/…' routes.
    if (method === 'GET' || method === 'DELETE' || address in forms || others.test(address)) continue
    const before = changes()
    // `:type` is replaced first, since the general pattern would turn it into 1 as well.
    const ret = await send(
      address.replace(':type', 'OtherIncome').replace(/:\w+/g, '1'),
      texts[path] ?? { Page: 1, PageSize: 9, CustomerID: customer },
      address,
    )
    // Each query returns a new object, so the counts are compared as text. A route that did no
    // more than store its own answer would fail here too.
    if (ret !== 200 || JSON.stringify(changes()) !== JSON.stringify(before)) unknown.push(`${address} ${ret}`)
  }
  expect(unknown, 'what writes needs a line in `forms`, what only reads may need one in `texts`').toEqual([])
})
