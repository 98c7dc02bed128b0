import { defaultExpenseTypes, defaultAccounts, defaultLossReasons, defaultUnits, defaultIncomeTypes, mainWarehouseName } from '#model/defaultNames.ts'
import type { Db } from '#server/data/db.ts'
import { addInitialMemberSetting } from '#server/parties/memberSettings.ts'
import { turnOffMemberSms } from '#server/sms/storeSms.ts'

/** Names of the initial records that all existing stores have already received. */
export const seedTable = 'create table if not exists seed (Name text primary key) without rowid;'

type InitialRecord = [name: string, give: (db: Db, StoreID: number) => void]

/** Stores may change such records: one that already has a record of this name keeps its own. */
const toInitialRecords = <Row extends object>(table: string, nameColumn: keyof Row & string, rows: readonly Row[]) =>
  rows.map((row): InitialRecord => [`${table} ${row[nameColumn]}`, (db, StoreID) => {
    if (!db.get(`select 1 from ${table} where StoreID = ? and ${nameColumn} = ?`, StoreID, String(row[nameColumn]))) {
      db.insert(table, { ...row, StoreID })
    }
  }])

/** Records that every store has from the start. */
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

export const addInitialRecords = (db: Db, StoreID: number) => {
  for (const [, give] of initialRecords) give(db, StoreID)
}

/**
 * Adds the initial records of a new release to existing stores. This happens only once, so that records that a store deletes
 * or renames don't come back.
 */
export const addNewInitialRecordsToStores = (db: Db) => {
  const stores = db.all<{ StoreID: number }>('select StoreID from store')
  for (const [name, give] of initialRecords) {
    if (db.run('insert or ignore into seed (Name) values (?)', name)) for (const { StoreID } of stores) give(db, StoreID)
  }
}
