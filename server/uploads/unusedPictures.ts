import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { setImmediate as waitingRequests } from 'node:timers/promises'
import type { Db } from '#server/data/db.ts'
import { pictureFilePath, picturePaths } from '#server/data/picturePaths.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { refusal, Refusal } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'

/**
 * All columns with text, since any may contain the path of a picture. The table `answer` is left out: it keeps old requests,
 * and the records that they saved name their pictures themselves.
 */
const findTextColumns = (db: Db) => db.all<{ table: string, column: string }>(`
  select listed.name as "table", held.name as "column" from sqlite_schema as listed join pragma_table_info(listed.name) as held
  where listed.type = 'table' and listed.name not in ('picture', 'answer') and lower(held.type) not in ('integer', 'real')`)

/** Paths of the pictures that no record of any store names. After each column, waiting requests go first. */
const findUnusedPictures = async (db: Db) => {
  const unusedPaths = new Set(db.all<{ Path: string }>('select Path from picture').map(({ Path }) => Path))
  for (const { table, column } of findTextColumns(db)) {
    const texts = db.each<{ text: string }>(`select "${column}" as text from "${table}" where instr("${column}", 'uploadfile/')`)
    for (const { text } of texts) for (const path of picturePaths(String(text))) unusedPaths.delete(path)
    await waitingRequests()
  }
  return unusedPaths
}

/** Keeps the pictures named in a request for another week: the form that sent it may still be open. */
export const postponePictureDeletion = (db: Db, requestText: string) => {
  const paths = picturePaths(requestText)
  if (paths.length) db.run("update picture set Unnamed = '' where Path in (select value from json_each(?)) and Unnamed <> ''", JSON.stringify(paths))
}

/**
 * Refuses a record whose pictures were deleted while its form was open. Pictures that the stored record has already are
 * accepted, even if they are lost.
 */
export const checkPicturesExist = ({ db, services, StoreID }: Call, table: string, record: object) => {
  // A copy of another store's picture is in the table, but its file is written only once the record is saved. The oldest
  // pictures have a file, but are not in the table.
  const exists = (path: string) =>
    db.get('select 1 from picture where Path = ?', path) !== undefined || existsSync(pictureFilePath(services.uploads, path))
  const findStoredTexts = (column: string) =>
    db.each<{ text: string }>(`select ${column} as text from ${table} where StoreID = ? and instr(${column}, 'uploadfile/')`, StoreID)
  const LostPictures = Object.entries(record).flatMap(([column, value]) => {
    const missing = new Set(picturePaths(String(value)).filter(path => !exists(path)))
    if (missing.size) for (const { text } of findStoredTexts(column)) for (const path of picturePaths(text)) missing.delete(path)
    return [...missing]
  })
  if (LostPictures.length) throw new Refusal({ ...refusal('上次添加的图片没有保留下来，请重新添加'), LostPictures })
}

/** An hour less than a week, since the last nightly run may begin a little earlier than the first. */
const minutesUntilDeletion = 7 * minutesPerDay - 60

/**
 * Deletes pictures that no record has used for a week: those of deleted documents, and those from forms that were never
 * saved. Before that, a copy of the document, an open form or a running backup may need them.
 */
export const deleteUnusedPictures = async (db: Db, uploads: string) => {
  const unusedPaths = await findUnusedPictures(db)
  const deletedPictures = db.transaction(() => db
    .all<{ Path: string, Unnamed: string }>('select Path, Unnamed from picture')
    .filter(({ Path, Unnamed }) => {
      if (!unusedPaths.has(Path)) {
        if (Unnamed) db.run("update picture set Unnamed = '' where Path = ?", Path)
        return false
      }
      if (!Unnamed) db.run('update picture set Unnamed = ? where Path = ?', steadyTime(db), Path)
      if (!Unnamed || Unnamed > steadyTime(db, minutesUntilDeletion)) return false
      db.run('delete from picture where Path = ?', Path)
      return true
    }))
  await Promise.all(deletedPictures.map(({ Path }) => rm(pictureFilePath(uploads, Path), { force: true })))
}
