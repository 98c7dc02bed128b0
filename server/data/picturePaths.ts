import { randomBytes } from 'node:crypto'
import { join } from 'node:path'

/** The path that records store for a new picture. Nobody can guess it. */
export const newPicturePath = (extension: string, now: Date) =>
  `uploadfile/${now.getFullYear()}${String(now.getMonth() + 1).padStart(2, '0')}/${randomBytes(16).toString('hex')}.${extension}`

/** `folder` is the one for uploads, `path` the path that records store. */
export const pictureFilePath = (folder: string, path: string) => join(folder, path.replace('uploadfile/', ''))

/** Finds the paths of uploaded pictures in any text, such as a URL or JSON. */
export const picturePaths = (text: string): string[] => text.match(/uploadfile\/\d{6}\/[0-9a-f]{32}\.\w{3,4}/g) ?? []

export const isPicturePath = (path: string) => picturePaths(path)[0] === path
