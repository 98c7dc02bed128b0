import { deleteUnusedClosedAccounts } from '#server/accounts/closeAccount.ts'
import { tablesWithColumn } from '#server/data/db.ts'
import { clearPurchaseReferences } from '#server/purchases/savePurchase.ts'
import type { Call } from '#server/requests/http.ts'
import { removePictures } from '#server/uploads/pictures.ts'

/**
 * Its people and its settings: what a store goes on with once its business data is erased. Numbers of documents go on too: paper, links and
 * phones that name an old one never find a new one under it.
 */
const keptTables = [
  'store', 'storelink', 'storeuser', 'session', 'smssetting', 'smstypesetting', 'membersetting', 'printtemplate', 'lastnumber',
]

/** Erases every record of a store, whatever table it is in; `goesOn` leaves what it needs to begin anew. */
export const eraseStore = (call: Call, StoreID: number, { goesOn = false } = {}) => {
  const { db } = call
  removePictures(call, StoreID)
  clearPurchaseReferences({ db, StoreID })
  db.exec('pragma defer_foreign_keys = on')
  for (const table of tablesWithColumn(db, 'StoreID')) {
    if (!goesOn || !keptTables.includes(table)) db.run(`delete from "${table}" where StoreID = ?`, StoreID)
  }
  deleteUnusedClosedAccounts(db)
}
