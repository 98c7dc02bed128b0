import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isLocalhost, type AppSettings } from '#model/appSettings.ts'

/** Writes the installation's settings into the page that starts the app. */
export const withSettings = (html: string, settings: Partial<AppSettings>) =>
  html.replace(/(<script id="settings"[^>]*>)\{\}/, (_all, tag: string) => tag + JSON.stringify(settings).replaceAll('<', '\\u003c'))

/** Chat apps show a preview of a link, and need the absolute URL of its picture. */
const withAbsolutePictureUrl = (html: string, { protocol, host }: FastifyRequest) => {
  const origin = `${protocol}://${host}/`
  return URL.canParse(origin)
    ? html.replace(/(?<=og:image" content=")(?=icon)/, () => new URL(origin).href.replaceAll('"', '&quot;'))
    : html
}

/**
 * The page runs only its own scripts, connects only to its store server, and can't be shown in a frame of another site.
 * Photos are read from `data:` URLs.
 */
const contentSecurityPolicy = ({ API_URL = '' }: Partial<AppSettings>, userAgent = '') => {
  const server = URL.canParse(API_URL) ? `'self' ${new URL(API_URL).origin}` : "'self'"
  // The bar code reader is WebAssembly, which iOS 15 allows only with `unsafe-eval`.
  const scripts = `script-src 'self' 'wasm-unsafe-eval'${/ OS 15_/.test(userAgent) ? " 'unsafe-eval'" : ''}`
  return [
    "default-src 'self'", scripts, "style-src 'self' 'unsafe-inline'", `img-src ${server} data: blob: https:`,
    `connect-src ${server} data:`, 'frame-src http: https:',
    "object-src 'none'", "base-uri 'none'", "form-action 'self'", "frame-ancestors 'none'",
  ].join('; ')
}

/** Serves the built app and the uploaded pictures. */
export const serveWeb = (app: FastifyInstance, folder: string, uploads: string, settings: Partial<AppSettings>) => {
  const assets = join(folder, 'assets')
  // In development this folder doesn't exist, because Vite serves the app.
  if (existsSync(assets)) app.register(fastifyStatic, {
    root: assets,
    prefix: '/assets/',
    cacheControl: false,
    // The name of a file changes with its contents, so phones may keep it forever.
    setHeaders: reply => reply.header('cache-control', 'public, max-age=31536000, immutable'),
  })
  app.register(fastifyStatic, {
    root: uploads,
    prefix: '/salesapi/uploadfile/',
    decorateReply: false,
    cacheControl: false,
    setHeaders: reply => reply.header('cache-control', 'public, max-age=31536000, immutable'),
  })
  // Other files that browsers request: the manifest with its icons, and the service worker, which starts the app without a network.
  if (existsSync(folder)) {
    app.register(fastifyStatic, {
      root: folder,
      wildcard: false,
      globIgnore: ['**/*.html', 'assets/**'],
      decorateReply: false,
    })
  }
  // The URL in the QR code of a promotion, which phones without the app open too. It leads to the promotion's page in the
  // app, which reads the promotion's id from the whole URL in `q`.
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
