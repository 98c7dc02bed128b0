/*
 * Lets the app start without a network: the browser runs this beside the pages, and keeps here what a start needs.
 * Online the start page always comes from the server, so that an update and the installation's settings arrive with the next start.
 * What the store server answers passes by.
 */
const start = new URL('./', location.href)
const files = new URL('assets/', start).pathname
/** A network that brings nothing for so long counts as none. */
const patience = 8000

const keeping = () => caches.open('app')

/** A network or a proxy that answers in the server's place sends a page, whatever file was asked for. */
const isOurs = file => file?.ok && /css|font|image|javascript|wasm/.test(file.headers.get('content-type'))

/** Fails in place of such an answer, which the browser itself may have kept. */
const fetchFile = async file => {
  for (const cache of ['default', 'reload']) {
    const answer = await fetch(file, { cache })
    if (isOurs(answer)) return answer
  }
  throw new TypeError('This is no file of the app')
}

/** What was asked for since the app started last. */
const used = new Set()

/** The page with which the app begins, and the words of each language: the app's own files name them. */
const begunWith = /\.\/(login|[a-z]{2}_[A-Z]+)-[\w-]+\.js/g

/** Keeps a start page once all is here that the app begins with on this phone; what only the build before needed then goes. */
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
      // Of the languages only those that were spoken here.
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
  // A proxy whose server is away answers too.
  const page = await Promise.race([coming, late]).catch(() => undefined)
  return page && page.status < 500 ? page : await (await keeping()).match(start) ?? coming
}

/** A file's name changes with its contents, so that it never gets old. */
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
