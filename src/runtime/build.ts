/** Names the running build: the file that holds this line is called otherwise as soon as any page changes. */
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
