import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { setImmediate as others } from 'node:timers/promises'
import type { Db } from '#server/data/db.ts'
import { pictureFile, picturePaths } from '#server/data/picturePaths.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { refusal, Refusal } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'

/** Every column that may name a picture. What a phone had sent names none: the record that came of it does. */
const columnsWithText = (db: Db) => db.all<{ table: string, column: string }>(`
  select listed.name as "table", held.name as "column" from sqlite_schema as listed join pragma_table_info(listed.name) as held
  where listed.type = 'table' and listed.name not in ('picture', 'answer') and lower(held.type) not in ('integer', 'real')`)

/** The pictures that the records of all stores name, in whatever text. The counter has its turn after each column. */
const findUsedPictures = async (db: Db) => {
  const named = new Set<string>()
  for (const { table, column } of columnsWithText(db)) {
    const texts = db.all<{ text: string }>(`select distinct "${column}" as text from "${table}" where instr("${column}", 'uploadfile/')`)
    for (const { text } of texts) for (const path of picturePaths(String(text))) named.add(path)
    await others()
  }
  return named
}

/** Somebody sends these: a form that names a picture may still be open. */
export const keepSentPictures = (db: Db, sent: string) => {
  for (const path of new Set(picturePaths(sent))) db.run("update picture set Unnamed = '' where Path = ? and Unnamed <> ''", path)
}

/** A form may stand open for longer than its pictures are kept. What a record names already stays as it is, whatever became of it. */
export const checkPictures = ({ db, services, StoreID }: Call, table: string, record: object) => {
  // A copy of another store's picture is only made once the record is saved; of the oldest pictures there is nothing but the file.
  const isThere = (path: string) =>
    db.get('select 1 from picture where Path = ?', path) !== undefined || existsSync(pictureFile(services.uploads, path))
  const isNamed = (column: string, path: string) =>
    db.get(`select 1 from ${table} where StoreID = ? and instr(${column}, ?)`, StoreID, path) !== undefined
  const LostPictures = Object.entries(record).flatMap(([column, value]) =>
    picturePaths(String(value)).filter(path => !isThere(path) && !isNamed(column, path)))
  if (LostPictures.length) throw new Refusal({ ...refusal('上次添加的图片没有保留下来，请重新添加'), LostPictures })
}

/** The last of its nights may begin a little earlier. */
const minutesUntilDeletion = 7 * minutesPerDay - 60

/**
 * Pictures go that nothing has named for a week: those of deleted documents, and those that were sent from a form that
 * nobody saved. Until then a copy of the document, a form that is still open or a backup that is being made may need them.
 */
export const deleteUnusedPictures = async (db: Db, uploads: string) => {
  const named = await findUsedPictures(db)
  const gone = db.transaction(() => db
    .all<{ Path: string, Unnamed: string }>('select Path, Unnamed from picture')
    .filter(({ Path, Unnamed }) => {
      if (named.has(Path)) {
        if (Unnamed) db.run("update picture set Unnamed = '' where Path = ?", Path)
        return false
      }
      if (!Unnamed) db.run('update picture set Unnamed = ? where Path = ?', steadyTime(db), Path)
      if (!Unnamed || Unnamed > steadyTime(db, minutesUntilDeletion)) return false
      db.run('delete from picture where Path = ?', Path)
      return true
    }))
  await Promise.all(gone.map(({ Path }) => rm(pictureFile(uploads, Path), { force: true })))
}
