/*
 * Sends a generated request to the routes that may change something and records which kinds of
 * account each one moved. The bodies are built from the routes' own schemas, so a new route is
 * tried without an entry here, and one that lets a storekeeper move more than expected fails the
 * test. The documents are entered first, so that requests naming record 1 have something to work
 * on. All runs share one database, and what one request changes stays for the next.
 */
import { expect, test } from 'vitest'
import { z } from 'zod'
import { addUser } from '#server/accounts/users.ts'
import { domains } from '#server/domains.ts'
import { openTestBooks } from '#server/ledger/testing.ts'
import { joinStore } from '#server/stores/staff.ts'

const { db, StoreID, signIn, api, owner, customer, supplier, goods, service, cash, bank } = await openTestBooks()
/**
 * A second warehouse, so that a transfer has somewhere to go.
 */
const shelf = Number((await api('POST', '/warehouse', { WarehouseName: '货架', Status: 1 })).Data)

const line = { ProductID: goods, Amount: 9, Price: 10, TotalPrice: 90, TotalPriceFinal: 90 }
/**
 * Pays 80 of 90, so that a document involves both the cash account and a remaining debt of 10.
 */
const paid = { TotalPriceFinal: 90, Pay: 80, SettleAccountID: cash }
const documents: [path: string, body: object][] = [
  ['/salesorderinfo', { SalesOrder: { CustomerID: customer, ...paid }, SaleOrderProducts: [line] }],
  ['/salesreturnorderinfo', { SalesOrder: { CustomerID: customer, ...paid }, SaleOrderProducts: [line] }],
  ['/purchaseorder', { PurchaseOrder: { SupplierID: supplier, ...paid }, PurchaseOrderProducts: [line] }],
  ['/purchasereturnorder', { PurchaseOrder: { SupplierID: supplier, ...paid }, PurchaseOrderProducts: [line] }],
  ['/sales/reserveorder', { ReserveOrder: { CustomerID: customer, EarnestMoney: 5, SettleAccountID: cash }, ReserveOrderProducts: [line] }],
  ['/collectionorder', { CustomerID: customer, Pay: 3, SettleAccountID: cash }],
  ['/paymentorder', { SupplierID: supplier, Pay: 3, SettleAccountID: cash }],
  ['/otherincome', { Pay: 300, SettleAccountID: cash }],
  ['/otherexpenditure', { Pay: 3, SettleAccountID: cash }],
  ['/expressorder', { OrderID: 1, ExpressID: 'SF1', Pay: 3, SettleAccountID: cash }],
]
for (const [path, body] of documents) await api('POST', path, body)

/** What the fields of a request name; all others are amounts. */
const named: Record<string, unknown> = {
  CustomerID: customer, SupplierID: supplier, ProductID: goods, ParentProductID: goods, ChildProductID: service, SettleAccountID: cash, PayType: cash, PayeeAccountTypeID: cash,
  ExpensesInvoiceTypeID: 1, ClerkID: owner, Status: 1, ID: 1,
  FromAccountID: cash, TargetAccountID: bank, OrderID: 1, ROrderID: 1, Source: 'XSD', OutWarehouseID: 0, InWarehouseID: shelf, StoreID, Before: undefined,
  IsUpdate: 1, IsZeroStock: 0, RequestID: '', Mobile: '13900000001', AccountTypeID: 1, PointTransPrice: undefined, SalesOtherIncomeExpend: undefined,
}

/** A request as its schema asks for it, with one amount everywhere. */
const filled = (schema: z.ZodType | undefined, amount: number, name = '', place = 0): unknown => {
  if (schema instanceof z.ZodObject) return Object.fromEntries(Object.entries(schema.shape).map(([key, of]) => [key, of instanceof z.ZodType ? filled(of, amount, key, place) : undefined]))
  // Two entries, whose index becomes `place`: the first gets `Type` 0 and the product `goods`, the
  // second `Type` 1 and `service`. One request thus covers both types.
  if (schema instanceof z.ZodArray) return [0, 1].map(index => schema.element instanceof z.ZodType ? filled(schema.element, amount, name, index) : undefined)
  if (name === 'Type') return place
  // Must come before the lookup in `named`, which would give `goods` to both entries.
  if (name === 'ProductID' && place) return service
  if (name in named) return named[name]
  // Leaves out fields whose names suggest something other than an amount: `OrderDate` is omitted,
  // while `Pay` gets the amount.
  return /IDs?$|Date|Version|Desc|Img|Pic|Url|List$/.test(name) ? undefined : amount
}

const routes = domains.flatMap(domain => domain.routes).filter(({ method, path, waits }) => method !== 'GET' && !waits && !/^\/(user|store|openapi)\b/.test(path))

/**
 * Gives one string per kind of account, with item, place and units of each row, such as `3 0
 * 90000`. The rows are sorted and zeros left out, so equal balances give equal strings, whether an
 * empty row exists or not.
 */
const balances = () => Object.fromEntries(db.all<{ Account: string, Sum: string }>(`
  select Account, group_concat(ItemID || ' ' || PlaceID || ' ' || Units) as Sum from (select * from balance where StoreID = ? and Units <> 0 order by ItemID, PlaceID) group by Account`, StoreID)
  .map(({ Account, Sum }) => [Account, Sum]))

/** Which addresses moved what. */
const movers = async (as: typeof api, amount: number) => {
  const moved: Record<string, string> = {}
  for (const { method, path, body } of routes) {
    const before = balances()
    // Puts 1 for each parameter, so `/expenses/invoice/:claim` becomes `/expenses/invoice/1`. The
    // reply isn't examined: a refused request simply counts as one that moved nothing.
    await as(method, path.replace(/:\w+/g, '1'), filled(body, amount))
    const after = balances()
    // Takes the kinds from both sides, since a kind is missing wherever all its balances are zero.
    const changed = [...new Set([...Object.keys(before), ...Object.keys(after)])].filter(account => before[account] !== after[account])
    if (changed.length) moved[`${method} ${path}`] = changed.sort().join()
  }
  return moved
}

test('a storekeeper moves goods, and no money but the fees of what he moves and what claims pay back', async () => {
  const keeper = addUser(db, { UserName: '老周' })
  joinStore(db, StoreID, keeper, 5, new Date())
  const as = signIn(keeper, StoreID)
  // Negative and huge amounts must move nothing on any route, not even stock. These runs come
  // before the one with 1, which does change balances.
  expect(await movers(as, -50_000)).toEqual({})
  expect(await movers(as, 1e10)).toEqual({})
  expect(await movers(as, 1)).toEqual({
    'POST /product': 'stock',
    'POST /productcheckstockpost': 'stock',
    'DELETE /productcheckstockdel/:document': 'stock',
    'POST /scraporder': 'stock',
    'POST /stocktransfer': 'account,stock',
    'POST /productassemble': 'account,stock',
    'DELETE /productassemblelog/:assemble': 'account,stock',
    'POST /expenses/invoice': 'account',
    'DELETE /expenses/invoice/:claim': 'account',
  })
  // The requests are such as move whatever there is: the owner's do.
  const moved = await movers(api, 1)
  expect([...new Set(Object.values(moved).flatMap(accounts => accounts.split(',')))].sort()).toEqual(['account', 'card', 'customer', 'points', 'stock', 'supplier'])
  // Guards the storekeeper's short list: if the generated bodies no longer fitted the routes, few
  // requests would move anything, and that list would say little about his rights.
  expect(Object.keys(moved).length).toBeGreaterThan(30)
})
