import { randomUUID } from 'node:crypto'
import { DatabaseSync } from 'node:sqlite'
import { restoredPrefix } from '#model/dataSet.ts'
import type { Db } from '#server/data/db.ts'

/** So many numbers stay free: papers, links and other shops name what was entered after the backup. */
const skippedNumbers = 1000

/** Marks the copy that goes into a backup: whoever starts a server on it has restored it. */
export const markAsBackup = (file: string) => {
  const copy = new DatabaseSync(file)
  copy.exec('pragma application_id = 1')
  copy.close()
}

/** What phones hold of a store that was restored belongs to lost data: each first start on a backup makes a new book of every store. */
export const startNewDataSets = (db: Db) => {
  if (!db.get<{ application_id: number }>('pragma application_id')?.application_id) return
  db.run('update store set Book = ?', `${restoredPrefix}-${randomUUID()}`)
  // Kinds of documents that a store never had, and tables that were empty, may have had their first ones since.
  db.exec(`
    insert or ignore into lastnumber (StoreID, Kind, OrderID) select StoreID, '', 0 from store;
    update lastnumber set OrderID = OrderID + ${skippedNumbers};
    insert into sqlite_sequence (name, seq)
      select name, 0 from sqlite_schema
      where sql like '%autoincrement%' and name not in (select name from sqlite_sequence);
    update sqlite_sequence set seq = seq + ${skippedNumbers};
    pragma application_id = 0`)
}
