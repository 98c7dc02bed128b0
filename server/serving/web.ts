import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isLocalhost, type AppSettings } from '#model/appSettings.ts'

/** Writes the installation's settings into the page that starts the app. */
export const withSettings = (html: string, settings: Partial<AppSettings>) =>
  html.replace(/(<script id="settings"[^>]*>)\{\}/, (_all, tag: string) => tag + JSON.stringify(settings).replaceAll('<', '\\u003c'))

/** Chats that draw a card for a link ask for its picture by a whole address. */
const withAbsolutePictureUrl = (html: string, { protocol, host }: FastifyRequest) => {
  const origin = `${protocol}://${host}/`
  return URL.canParse(origin)
    ? html.replace(/(?<=og:image" content=")(?=icon)/, () => new URL(origin).href.replaceAll('"', '&quot;'))
    : html
}

/**
 * The page runs only what comes with it, speaks only to its store server, and stands in nobody else's frame.
 * Photographs are read from their own `data:` addresses.
 */
const contentSecurityPolicy = ({ API_URL = '' }: Partial<AppSettings>, browser = '') => {
  const server = URL.canParse(API_URL) ? `'self' ${new URL(API_URL).origin}` : "'self'"
  // What reads codes is WebAssembly. iOS 15 has no word of its own for that.
  const scripts = `script-src 'self' 'wasm-unsafe-eval'${/ OS 15_/.test(browser) ? " 'unsafe-eval'" : ''}`
  return [
    "default-src 'self'", scripts, "style-src 'self' 'unsafe-inline'", `img-src ${server} data: blob: https:`,
    `connect-src ${server} data:`, 'frame-src http: https:',
    "object-src 'none'", "base-uri 'none'", "form-action 'self'", "frame-ancestors 'none'",
  ].join('; ')
}

/** Serves the built app and the pictures that people have sent. */
export const serveWeb = (app: FastifyInstance, folder: string, uploads: string, settings: Partial<AppSettings>) => {
  const assets = join(folder, 'assets')
  // While developing, the app comes from elsewhere.
  if (existsSync(assets)) app.register(fastifyStatic, {
    root: assets,
    prefix: '/assets/',
    cacheControl: false,
    // A file's name changes with its contents.
    setHeaders: reply => reply.header('cache-control', 'public, max-age=31536000, immutable'),
  })
  app.register(fastifyStatic, {
    root: uploads,
    prefix: '/salesapi/uploadfile/',
    decorateReply: false,
    cacheControl: false,
    setHeaders: reply => reply.header('cache-control', 'public, max-age=31536000, immutable'),
  })
  // What the browser asks for beside the pages: the manifest with its icons, and what starts the app without a network.
  if (existsSync(folder)) {
    app.register(fastifyStatic, {
      root: folder,
      wildcard: false,
      globIgnore: ['**/*.html', 'assets/**'],
      decorateReply: false,
    })
  }
  // The address that a promotion's code holds. Phones without the app read it too: the page that it opens gets it whole.
  app.get('/referrer/sales/generalize', (request, reply) =>
    reply.redirect(`../../../#/pages/goods/crud/offerDetail?q=${encodeURIComponent(request.originalUrl)}`))
  for (const [path, file] of [['/', 'index.html'], ['/checkOrder.html', 'checkOrder.html']] as const) {
    const start = join(folder, file)
    app.get(path, async (request, reply) => {
      if (!existsSync(start)) return reply.code(503).type('text/plain').send('The app is not built yet: npm start builds it.')
      const rules = { 'content-security-policy': contentSecurityPolicy(settings, request.headers['user-agent']), 'x-frame-options': 'DENY' }
      const pageSettings = { ...settings, NetworkAddress: isLocalhost(request.hostname) ? settings.NetworkAddress : undefined }
      return reply.type('text/html').headers(rules).send(withAbsolutePictureUrl(withSettings(readFileSync(start, 'utf8'), pageSettings), request))
    })
  }
}
