/** Starts the service worker, which stores the app's files so that it also opens without a network. Over plain http there is none. */
export const registerServiceWorker = async () => {
  const { serviceWorker } = navigator
  if (import.meta.env.MODE === 'development' || !serviceWorker) return
  const isFirst = !serviceWorker.controller
  await serviceWorker.register('offline.js')
  if (!isFirst) return
  await new Promise(done => serviceWorker.addEventListener('controllerchange', done, { once: true }))
  // The service worker doesn't know the files that were loaded before it. Request them again, from the browser's cache, so
  // that it stores them.
  for (const { name } of performance.getEntriesByType('resource')) if (name.includes('/assets/')) void fetch(name)
}
