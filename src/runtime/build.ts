/** The running build's own name. This file's name holds a digest of all pages, so that each build has another one. */
export const build = import.meta.url.slice(import.meta.url.lastIndexOf('/') + 1)

/** Whether the server has a newer build by now. The files of this one's pages are gone then. */
export const isOutdated = async () => {
  if (import.meta.env.DEV) return false
  try {
    const start = await fetch(location.pathname, { cache: 'no-store' })
    return start.ok && !(await start.text()).includes(build)
  } catch {
    return false
  }
}
