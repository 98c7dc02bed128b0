/*
 * Checks, by sending requests built from the routes' own schemas, that money and stock move only
 * for employees with the right to move them. While the module loads, it fills one store with
 * documents and sets up a supplier's store linked to it. Each test then sends requests and
 * compares the rows of the movement table before and after, so a route counts by its effect and
 * not by its reply code. The tests share this store and one changeable role, so they run on
 * whatever earlier requests have left behind.
 */
import { expect, test, vi } from 'vitest'
import { z } from 'zod'
import type { SettleAccount } from '#model/finance.ts'
import { Right } from '#model/rights.ts'
import { addUser } from '#server/accounts/users.ts'
import { domains } from '#server/serving/domains.ts'
import { createStore } from '#server/stores/createStore.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'
import { rightByMoneyEndpoint, type RequiredRight } from '#server/testing/rightByMoneyEndpoint.ts'

/** A role with all rights except `missingRight`. */
const testedRole = vi.hoisted(() => ({ RoleID: 99, missingRight: [] as RequiredRight }))
// Vitest moves this call above the imports, so the factory can only use a variable that comes from
// vi.hoisted, as testedRole does.
vi.mock(import('#server/requests/roles.ts'), async original => {
  const roles = await original()
  return {
    ...roles,
    // The list is built anew at each call, so a test can change missingRight after the employee
    // was added. The flat() lets missingRight be one right or a list, and an empty list removes
    // nothing. The right ownReservations is left out in either case.
    rightsOfRole: RoleID => RoleID === testedRole.RoleID
      ? Object.values(Right).filter(right => right !== Right.ownReservations && ![testedRole.missingRight].flat().includes(right))
      : roles.rightsOfRole(RoleID),
  }
})

const { db, StoreID, signIn, api, owner, customer, supplier, goods, service, cash, bank, addEmployee } = await startFilledTestStore()
const secondWarehouseID = Number((await api('POST', '/warehouse', { WarehouseName: '货架', Status: 1 })).Data)

/**
 * The total is 9 × 10 = 90. The payment below covers 80 of it, so 10 stays open on documents that
 * use both.
 */
const line = { ProductID: goods, Amount: 9, Price: 10, TotalPrice: 90, TotalPriceFinal: 90 }
const payment = { TotalPriceFinal: 90, Pay: 80, SettleAccountID: cash }
/**
 * The order matters: the freight fee is posted before the purchase that names it as
 * PurchaseExpressFeeID 1, and the sale before the parcel that names OrderID 1.
 */
const documents: [path: string, body: object][] = [
  ['/salesorderinfo', { SalesOrder: { CustomerID: customer, ...payment }, SaleOrderProducts: [line] }],
  ['/salesreturnorderinfo', { SalesOrder: { CustomerID: customer, ...payment }, SaleOrderProducts: [line] }],
  ['/purchaseexpressfeepost', { SupplierID: supplier, Pay: 3, SettleAccountID: cash }],
  ['/purchaseorder', { PurchaseOrder: { SupplierID: supplier, PurchaseExpressFeeID: 1, ...payment }, PurchaseOrderProducts: [line] }],
  ['/purchasereturnorder', { PurchaseOrder: { SupplierID: supplier, ...payment }, PurchaseOrderProducts: [line] }],
  ['/sales/reserveorder', { ReserveOrder: { CustomerID: customer, EarnestMoney: 5, SettleAccountID: cash }, ReserveOrderProducts: [line] }],
  ['/collectionorder', { CustomerID: customer, Pay: 3, SettleAccountID: cash }],
  ['/paymentorder', { SupplierID: supplier, Pay: 3, SettleAccountID: cash }],
  ['/otherincome', { Pay: 300, SettleAccountID: cash }],
  ['/otherexpenditure', { Pay: 3, SettleAccountID: cash }],
  ['/expressorder', { OrderID: 1, ExpressID: 'SF1', Pay: 3, SettleAccountID: cash }],
  ['/expenses/invoice', { ExpensesInvoiceTypeID: 1, ClerkID: owner, Price: 3, PayeeAccountTypeID: cash, Status: 1 }],
]
for (const [path, body] of documents) await api('POST', path, body)
/**
 * Routes with an :account parameter get this account, so deleting or changing it leaves the cash
 * account for the other requests.
 */
const spareAccountID = Number((await api('POST', '/settleaccount', { SettleAccountName: '备用', AccountTypeID: 2, Balance: 5 })).Data)

/**
 * The owner of a supplier that has a store of its own. In that store the test store is a customer, and has reserved products
 * with a deposit.
 */
const supplierOwnerID = addUser(db, { UserName: '赵老板', Mobile: '13900000008' })
const supplierStoreID = createStore(db, supplierOwnerID, { ShopName: '街角茶馆' })
const callAsSupplier = signIn(supplierOwnerID, supplierStoreID)
await api('POST', '/supplier', { SupplierName: '街角茶馆', Mobile: '13900000008' })
/**
 * CustomerStoreID is what ties this customer to the test store.
 */
const customerID = (await callAsSupplier('POST', '/customer', { Name: '晨光百货', CustomerStoreID: StoreID })).Data
const tea = (await callAsSupplier('POST', '/product', { ProductName: '茶杯' })).Data
await callAsSupplier('POST', '/sales/reserveorder', {
  ReserveOrder: {
    CustomerID: customerID, EarnestMoney: 5,
    SettleAccountID: (await callAsSupplier<SettleAccount[]>('GET', '/settleaccounts')).Data?.[0]?.SettleAccountID,
  },
  ReserveOrderProducts: [{ ProductID: tea, Amount: 9, TotalPrice: 90 }],
})

/** Values for fields that name something, such as a customer. All other fields get the amount. */
const fixedValues: Record<string, unknown> = {
  CustomerID: customer, SupplierID: supplier, ProductID: goods, ParentProductID: goods, ChildProductID: service,
  SettleAccountID: cash, PayType: cash, PayeeAccountTypeID: cash, ExpensesInvoiceTypeID: 1, ClerkID: owner, Status: 1, ID: 1,
  FromAccountID: cash, TargetAccountID: bank, OrderID: 1, ROrderID: 1, Source: 'XSD', OutWarehouseID: 0, InWarehouseID: secondWarehouseID,
  StoreID: supplierStoreID, Before: { Balance: 0, Pay: 0 }, PurchaseExpressFeeID: 1, PointPay: 0, IsUpdate: 1, IsZeroStock: 0,
  RequestID: '', Mobile: '13900000001', AccountTypeID: 1, PointTransPrice: undefined, SalesOtherIncomeExpend: undefined,
}

/** Builds a request's body from its schema, with the same amount in each field for money or quantities. */
const fillSchema = (schema: z.ZodType | undefined, amount: number, name = '', place = 0): unknown => {
  // Passes each key down as the name, since the name decides a plain field's value. The place goes
  // down too, so fields know which row of a list they are in.
  if (schema instanceof z.ZodObject) {
    return Object.fromEntries(Object.entries(schema.shape).map(([key, of]) =>
      [key, of instanceof z.ZodType ? fillSchema(of, amount, key, place) : undefined]))
  }
  // Two rows, so that one request covers both variants: row 0 gets Type 0 and the goods, row 1
  // gets Type 1 and the service.
  if (schema instanceof z.ZodArray) {
    return [0, 1].map(index => schema.element instanceof z.ZodType ? fillSchema(schema.element, amount, name, index) : undefined)
  }
  if (name === 'Type') return place
  if (name === 'NewStockAmount') return 50 * amount
  // Must come before the lookup in fixedValues, which also has a ProductID and would give both
  // rows the goods.
  if (name === 'ProductID' && place) return service
  // Tests for the key and not the value, so entries of 0, '' or undefined are used as they are and
  // don't fall through to the amount.
  if (name in fixedValues) return fixedValues[name]
  return /IDs?$|Date|Version|Desc|Img|Pic|Url|List$/.test(name) ? undefined : amount
}

/** In this order records are created first, then changed, then deleted. */
const routes = (['POST', 'PUT', 'DELETE'] as const).flatMap(kind => domains.flatMap(domain => domain.routes)
  .filter(({ method, path, isAsync }) => method === kind && !isAsync && !/^\/(user|store|openapi)\b/.test(path)))

/**
 * Joins the rows of each account into one text instead of adding up their units. Moving 5 pieces
 * from one place to another leaves the sum equal, but changes the text. Rows with 0 units are
 * skipped, so a document that moves nothing doesn't count as a change.
 */
const readMovements = () => Object.fromEntries(db.all<{ Account: string, Sum: string }>(`
  select Account, group_concat(concat_ws(' ', Kind, OrderID, ItemID, PlaceID, Units)) as Sum
  from (select * from movement where StoreID = ? and Units <> 0) group by Account`, StoreID)
  .map(({ Account, Sum }) => [Account, Sum]))

/** Sends the request, and returns which kinds of accounts, such as stock or money, it has changed. */
const sendAndFindChanges = async (as: typeof api, { method, path, body }: typeof routes[number], amount: number) => {
  const before = readMovements()
  // A PUT sends twice the amount, so with amount 1 it sends 2 where the POST sent 1. With equal
  // amounts an edit could succeed without changing any movement.
  await as(
    method,
    path.replace(/:(\w+)/g, (_, name) => name === 'account' ? `${spareAccountID}` : '1'),
    fillSchema(body, method === 'PUT' ? 2 * amount : amount),
  )
  const after = readMovements()
  // Takes the accounts from both readings, so one that gets its first row or loses its last one is
  // found too.
  return [...new Set([...Object.keys(before), ...Object.keys(after)])].filter(account => before[account] !== after[account])
}

test('every endpoint that moves money refuses callers without its right', async () => {
  const { api: as } = addEmployee(testedRole.RoleID, '小何')
  const movingRoutes: string[] = []
  const unguardedRoutes: string[] = []
  for (const route of routes) {
    const address = `${route.method} ${route.path}`
    testedRole.missingRight = rightByMoneyEndpoint[address] ?? []
    // The employee without the right goes first. Once the owner has deleted a record, a request
    // without effect would no longer prove that the right was checked.
    if (address in rightByMoneyEndpoint && (await sendAndFindChanges(as, route, 1)).includes('account')) unguardedRoutes.push(address)
    // The owner sends the request for unlisted routes too, which is how a new endpoint that moves
    // money is noticed. These calls also create the records that later PUT and DELETE routes work
    // on.
    if ((await sendAndFindChanges(api, route, 1)).includes('account')) movingRoutes.push(address)
  }
  expect(unguardedRoutes).toEqual([])
  // The comparison includes the order, so the table's lines must follow the order of routes: POST,
  // then PUT, then DELETE.
  expect(movingRoutes, 'endpoints that move money need a line in rightByMoneyEndpoint.ts').toEqual(Object.keys(rightByMoneyEndpoint))
})

test('an employee who sees only their own customers can\'t read or refund the card balances of other customers', async () => {
  testedRole.missingRight = Right.seeAllCustomers
  const { UserID: person, api: as } = addEmployee(testedRole.RoleID, '小郑')
  await api('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: 9 })
  // Returns the code instead of the amount when the request is refused, so -403 can't be confused
  // with the 0 that a permitted request for ID 0 gives.
  const fetchLog = async (ID: number) => {
    const { ret, Amount } = await as('POST', '/customer/member/logs', { ID, Name: 'all', Page: 1, PageSize: 20 })
    return ret === 200 ? Amount : ret
  }
  const refund = async () => (await as('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: -1 })).ret
  expect([await refund(), await fetchLog(customer), await fetchLog(0)]).toEqual([-403, -403, 0])
  // Makes the employee the customer's operator directly in the database. The same refund then gets
  // 204 instead of -403.
  db.update('customer', { OperatorID: person }, { CustomerID: customer })
  expect([await refund(), await fetchLog(0)]).toEqual([204, expect.any(Number)])
})

test('a storekeeper can change stock, but no money, debts, card balances or points', async () => {
  const { api: as } = addEmployee(5, '老周')
  // The negative and the huge amount must change nothing at all, not even stock. Only the plain
  // amount of 1 may, and it runs last, on stock the others should have left alone.
  for (const amount of [-50_000, 1e10, 1]) {
    const accounts = new Set<string>()
    for (const route of routes) for (const account of await sendAndFindChanges(as, route, amount)) accounts.add(account)
    expect([...accounts]).toEqual(amount === 1 ? ['stock'] : [])
  }
})
