import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { findHolderEvidence } from '#server/accounts/knownPhones.ts'
import { openDb, type Db } from '#server/data/db.ts'
import { addNotices } from '#server/seed/notices.ts'
import { upgradeDatabase } from '#server/serving/upgrade.ts'

const tablesOf = (db: Db) => db
  .all<{ name: string }>("select name from sqlite_master where type = 'table' and name not like 'sqlite_%' order by name")
  .map(({ name }) => name)
const columnsOf = (db: Db, table: string) => db
  .all<{ name: string, type: string }>('select name, type from pragma_table_info(?) order by name', table)
  .map(({ name, type }) => `${name} ${type}`)
const schemaOf = (db: Db) => tablesOf(db).map(table => [table, columnsOf(db, table)])

test('the upgrade of the oldest database keeps all records, and adds every table and column that a new one has', () => {
  const old = openDb(':memory:')
  old.exec(readFileSync(new URL('oldestSchema.sql', import.meta.url), 'utf8'))
  const tables = tablesOf(old)
  for (const table of tables) old.insert(table, Object.fromEntries(columnsOf(old, table).map(column => [column.split(' ')[0], 1])))
  // All amounts in these rows are 1, so the reservation is fully delivered.
  old.exec('update reserveorder set Status = 2')
  // Not compared: tables that others have replaced, and those without a `StoreID`, such as for verification codes, whose
  // rows are valid for minutes.
  const replaced = ['smsusage', 'saleslabel']
  const kept = tables.filter(table => table === 'user' || columnsOf(old, table).includes('StoreID INTEGER') && !replaced.includes(table))
  expect(kept.length).toBeGreaterThan(40)
  const gone = ['OutStatus', 'InStatus']
  const held = () => kept.map(table => Object.fromEntries(
    Object.entries(old.get<object>(`select * from "${table}"`) ?? {}).filter(([name]) => !gone.includes(name)),
  ))
  const before = held()

  upgradeDatabase(old)
  upgradeDatabase(old)
  expect(held()).toMatchObject(before)
  const fresh = openDb(':memory:')
  upgradeDatabase(fresh)
  expect(schemaOf(old)).toEqual(schemaOf(fresh))
})

test('a new initial record, such as a unit, is added to existing stores once, and doesn\'t come back if they delete it', () => {
  const { db, row } = openUpgradedDb()
  for (const StoreNo of [1, 2]) row('store', { StoreNo })
  row('unit', { StoreID: 2, UnitName: '公斤' })
  const units = () => db.all<object>('select StoreID, UnitName from unit order by StoreID').map(unit => Object.values(unit))
  const own = units()
  // A database of version 27 doesn't record by name yet which initial records its stores have received.
  db.exec('delete from seed; pragma user_version = 27')
  upgradeDatabase(db)
  expect(units()).toEqual(own)

  db.exec("delete from seed where Name = 'unit 公斤'")
  upgradeDatabase(db)
  expect(units()).toEqual([[1, '公斤'], [2, '公斤']])
  db.exec('delete from unit')
  upgradeDatabase(db)
  expect(units()).toEqual([])
})

test('the upgrade removes spaces around product codes, unless another product has the same code', () => {
  const db = openDb(':memory:')
  upgradeDatabase(db)
  const codes = [' 6901\n', '6901 ', '6902 ', '6902', '']
  for (const BarCode of codes) db.insert('product', { StoreID: 1, ProductName: '茶', BarCode, Created: '' })
  db.exec('pragma user_version = 6')
  upgradeDatabase(db)
  expect(db.all<{ BarCode: string }>('select BarCode from product order by ProductID').map(({ BarCode }) => BarCode))
    .toEqual(['6901', '6901 ', '6902 ', '6902', ''])
})

test('the upgrade removes accents from the initials by which lists are sorted', () => {
  const db = openDb(':memory:')
  upgradeDatabase(db)
  db.insert('product', { StoreID: 1, ProductName: 'Âm trà', Initials: 'ÂM TRÀ', Created: '' })
  db.exec('pragma user_version = 8')
  upgradeDatabase(db)
  expect(db.get('select Initials from product')).toEqual({ Initials: 'AM TRA' })
})

test('phones on which people have signed in are still known after the upgrade', () => {
  const db = openDb(':memory:')
  upgradeDatabase(db)
  db.insert('phone', { UserID: 1, Phone: createHash('sha256').update('secret').digest('base64'), Seen: '9999' })
  db.exec('pragma user_version = 12')
  upgradeDatabase(db)
  expect(findHolderEvidence({ db, UserID: 0, phoneSecret: 'secret', callerIP: '' }, 1)).toBe('phone')
})

/** An up-to-date database. `row` adds a row, and fills columns that must have a value with 0 or an empty text. */
const openUpgradedDb = () => {
  const db = openDb(':memory:')
  upgradeDatabase(db)
  const row = (table: string, fields: object) => db.insert(table, {
    ...Object.fromEntries(db
      .all<{ name: string, type: string }>(
        'select name, type from pragma_table_info(?) where "notnull" and dflt_value is null and not pk',
        table,
      )
      .map(({ name, type }) => [name, type === 'TEXT' ? '' : 0])),
    ...fields,
  })
  return { db, row }
}

test('the upgrade removes invisible characters from names and codes, unless two of them would become the same', () => {
  const { db, row } = openUpgradedDb()
  row('product', { ProductName: '\u2067ئالما\u2069', Initials: '\u200bCY', BarCode: '\u20686901\u2069' })
  for (const BarCode of ['6902', '6902\u202c']) row('product', { BarCode })
  row('salesreturnorderproduct', {
    StoreID: 1, OrderID: 1, OrderProductID: 1, ProductName: '\u200e茶', Spec: '2\u2060瓶', BarCode: '6902\u202c',
  })
  row('expressorder', { ExpressID: '\ufeffSF1\u202c' })
  for (const UnitName of ['瓶', '瓶\u200e', '\u200f箱']) row('unit', { UnitName })
  db.exec('pragma user_version = 29')
  upgradeDatabase(db)
  expect(db.get('select ProductName, Initials from product')).toEqual({ ProductName: 'ئالما', Initials: 'CY' })
  expect(db.all<{ BarCode: string }>('select BarCode from product order by ProductID').map(({ BarCode }) => BarCode))
    .toEqual(['6901', '6902', '6902\u202c'])
  expect(db.get('select ProductName, Spec, BarCode from salesreturnorderproduct'))
    .toEqual({ ProductName: '茶', Spec: '2瓶', BarCode: '6902' })
  expect(db.get('select ExpressID from expressorder')).toEqual({ ExpressID: 'SF1' })
  expect(db.all<{ UnitName: string }>('select UnitName from unit order by UnitID').map(unit => unit.UnitName))
    .toEqual(['瓶', '瓶\u200e', '箱'])
})

test('the upgrade removes deleted purchases from reservations, and keeps existing ones', () => {
  const { db, row } = openUpgradedDb()
  const [supplying, buying] = [1, 2]
  row('customer', { StoreID: supplying, CustomerID: 3, CustomerStoreID: buying })
  row('purchaseorder', { StoreID: buying, OrderID: 7 })
  // The supplying store has a purchase of its own with the number of the deleted one.
  row('purchaseorder', { StoreID: supplying, OrderID: 8 })
  for (const PurchaseOrderID of [7, 8]) {
    row('reserveorder', { StoreID: supplying, OrderID: PurchaseOrderID, CustomerID: 3, PurchaseOrderID })
  }
  db.exec('pragma user_version = 15')
  upgradeDatabase(db)
  expect(
    db.all<{ PurchaseOrderID: number }>('select PurchaseOrderID from reserveorder order by OrderID').map(order => order.PurchaseOrderID),
  ).toEqual([7, 0])
})

test('the upgrade keeps the date of each product cost, and links the cost to the assembly of the same moment', () => {
  const db = openDb(':memory:')
  upgradeDatabase(db)
  db.exec(`
    drop table goodscost;
    create table goodscost (StoreID integer not null, ItemID integer not null, OrderDate text not null, UnitCost real not null,
      primary key (StoreID, ItemID, OrderDate)) without rowid;
    insert into goodscost values (1, 5, '2024-05-01', 3), (1, 5, '2024-05-02', 4);
    insert into movement values
      (1, 'JHD', 1, 0, '2024-05-01', 'stock', 5, 1, 10000, 3),
      (1, 'ZC', 7, 1, '2024-05-02', 'stock', 5, 1, 10000, 5);
    pragma user_version = 16`)
  upgradeDatabase(db)
  expect(db.all<object>('select ItemID, OrderDate, AssembleID, UnitCost from goodscost').map(row => Object.values(row)))
    .toEqual([[5, '2024-05-01', 0, 3], [5, '2024-05-02', 7, 4]])
})

test('the upgrade marks phone numbers that owners entered for employees as unproved, unless the employee has changed the number', () => {
  const db = openDb(':memory:')
  upgradeDatabase(db)
  for (const Maker of [0, 1, 1]) db.insert('user', { UserName: '小李', Maker, Created: '' })
  db.insert('supplier', { StoreID: 1, SupplierName: '瓷厂', KnownUserID: 3, Created: '' })
  db.exec('pragma user_version = 17')
  upgradeDatabase(db)
  expect(db.all<{ IsProved: number }>('select IsProved from user order by UserID').map(user => user.IsProved)).toEqual([1, 0, 1])
})

test('the upgrade records how much of the store\'s own costs of a sale had been subtracted from the customer\'s debt', () => {
  const { db, row } = openUpgradedDb()
  const sales = [
    [30, { Pay: 0 }, 30], [30, { Pay: 70 }, 30], [30, { Pay: 50, SettledBy: 4 }, 30],
    [30, { Pay: 60, CardPay: 15, EarnestPay: 5.1 }, 19.9], [30, { Pay: 100 }, 0], [0, { Pay: 0 }, 0],
  ] as const
  for (const [place, [SalesOtherExpend, paid]] of sales.entries()) {
    row('salesorder', { StoreID: 1, OrderID: place, TotalPriceFinal: 100, SalesOtherExpend, ...paid })
  }
  db.exec('pragma user_version = 20')
  upgradeDatabase(db)
  expect(db.all<{ ExpendTakenOff: number }>('select ExpendTakenOff from salesorder order by OrderID').map(sale => sale.ExpendTakenOff))
    .toEqual(sales.map(([,, takenOff]) => takenOff))
})

test('the upgrade removes the country codes 84 and 86 from phone numbers, unless another account has the short number', () => {
  const { db, row } = openUpgradedDb()
  for (const [Mobile, UserName] of [
    ['84912345678', '84912345678'], ['84987654321', '阿兰'], ['0987654321', '阿明'], ['8613900000001', '王店长'], ['84912345', '老店'],
  ]) row('user', { Mobile, UserName })
  row('customer', { StoreID: 1, Name: '林姐', Mobile: '84912345678' })
  row('supplier', { StoreID: 1, SupplierName: '瓷厂', Mobile: '84987654321', Tel: '840912345678' })
  db.exec('pragma user_version = 23')
  upgradeDatabase(db)
  expect(db.all<object>('select Mobile, UserName from user order by UserID').map(user => Object.values(user))).toEqual([
    ['0912345678', '0912345678'], ['84987654321', '阿兰'], ['0987654321', '阿明'], ['13900000001', '王店长'], ['84912345', '老店'],
  ])
  expect(db.get('select customer.Mobile, supplier.Mobile as Other, supplier.Tel from customer, supplier'))
    .toEqual({ Mobile: '0912345678', Other: '84987654321', Tel: '0912345678' })
})

test('the upgrade hides the middle of phone numbers that invited employees have as names, and keeps names that people entered', () => {
  const { db, row } = openUpgradedDb()
  const people = [{}, { Maker: 1 }, { Maker: 1, IsProved: 0 }, { Maker: 1, Proved: '2026-12-29' }]
  for (const [index, person] of people.entries()) row('user', { ...person, Mobile: `1390000000${index}`, UserName: `1390000000${index}` })
  const names = () => db.all<{ UserName: string }>('select UserName from user order by UserID').map(user => user.UserName)
  db.exec('pragma user_version = 26')
  upgradeDatabase(db)
  expect(names()).toEqual(['13900000000', '139****0001', '13900000002', '13900000003'])
  // If the owner then types the whole number as the name, so that customers can call the employee, it stays.
  db.run("update user set UserName = Mobile where UserName = '139****0001'")
  upgradeDatabase(db)
  expect(names()).toContain('13900000001')
})

test('the upgrade gives an old welcome message the text that phones can translate', () => {
  const db = openDb(':memory:')
  upgradeDatabase(db)
  addNotices(db, 1, 1, new Date())
  const welcome = () => db.get('select Content from notice')
  const translated = welcome()
  db.exec("update notice set Content = replace(Content, '开始：</p>', '开始：</p>' || char(10)); pragma user_version = 30")
  expect(welcome()).not.toEqual(translated)
  upgradeDatabase(db)
  expect(welcome()).toEqual(translated)
})

test('a server refuses to open the database of a newer release, and doesn\'t change it', () => {
  const db = openDb(':memory:')
  upgradeDatabase(db)
  db.exec('pragma user_version = 999')
  expect(() => upgradeDatabase(db)).toThrow('newer version')
  expect(db.get('pragma user_version')).toEqual({ user_version: 999 })
})

test('the upgrade links stores that trade with each other, and adds the buying store to sales and reservations', () => {
  const { db, row } = openUpgradedDb()
  const [supplying, buying] = [1, 2]
  db.insert('user', { UserName: '王店长', Mobile: '13800000001', Created: '' })
  for (const StoreNo of [supplying, buying]) row('store', { StoreNo, Creator: StoreNo })
  row('supplier', { StoreID: buying, Mobile: '13800000001' })
  for (const CustomerStoreID of [buying, 0]) row('customer', { StoreID: supplying, CustomerStoreID })
  const [linked = 0, unlinked = 0] = db.all<{ CustomerID: number }>('select CustomerID from customer').map(({ CustomerID }) => CustomerID)
  for (const [place, CustomerID] of [linked, unlinked].entries()) {
    row('salesorder', { StoreID: supplying, OrderID: place, CustomerID, CustomerPurchaseID: 7 })
    row('reserveorder', { StoreID: supplying, OrderID: place, CustomerID, PurchaseOrderID: 8 })
  }
  db.exec('pragma user_version = 24')
  upgradeDatabase(db)
  expect(db.all('select StoreID, SellerID, Since from storelink')).toEqual([{ StoreID: buying, SellerID: supplying, Since: '' }])
  expect(db.all(`
    select CustomerPurchaseID as Number, PurchaseStoreID as Store from salesorder
    union all select PurchaseOrderID, PurchaseStoreID from reserveorder`))
    .toEqual([{ Number: 7, Store: buying }, { Number: 0, Store: 0 }, { Number: 8, Store: buying }, { Number: 0, Store: 0 }])
})
