/*
 * Tests that a form can be sent again after its reply was lost, and that the store then holds what
 * the user meant, once. `forms` has a function for each tested endpoint that builds the request
 * body from a world and a `figure`, and `send` injects it into the app. One test compares a world
 * with retries to a world without them, one repeats unchanged forms after minutes and days, and
 * one calls the routes that neither `forms` nor `routesWithoutForm` covers. Forms run in their
 * listed order on the same database, so each can depend on records from earlier ones.
 */
import { expect, test, vi } from 'vitest'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { unixSeconds, stamp } from '#server/requests/fields.ts'
import { deleteOldReplies } from '#server/requests/idempotency.ts'
import { apiRoot } from '#server/serving/app.ts'
import { domains } from '#server/serving/domains.ts'
import { createStore } from '#server/stores/createStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'
import { rightByMoneyEndpoint } from '#server/testing/rightByMoneyEndpoint.ts'
import { dumpRecords } from '#server/testing/dumpRecords.ts'

// With `Date` frozen, both worlds of the first test get the same time from it, so their records
// can be equal. Other timers stay real, so code that waits for them still continues.
vi.useFakeTimers({ toFake: ['Date'] })

/**
 * The steps must give the same IDs on each call, because the first test compares two of these
 * worlds. Several forms also contain fixed IDs, so check those after adding a record here.
 */
const openTestWorld = async () => {
  const books = await startFilledTestStore()
  const { app, db, owner, StoreID, api, signIn } = books
  const token = openSession(db, owner, StoreID)
  const shelf = Number((await api('POST', '/warehouse', { WarehouseName: '货架', Status: 1 })).Data)
  // 'POST /shopping/sendproduct' needs an order with the ID 1, and this one is inserted directly
  // into the table.
  db.insert('shoporder', {
    StoreID, OrderID: 1, Status: 1, CustomerName: '周姐', OrderDate: '2024-05-01',
    Receiver: '', ReceiverPhone: '', ReceivesAddress: '', TotalPrice: 5, TotalPriceFinal: 5,
  })

  // A second store is needed because 'POST /generalize/offer/order' orders from another store's
  // offer. Its ID is returned as `offer`, and the form repeats the price of 7.
  const neighbour = addUser(db, { UserName: '赵老板' })
  const callAsNeighbour = signIn(neighbour, createStore(db, neighbour, { ShopName: '街角茶馆' }))
  const tea = await callAsNeighbour('POST', '/product', { ProductName: '茶叶', Status: 1 })
  const { Data } = await callAsNeighbour<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '茶' },
    OfferProducts: [{ ProductID: tea.Data, OfferPrice: 7, Count: 1 }],
  })
  await api('POST', `/generalize/offer/receive/${Data?.ID}`, {})

  const add = async (path: string, record: object) => Number((await api('POST', path, record)).Data)
  /** Another record of each kind, which a user in a hurry selects by mistake. */
  const mistaken = {
    customer: await add('/customer', { Name: '李四', MemberLevel: 1, CardBalance: 200, MemberPoints: 1000 }),
    supplier: await add('/supplier', { SupplierName: '宜兴陶厂' }),
    goods: await add('/product', { ProductName: '茶盘', Amount: 100, UnitCost: 4, RetailPrice: 10, Status: 1 }),
    cash: books.bank, bank: books.cash, place: shelf, owner: addUser(db, { UserName: '小王' }),
  }
  // `claimForm` sends this user as `ClerkID` in a mistaken try, so the user must be on the staff.
  // The role 4 is also the one in `Before` of 'PUT /storeuser/info'.
  joinStore(db, StoreID, mistaken.owner, 4, new Date())
  // Both accounts need money, because a mistaken try pays from `bank` where the corrected one pays
  // from `cash`.
  for (const [SettleAccountID, SettleAccountName, AccountTypeID] of [[books.cash, '现金', 1], [books.bank, '银行卡', 2]]) {
    await api('PUT', '/settleaccount', { SettleAccountID, SettleAccountName, AccountTypeID, Balance: 5000, Before: { Balance: 0 } })
  }
  // The shelf starts empty. It needs stock of both products, because a mistaken document sells
  // from the shelf and the corrected one from warehouse 0.
  for (const ProductID of [books.goods, mistaken.goods]) {
    await api('POST', '/stocktransfer', {
      StockTransfer: { OutWarehouseID: 0, InWarehouseID: shelf },
      StockTransferItems: [{ ProductID, Amount: 50 }],
    })
    // Creates four offers, one for each pair of product and customer. A mistaken try can then
    // overwrite an existing price of 9, which has to be back after the correction.
    for (const TargetID of [books.customer, mistaken.customer]) {
      await api('POST', '/customer/offer', { ProductID, TargetID, WholesalePrice: 9 })
    }
  }
  await api('GET', '/storesetting/autoupoffer/1')
  // Each party gets an order of 5 × 12 = 60 without a payment, so `settlementForm` finds an order
  // to settle for the right party and for the mistaken one.
  for (const { customer: CustomerID, supplier: SupplierID, goods } of [books, mistaken]) {
    const lines = [{ ProductID: goods, Amount: 5, Price: 12, TotalPrice: 60, TotalPriceFinal: 60 }]
    // Creates sales 1 and 2. The plain form adds 3, `delivers` 4 and `waits` 5, and 'POST
    // /stockinout/out' refers to 5 as `ROrderID`. Another sale before `waits` would break that
    // reference.
    await api('POST', '/salesorderinfo', { SalesOrder: { CustomerID, TotalPriceFinal: 60 }, SaleOrderProducts: lines })
    // Creates purchases 1 and 2. The plain form adds 3 and `waits` 4, the `ROrderID` in 'POST
    // /stockinout/in'.
    await api('POST', '/purchaseorder', { PurchaseOrder: { SupplierID, TotalPriceFinal: 60 }, PurchaseOrderProducts: lines })
  }

  /** The phone sent the request `ago` seconds ago. Without `ago` it doesn't say when. */
  const send = async (address: string, body: unknown, id: string, ago?: number) => {
    // `sent` and `until` are milliseconds as text. For `ago` = 5 they are now − 5000 and now +
    // 9000. An `ago` of 0 must still send both headers, so the check is for undefined and not for
    // a falsy value.
    const times = ago === undefined ? {} : { sent: String(Date.now() - ago * 1000), until: String(Date.now() + 9000) }
    // Only the first two words are used. A third word, as in 'POST /collectionorder settles',
    // allows a second form for the same endpoint, with its own key and therefore its own request
    // ID in the tests.
    const [method = '', path = ''] = address.split(' ')
    const answer = await app.inject({
      method: method === 'PUT' ? 'PUT' : 'POST', url: `${apiRoot}${path}/${token}`, payload: JSON.stringify(body),
      headers: { 'request-id': id, 'content-type': 'application/json', ...times },
    })
    const { ret, Msg } = answer.json()
    // Failures become text that includes the server's message, so they can't be confused with a
    // numeric success, and the collected faults show the reason.
    return ret > 0 ? Number(ret) : `${ret} ${Msg}`
  }
  // `own` is the same object as the one spread here. It keeps the right records available when
  // `mistaken` overrides `customer`, `goods` and the others, which edits of a fixed record need.
  return { ...books, shelf, place: 0, offer: Data?.ID ?? 0, mistaken, own: books, send }
}

type World = Awaited<ReturnType<typeof openTestWorld>>

/** Returns what a form sends. Forms are sent twice: the second `figure` is the corrected one. */
type Form = (world: Omit<World, 'mistaken'>, figure: number) => unknown

/** The app adds the time of day to a date. */
const now = () => stamp(new Date()).replace('T', ' ')

/**
 * Returns a form whose only difference between two tries is the number in one name, for example 新1
 * and then 新2. A different `word` keeps the names of an edit apart from those of an earlier POST.
 */
const withNumberedName = (fields: object, name: string, word = '新'): Form => (_, figure) => ({ ...fields, [name]: `${word}${figure}` })
/**
 * The totals must fit the order around the line: for `figure` 2, the line has 2 × 10 = 20, and
 * `documentForm` and `reservationForm` also send 20.
 */
const line = ({ goods }: { goods: number }, Amount: number) =>
  ({ ProductID: goods, Amount, Price: 10, TotalPrice: 10 * Amount, TotalPriceFinal: 10 * Amount })
/**
 * Almost all amounts depend on `figure`, so anything left over from the first try shows up as a
 * different balance, stock or number of points. A corrected sale has a total of 20, `Pay` 2 and
 * `PointPay` 4.
 */
const documentForm = (party: 'CustomerID' | 'SupplierID', stored: object = {}): Form => (books, figure) => {
  const paid = { OrderDate: now(), TotalPriceFinal: 10 * figure, Pay: figure, SettleAccountID: books.cash, WarehouseID: books.place }
  const member = { CustomerID: books.customer, CardPay: figure, PointPay: 2 * figure, PointTransPrice: figure, Point: figure }
  // The spread applies to the result of the whole conditional. `stored` must stay last: it adds
  // the ID and version for an edit, and for `delivers` it overrides a mistaken customer with the
  // one who made the reservation.
  const order = { ...paid, ...party === 'CustomerID' ? member : { SupplierID: books.supplier }, ...stored }
  const lines = [line(books, figure)]
  return party === 'CustomerID' ? { SalesOrder: order, SaleOrderProducts: lines } : { PurchaseOrder: order, PurchaseOrderProducts: lines }
}
/**
 * The same body works for customers and suppliers because it has the IDs of both. `fields` can
 * override anything before it, including `Pay`.
 */
const paymentForm = (fields: object = {}): Form => ({ customer, supplier, cash }, Pay) => ({
  CustomerID: customer, SupplierID: supplier, Counterparty: 1, CounterpartyID: customer, SettleAccountID: cash, Pay, OrderDate: now(),
  ...fields,
})
/** Settles the first sale of a customer, or the first purchase from a supplier. */
const settlementForm = (orders: 'salesorder' | 'purchaseorder'): Form => (world, figure) => {
  const [party, links] = orders === 'salesorder' ? ['CustomerID', 'SalesOrderIDs'] : ['SupplierID', 'PurchaseOrderIDs']
  // In SQLite, a plain column next to `min()` comes from the row that has the minimum, so `Pay`
  // belongs to the selected order. If the party had no orders, both values would be null.
  const { OrderID, Pay } = world.db.get<{ OrderID: number, Pay: number }>(
    `select min(OrderID) as OrderID, OpenAmount as Pay from ${orders} where ${party} = ?`,
    orders === 'salesorder' ? world.customer : world.supplier,
  ) ?? {}
  // Both tries pay the open amount, not `figure`, so the correction changes only the description
  // and, after a mistake, the party and account.
  return paymentForm({ Pay, [links]: String(OrderID), Desc: `备注${figure}` })(world, figure)
}
/**
 * `figure` 2 reserves 2 pieces for a total of 20 with `EarnestMoney` 2. `stored` can add the ID
 * and version that make it an edit.
 */
const reservationForm = (stored: object = {}): Form => (books, figure) => ({
  ReserveOrder: {
    CustomerID: books.customer, OrderDate: now(), DeliveryDate: now(), EarnestMoney: figure, SettleAccountID: books.cash,
    TotalPriceFinal: 10 * figure,
    ...stored,
  },
  ReserveOrderProducts: [line(books, figure)],
})
/**
 * A date without a time is parsed as midnight UTC, so `ExpensesTime` is that midnight in seconds
 * and doesn't change during a day.
 */
const claimForm = (stored: object = {}): Form => ({ owner, cash }, Price) => ({
  ExpensesInvoiceTypeID: 1, ClerkID: owner, Price, ExpensesTime: Date.parse(now().slice(0, 10)) / 1000, Status: 1,
  PayeeAccountTypeID: cash,
  ...stored,
})
/**
 * The endpoints for sales, order and offer templates expect different property names, so the
 * caller passes them and they become computed keys.
 */
const templateForm = (header: string, lines: string, stored: object = {}): Form => (books, figure) => ({
  [header]: { ModelName: `模板${figure}`, Status: 1, ...stored },
  [lines]: [{ ProductID: books.goods, Count: figure, Offer: figure }],
  SalesIncomeExpendModel: {},
})
/**
 * The version must be the one that `resetVersions` sets, or the edits would refer to a version
 * that their page didn't read.
 */
const firstRecord = { OrderID: 1, Version: 1 }

/** The time at which the products of a stock check were counted. */
const countTime = Date.now() / 1000

/**
 * Every endpoint that writes, in an order in which each finds the records that it needs. For an edit, `Before` has the
 * values that its page showed.
 */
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
  'POST /producttype': withNumberedName({ ParentID: 0 }, 'ProductTypeName'),
  'PUT /producttype': withNumberedName({ ProductTypeID: 1 }, 'ProductTypeName'),
  'POST /unit': withNumberedName({}, 'UnitName'),
  'PUT /unit': (_, figure) => ({ UnitID: 1, UnitName: `单位${figure}` }),
  'POST /product/brand': withNumberedName({}, 'BrandName'),
  'PUT /product/brand': withNumberedName({ BrandID: 1 }, 'BrandName'),
  'POST /productcomponent': ({ own, service }, Amount) => [{ ParentProductID: own.goods, ChildProductID: service, Amount }],
  'POST /customer/customerlabelpost': withNumberedName({}, 'LabelName'),
  'POST /customer/followuplogpost': ({ customer }, figure) => ({
    CustomerID: customer, FollowUpDate: now(), FollowUpContent: `来电${figure}`,
  }),
  'PUT /customer/followuplogpost': withNumberedName({ ID: 1 }, 'FollowUpContent'),
  'PUT /customer/member/setting': (_, Point) => ({ Point, Before: { Point: 1 } }),
  'POST /customer/offer': ({ goods, customer }, WholesalePrice) => ({ ProductID: goods, TargetID: customer, WholesalePrice }),
  'POST /customer/customerofferpost': ({ goods, service, customer }, figure) => [goods, service]
    .slice(figure - 1)
    .map(ProductID => ({ ProductID, TargetID: customer, WholesalePrice: figure })),
  'POST /settleaccount': (_, figure) => ({ SettleAccountName: `账户${figure}`, AccountTypeID: 2, Balance: 100 * figure }),
  'PUT /settleaccount': ({ own }, figure) => ({
    SettleAccountID: own.bank, SettleAccountName: '银行卡', AccountTypeID: 2, Balance: 1000 * figure, Before: { Balance: 0 },
  }),
  'POST /warehouse': withNumberedName({ Status: 1 }, 'WarehouseName'),
  'POST /salesorderinfo': documentForm('CustomerID'),
  'PUT /salesorderinfo': documentForm('CustomerID', firstRecord),
  'POST /salesreturnorderinfo': documentForm('CustomerID'),
  'PUT /salesreturnorderinfo': documentForm('CustomerID', firstRecord),
  'POST /expressorder': paymentForm({ OrderID: 1, ExpressID: 'SF1' }),
  'PUT /expressorder': paymentForm({ OrderID: 1, ExpressID: 'SF2' }),
  'POST /purchaseexpressfeepost': paymentForm(),
  'POST /purchaseorder': documentForm('SupplierID', { PurchaseExpressFeeID: 1 }),
  'POST /purchaseexpressfeepost again': paymentForm({ PurchaseExpressFeeID: 1 }),
  'PUT /purchaseorder': documentForm('SupplierID', firstRecord),
  'POST /purchasereturnorder': documentForm('SupplierID'),
  'PUT /purchasereturnorder': documentForm('SupplierID', firstRecord),
  'POST /collectionorder': paymentForm(),
  'PUT /collectionorder': paymentForm(firstRecord),
  'POST /collectionorder settles': settlementForm('salesorder'),
  'POST /paymentorder': paymentForm(),
  'PUT /paymentorder': paymentForm(firstRecord),
  'POST /paymentorder settles': settlementForm('purchaseorder'),
  'POST /otherincome': paymentForm(),
  'PUT /otherincome': paymentForm(firstRecord),
  'POST /otherexpenditure': paymentForm(),
  'PUT /otherexpenditure': paymentForm(firstRecord),
  'POST /incometype': withNumberedName({}, 'IncomeTypeName'),
  'PUT /incometype': withNumberedName({ IncomeTypeID: 3 }, 'IncomeTypeName', '改'),
  'POST /expendituretype': withNumberedName({}, 'ExpenditureTypeName'),
  'PUT /expendituretype': withNumberedName({ ExpenditureTypeID: 3 }, 'ExpenditureTypeName', '改'),
  'POST /accounttransfer': ({ cash, bank }, Amount) => ({
    FromAccountID: bank, TargetAccountID: cash, Amount, OrderDatetime: now().slice(0, 10),
  }),
  'PUT /customer/member/recharge': ({ customer, cash }, Pay) => ({ CustomerID: customer, PayType: cash, Pay, GrantPoints: Pay }),
  'PUT /expenses/invoice/type': withNumberedName({}, 'Name'),
  'POST /expenses/invoice': claimForm(),
  'PUT /expenses/invoice': claimForm({ ID: 1, Version: 1 }),
  'POST /sales/reserveorder': reservationForm(),
  'POST /sales/reserveorder/v2': reservationForm({ ...firstRecord, IsUpdate: 1 }),
  'POST /salesorderinfo delivers': (world, figure) =>
    documentForm('CustomerID', { CustomerID: world.own.customer, ReserveOrderID: 1 })(world, figure),
  'POST /generalize': ({ goods }, OfferPrice) => ({ ProductID: goods, ProductName: '茶杯', OfferPrice, OfferCount: 1 }),
  'POST /generalize/offer': ({ goods }, figure) => ({
    GeneralizeOffer: { OfferName: `报价${figure}` },
    OfferProducts: [{ ProductID: goods, OfferPrice: figure, Count: 1 }],
  }),
  'POST /model/sales': templateForm('SalesModel', 'SalesModelProductList'),
  'POST /model/order': templateForm('OrderModel', 'OrderModelProductList'),
  'POST /model/offer': templateForm('OfferModel', 'OfferModelProductList'),
  'PUT /model/offer': templateForm('OfferModel', 'OfferModelProductList', { ID: 1, Version: 1 }),
  'POST /template/:type': withNumberedName({ TemplateValue: '{}' }, 'TemplateName'),
  'POST /scraporder': ({ goods }, ScrapCount) => ({ ProductID: goods, ScrapCount, ScrapTypeID: 1, OptionalDate: now().slice(0, 10) }),
  'POST /stocktransfer': ({ goods, shelf, cash }, figure) => ({
    StockTransfer: { OrderDate: unixSeconds(new Date()), OutWarehouseID: 0, InWarehouseID: shelf, Cost: figure, SettleAccountID: cash },
    StockTransferItems: [{ ProductID: goods, Amount: figure }],
  }),
  'POST /productassemble': ({ goods, service, cash }, figure) => ({
    data: { OrderDate: unixSeconds(new Date()), SettleAccountID: cash, Expend: figure },
    items: [{ ProductID: goods, Amount: figure, Type: 0 }, { ProductID: service + 3, Amount: figure, Type: 1 }],
  }),
  'POST /shopping/sendproduct': withNumberedName({ OrderID: 1 }, 'ExpressOrderNum'),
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
  'POST /store/new': withNumberedName({}, 'ShopName'),
  'POST /group': withNumberedName({}, 'GroupName'),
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
  'POST /salesorderinfo waits': documentForm('CustomerID'),
  'POST /stockinout/out': ({ own }, Amount) => ({
    StockInOut: { Source: 'XSD', ROrderID: 5 },
    StockInOuItems: [{ ProductID: own.goods, Amount }],
  }),
  'POST /purchaseorder waits': documentForm('SupplierID'),
  'POST /stockinout/in': ({ own }, Amount) => ({
    StockInOut: { Source: 'JHD', ROrderID: 4 },
    StockInOuItems: [{ ProductID: own.goods, Amount }],
  }),
  'POST /productcheckstockpost': ({ goods }, NewStockAmount) => ({
    ProductCheckStock: { OrderDate: now() },
    ProductCheckStockDetails: [{ ProductID: goods, NewStockAmount, SecondsAgo: Date.now() / 1000 - countTime }],
  }),
  'PUT /sms/smssetting': (_, SmsWarningCount) => ({ SmsWarningCount }),
  'PUT /sms/smstypesetting': (_, figure) => ({ SmsTypeSettingID: 1, Status: figure - 1 }),
  'PUT /user/usrename': withNumberedName({}, 'UserName'),
  'POST /openapi/shopdevelopconsult': withNumberedName({ Mobile: '13900000056' }, 'CustomerName'),
}

/** Sets all versions to 1, the version that the forms send, as if each page had just read its record. */
const resetVersions = (db: Db) => { for (const table of ['posting', 'offermodel', 'generalizeoffer']) db.run(`update ${table} set Version = 1`) }

/** These endpoints write, but no form is sent again with a correction: they sign in, prove a number, or change one thing in one record. */
const routesWithoutForm = /^(PUT|POST) \/(user|verifycode|upload|store$|store\/login|store\/default|store\/notice\/reading|generalize\/store|sms\/v1|ordertransmit|salesreserveorderto|stockout\/cancel|stocktransfer\/status|print\/template|generalize\/(product|offer\/(product|receive))\/)/

test.each([
  ['another amount', false, false],
  ['another party, product and warehouse', true, false],
  ['another party, product and warehouse before the first try arrives', true, true],
])('after a lost reply, only the corrected record exists if the form is sent again with %s', async (_name, isMistaken, isLate) => {
  // `undisturbed` receives only the corrected forms. Its records are the expected result for
  // `retrying`.
  const [retrying, undisturbed] = [await openTestWorld(), await openTestWorld()]
  // Reads the balances from `undisturbed`, so a mistaken first try can't affect the check for
  // endpoints that move money.
  const money = () => JSON.stringify(undisturbed.db.all("select * from balance where Account = 'account'"))
  const faults: string[] = []
  // Nothing is rolled back between forms. If one leaves a wrong record, the following ones may
  // report the same table again, so begin with the first fault.
  for (const [address, form] of Object.entries(forms)) {
    for (const { db } of [retrying, undisturbed]) resetVersions(db)
    const path = address.replace(':type', 'OtherIncome')
    const before = money()
    // If `isMistaken` is false, the spread adds nothing and only `figure` differs. Otherwise the
    // selections come from `mistaken`, while `own` stays as it is.
    const first = form({ ...retrying, ...isMistaken && retrying.mistaken }, 1)
    // The first try and the correction share `address` as their request ID. If `isLate` is set,
    // the first try isn't sent until the correction has been handled.
    const answers = isLate ? [] : [await retrying.send(path, first, address, 5)]
    // `form(retrying, 2)` is evaluated after the first try was handled, so forms that read the
    // database, such as `settlementForm`, see its effects.
    answers.push(await retrying.send(path, form(retrying, 2), address, 0), await undisturbed.send(path, form(undisturbed, 2), address, 0))
    // The first try is 5 seconds older than the correction but still within its `until`, so the
    // test requires a refusal because of the order alone. It is sent before the dumps, which would
    // show anything that it changed.
    if (isLate && !/^-408/.test(String(await retrying.send(path, first, address, 5)))) faults.push(`${address} does what its phone has given up`)
    if (!answers.every(ret => [200, 201, 204].some(done => done === ret))) faults.push(`${address} answers ${answers.join()}`)
    // The third word is removed for the lookup, so 'POST /paymentorder settles' needs no entry
    // besides 'POST /paymentorder'.
    if (money() !== before && !(address.split(' ', 2).join(' ') in rightByMoneyEndpoint)) {
      faults.push(`${address} moves money: add the right that it needs to rightByMoneyEndpoint.ts`)
    }
    const [after, expected] = [dumpRecords(retrying.db), dumpRecords(undisturbed.db)]
    for (const table in expected) if (after[table] !== expected[table]) faults.push(`${address} leaves another ${table}`)
  }
  // Faults are collected and compared once, so a failed run lists the affected endpoints together
  // instead of stopping at the first.
  expect(faults).toEqual([])
})

test('an unchanged form that is sent again days later gets the same reply, and changes nothing', async () => {
  const { db, send, ...world } = await openTestWorld()
  // `total_changes()` is SQLite's count of rows that this connection has inserted, updated or
  // deleted. It also grows if an update writes an identical value, so an equal count proves that
  // the repeat wrote nothing.
  const changes = () => db.get<{ changes: number }>('select total_changes() as changes')?.changes
  const unwantedChanges: string[] = []
  for (const [address, form] of Object.entries(forms)) {
    // Replies about a user's own account, to callers without a sign-in, and to requests with a password are deleted after a day.
    if (/ \/(user|openapi|v1)\//.test(address)) continue
    resetVersions(db)
    const path = address.replace(':type', 'OtherIncome')
    const first = await send(path, form({ ...world, db, send }, 2), address)
    // Builds the form again at the later time, so the dates from `now()` have moved on.
    // `SecondsAgo` grows by the same time, 1200 seconds after 20 minutes, and therefore still
    // points to `countTime`. The reply must be the same in spite of these differences.
    const sendAgain = async (minutes: number) => {
      // Sets the time of all stored replies and runs the deletion before `changes()` is read, so
      // these writes aren't counted as effects of the repeated form.
      db.run('update answer set At = ?', steadyTime(db, minutes))
      deleteOldReplies(db)
      // The clock is never set back, so each form starts at a later time than the one before.
      vi.setSystemTime(Date.now() + minutes * 60_000)
      const before = changes()
      const answer = await send(path, form({ ...world, db, send }, 2), address)
      if (answer !== first || changes() !== before) unwantedChanges.push(`${address} answers ${answer} after ${minutes} minutes`)
    }
    await sendAgain(20)
    // Three days are 4320 minutes, well past the one day after which some other replies are
    // deleted.
    await sendAgain(3 * minutesPerDay)
  }
  expect(unwantedChanges).toEqual([])
})

test('every endpoint for which no lost reply is tested only reads', async () => {
  const { db, customer, goods, send } = await openTestWorld()
  const changes = () => db.get('select total_changes() as changes')
  // Gives the product the bar code that the request for '/productbybarcode' looks up.
  db.run("update product set BarCode = '6901234567892' where ProductID = ?", goods)
  const requestBodies: Record<string, unknown> = {
    '/productbybarcode': '6901234567892',
    '/ProductPrice': String(goods),
    '/product/belowcost': [{ ProductID: goods, Price: 1 }],
    '/product/belowcost/reserved': [{ ProductID: goods, Price: 1 }],
    '/stringcodebar/nleft/unicode': { str: '123', nWidthX: 2, nHeight: 60 },
    '/salesreturnorder/terms': { CustomerID: customer, ProductIDs: [goods] },
  }
  const unknown: string[] = []
  // The routes come from the app's own list, so a new endpoint is checked here without being added
  // to this test.
  for (const { method, path } of domains.flatMap(domain => domain.routes)) {
    const address = `${method} ${path}`
    // A route is compared with its placeholder still in it, so the key 'POST /template/:type'
    // matches. The pattern matches the start of a path, except that `store$` ends there: without
    // the `$` it would also exclude '/store/…' and '/storeuser/…'.
    if (method === 'GET' || method === 'DELETE' || address in forms || routesWithoutForm.test(address)) continue
    const before = changes()
    // `:type` needs a real name, so it is replaced before the other placeholders become 1.
    const ret = await send(
      address.replace(':type', 'OtherIncome').replace(/:\w+/g, '1'),
      requestBodies[path] ?? { Page: 1, PageSize: 9, CustomerID: customer },
      address,
    )
    // Requires exactly 200, because a request that was refused would also leave the count
    // unchanged and prove nothing about the endpoint.
    if (ret !== 200 || JSON.stringify(changes()) !== JSON.stringify(before)) unknown.push(`${address} ${ret}`)
  }
  expect(unknown, 'an endpoint that writes needs a line in `forms`; one that only reads may need a line in `requestBodies`').toEqual([])
})
