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

/** Who owns the first of these files that isn't this program's own, and with which rights; nothing if all are, and for root. */
export const describeForeignOwner = (paths: readonly string[]) => {
  const runner = process.getuid?.()
  if (!runner) return
  for (const path of paths) {
    // What lies in a closed folder can't be looked at either: the error names that.
    if (!existsSync(path)) continue
    const found = statSync(path)
    if (found.uid === runner && isAccessible(path)) continue
    return `${path} belongs to ${userLabel(found.uid)} with rights ${(found.mode & 0o777).toString(8)}, and the server runs as ${userLabel(runner)}`
  }
}
