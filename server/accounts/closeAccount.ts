import { endOtherSessions } from '#server/accounts/sessions.ts'
import { tablesWithColumn, type Db } from '#server/data/db.ts'
import type { Call } from '#server/requests/http.ts'
import { giveUpPictures } from '#server/uploads/pictures.ts'

/** Whether the user is the operator of any document, in any store. */
const hasDocuments = (db: Db, UserID: number) => ['OperatorID', 'Operator'].some(column =>
  tablesWithColumn(db, column).some(table => db.get(`select 1 from "${table}" where "${column}" = ? limit 1`, UserID)))

/**
 * Deletes an account, but no store: the user's own stores must have been erased before. If another store still has documents
 * of this user, only the name stays.
 */
export const closeAccount = (call: Call, UserID: number) => {
  const { db } = call
  giveUpPictures(call, 0, UserID)
  endOtherSessions(db, UserID)
  const { UserName = '' } = db.get<{ UserName: string }>('select UserName from user where UserID = ?', UserID) ?? {}
  db.run('delete from user where UserID = ?', UserID)
  if (hasDocuments(db, UserID)) db.insert('user', { UserID, UserName, Status: 0, IsClosed: 1, Created: '' })
}

/** Names of deleted accounts stay only as long as documents need them. */
export const deleteUnusedClosedAccounts = (db: Db) => {
  for (const { UserID } of db.all<{ UserID: number }>('select UserID from user where IsClosed = 1')) {
    if (!hasDocuments(db, UserID)) db.run('delete from user where UserID = ?', UserID)
  }
}
