import { hasCovers } from '#src/runtime/covers.ts'

/** The running build's own name. This file's name holds a digest of all pages, so that each build has another one. */
export const build = import.meta.url.slice(import.meta.url.lastIndexOf('/') + 1)

/** Whether the server has another build by now than the one that runs here. */
const isOutdated = async () => {
  const start = await fetch(location.pathname, { cache: 'no-store' })
  return start.ok && !(await start.text()).includes(build)
}

/**
 * After an update the old pages' files are gone: the app starts anew when it misses one, and the open pages come back.
 * What was typed doesn't, so nobody is sent away from a begun document.
 */
export const followUpdates = () => addEventListener('vite:preloadError', async () => {
  if (!hasCovers() && await isOutdated().catch(() => false)) location.reload()
})
