import { randomUUID } from 'node:crypto'
import { DatabaseSync } from 'node:sqlite'
import { restoredPrefix } from '#model/dataSet.ts'
import type { Db } from '#server/data/db.ts'

/** These numbers stay unused after a restore: printouts, links and other stores refer to documents that were entered after the backup. */
const skippedNumbers = 1000

/** Marks the copy of the database in a backup. A server that starts with a marked one was restored. */
export const markAsBackup = (file: string) => {
  const copy = new DatabaseSync(file)
  copy.exec('pragma application_id = 1')
  copy.close()
}

/** On the first start after a restore, begins a new data set in every store: phones still have data that were lost. */
export const startNewDataSetsAfterRestore = (db: Db) => {
  if (!db.get<{ application_id: number }>('pragma application_id')?.application_id) return
  db.run('update store set Book = ?', `${restoredPrefix}-${randomUUID()}`)
  // Skips numbers also for kinds of documents that a store didn't have yet, and for empty tables: their first records may
  // have been added after the backup.
  db.exec(`
    insert or ignore into lastnumber (StoreID, Kind, OrderID) select StoreID, '', 0 from store;
    update lastnumber set OrderID = OrderID + ${skippedNumbers};
    insert into sqlite_sequence (name, seq)
      select name, 0 from sqlite_schema
      where sql like '%autoincrement%' and name not in (select name from sqlite_sequence);
    update sqlite_sequence set seq = seq + ${skippedNumbers};
    pragma application_id = 0`)
}
