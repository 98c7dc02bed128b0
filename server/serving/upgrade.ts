import { withoutMarks } from '#model/textNormalization.ts'
import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { Flag } from '#model/reply.ts'
import { maskedMobile } from '#server/accounts/users.ts'
import { openDb, type Db } from '#server/data/db.ts'
import { recalculateCosts } from '#server/ledger/averageCosts.ts'
import { recalculateLossCosts } from '#server/ledger/documentCosts.ts'
import { earliestDate } from '#server/ledger/typedBalances.ts'
import { costTable } from '#server/ledger/tables.ts'
import { knownSellersSql, customerStoresSql } from '#server/parties/storeLinks.ts'
import { refreshReservation, recalculateReservation } from '#server/reserve/deliveries.ts'
import { domains } from '#server/serving/domains.ts'
import { startNewDataSets } from '#server/serving/restoredBackup.ts'
import { addNewInitialRecords } from '#server/stores/initialRecords.ts'
import { withoutCosts } from '#server/templates/formTemplates.ts'

/** Sales were kept without the moment whose cost they have, and opening stock as if it came when it was typed. */
const addCostDates = (db: Db) => {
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
 * Blanks around the codes of goods kept scanners from finding them, and so did signs that nobody sees. Where other goods have the code
 * already, it stays as it is: the wrong ones would be sold.
 */
const trimCodes = (db: Db) => {
  for (const column of ['BarCode', 'ProductNumber']) {
    const trimmed = `trim(withoutUnseen(product.${column}), char(9, 10, 13, 32, 160, 12288))`
    // One after the other: two codes may differ in their blanks alone.
    for (const { ProductID } of db.all<{ ProductID: number }>(`select ProductID from product where ${column} <> ${trimmed}`)) {
      db.run(`update product set ${column} = ${trimmed} where ProductID = ?
        and not exists (select 1 from product as other where other.StoreID = product.StoreID and other.${column} = ${trimmed})`, ProductID)
    }
  }
}

/** Names in letters were sorted by letters with their marks, behind all others. */
const unmarkInitials = (db: Db) => {
  for (const table of ['product', 'producttype', 'customer', 'supplier']) {
    for (const { Row, Initials } of db.all<{ Row: number, Initials: string }>(`select rowid as Row, Initials from ${table}`)) {
      const plain = withoutMarks(Initials)
      if (plain !== Initials) db.run(`update ${table} set Initials = ? where rowid = ?`, plain, Row)
    }
  }
}

/** The secrets of phones were kept in other letters than those of sign-ins. */
const rehashPhones = (db: Db) => {
  for (const { Phone } of db.all<{ Phone: string }>('select distinct Phone from phone')) {
    db.run('update phone set Phone = ? where Phone = ?', Buffer.from(Phone, 'base64').toString('hex'), Phone)
  }
}

/**
 * Phones send numbers without the country's 84 or 86, with which some were kept.
 * Who has another account under the short one keeps both.
 */
const shortenNumbers = (db: Db) => {
  const places = [
    ['user', 'Mobile'], ['customer', 'Mobile'], ['supplier', 'Mobile'], ['supplier', 'Tel'],
    ['smssetting', 'SmsWarningMobile'], ['smssetting', 'StockWarningMobile01'], ['smssetting', 'StockWarningMobile02'],
  ]
  for (const [table, column] of places) {
    for (const { Row, Long } of db.all<{ Row: number, Long: string }>(
      `select rowid as Row, ${column} as Long from ${table} where ${column} glob '8[46]*' or ${column} glob '00*'`,
    )) {
      // Suppliers are known by the number of their account.
      if (table !== 'user' && db.get('select 1 from user where Mobile = ?', Long)) continue
      const short = withoutCountryCode(Long)
      db.run(`update or ignore ${table} set ${column} = ? where rowid = ?`, short, Row)
      // Whoever has typed no name is called by his number.
      if (table === 'user') db.run('update user set UserName = Mobile where rowid = ? and UserName = ?', Row, Long)
    }
  }
}

/**
 * Stores that know one another by now take in all that was reserved, as before. Purchases were known by their number alone, which each
 * store counts for itself. Where a customer's store isn't known any more, nobody could give free what its purchases hold.
 */
const linkStores = (db: Db) => {
  db.exec(`insert into storelink (StoreID, SellerID, Since) select pair.StoreID, SellerID, '' from ${knownSellersSql(customerStoresSql())}`)
  for (const [table, number] of [['reserveorder', 'PurchaseOrderID'], ['salesorder', 'CustomerPurchaseID']]) {
    db.exec(`
      update ${table} set PurchaseStoreID = CustomerStoreID from customer where ${number} > 0 and customer.CustomerID = ${table}.CustomerID;
      update ${table} set ${number} = 0 where ${number} > 0 and PurchaseStoreID = 0`)
  }
}

/**
 * An invitation called people by their whole number, which customers read.
 * Whoever was entered by his owner has the name that was typed.
 */
const maskUserNames = (db: Db) => {
  for (const { UserID, Mobile } of db.all<{ UserID: number, Mobile: string }>(
    "select UserID, Mobile from user where Maker > 0 and IsProved = 1 and Proved = '' and UserName = Mobile",
  )) {
    db.update('user', { UserName: maskedMobile(Mobile) }, { UserID })
  }
}

/**
 * What phones send is read without signs that nobody sees, and then compared with what is stored: who prints an old return would seem to
 * change it, and a parcel would not be found by its number. Two names that differ in nothing else stay, and so do two codes of goods.
 */
const removeInvisibleCharacters = (db: Db) => {
  trimCodes(db)
  for (const { name: table } of tablesOf(db)) {
    for (const { name: column } of columnsOf(db, table)) {
      if (!/Name|Initials|Spec|Desc|Address|Linkman|BarCode|ExpressID/.test(column) || table === 'product' && column === 'BarCode') continue
      // The database looks first where one may stand: to call back for each name of a large store takes seconds.
      db.run(`
        update or ignore "${table}" set "${column}" = withoutUnseen("${column}")
        where "${column}" glob '*[\u00ad\u061c\u200b-\u2069\ufeff]*' and "${column}" <> withoutUnseen("${column}")`)
    }
  }
}

/**
 * What a release changes in the data of stores that exist, beyond new tables and columns: those
 * come by themselves. A step stays here for ever, and new ones are added at the end; each runs
 * once, before the tables are brought up to date or after that.
 */
const steps: readonly Partial<Record<'before' | 'after', (db: Db) => void>>[] = [
  // Noted what stores had been given, list by list: see the step that notes it by name.
  {},
  { after: addCostDates },
  // Who made the accounts of staff: they came into being with their place in the store.
  { after: db => db.exec(`
    drop table if exists smscode;
    update user set Maker = Creator from storeuser join store using (StoreID)
    where storeuser.UserID = user.UserID and storeuser.Created = user.Created and Creator <> user.UserID`) },
  // Messages are counted by owner, no longer by store.
  { after: db => db.exec('drop table if exists smsusage') },
  // They are made anew with what is summed by date.
  { before: db => {
    for (const index of ['salesorderDate', 'salesreturnorderDate', 'purchaseorderDate', 'purchasereturnorderDate', 'movementMoney']) {
      db.exec(`drop index if exists ${index}`)
    }
  } },
  // They are made anew with what is summed by goods.
  { before: db => db.exec('drop index if exists saleorderproductCost; drop index if exists salesreturnorderproductCost') },
  { after: trimCodes },
  // New stores send their members no messages; those that exist go on, also where nobody has chosen.
  { after: db => db.exec(`
    insert or ignore into smstypesetting (StoreID, SmsTypeSettingID, Status)
    select StoreID, value, 1 from store, json_each('[1, 2]')`) },
  // What a warehouse confirmed was read from the books, which forget goods that stop keeping stock.
  { after: db => db.exec(`
    insert or ignore into stockinoutitem (StoreID, Kind, OrderID, ProductID, Units)
    select StoreID, Kind, OrderID, ItemID, sum(Units) from movement
    where Kind in ('CKD', 'RKD') and Account = 'stock' group by 1, 2, 3, 4`) },
  // They kept the cost that their goods had when they were entered. That of goods that keep no stock any more isn't known.
  { after: db => {
    const lost = db.all<{ StoreID: number, ProductID: number }>(
      'select distinct scraporder.StoreID, ProductID from scraporder join product using (ProductID) where IsZeroStock <> 1',
    )
    for (const { StoreID, ProductID } of lost) recalculateLossCosts({ db, StoreID }, ProductID, '')
  } },
  // What returns took off the debt of a sale is collected no more.
  { after: db => db.exec(`
    update salesorder set OpenAmount = max(0, round(OpenAmount - TakenOff, 2))
    from (
      select StoreID, SalesOrderID, sum(TotalPriceFinal - Pay - CardPay - PointTransPrice) as TakenOff
      from salesreturnorder where SalesOrderID > 0 group by StoreID, SalesOrderID
    ) as back
    where back.StoreID = salesorder.StoreID and back.SalesOrderID = OrderID and SettledBy = 0`) },
  { after: unmarkInitials },
  { after: rehashPhones },
  // How far a transfer has got is worked out from what its goods still wait for.
  { before: db => {
    const known = columnsOf(db, 'stocktransfer').map(({ name }) => name)
    for (const name of ['OutStatus', 'InStatus']) if (known.includes(name)) db.exec(`alter table stocktransfer drop column ${name}`)
  } },
  // Reservations of kilos stayed open for the crumb of a sum.
  { after: db => {
    const crumbs = db.all<{ StoreID: number, OrderID: number }>(
      'update reserveorderproduct set Amount = round(Amount, 4) where Amount <> round(Amount, 4) returning StoreID, OrderID',
    )
    for (const { StoreID, OrderID } of crumbs) recalculateReservation({ db, StoreID }, OrderID)
  } },
  // Reservations went on naming a purchase that the customer's store had deleted, and were closed to both.
  { after: db => db.exec(`
    update reserveorder set PurchaseOrderID = 0 where PurchaseOrderID > 0 and not exists (
      select 1 from customer join purchaseorder as bought on bought.StoreID = CustomerStoreID
      where customer.StoreID = reserveorder.StoreID and customer.CustomerID = reserveorder.CustomerID
        and bought.OrderID = reserveorder.PurchaseOrderID)`) },
  // The costs of one moment were one, whatever was assembled in it.
  { before: db => {
    if (!columnsOf(db, 'goodscost').length) return
    db.exec(`
      alter table goodscost rename to oldcost; ${costTable}
      insert into goodscost (StoreID, ItemID, OrderDate, AssembleID, UnitCost) select StoreID, ItemID, OrderDate, coalesce((
        select max(OrderID) from movement
        where movement.StoreID = oldcost.StoreID and Account = 'stock' and movement.ItemID = oldcost.ItemID
          and movement.OrderDate = oldcost.OrderDate and Kind = 'ZC' and Price is not null
      ), 0), UnitCost from oldcost;
      drop table oldcost`)
  } },
  // They are made anew with the lines of a document side by side. Until they are looked at, queries on a large store take the wrong ones.
  {
    before: db => db.exec('drop index if exists saleorderproductCost; drop index if exists salesreturnorderproductCost'),
    after: db => db.exec('pragma optimize = 0x10002'),
  },
  // Kept forms held what goods cost, and lost it each time that somebody read them who isn't shown it.
  { after: db => {
    for (const { ID } of db.all<{ ID: number }>('select ID from documenttemplate')) {
      const { TemplateValue = '' } = db.get<{ TemplateValue: string }>('select TemplateValue from documenttemplate where ID = ?', ID) ?? {}
      db.update('documenttemplate', { TemplateValue: withoutCosts(TemplateValue) }, { ID })
    }
  } },
  // Numbers that owners chose for their staff count as proved by nobody, but for those of people who have changed theirs since.
  { after: db => db.exec('update user set IsProved = 0 where Maker > 0 and UserID not in (select KnownUserID from supplier)') },
  // What a sale cost the store was taken off what its customer owed.
  { after: db => db.exec(`
    update salesorder set ExpendTakenOff = max(0, min(SalesOtherExpend,
      round(TotalPriceFinal + SalesOtherIncome - Pay - CardPay - PointTransPrice - EarnestPay, 2)))
    where SalesOtherExpend > 0`) },
  // The freight of a sale was booked under whoever the parcel was addressed to.
  { after: db => db.exec(`
    update posting set CounterpartyID = sold.CustomerID, CounterpartyName = sold.CustomerName
    from salesorder as sold where posting.Kind = 'KDD' and sold.StoreID = posting.StoreID and sold.OrderID = posting.OrderID`) },
  // One size counted as delivered in place of another: whoever has such an order before him looks at it again.
  { after: db => {
    const begun = db.all<{ StoreID: number, OrderID: number, hasTwice: Flag }>(`
      select StoreID, OrderID, count(*) > count(distinct ProductID) as hasTwice
      from reserveorder join reserveorderproduct using (StoreID, OrderID) where Status = 1 group by StoreID, OrderID`)
    for (const { hasTwice, StoreID, OrderID } of begun) (hasTwice ? refreshReservation : recalculateReservation)({ db, StoreID }, OrderID)
  } },
  { after: shortenNumbers },
  // Both indexes are made anew, with the purchase's store and with what is asked for beside the goods.
  { before: db => db.exec('drop index if exists salesorderTaken; drop index if exists purchaseorderDate'), after: linkStores },
  // It is made anew with the store whose customers they are.
  { before: db => db.exec('drop index if exists customerLinked') },
  { after: maskUserNames },
  // What every store was given before that was noted by name.
  { after: db => {
    const given = {
      unit: '个 件 箱 盒 包 瓶 袋 条 支 台 套 双 张 米 斤 公斤', scraptype: '过期 破损 变质 丢失 自用 其他',
      incometype: '服务费 利息收入 租金收入 废品收入 佣金收入 其他收入', expendituretype: '房租 工资 水电费 运费 办公费 招待费 其他支出',
      settleaccount: '现金 微信 支付宝 银行卡', warehouse: '主仓库',
    }
    const names = Object.entries(given).flatMap(([table, list]) => list.split(' ').map(name => `${table} ${name}`))
    db.run('insert or ignore into seed (Name) select value from json_each(?)', JSON.stringify([...names, 'memberSetting', 'messages']))
    db.exec('drop table if exists storeseed; drop table if exists saleslabel')
  } },
  // Names and codes lost some of the signs that nobody sees: the next step takes them all.
  {},
  { after: removeInvisibleCharacters },
  // Phones look the welcome up whole: it had a line break.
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

/** Gives the tables that stand the columns that they lack. Rows that exist get the column's default: a new column needs one. */
const addColumns = (db: Db) => {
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

/** Brings a data folder of any age to what this server keeps; an empty one is made ready. */
export const bringUpToDate = (db: Db) => db.transaction(() => {
  const isNew = !tablesOf(db).length
  const { user_version } = db.get<{ user_version: number }>('pragma user_version') ?? { user_version: 0 }
  if (user_version > steps.length) throw new Error('they belong to a newer version of it')
  const pendingSteps = steps.slice(user_version)
  if (!isNew) {
    for (const { before } of pendingSteps) before?.(db)
    addColumns(db)
  }
  db.exec(tables)
  if (!isNew) for (const { after } of pendingSteps) after?.(db)
  db.exec(`pragma user_version = ${steps.length}`)
  startNewDataSets(db)
  addNewInitialRecords(db)
})
