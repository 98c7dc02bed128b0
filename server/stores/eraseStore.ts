import { deleteUnusedClosedAccounts } from '#server/accounts/closeAccount.ts'
import { tablesWithColumn } from '#server/data/db.ts'
import { clearReferencesToPurchases } from '#server/purchases/savePurchase.ts'
import type { Call } from '#server/requests/http.ts'
import { giveUpPictures } from '#server/uploads/pictures.ts'

/**
 * What a store keeps when its business data is erased: its employees, its settings and the last document numbers. No new
 * document may get the number of an old one, which still exists on paper, in links or on phones.
 */
const keptTables = [
  'store', 'storelink', 'storeuser', 'session', 'smssetting', 'smstypesetting', 'membersetting', 'printtemplate', 'lastnumber',
]

/** Erases the store's records in all tables. With `keepsStore` the store itself stays, and keeps the tables above. */
export const eraseStore = (call: Call, StoreID: number, { keepsStore = false } = {}) => {
  const { db } = call
  giveUpPictures(call, StoreID)
  clearReferencesToPurchases({ db, StoreID })
  db.exec('pragma defer_foreign_keys = on')
  for (const table of tablesWithColumn(db, 'StoreID')) {
    if (!keepsStore || !keptTables.includes(table)) db.run(`delete from "${table}" where StoreID = ?`, StoreID)
  }
  deleteUnusedClosedAccounts(db)
}
