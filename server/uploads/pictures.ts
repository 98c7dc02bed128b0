import { readFile, rm } from 'node:fs/promises'
import { day } from '#server/accounts/attempts.ts'
import { steadyTime } from '#server/accounts/steadyTime.ts'
import { refuse } from '#server/answers.ts'
import type { Call } from '#server/http.ts'
import { fileOf, keepPicture, newPath, pictureKind, picturePaths } from '#server/uploads/files.ts'

export const pictureTable = `
  create table if not exists picture (
    Path text primary key,
    UserID integer not null,
    StoreID integer not null,
    Size integer not null,
    Created text not null
  ) without rowid;
  create index if not exists pictureUser on picture (UserID, Created);
  create index if not exists pictureStore on picture (StoreID);`

const mega = 2 ** 20

/** How much a person may send in a day; before there is a store, it can only be a portrait. */
const allowance = ({ StoreID }: Call) => StoreID ? 2000 * mega : 50 * mega

/** A portrait goes with its person, all else with the store. Answers the path as records hold it. */
export const takePicture = async (call: Call, content: Uint8Array, isPortrait: boolean) => {
  const { db, services, now, UserID, StoreID } = call
  const kind = pictureKind(content) ?? refuse('请选择图片文件')
  const { sent } = db.get<{ sent: number }>('select total(Size) as sent from picture where UserID = ? and Created > ?', UserID, steadyTime(db, day)) ?? { sent: 0 }
  if (sent + content.length > allowance(call)) refuse('今天上传的图片太多了，请明天再试')
  const Path = newPath(kind, now)
  await keepPicture(services.uploads, Path, content)
  db.insert('picture', { Path, UserID, StoreID: isPortrait ? 0 : StoreID, Size: content.length, Created: steadyTime(db) })
  return Path
}

/** Pictures of another store's goods, as pictures of the caller's own: they stay when that store goes. Answers their paths, joined as they were. */
export const copyPictures = ({ db, services, now, UserID, StoreID, whenSaved }: Call, paths: string) => picturePaths(paths).map(path => {
  const copy = newPath(path.split('.').at(-1) ?? '', now)
  const { Size } = db.get<{ Size: number }>('select Size from picture where Path = ?', path) ?? { Size: 0 }
  db.insert('picture', { Path: copy, UserID, StoreID, Size, Created: steadyTime(db) })
  whenSaved(async () => keepPicture(services.uploads, copy, await readFile(fileOf(services.uploads, path))))
  return copy
}).join(';')

/** Once the request is saved, a store's pictures are gone for everybody; for store 0, a person's portraits. */
export const removePictures = ({ db, services, whenSaved }: Call, StoreID: number, UserID?: number) => {
  const pictures = db.all<{ Path: string }>('delete from picture where StoreID = ? and UserID = coalesce(?, UserID) returning Path', StoreID, UserID)
  whenSaved(() => Promise.all(pictures.map(({ Path }) => rm(fileOf(services.uploads, Path), { force: true }))))
}
