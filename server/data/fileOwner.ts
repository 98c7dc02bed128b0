import { accessSync, constants, existsSync, statSync } from 'node:fs'

const userLabel = (uid: number) => uid ? `user ${uid}` : 'root'

const isAccessible = (path: string) => {
  try {
    accessSync(path, constants.R_OK | constants.W_OK)
    return true
  } catch {
    return false
  }
}

/**
 * For an error message at the start: says which of these files belongs to another user of the computer, or can't be read and
 * written. Returns undefined if there is none, and for root.
 */
export const describeInaccessibleFile = (paths: readonly string[]) => {
  const ownUserID = process.getuid?.()
  if (!ownUserID) return
  for (const path of paths) {
    // Files in a folder without access seem to be missing too. The folder itself is among `paths`, so the message names that.
    if (!existsSync(path)) continue
    const stats = statSync(path)
    if (stats.uid === ownUserID && isAccessible(path)) continue
    return `${path} belongs to ${userLabel(stats.uid)} with rights ${(stats.mode & 0o777).toString(8)}, and the server runs as ${userLabel(ownUserID)}`
  }
}
