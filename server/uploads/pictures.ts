import { randomUUID } from 'node:crypto'
import { createWriteStream, statfsSync } from 'node:fs'
import { copyFile, mkdir, open, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { FastifyRequest } from 'fastify'
import { sumOf } from '#server/data/amounts.ts'
import { pictureFilePath, newPicturePath, picturePaths } from '#server/data/picturePaths.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { refusal, Refusal, refusalForError, refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'
import { minFreeDiskSpace, maxFileSize, maxPixels, maxPictureBytesPerDay, maxPortraitBytesPerDay } from '#server/requests/limits.ts'
import { detectFormat } from '#server/uploads/pictureFormats.ts'

/** `Unnamed` is the time at which the server found that no record uses the picture. It is empty while a record does. */
export const pictureTable = `
  create table if not exists picture (
    Path text primary key,
    UserID integer not null,
    StoreID integer not null,
    Size integer not null,
    Created text not null,
    Unnamed text not null default ''
  ) without rowid;
  create index if not exists pictureUser on picture (UserID, Created);
  create index if not exists pictureStore on picture (StoreID);`

/** Sizes of uploads that are still arriving. */
const incomingBytesByUser = new Map<number, number>()

/** In bytes. Even the smallest file takes a whole block of the disk. */
const diskBlockSize = 4096

let isFullDiskReported = false

/** Logs that the disk is full only once, until a picture could be saved again. */
const logFullDiskOnce = (hasSpace: boolean) => {
  if (!hasSpace && !isFullDiskReported) console.error('The disk is nearly full: pictures are refused, since the rest is for what is sold')
  isFullDiskReported = !hasSpace
}

/**
 * Refuses more than a user may upload in a day, and anything that would take the disk space reserved for sales. `planned`
 * are the bytes of other pictures in the same request.
 */
const checkUploadQuota = ({ db, services, UserID, StoreID }: Call, size: number, planned = 0) => {
  const { sent } = db.get<{ sent: number }>(
    'select total(max(Size, ?)) as sent from picture where UserID = ? and Created > ?',
    diskBlockSize, UserID, steadyTime(db, minutesPerDay),
  ) ?? { sent: 0 }
  if (sent + (incomingBytesByUser.get(UserID) ?? 0) + size > (StoreID ? maxPictureBytesPerDay : maxPortraitBytesPerDay)) refuse('今天上传的图片太多了，请明天再试')
  const { bavail, bsize } = statfsSync(services.uploads)
  const hasSpace = bavail * bsize - sumOf([...incomingBytesByUser.values(), planned, size], bytes => bytes) >= minFreeDiskSpace
  logFullDiskOnce(hasSpace)
  if (!hasSpace) refuse('服务器的硬盘已满，没有保存，请联系管理员')
}

/** Holds uploads that are still arriving. Each start of the server empties it. */
export const incomingFolder = (uploads: string) => join(uploads, 'arriving')

/**
 * Writes an uploaded file to the disk while it arrives, so that many uploads at the same time take little memory. Returns
 * the file's temporary path.
 */
export const receiveFile = async (call: Call, request: FastifyRequest) => {
  const { UserID, services } = call
  const size = Number(request.headers['content-length'] ?? maxFileSize)
  if (!request.isMultipart()) refuse('请选择图片文件')
  await mkdir(incomingFolder(services.uploads), { recursive: true })
  checkUploadQuota(call, size)
  const path = join(incomingFolder(services.uploads), randomUUID())
  incomingBytesByUser.set(UserID, (incomingBytesByUser.get(UserID) ?? 0) + size)
  try {
    // If the phone has already disconnected, `file` would wait forever, and the upload would count until the server restarts.
    if (request.raw.destroyed) refuse('请选择图片文件')
    const part = await request.file({
      limits: { fileSize: maxFileSize, files: 1, fields: 0, parts: 1 },
      throwFileSizeLimit: false,
    }) ?? refuse('请选择图片文件')
    await pipeline(part.file, createWriteStream(path))
    return part.file.truncated ? refuse('文件太大，最多20M') : path
  } catch (error) {
    await rm(path, { force: true })
    // A phone that lost its connection isn't a server error: refuse the upload instead of logging an error.
    throw refusalForError(error) ? error : new Refusal(refusal('请选择图片文件'))
  } finally {
    incomingBytesByUser.set(UserID, (incomingBytesByUser.get(UserID) ?? 0) - size)
  }
}

/** Reads a megabyte, since cameras may write that much other data before the size of a picture. */
const readHead = async (path: string) => {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(2 ** 20))
    return { head: buffer.subarray(0, bytesRead), Size: (await file.stat()).size }
  } finally {
    await file.close()
  }
}

/**
 * Keeps an uploaded file if it is a picture. A portrait belongs to its user, any other picture to the store. Returns
 * the path for records.
 */
export const savePicture = async ({ db, services, now, UserID, StoreID }: Call, temporaryPath: string, belongsToUser: boolean) => {
  try {
    const { head, Size } = await readHead(temporaryPath)
    const { ending, pixels } = detectFormat(head) ?? refuse('请选择图片文件')
    if (pixels > maxPixels) refuse('图片太大，请换一张小一点的')
    const Path = newPicturePath(ending, now)
    const file = pictureFilePath(services.uploads, Path)
    await mkdir(dirname(file), { recursive: true })
    await rename(temporaryPath, file)
    db.insert('picture', { Path, UserID, StoreID: belongsToUser ? 0 : StoreID, Size, Created: steadyTime(db) })
    return Path
  } finally {
    await rm(temporaryPath, { force: true })
  }
}

/**
 * Copies pictures of another store's products, except those that are lost. Takes and returns paths joined by `;`. Each picture
 * is copied only once, even if several products show it.
 */
export const createPictureCopier = (call: Call) => {
  const { db, services, now, UserID, StoreID, whenSaved } = call
  const copies = new Map<string, string>()
  let planned = 0
  whenSaved(async () => {
    for (const [path, copy] of copies) {
      const file = pictureFilePath(services.uploads, copy)
      await mkdir(dirname(file), { recursive: true })
      await copyFile(pictureFilePath(services.uploads, path), file)
    }
  })
  const copyPicture = (path: string) => {
    const { Size } = db.get<{ Size: number }>('select Size from picture where Path = ?', path) ?? { Size: 0 }
    // The picture was deleted.
    if (!Size) return []
    checkUploadQuota(call, Size, planned)
    planned += Size
    const copy = newPicturePath(path.split('.').at(-1) ?? '', now)
    db.insert('picture', { Path: copy, UserID, StoreID, Size, Created: steadyTime(db) })
    copies.set(path, copy)
    return copy
  }
  return (paths: string) => picturePaths(paths).flatMap(path => copies.get(path) ?? copyPicture(path)).join(';')
}

/**
 * Gives up all pictures of a store; with store 0, a user's portraits. The next nightly run deletes them, except those that a
 * record still uses.
 */
export const giveUpPictures = ({ db }: Call, StoreID: number, UserID?: number) => db.run(
  'update picture set StoreID = 0, Unnamed = ? where StoreID = ? and UserID = coalesce(?, UserID)',
  steadyTime(db, 7 * minutesPerDay), StoreID, UserID,
)
