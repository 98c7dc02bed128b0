import { forgetNames } from '#server/accounts/closing.ts'
import type { Db } from '#server/db.ts'
import type { Call } from '#server/http.ts'
import { removePictures } from '#server/uploads/pictures.ts'

/** What a store keeps when only its business data is erased: its people and its settings. */
const lasting = ['store', 'storeuser', 'session', 'smssetting', 'smstypesetting', 'membersetting', 'printtemplate']

const tablesWithStores = (db: Db) => db.all<{ name: string }>(`
  select tables.name from pragma_table_list as tables join pragma_table_info(tables.name) as columns
  where tables.schema = 'main' and tables.type = 'table' and columns.name = 'StoreID'`).map(({ name }) => name)

/** Every record of a store, whatever table it is in: a new table needs no line here. */
const erase = (db: Db, StoreID: number, tables: string[]) => {
  db.exec('pragma defer_foreign_keys = on')
  for (const table of tables) db.run(`delete from "${table}" where StoreID = ?`, StoreID)
  forgetNames(db)
}

export const eraseBusiness = (call: Call, StoreID: number) => {
  removePictures(call, StoreID)
  erase(call.db, StoreID, tablesWithStores(call.db).filter(table => !lasting.includes(table)))
}

export const removeStore = (call: Call, StoreID: number) => {
  removePictures(call, StoreID)
  erase(call.db, StoreID, tablesWithStores(call.db))
}
