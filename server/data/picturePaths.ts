import { randomBytes } from 'node:crypto'
import { join } from 'node:path'

/** The path of a new picture as records hold it, with a name that nobody can guess. */
export const newPicturePath = (kind: string, now: Date) =>
  `uploadfile/${now.getFullYear()}${String(now.getMonth() + 1).padStart(2, '0')}/${randomBytes(16).toString('hex')}.${kind}`

/** Where a picture lies in the folder of uploads. */
export const pictureFile = (folder: string, path: string) => join(folder, path.replace('uploadfile/', ''))

/** The paths that this server gave to pictures, wherever they stand in a text. */
export const picturePaths = (text: string): string[] => text.match(/uploadfile\/\d{6}\/[0-9a-f]{32}\.\w{3,4}/g) ?? []

export const isUpload = (path: string) => picturePaths(path)[0] === path
