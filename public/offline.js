/*
 * A service worker that lets the app start without a network: it stores the files that a start needs.
 * With a network, the start page always comes from the server, so that updates and changed settings arrive with the next start.
 * Requests to the store server's API are left to the browser.
 */
const start = new URL('./', location.href)
const files = new URL('assets/', start).pathname
/** After so many milliseconds without a reply, the app starts as without a network. */
const patience = 8000

const keeping = () => caches.open('app')

/** Whether a reply is a file of the app. Networks and proxies that reply instead of the server send a page, whatever the request. */
const isOurs = file => file?.ok && /css|font|image|javascript|wasm/.test(file.headers.get('content-type'))

/** Throws if the reply isn't a file of the app. The browser's cache may contain such a reply, so the second try goes past it. */
const fetchFile = async file => {
  for (const cache of ['default', 'reload']) {
    const answer = await fetch(file, { cache })
    if (isOurs(answer)) return answer
  }
  throw new TypeError('This is no file of the app')
}

/** URLs of the files requested since the last start of the app. */
const used = new Set()

/** Finds the files of the sign-in page and of the language packs in the scripts of the app. */
const begunWith = /\.\/(login|[a-z]{2}_[A-Z]+)-[\w-]+\.js/g

/** Stores a new start page once all files are stored that it needs on this phone. Then deletes the files of the last build. */
const keepStart = async page => {
  const text = await page.clone().text()
  if (!text.includes('id="settings"')) return
  const kept = await keeping()
  const before = (await kept.keys()).map(({ url }) => url)
  const needed = new Set((text.match(/\.\/assets\/[\w.-]+/g) ?? []).map(file => new URL(file, start).href))
  for (const url of needed) {
    if (!isOurs(await kept.match(url))) await kept.put(url, await fetchFile(url))
    const script = url.endsWith('.js') ? await (await kept.match(url)).text() : ''
    for (const [file, name] of script.matchAll(begunWith)) {
      // Of the language packs, store only those that were used on this phone.
      if (name === 'login' || before.some(last => last.includes(`/${name}-`))) needed.add(new URL(file, url).href)
    }
  }
  const last = await kept.match(start)
  if (last && await last.text() === text) return
  await kept.put(start, page)
  for (const url of before) if (url !== start.href && !needed.has(url) && !used.has(url)) await kept.delete(url)
}

const openStart = async event => {
  used.clear()
  const coming = Promise.resolve(event.preloadResponse).then(page => page ?? fetch(event.request))
  event.waitUntil(coming.then(page => page.ok && keepStart(page.clone())).catch(() => {}))
  const late = new Promise((_, reject) => { setTimeout(reject, patience) })
  // A proxy that can't reach the server replies with a status from 500 on: then use the stored page too.
  const page = await Promise.race([coming, late]).catch(() => undefined)
  return page && page.status < 500 ? page : await (await keeping()).match(start) ?? coming
}

/** A stored file is never outdated, because its name changes with its content. */
const openFile = async event => {
  used.add(event.request.url)
  const kept = await keeping()
  const last = await kept.match(event.request)
  if (isOurs(last)) return last
  const file = await fetchFile(event.request)
  event.waitUntil(kept.put(event.request, file.clone()).catch(() => {}))
  return file
}

addEventListener('install', event => event.waitUntil(fetch(start, { redirect: 'error' }).then(keepStart).then(() => skipWaiting())))
addEventListener('activate', event => event.waitUntil(Promise.all([clients.claim(), registration.navigationPreload?.enable()])))
addEventListener('fetch', event => {
  const { method, mode, url } = event.request
  const { origin, pathname } = new URL(url)
  if (method !== 'GET' || origin !== start.origin) return
  if (mode === 'navigate' && pathname === start.pathname) event.respondWith(openStart(event))
  else if (pathname.startsWith(files)) event.respondWith(openFile(event))
})
