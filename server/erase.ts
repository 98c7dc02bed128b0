import { forgetNames } from '#server/accounts/closing.ts'
import { tablesWith, type Db } from '#server/db.ts'
import type { Call } from '#server/http.ts'
import { removePictures } from '#server/uploads/pictures.ts'

/** What a store keeps when only its business data is erased: its people and its settings. */
const lasting = ['store', 'storeuser', 'session', 'smssetting', 'smstypesetting', 'membersetting', 'printtemplate']

/** Every record of a store, whatever table it is in. */
const erase = (db: Db, StoreID: number, tables: string[]) => {
  db.exec('pragma defer_foreign_keys = on')
  for (const table of tables) db.run(`delete from "${table}" where StoreID = ?`, StoreID)
  forgetNames(db)
}

export const eraseBusiness = (call: Call, StoreID: number) => {
  removePictures(call, StoreID)
  erase(call.db, StoreID, tablesWith(call.db, 'StoreID').filter(table => !lasting.includes(table)))
}

export const removeStore = (call: Call, StoreID: number) => {
  removePictures(call, StoreID)
  erase(call.db, StoreID, tablesWith(call.db, 'StoreID'))
}
