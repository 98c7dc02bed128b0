import { randomBytes } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/** The first bytes of the kinds of pictures that phones send; `..` stands for any byte. */
const kinds: readonly (readonly [ending: string, start: string])[] = [
  ['jpg', 'ffd8ff'],
  ['png', '89504e470d0a1a0a'],
  ['gif', '47494638'],
  ['webp', '52494646........57454250'],
]

/** What a file is, told by its content; its name may say anything. */
export const pictureKind = (content: Uint8Array) => {
  const head = Buffer.from(content.subarray(0, 12)).toString('hex')
  return kinds.find(([, start]) => new RegExp(`^${start}`).test(head))?.[0]
}

/** The path of a new picture as records hold it, with a name that nobody can guess. */
export const newPath = (kind: string, now: Date) =>
  `uploadfile/${now.getFullYear()}${String(now.getMonth() + 1).padStart(2, '0')}/${randomBytes(16).toString('hex')}.${kind}`

/** Where a picture lies in the folder of uploads. */
export const fileOf = (folder: string, path: string) => join(folder, path.replace('uploadfile/', ''))

export const keepPicture = async (folder: string, path: string, content: Uint8Array) => {
  const file = fileOf(folder, path)
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, content)
}

/** The paths that this server gave to pictures, wherever they stand in a text. */
export const picturePaths = (text: string): string[] => text.match(/uploadfile\/\d{6}\/[0-9a-f]{32}\.\w{3,4}/g) ?? []

export const isUpload = (path: string) => picturePaths(path)[0] === path
