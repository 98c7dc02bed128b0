/*
 * A service worker that lets the app start offline: it stores the files that a start needs. Online, the start page always
 * comes from the server, so that updates and changed settings arrive with the next start. Requests to the store server's API
 * are left to the browser.
 */
const start = new URL('./', location.href)
const assetsPath = new URL('assets/', start).pathname
/** After this many milliseconds without a reply, the app starts as if it were offline. */
const maxWait = 8000

const openCache = () => caches.open('app')

/** Whether a reply is a file of the app. Networks and proxies that reply instead of the server send a page, whatever the request. */
const isAppFile = file => file?.ok && /css|font|image|javascript|wasm/.test(file.headers.get('content-type'))

/** Throws if the reply isn't a file of the app. The browser's cache may contain such a reply, so the second attempt bypasses it. */
const fetchFile = async file => {
  for (const cache of ['default', 'reload']) {
    const reply = await fetch(file, { cache })
    if (isAppFile(reply)) return reply
  }
  throw new TypeError('This is no file of the app')
}

/** URLs of the files requested since the last start of the app. */
const usedUrls = new Set()

/** Finds the files of the sign-in page and of the language packs in the scripts of the app. */
const neededScripts = /\.\/(login|[a-z]{2}_[A-Z]+)-[\w-]+\.js/g

/** Stores a new start page once all files are stored that it needs on this phone. Then deletes the files of the last build. */
const storeStartPage = async page => {
  const text = await page.clone().text()
  if (!text.includes('id="settings"')) return
  const cache = await openCache()
  const before = (await cache.keys()).map(({ url }) => url)
  const needed = new Set((text.match(/\.\/assets\/[\w.-]+/g) ?? []).map(file => new URL(file, start).href))
  for (const url of needed) {
    if (!isAppFile(await cache.match(url))) await cache.put(url, await fetchFile(url))
    const script = url.endsWith('.js') ? await (await cache.match(url)).text() : ''
    for (const [file, name] of script.matchAll(neededScripts)) {
      // Of the language packs, store only those that were used on this phone.
      if (name === 'login' || before.some(last => last.includes(`/${name}-`))) needed.add(new URL(file, url).href)
    }
  }
  const last = await cache.match(start)
  if (last && await last.text() === text) return
  await cache.put(start, page)
  for (const url of before) if (url !== start.href && !needed.has(url) && !usedUrls.has(url)) await cache.delete(url)
}

const replyWithStartPage = async event => {
  usedUrls.clear()
  const loading = Promise.resolve(event.preloadResponse).then(page => page ?? fetch(event.request))
  event.waitUntil(loading.then(page => page.ok && storeStartPage(page.clone())).catch(() => {}))
  const timeout = new Promise((_, reject) => { setTimeout(reject, maxWait) })
  // A proxy that can't reach the server replies with a status from 500 on: then use the stored page too.
  const page = await Promise.race([loading, timeout]).catch(() => undefined)
  return page && page.status < 500 ? page : await (await openCache()).match(start) ?? loading
}

/** A stored file is never outdated, because its name changes with its content. */
const replyWithFile = async event => {
  usedUrls.add(event.request.url)
  const cache = await openCache()
  const last = await cache.match(event.request)
  if (isAppFile(last)) return last
  const file = await fetchFile(event.request)
  event.waitUntil(cache.put(event.request, file.clone()).catch(() => {}))
  return file
}

addEventListener('install', event => event.waitUntil(fetch(start, { redirect: 'error' }).then(storeStartPage).then(() => skipWaiting())))
addEventListener('activate', event => event.waitUntil(Promise.all([clients.claim(), registration.navigationPreload?.enable()])))
addEventListener('fetch', event => {
  const { method, mode, url } = event.request
  const { origin, pathname } = new URL(url)
  if (method !== 'GET' || origin !== start.origin) return
  if (mode === 'navigate' && pathname === start.pathname) event.respondWith(replyWithStartPage(event))
  else if (pathname.startsWith(assetsPath)) event.respondWith(replyWithFile(event))
})
