import { expenseItems, firstAccounts, firstLossReasons, firstUnits, incomeItems, mainWarehouseName } from '#model/firstNames.ts'
import type { Db } from '#server/data/db.ts'
import { seedMemberSetting } from '#server/parties/memberSettings.ts'
import { muteMembers } from '#server/sms/storeSms.ts'

/** What stores have been given of all that stands here. */
export const seedTable = 'create table if not exists seed (Name text primary key) without rowid;'

type Seed = [name: string, give: (db: Db, StoreID: number) => void]

/** The records of a list that stores change as they like. Who has one of that name keeps his own. */
const listed = <Row extends object>(table: string, name: keyof Row & string, rows: readonly Row[]) =>
  rows.map((row): Seed => [`${table} ${row[name]}`, (db, StoreID) => {
    if (!db.get(`select 1 from ${table} where StoreID = ? and ${name} = ?`, StoreID, String(row[name]))) {
      db.insert(table, { ...row, StoreID })
    }
  }])

/** What every store has from the start, record by record. */
const seeds: readonly Seed[] = [
  ...listed('unit', 'UnitName', Object.keys(firstUnits).map(UnitName => ({ UnitName }))),
  ...listed('settleaccount', 'SettleAccountName', firstAccounts),
  ...listed('warehouse', 'WarehouseName', [{ WarehouseName: mainWarehouseName, Rank: 1, IsMain: 1 }]),
  ...listed('incometype', 'IncomeTypeName', incomeItems.map(([IncomeTypeName, Icon]) => ({ IncomeTypeName, Icon }))),
  ...listed('expendituretype', 'ExpenditureTypeName', expenseItems.map(([ExpenditureTypeName, Icon]) => ({ ExpenditureTypeName, Icon }))),
  ...listed('scraptype', 'ScrapTypeName', firstLossReasons.map(ScrapTypeName => ({ ScrapTypeName }))),
  ['memberSetting', seedMemberSetting],
  ['messages', muteMembers],
]

/** Gives all of it to a store that has nothing yet. */
export const plant = (db: Db, StoreID: number) => {
  for (const [, give] of seeds) give(db, StoreID)
}

/** Gives the stores that exist what was added since, once: what they delete or rename doesn't come back. */
export const plantAdded = (db: Db) => {
  const stores = db.all<{ StoreID: number }>('select StoreID from store')
  for (const [name, give] of seeds) {
    if (db.run('insert or ignore into seed (Name) values (?)', name)) for (const { StoreID } of stores) give(db, StoreID)
  }
}
