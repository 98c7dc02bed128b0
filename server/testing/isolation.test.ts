/*
 * Checks that stores are kept apart. Before the tests run, each table with a `StoreID`, except
 * those for staff and sessions, is filled with one record of another store that carries a secret
 * text. The first test calls the routes as outsiders, looks for that text in the replies and
 * compares the records before and after. The second one works in a store of its own and saves
 * documents that name records of another store.
 */
import { expect, test } from 'vitest'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { domains } from '#server/serving/domains.ts'
import { createStore } from '#server/stores/createStore.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'
import { startTestStore } from '#server/testing/testStore.ts'

/**
 * Stands in nearly all text columns of the other store's records, so a reply that contains it has
 * shown one of them.
 */
const secret = '别家机密'
const id = 7001
/**
 * Records hold this day with dashes and paths without them, as 20240505, so a period in a path
 * covers the records.
 */
const day = '2024-05-05'

const { db, call, StoreID: otherStoreID, owner } = startTestStore()

const columnsOf = (table: string) =>
  db.all<{ name: string, type: string, pk: number }>('select name, type, pk from pragma_table_info(?)', table)

/**
 * Read from the schema, so a new table with a `StoreID` is tested without a change here. Tables
 * that signing in depends on are left out, because the rows of all the others are deleted below.
 */
const tables = db.all<{ name: string }>(`
  select name from sqlite_master where type = 'table' and name not in ('store', 'storeuser', 'session')`)
  .map(({ name }) => name).filter(table => columnsOf(table).some(({ name }) => name === 'StoreID'))

/** Anybody with the link to an offer or a promotion may read it. So these records get an id that no request here names. */
const tablesReadableByLink = ['generalize', 'generalizeoffer']

/**
 * A value for a column of the other store's records. Each table gets one record, and all have the same id, so they refer to
 * one another.
 */
const valueOf = ({ name, type }: { name: string, type: string }, table: string) => {
  // `StoreID` has to be handled before the rule for names ending in ID, which would give it 7001.
  // With that rule a `CustomerID` becomes 7001, while other numbers become 1.
  if (name === 'ID' && tablesReadableByLink.includes(table)) return 7002
  if (name === 'StoreID') return otherStoreID
  if (type.toLowerCase() === 'text') return /Date|Created|Time/.test(name) ? `${day}T10:00:00` : name === 'Account' ? 'stock' : secret
  return /ID$|No$/.test(name) ? id : 1
}
// The records refer to one another and are written in no particular order, so foreign keys would
// refuse some of them.
db.exec('pragma foreign_keys = off')
for (const table of tables) db.run(`delete from "${table}"`)
for (const table of tables) db.insert(table, Object.fromEntries(columnsOf(table).map(column => [column.name, valueOf(column, table)])))

/**
 * Reads only the other store's rows, so what the stranger adds to their own store doesn't count as
 * a change.
 */
const readRecords = () => Object.fromEntries(tables.map(table => [table, db.all(`select * from "${table}" where StoreID = ?`, otherStoreID)]))

/** Everything that a request can name, with the id of the other store's records. */
const requestFields = {
  ...Object.fromEntries(tables
    .flatMap(columnsOf)
    .filter(({ name }) => /ID$/.test(name) && name !== 'StoreID')
    .map(({ name }) => [name, id])),
  ID: id, StoreID: otherStoreID, Page: 1, PageSize: 100, StartDate: 0, EndDate: 0, Start: 0, End: 0, Name: '新名', Mobile: '13900000009',
}
/**
 * The first body names every record it can, the second names none, so that a list without filters
 * is tried too, and the third is a text where an object is expected.
 */
const bodies = [requestFields, { Page: 1, PageSize: 100 }, `'${id}'`]

const routes = domains.flatMap(domain => domain.routes).filter(({ takesFile }) => !takesFile)
/**
 * Turns a path like `/a/:start/:customer` into `/a/20240505/7001`. A parameter named `express`
 * gets the secret text itself, encoded for use in a URL.
 */
const fillPath = (path: string) => path.replace(/:(\w+)/g, (_all, name: string) => {
  if (/start|end|date/i.test(name)) return day.replaceAll('-', '')
  if (name === 'express') return encodeURIComponent(secret)
  return String(name === 'store' ? otherStoreID : id)
})

test('no endpoint shows or changes a store\'s records for people who don\'t work there, or no longer do', async () => {
  const stranger = addUser(db, { UserName: '外人', Mobile: '13900000008' })
  const StoreID = createStore(db, stranger, { ShopName: '别的店' })
  // The former employee's phone still has its old session.
  const former = addUser(db, { UserName: '老员工' })
  db.insert('storeuser', { StoreID: otherStoreID, UserID: former, RoleID: 1, IsValid: 0, Created: '' })
  // The third user has a session for the store but no row in `storeuser`.
  const outsiders: [UserID: number, StoreID: number][] = [[stranger, StoreID], [former, otherStoreID], [addUser(db, { UserName: '已删除' }), otherStoreID]]
  const before = readRecords()
  const failedRoutes: string[] = []
  const leakingRoutes: string[] = []
  const routesSeenByOwner: string[] = []
  for (const { method, path } of routes) {
    for (const body of method === 'GET' ? [undefined] : bodies) {
      // A route that fails with 500 shows no secret and would pass unnoticed, so such routes are
      // collected and expected to be none at the end.
      const repliesWithSecret = async (token: string) => {
        const reply = await call(token, method, fillPath(path), body)
        if (reply.ret === 500) failedRoutes.push(`${method} ${path}`)
        return JSON.stringify(reply).includes(secret)
      }
      // Each request gets a new session, so it doesn't depend on what an earlier request did to
      // the last one.
      for (const outsider of outsiders) if (await repliesWithSecret(openSession(db, ...outsider))) leakingRoutes.push(`${method} ${path}`)
      // The owner only reads, since other methods could change the very records that are compared
      // below.
      if (method === 'GET' && await repliesWithSecret(openSession(db, owner, otherStoreID))) routesSeenByOwner.push(path)
    }
  }
  expect(leakingRoutes).toEqual([])
  expect(readRecords()).toEqual(before)
  // Proves that these endpoints find the records at all, if their owner asks.
  expect(routesSeenByOwner).toEqual(expect.arrayContaining(['/products', '/customers', '/suppliers', '/units', '/warehouses', '/settleaccounts']))
  expect(failedRoutes).toEqual([])
})

test('a document that names a customer, product, account or employee of another store is refused', async () => {
  const { api, db, signIn, owner, customer, supplier, goods, cash } = await startFilledTestStore()
  const newcomer = addUser(db, { UserName: '赵老板' })
  const callAsNewcomer = signIn(newcomer, createStore(db, newcomer, { ShopName: '街角茶馆' }))
  const findFirstID = async (as: typeof api, path: string, key: string) => (await as<Record<string, number>[]>('GET', path)).Data?.[0]?.[key]
  // The newcomer's own account and product make the basic document valid.
  const SettleAccountID = await findFirstID(callAsNewcomer, '/settleaccounts', 'SettleAccountID')
  const ProductID = (await callAsNewcomer('POST', '/product', { ProductName: '茶杯', Amount: 9 })).Data

  const amounts = { TotalPriceFinal: 5, Pay: 5, SettleAccountID }
  const lines = (line: object) => [{ ProductID, Amount: 1, TotalPriceFinal: 5, ...line }]
  // Fields in `named` replace those in `amounts`, so a case can swap the newcomer's account for a
  // foreign one.
  const sale = (named: object, line = {}) =>
    callAsNewcomer('POST', '/salesorderinfo', { SalesOrder: { ...amounts, ...named }, SaleOrderProducts: lines(line) })
  const purchase = (named: object) =>
    callAsNewcomer('POST', '/purchaseorder', { PurchaseOrder: { ...amounts, ...named }, PurchaseOrderProducts: lines({}) })
  const income = (named: object) => callAsNewcomer('POST', '/otherincome', { ...amounts, ...named })
  // Without foreign records all three documents are accepted, so each refusal below comes from the
  // one record it names.
  for (const save of [sale, purchase, income]) expect(await save({})).toMatchObject({ ret: 201 })

  // Each of the eight documents names a single record of the other store, so no refusal can hide
  // that another check is missing.
  expect(await Promise.all([
    sale({ CustomerID: customer }),
    sale({ SettleAccountID: cash }),
    sale({ OperatorID: owner }),
    sale({ WarehouseID: await findFirstID(api, '/warehouses', 'WarehouseID') }),
    sale({}, { ProductID: goods }),
    purchase({ SupplierID: supplier }),
    income({ IncomeTypeID: await findFirstID(api, '/incometypes', 'IncomeTypeID') }),
    income({ Counterparty: 1, CounterpartyID: customer }),
  ])).toEqual(Array(8).fill(expect.objectContaining({ ret: -1 })))
})
