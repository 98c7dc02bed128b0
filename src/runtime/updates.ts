/** Whether the server has another app by now than the one that runs here. */
const isOutdated = async () => {
  const script = document.querySelector('script[type=module][src]')?.getAttribute('src')
  const start = await fetch(location.pathname, { cache: 'no-store' })
  return start.ok && script !== null && script !== undefined && !(await start.text()).includes(script)
}

/** After an update the old app's files are gone: a page that misses one is fetched anew, and the open pages come back. */
export const followUpdates = () => addEventListener('vite:preloadError', async () => {
  if (await isOutdated().catch(() => false)) location.reload()
})
