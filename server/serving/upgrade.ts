import { removeAccents } from '#model/textNormalization.ts'
import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { Flag } from '#model/reply.ts'
import { maskedMobile } from '#server/accounts/users.ts'
import { openDb, type Db } from '#server/data/db.ts'
import { recalculateCosts } from '#server/ledger/averageCosts.ts'
import { recalculateLossCosts } from '#server/ledger/documentCosts.ts'
import { earliestDate } from '#server/ledger/typedBalances.ts'
import { costTableSql } from '#server/ledger/tables.ts'
import { mutualStorePairsSql, storeAndSellerPairsSql } from '#server/parties/storeLinks.ts'
import { updateReservationAfterDelivery, recalculateReservation } from '#server/reserve/deliveries.ts'
import { domains } from '#server/serving/domains.ts'
import { startNewDataSetsAfterRestore } from '#server/serving/restoredBackup.ts'
import { addNewInitialRecordsToStores } from '#server/stores/initialRecords.ts'
import { removeCostsFromForm } from '#server/templates/formTemplates.ts'

/**
 * Older releases stored sales without the date of their cost: it is the date of the sale. They dated opening stock when it was
 * entered, but it has to come before all documents. So all costs are calculated again.
 */
const correctCostDatesAndRecalculate = (db: Db) => {
  db.exec(`
    drop index if exists movementPrice;
    drop index if exists saleorderproductProduct;
    drop index if exists salesreturnorderproductProduct`)
  for (const [lines, orders] of [['saleorderproduct', 'salesorder'], ['salesreturnorderproduct', 'salesreturnorder']]) {
    db.run(`
      update ${lines} set CostDate = OrderDate from ${orders} as sold
      where sold.StoreID = ${lines}.StoreID and sold.OrderID = ${lines}.OrderID`)
  }
  db.run(`
    update movement set OrderDate = ? from product
    where Kind = 'QC' and Account = 'stock' and ProductID = ItemID and OrderDate = Created`, earliestDate)
  const priced = db.all<{ StoreID: number, ItemID: number }>(`
    select distinct StoreID, ItemID from movement where Account = 'stock' and Price is not null`)
  for (const [StoreID, goods] of Map.groupBy(priced, row => row.StoreID)) {
    recalculateCosts({ db, StoreID }, goods.map(({ ItemID }) => ({ ItemID, OrderDate: '' })))
  }
}

/**
 * Removes spaces and invisible characters around product codes, because scanners didn't find these products. If another
 * product has the code without them, both stay: a scan could find the wrong product.
 */
const trimProductCodes = (db: Db) => {
  for (const column of ['BarCode', 'ProductNumber']) {
    const trimmed = `trim(withoutUnseen(product.${column}), char(9, 10, 13, 32, 160, 12288))`
    // One by one, because two codes may differ only in their spaces.
    for (const { ProductID } of db.all<{ ProductID: number }>(`select ProductID from product where ${column} <> ${trimmed}`)) {
      db.run(`update product set ${column} = ${trimmed} where ProductID = ?
        and not exists (select 1 from product as other where other.StoreID = product.StoreID and other.${column} = ${trimmed})`, ProductID)
    }
  }
}

/** Initials with accents were sorted behind all others. */
const removeAccentsFromInitials = (db: Db) => {
  for (const table of ['product', 'producttype', 'customer', 'supplier']) {
    for (const { Row, Initials } of db.all<{ Row: number, Initials: string }>(`select rowid as Row, Initials from ${table}`)) {
      const plain = removeAccents(Initials)
      if (plain !== Initials) db.run(`update ${table} set Initials = ? where rowid = ?`, plain, Row)
    }
  }
}

/** Digests of phones' secrets were stored as base64. Now they are hexadecimal digits, like those of sign-ins. */
const convertPhoneSecretHashes = (db: Db) => {
  for (const { Phone } of db.all<{ Phone: string }>('select distinct Phone from phone')) {
    db.run('update phone set Phone = ? where Phone = ?', Buffer.from(Phone, 'base64').toString('hex'), Phone)
  }
}

/**
 * The app sends numbers without the country codes 84 and 86, with which some were stored. An account keeps its long number
 * if another account has the short one.
 */
const removeCountryCodes = (db: Db) => {
  const phoneColumns = [
    ['user', 'Mobile'], ['customer', 'Mobile'], ['supplier', 'Mobile'], ['supplier', 'Tel'],
    ['smssetting', 'SmsWarningMobile'], ['smssetting', 'StockWarningMobile01'], ['smssetting', 'StockWarningMobile02'],
  ]
  for (const [table, column] of phoneColumns) {
    for (const { Row, Long } of db.all<{ Row: number, Long: string }>(
      `select rowid as Row, ${column} as Long from ${table} where ${column} glob '8[46]*' or ${column} glob '00*'`,
    )) {
      // A supplier is linked to an account by its number. If the account has kept the long number, the supplier keeps it too.
      if (table !== 'user' && db.get('select 1 from user where Mobile = ?', Long)) continue
      const short = withoutCountryCode(Long)
      db.run(`update or ignore ${table} set ${column} = ? where rowid = ?`, short, Row)
      // An account for which no name was entered has its number as its name.
      if (table === 'user') db.run('update user set UserName = Mobile where rowid = ? and UserName = ?', Row, Long)
    }
  }
}

/**
 * Links stores that already have each other as supplier and customer, so that a store still sees everything that its
 * suppliers have reserved for it. Sales and reservations named the purchase of the customer's store only by its number,
 * which each store counts for itself. They get the id of that store too. If it is no longer known, the number is removed:
 * nobody could delete that purchase to make the reservation available again.
 */
const linkTradingStores = (db: Db) => {
  db.exec(`insert into storelink (StoreID, SellerID, Since) select pair.StoreID, SellerID, '' from ${mutualStorePairsSql(storeAndSellerPairsSql())}`)
  for (const [table, number] of [['reserveorder', 'PurchaseOrderID'], ['salesorder', 'CustomerPurchaseID']]) {
    db.exec(`
      update ${table} set PurchaseStoreID = CustomerStoreID from customer where ${number} > 0 and customer.CustomerID = ${table}.CustomerID;
      update ${table} set ${number} = 0 where ${number} > 0 and PurchaseStoreID = 0`)
  }
}

/**
 * Invitations used the employee's whole number as their name, which customers can read. Employees whom an owner added
 * without an invitation keep their name, because the owner entered it.
 */
const maskNumbersUsedAsNames = (db: Db) => {
  for (const { UserID, Mobile } of db.all<{ UserID: number, Mobile: string }>(
    "select UserID, Mobile from user where Maker > 0 and IsProved = 1 and Proved = '' and UserName = Mobile",
  )) {
    db.update('user', { UserName: maskedMobile(Mobile) }, { UserID })
  }
}

/**
 * Invisible characters are now removed from what the app sends, so they have to disappear from stored texts too. Otherwise
 * an express note wouldn't be found by its number, and an old return would seem to be edited when the app saves it before
 * printing. If two names or two product codes differ only in such characters, both stay.
 */
const removeInvisibleCharacters = (db: Db) => {
  trimProductCodes(db)
  for (const { name: table } of tablesOf(db)) {
    for (const { name: column } of columnsOf(db, table)) {
      if (!/Name|Initials|Spec|Desc|Address|Linkman|BarCode|ExpressID/.test(column) || table === 'product' && column === 'BarCode') continue
      // `glob` runs within the database and finds the few candidates. Calling `withoutUnseen` for each name of a large store takes seconds.
      db.run(`
        update or ignore "${table}" set "${column}" = withoutUnseen("${column}")
        where "${column}" glob '*[\u00ad\u061c\u200b-\u2069\ufeff]*' and "${column}" <> withoutUnseen("${column}")`)
    }
  }
}

/**
 * Changes to existing data. New tables and columns don't need a step: they are added automatically. Each step runs once,
 * `before` or `after` the tables get their new columns. The number of steps is the database's version, so never remove one,
 * and add new ones at the end.
 */
const steps: readonly Partial<Record<'before' | 'after', (db: Db) => void>>[] = [
  // This step recorded which initial records stores had received. A later step records them by name instead.
  {},
  { after: correctCostDatesAndRecalculate },
  // Finds out who created the accounts of employees: these accounts were created at the same moment as the employee's place in the store.
  { after: db => db.exec(`
    drop table if exists smscode;
    update user set Maker = Creator from storeuser join store using (StoreID)
    where storeuser.UserID = user.UserID and storeuser.Created = user.Created and Creator <> user.UserID`) },
  // Text messages are now counted by owner, not by store.
  { after: db => db.exec('drop table if exists smsusage') },
  // These indexes are created again, with the columns that are summed by date.
  { before: db => {
    for (const index of ['salesorderDate', 'salesreturnorderDate', 'purchaseorderDate', 'purchasereturnorderDate', 'movementMoney']) {
      db.exec(`drop index if exists ${index}`)
    }
  } },
  // These indexes are created again, with the columns that are summed by product.
  { before: db => db.exec('drop index if exists saleorderproductCost; drop index if exists salesreturnorderproductCost') },
  { after: trimProductCodes },
  // New stores send no text messages to their members until somebody switches them on. Existing stores keep sending them,
  // even if nobody has chosen to.
  { after: db => db.exec(`
    insert or ignore into smstypesetting (StoreID, SmsTypeSettingID, Status)
    select StoreID, value, 1 from store, json_each('[1, 2]')`) },
  // Stores which products a warehouse has confirmed. This was read from the movements, but they are deleted when a product's
  // stock is no longer tracked.
  { after: db => db.exec(`
    insert or ignore into stockinoutitem (StoreID, Kind, OrderID, ProductID, Units)
    select StoreID, Kind, OrderID, ItemID, sum(Units) from movement
    where Kind in ('CKD', 'RKD') and Account = 'stock' group by 1, 2, 3, 4`) },
  // Losses had the cost that their products had when the loss was entered. Now they get the cost on the date of the loss,
  // unless the product no longer has stock tracking.
  { after: db => {
    const lost = db.all<{ StoreID: number, ProductID: number }>(
      'select distinct scraporder.StoreID, ProductID from scraporder join product using (ProductID) where IsZeroStock <> 1',
    )
    for (const { StoreID, ProductID } of lost) recalculateLossCosts({ db, StoreID }, ProductID, '')
  } },
  // The unpaid amount of a sale didn't go down by what its returns took off the customer's debt.
  { after: db => db.exec(`
    update salesorder set OpenAmount = max(0, round(OpenAmount - TakenOff, 2))
    from (
      select StoreID, SalesOrderID, sum(TotalPriceFinal - Pay - CardPay - PointTransPrice) as TakenOff
      from salesreturnorder where SalesOrderID > 0 group by StoreID, SalesOrderID
    ) as back
    where back.StoreID = salesorder.StoreID and back.SalesOrderID = OrderID and SettledBy = 0`) },
  { after: removeAccentsFromInitials },
  { after: convertPhoneSecretHashes },
  // The progress of a transfer is now calculated from the products that still wait, so its columns are removed.
  { before: db => {
    const known = columnsOf(db, 'stocktransfer').map(({ name }) => name)
    for (const name of ['OutStatus', 'InStatus']) if (known.includes(name)) db.exec(`alter table stocktransfer drop column ${name}`)
  } },
  // Reservations of products sold by weight stayed open because of rounding errors.
  { after: db => {
    const corrected = db.all<{ StoreID: number, OrderID: number }>(
      'update reserveorderproduct set Amount = round(Amount, 4) where Amount <> round(Amount, 4) returning StoreID, OrderID',
    )
    for (const { StoreID, OrderID } of corrected) recalculateReservation({ db, StoreID }, OrderID)
  } },
  // If a customer's store deleted its purchase, the reservation still named that purchase, and neither store could change the
  // reservation.
  { after: db => db.exec(`
    update reserveorder set PurchaseOrderID = 0 where PurchaseOrderID > 0 and not exists (
      select 1 from customer join purchaseorder as bought on bought.StoreID = CustomerStoreID
      where customer.StoreID = reserveorder.StoreID and customer.CustomerID = reserveorder.CustomerID
        and bought.OrderID = reserveorder.PurchaseOrderID)`) },
  // A product had only one cost for each moment. Now each assembly at that moment has its own cost.
  { before: db => {
    if (!columnsOf(db, 'goodscost').length) return
    db.exec(`
      alter table goodscost rename to oldcost; ${costTableSql}
      insert into goodscost (StoreID, ItemID, OrderDate, AssembleID, UnitCost) select StoreID, ItemID, OrderDate, coalesce((
        select max(OrderID) from movement
        where movement.StoreID = oldcost.StoreID and Account = 'stock' and movement.ItemID = oldcost.ItemID
          and movement.OrderDate = oldcost.OrderDate and Kind = 'ZC' and Price is not null
      ), 0), UnitCost from oldcost;
      drop table oldcost`)
  } },
  // These indexes are created again, with the lines of each product and date sorted by document. `optimize` measures the
  // tables, otherwise queries on a large store use the wrong indexes.
  {
    before: db => db.exec('drop index if exists saleorderproductCost; drop index if exists salesreturnorderproductCost'),
    after: db => db.exec('pragma optimize = 0x10002'),
  },
  // Removes the costs from saved forms, because not everybody may see them. Until then they were removed each time that such
  // a user read a form.
  { after: db => {
    for (const { ID } of db.all<{ ID: number }>('select ID from documenttemplate')) {
      const { TemplateValue = '' } = db.get<{ TemplateValue: string }>('select TemplateValue from documenttemplate where ID = ?', ID) ?? {}
      db.update('documenttemplate', { TemplateValue: removeCostsFromForm(TemplateValue) }, { ID })
    }
  } },
  // Numbers that owners entered for their employees count as unproved, unless the employee has changed the number since:
  // then suppliers with the old number have the account's id in `KnownUserID`.
  { after: db => db.exec('update user set IsProved = 0 where Maker > 0 and UserID not in (select KnownUserID from supplier)') },
  // The store's own costs of a sale had been subtracted from the customer's debt. These sales stay as they are, so
  // `ExpendTakenOff` records how much was subtracted.
  { after: db => db.exec(`
    update salesorder set ExpendTakenOff = max(0, min(SalesOtherExpend,
      round(TotalPriceFinal + SalesOtherIncome - Pay - CardPay - PointTransPrice - EarnestPay, 2)))
    where SalesOtherExpend > 0`) },
  // The record of an express fee that the store paid named the addressee of the parcel instead of the customer of the sale.
  { after: db => db.exec(`
    update posting set CounterpartyID = sold.CustomerID, CounterpartyName = sold.CustomerName
    from salesorder as sold where posting.Kind = 'KDD' and sold.StoreID = posting.StoreID and sold.OrderID = posting.OrderID`) },
  // One size of a product counted as delivered in place of another. If a reservation has a product twice, this may have
  // happened: then phones that show it have to read it again before they change it.
  { after: db => {
    const partlyDelivered = db.all<{ StoreID: number, OrderID: number, hasTwice: Flag }>(`
      select StoreID, OrderID, count(*) > count(distinct ProductID) as hasTwice
      from reserveorder join reserveorderproduct using (StoreID, OrderID) where Status = 1 group by StoreID, OrderID`)
    for (const { hasTwice, StoreID, OrderID } of partlyDelivered) {
      (hasTwice ? updateReservationAfterDelivery : recalculateReservation)({ db, StoreID }, OrderID)
    }
  } },
  { after: removeCountryCodes },
  // Both indexes are created again with more columns, such as the store of a purchase.
  { before: db => db.exec('drop index if exists salesorderTaken; drop index if exists purchaseorderDate'), after: linkTradingStores },
  // The index is created again, with `StoreID` as a second column.
  { before: db => db.exec('drop index if exists customerLinked') },
  { after: maskNumbersUsedAsNames },
  // Records by name which units, accounts and other initial records every store had received until then.
  { after: db => {
    const initialRecords = {
      unit: '个 件 箱 盒 包 瓶 袋 条 支 台 套 双 张 米 斤 公斤', scraptype: '过期 破损 变质 丢失 自用 其他',
      incometype: '服务费 利息收入 租金收入 废品收入 佣金收入 其他收入', expendituretype: '房租 工资 水电费 运费 办公费 招待费 其他支出',
      settleaccount: '现金 微信 支付宝 银行卡', warehouse: '主仓库',
    }
    const names = Object.entries(initialRecords).flatMap(([table, list]) => list.split(' ').map(name => `${table} ${name}`))
    db.run('insert or ignore into seed (Name) select value from json_each(?)', JSON.stringify([...names, 'memberSetting', 'messages']))
    db.exec('drop table if exists storeseed; drop table if exists saleslabel')
  } },
  // No longer does anything: this step removed only some of the invisible characters, and the next one removes all of them.
  {},
  { after: removeInvisibleCharacters },
  // The app translates the welcome message only if it knows the whole text. It had a line break too many.
  { after: db => db.exec("update notice set Content = replace(Content, char(10), '') where Title = '欢迎使用Vantrel'") },
]

interface Column {
  name: string
  type: string
  notnull: number
  dflt_value: string | null
}

const tablesOf = (db: Db) => db.all<{ name: string }>(`select name from sqlite_master where type = 'table' and name not like 'sqlite_%'`)

const columnsOf = (db: Db, table: string) => db.all<Column>('select name, type, "notnull", dflt_value from pragma_table_info(?)', table)

const tables = domains.map(domain => domain.tables ?? '').join('')

/** Adds new columns to existing tables. Existing rows get the column's default, so each new column needs one. */
const addMissingColumns = (db: Db) => {
  const declared = openDb(':memory:')
  declared.exec(tables)
  for (const { name: table } of tablesOf(db)) {
    const known = new Set(columnsOf(db, table).map(({ name }) => name))
    for (const { name, type, notnull, dflt_value } of columnsOf(declared, table)) {
      if (known.has(name)) continue
      const filledWith = dflt_value === null ? '' : ` default ${dflt_value}`
      db.exec(`alter table "${table}" add column "${name}" ${type}${notnull ? ' not null' : ''}${filledWith}`)
    }
  }
  declared.close()
}

/** Updates a database of any older release. An empty database gets all tables. */
export const upgradeDatabase = (db: Db) => db.transaction(() => {
  const isNew = !tablesOf(db).length
  const { user_version } = db.get<{ user_version: number }>('pragma user_version') ?? { user_version: 0 }
  if (user_version > steps.length) throw new Error('they belong to a newer version of it')
  const pendingSteps = steps.slice(user_version)
  if (!isNew) {
    for (const { before } of pendingSteps) before?.(db)
    addMissingColumns(db)
  }
  db.exec(tables)
  if (!isNew) for (const { after } of pendingSteps) after?.(db)
  db.exec(`pragma user_version = ${steps.length}`)
  startNewDataSetsAfterRestore(db)
  addNewInitialRecordsToStores(db)
})
