import { randomBytes } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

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

/** Keeps a picture under a name that nobody can guess; answers its path as records hold it. */
export const keepPicture = async (folder: string, kind: string, content: Uint8Array, now: Date) => {
  const month = `${now.getFullYear()}${String(now.getMonth() + 1).padStart(2, '0')}`
  const name = `${randomBytes(16).toString('hex')}.${kind}`
  await mkdir(join(folder, month), { recursive: true })
  await writeFile(join(folder, month, name), content)
  return `uploadfile/${month}/${name}`
}

/** The paths that this server gave to pictures, wherever they stand in a text. */
export const picturePaths = (text: string): string[] => text.match(/uploadfile\/\d{6}\/[0-9a-f]{32}\.\w{3,4}/g) ?? []

export const isUpload = (path: string) => picturePaths(path)[0] === path
