import { defaultExpenseTypes, defaultAccounts, defaultLossReasons, defaultUnits, defaultIncomeTypes, mainWarehouseName } from '#model/defaultNames.ts'
import type { Db } from '#server/data/db.ts'
import { addInitialMemberSetting } from '#server/parties/memberSettings.ts'
import { turnOffMemberSms } from '#server/sms/storeSms.ts'

/** What stores have been given of all that stands here. */
export const seedTable = 'create table if not exists seed (Name text primary key) without rowid;'

type InitialRecord = [name: string, give: (db: Db, StoreID: number) => void]

/** The records of a list that stores change as they like. Who has one of that name keeps his own. */
const toInitialRecords = <Row extends object>(table: string, name: keyof Row & string, rows: readonly Row[]) =>
  rows.map((row): InitialRecord => [`${table} ${row[name]}`, (db, StoreID) => {
    if (!db.get(`select 1 from ${table} where StoreID = ? and ${name} = ?`, StoreID, String(row[name]))) {
      db.insert(table, { ...row, StoreID })
    }
  }])

/** What every store has from the start, record by record. */
const initialRecords: readonly InitialRecord[] = [
  ...toInitialRecords('unit', 'UnitName', Object.keys(defaultUnits).map(UnitName => ({ UnitName }))),
  ...toInitialRecords('settleaccount', 'SettleAccountName', defaultAccounts),
  ...toInitialRecords('warehouse', 'WarehouseName', [{ WarehouseName: mainWarehouseName, Rank: 1, IsMain: 1 }]),
  ...toInitialRecords('incometype', 'IncomeTypeName', defaultIncomeTypes.map(([IncomeTypeName, Icon]) => ({ IncomeTypeName, Icon }))),
  ...toInitialRecords('expendituretype', 'ExpenditureTypeName', defaultExpenseTypes.map(([ExpenditureTypeName, Icon]) => ({ ExpenditureTypeName, Icon }))),
  ...toInitialRecords('scraptype', 'ScrapTypeName', defaultLossReasons.map(ScrapTypeName => ({ ScrapTypeName }))),
  ['memberSetting', addInitialMemberSetting],
  ['messages', turnOffMemberSms],
]

/** Gives all of it to a store that has nothing yet. */
export const addInitialRecords = (db: Db, StoreID: number) => {
  for (const [, give] of initialRecords) give(db, StoreID)
}

/** Gives the stores that exist what was added since, once: what they delete or rename doesn't come back. */
export const addNewInitialRecords = (db: Db) => {
  const stores = db.all<{ StoreID: number }>('select StoreID from store')
  for (const [name, give] of initialRecords) {
    if (db.run('insert or ignore into seed (Name) values (?)', name)) for (const { StoreID } of stores) give(db, StoreID)
  }
}
