/** Has the browser keep what a start needs, so that the app also opens without a network. Plain http allows none of it. */
export const startOffline = async () => {
  const { serviceWorker } = navigator
  if (import.meta.env.MODE === 'development' || !serviceWorker) return
  const isFirst = !serviceWorker.controller
  await serviceWorker.register('offline.js')
  if (!isFirst) return
  await new Promise(done => serviceWorker.addEventListener('controllerchange', done, { once: true }))
  // What came before is kept too: it comes once more, out of the browser's own store.
  for (const { name } of performance.getEntriesByType('resource')) if (name.includes('/assets/')) void fetch(name)
}
