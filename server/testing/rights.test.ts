/*
 * Checks what each role may do, and which figures are removed from replies that a role may read. A
 * table sends one request for each row and compares the reply's code, where -403 means that a
 * right is missing. The later tests follow who owns sales, returns and customers, and compare an
 * employee's replies with the owner's. They all share one store that is filled while the module
 * loads, so rows and tests can rely on records made before them, and changes to their order can
 * change results.
 */
import { expect, test, vi } from 'vitest'
import type { SalesOrderInfo } from '#model/sales.ts'
import type { StoreUser } from '#model/store.ts'
import type { Supplier } from '#model/supplier.ts'
import { addUser } from '#server/accounts/users.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'
import { ownRecordsRole } from '#server/testing/testRoles.ts'

// The helper is imported inside the factory because Vitest moves this call above the static
// imports.
vi.mock(import('#server/requests/roles.ts'), async original => (await import('#server/testing/testRoles.ts')).withOwnRecordsRole(original))

const { db, StoreID, api, owner, customer, goods, cash, bank, addEmployee } = await startFilledTestStore()
const secondWarehouseID = (await api('POST', '/warehouse', { WarehouseName: '货架', Status: 1 })).Data
await api('POST', '/stocktransfer', {
  StockTransfer: { OutWarehouseID: 0, InWarehouseID: secondWarehouseID },
  StockTransferItems: [{ ProductID: goods, Amount: 1 }],
})

/**
 * Delivered later by the accountant's row in the table, which needs its ID.
 */
const reservationID = (await api('POST', '/sales/reserveorder', {
  ReserveOrder: { CustomerID: customer },
  ReserveOrderProducts: [{ ProductID: goods, Amount: 9, TotalPrice: 9 }],
})).Data

/**
 * Kept apart from the request because the accountant's edit sends the same fields again, with the
 * OrderID added.
 */
const receiptFields = { CustomerID: customer, Pay: 3, SettleAccountID: cash }
const receiptID = (await api('POST', '/collectionorder', receiptFields)).Data

/**
 * These are the role numbers that addEmployee takes. The numbers 1 and 6 are used further down
 * without a name.
 */
const [invited, accountant, buyer, seller, storekeeper] = [0, 2, 3, 4, 5] as const
/**
 * One body for both adding and editing. The rows that POST it expect 201 in spite of its OrderID,
 * while a PUT aims at the existing sale 1.
 */
const order = {
  SalesOrder: { OrderID: 1, CustomerID: customer, TotalPriceFinal: 1 },
  SaleOrderProducts: [{ ProductID: goods, Amount: 1, TotalPriceFinal: 1 }],
}
const loss = { ProductID: goods, ScrapCount: 1 }

// Each row holds a name, role, method, path, body and expected code. A refusal for lack of a right
// is -403, whereas -1 means that the role may use the endpoint but not with these values, as with
// a free amount on a card without a payment. Rows run from top to bottom: the seller tops up a
// card by 5 before the accountant pays out 1. The const assertion keeps the methods as literal
// types.
test.each([
  ['an invited person may read their own rights', invited, 'GET', '/store/user/storeauth/list', undefined, 200],
  ['an invited person may not read customers', invited, 'GET', '/customers', undefined, -403],
  ['an invited person may not add products', invited, 'POST', '/product', { ProductName: '茶壶' }, -403],
  ['a buyer may add a supplier', buyer, 'POST', '/supplier', { SupplierName: '瓷厂一部' }, 201],
  ['a buyer may not delete a purchase', buyer, 'DELETE', '/purchaseorder', { PurchaseOrder: { OrderID: 99 } }, -403],
  ['a buyer may not save a stock check', buyer, 'POST', '/productcheckstockpost',
    { ProductCheckStock: {}, ProductCheckStockDetails: [{ ProductID: goods, NewStockAmount: 1 }] }, -403],
  ['a seller may save a sale', seller, 'POST', '/salesorderinfo', order, 201],
  ['an accountant may not save a sale', accountant, 'POST', '/salesorderinfo', order, -403],
  ['an accountant may deliver a reservation', accountant, 'POST', '/salesorderinfo',
    { ...order, SalesOrder: { ...order.SalesOrder, ReserveOrderID: reservationID } }, 201],
  ['a seller may not edit a sale', seller, 'PUT', '/salesorderinfo', order, -403],
  ['a seller may not edit a purchase', seller, 'PUT', '/purchaseorder', { PurchaseOrder: { OrderID: 99 } }, -403],
  ['a seller may not delete a sale', seller, 'DELETE', '/salesorder', { SalesOrder: { OrderID: 99 } }, -403],
  ['a seller may not read the money movements of an account', seller, 'POST', '/settleaccountorders', { ID: cash }, -403],
  ['a seller may not transfer money between accounts', seller, 'POST', '/accounttransfer',
    { FromAccountID: cash, TargetAccountID: bank, Amount: 1 }, -403],
  ['a seller may not read the statement of a colleague\'s customer', seller, 'POST', '/customer/checkorder/statisandlist',
    { CustomerID: customer }, -403],
  ['a seller may not report a loss', seller, 'POST', '/scraporder', loss, -403],
  ['a seller may read a colleague\'s sale', seller, 'GET', '/salesorderinfo/1', undefined, 200],
  ['an employee who sees only their own sales may not read a colleague\'s sale', ownRecordsRole, 'GET', '/salesorderinfo/1', undefined, -403],
  ['a seller may not read the profit of a product', seller, 'GET', `/stat/profit/product/flow/${goods}/20240101/20991231`, undefined, -403],
  ['a storekeeper may not read the sales report', storekeeper, 'GET', '/stat/sales/20240101/20240131', undefined, -403],
  ['a storekeeper may not read which customers bought most', storekeeper, 'GET', '/stat/sales/customer/rank/202401/202401/1',
    undefined, -403],
  ['a storekeeper may not read in which sales a product was sold', storekeeper, 'POST', `/saleorderproductofdetailspagelist/${StoreID}`,
    { ProductID: goods }, -403],
  ['a storekeeper may not add a supplier', storekeeper, 'POST', '/supplier', { SupplierName: '瓷厂二部' }, -403],
  ['a storekeeper may not edit a warehouse', storekeeper, 'POST', '/warehouse',
    { WarehouseID: secondWarehouseID, WarehouseName: '货架' }, -403],
  ['a storekeeper may not switch off two-step stock', storekeeper, 'POST', '/store/configitem',
    { ConfigItem: 'StockInOut', ConfigItemValue: 0 }, -403],
  ['a storekeeper may not read customers', storekeeper, 'GET', '/customers', undefined, -403],
  ['a storekeeper may not top up a card', storekeeper, 'PUT', '/customer/member/recharge',
    { CustomerID: customer, PayType: cash, Pay: 1 }, -403],
  ['a storekeeper may report a loss', storekeeper, 'POST', '/scraporder', loss, 201],
  ['a seller may not add a free amount to a card without a payment', seller, 'PUT', '/customer/member/recharge',
    { CustomerID: customer, PayType: cash, Pay: 0, GrantMoney: 500 }, -1],
  ['a seller may top up a card', seller, 'PUT', '/customer/member/recharge',
    { CustomerID: customer, PayType: cash, Pay: 5 }, 204],
  ['a seller may not pay out a card balance', seller, 'PUT', '/customer/member/recharge',
    { CustomerID: customer, PayType: cash, Pay: -1 }, -403],
  ['an accountant may pay out a card balance', accountant, 'PUT', '/customer/member/recharge',
    { CustomerID: customer, PayType: cash, Pay: -1 }, 204],
  ['a storekeeper may not change the benefits of members', storekeeper, 'PUT', '/customer/member/setting', { DiscountLevel1: 1 }, -403],
  ['a seller may not cancel a transfer between warehouses', seller, 'PUT', '/stocktransfer/status/1', '', -403],
  ['an accountant may edit a receipt', accountant, 'PUT', '/collectionorder', { ...receiptFields, OrderID: receiptID }, 204],
  ['an accountant may not delete a receipt', accountant, 'DELETE', `/collectionorder/${receiptID}`, undefined, -403],
  ['an accountant may read profits', accountant, 'GET', '/stat/profit/20240101/20240131', undefined, 200],
] as const)('each role may do only what its rights allow: %s', async (_name, RoleID, method, path, body, ret) => {
  // A new employee for each row, so none of them made sale 1. That is why it counts as a
  // colleague's sale in the rows about reading it.
  const { api: own } = addEmployee(RoleID)
  expect((await own(method, path, body)).ret).toBe(ret)
})

test('a sale belongs to the employee who makes it, and only the owner and managers can give sales and customers to others', async () => {
  const [person, salesHead, master] = [addEmployee(seller), addEmployee(6), addEmployee(1)]
  // Merges the change last, so a test can replace single fields of the shared order, such as its
  // OrderID or OperatorID.
  const body = (change: object) => ({ ...order, SalesOrder: { ...order.SalesOrder, ...change } })
  // Names the owner as operator unless told otherwise, so each sale also tries to give itself to
  // someone else.
  const sell = async ({ api: as }: typeof person, change = {}) =>
    Number((await as('POST', '/salesorderinfo', body({ OperatorID: owner, ...change }))).Data)
  // Reads the table itself, since a reply of 201 or 204 doesn't tell whether the requested
  // operator was accepted.
  const findOperatorID = (OrderID: number) =>
    db.get<{ OperatorID: number }>('select OperatorID from salesorder where OrderID = ?', OrderID)?.OperatorID
  const sold = await sell(person)
  // Both employees asked for the owner. The seller's sale is still stored under the seller, and
  // only role 1 gets the operator it asked for.
  expect([findOperatorID(sold), findOperatorID(await sell(master))]).toEqual([person.UserID, owner])

  const assignSale = async ({ api: as }: typeof person) => {
    // Expects 204 for either role: a request to change the operator without the right is not
    // refused, the operator just stays as it was.
    expect((await as('PUT', '/salesorderinfo', body({ OrderID: sold, OperatorID: salesHead.UserID }))).ret).toBe(204)
    return findOperatorID(sold)
  }
  // Role 6 runs first and must leave the sale with the seller. Role 1 then sends the same body and
  // moves it to salesHead. In the other order the first result would prove nothing.
  expect([await assignSale(salesHead), await assignSale(master)]).toEqual([person.UserID, salesHead.UserID])

  // An employee who delivers a colleague's reservation makes the sale for this colleague.
  const ReserveOrderID = (await api('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID: customer },
    ReserveOrderProducts: [{ ProductID: goods, Amount: 1, TotalPrice: 1 }],
  })).Data
  // OperatorID 0 names nobody, so the operator has to come from the reservation, which was made
  // through the owner's api.
  expect(findOperatorID(await sell(person, { ReserveOrderID, OperatorID: 0 }))).toBe(owner)

  // The return of a sale belongs to the sale's operator, unless a manager chooses another one.
  const addReturn = async ({ api: as }: typeof person, OperatorID = 0) => {
    // Makes a new sale by the seller for each return, so the returns don't use up each other's
    // quantities.
    const { Data } = await as('POST', '/salesreturnorderinfo', body({ SalesOrderID: await sell(person), OperatorID }))
    return db.get<{ OperatorID: number }>('select OperatorID from salesreturnorder where OrderID = ?', Number(Data))?.OperatorID
  }
  const colleague = addEmployee(seller)
  // The colleague can't take over the return even by naming themselves. Role 1 gets the seller as
  // well when it names nobody, and the owner when it names the owner.
  expect(
    [await addReturn(colleague), await addReturn(colleague, colleague.UserID), await addReturn(master), await addReturn(master, owner)],
  )
    .toEqual([person.UserID, person.UserID, person.UserID, owner])

  // Only the employee who looks after the customer may read the statement.
  const fetchStatement = () => salesHead.api('POST', '/customer/checkorder/statisandlist', { CustomerID: customer })
  const changedCustomer = { CustomerID: customer, OperatorID: salesHead.UserID, Before: { OperatorID: 0 } }
  // The edit by salesHead gets 204, but the statement is still refused, which shows that the
  // customer was not handed over.
  expect([(await salesHead.api('PUT', '/customer', changedCustomer)).ret, (await fetchStatement()).ret]).toEqual([204, -403])
  // The same body sent by the owner does hand the customer over, and the same statement request
  // now gets 200.
  expect([(await api('PUT', '/customer', changedCustomer)).ret, (await fetchStatement()).ret]).toEqual([204, 200])
})

test('a customer can be assigned only to employees of the store, but keeps an employee who has left', async () => {
  // Exists as a user, but is never added to this store.
  const stranger = addUser(db, { UserName: '外人', Mobile: '13900000077' })
  const formerEmployee = addEmployee(seller)
  // Before carries the operator that the customer had until now, with 0 for none.
  const assignCustomer = async (OperatorID: number, Before = 0) =>
    (await api('PUT', '/customer', { CustomerID: customer, OperatorID, Before: { OperatorID: Before } })).ret
  // The stranger is refused both for an existing customer and for a new one. The seller is
  // accepted because they still belong to the store here.
  expect([await assignCustomer(stranger), (await api('POST', '/customer', { Name: '阿猫', OperatorID: stranger })).ret, await assignCustomer(formerEmployee.UserID)])
    .toEqual([-1, -1, 204])
  // Removes only the membership in the store. The user and the customer's OperatorID stay, which
  // is the state the next checks need.
  db.run('delete from storeuser where UserID = ?', formerEmployee.UserID)
  const named = { CustomerID: customer, Name: '老客户', OperatorID: formerEmployee.UserID }
  // The order is essential. Saving the name with the former employee still set gets 204, and so
  // does clearing the operator. After that the same ID would be a new assignment, so it gets -1.
  expect([(await api('PUT', '/customer', named)).ret, await assignCustomer(0, formerEmployee.UserID), await assignCustomer(formerEmployee.UserID)]).toEqual([204, 204, -1])
})

test('employees see their colleagues\' names, but not their phone numbers', async () => {
  const { api: own } = addEmployee(seller)
  // Without Data this gives undefined, not false, so a refused request can't pass for hidden
  // numbers.
  const showsMobileNumbers = async (as: typeof api) => (await as<StoreUser[]>('GET', '/storeuser/info/list')).Data?.some(({ Mobile }) => Mobile)
  expect([await showsMobileNumbers(api), await showsMobileNumbers(own)]).toEqual([true, false])
})

test('a seller can save their own return unchanged, as printing does, but can\'t change it', async () => {
  const { api: own } = addEmployee(seller, '小赵')
  const OrderID = (await own('POST', '/salesreturnorderinfo', order)).Data
  const { Data: saved } = await own<SalesOrderInfo>('GET', `/salesreturnorderinfo/${OrderID}`)
  // Sends the whole return back as it was read, with the change laid over its SalesOrder. An empty
  // change is therefore a true round trip.
  const save = async (change: object) =>
    (await own('PUT', '/salesreturnorderinfo', { ...saved, SalesOrder: { ...saved?.SalesOrder, ...change } })).ret
  // The return was saved with a total of 1, so 2 is a real change and needs a right that the
  // seller lacks, while the unchanged copy is accepted.
  expect([await save({}), await save({ TotalPriceFinal: 2 })]).toEqual([204, -403])
})

test('costs and profits of products are sent only to people who may see them', async () => {
  // Matches these fields only when the value starts with neither 0 nor the n of null, so hidden
  // costs may be sent as 0 or null. A cost of 4 matches, but 0.5 would not, so the test data needs
  // costs of at least 1.
  const costPattern = /"(UnitCost|PurchaseCost|Cost|Profit|TotalCost|TotalProfit)":[^0n]/
  const day = '20240101/20991231'
  // Uses sold, which is declared further down. This works because the function is first called
  // after that sale has been made.
  const readReplies = (as: typeof api) => Promise.all([
    as('GET', '/products'),
    as('GET', `/product/${goods}`),
    as('POST', '/product/list/page/v2', { ProductTypeID: -1, ProductStatus: -1 }),
    as('POST', '/ProductPrice', String(goods)),
    as('GET', '/storesetting'),
    as('POST', '/salesorder/statis/list/check', {}),
    as('GET', `/salesorderinfo/${sold}`),
    as('GET', `/stat/profit/customer/detail/${day}`),
    as('POST', '/stat/product/sales/orderbypage', { ProductTypeID: -1 }),
  ])
  const { api: own } = addEmployee(seller, '小王')
  const sold = (await own('POST', '/salesorderinfo', order)).Data
  // The seller learns that a price is too low, but not the cost.
  await api('PUT', '/product', { ProductID: goods, ProductName: '茶杯', PurchaseCost: 4, Before: { PurchaseCost: 0 } })
  // The cost is 4, so 3.9 is below it and gives 1. A price equal to the cost is not below it and
  // gives 0.
  const isBelowCost = async (Price: number) => (await own('POST', '/product/belowcost', [{ ProductID: goods, Price }])).Data
  expect([await isBelowCost(3.9), await isBelowCost(4)]).toEqual([1, 0])
  // Of the prices 4, 3.9 and 5 only the one at index 1 is below the cost of 4.
  expect((await own('POST', '/product/belowcost/reserved', [4, 3.9, 5].map(Price => ({ ProductID: goods, Price })))).Data).toEqual([1])
  const shown = await readReplies(own)
  // Checked first, because a refused reply has no costs in it and would pass the next check for
  // the wrong reason.
  expect(shown.map(({ ret }) => ret)).toEqual(shown.map(() => 200))
  expect(shown.filter(reply => costPattern.test(JSON.stringify(reply)))).toEqual([])
  // The owner's replies must all contain a cost. This proves that the pattern finds something in
  // every reply, so its silence on the seller's replies means that costs were removed.
  expect((await readReplies(api)).filter(reply => costPattern.test(JSON.stringify(reply)))).toHaveLength(shown.length)
})

test('a storekeeper can read suppliers, but not what the store owes them', async () => {
  const { api: own } = addEmployee(storekeeper, '老仓')
  await api('POST', '/supplier', { SupplierName: '瓷厂', Payables: 50 })
  // Gives undefined if the supplier is not in the list, so the 0 expected below proves that the
  // storekeeper sees the supplier with the debt blanked out.
  const fetchDebt = async (as: typeof api) => (await as<Supplier[]>('GET', '/suppliers')).Data
    ?.find(({ SupplierName }) => SupplierName === '瓷厂')
    ?.Payables
  expect([await fetchDebt(api), await fetchDebt(own)]).toEqual([50, 0])
})

test('a storekeeper sees how many products are missing or lost, but not what they are worth', async () => {
  const { api: own } = addEmployee(storekeeper, '小张')
  // The storekeeper saves the stock check themselves, so having made the record doesn't entitle
  // them to see its value.
  const { Data: check } = await own('POST', '/productcheckstockpost', {
    ProductCheckStock: {},
    ProductCheckStockDetails: [{ ProductID: goods, NewStockAmount: 1 }],
  })
  const readStockReplies = (as: typeof api) => Promise.all([
    as('POST', '/productcheckstockpagelist', {}),
    as('GET', `/productcheckstockdetailsbyorderid/${check}`),
    as('POST', '/scraporder/list', { Start: '20240101', End: '20991231' }),
  ])
  // Only a value that starts with 0 counts as hidden here. Unlike costPattern above, this one
  // would also match null.
  const moneyPattern = /"(CostPrice|TotalProfitAndLossMoney|LossMoney|Sum)":[^0]/
  // Pairs the code with the result of the pattern, so a refused request can't pass as a reply
  // without money.
  expect(
    (await readStockReplies(own)).map(reply => [reply.ret, moneyPattern.test(JSON.stringify(reply))]),
  ).toEqual([[200, false], [200, false], [200, false]])
  // The counterpart for the owner: each of the three replies must show an amount, or the check
  // above would have had nothing to hide.
  expect((await readStockReplies(api)).every(reply => moneyPattern.test(JSON.stringify(reply)))).toBe(true)
})
